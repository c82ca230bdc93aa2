// The radices that have codelets, for all tests that go through them.
#pragma once

constexpr int radices[] = {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 23, 24, 29, 31, 32, 37, 64};

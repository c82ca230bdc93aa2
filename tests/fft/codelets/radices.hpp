// The radices that have codelets, for all tests that go through them, and the simplest stage of one.
#pragma once
#include "fft/codelets/complex/codelets.hpp"

constexpr int radices[] = {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 23, 24, 29, 31, 32, 37, 64};

namespace VFFT {

// It transforms some columns, each in as many neighbouring transforms as go together, without twiddle factors.
inline FftStage first_stage(int radix, i64 sign, u64 columns, u64 together = 1)
{
    return {.codelet = nullptr,
        .m = columns,
        .l = 1,
        .in_stride = together,
        .out_stride = together,
        .twiddles = nullptr,
        .radix = u64(radix),
        .sign = sign,
        .together = together};
}

}  // namespace VFFT

// Takes the place of the C library's memory in a program whose plans shall do without some of it, and give all of it back.
#pragma once

// While it exists, some allocations succeed, and the next ones fail.
class ScarceMemory
{
public:
    static constexpr long all = 1L << 60;
    struct Limits {
        long successes = 0, failures = all;
    };

    explicit ScarceMemory(Limits limits);
    ~ScarceMemory();
    long allocations() const;  // so far, also those that failed
};

int blocks_in_use();  // of this program: allocated and not released

// What a routine of the stand-in library tells its caller.
#pragma once

typedef double Pair __attribute__((vector_size(16)));  // fills a whole argument register

struct Sums {  // large enough to be returned through memory
    long integers;
    Pair reals;
};

struct Arrival : Sums {
    const char* routine;
};

// More arguments of either kind than there are registers.
#define PARAMETERS                                                                                                                         \
    long i1, long i2, long i3, long i4, long i5, long i6, long i7, long i8, Pair r1, Pair r2, Pair r3, Pair r4, Pair r5, Pair r6, Pair r7, \
        Pair r8, long i9, Pair r9
#define INTEGERS (i1 + 2 * i2 + 3 * i3 + 4 * i4 + 5 * i5 + 6 * i6 + 7 * i7 + 8 * i8 + 9 * i9)
#define REALS (r1 + 2 * r2 + 3 * r3 + 4 * r4 + 5 * r5 + 6 * r6 + 7 * r7 + 8 * r8 + 9 * r9)

// Transforms between reals of an odd length and half a spectrum, by their definition: half the sums of a complex one, and the fewest
// roundings. For primes a little above those with codelets nothing is faster.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

// Elements j and n-j of n = 2*half + 1 share their cosines, and their sines but for the sign. So do bins.
struct alignas(64) OddReals {
    i64 half;
    const Wide* factors;  // two rows for each j = 1, 2, ...: cos(2 pi j k / n) for k = 1 to half, and the sines

    // Numbers j are taken in whole groups, those after `half` with factors of 0. Rows begin in cache lines of their own, and vectors may
    // reach beyond the last one.
    static constexpr i64 longest = 107, group = 4, line = 64 / sizeof(Wide), beyond = 256 / sizeof(Wide);
    i64 row() const { return (half + line - 1) / line * line; }
    i64 table_size() const { return (half + group - 1) / group * group * 2 * row() + beyond; }

    void to_spectrum(const Real* x, Cpx* spectrum) const;
    void from_spectrum(const Cpx* spectrum, Real* x) const;
};

}  // namespace VFFT

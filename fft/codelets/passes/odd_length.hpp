// Transforms of an odd length by their definition. For lengths a little above the largest radix nothing is faster.
#pragma once
#include "fft/codelets/passes/pointwise.hpp"

namespace VFFT {

// Elements j and n-j of n = 2*half + 1 share their cosines, and their sines but for the sign.
struct OddLength {
    i64 half;
    const Place *places, *mirrored;  // of elements 0 to half, and of 0 and n-1 down to half+1
    const Real* factors;             // rows j = 1, 2, ...: cos(2 pi j k / n) for k = 0 to half; after each group its sines

    // Rows j are made in whole groups, those after `half` of zeros, and vectors may reach beyond the last one.
    static constexpr i64 group = 4, beyond = 256 / sizeof(Real);
    i64 rows() const { return (half + group - 1) / group * group; }

    // The work space has room for two numbers for each row.
    void transform(const Cpx* in, Cpx* out, Cpx* work) const;
};

}  // namespace VFFT

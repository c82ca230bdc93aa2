// The matrix unit of a processor (SME) in single precision: first stages as sums of outer products, and transposes through its tiles.
#pragma once
#include "fft/codelets/complex/radix.hpp"

namespace VFFT {

constexpr bool has_outer_products = by_precision(false, true, false);

// The length of its vectors in bytes, which is set for each thread; 0 without such a unit.
u64 matrix_unit_bytes();

// First stages of a chain that is decimated in time, for a multiple of 16 columns. They need vectors of 64 bytes; where these have
// another length, `sve_dit_first` does the same.
extern const Codelets<StageFn> sme_first;

template <int R, Direction D> struct SmeCodelets {
    static void first(const FftStage*, const Cpx* in, Cpx* out) requires has_outer_products;
};

// A matrix of complex numbers to its transpose elsewhere, at any length of the vectors. Distances are from row to row.
extern "C" void sme_transpose_complex(i64 rows, i64 columns, const Cpx* in, i64 in_distance, Cpx* out, i64 out_distance);

}  // namespace VFFT

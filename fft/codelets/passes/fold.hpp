// The passes before and after the complex transforms through which real ones are computed. All arrays are dense.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

// A real sequence x of length n = 2m is also m complex numbers z[j] = x[2j] + i x[2j+1]. Unfolding makes the half spectrum of x, m + 1
// bins, from the transform of z, and folding makes what a backward transform takes to z from a half spectrum. Both work in place. `roots`
// are those of fft_twiddles_real_half(m), for unfolding halved. The imaginary parts of bins 0 and m are written as 0 and never read.
void unfold(const Cpx* z, Cpx* spectrum, const Cpx* halved_roots, i64 m);
void fold(const Cpx* spectrum, Cpx* z, const Cpx* roots, i64 m);

// Folds a spectrum that is 0 between bins m/2 and m, and does not read the zeros.
void fold_lower_half(const Cpx* spectrum, Cpx* z, const Cpx* roots, i64 m);

// Two real sequences of length n as one complex sequence z = x + i y, and, for an odd n, their half spectra as its whole spectrum.
void pair_samples(const Real* x, const Real* y, Cpx* z, i64 n);
void part_samples(const Cpx* z, Real* x, Real* y, i64 n);
void pair_bins(const Cpx* x, const Cpx* y, Cpx* z, i64 n);
void part_bins(const Cpx* z, Cpx* x, Cpx* y, i64 n);

// The same for many pairs side by side: bin k of each is in row k of a matrix, whose rows are `pairs` long on the side of z and lie
// `stride` apart on that of the half spectra.
void pair_columns(const Cpx* spectra, Cpx* z, i64 n, i64 pairs, i64 stride);
void part_columns(const Cpx* z, Cpx* spectra, i64 n, i64 pairs, i64 stride);

}  // namespace VFFT

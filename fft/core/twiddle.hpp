// Twiddle factors: the roots of unity that stages multiply by. All are made at planning; executors call no sine.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

// exp(2 pi i k / n), exact by symmetry: factors that mirror each other are equal but for signs.
Cpx fft_twiddle_exact(i64 k, u64 n);

// The factors t(j, p) = exp(sign * 2 pi i * p*j*m / n) of a stage, for columns j < l and inputs 0 < p < radix; n = radix*l*m.
// Columns lie in blocks of `width`, leg by leg inside a block, and those behind the last whole block one by one. A width of
// 0 makes one block of all columns.
void twiddles(Cpx* table, u64 n, u64 radix, u64 l, u64 m, i64 sign, u64 width);

// For a real transform of length 2n: exp(-pi i t / n) for t = 1 to ceil(n/2), at least one.
void fft_twiddles_real_half(Cpx* table, u64 n);

}  // namespace VFFT

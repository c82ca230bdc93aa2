// Moves eight rows side by side, so that they become neighbours, and back.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

constexpr i64 interleaved = 8;  // rows at once: their complex numbers fill at least a vector of 256 bits

// Real transforms of length n may be faster together than one by one, even with these moves before and after: none that are longer, and
// with vectors of up to 256 bits none that have a codelet when they are alone.
constexpr i64 longest_interleaved = by_precision(64, 100, 512);
bool pays_to_interleave(i64 n, i64 sign);

// Element j of row t is rows[t*distance + j] and neighbours[j*interleaved + t], for j < n.
void interleave(const Real* rows, i64 distance, Real* neighbours, i64 n);
void interleave(const Cpx* rows, i64 distance, Cpx* neighbours, i64 n);
void deinterleave(const Real* neighbours, Real* rows, i64 distance, i64 n);
void deinterleave(const Cpx* neighbours, Cpx* rows, i64 distance, i64 n);

}  // namespace VFFT

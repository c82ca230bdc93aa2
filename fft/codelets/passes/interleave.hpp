// Moves eight rows side by side, so that they become neighbours, and back.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

constexpr i64 interleaved = 8;  // rows at once: their complex numbers fill at least a vector of 256 bits

// Element j of row t is rows[t*distance + j] and neighbours[j*interleaved + t], for j < n.
void interleave(const Real* rows, i64 distance, Real* neighbours, i64 n);
void interleave(const Cpx* rows, i64 distance, Cpx* neighbours, i64 n);
void deinterleave(const Real* neighbours, Real* rows, i64 distance, i64 n);
void deinterleave(const Cpx* neighbours, Cpx* rows, i64 distance, i64 n);

}  // namespace VFFT

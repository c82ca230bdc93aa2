// One vector after the other.
#pragma once
#include "fft/prec.hpp"
#include "simd/sve.hpp"

namespace VFFT {
namespace {

// Calls step(here, t) for the vectors of elements t, t+1, ... below n, `together` in a round. As many are in each as lanes of type Lane.
template <class Lane, int together = 8, class Step> INLINE void each_vector(i64 n, Step step)
{
    const i64 lanes = Sve<Lane>::lanes();
    i64 t = 0;
    for (; t + together * lanes <= n; t += together * lanes)
        unroll<together>([&](auto k) INLINED { step(Sve<Lane>::all(), t + k * lanes); });
    for (; t < n; t += lanes) step(Sve<Lane>::below(t, n), t);
}

}  // namespace
}  // namespace VFFT

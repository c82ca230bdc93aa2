// Loops over whole arrays, one vector after the other.
#pragma once
#include "fft/prec.hpp"
#include "simd/sve.hpp"

namespace VFFT {
namespace {

// Calls step(active, t) for the vectors of elements t, t+1, ... below n, `together` in a round. As many are in each as lanes of type Lane.
template <class Lane, int together = 8, class Step> INLINE void each_vector(i64 n, Step step)
{
    const i64 lanes = Sve<Lane>::lanes();
    i64 t = 0;
    for (; t + together * lanes <= n; t += together * lanes)
        unroll<together>([&](auto k) INLINED { step(Sve<Lane>::all(), t + k * lanes); });
    for (; t < n; t += lanes) step(Sve<Lane>::below(t, n), t);
}

// Calls group(V, active, k) for V vectors of neighbouring elements k, k+1, ... at a time. Only a single one may be less than full.
template <class Lane, class Group> INLINE void each_group(i64 n, Group group)
{
    const i64 lanes = Sve<Lane>::lanes();
    i64 k = 0;
    for (; k + 4 * lanes <= n; k += 4 * lanes) group(std::integral_constant<int, 4>(), Sve<Lane>::all(), k);
    for (; k + 2 * lanes <= n; k += 2 * lanes) group(std::integral_constant<int, 2>(), Sve<Lane>::all(), k);
    for (; k < n; k += lanes) group(std::integral_constant<int, 1>(), Sve<Lane>::below(k, n), k);
}

}  // namespace
}  // namespace VFFT

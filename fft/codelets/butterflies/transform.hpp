// The transform of a column, by the butterfly of its radix.
#pragma once
#include "fft/codelets/butterflies/composite.hpp"
#include "fft/codelets/butterflies/prime.hpp"
#include "fft/codelets/butterflies/split_radix.hpp"

namespace VFFT {
namespace {

template <int R> constexpr bool asks_as_needed = R == 17 || R == 19 || R == 23 || R > 24;

// Leg k is what leg(k) returns; output k goes to put(k, y), none before all legs were asked for. Radices that don't fit the
// registers ask for legs when they need them, the others in order.
template <int R, Form F, class V, class Legs, class C, class Put> INLINE void transform(Legs leg, C factors, Put put)
{
    if constexpr (R == 32 || R == 64) split_radix<F, V, R>(leg, factors, put);
    else if constexpr (asks_as_needed<R>) large_butterfly<V, R>(leg, factors, put);
    else
        registers<V, R>([&](auto x) INLINED {
            unroll<R>([&](auto k) INLINED { x[k] = leg(k); });
            butterfly<F, V>(Radix<R>(), x, factors, put);
        });
}

}  // namespace
}  // namespace VFFT

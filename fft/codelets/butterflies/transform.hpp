// The transform of a column, by the butterfly of its radix.
#pragma once
#include "fft/codelets/butterflies/composite.hpp"
#include "fft/codelets/butterflies/prime.hpp"
#include "fft/codelets/butterflies/split_radix.hpp"

namespace VFFT {
namespace {

constexpr bool is_prime(int r)
{
    for (int divisor = 2; divisor * divisor <= r; ++divisor)
        if (r % divisor == 0) return false;
    return true;
}

// These don't fit the registers and ask for legs when they need them, the others in order.
template <int R> constexpr bool is_split_radix = R == 32 || R == 64;
template <int R> constexpr bool is_large_prime = R > 16 && is_prime(R);
template <int R> constexpr bool asks_as_needed = is_split_radix<R> || is_large_prime<R>;

// Leg k is what leg(k) returns; output k goes to put(k, y), none before all legs were asked for.
template <int R, Form F, class V, class Legs, class C, class Put> INLINE void transform(Legs leg, C factors, Put put)
{
    if constexpr (is_split_radix<R>) split_radix<F, V, R>(leg, factors, put);
    else if constexpr (is_large_prime<R>) large_butterfly<V, R>(leg, factors, put);
    else
        registers<V, R>([&](auto x) INLINED {
            unroll<R>([&](auto k) INLINED { x[k] = leg(k); });
            butterfly<F, V>(Radix<R>(), x, factors, put);
        });
}

}  // namespace
}  // namespace VFFT

// Lengths without a formula of their own, in two rounds of butterflies: Q of P legs, then P of Q. In between, the numbers wait in memory.
//
// Where P and Q have no common divisor, legs are numbered by multiples of Q and of P, and outputs by their remainders: then nothing is
// multiplied between the rounds. Else output i of butterfly j is, by exp(-2 pi i/R * i j).
#pragma once
#include <numeric>

#include "fft/codelets/butterflies/transform.hpp"

namespace VFFT {
namespace {

template <int R> constexpr bool has_two_rounds = (R == 22 || R > 24) && !is_prime(R) && !is_split_radix<R>;
template <int R>
requires has_two_rounds<R>
constexpr bool asks_as_needed<R> = true;

// P: as close to Q as may be, without a common divisor if there is such a P.
constexpr int radix_of_first_round(int r)
{
    constexpr int largest = 16;  // that fits the registers
    int best = 0;
    for (int p = 2; p * p <= r; ++p)
        if (r % p == 0 && r / p <= largest && (best == 0 || std::gcd(p, r / p) == 1 || std::gcd(best, r / best) > 1)) best = p;
    return best;
}

template <int R> struct Rounds {
    static constexpr int p = radix_of_first_round(R), q = R / p;
    static constexpr bool rotated = std::gcd(p, q) > 1;

    static constexpr int leg(int i, int j) { return rotated ? q * i + j : (q * i + p * j) % R; }
    static constexpr int output(int i, int j)
    {
        int k = rotated ? i + p * j : 0;
        while (!rotated && (k % p != i || k % q != j)) ++k;
        return k;
    }
};

// exp(-2 pi i k/R)
template <int R> struct Turn {
    Cpx at[R];

    constexpr Turn() : at()
    {
        constexpr long double whole = 6.283185307179586476925286766559005768L;
        for (int k = 0; k < R; ++k) at[k] = {Real(__builtin_cosl(whole * k / R)), Real(-__builtin_sinl(whole * k / R))};
    }
};
template <int R> constexpr Turn<R> turn_by;

template <int R, Form F, class V, class Legs, class C, class Put>
requires has_two_rounds<R> INLINE void transform(Legs leg, C factors, Put put)
{
    using Both = Rounds<R>;
    using Register = std::decay_t<decltype(factors.at[0])>;
    Saved<V, Real, R> between;
    with_factors<Register, Both::p>(factors.direction, [&](auto own) INLINED {
        unroll<Both::q>([&](auto j) INLINED {
            transform<Both::p, F, V>([&](auto i) INLINED { return leg(Leg<Both::leg(i, j)>()); }, own,
                [&](auto i, V y) INLINED {
                    if constexpr (Both::rotated && i * j > 0) y = times(y, repeat<V>(turn_by<R>.at + i * j));
                    between.template set<i * Both::q + j>(y);
                });
        });
    });
    between.forget();
    with_factors<Register, Both::q>(factors.direction, [&](auto own) INLINED {
        unroll<Both::p>([&](auto i) INLINED {
            transform<Both::q, F, V>([&](auto j) INLINED { return between.template get<i * Both::q + j>(); }, own,
                [&](auto j, V y) INLINED { put(Output<Both::output(i, j)>(), y); });
        });
    });
}

}  // namespace
}  // namespace VFFT

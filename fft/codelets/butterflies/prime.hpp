// The odd primes: sums and differences of the legs j and R-j, then a chain of products for every cosine and sine sum.
#pragma once
#include "fft/codelets/butterflies/butterfly.hpp"

namespace VFFT {
namespace {

// A chain takes its products in the order of the legs. The factor of leg j in the chains of output k is that of the angle j k / R,
// folded into the first half of the circle.
template <int R, int J, int K> struct Angle {
    static constexpr int angle = J * K % R, folded = angle > R / 2 ? R - angle : angle;
    static constexpr bool negative = angle != folded;
};

// The cosine sums of the N outputs from First on.
template <int R, int First, int N, class V, class Sums, class C, class Chains>
INLINE void add_cosines(V leg0, Sums sum, C factors, Chains chain)
{
    unroll<R / 2>([&](auto i) INLINED {
        constexpr Leg<i + 1> j;
        const V s = sum(j);
        unroll<N>([&](auto at) INLINED {
            const auto cosine = factors.template cosine<Angle<R, j, First + at>::folded>();
            if constexpr (j == 1) chain[at] = leg0 + s * cosine;
            else chain[at] = chain[at] + s * cosine;
        });
    });
}

template <int R, int First, int N, class V, class Differences, class C, class Chains>
INLINE void add_sines(Differences difference, C factors, Chains chain)
{
    unroll<R / 2>([&](auto i) INLINED {
        constexpr Leg<i + 1> j;
        const V d = difference(j);
        unroll<N>([&](auto at) INLINED {
            using A = Angle<R, j, First + at>;
            const auto sine = factors.template sine<A::folded>();
            if constexpr (j == 1) chain[at] = d * sine;
            else if constexpr (A::negative) chain[at] = chain[at] - d * sine;
            else chain[at] = chain[at] + d * sine;
        });
    });
}

template <int R, int First, int N, class Put, class Chains> INLINE void put_chains(Put put, Chains cosines, Chains sines)
{
    unroll<N>([&](auto at) INLINED { put_pair<First + at, R - First - at>(put, cosines[at], sines[at]); });
}

// Real transforms in two lanes of single precision leave half of a register empty. There the differences lie after the sums, and one
// chain does for both.
template <class V, class Put> constexpr bool share_registers = std::is_same_v<V, float32x2_t>&& takes_sums<Put, V>;

template <int R, int Scale, class Sums, class Differences, class Put>
INLINE void put_shared_sums(float32x2_t leg0, Sums sum, Differences difference, Put put)
{
    constexpr int half = R / 2;
    float32x4_t chains[half], factor[half];
    unroll<half>([&](auto i) INLINED {
        constexpr float c = Scale * factors<R>[i][0], s = Scale * factors<R>[i][1];
        chains[i] = vcombine_f32(leg0, float32x2_t{}), factor[i] = float32x4_t{c, c, s, s};
        asm("" : "+w"(factor[i]));  // one load for all uses
    });
    unroll<half>([&](auto i) INLINED {
        constexpr Leg<i + 1> j;
        const float32x4_t both = vcombine_f32(sum(j), difference(j)), negative_sine = vcombine_f32(sum(j), negative(difference(j)));
        unroll<half>([&](auto at) INLINED {
            using A = Angle<R, j, at + 1>;
            chains[at] = vfmaq_f32(chains[at], A::negative ? negative_sine : both, factor[A::folded - 1]);
        });
    });
    unroll<half>([&](auto at) INLINED { put_pair<at + 1, R - 1 - at>(put, vget_low_f32(chains[at]), vget_high_f32(chains[at])); });
}

// All outputs but the first, when x[j] is the sum of the legs j and R-j and x[R-j] their difference.
template <class V, int R, int Scale = 1, class X, class C, class Put> INLINE void put_sums(X x, C factors, Put put)
{
    constexpr int half = R / 2;
    if constexpr (share_registers<V, Put> && R > 7)
        return put_shared_sums<R, Scale>(
            x[0], [&](int j) INLINED { return x[j]; }, [&](int j) INLINED { return x[R - j]; }, put);
    registers<V, 2 * half>([&](auto chains) INLINED {
        const auto cosines = chains.template part<0, half>(), sines = chains.template part<half, half>();
        add_cosines<R, 1, half>(
            V(x[0]), [&](int j) INLINED { return x[j]; }, factors, cosines);
        add_sines<R, 1, half, V>([&](int j) INLINED { return x[R - j]; }, factors, sines);
        put_chains<R, 1, half>(put, cosines, sines);
    });
}

template <Form F, class V, int R, class X, class C, class Put> INLINE void butterfly(Radix<R>, X x, C factors, Put put)
{
    V total = add(x[1], x[R - 1]);
    unroll<R / 2>([&](auto i) INLINED {
        constexpr int j = i + 1;
        add_and_sub(x[j], x[R - j], x[j], x[R - j]);
        if constexpr (j > 1) total = add(total, x[j]);
    });
    put(Output<0>(), add(total, x[0]));
    put_sums<V, R>(x, factors, put);
}

// From 17 on the sums and differences wait in memory, and the chains are made in blocks that fit the registers, together with
// the factors.
template <class V, int R> using SavedSums = Saved<V, Real, R - 1>;

template <int Scale, class V, int R, class F, int NF, class Put>
INLINE void put_saved_sums(V leg0, SavedSums<V, R>& saved, Factors<F, NF> factors, Put put)
{
    constexpr int half = R / 2, longest = in_pairs<F> ? 18 : half < 12 ? 11 : 7;
    constexpr int blocks = (half + longest - 1) / longest, block = (half + blocks - 1) / blocks;
    if constexpr (share_registers<V, Put>) {
        saved.forget();
        return put_shared_sums<R, Scale>(
            leg0, [&](auto j) INLINED { return saved.template get<j - 1>(); },
            [&](auto j) INLINED { return saved.template get<R - j - 1>(); }, put);
    }
    unroll<blocks>([&](auto number) INLINED {
        constexpr int first = number * block + 1, n = std::min(block, half + 1 - first);
        saved.forget();
        registers<V, 2 * n>([&](auto chains) INLINED {
            const auto cosines = chains.template part<0, n>(), sines = chains.template part<n, n>();
            with_factors<F, R, Scale, true>(factors.direction, [&](auto factors) INLINED {
                add_cosines<R, first, n>(
                    leg0, [&](auto j) INLINED { return saved.template get<j - 1>(); }, factors, cosines);
            });
            with_factors<F, R, Scale, true>(factors.direction, [&](auto factors) INLINED {
                add_sines<R, first, n, V>([&](auto j) INLINED { return saved.template get<R - j - 1>(); }, factors, sines);
            });
            put_chains<R, first, n>(put, cosines, sines);
        });
    });
}

template <class V, int R, class Legs, class F, int NF, class Put> INLINE void large_butterfly(Legs leg, Factors<F, NF> factors, Put put)
{
    SavedSums<V, R> saved;
    const V leg0 = leg(Leg<0>());
    V total = leg0;
    unroll<R / 2>([&](auto i) INLINED {
        constexpr Leg<i + 1> j;
        V sum, difference;
        add_and_sub(leg(j), leg(Leg<R - j>()), sum, difference);
        saved.template set<j - 1>(sum);
        saved.template set<R - j - 1>(difference);
        if constexpr (j == 1) total = sum;
        else total = add(total, sum);
    });
    put(Output<0>(), add(total, leg0));
    put_saved_sums<1, V, R>(leg0, saved, factors, put);
}

}  // namespace
}  // namespace VFFT

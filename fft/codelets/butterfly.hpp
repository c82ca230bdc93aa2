// One butterfly per radix, for every vector unit, codelet family and direction.
//
// A butterfly transforms the legs x[0] to x[R-1], held in registers, and hands output k of the forward transform to
// put(k, y). Nothing in it is multiplied by a complex number: outputs k and R-k are a + i b and a - i b of one cosine sum a
// and one sine sum b, made with real factors. The backward transform has the same outputs with k and R-k exchanged, so a
// codelet only stores them in other places.
#pragma once
#include <algorithm>

#include "fft/codelets/factors.hpp"

namespace VFFT {

// Which products are rounded before they are added. In the fused form none is, in the rounded one some that have two users.
enum class Form { fused, rounded };

namespace {

template <int R> using Radix = std::integral_constant<int, R>;
template <int K> using Output = std::integral_constant<int, K>;

template <int K, int L, class V, class Put> INLINE void put_pair(Put put, V a, std::type_identity_t<V> b)
{
    put(Output<K>(), add_i(a, b));
    put(Output<L>(), sub_i(a, b));
}

template <class V> INLINE void add_and_sub(V a, V b, V& sum, V& difference) { sum = add(a, b), difference = sub(a, b); }

// base + value * factor and base - value * factor
template <bool Rounded, class V, class C> INLINE void add_and_sub(V base, V value, C factor, V& sum, V& difference)
{
    if constexpr (Rounded) add_and_sub(base, V(value * factor), sum, difference);
    else sum = base + value * factor, difference = base - value * factor;
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<2>, X x, C, Put put)
{
    put(Output<0>(), add(x[0], x[1]));
    put(Output<1>(), sub(x[0], x[1]));
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<4>, X x, C, Put put)
{
    const V s0 = add(x[0], x[2]), d0 = sub(x[0], x[2]), s1 = add(x[1], x[3]), d1 = sub(x[1], x[3]);
    put(Output<0>(), add(s0, s1));
    put(Output<2>(), sub(s0, s1));
    put_pair<3, 1>(put, d0, d1);
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<8>, X x, C factors, Put put)
{
    const auto c = factors.template cosine<1>();
    const V s0 = add(x[0], x[4]), s1 = add(x[1], x[5]), s2 = add(x[2], x[6]), s3 = add(x[3], x[7]);
    const V d0 = sub(x[0], x[4]), d1 = sub(x[1], x[5]), d2 = sub(x[2], x[6]), d3 = sub(x[3], x[7]);
    const V e0 = add(s0, s2), e1 = add(s1, s3), p = add(d1, d3), q = sub(d1, d3);
    put(Output<0>(), add(e0, e1));
    put(Output<4>(), sub(e0, e1));
    put_pair<6, 2>(put, sub(s0, s2), sub(s1, s3));
    V a, b, a_, b_;
    add_and_sub<F == Form::rounded>(d0, q, c, a, a_);
    add_and_sub<F == Form::rounded>(d2, p, c, b, b_);
    put_pair<7, 1>(put, a, b);
    put_pair<3, 5>(put, a_, b_);
}

// Odd primes: sums and differences of the legs j and R-j, then a chain of products for every cosine and sine sum.
// The chains are made in blocks of outputs that fit the registers.
template <Form F, class V, int R, class X, class C, class Put> INLINE void butterfly(Radix<R>, X x, C factors, Put put)
{
    constexpr int half = (R - 1) / 2, block = R < 23 ? half : (half + 2) / 3;
    const V x0 = x[0];
    V total = x0;
    unroll<half>([&](auto i) INLINED {
        constexpr int j = i + 1;
        add_and_sub(x[j], x[R - j], x[j], x[R - j]);
        if constexpr (j == 1) total = x[j];
        else total = add(total, x[j]);
    });
    put(Output<0>(), add(total, x0));
    unroll<(half + block - 1) / block>([&](auto number) INLINED {
        constexpr int first = number * block + 1, n = std::min(block, half + 1 - first);
        registers<V, 2 * n>([&](auto sums) INLINED {
            unroll<half * n>([&](auto i) INLINED {
                constexpr int j = i / n + 1, at = i % n, q = j * (first + at) % R, angle = q <= half ? q : R - q;
                const auto c = factors.template cosine<angle>();
                const auto s = factors.template sine<angle>();
                V &a = sums[at], &b = sums[n + at];
                if constexpr (j == 1) a = x0 + x[j] * c, b = x[R - j] * s;
                else if constexpr (q <= half) a = a + x[j] * c, b = b + x[R - j] * s;
                else a = a + x[j] * c, b = b - x[R - j] * s;
            });
            unroll<n>([&](auto at) INLINED { put_pair<first + at, R - first - at>(put, sums[at], sums[n + at]); });
        });
    });
}

}  // namespace
}  // namespace VFFT

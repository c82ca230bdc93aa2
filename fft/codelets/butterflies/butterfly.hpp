// A butterfly is a transform of R numbers in straight-line code. There is one per radix R, for every vector unit, codelet family and
// direction.
//
// It transforms the legs x[0] to x[R-1], which it may overwrite, and hands output k of the forward transform to put(k, y). Nothing in it is
// multiplied by a complex number: outputs k and R-k are a + i b and a - i b of one cosine sum a and one sine sum b, made with real factors.
// The backward transform has the same outputs with k and R-k exchanged, so a codelet only stores them in other places.
#pragma once
#include <algorithm>

#include "fft/codelets/butterflies/factors.hpp"

namespace VFFT {

// Which products are rounded before they are added. In the fused form none is, in the rounded one some that have two users.
enum class Form { fused, rounded };

namespace {

template <int R> using Radix = std::integral_constant<int, R>;
template <int J> using Leg = std::integral_constant<int, J>;
template <int K> using Output = std::integral_constant<int, K>;

// Where each lane holds a real transform, put takes the two sums as they are: the real and the imaginary part of output K.
template <class Put, class V> constexpr bool takes_sums = requires(Put put, V& sum) { put(Output<0>(), sum, sum); };

template <int K, int L, class V, class Put> INLINE void put_pair(Put put, V a, std::type_identity_t<V> b)
{
    if constexpr (takes_sums<Put, V>) put(Output<K>(), a, b);
    else {
        put(Output<K>(), add_i(a, b));
        put(Output<L>(), sub_i(a, b));
    }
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

}  // namespace
}  // namespace VFFT

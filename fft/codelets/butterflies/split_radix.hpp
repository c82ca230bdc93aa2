// Radices 32 and 64: a conjugate-pair split radix transform of real sums.
//
// The transform of N legs is carried as cosine sums a[k] and sine sums b[k], k = 0 to N/2, of which outputs k and N-k are
// a[k] - i b[k] and a[k] + i b[k]. It is made of the transform of the even legs and of two of a quarter of the length, of the
// legs that follow and that precede every fourth one; the factors of the latter two are conjugates.
#pragma once
#include "fft/codelets/butterflies/butterfly.hpp"

namespace VFFT {
namespace {

// Each of the four sums of a rotation has one rounded and one fused product; results depend on which. True: the cosine's.
constexpr bool cosine_rounded(int n, int k, int sum) { return n == 16 ? sum < 2 : n == 64 && (k == 1 || k == 7) ? sum != 3 : sum != 0; }

// In the rounded form: whether the products by sqrt(1/2) are rounded in the transform of n legs from leg `first` on.
constexpr bool half_rounded(int radix, int n, int first, bool sine)
{
    if (radix == 32) return n == 8 && first == 1 && sine;
    return n >= 16 && first != 63 && (sine || (n == 16 && first == 0));
}

// a c + b s, and a c - b s or its negative, with the product that is rounded first.
template <bool Cosine, class V, class C, class S> INLINE V rotated_sum(const V& a, C c, const V& b, S s)
{
    if constexpr (Cosine) return a * c + b * s;
    else return b * s + a * c;
}
template <bool Cosine, class V, class C, class S> INLINE V rotated_difference(const V& a, C c, const V& b, S s)
{
    if constexpr (Cosine) return a * c - b * s;
    else return b * s - a * c;
}

// Adds or subtracts what is known with the other sign.
template <bool Minus, class V> INLINE V plus(V a, V b)
{
    if constexpr (Minus) return sub(a, b);
    else return add(a, b);
}

using Plain = std::false_type;
using Minus = std::true_type;  // the sine sum comes with the other sign

// Collects the sums of a transform of N legs: the cosine sum k in at[k], the sine sum in at[N-k].
template <int N, class V, class At> INLINE auto collect(At at)
{
    return [=](auto k, auto minus, V cosine, auto... sine) INLINED {
        at[k] = cosine;
        if constexpr (sizeof...(sine) > 0 && minus) at[N - k] = negative(sine...);
        else if constexpr (sizeof...(sine) > 0) at[N - k] = V(sine...);
    };
}

// The sums of N legs, of those of the even ones, of the ones that follow every fourth (u) and of the ones that precede it (v).
template <Form F, int R, int N, int First, class V, class E, class U, class C, class Emit>
INLINE void join_sums(E e, U u, U v, C factors, Emit emit)
{
    constexpr int half = N / 2, quarter = N / 4;
    const V odd = add(u[0], v[0]);
    emit(Output<0>(), Plain(), add(e[0], odd));
    emit(Output<half>(), Plain(), sub(e[0], odd));
    emit(Output<quarter>(), Plain(), e[quarter], sub(u[0], v[0]));
    unroll<N / 8 - 1>([&](auto i) INLINED {
        constexpr int k = i + 1;
        const auto c = factors.template cosine<k * R / N>();
        const auto s = factors.template sine<k * R / N>();
        const V &ea = e[k], &eb = e[half - k], &fa = e[quarter - k], &fb = e[quarter + k];
        const V &ua = u[k], &ub = u[quarter - k], &va = v[k], &vb = v[quarter - k];
        // p = w^k u and q = w^-k v, w = exp(-2 pi i / N); pa and qb may have the other sign
        constexpr bool minus_p = !cosine_rounded(N, k, 0), minus_q = !cosine_rounded(N, k, 3);
        const V pa = rotated_difference<!minus_p>(ua, c, ub, s), pb = rotated_sum<cosine_rounded(N, k, 1)>(ub, c, ua, s);
        const V qa = rotated_sum<cosine_rounded(N, k, 2)>(va, c, vb, s), qb = rotated_difference<!minus_q>(vb, c, va, s);
        const V sa = plus<minus_p>(qa, pa), da = plus<!minus_p>(pa, qa);  // da has the sign of pa
        const V sb = plus<minus_q>(pb, qb), db = plus<!minus_q>(pb, qb);
        emit(Output<k>(), Plain(), add(ea, sa), add(eb, sb));
        emit(Output<half - k>(), Plain(), sub(ea, sa), sub(sb, eb));
        emit(Output<quarter - k>(), Plain(), add(fa, db), plus<minus_p>(fb, da));
        emit(Output<quarter + k>(), std::bool_constant<minus_p>(), sub(fa, db), plus<!minus_p>(da, fb));
    });
    constexpr int k = N / 8;
    constexpr bool rounded = F == Form::rounded;
    const auto c = factors.template cosine<R / 8>();
    V a, b, a_, b_;
    add_and_sub<rounded && half_rounded(R, N, First, false)>(e[k], add(u[k], v[k]), c, a, a_);
    add_and_sub<rounded && half_rounded(R, N, First, true)>(e[half - k], sub(u[k], v[k]), c, b, b_);
    emit(Output<k>(), Plain(), a, b);
    emit(Output<half - k>(), Minus(), a_, b_);
}

// The transform of the N legs that lie Step apart from First on. Its sums go to emit(k, sign of the sine sum, a, b); where k = 0
// and N/2 there is no sine sum.
template <Form F, int R, int N, int First, int Step, class V, class Legs, class C, class Emit>
INLINE void sums(Legs leg, C factors, Emit emit)
{
    constexpr int half = N / 2, quarter = N / 4;
    const auto own = [&](auto q) INLINED { return leg(Leg<(First + q * Step) % R>()); };
    if constexpr (N == 2) {
        V a0, a1;
        add_and_sub(own(Leg<0>()), own(Leg<1>()), a0, a1);
        emit(Output<0>(), Plain(), a0);
        emit(Output<1>(), Plain(), a1);
    } else if constexpr (N == 4) {
        V even, odd, a1, b1;
        add_and_sub(own(Leg<0>()), own(Leg<2>()), even, a1);
        add_and_sub(own(Leg<1>()), own(Leg<3>()), odd, b1);
        emit(Output<0>(), Plain(), add(even, odd));
        emit(Output<1>(), Plain(), a1, b1);
        emit(Output<2>(), Plain(), sub(even, odd));
    } else
        registers<V, N>([&](auto parts) INLINED {
            const auto e = parts.template part<0, half>();
            const auto u = parts.template part<half, quarter>(), v = parts.template part<half + quarter, quarter>();
            sums<F, R, half, First, 2 * Step, V>(leg, factors, collect<half, V>(e));
            sums<F, R, quarter, (First + Step) % R, 4 * Step, V>(leg, factors, collect<quarter, V>(u));
            sums<F, R, quarter, (First + R - Step) % R, 4 * Step, V>(leg, factors, collect<quarter, V>(v));
            join_sums<F, R, N, First, V>(e, u, v, factors, emit);
        });
}

template <Form F, class V, int R, class Legs, class C, class Put> INLINE void split_radix(Legs leg, C factors, Put put)
{
    sums<F, R, R, 0, 1, V>(leg, factors, [&](auto k, auto minus, V cosine, auto... sine) INLINED {
        if constexpr (sizeof...(sine) == 0) put(k, cosine);
        else if constexpr (minus) put_pair<k, R - k>(put, cosine, sine...);
        else put_pair<R - k, k>(put, cosine, sine...);
    });
}

}  // namespace
}  // namespace VFFT

// Radices 32 and 64: a conjugate-pair split radix transform of real sums.
//
// The transform of N legs is carried as cosine sums a[k] and sine sums b[k], k = 0 to N/2, of which outputs k and N-k are
// a[k] - i b[k] and a[k] + i b[k]. It is made of the transform of the even legs and of two of a quarter of the length, of the
// legs that follow and that precede every fourth one; the factors of the latter two are conjugates.
#pragma once
#include "fft/codelets/butterfly.hpp"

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

// a * c + b * s and a * c - b * s, with the product that is rounded first.
template <bool Cosine, class V, class C, class S> INLINE V rotated_sum(const V& a, C c, const V& b, S s)
{
    if constexpr (Cosine) return a * c + b * s;
    else return b * s + a * c;
}
template <bool Cosine, class V, class C, class S> INLINE V rotated_difference(const V& a, C c, const V& b, S s)
{
    if constexpr (Cosine) return a * c - b * s;
    else return negative(V(b * s)) + a * c;
}

template <Form F, int R, int N, int First, int Step, class V, class Legs, class C, class A, class B>
INLINE void sums(Legs leg, C factors, A a, B b)
{
    constexpr int half = N / 2, quarter = N / 4;
    const auto own = [&](auto q) INLINED { return leg(Leg<(First + q * Step) % R>()); };
    if constexpr (N == 2) add_and_sub(own(Leg<0>()), own(Leg<1>()), a[0], a[1]);
    else if constexpr (N == 4) {
        V even, odd;
        add_and_sub(own(Leg<0>()), own(Leg<2>()), even, a[1]);
        add_and_sub(own(Leg<1>()), own(Leg<3>()), odd, b[1]);
        add_and_sub(even, odd, a[0], a[2]);
    } else {
        constexpr int e = quarter + 1, o = quarter / 2 + 1;
        registers<V, 2 * e + 4 * o>([&](auto parts) INLINED {
            const auto ea = parts.template part<0, e>(), eb = parts.template part<e, e>();
            const auto ua = parts.template part<2 * e, o>(), ub = parts.template part<2 * e + o, o>();
            const auto va = parts.template part<2 * e + 2 * o, o>(), vb = parts.template part<2 * e + 3 * o, o>();
            sums<F, R, half, First, 2 * Step, V>(leg, factors, ea, eb);
            sums<F, R, quarter, (First + Step) % R, 4 * Step, V>(leg, factors, ua, ub);
            sums<F, R, quarter, (First + R - Step) % R, 4 * Step, V>(leg, factors, va, vb);

            const V odd = add(ua[0], va[0]);
            a[0] = add(ea[0], odd), a[half] = sub(ea[0], odd);
            a[quarter] = ea[quarter], b[quarter] = sub(ua[0], va[0]);
            unroll<N / 8>([&](auto i) INLINED {
                constexpr int k = i + 1;
                const auto c = factors.template cosine<k * R / N>();
                const auto s = factors.template sine<k * R / N>();
                if constexpr (8 * k == N) {
                    constexpr bool rounded = F == Form::rounded;
                    add_and_sub<rounded && half_rounded(R, N, First, false)>(ea[k], add(ua[k], va[k]), c, a[k], a[half - k]);
                    add_and_sub<rounded && half_rounded(R, N, First, true)>(eb[k], sub(ua[k], va[k]), c, b[k], b[half - k]);
                    b[half - k] = negative(b[half - k]);
                } else {
                    const V pa = rotated_difference<cosine_rounded(N, k, 0)>(ua[k], c, ub[k], s);
                    const V pb = rotated_sum<cosine_rounded(N, k, 1)>(ub[k], c, ua[k], s);
                    const V qa = rotated_sum<cosine_rounded(N, k, 2)>(va[k], c, vb[k], s);
                    const V qb = rotated_difference<cosine_rounded(N, k, 3)>(vb[k], c, va[k], s);
                    const V sa = add(pa, qa), sb = add(pb, qb), da = sub(pa, qa), db = sub(pb, qb);
                    a[k] = add(ea[k], sa), a[half - k] = sub(ea[k], sa);
                    b[k] = add(eb[k], sb), b[half - k] = sub(sb, eb[k]);
                    a[quarter + k] = sub(ea[quarter - k], db), a[quarter - k] = add(ea[quarter - k], db);
                    b[quarter + k] = sub(da, eb[quarter - k]), b[quarter - k] = add(eb[quarter - k], da);
                }
            });
        });
    }
}

template <Form F, class V, int R, class Legs, class C, class Put> INLINE void split_radix(Legs leg, C factors, Put put)
{
    registers<V, R + 2>([&](auto both) INLINED {
        const auto a = both.template part<0, R / 2 + 1>(), b = both.template part<R / 2 + 1, R / 2 + 1>();
        sums<F, R, R, 0, 1, V>(leg, factors, a, b);
        put(Output<0>(), a[0]);
        put(Output<R / 2>(), a[R / 2]);
        unroll<R / 2 - 1>([&](auto i) INLINED { put_pair<R - 1 - i, i + 1>(put, a[i + 1], b[i + 1]); });
    });
}

}  // namespace
}  // namespace VFFT

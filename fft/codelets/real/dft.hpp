// Real transforms of fixed small lengths in straight-line code: n samples to half a spectrum, and back.
//
// Conjugate-pair split radix: the even samples are a transform of half the length, the samples 4j+1 and 4j-1 two of a quarter.
// A rotation is two fused operations with the tangent of its angle. The cosine stays pending until the next addition takes it
// in, so nothing is ever only multiplied, and a length of 16 takes 58 operations, one of 128 takes 956.
//
// V is a real number, or a vector with a transform in each lane; add, sub and negative are those of its vector layer, which is
// included first. The n values live in n registers, in halfcomplex order: Re X[k]
// in place k, Im X[k] in place n-k. A part of a transform works where its bins lie, and its type knows these places.
#pragma once
#include <arm_neon.h>

#include <type_traits>

#include "fft/codelets/butterflies/transform.hpp"

namespace VFFT {
namespace {

constexpr long double turn = 6.283185307179586476925286766559005768L;
constexpr double cosine(int k, int n) { return __builtin_cosl(turn * k / n); }
constexpr double sine(int k, int n) { return __builtin_sinl(turn * k / n); }

// a + b c and a - b c, rounded once, and b c
INLINE double add_product(double a, double b, double c) { return __builtin_fma(b, c, a); }
INLINE double sub_product(double a, double b, double c) { return __builtin_fma(-b, c, a); }
INLINE float add_product(float a, float b, double c) { return __builtin_fmaf(b, float(c), a); }
INLINE float sub_product(float a, float b, double c) { return __builtin_fmaf(-b, float(c), a); }
INLINE float64x2_t add_product(float64x2_t a, float64x2_t b, double c) { return vfmaq_n_f64(a, b, c); }
INLINE float64x2_t sub_product(float64x2_t a, float64x2_t b, double c) { return vfmsq_n_f64(a, b, c); }
INLINE float32x2_t add_product(float32x2_t a, float32x2_t b, double c) { return vfma_n_f32(a, b, c); }
INLINE float32x2_t sub_product(float32x2_t a, float32x2_t b, double c) { return vfms_n_f32(a, b, c); }
INLINE float32x4_t add_product(float32x4_t a, float32x4_t b, double c) { return vfmaq_n_f32(a, b, c); }
INLINE float32x4_t sub_product(float32x4_t a, float32x4_t b, double c) { return vfmsq_n_f32(a, b, c); }
template <class V> INLINE V add_product(V a, V b, double c) { return svmla_x(all(a), a, b, c); }
template <class V> INLINE V sub_product(V a, V b, double c) { return svmls_x(all(a), a, b, c); }
INLINE double product(double b, double c) { return b * c; }
INLINE float product(float b, double c) { return b * float(c); }
INLINE float64x2_t product(float64x2_t b, double c) { return vmulq_n_f64(b, c); }
INLINE float32x2_t product(float32x2_t b, double c) { return vmul_n_f32(b, c); }
INLINE float32x4_t product(float32x4_t b, double c) { return vmulq_n_f32(b, c); }
template <class V> INLINE V product(V b, double c) { return svmul_x(all(b), b, c); }

// Long vectors load every constant they are multiplied by, so there an odd length makes do with one for each sine. All others save
// a product for every pair of results instead.
template <class V> constexpr bool few_constants =
    !std::is_arithmetic_v<V> && !std::is_same_v<V, float64x2_t> && !std::is_same_v<V, float32x4_t> && !std::is_same_v<V, float32x2_t>;

// a + c b
template <double c, class V> INLINE V plus(V a, V b)
{
    if constexpr (c == 1) return add(a, b);
    else if constexpr (c == -1) return sub(a, b);
    else if constexpr (c < 0) return sub_product(a, b, -c);
    else return add_product(a, b, c);
}

// -a + b c and -a - b c, rounded once. NEON hasn't got them.
template <class V> constexpr bool negates = std::is_arithmetic_v<V> || few_constants<V>;
template <class V> INLINE V add_product_to_minus(V a, V b, double c)
{
    if constexpr (std::is_arithmetic_v<V>) return add_product(-a, b, c);
    else return svnmls_x(all(a), a, b, c);
}
template <class V> INLINE V sub_product_from_minus(V a, V b, double c)
{
    if constexpr (std::is_arithmetic_v<V>) return sub_product(-a, b, c);
    else return svnmla_x(all(a), a, b, c);
}

// s (a + c b) for a sign s. Vectors that can't negate on the way leave a minus pending, see sign(), until the last addition.
template <int s, double c, bool last, class V> INLINE V signed_plus(V a, V b)
{
    if constexpr (s > 0) return plus<c>(a, b);
    else if constexpr (!negates<V>) return last ? negative(plus<c>(a, b)) : plus<c>(a, b);
    else if constexpr (c < 0) return add_product_to_minus(a, b, -c);
    else return sub_product_from_minus(a, b, c);
}

// The parts of a transform. factor(k) is what bin k of a backward transform still has to be multiplied by.
template <int N> struct Whole {
    static constexpr int n = N;
    static constexpr int re(int k) { return k; }
    static constexpr int im(int k) { return n - k; }
    static constexpr int sample(int j) { return j; }
    static constexpr double factor(int) { return 1; }
};

template <class P> struct Evens {
    static constexpr int n = P::n / 2;
    static constexpr int re(int k) { return P::re(k); }
    static constexpr int im(int k) { return P::im(k); }
    static constexpr int sample(int j) { return P::sample(2 * j); }
    static constexpr double factor(int k) { return P::factor(k) * (2 * k == n ? 2 : 1); }
};

// The samples 4j+Side, where Side is 1 or -1. Both sides keep their real bins in the places of one complex bin.
template <class P, int Side> struct Quarter {
    static constexpr int n = P::n / 4;
    static constexpr bool is_real(int k) { return k == 0 || 2 * k == n; }
    static constexpr int re(int k) { return Side > 0 ? P::re(2 * n - k) : is_real(k) ? P::im(n + k) : P::re(n + k); }
    static constexpr int im(int k) { return Side > 0 ? P::im(2 * n - k) : P::im(n + k); }
    static constexpr int sample(int j) { return P::sample((4 * j + Side + P::n) % P::n); }
    static constexpr double factor(int k) { return k == 0 ? 1 : P::factor(k) * cosine(k, P::n) * (2 * k == n ? 2 : 1); }
};

// For a length that is twice an odd one: the samples 2j (Odd = 0) and n/2 + 2j. Nothing has to be rotated between them.
template <class P, int Odd> struct Half {
    static constexpr int n = P::n / 2;
    static constexpr int re(int k) { return P::re(Odd ? n - k : k); }
    static constexpr int im(int k) { return P::im(Odd ? n - k : k); }
    static constexpr int sample(int j) { return P::sample((2 * j + Odd * n) % P::n); }
    static constexpr double factor(int k) { return P::factor(k) * (Odd && k % 2 ? -1 : 1); }
};

// The number by which m has to be multiplied to leave 1 after divisions by p; 0: there is none.
constexpr int inverse(int m, int p)
{
    for (int i = 1; i < p; ++i)
        if (i * m % p == 1) return i;
    return 0;
}

// For an odd length p*n: the samples p*j + q. Part q keeps bin k in the place of bin k + q*n, and bin 0, which is real, in one of bin q*n.
// If p doesn't divide n, the samples begin where nothing has to be rotated between the parts.
template <class P, int p, int q> struct OneOf {
    static constexpr int n = P::n / p, i = inverse(n, p), first = i ? i * n * q : q;
    static constexpr int folded(int k) { return 2 * k < P::n ? k : P::n - k; }
    static constexpr int re(int k) { return k == 0 && 2 * q > p ? P::im((p - q) * n) : P::re(folded(k + q * n)); }
    static constexpr int im(int k) { return P::im(folded(k + q * n)); }
    static constexpr int sample(int j) { return P::sample((p * j + first) % P::n); }
    static constexpr double factor(int) { return 1; }

    // Part q of bin k is rotated by `turns(k)` / (p*n) before a transform of length p, of which bin k + q*n is this result.
    static constexpr int turns(int k) { return i ? 0 : q * k; }
    static constexpr int result(int k) { return (q + i * k) % p; }
};

// The bins 0, m, 2m, ... of a whole, as a transform of their own.
template <class P, int m> struct EveryBin {
    static constexpr int n = P::n / m;
    static constexpr int re(int k) { return P::re(m * k); }
    static constexpr int im(int k) { return P::im(m * k); }
    static constexpr int sample(int j) { return j; }
    static constexpr double factor(int k) { return P::factor(m * k); }
};

template <int k> using Constant = std::integral_constant<int, k>;

constexpr int smallest_factor(int odd)
{
    int p = 3;
    while (odd % p) p += 2;
    return p;
}
template <int n> constexpr bool is_odd_product = n % 2 && n >= 15 && !is_prime(n);

// Vectors take odd parts of at least `Shortest` samples through the complex butterfly of their radix, whose factors stay in registers:
// of real legs, its cosine and sine sums are the real and imaginary parts of the spectrum.
template <class V, int n, int Shortest> constexpr bool has_butterfly =
    !std::is_arithmetic_v<V> && n % 2 && n >= Shortest && factors<n>[0][0] != 0;
template <class V> using FactorRegister = std::conditional_t<std::is_same_v<V, float32x4_t>, float32x2_t, V>;

template <class P, class V, class Get, class Out> INLINE void butterfly_forward(Get get, Out out)
{
    constexpr int n = P::n;
    with_factors<FactorRegister<V>, nearest(n)>(Direction::forward, [&](auto factors) INLINED {
        const auto leg = [&](auto j) INLINED { return V(get(Constant<P::sample(j)>())); };
        transform<n, Form::fused, V>(leg, factors, [&](auto k, V re, auto... im) INLINED {
            constexpr int bin = 2 * k < n ? k : n - k;
            out[P::re(bin)] = re;
            if constexpr (k > 0) out[P::im(bin)] = bin == k ? V(im...) : negative(V(im...));
        });
    });
}

// Backward, the sum of legs k and n-k is twice the real part of bin k, and their difference twice the imaginary part.
template <class P, class V, class In, class Put> INLINE void butterfly_backward(In in, Put put)
{
    constexpr int n = P::n;
    with_factors<FactorRegister<V>, nearest(n)>(Direction::forward, [&](auto factors) INLINED {
        const auto leg = [&](auto k) INLINED -> V {
            constexpr int bin = 2 * k < n ? k : n - k;
            constexpr double f = P::factor(bin), signed_f = bin == k ? f : -f;
            const V re = f == 1 ? in[P::re(bin)] : product(in[P::re(bin)], f);
            if constexpr (k == 0) return re;
            else return plus<signed_f>(re, in[P::im(bin)]);
        };
        transform<n, Form::fused, V>(leg, factors, [&](auto j, V even, auto... odd) INLINED {
            if constexpr (j == 0) put(Constant<P::sample(0)>(), even);
            else put(Constant<P::sample(j)>(), add(even, V(odd...))), put(Constant<P::sample(n - j)>(), sub(even, V(odd...)));
        });
    });
}

// The bins of a prime length are such sums but for the factor 2, which the factors have instead.
template <class P, class V, class In, class Put> INLINE void prime_backward(In in, Put put)
{
    constexpr int n = P::n, half = n / 2;
    const V first = in[P::re(0)];
    const auto put_samples = [&](auto j, V even, V odd) INLINED {
        put(Constant<P::sample(j)>(), add(even, odd)), put(Constant<P::sample(n - j)>(), sub(even, odd));
    };
    const auto scaled = [](auto k, V v) INLINED {
        if constexpr (P::factor(k) == 1) return v;
        else return product(v, P::factor(k));
    };
    V total;
    const auto each = [&](auto set) INLINED {
        unroll<half>([&](auto i) INLINED {
            constexpr Constant<i + 1> k;
            const V re = scaled(k, in[P::re(k)]);
            if constexpr (k == 1) total = re;
            else total = add(total, re);
            set(k, re), set(Constant<n - k>(), scaled(k, in[P::im(k)]));
        });
        put(Constant<P::sample(0)>(), plus<2.0>(first, total));
    };
    with_factors<FactorRegister<V>, n, 2>(Direction::forward, [&](auto factors) INLINED {
        if constexpr (n < 17) {
            registers<V, n>([&](auto x) INLINED {
                x[0] = first;
                each([&](int j, V v) INLINED { x[j] = v; });
                put_sums<V, n, 2>(x, factors, put_samples);
            });
        } else {
            SavedSums<V, n> saved;
            each([&](auto j, V v) INLINED { saved.template set<j - 1>(v); });
            put_saved_sums<2, V, n>(first, saved, factors, put_samples);
        }
    });
}

// The forward transform takes sample j from get(j) and writes the spectrum to `out` by place, after the last sample is read.
// x is where it works.
template <class P, class V, class X, class Get, class Out> INLINE void forward(Get get, X x, Out out);

// A complex transform of length p in place, through the real ones of both parts. Backward, its results come in reverse.
template <int p, class V, class X> INLINE void transform_complex(X re, X im)
{
    forward<Whole<p>, V>([&](auto q) INLINED { return V(re[q]); }, re, re);
    forward<Whole<p>, V>([&](auto q) INLINED { return V(im[q]); }, im, im);
    unroll<p / 2>([&](auto i) INLINED {
        constexpr int k = i + 1;
        const V ar = re[k], ai = re[p - k], br = im[k], bi = im[p - k];
        re[k] = sub(ar, bi), im[k] = add(br, ai), re[p - k] = add(ar, bi), im[p - k] = sub(br, ai);
    });
}

// For each bin k of p parts of length m: load(k, q, re, im) for every part q, a transform of length p, and store(k, q, re, im).
template <int p, int m, class V, class Load, class Store> INLINE void transform_across(Load load, Store store)
{
    unroll<m / 2>([&](auto i) INLINED {
        registers<V, 2 * p>([&](auto parts) INLINED {
            const auto re = parts.template part<0, p>(), im = parts.template part<p, p>();
            unroll<p>([&](auto q) INLINED { load(Constant<i + 1>(), q, re, im); });
            transform_complex<p, V>(re, im);
            unroll<p>([&](auto q) INLINED { store(Constant<i + 1>(), q, re, im); });
        });
    });
}

// (re + i im) exp(-2 pi i k / n)
template <int k, int n, class V> INLINE void rotate(V& re, V& im)
{
    if constexpr (k != 0) {
        const V x = re, y = im;
        re = plus<sine(k, n)>(product(x, cosine(k, n)), y), im = plus<-sine(k, n)>(product(y, cosine(k, n)), x);
    }
}

// What the backward transform does with bins a = X[k] and b = X[n/2-k], b with the factor r beside a's: even = a + conj b
// and odd = a - conj b.
template <double r, class V> INLINE void fold_bins(V ar, V ai, V br, V bi, V& even_re, V& even_im, V& odd_re, V& odd_im)
{
    even_re = plus<r>(ar, br), even_im = plus<-r>(ai, bi);
    odd_re = plus<-r>(ar, br), odd_im = plus<r>(ai, bi);
}

// The backward transform reads bins from `in` by place, each before it writes x there, and hands sample j to put(j, value).
template <class P, class V, class In, class X, class Put> INLINE void backward(In in, X x, Put put);

template <class P, class V, class In, class X> INLINE void split_bins(In in, X x)
{
    constexpr int n = P::n;
    constexpr double f = P::factor(n / 2), g = 2 * P::factor(n / 4);
    const V first = in[P::re(0)], middle = in[P::re(n / 2)], quarter = in[P::im(n / 4)], odd = plus<-f>(first, middle);
    x[P::re(0)] = plus<f>(first, middle), x[P::re(n / 4)] = in[P::re(n / 4)];
    x[P::re(n / 2)] = plus<-g>(odd, quarter), x[P::im(n / 4)] = plus<g>(odd, quarter);
    unroll<(n / 4 - 1) / 2>([&](auto i) INLINED {
        constexpr int k = i + 1, a = k, b = n / 2 - k, c = n / 4 + k, d = n / 4 - k;
        constexpr double q = P::factor(d) / P::factor(a), t = sine(k, n) / cosine(k, n);
        V ar, ai, br, bi, cr, ci, dr, di;
        fold_bins<P::factor(b) / P::factor(a), V>(in[P::re(a)], in[P::im(a)], in[P::re(b)], in[P::im(b)], ar, ai, br, bi);
        fold_bins<P::factor(c) / P::factor(d), V>(in[P::re(d)], in[P::im(d)], in[P::re(c)], in[P::im(c)], dr, di, cr, ci);
        const V zr = plus<-q>(br, ci), zi = plus<-q>(bi, cr), yr = plus<q>(br, ci), yi = plus<q>(bi, cr);
        x[P::re(a)] = ar, x[P::im(a)] = ai, x[P::re(d)] = dr, x[P::im(d)] = di;
        x[P::re(b)] = plus<-t>(zr, zi), x[P::im(b)] = plus<t>(zi, zr);
        x[P::re(c)] = plus<t>(yr, yi), x[P::im(c)] = plus<-t>(yi, yr);
    });
    if constexpr (n % 8 == 0) {
        constexpr int a = n / 8, b = 3 * a;
        V ar, ai, br, bi;
        fold_bins<P::factor(b) / P::factor(a), V>(in[P::re(a)], in[P::im(a)], in[P::re(b)], in[P::im(b)], ar, ai, br, bi);
        x[P::re(a)] = ar, x[P::im(a)] = ai, x[P::re(b)] = sub(br, bi), x[P::im(b)] = add(br, bi);
    }
}

template <class P, class V, class In, class X> INLINE void halve_bins(In in, X x)
{
    constexpr int n = P::n;
    constexpr double f = P::factor(n / 2);
    const V first = in[P::re(0)], middle = in[P::re(n / 2)];
    x[P::re(0)] = plus<f>(first, middle), x[P::re(n / 2)] = plus<-f>(first, middle);
    unroll<(n / 2 - 1) / 2>([&](auto i) INLINED {
        constexpr int a = i + 1, b = n / 2 - a;
        V ar, ai, br, bi;
        fold_bins<P::factor(b) / P::factor(a), V>(in[P::re(a)], in[P::im(a)], in[P::re(b)], in[P::im(b)], ar, ai, br, bi);
        x[P::re(a)] = ar, x[P::im(a)] = ai, x[P::re(b)] = br, x[P::im(b)] = bi;
    });
}

// Bins k + q*m of an odd length p*m become bin k of its parts q.
template <class P, int p, class V, class In, class X> INLINE void divide_bins(In in, X x)
{
    constexpr int n = P::n, m = n / p;
    registers<V, p>([&](auto first) INLINED {
        backward<EveryBin<P, m>, V>(in, x, [&](auto q, V v) INLINED { first[q] = v; });
        unroll<p>([&](auto q) INLINED { x[OneOf<P, p, q>::re(0)] = first[q]; });
    });
    const auto load = [&](auto k, auto q, auto re, auto im) INLINED {
        using Part = OneOf<P, p, q>;
        constexpr int bin = Part::folded(k + q * m), to = Part::result(k);
        constexpr double f = P::factor(bin), im_f = bin == k + q * m ? f : -f;
        re[to] = f == 1 ? V(in[P::re(bin)]) : product(V(in[P::re(bin)]), f);
        im[to] = im_f == 1 ? V(in[P::im(bin)]) : im_f == -1 ? negative(V(in[P::im(bin)])) : product(V(in[P::im(bin)]), im_f);
    };
    transform_across<p, m, V>(load, [&](auto k, auto q, auto re, auto im) INLINED {
        using Part = OneOf<P, p, q>;
        V a = re[(p - q) % p], b = im[(p - q) % p];
        rotate<-Part::turns(k), n>(a, b);
        x[Part::re(k)] = a, x[Part::im(k)] = b;
    });
}

template <class P, class V, class In, class X, class Put> INLINE void odd_backward(In in, X x, Put put)
{
    constexpr int n = P::n, h = n / 2;
    const V first = in[P::re(0)];
    V total = first;
    unroll<h>([&](auto i) INLINED {
        constexpr int k = i + 1;
        x[P::re(k)] = in[P::re(k)], x[P::im(k)] = in[P::im(k)];
        total = plus<2 * P::factor(k)>(total, x[P::re(k)]);
    });
    put(Constant<P::sample(0)>(), total);
    unroll<h>([&](auto i) INLINED {
        constexpr int j = i + 1;
        constexpr double first_sine = 2 * P::factor(1) * sine(j, n), s = few_constants<V> ? 1 : first_sine;
        V even = first, odd = few_constants<V> ? product(x[P::im(1)], first_sine) : x[P::im(1)];
        unroll<h>([&](auto l) INLINED {
            constexpr int k = l + 1;
            even = plus<2 * P::factor(k) * cosine(j * k % n, n)>(even, x[P::re(k)]);
            if constexpr (k > 1) odd = plus<2 * P::factor(k) * sine(j * k % n, n) / s>(odd, x[P::im(k)]);
        });
        put(Constant<P::sample(j)>(), plus<-s>(even, odd));
        put(Constant<P::sample(n - j)>(), plus<s>(even, odd));
    });
}

template <class P, class V, class In, class X, class Put> INLINE void backward(In in, X x, Put put)
{
    if constexpr (P::n == 1) put(Constant<P::sample(0)>(), V(in[P::re(0)]));
    else if constexpr (has_butterfly<V, P::n, 7> && is_prime(P::n)) prime_backward<P, V>(in, put);
    else if constexpr (has_butterfly<V, P::n, 15>) butterfly_backward<P, V>(in, put);
    else if constexpr (is_odd_product<P::n>) {
        constexpr int p = smallest_factor(P::n);
        divide_bins<P, p, V>(in, x);
        unroll<p>([&](auto q) INLINED { backward<OneOf<P, p, q>, V>(x, x, put); });
    } else if constexpr (P::n % 2) odd_backward<P, V>(in, x, put);
    else if constexpr (P::n % 4) {
        halve_bins<P, V>(in, x);
        backward<Half<P, 0>, V>(x, x, put);
        backward<Half<P, 1>, V>(x, x, put);
    } else {
        split_bins<P, V>(in, x);
        backward<Evens<P>, V>(x, x, put);
        backward<Quarter<P, 1>, V>(x, x, put);
        backward<Quarter<P, -1>, V>(x, x, put);
    }
}

// The sign that is pending on Im X[k] after a part of length n of a forward transform.
template <class V> constexpr int sign(int n, int k)
{
    if (negates<V> || n % 4 || 4 * k == n) return 1;
    return 4 * k < n ? sign<V>(n / 2, k) : -sign<V>(n / 2, n / 2 - k);
}

template <class P, class V, class X, class Out> INLINE void join_bins(X x, Out out)
{
    constexpr int n = P::n;
    constexpr bool last = std::is_same_v<P, Whole<n>>;
    const V first = x[P::re(0)], z = x[P::re(n / 2)], y = x[P::im(n / 4)], sum = add(z, y);
    out[P::re(0)] = add(first, sum), out[P::re(n / 2)] = sub(first, sum);
    out[P::re(n / 4)] = x[P::re(n / 4)], out[P::im(n / 4)] = sub(y, z);
    unroll<(n / 4 - 1) / 2>([&](auto i) INLINED {
        constexpr int k = i + 1, a = k, b = n / 2 - k, c = n / 4 + k, d = n / 4 - k;
        constexpr int sa = sign<V>(n / 2, a), sd = sign<V>(n / 2, d), sz = sign<V>(n / 4, k);
        constexpr double f = cosine(k, n), t = sz * sine(k, n) / f;
        const V ar = x[P::re(a)], ai = x[P::im(a)], br = x[P::re(b)], bi = x[P::im(b)];
        const V cr = x[P::re(c)], ci = x[P::im(c)], dr = x[P::re(d)], di = x[P::im(d)];
        const V zr = plus<t>(br, bi), zi = plus<-t>(bi, br), yr = plus<-t>(cr, ci), yi = plus<t>(ci, cr);
        const V sum_re = add(zr, yr), sum_im = add(zi, yi), difference_re = sub(zr, yr), difference_im = sub(zi, yi);
        out[P::re(a)] = plus<f>(ar, sum_re), out[P::im(a)] = signed_plus<sa, sa * sz * f, last>(ai, sum_im);
        out[P::re(b)] = plus<-f>(ar, sum_re), out[P::im(b)] = signed_plus<-sa, -sa * sz * f, last>(ai, sum_im);
        out[P::re(c)] = plus<sz * f>(dr, difference_im), out[P::im(c)] = signed_plus<-sd, sd * f, last>(di, difference_re);
        out[P::re(d)] = plus<-sz * f>(dr, difference_im), out[P::im(d)] = signed_plus<sd, -sd * f, last>(di, difference_re);
    });
    if constexpr (n % 8 == 0) {
        constexpr int a = n / 8, b = 3 * a, sa = sign<V>(n / 2, a);
        constexpr double f = cosine(1, 8);
        const V ar = x[P::re(a)], ai = x[P::im(a)], br = x[P::re(b)], bi = x[P::im(b)], plus_i = add(br, bi), minus_i = sub(br, bi);
        out[P::re(a)] = plus<f>(ar, plus_i), out[P::im(a)] = signed_plus<sa, -sa * f, last>(ai, minus_i);
        out[P::re(b)] = plus<-f>(ar, plus_i), out[P::im(b)] = signed_plus<-sa, sa * f, last>(ai, minus_i);
    }
}

template <class P, class V, class X, class Out> INLINE void join_halves(X x, Out out)
{
    constexpr int n = P::n;
    const V first = x[P::re(0)], second = x[P::re(n / 2)];
    out[P::re(0)] = add(first, second), out[P::re(n / 2)] = sub(first, second);
    unroll<(n / 2 - 1) / 2>([&](auto i) INLINED {
        constexpr int a = i + 1, b = n / 2 - a;
        constexpr double s = a % 2 ? -1 : 1;
        const V ar = x[P::re(a)], ai = x[P::im(a)], br = x[P::re(b)], bi = x[P::im(b)];
        out[P::re(a)] = plus<s>(ar, br), out[P::im(a)] = plus<s>(ai, bi);
        out[P::re(b)] = plus<-s>(ar, br), out[P::im(b)] = s > 0 ? sub(bi, ai) : negative(add(ai, bi));
    });
}

// Bins k of the parts of an odd length become bins k + q*m of the whole.
template <class P, int p, class V, class X, class Out> INLINE void unite_bins(X x, Out out)
{
    constexpr int n = P::n, m = n / p;
    forward<EveryBin<P, m>, V>([&](auto q) INLINED { return V(x[OneOf<P, p, q>::re(0)]); }, x, out);
    const auto load = [&](auto k, auto q, auto re, auto im) INLINED {
        using Part = OneOf<P, p, q>;
        re[q] = x[Part::re(k)], im[q] = x[Part::im(k)];
        rotate<Part::turns(k), n>(re[q], im[q]);
    };
    transform_across<p, m, V>(load, [&](auto k, auto q, auto re, auto im) INLINED {
        using Part = OneOf<P, p, q>;
        constexpr int bin = Part::folded(k + q * m), from = Part::result(k);
        out[P::re(bin)] = re[from], out[P::im(bin)] = bin == k + q * m ? V(im[from]) : negative(V(im[from]));
    });
}

template <class P, class V, class X, class Get, class Out> INLINE void odd_forward(Get get, X x, Out out)
{
    constexpr int n = P::n, h = n / 2;
    const V first = get(Constant<P::sample(0)>());
    V total = first;
    unroll<h>([&](auto i) INLINED {
        constexpr int k = i + 1;
        const V a = get(Constant<P::sample(k)>()), b = get(Constant<P::sample(n - k)>());
        x[P::re(k)] = add(a, b), x[P::im(k)] = sub(b, a);
        total = add(total, x[P::re(k)]);
    });
    registers<V, n>([&](auto y) INLINED {
        unroll<h>([&](auto i) INLINED {
            constexpr int j = i + 1;
            y[j] = first, y[n - j] = product(x[P::im(1)], sine(j, n));
            unroll<h>([&](auto l) INLINED {
                constexpr int k = l + 1;
                y[j] = plus<cosine(j * k % n, n)>(y[j], x[P::re(k)]);
                if constexpr (k > 1) y[n - j] = plus<sine(j * k % n, n)>(y[n - j], x[P::im(k)]);
            });
        });
        out[P::re(0)] = total;
        unroll<h>([&](auto i) INLINED { out[P::re(i + 1)] = y[i + 1], out[P::im(i + 1)] = y[n - 1 - i]; });
    });
}

template <class P, class V, class X, class Get, class Out> INLINE void forward(Get get, X x, Out out)
{
    if constexpr (P::n == 1) out[P::re(0)] = get(Constant<P::sample(0)>());
    else if constexpr (has_butterfly<V, P::n, 9>) butterfly_forward<P, V>(get, out);
    else if constexpr (is_odd_product<P::n>) {
        constexpr int p = smallest_factor(P::n);
        unroll<p>([&](auto q) INLINED { forward<OneOf<P, p, q>, V>(get, x, x); });
        unite_bins<P, p, V>(x, out);
    } else if constexpr (P::n % 2) odd_forward<P, V>(get, x, out);
    else if constexpr (P::n % 4) {
        forward<Half<P, 0>, V>(get, x, x);
        forward<Half<P, 1>, V>(get, x, x);
        join_halves<P, V>(x, out);
    } else {
        forward<Evens<P>, V>(get, x, x);
        forward<Quarter<P, 1>, V>(get, x, x);
        forward<Quarter<P, -1>, V>(get, x, x);
        join_bins<P, V>(x, out);
    }
}

}  // namespace
}  // namespace VFFT

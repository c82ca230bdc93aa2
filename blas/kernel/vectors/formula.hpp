// One formula for single numbers and for whole SVE vectors.
//
// An operation on the elements of x and y is written once, over load, store, multiply, fma and add_product, and for_each
// runs it: on vectors at unit stride, else on one element at a time. A vector of complex numbers is one of real numbers in
// which real and imaginary parts alternate, so what multiplies by a real number doesn't ask which it has.
#pragma once
#include "blas/types.hpp"
#include "simd/sve.hpp"

namespace blas::kernel {
namespace {

template <class T> constexpr int parts = is_complex<T> ? 2 : 1;                                        // real numbers in an element
template <class T> INLINE int64_t per_vector() { return uint64_t(Sve<Real<T>>::lanes()) / parts<T>; }  // whole elements in a vector

template <class T> struct Steps {
    T* first;
    int64_t increment;
};
template <class T> Steps(T*, int64_t) -> Steps<T>;

// What load and store are told to be active: lanes of a vector, or Single, which stands for one element.
struct Single {
};

template <class T> INLINE T load(Single, const T* x) { return *x; }
template <class T> INLINE void store(Single, T* x, T value) { *x = value; }
template <class R> INLINE auto load(svbool_t active, const R* x) { return svld1(active, x); }
template <class R, class V> INLINE void store(svbool_t active, R* x, V value) { svst1(active, x, value); }

// Numbers of 16 bits are floats in vectors.
INLINE const uint16_t* bits(const Fp16* x) { return reinterpret_cast<const uint16_t*>(x); }
INLINE uint16_t* bits(Fp16* x) { return reinterpret_cast<uint16_t*>(x); }
INLINE const uint16_t* bits(const Bf16* x) { return &x->bits; }
INLINE uint16_t* bits(Bf16* x) { return &x->bits; }
INLINE svfloat32_t load(svbool_t active, const Fp16* x) { return svcvt_f32_x(active, svreinterpret_f16(svld1uh_u32(active, bits(x)))); }
INLINE svfloat32_t load(svbool_t active, const Bf16* x) { return svreinterpret_f32(svlsl_x(active, svld1uh_u32(active, bits(x)), 16)); }
INLINE void store(svbool_t active, Fp16* x, svfloat32_t value) { svst1h(active, bits(x), svreinterpret_u32(svcvt_f16_x(active, value))); }
// The bits of the nearest bf16 numbers, of two the even one. A NaN stays one, because it comes from bf16 numbers: its lower half is empty.
INLINE svuint32_t nearest_bf16(svbool_t active, svfloat32_t value)
{
    const svuint32_t number = svreinterpret_u32(value), odd = svand_x(active, svlsr_x(active, number, 16), 1);
    return svlsr_x(active, svadd_x(active, svadd_x(active, number, 0x7fff), odd), 16);
}
INLINE void store(svbool_t active, Bf16* x, svfloat32_t value) { svst1h(active, bits(x), nearest_bf16(active, value)); }

// Lanes beyond the last element are computed too, but never stored.
INLINE float multiply(float a, float b) { return a * b; }
INLINE double multiply(double a, double b) { return a * b; }
INLINE svfloat32_t multiply(float a, svfloat32_t b) { return svmul_x(svptrue_b32(), b, a); }
INLINE svfloat64_t multiply(double a, svfloat64_t b) { return svmul_x(svptrue_b64(), b, a); }
template <class R> INLINE Complex<R> multiply(R a, Complex<R> b) { return {a * b.re, a * b.im}; }

// a b + c, rounded once
INLINE float fma(float a, float b, float c) { return __builtin_fmaf(a, b, c); }
INLINE double fma(double a, double b, double c) { return __builtin_fma(a, b, c); }
INLINE svfloat32_t fma(float a, svfloat32_t b, svfloat32_t c) { return svmla_x(svptrue_b32(), c, b, a); }
INLINE svfloat64_t fma(double a, svfloat64_t b, svfloat64_t c) { return svmla_x(svptrue_b64(), c, b, a); }
template <class R> INLINE Complex<R> fma(R a, Complex<R> b, Complex<R> c) { return {fma(a, b.re, c.re), fma(a, b.im, c.im)}; }

template <class V> INLINE V add(V a, V b) { return svadd_x(svptrue_b8(), a, b); }

// |Re a| + |Im a|
INLINE float magnitude(float a) { return __builtin_fabsf(a); }
INLINE double magnitude(double a) { return __builtin_fabs(a); }
template <class R> INLINE R magnitude(Complex<R> a) { return magnitude(a.re) + magnitude(a.im); }

// sum + a b for complex numbers: first the terms of Re a, then those of Im a, each fused. The vector form can conjugate a.
template <class R> INLINE Complex<R> add_product(Complex<R> sum, Complex<R> a, Complex<R> b)
{
    return {fma(-a.im, b.im, fma(a.re, b.re, sum.re)), fma(a.im, b.re, fma(a.re, b.im, sum.im))};
}
template <bool conjugate = false, class V> INLINE V add_product(svbool_t active, V sum, V a, V b)
{
    return svcmla_m(active, svcmla_m(active, sum, a, b, 0), a, b, conjugate ? 270 : 90);
}

// a b for vectors of elements. Of complex numbers, all terms but the first are fused.
template <class T, class V> INLINE V fused_product(V a, V b)
{
    if constexpr (is_complex<T>) return add_product(svptrue_b8(), Sve<Real<T>>::zero(), a, b);
    else return svmul_x(svptrue_b8(), a, b);
}

// sum + a x for vectors of elements, fused. Of complex numbers, the terms of Re x come first.
template <class T, class V> INLINE V add_multiple(svbool_t active, V sum, V a, V x)
{
    if constexpr (is_complex<T>) return add_product(active, sum, x, a);
    else return svmla_m(active, sum, x, a);
}

// The same, or with conj(x) if `turned` is -a instead of a.
template <class T, class V> INLINE V add_multiple(svbool_t active, V sum, V a, V turned, V x)
{
    if constexpr (is_complex<T>) return svcmla_x(active, svcmla_x(active, sum, x, a, 0), x, turned, 90);
    else return svmla_x(active, sum, x, a);
}

// A number in every place of a vector.
INLINE svfloat16_t repeat(Fp16 a) { return svdup_f16(a); }
INLINE svfloat32_t repeat(float a) { return svdup_f32(a); }
INLINE svfloat64_t repeat(double a) { return svdup_f64(a); }
INLINE svfloat16_t repeat(Complex<Fp16> a) { return svreinterpret_f16(svdup_u32(__builtin_bit_cast(uint32_t, a))); }
INLINE svfloat32_t repeat(Complex<float> a) { return svdupq_f32(a.re, a.im, a.re, a.im); }
INLINE svfloat64_t repeat(Complex<double> a) { return svdupq_f64(a.re, a.im); }

template <class R> INLINE R* reals(Complex<R>* x) { return &x->re; }
template <class R> INLINE const R* reals(const Complex<R>* x) { return &x->re; }
template <class R> INLINE R* reals(R* x) { return x; }

// In a vector of complex numbers, imaginary parts have the odd places.
template <class R> INLINE svbool_t imaginary_places()
{
    const svbool_t none = svpfalse(), all = svptrue_b8();
    return sizeof(R) == 2 ? svtrn1_b16(none, all) : sizeof(R) == 4 ? svtrn1_b32(none, all) : svtrn1_b64(none, all);
}
// The places that change their sign.
template <class T> INLINE svbool_t negated_places(bool conjugate)
{
    return is_complex<T> && conjugate ? imaginary_places<Real<T>>() : svpfalse();
}
template <class T, class V> INLINE V negate(svbool_t negated, V x)
{
    if constexpr (is_complex<T>) return svneg_m(x, negated, x);
    else return x;
}

// Where the real numbers of a vector belong whose elements lie `width` elements apart.
INLINE svint32_t places(float, int64_t width) { return svindex_s32(0, width); }
INLINE svint64_t places(double, int64_t width) { return svindex_s64(0, width); }
template <class R> INLINE auto places(Complex<R>, int64_t width)
{
    return svsub_m(imaginary_places<R>(), places(R(), width), width - 1);  // beside their real parts
}

// f(factor) with alpha[k] repeated in factor[k], and in factor[count + k] as add_multiple() wants it turned for conjugates.
template <int count, class T, class F> INLINE void with_factors(const T (&alpha)[count], bool conjugate, F f)
{
    using V = typename Sve<Real<T>>::Vector;
    registers<V, 2 * count>([&](auto factor) INLINED {
        unroll<count>([&](auto k) INLINED {
            factor[k] = repeat(alpha[k]);
            factor[count + k] = conjugate ? V(svneg_x(svptrue_b8(), factor[k])) : factor[k];
        });
        f(factor);
    });
}

// f(x...) for every block of `width` whole vectors of real numbers. n and the pointers x move on to what is left.
template <int width, class R, class F, class... X> INLINE void for_each_block(int64_t& n, F f, X*&... x)
{
    const int64_t block = width * Sve<R>::lanes();
    for (; n >= block; n -= block) {
        f(x...);
        ((x += block), ...);
    }
}

// f(active, x...) for n real numbers, a vector at a time; the last one may be partial.
template <class R, class F, class... X> INLINE void for_each_rest(int64_t n, F f, X*... x)
{
    for (int64_t i = 0; i < n; i += Sve<R>::lanes()) f(Sve<R>::below(i, n), x + i...);
}

// f(count, active, at) for n real numbers: `count` vectors from number `at` on, `most` at a time and then single ones. Whoever takes them
// from one column after the other reads whole lines of the cache: columns a power of two apart drive each other out of it.
template <class R, int most = 4, class F> INLINE void for_each_stretch(int64_t n, F f)
{
    using S = Sve<R>;
    int64_t at = 0;
    for (; at + most * S::lanes() <= n; at += most * S::lanes()) f(std::integral_constant<int, most>(), S::all(), at);
    for (; at < n; at += S::lanes()) f(std::integral_constant<int, 1>(), S::below(at, n), at);
}

// f(active, x...) for n elements of type T at each of the pointers x.
template <class T, class F, class... X> INLINE void for_each_vector(int64_t n, F f, X*... x)
{
    using S = Sve<Real<T>>;
    n *= parts<T>;
    for_each_block<4, Real<T>>(
        n, [&](auto*... x) INLINED { unroll<4>([&](auto k) INLINED { f(S::all(), x + k * S::lanes()...); }); }, x...);
    for_each_rest<Real<T>>(n, f, x...);
}

// f(Single, x...) for n elements of each vector, in order.
template <class F, class... T> INLINE void for_each_single(int64_t n, F f, Steps<T>... x)
{
    for (int64_t i = 0; i < n; ++i) f(Single(), x.first + i * x.increment...);
}

template <class T, class F, class... X> INLINE void for_each(int64_t n, F f, Steps<X>... x)
{
    if ((... && (x.increment == 1))) for_each_vector<T>(n, f, reals(x.first)...);
    else for_each_single(n, f, x...);
}

}  // namespace
}  // namespace blas::kernel

// A complex number as two plain ones, in three precisions, with the names of simd/complex_sve.hpp: butterflies that are written with
// them then need no vector instruction.
#pragma once
#include <arm_fp16.h>

#include "simd/registers.hpp"

namespace {

template <class T> struct Complex {
    T re, im;
};

// s + a b, rounded once.
INLINE double add_product(double s, double a, double b) { return __builtin_fma(a, b, s); }
INLINE float add_product(float s, float a, float b) { return __builtin_fmaf(a, b, s); }
INLINE __fp16 add_product(__fp16 s, __fp16 a, __fp16 b) { return vfmah_f16(s, a, b); }

template <int L, class T> INLINE T load_factor(const T* p) { return *p; }

template <class T> INLINE Complex<T> add(Complex<T> a, Complex<T> b) { return {T(a.re + b.re), T(a.im + b.im)}; }
template <class T> INLINE Complex<T> sub(Complex<T> a, Complex<T> b) { return {T(a.re - b.re), T(a.im - b.im)}; }
template <class T> INLINE Complex<T> negative(Complex<T> a) { return {T(-a.re), T(-a.im)}; }
template <class T> INLINE Complex<T> add_i(Complex<T> a, Complex<T> b) { return {T(a.re - b.im), T(a.im + b.re)}; }  // a + i b
template <class T> INLINE Complex<T> sub_i(Complex<T> a, Complex<T> b) { return {T(a.re + b.im), T(a.im - b.re)}; }  // a - i b

// a c, s + a c and s - a c, the latter two rounded once.
template <int L, class T> INLINE Complex<T> mul(Complex<T> a, T c) { return {T(a.re * c), T(a.im * c)}; }
template <int L, class T> INLINE Complex<T> fma(Complex<T> s, Complex<T> a, T c)
{
    return {add_product(s.re, a.re, c), add_product(s.im, a.im, c)};
}
template <int L, class T> INLINE Complex<T> fms(Complex<T> s, Complex<T> a, T c) { return fma<L>(s, negative(a), c); }

// N complex numbers in memory. The compiler reads them where they are needed.
template <class V, class T, int N> class Saved
{
public:
    INLINE void forget() {}
    template <int I> INLINE void set(V v) { memory[I] = v; }
    template <int I> INLINE V get() const { return memory[I]; }

private:
    V memory[N];
};

}  // namespace

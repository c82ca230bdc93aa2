// For tests that follow a kernel's order of operations with plain loops and compare bits: sums over the lanes of a vector, fused
// complex products, and data whose products and sums are all rounded.
#pragma once
#include <sys/prctl.h>

#include <bit>
#include <cmath>

#include "blas/types.hpp"
#include "tests/kit/kit.hpp"

namespace rounding {

using namespace blas;

template <class R> int lanes() { return (prctl(PR_SVE_GET_VL) & PR_SVE_VL_LEN_MASK) / sizeof(R); }

// The halves of a vector are summed on their own; one whose length is no power of 2 counts as filled up with zeros.
template <class R> R sum(const R* x, int n)
{
    const int half = std::bit_ceil(unsigned(n)) / 2;
    return n == 1 ? x[0] : sum(x, half) + sum(x + half, n - half);
}
template <class R> R sum(const std::vector<R>& x) { return sum(x.data(), x.size()); }
template <class R> Complex<R> sum(const std::vector<Complex<R>>& x)
{
    std::vector<R> re, im;
    for (const Complex<R>& element : x) re.push_back(element.re), im.push_back(element.im);
    return {sum(re), sum(im)};
}

template <class R> Complex<R> operator+(Complex<R> a, Complex<R> b) { return {a.re + b.re, a.im + b.im}; }
template <class T> std::vector<T> operator+(std::vector<T> x, const std::vector<T>& y)
{
    for (std::size_t i = 0; i < x.size(); ++i) x[i] = x[i] + y[i];
    return x;
}

// a b + c, rounded once: of halves, doubles hold all digits
template <class R> R fma(R a, R b, R c) { return std::fma(a, b, c); }
inline Fp16 fma(Fp16 a, Fp16 b, Fp16 c) { return Fp16(double(a) * b + c); }

// sum + a b, for complex numbers the terms of Re a first
template <class R> R add_product(R sum, R a, R b) { return fma(a, b, sum); }
template <class R> Complex<R> add_product(Complex<R> sum, Complex<R> a, Complex<R> b)
{
    return {fma(R(-a.im), b.im, fma(a.re, b.re, sum.re)), fma(a.im, b.re, fma(a.re, b.im, sum.im))};
}
template <class R> Complex<R> conj(Complex<R> a) { return {a.re, -a.im}; }

// A number as one of another type, rounded to the nearest.
template <class To, class From> To as(From x)
{
    if constexpr (is_complex<To>) return {as<Real<To>>(x.re), as<Real<To>>(x.im)};
    else if constexpr (std::is_same_v<To, Bf16>) {
        const uint32_t bits = __builtin_bit_cast(uint32_t, float(x)), below = bits & 0xffff, half = 0x8000;
        return {uint16_t((bits >> 16) + (below > half || (below == half && bits >> 16 & 1)))};
    } else return To(widen(x));
}

template <class T> void fraction(kit::Integers& numbers, T& value) { value = T(numbers.next()) / 1009; }
inline void fraction(kit::Integers& numbers, Fp16& value) { value = Fp16(numbers.next() / 100900.f); }
inline void fraction(kit::Integers& numbers, Bf16& value) { value = as<Bf16>(numbers.next() / 1009.f); }
template <class R> void fraction(kit::Integers& numbers, Complex<R>& value)
{
    fraction(numbers, value.re);
    fraction(numbers, value.im);
}
template <class T> kit::Guarded<T> fractions(std::size_t n, int seed)
{
    kit::Guarded<T> x(n);
    kit::Integers numbers(seed, 100000);
    for (T& value : x) fraction(numbers, value);
    return x;
}

template <class T> std::vector<Real<T>> bits(T value)
{
    if constexpr (is_complex<T>) return {value.re, value.im};
    else return {value};
}

}  // namespace rounding

// Products and reciprocals of real and complex numbers, the same wherever the library multiplies or divides by a diagonal element. What is
// rounded first is part of the results.
#pragma once
#include <cmath>

#include "blas/types.hpp"
#include "simd/registers.hpp"

namespace blas {
namespace {

// a b. Of complex numbers the terms with Im a are rounded first, and those with Re a are fused with them.
template <class R> R half_fused_product(R a, R b) { return a * b; }
template <class R> Complex<R> half_fused_product(Complex<R> a, Complex<R> b)
{
    return {std::fma(a.re, b.re, -(a.im * b.im)), std::fma(a.re, b.im, a.im * b.re)};
}

// 1 / a
template <class R> INLINE R reciprocal(R a) { return 1 / a; }
// Scaled with the larger part of a: squares could overflow.
template <class R> INLINE Complex<R> reciprocal(Complex<R> a)
{
    const bool by_re = std::fabs(a.re) >= std::fabs(a.im);
    const R larger = by_re ? a.re : a.im, smaller = by_re ? a.im : a.re;
    const R ratio = larger != 0 ? smaller / larger : 0, size = larger != 0 ? larger * std::fma(ratio, ratio, R(1)) : larger;
    const R scale = 1 / size;
    return by_re ? Complex<R>{scale, -(ratio * scale)} : Complex<R>{ratio * scale, -scale};
}

}  // namespace
}  // namespace blas

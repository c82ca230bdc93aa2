// 1 / a for real and complex numbers, the same wherever the library divides by a diagonal element.
#pragma once
#include <cmath>

#include "blas/types.hpp"

namespace blas {
namespace {

template <class R> R reciprocal(R a) { return 1 / a; }

// Scaled with the larger part of a: squares could overflow.
template <class R> Complex<R> reciprocal(Complex<R> a)
{
    const bool by_re = std::fabs(a.re) >= std::fabs(a.im);
    const R larger = by_re ? a.re : a.im, smaller = by_re ? a.im : a.re;
    const R ratio = larger != 0 ? smaller / larger : 0, size = larger != 0 ? larger * std::fma(ratio, ratio, R(1)) : larger;
    const R scale = 1 / size;
    return by_re ? Complex<R>{scale, -(ratio * scale)} : Complex<R>{ratio * scale, -scale};
}

}  // namespace
}  // namespace blas

// Arithmetic that reads the same for real and complex elements. What is rounded first is part of the results.
#pragma once
#include <cmath>

#include "blas/kernel/vectors/reciprocal.hpp"
#include "blas/kernel/vectors/vector.hpp"
#include "blas/types.hpp"

namespace blas::driver {

template <class R> Complex<R> operator+(Complex<R> a, Complex<R> b) { return {a.re + b.re, a.im + b.im}; }
template <class R> Complex<R> operator-(Complex<R> a, Complex<R> b) { return {a.re - b.re, a.im - b.im}; }
template <class R> Complex<R> operator-(Complex<R> a) { return {-a.re, -a.im}; }

// sum + a b, rounded once for real numbers.
template <class R> R plus_product(R sum, R a, R b) { return std::fma(a, b, sum); }
template <class R> Complex<R> plus_product(Complex<R> sum, Complex<R> a, Complex<R> b) { return sum + half_fused_product(a, b); }

template <class R> R quotient(R a, R b) { return a / b; }
template <class R> Complex<R> quotient(Complex<R> a, Complex<R> b) { return half_fused_product(reciprocal(b), a); }

// y += alpha x, and the sum of x y, with conj(x) on demand. Short vectors have kernels of their own (but for conjugation and
// for complex sums), with another order of operations.
template <class T> void add_multiple(bool conjugate, int64_t n, T alpha, const T* x, T* y, bool is_short = false)
{
    if (conjugate) kernel::axpyc(n, alpha, x, 1, y, 1);
    else if (is_short) kernel::axpy_short(n, alpha, x, 1, y, 1);
    else kernel::axpy(n, alpha, x, 1, y, 1);
}
template <class T> T sum_products(bool conjugate, int64_t n, const T* x, const T* y, bool is_short = false)
{
    if constexpr (!is_complex<T>)
        if (is_short) return kernel::dot_short(n, x, 1, y, 1);
    return conjugate ? kernel::dotc(n, x, 1, y, 1) : kernel::dot(n, x, 1, y, 1);
}

}  // namespace blas::driver

// The vector kernels: level 1 exports them, and most of level 2 is loops over them.
//
// T is float, double, Complex<float> or Complex<double>. Element i is x[i * incx], so a vector that is walked backwards is
// passed by the address of its last element in memory. An increment of 0 means one element n times, in order. Nothing
// happens for n <= 0, and sums are 0 then. No pointer is tested, nothing outside the n elements is touched.
//
// Unit stride is the fast path, with its own order of additions. Where a comment says "first", it names the factor whose
// real part, then whose imaginary part, is multiplied into a complex sum: that decides the last bit.
#pragma once
#include <type_traits>

#include "blas/types.hpp"

namespace blas::kernel {

// How alpha and beta are passed. Complex ones by reference: compilers make a long way of two floats in a struct.
template <class T> using Scalar = std::conditional_t<is_complex<T>, const T&, T>;

// ---- y from x ----

template <class T> void copy(int64_t n, const T* x, int64_t incx, T* y, int64_t incy);
template <class T> void swap(int64_t n, T* x, int64_t incx, T* y, int64_t incy);

// y += alpha x, or alpha conj(x). Real: nothing is read or written for alpha = 0. Complex: a zero alpha is multiplied
// like any other; x first at unit stride, else alpha first.
template <class T, bool conjugate = false> void axpy(int64_t n, Scalar<T> alpha, const T* x, int64_t incx, T* y, int64_t incy);

// y += alpha[0] x[0] + alpha[1] x[1] + ... for 2 or 4 vectors of unit stride, or with their conjugates: the same as one axpy after the
// other.
template <int count, class T> void axpy_all(int64_t n, const T (&alpha)[count], const T* const (&x)[count], T* y, bool conjugate = false);

// axpy with alpha first at every stride, and nothing done for alpha = 0: complex columns of narrow band matrices.
template <class T> void axpy_short(int64_t n, Scalar<T> alpha, const T* x, int64_t incx, T* y, int64_t incy);

// y = alpha x + beta y, or alpha conj(x) + beta y. For alpha = 0 x is not read, for beta = 0 y is not: this is also the
// scaled copy. x and y may be the same vector.
template <class T, bool conjugate = false>
void axpby(int64_t n, Scalar<T> alpha, const T* x, int64_t incx, Scalar<T> beta, T* y, int64_t incy);

// ---- x alone ----

// x *= alpha, a T or a real number. A zero is multiplied like any other: NaN stays NaN.
template <class T, class Factor> void scal(int64_t n, Factor alpha, T* x, int64_t incx);
template <class T> void zero(int64_t n, T* x, int64_t incx);
// The same for halves and bf16 numbers side by side, real or complex: computed as floats and rounded once.
template <class T> void scal(int64_t n, Wide<T> alpha, T* x);

// ---- Rotations ----

// (x, y) = (c x + s y, c y - s x)
template <class T> void rot(int64_t n, T* x, int64_t incx, T* y, int64_t incy, Real<T> c, Real<T> s);
// (x, y) = H (x, y) for real T; param holds a flag and h11, h21, h12, h22.
template <class T> void rotm(int64_t n, T* x, int64_t incx, T* y, int64_t incy, const T* param);

// ---- Sums ----

// The sum of x y, or of conj(x) y.
template <class T, bool conjugate = false> T dot(int64_t n, const T* x, int64_t incx, const T* y, int64_t incy);
// For real T, with the order of additions that narrow band matrices use.
template <class T> T dot_short(int64_t n, const T* x, int64_t incx, const T* y, int64_t incy);
double dsdot(int64_t n, const float* x, int64_t incx, const float* y, int64_t incy);  // products and sum in double

// The sum of |Re x| + |Im x|.
template <class T> Real<T> asum(int64_t n, const T* x, int64_t incx);
// The Euclidean norm, safe from overflow on the way.
template <class T> Real<T> nrm2(int64_t n, const T* x, int64_t incx);

// ---- Positions ----

// The first element of largest or smallest |Re x| + |Im x|, counted from 1, for n > 0.
template <class T> int64_t iamax(int64_t n, const T* x, int64_t incx);
template <class T> int64_t iamin(int64_t n, const T* x, int64_t incx);

// ---- For code that serves real and complex numbers alike: conjugation has no effect on real ones ----

template <class T>
inline __attribute__((always_inline)) void axpyc(int64_t n, Scalar<T> alpha, const T* x, int64_t incx, T* y, int64_t incy)
{
    axpy<T, is_complex<T>>(n, alpha, x, incx, y, incy);
}
template <class T> inline __attribute__((always_inline)) T dotc(int64_t n, const T* x, int64_t incx, const T* y, int64_t incy)
{
    return dot<T, is_complex<T>>(n, x, incx, y, incy);
}

}  // namespace blas::kernel

// The matrix-vector kernels. Matrices are column-major, all vectors have unit stride, and nothing happens when a size is 0.
// T is float, double, Complex<float> or Complex<double>.
#pragma once
#include "blas/types.hpp"

namespace blas::kernel {

// y += alpha op(A) x for an m x n matrix A, or alpha op(A) conj(x).
template <class T> void gemv(Op op, int64_t m, int64_t n, T alpha, const T* a, int64_t lda, const T* x, T* y, bool conjugate_x = false);

// A symmetric or Hermitian matrix holds every panel beside its diagonal twice: as P, and mirrored as P^H. Both halves of the
// product in one reading of the m x n panel:
//     y_rows += alpha P x_columns,  y_columns += alpha P^H x_rows
// or the same with conj(P) for P.
template <class T> void gemv_mirrored(
    bool conjugate, int64_t m, int64_t n, T alpha, const T* p, int64_t lda, const T* x_columns, T* y_rows, const T* x_rows, T* y_columns);

// gemv_mirrored for a single complex column, with four sums at a time.
template <class T>
void gemv_mirrored_column(bool conjugate, int64_t m, T alpha, const T* p, const T* x_column, T* y_rows, const T* x_rows, T* y_column);

// Writes the symmetric or Hermitian n x n matrix of which one triangle is stored, or its conjugate, to a square whose columns lie side
// by side.
template <class T> void complete_square(Triangle triangle, bool conjugate, int64_t n, const T* a, int64_t lda, T* square);

// Up to four axpy in one reading of x: column k of the m x count matrix A += alpha[k] x, or alpha[k] conj(x). A zero alpha is multiplied
// like any other.
template <int count, class T> void axpy_columns(int64_t m, const T (&alpha)[count], const T* x, T* a, int64_t lda, bool conjugate = false);

}  // namespace blas::kernel

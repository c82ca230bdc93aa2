// Copies, sums, products and quotients of matrices, element by element.
//
// The rows of an m x n matrix C are the lanes of its operands, its columns their steps. C may be an operand that is read as it
// stands. An operand whose factor is zero isn't read, and a factor of one isn't multiplied.
#pragma once
#include "blas/kernel/matrices/operand.hpp"

namespace blas::kernel {

// C = alpha X
template <class T> void copy_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, T* c, int64_t ldc);
// The same, but any alpha is multiplied.
template <class T> void scale_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, T* c, int64_t ldc);

// C = alpha X + beta Y
template <class T> void add_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, T beta, const Operand<T>& y, T* c, int64_t ldc);
// C = alpha X + Y, where any alpha is multiplied
template <class T> void add_multiple(int64_t m, int64_t n, T alpha, const Operand<T>& x, const Operand<T>& y, T* c, int64_t ldc);

// C = (alpha X) Y and C = (alpha X) / Y
template <class T> void multiply_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, const Operand<T>& y, T* c, int64_t ldc);
template <class T> void divide_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, const Operand<T>& y, T* c, int64_t ldc);

// A = alpha op(A) for a square A that is transposed; a zero is multiplied.
template <class T> void transpose(int64_t n, T alpha, bool conjugate, T* a, int64_t lda);

}  // namespace blas::kernel

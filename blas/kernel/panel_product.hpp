// Products of packed blocks.
#pragma once
#include "blas/types.hpp"

namespace blas::kernel {

// C += alpha A B for an m x K block of inner panels and a K x n block of outer panels: alpha is multiplied into the finished
// sums, fused with the addition to C. With `replace`, C = alpha A B, and what C held isn't read.
template <class T>
void add_panel_product(int64_t m, int64_t n, int64_t steps, T alpha, const T* a, const T* b, T* c, int64_t ldc, bool replace = false);

// The same for real A and B, which are added to a complex C.
template <class R>
void add_panel_product(int64_t m, int64_t n, int64_t steps, Complex<R> alpha, const R* a, const R* b, Complex<R>* c, int64_t ldc);

// C += alpha A B in one triangle of a square C. The product is rounded before it is added. The diagonal of a Hermitian C becomes real.
template <class T> void add_triangle_product(
    Triangle triangle, bool hermitian, int64_t size, int64_t steps, T alpha, const T* a, const T* b, T* c, int64_t ldc);

// C += S + S^T in one triangle, for a square S whose columns lie side by side. The sum of the two is rounded first. For a Hermitian C
// that is S + S^H, and the diagonal of C becomes real.
template <class T> void add_with_image(Triangle triangle, bool hermitian, int64_t size, const T* square, T* c, int64_t ldc);

}  // namespace blas::kernel

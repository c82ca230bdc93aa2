// Products of packed blocks.
#pragma once
#include "blas/types.hpp"

namespace blas::kernel {

// Which of two operands in parts (complex bf16) are to be conjugated.
struct Conjugate {
    bool x, y;
};

// C += alpha A B for an m x K block of inner panels and a K x n block of outer panels: alpha is multiplied into the finished
// sums, fused with the addition to C. With `replace`, C = alpha A B, and what C held isn't read. The operands, packed as P, may be of
// another type than C: real ones with a complex C, or halves and bf16 numbers with a C of floats.
template <class P, class T> void add_panel_product(int64_t m, int64_t n, int64_t steps, Wide<T> alpha, const P* a, const P* b, T* c,
    int64_t ldc, bool replace = false, Conjugate conjugate = {});

// C += alpha A B in one triangle of a square C. The product is rounded before it is added. The diagonal of a Hermitian C becomes real.
template <class T> void add_triangle_product(
    Triangle triangle, bool hermitian, int64_t size, int64_t steps, T alpha, const T* a, const T* b, T* c, int64_t ldc);

// C += S or, with its image, C += S + S^T in one triangle, for a square S whose columns lie side by side. The sum of the two is rounded
// first. For a Hermitian C that is S + S^H, and the diagonal of C becomes real.
template <class T> void add_square(Triangle triangle, bool hermitian, bool with_image, int64_t size, const T* square, T* c, int64_t ldc);

}  // namespace blas::kernel

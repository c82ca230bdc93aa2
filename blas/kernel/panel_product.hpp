// Products of packed blocks.
#pragma once
#include "blas/types.hpp"

namespace blas::kernel {

// C += alpha A B for an m x K block of inner panels and a K x n block of outer panels: alpha is multiplied into the finished
// sums, fused with the addition to C. With `replace`, C = alpha A B, and what C held isn't read.
template <class T>
void add_panel_product(int64_t m, int64_t n, int64_t steps, T alpha, const T* a, const T* b, T* c, int64_t ldc, bool replace = false);

}  // namespace blas::kernel

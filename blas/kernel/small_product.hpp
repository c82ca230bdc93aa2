// Products of small matrices, which are read where they lie.
#pragma once
#include "blas/kernel/pack.hpp"

namespace blas::kernel {

// Whether a product needs no copy of an operand. Else panels of one are copied to the stack: of A if its rows aren't side by side or
// just one of the two is conjugated.
template <class A, class B> constexpr bool lies_ready(const A&, const B&) { return false; }
template <class T> constexpr bool lies_ready(const Operand<T>& a, const Operand<T>& b)
{
    return a.lane_stride == 1 && a.conjugate == b.conjugate;
}

// C = alpha A B + beta C for an m x n matrix C and operands of any kind. The order of operations is that of packed blocks. Without a
// copy there may be any number of steps; a copied panel has all of them.
template <template <class> class A, template <class> class B, class T>
void small_product(int64_t m, int64_t n, int64_t steps, T alpha, const A<T>& a, const B<T>& b, T beta, T* c, int64_t ldc);

}  // namespace blas::kernel

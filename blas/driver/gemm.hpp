// C = alpha A B + beta C.
#pragma once
#include <algorithm>

#include "blas/kernel/small_product.hpp"
#include "blas/runtime/settings.hpp"
#include "simd/registers.hpp"

namespace blas::driver {

// An m x n matrix that is written.
template <class T> struct Block {
    int64_t m, n;
    T* first;
    int64_t ld;

    T* at(int64_t i, int64_t j) const { return first + i + j * ld; }
};

// C = beta C: cleared without being read for beta = 0, left alone for beta = 1.
template <class T> void scale(T beta, const Block<T>& c);

// Small matrices are multiplied where they lie, and the sooner packed if some must be copied even so. They fit one block, so their sums
// aren't cut.
template <template <class> class A, template <class> class B, class T>
INLINE bool is_small(int64_t k, const A<T>& a, const B<T>& b, const Block<T>& c)
{
    const GemmBlocking& size = blocking<T>();
    const int64_t longest = kernel::lies_ready(a, b) ? 64 : 32;
    return std::max({c.m, c.n, k}) <= longest && c.m <= size.p && k <= size.q && c.n <= size.r;
}

// The ways to a product. They differ in speed only: their results are equal bit for bit.
enum class Way { in_place, blocked };
template <template <class> class A, template <class> class B, class T> Way way(int64_t k, const A<T>& a, const B<T>& b, const Block<T>& c);

template <template <class> class A, template <class> class B, class T>
bool multiply_large(int64_t k, T alpha, const A<T>& a, const B<T>& b, T beta, const Block<T>& c);

// C = alpha A B + beta C for k > 0 and operands of any kind. False if there is no memory for it; C is unchanged then. The way to tiny
// products is short, because it takes longer than they do.
template <template <class> class A, template <class> class B, class T>
INLINE bool gemm(int64_t k, T alpha, const A<T>& a, const B<T>& b, T beta, const Block<T>& c)
{
    if (!is_small(k, a, b, c)) return multiply_large(k, alpha, a, b, beta, c);
    kernel::multiply_in_place<A<T>, B<T>, T>({c.m, c.n, k, a, b, c.first, c.ld, alpha, beta});
    return true;
}

// The same for a complex type with three real products in place of four, which rounds differently.
template <class T> bool gemm3m(int64_t k, T alpha, const kernel::Operand<T>& a, const kernel::Operand<T>& b, T beta, const Block<T>& c);

// The same for an A of packed inner panels and a B of packed outer ones, each a single block over the whole depth.
template <class T> void gemm_packed(int64_t k, T alpha, const T* a, const T* b, T beta, const Block<T>& c);

}  // namespace blas::driver

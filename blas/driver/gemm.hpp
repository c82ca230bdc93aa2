// C = alpha A B + beta C.
#pragma once
#include "blas/driver/way.hpp"

namespace blas::driver {

// An m x n matrix that is written.
template <class T> struct Block {
    int64_t m, n;
    T* first;
    int64_t ld;

    T* at(int64_t i, int64_t j) const { return first + i + j * ld; }
};

// C = beta C: cleared without being read for beta = 0, left alone for beta = 1.
template <class T> void scale(Wide<T> beta, const Block<T>& c);

template <template <class> class A, template <class> class B, class X, class T>
bool multiply_large(int64_t k, Wide<T> alpha, const A<X>& a, const B<X>& b, Wide<T> beta, const Block<T>& c);

// C = alpha A B + beta C for k > 0 and operands of any kind. False if there is no memory for it; C is unchanged then. Halves and bf16
// numbers X may have a C of another type T. Tiny products are computed right here, because further calls would take longer than they do.
template <template <class> class A, template <class> class B, class X, class T>
INLINE bool gemm(int64_t k, Wide<T> alpha, const A<X>& a, const B<X>& b, Wide<T> beta, const Block<T>& c)
{
    if constexpr (readable<X, T>)
        if (is_small(c.m, c.n, k, a, b)) {
            kernel::multiply_in_place<A<T>, B<T>, T>({c.m, c.n, k, a, b, c.first, c.ld, narrow<T>(alpha), narrow<T>(beta)});
            return true;
        }
    return multiply_large(k, alpha, a, b, beta, c);
}

// The same by lanes or by steps.
template <class X, class T> bool short_gemm(
    Way way, int64_t k, Wide<T> alpha, const kernel::Operand<X>& a, const kernel::Operand<X>& b, Wide<T> beta, const Block<T>& c);

// The same for a complex type with three real products in place of four, which rounds differently.
template <class T> bool gemm3m(int64_t k, T alpha, const kernel::Operand<T>& a, const kernel::Operand<T>& b, T beta, const Block<T>& c);

// The same for an A of packed inner panels and a B of packed outer ones, each a single block over the whole depth.
template <class T> void gemm_packed(int64_t k, T alpha, const T* a, const T* b, T beta, const Block<T>& c);
// For bf16 operands, which need memory: false if there is none.
template <class T> bool gemm_packed(int64_t k, float alpha, const Bf16* a, const Bf16* b, float beta, const Block<T>& c);

}  // namespace blas::driver

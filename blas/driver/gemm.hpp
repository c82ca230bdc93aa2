// C = alpha A B + beta C.
#pragma once
#include "blas/kernel/pack.hpp"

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

// The ways to a product. They differ in speed only: their results are equal bit for bit.
enum class Way { in_place, blocked };

// The one that driver::gemm takes.
template <template <class> class A, template <class> class B, class T> Way way(int64_t k, const A<T>& a, const B<T>& b, const Block<T>& c);

// C = alpha A B + beta C for k > 0 and operands of any kind. False if there is no memory for it; C is unchanged then.
template <template <class> class A, template <class> class B, class T>
bool gemm(int64_t k, T alpha, const A<T>& a, const B<T>& b, T beta, const Block<T>& c);

// The same for a complex type with three real products in place of four, which rounds differently.
template <class T> bool gemm3m(int64_t k, T alpha, const kernel::Operand<T>& a, const kernel::Operand<T>& b, T beta, const Block<T>& c);

// The same for an A of packed inner panels and a B of packed outer ones, each a single block over the whole depth.
template <class T> void gemm_packed(int64_t k, T alpha, const T* a, const T* b, T beta, const Block<T>& c);

}  // namespace blas::driver

// C = alpha A B + beta C.
#pragma once
#include "blas/kernel/pack.hpp"

namespace blas::driver {

// An m x n matrix that is written.
template <class T> struct Block {
    int64_t m, n;
    T* first;
    int64_t ld;
};

// C = beta C: cleared without being read for beta = 0, left alone for beta = 1.
template <class T> void scale(T beta, const Block<T>& c);

// C = alpha A B + beta C for k > 0 and operands of any kind. False if there is no memory for it; C is unchanged then.
template <template <class> class A, template <class> class B, class T>
bool gemm(int64_t k, T alpha, const A<T>& a, const B<T>& b, T beta, const Block<T>& c);

}  // namespace blas::driver

// What calls of C = alpha A B + beta C have in common, whichever kinds of matrices A, B and C are.
#pragma once
#include "blas/driver/gemm.hpp"
#include "blas/interface/call.hpp"

namespace blas {

// The scalars and matrices as a call gives them. An update with one factor has no B.
struct Arguments {
    const void *alpha, *a;
    int64_t lda;
    const void* b;
    int64_t ldb;
    const void* beta;
    void* c;
    int64_t ldc;

    template <class T> driver::Block<T> result(int64_t m, int64_t n) const { return {m, n, static_cast<T*>(c), ldc}; }
};

// The size from which on a product is packed, and the log doesn't call it small: for beta = 0 and for any other beta.
struct PackedFrom {
    uint8_t clear, add;

    template <class T> int size(T beta) const { return equals(beta, Real<T>(0)) ? clear : add; }
};

}  // namespace blas

// What calls of C = alpha A B + beta C have in common, whichever kinds of matrices A, B and C are.
#pragma once
#include <utility>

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

// A call of a general product. The operations are numbers as decoded, `invalid` among them.
struct Gemm : Arguments {
    int op_a, op_b;
    int64_t m, n, k;

    // Taken column by column, a row-major C is the transpose of the product, op(B)^T op(A)^T.
    INLINE void take_by_columns(CBLAS_LAYOUT layout)
    {
        if (layout == CblasRowMajor) std::swap(op_a, op_b), std::swap(m, n), std::swap(a, b), std::swap(lda, ldb);
    }
    // The number of the first illegal argument of that product, -1 if there is none.
    INLINE int illegal_argument(CBLAS_LAYOUT layout) const
    {
        const int64_t rows_a = transposed(Op(op_a)) ? k : m, rows_b = transposed(Op(op_b)) ? n : k;
        return first_failure({{0, !known(layout)}, {1, op_a == invalid}, {2, op_b == invalid}, {3, m < 0}, {4, n < 0}, {5, k < 0},
            {8, lda < rows_a}, {10, ldb < rows_b}, {13, ldc < m}});
    }
};

// The size from which on the log calls a product large, for beta = 0 and for any other beta. Nothing else follows from it.
struct LoggedAsLargeFrom {
    uint8_t clear, add;

    template <class T> int size(T beta) const { return equals(beta, Real<T>(0)) ? clear : add; }
};

}  // namespace blas

// Products and systems of equations with a triangular matrix beside a general one.
#pragma once
#include "blas/driver/gemm.hpp"

namespace blas::driver {

// op(A) for a triangular A, on one side of a matrix.
template <class T> struct TriangularFactor {
    Side side;
    Op op;
    Triangle triangle;  // the one that is stored
    Diagonal diagonal;
    const T* a;
    int64_t lda;
};

// B = alpha op(A) B or alpha B op(A), and with op(A)^-1 for op(A). False if there is no memory for it; B is unchanged then.
template <class T> bool trmm(const TriangularFactor<T>& a, T alpha, const Block<T>& b);
template <class T> bool trsm(const TriangularFactor<T>& a, T alpha, const Block<T>& b);

}  // namespace blas::driver

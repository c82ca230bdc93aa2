// Products and systems of equations with a small triangle, without packed blocks.
#pragma once
#include "blas/kernel/matrices/operand.hpp"

namespace blas::kernel {

// B = alpha A B or alpha B A for an m x n matrix B, or if `solves` the same with A^-1. The triangle has the order m or n, whole panels of
// it are copied to the stack; if A is on the left, so is B, some columns at a time. Every column or row of B has the same bits beside any
// others.
template <class T> struct SmallTriangle {
    Side side;
    bool solves;
    TriangularOperand<T> a;  // with reciprocals or ones on the diagonal if it solves
    int64_t m, n;
    T* b;
    int64_t ldb;
    T alpha;
};
template <class T> void multiply_or_solve_in_place(const SmallTriangle<T>& p);

}  // namespace blas::kernel

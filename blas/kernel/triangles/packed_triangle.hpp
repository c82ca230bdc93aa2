// Products and systems of equations with a packed triangle (TriangularOperand): large ones are cut into such and rectangles.
#pragma once
#include "blas/kernel/matrices/operand.hpp"

namespace blas::kernel {

// A block packed from a TriangularOperand, with all its steps and its `diagonal` and `ahead`. On the left side of a product it has
// inner panels; on the right side it is a whole triangle from pack_columns.
template <class T> struct PackedTriangle {
    Side side;
    const T* block;
    int64_t steps, diagonal;
    bool ahead;
};

// Packs a triangle that will be on the right side.
template <class T> void pack_columns(bool solves, int64_t order, const TriangularOperand<T>& a, T* block);

// C = A B or C = B A for a triangle A and the packed block B. The m x n matrix C isn't read.
template <class T> void multiply_triangle(const PackedTriangle<T>& a, int64_t m, int64_t n, const T* b, T* c, int64_t ldc);

// Solves A X = C or X A = C, where A was packed with reciprocals or ones on its diagonal. X replaces C, and is also written to
// the packed block x at the steps that belong to its rows or columns. The other steps of x at which A has elements hold what is
// solved already.
template <class T> void solve_triangle(const PackedTriangle<T>& a, int64_t m, int64_t n, T* x, T* c, int64_t ldc);

}  // namespace blas::kernel

// Packing: copies a block of a matrix into panels (panel.hpp).
#pragma once
#include "blas/types.hpp"

namespace blas::kernel {

// A matrix as panels see it, whichever way it is stored and on whichever side of a product it stands: element (lane, step)
// lies at first[lane * lane_stride + step * step_stride]. One of the strides is 1.
template <class T> struct Operand {
    const T* first;
    int64_t lane_stride, step_stride;
    bool conjugate;

    // The same operand from another lane and step on.
    Operand from(int64_t lane, int64_t step) const
    {
        return {first + lane * lane_stride + step * step_stride, lane_stride, step_stride, conjugate};
    }
};

// op(X) on the left of a product: its rows are the lanes. On the right, its columns are.
template <class T> Operand<T> left_operand(Op op, const T* x, int64_t ld)
{
    return {x, transposed(op) ? ld : 1, transposed(op) ? 1 : ld, conjugated(op)};
}
template <class T> Operand<T> right_operand(Op op, const T* x, int64_t ld)
{
    return {x, transposed(op) ? 1 : ld, transposed(op) ? ld : 1, conjugated(op)};
}

// Packs the first lanes and steps of an operand as a block of inner or outer panels: steps * lanes elements.
template <class T> void pack_inner(int64_t steps, int64_t lanes, const Operand<T>& x, T* block);
template <class T> void pack_outer(int64_t steps, int64_t lanes, const Operand<T>& x, T* block);

}  // namespace blas::kernel

// The matrices that kernels take, in one form for every way in which they are stored and for both sides of a product.
//
// An operand consists of lanes and steps. A product is summed over the steps; the lanes of its left operand are the rows of C, those of
// the right one its columns.
#pragma once
#include "blas/types.hpp"

namespace blas::kernel {

// Element (lane, step) lies at first[lane * lane_stride + step * step_stride]. One of the strides is 1.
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

// A symmetric or Hermitian matrix of which one triangle is stored. The diagonal meets lane 0 at step `diagonal` and every next
// lane one step later. Steps before it and steps after it are read in different directions, one of them from the mirror image.
template <class T> struct MirroredOperand {
    Operand<T> before, after;
    int64_t diagonal;
    bool hermitian;  // the diagonal is real then, whatever is stored

    MirroredOperand from(int64_t lane, int64_t step) const
    {
        return {before.from(lane, step), after.from(lane, step), diagonal + lane - step, hermitian};
    }
};
template <class T> MirroredOperand<T> mirrored_operand(Side side, Triangle stored, bool hermitian, const T* x, int64_t ld)
{
    const bool left = side == Side::left, stored_after = left == (stored == Triangle::upper);
    const Operand<T> triangle{x, left ? 1 : ld, left ? ld : 1, false}, image{x, triangle.step_stride, triangle.lane_stride, hermitian};
    return {stored_after ? image : triangle, stored_after ? triangle : image, 0, hermitian};
}

// One triangle of an operand. The diagonal meets lane 0 at step `diagonal` and every next lane one step later; a lane has its
// other elements at the steps after that if `ahead`, else at those before it. Nothing beyond the diagonal is read.
enum class OnDiagonal { elements, ones, reciprocals };  // what is packed there; of ones, nothing is read either
template <class T> struct TriangularOperand {
    Operand<T> all;
    int64_t diagonal;
    bool ahead;
    OnDiagonal on_diagonal;

    TriangularOperand from(int64_t lane, int64_t step) const { return {all.from(lane, step), diagonal + lane - step, ahead, on_diagonal}; }
};

// A real operand made of a complex one: re Re x + im Im x for every element x, which isn't conjugated.
template <class R> struct PartsOperand : Operand<Complex<R>> {
    R re, im;

    PartsOperand from(int64_t lane, int64_t step) const { return {Operand<Complex<R>>::from(lane, step), re, im}; }
};

// Whether columns that lie so many bytes apart, nearly a multiple of 16 KiB, compete for the same places in the first-level cache.
constexpr bool compete_in_cache(int64_t distance)
{
    const int64_t place = distance / 256 % 64;
    return place == 63 || (place == 0 && distance >= 16384);
}

}  // namespace blas::kernel

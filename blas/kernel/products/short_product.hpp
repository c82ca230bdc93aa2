// Products in which C has few rows or few columns. One operand is long and read where it lies; the short one has been copied into the
// form that the kernel wants.
#pragma once
#include "blas/kernel/matrices/operand.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/products/panel_product.hpp"

namespace blas::kernel {

// Rows of C are scattered with 32-bit offsets in single precision: the largest ldc for which they suffice.
constexpr int64_t longest_row_step = (int64_t(1) << 31) / 64;

// Where a product P of operands x and y goes, of which x is the long one: C += alpha P, or C = alpha P with `replace`, when C isn't read.
// The lanes of x are the rows of C or, if `across`, its columns. If x is conjugate, y was packed conjugate unless it was before.
template <class T> struct ShortResult {
    Wide<T> alpha;
    Conjugate conjugate;
    bool across, replace;
    T* c;
    int64_t ldc;

    T* at(int64_t long_lane, int64_t short_lane) const
    {
        return c + (across ? short_lane + long_lane * ldc : long_lane + short_lane * ldc);
    }
};

// For a long operand whose lanes are neighbours in memory, and panels of the short one, whose widths are like those of no other panels.
// Every sum is a chain in the order of the steps, as in products of packed blocks.
template <class X> void pack_short(int64_t steps, int64_t few, const Operand<X>& y, Packed<X>* panels);
template <class X, class T> void add_product_by_lanes(
    int64_t steps, int64_t many, int64_t few, const Operand<X>& x, const Packed<X>* panels, const ShortResult<T>& result);

// For operands whose steps are neighbours; copy_lanes makes them so. An element has a sum for every place of a vector, and these are added
// up in the end.
template <class X> void copy_lanes(int64_t steps, int64_t few, const Operand<X>& y, X* copy);
template <class X, class T>
void add_product_by_steps(int64_t steps, int64_t many, int64_t few, const Operand<X>& x, const Operand<X>& y, const ShortResult<T>& result);

}  // namespace blas::kernel

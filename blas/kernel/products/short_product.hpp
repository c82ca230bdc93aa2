// Products in which C has few rows or few columns. One operand is long and read where it lies; the short one has been copied into the
// form that the kernel wants.
#pragma once
#include "blas/kernel/matrices/pack.hpp"
#include "blas/kernel/products/panel_product.hpp"

namespace blas::kernel {

// By lanes, a row of C is written with distances of 32 bits in single precision: this is the longest one between its elements.
constexpr int64_t longest_row_step = (int64_t(1) << 31) / 64;

// Where a product P goes: C += alpha P, or C = alpha P with `replace`, when C isn't read. The lanes of the long operand are the rows of C
// or, if `across`, its columns. With `conjugate`, P is the conjugate of the sums.
template <class T> struct ShortResult {
    T alpha;
    bool conjugate, across, replace;
    T* c;
    int64_t ldc;

    T* at(int64_t long_lane, int64_t short_lane) const
    {
        return c + (across ? short_lane + long_lane * ldc : long_lane + short_lane * ldc);
    }
};

// For a long operand whose lanes are neighbours in memory, and panels of the short one, whose widths are like those of no other panels.
// Every sum is a chain in the order of the steps, as in products of packed blocks.
template <class T> void pack_short(int64_t steps, int64_t few, const Operand<T>& y, T* panels);
template <class T>
void add_product_by_lanes(int64_t steps, int64_t many, int64_t few, const Operand<T>& x, const T* panels, const ShortResult<T>& result);

// The same for operands of 16-bit numbers and few columns: C += alpha X Y for an X whose rows are neighbours, which makes the bits of
// packed blocks. Y was packed conjugate if just one of the two is.
template <class X> void pack_columns(int64_t steps, int64_t few, const Operand<X>& y, Packed<X>* panels);
template <class X, class T> void add_columns_by_lanes(int64_t steps, int64_t many, int64_t few, const Operand<X>& x,
    const Packed<X>* panels, Wide<T> alpha, Conjugate conjugate, T* c, int64_t ldc);

// For operands whose steps are neighbours; copy_lanes makes them so. An element has a sum for every place of a vector, and these are added
// up in the end.
template <class T> void copy_lanes(int64_t steps, int64_t few, const Operand<T>& y, T* copy);
template <class T>
void add_product_by_steps(int64_t steps, int64_t many, int64_t few, const Operand<T>& x, const Operand<T>& y, const ShortResult<T>& result);

}  // namespace blas::kernel

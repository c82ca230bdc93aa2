// Narrow bands of real numbers: a column has so few elements that a call of a kernel would take longer than they do. They are summed in
// the order of the kernels, at every vector length.
#pragma once
#include <cmath>
#include <type_traits>

#include "blas/driver/level2_columns.hpp"
#include "simd/registers.hpp"

namespace blas::driver {

enum class Sum { in_order, in_pairs };  // that of kernel::dot_short, and that of kernel::dot

// Whether columns of so many elements are summed here.
template <class R> constexpr bool is_narrow(int64_t count, Sum sum)
{
    return sizeof(R) == 4 ? count <= (sum == Sum::in_order ? 3 : 4) : count <= (sum == Sum::in_order ? 8 : 6);
}
constexpr int64_t narrow = 6;  // up to so many elements, multiples of columns are added here

template <class R> INLINE void add_few(int64_t n, R alpha, const R* x, R* y)
{
    if (alpha != 0)
        for (int64_t i = 0; i < n; ++i) y[i] = std::fma(alpha, x[i], y[i]);
}
template <class R> INLINE R sum_few(int64_t n, const R* x, const R* y, Sum order)
{
    R sum = 0;
    if (order == Sum::in_order)
        for (int64_t i = 0; i < n; ++i) sum = std::fma(x[i], y[i], sum);
    else
        for (int64_t i = 0; i < n; i += 2) sum = (x[i] * y[i] + (i + 1 < n ? x[i + 1] * y[i + 1] : 0)) + sum;
    return sum;
}

// Both in one loop: y += alpha a for an alpha that isn't zero, and the sum of a x in order.
template <class R> INLINE R add_and_sum_few(int64_t n, R alpha, const R* a, R* y, const R* x)
{
    R sum = 0;
    for (int64_t i = 0; i < n; ++i) {
        y[i] = std::fma(alpha, a[i], y[i]);
        sum = std::fma(a[i], x[i], sum);
    }
    return sum;
}

// Calls body(j, diagonal, rest) for every column: with the place of its diagonal element, and with what is beside that.
template <class R, class Body> INLINE void for_each_column(const Columns<const R>& a, bool forward, Body body)
{
    const auto all = [&](auto upper, auto forward) INLINED {
        const R* diagonal = forward ? a.start : a.start + (a.n - 1) * a.step;
        for (int64_t i = 0; i < a.n; ++i, diagonal += forward ? a.step : -a.step) {
            const int64_t j = forward ? i : a.n - 1 - i, count = std::min(a.reach, upper ? j : a.n - 1 - j);
            body(j, diagonal, upper ? Rows<const R>{diagonal - count, j - count, count} : Rows<const R>{diagonal + 1, j + 1, count});
        }
    };
    if (a.upper()) forward ? all(std::true_type(), std::true_type()) : all(std::true_type(), std::false_type());
    else forward ? all(std::false_type(), std::true_type()) : all(std::false_type(), std::false_type());
}

}  // namespace blas::driver

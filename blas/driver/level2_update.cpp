// Matrices plus outer products of vectors, column by column: each receives a multiple of x.
#include "blas/driver/level2.hpp"
#include "blas/driver/level2_arithmetic.hpp"
#include "blas/kernel/vectors/matrix_vector.hpp"
#include "simd/registers.hpp"

namespace blas::driver {
namespace {

// A real column whose factor is 0 stays as it is, whatever x holds. The diagonal of a Hermitian matrix becomes real.
template <class T> void update_columns(bool conjugate, Real<T> alpha, const T* x, const Columns<T>& a, int64_t from = 0)
{
    for (int64_t j = from; j < a.n; ++j) {
        const auto [column, first, count] = a.all(j);
        if constexpr (is_complex<T>) {
            const T factor{alpha * x[j].re, alpha * x[j].im};
            add_multiple(conjugate, count, conjugate_if(!conjugate, factor), x + first, column);
            a.diagonal(j)->im = 0;
        } else if (x[j] != 0) add_multiple(false, count, alpha * x[j], x + first, column);
    }
}

// Four columns at a time, but for the triangles on the diagonal and the last columns.
template <class R> void update_by_fours(R alpha, const R* x, const Columns<R>& a)
{
    int64_t j = 0;
    for (; j + 4 < a.n; j += 4) {
        const auto [panel, first, rows] = a.panel(j, 4);
        const R factors[] = {alpha * x[j], alpha * x[j + 1], alpha * x[j + 2], alpha * x[j + 3]};
        kernel::axpy_columns(rows, factors, x + first, panel, a.lda());
        update_columns(false, alpha, x + j, a.block(j, 4));
    }
    update_columns(false, alpha, x, a, j);
}

}  // namespace

template <class T> void rank1_update(bool conjugate, Real<T> alpha, const T* x, const Columns<T>& a)
{
    if constexpr (!is_complex<T>)
        if (a.storage == Storage::full) return update_by_fours(alpha, x, a);
    update_columns(conjugate, alpha, x, a);
}

template <class T> void rank2_update(bool conjugate, T alpha, const T* x, const T* y, const Columns<T>& a)
{
    const T other = conjugate_if(conjugate, alpha);
    for (int64_t j = 0; j < a.n; ++j) {
        const auto [column, first, count] = a.all(j);
        const T factors[] = {
            conjugate_if(!conjugate, half_fused_product(alpha, x[j])), half_fused_product(other, conjugate_if(!conjugate, y[j]))};
        kernel::axpy_all(count, factors, {y + first, x + first}, column, conjugate);
        if constexpr (is_complex<T>) a.diagonal(j)->im = 0;
    }
}

template <class T> void add_outer_product(
    int64_t m, int64_t n, T alpha, bool conjugate_x, const T* x, bool conjugate_y, const T* y, int64_t incy, T* a, int64_t lda)
{
    const auto factor = [=](int64_t j) { return half_fused_product(alpha, conjugate_if(conjugate_y, y[j * incy])); };
    int64_t j = 0;
    const auto add_columns = [&](auto count) INLINED {
        T factors[count];
        unroll<count>([&](auto k) INLINED { factors[k] = factor(j + k); });
        kernel::axpy_columns(m, factors, x, a + j * lda, lda, conjugate_x);
        j += count;
    };
    while (j + 4 <= n) add_columns(std::integral_constant<int, 4>());
    // Of the last columns, real ones whose factor is 0 stay as they are.
    const auto changes = [=](int64_t j) { return is_complex<T> || !equals(factor(j), Real<T>(0)); };
    if (n - j == 3 && changes(j) && changes(j + 1) && changes(j + 2)) add_columns(std::integral_constant<int, 3>());
    if (n - j == 2 && changes(j) && changes(j + 1)) add_columns(std::integral_constant<int, 2>());
    for (; j < n; ++j) add_multiple(conjugate_x, m, factor(j), x, a + j * lda);
}

#define INSTANTIATE(T)                                                          \
    template void rank1_update(bool, Real<T>, const T*, const Columns<T>&);     \
    template void rank2_update(bool, T, const T*, const T*, const Columns<T>&); \
    template void add_outer_product(int64_t, int64_t, T, bool, const T*, bool, const T*, int64_t, T*, int64_t);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE(Complex<float>)
INSTANTIATE(Complex<double>)

}  // namespace blas::driver

// y += alpha A x for symmetric, Hermitian and general band matrices. Every stored element beside the diagonal counts twice: in
// its own place and mirrored. Column j is therefore added to y (times x[j]) and summed with x (into y[j]); in which order, and
// with which of the two the diagonal goes, differs between the storage forms and shows in the last bits.
#include "blas/driver/level2.hpp"
#include "blas/driver/level2_arithmetic.hpp"
#include "blas/driver/narrow_band.hpp"
#include "blas/kernel/vectors/matrix_vector.hpp"

namespace blas::driver {
namespace {

constexpr int64_t block = 16;

template <class T> void add_full(bool conjugate, T alpha, const Columns<const T>& a, const T* x, T* y)
{
    T square[block * block];
    for (int64_t j = 0; j < a.n; j += block) {
        const int64_t width = std::min(block, a.n - j);
        const auto add_panel = [&] {
            const auto [panel, i, rows] = a.panel(j, width);
            if (rows > 0) kernel::gemv_mirrored(conjugate, rows, width, alpha, panel, a.lda(), x + j, y + i, x + i, y + j);
        };
        if (a.upper()) add_panel();
        kernel::complete_square(a.triangle, conjugate, width, a.diagonal(j), a.lda(), square);
        kernel::gemv(Op::none, width, width, alpha, square, width, x + j, y + j);
        if (!a.upper()) add_panel();
    }
}

template <class R> void add_symmetric_band(R alpha, const Columns<const R>& a, const R* x, R* y)
{
    if (is_narrow<R>(a.reach, Sum::in_order))
        return for_each_column(a, true, [=](int64_t j, const R* diagonal, Rows<const R> rest) INLINED {
            const R multiple = alpha * x[j];
            const R sum = multiple == 0 ? sum_few(rest.count, rest.elements, x + rest.first, Sum::in_order)
                                        : add_and_sum_few(rest.count, multiple, rest.elements, y + rest.first, x + rest.first);
            add_few(1, multiple, diagonal, y + j);
            y[j] = std::fma(alpha, sum, y[j]);
        });
    const bool short_columns = a.has_short_columns();
    for (int64_t j = 0; j < a.n; ++j) {
        const Rows<const R> all = a.all(j), rest = a.beside(j);
        add_multiple(false, all.count, alpha * x[j], all.elements, y + all.first, short_columns);
        y[j] = plus_product(y[j], alpha, sum_products(false, rest.count, rest.elements, x + rest.first, short_columns));
    }
}

// Four columns from j on, whose parts outside their common triangle are added at once.
template <class R> void add_four_packed(R alpha, const Columns<const R>& a, int64_t j, const R* x, R* y)
{
    const int64_t first = a.upper() ? 0 : j + 4, rows = a.upper() ? j : a.n - first;
    R factors[4];
    const R* columns[4];
    for (int k = 0; k < 4; ++k) {
        const Rows<const R> sum = a.upper() ? a.beside(j + k) : a.all(j + k);
        const R* const diagonal = a.diagonal(j + k);
        columns[k] = diagonal - (j + k) + first;
        factors[k] = alpha * x[j + k];
        if (sum.count > 0) y[j + k] = std::fma(alpha, sum_products(false, sum.count, sum.elements, x + sum.first), y[j + k]);
        if (factors[k] != 0)
            for (int i = a.upper() ? 0 : k + 1; i < (a.upper() ? k + 1 : 4); ++i)
                y[j + i] = std::fma(factors[k], diagonal[i - k], y[j + i]);
    }
    kernel::axpy_all(rows, factors, columns, y + first);
}

// The sum comes first. The diagonal element belongs to it in a lower triangle, and to the other part in an upper one.
template <class R> void add_symmetric_packed(R alpha, const Columns<const R>& a, const R* x, R* y)
{
    int64_t j = 0;
    for (; j + 4 <= a.n; j += 4) add_four_packed(alpha, a, j, x, y);
    for (; j < a.n; ++j) {
        const Rows<const R> sum = a.upper() ? a.beside(j) : a.all(j), multiple = a.upper() ? a.all(j) : a.beside(j);
        if (sum.count > 0) y[j] = plus_product(y[j], alpha, sum_products(false, sum.count, sum.elements, x + sum.first));
        add_multiple(false, multiple.count, alpha * x[j], multiple.elements, y + multiple.first);
    }
}

template <class T> void add_hermitian_columns(bool conjugate, T alpha, const Columns<const T>& a, const T* x, T* y)
{
    for (int64_t j = 0; j < a.n; ++j) {
        const auto [column, i, count] = a.beside(j);
        const Real<T> diagonal = a.diagonal(j)->re;
        const T on_diagonal = half_fused_product(alpha, {diagonal * x[j].re, diagonal * x[j].im});
        if (a.storage == Storage::packed) {
            y[j] = y[j] + on_diagonal;
            if (count > 0) kernel::gemv_mirrored_column(conjugate, count, alpha, column, x + j, y + i, x + i, y + j);
        } else {
            add_multiple(conjugate, count, half_fused_product(alpha, x[j]), column, y + i);
            y[j] = y[j] + on_diagonal;
            if (count > 0) y[j] = plus_product(y[j], alpha, sum_products(!conjugate, count, column, x + i));
        }
    }
}

// Column j holds the rows j - ku to j + kl of the matrix, as far as there are any.
template <class T> struct GeneralBand {
    int64_t m, n, kl, ku;
    const T* a;
    int64_t lda;

    int64_t width() const { return kl + ku + 1; }
    template <class F> INLINE void for_each_column(F f) const
    {
        for (int64_t j = 0; j < std::min(n, m + ku); ++j) {
            const int64_t first = std::max(j - ku, int64_t(0));
            f(j, Rows<const T>{a + j * lda + ku - j + first, first, std::min(m, j + kl + 1) - first});
        }
    }
};

}  // namespace

template <class T> void add_product(bool conjugate, T alpha, const Columns<const T>& a, const T* x, T* y)
{
    if (a.storage == Storage::full) return add_full(conjugate, alpha, a, x, y);
    if constexpr (is_complex<T>) add_hermitian_columns(conjugate, alpha, a, x, y);
    else if (a.storage == Storage::band) add_symmetric_band(alpha, a, x, y);
    else add_symmetric_packed(alpha, a, x, y);
}

template <class T> void add_band_product(
    Op op, bool conjugate_x, int64_t m, int64_t n, int64_t kl, int64_t ku, T alpha, const T* a, int64_t lda, const T* x, T* y)
{
    const GeneralBand<T> band{m, n, kl, ku, a, lda};
    if constexpr (!is_complex<T>) {
        if (!transposed(op) && band.width() <= narrow)
            return band.for_each_column(
                [=](int64_t j, Rows<const T> column) INLINED { add_few(column.count, alpha * x[j], column.elements, y + column.first); });
        if (transposed(op) && is_narrow<T>(band.width(), Sum::in_pairs))
            return band.for_each_column([=](int64_t j, Rows<const T> column) INLINED {
                y[j] = std::fma(alpha, sum_few(column.count, column.elements, x + column.first, Sum::in_pairs), y[j]);
            });
    }
    band.for_each_column([=](int64_t j, Rows<const T> rows) {
        const auto [column, first, count] = rows;
        if (!transposed(op)) {
            add_multiple(conjugated(op), count, half_fused_product(alpha, conjugate_if(conjugate_x, x[j])), column, y + first);
        } else {
            // A^H conj(x) is the conjugate of A^T x. The vector that is conjugated comes first.
            const bool both = conjugated(op) && conjugate_x;
            const T sum =
                conjugate_x ? sum_products(!both, count, x + first, column) : sum_products(conjugated(op), count, column, x + first);
            y[j] = plus_product(y[j], alpha, conjugate_if(both, sum));
        }
    });
}

#define INSTANTIATE(T)                                                         \
    template void add_product(bool, T, const Columns<const T>&, const T*, T*); \
    template void add_band_product(Op, bool, int64_t, int64_t, int64_t, int64_t, T, const T*, int64_t, const T*, T*);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE(Complex<float>)
INSTANTIATE(Complex<double>)

}  // namespace blas::driver

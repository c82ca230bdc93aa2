// The order of operations is part of the results of the matrix-vector kernels. Plain loops that follow it must give the same
// bits.
#include "tests/blas/rounding.hpp"

#include <algorithm>
#include <limits>

#include "blas/driver/level2.hpp"
#include "blas/kernel/vectors/matrix_vector.hpp"
#include "blas/kernel/vectors/vector.hpp"

using namespace rounding;

namespace {

template <class R> R scaled(R x, R alpha) { return x * alpha; }
template <class R> Complex<R> scaled(Complex<R> x, Complex<R> alpha) { return add_product({}, x, alpha); }

// One element of y + alpha A x. Complex columns are taken in groups: the real parts of all, then the imaginary parts.
template <class R> R row(int n, const R* a, int lda, const R* x, R alpha, R y, int)
{
    for (int j = 0; j < n; ++j) y = std::fma(a[j * lda], x[j] * alpha, y);
    return y;
}
template <class R> Complex<R> row(int n, const Complex<R>* a, int lda, const Complex<R>* x, Complex<R> alpha, Complex<R> y, int group)
{
    for (int first = 0; first < n; first += group) {
        while (group > n - first) group /= 2;
        for (int j = first; j < first + group; ++j) {
            const R re = a[j * lda].re;
            const Complex<R> term = scaled(x[j], alpha);
            y = {std::fma(re, term.re, y.re), std::fma(re, term.im, y.im)};
        }
        for (int j = first; j < first + group; ++j) {
            const R im = a[j * lda].im;
            const Complex<R> term = scaled(x[j], alpha);
            y = {std::fma(-im, term.im, y.re), std::fma(im, term.re, y.im)};
        }
    }
    return y;
}

// Four vectors of sums over the products of a and x: every lane sums for itself. In whole rounds of four vectors of a, those are added to
// the first `parts` vectors of sums in turn, and what remains is added to the first.
template <class T> std::vector<std::vector<T>> lane_sums(int m, const T* a, const T* x, int parts)
{
    const int L = lanes<T>(), round = 4 * L, in_rounds = m / round * round;
    std::vector<std::vector<T>> sums(4, std::vector<T>(L));
    for (int i = 0; i < m; ++i) {
        T& sum = sums[i < in_rounds ? i / L % parts : 0][i % L];
        sum = add_product(sum, a[i], x[i]);
    }
    return sums;
}

// One element of y + alpha A^T x.
template <class R> R column(int m, const R* a, const R* x, R alpha, R y, int parts)
{
    const auto sums = lane_sums(m, a, x, parts);
    return std::fma(alpha, sum((sums[0] + sums[1]) + (sums[2] + sums[3])), y);
}
template <class R> Complex<R> column(int m, const Complex<R>* a, const Complex<R>* x, Complex<R> alpha, Complex<R> y, int)
{
    std::vector<Complex<R>> lane = lane_sums(m, a, x, 1)[0];
    for (Complex<R>& sum : lane) sum = scaled(sum, alpha);
    return y + sum(lane);
}

template <class T> void expect_products(int lda, int group)
{
    SCOPED_TRACE(testing::Message() << sizeof(T) << " bytes, lda " << lda);
    const int m = 101, n = 15;
    const auto a = fractions<T>(lda * n, 1), x = fractions<T>(m, 2), y = fractions<T>(m, 3);
    const T alpha = fractions<T>(1, 4)[0];
    kit::Guarded<T> down(y), across(y), both(y);
    kernel::gemv(Op::none, m, n, alpha, a.data(), lda, x.data(), down.data());
    kernel::gemv(Op::transpose, m, n, alpha, a.data(), lda, x.data(), across.data());
    for (int i = 0; i < m; ++i) EXPECT_EQ(bits(down[i]), bits(row(n, a + i, lda, x.data(), alpha, y[i], group))) << i;
    for (int j = 0; j < n; ++j) {
        int parts = 1;
        if (std::is_same_v<T, double>) parts = j < n / 4 * 4 ? 2 : 4;  // four columns at a time, then single ones
        EXPECT_EQ(bits(across[j]), bits(column(m, a + j * lda, x.data(), alpha, y[j], parts))) << j;
    }
    // Both halves of a panel at once give what two products give.
    kit::Guarded<T> rows(y), columns(y), conjugate(y);
    kernel::gemv_mirrored(false, m, n, alpha, a.data(), lda, x.data(), rows.data(), x.data(), columns.data());
    kernel::gemv(Op::conjugate_transpose, m, n, alpha, a.data(), lda, x.data(), conjugate.data());
    EXPECT_TRUE(rows.same_bits(down) && columns.same_bits(conjugate));
}

TEST(Level2Rounding, Products)
{
    for (const int lda : {101, 1024, 2048}) {
        expect_products<float>(lda, 0);
        expect_products<double>(lda, 0);
        expect_products<Complex<float>>(lda, lda == 2048 ? 4 : 8);  // columns a multiple of 16 KiB apart
        expect_products<Complex<double>>(lda, lda == 101 ? 8 : 2);
    }
}

// A column of a packed Hermitian matrix: its diagonal term, in y already, is the first term of the first lane.
template <class T> void expect_packed_column()
{
    const int m = 101;
    const auto a = fractions<T>(m, 1), x = fractions<T>(m, 2), scalars = fractions<T>(3, 3);
    const T alpha = scalars[0], diagonal_term = scalars[1];
    kit::Guarded<T> down(x), y(1, diagonal_term), conjugate(a);
    kernel::gemv_mirrored_column(false, m, alpha, a.data(), &scalars[2], down.data(), x.data(), y.data());

    for (T& element : conjugate) element = conj(element);
    const auto sums = lane_sums(m, conjugate.data(), x.data(), 4);
    std::vector<T> lane = (sums[0] + sums[1]) + (sums[2] + sums[3]);
    for (T& sum : lane) sum = add_product(&sum == &lane[0] ? diagonal_term : T(), sum, alpha);
    EXPECT_EQ(bits(y[0]), bits(sum(lane)));
}

TEST(Level2Rounding, PackedHermitianColumns)
{
    expect_packed_column<Complex<float>>();
    expect_packed_column<Complex<double>>();
}

// x[i] of a small system: one chain over the solved elements, from the first solved to the last. With A^T and a lower A the rows
// that no block of four takes go the other way.
void expect_small_system(Op op, Triangle triangle)
{
    constexpr int n = 23;
    const auto a = fractions<double>(n * n, 5), b = fractions<double>(n, 6);
    const auto element = [&](int i, int j) { return transposed(op) ? a[j + i * n] : a[i + j * n]; };
    const bool forward = (triangle == Triangle::upper) == transposed(op);
    const auto nth = [=](int k) { return forward ? k : n - 1 - k; };

    kit::Guarded<double> x(b), wanted(b);
    for (int k = 0; k < n; ++k) {
        const int i = nth(k);
        const bool reversed = transposed(op) && triangle == Triangle::lower && k >= n / 4 * 4;
        for (int l = 0; l < k; ++l) {
            const int j = nth(reversed ? k - 1 - l : l);
            wanted[i] = std::fma(-element(i, j), wanted[j], wanted[i]);
        }
        wanted[i] /= element(i, i);
    }
    driver::solve(op, Diagonal::stored, driver::columns<const double>(driver::Storage::full, triangle, n, 0, a, n), x.data());
    EXPECT_TRUE(x.same_bits(wanted)) << int(op) << int(triangle);
}

TEST(Level2Rounding, SmallSystems)
{
    for (const Op op : {Op::none, Op::transpose})
        for (const Triangle triangle : {Triangle::upper, Triangle::lower}) expect_small_system(op, triangle);
}

// The columns of an n x n triangle, and the elements of x, in the order in which they are taken: forward or backward.
template <class R> struct Columns {
    int n;
    const R* a;
    bool forward;

    int nth(int k) const { return forward ? k : n - 1 - k; }
    R diagonal(int k) const { return a[nth(k) * (n + 1)]; }
    // Adds a multiple of the k-th column to the elements from the `from`-th on and before the `to`-th.
    void add(R factor, int k, int from, int to, R* x) const
    {
        for (int l = from; l < to; ++l) x[nth(l)] = std::fma(factor, a[nth(l) + nth(k) * n], x[nth(l)]);
    }
};

// Zeros in x, and infinities beside the diagonal of A in the columns that they are multiplied by.
template <class R> void hide_columns(int n, R* a, R* x, std::initializer_list<int> columns)
{
    for (const int j : columns) {
        x[j] = 0;
        for (int i = 0; i < n; ++i)
            if (i != j) a[i + j * n] = std::numeric_limits<R>::infinity();
    }
}

// A column after the other is added to the elements before its own, but for those whose element of x is zero, whatever they hold.
template <class R> void expect_triangular_product(Triangle triangle)
{
    constexpr int n = 63;
    const auto a = fractions<R>(n * n, 7), x = fractions<R>(n, 8);
    hide_columns(n, a.data(), x.data(), {0, 31, 62});
    kit::Guarded<R> wanted(x);
    const Columns<R> columns{n, a, triangle == Triangle::upper};
    for (int k = 0; k < n; ++k) {
        R& own = wanted[columns.nth(k)];
        if (own != 0) columns.add(own, k, 0, k, wanted);
        own = columns.diagonal(k) * own;
    }
    driver::multiply<R>(Op::none, Diagonal::stored, driver::columns<const R>(driver::Storage::full, triangle, n, 0, a, n), x, nullptr);
    EXPECT_TRUE(x.same_bits(wanted)) << sizeof(R) << " bytes, triangle " << int(triangle);
}

// A solved element's column is subtracted from those behind it. Systems in double solve six first, and then subtract all their columns in
// the order of memory. Others pass over the columns of zeros.
template <class R> void expect_triangular_solution(Triangle triangle)
{
    constexpr bool in_double = std::is_same_v<R, double>;
    constexpr int group = in_double ? 6 : 1, n = in_double ? 99 : 63;  // in float a block, in double more than go another way
    const auto a = fractions<R>(n * n, 7), x = fractions<R>(n, 8);
    const Columns<R> columns{n, a, triangle == Triangle::lower};
    if (!in_double) hide_columns(n, a.data(), x.data(), {columns.nth(0)});
    kit::Guarded<R> wanted(x);
    for (int first = 0; first < n; first += group) {
        const int end = std::min(first + group, n);
        for (int k = first; k < end; ++k) {
            R& own = wanted[columns.nth(k)];
            own /= columns.diagonal(k);
            columns.add(-own, k, k + 1, end, wanted);
        }
        for (int i = first; i < end; ++i) {
            const int k = columns.forward ? i : first + end - 1 - i;
            const R own = wanted[columns.nth(k)];
            if (in_double || own != 0) columns.add(-own, k, end, n, wanted);
        }
    }
    driver::solve(Op::none, Diagonal::stored, driver::columns<const R>(driver::Storage::full, triangle, n, 0, a, n), x.data());
    EXPECT_TRUE(x.same_bits(wanted)) << sizeof(R) << " bytes, triangle " << int(triangle);
}

TEST(Level2Rounding, Triangles)
{
    for (const Triangle triangle : {Triangle::upper, Triangle::lower}) {
        expect_triangular_product<float>(triangle);
        expect_triangular_product<double>(triangle);
        expect_triangular_solution<float>(triangle);
        expect_triangular_solution<double>(triangle);
    }
}

// ---- Narrow bands: they don't call the kernels for vectors, but give the same bits as if they did ----

template <class R> struct NarrowBand {
    static constexpr int n = 20;
    int k;
    Triangle triangle;
    kit::Guarded<R> a = fractions<R>((k + 1) * n, 9), x = fractions<R>(n, 10), y = fractions<R>(n, 11);
    driver::Columns<const R> columns = driver::columns<const R>(driver::Storage::band, triangle, n, k, a, k + 1);
    R alpha = R(0.7);

    // What `compute` makes of y must be what step(j, z) makes of it, column by column.
    template <class Compute, class Step> void expect(const char* what, bool forward, Compute compute, Step step) const
    {
        kit::Guarded<R> z(y), wanted(y);
        compute(z.data());
        for (int i = 0; i < n; ++i) step(forward ? i : n - 1 - i, wanted.data());
        EXPECT_TRUE(z.same_bits(wanted)) << what << ", " << sizeof(R) << " bytes, " << k << " diagonals, triangle " << int(triangle);
    }

    void expect_triangular(Op op) const
    {
        const bool forward = (triangle == Triangle::upper) != transposed(op);
        const auto multiply = [&](R* z) { driver::multiply<R>(op, Diagonal::stored, columns, z, nullptr); };
        expect("product", forward, multiply, [&](int j, R* z) {
            const auto [beside, first, count] = columns.beside(j);
            if (!transposed(op)) kernel::axpy<R>(count, z[j], beside, 1, z + first, 1);
            z[j] = *columns.diagonal(j) * z[j];
            if (transposed(op) && count > 0) z[j] += kernel::dot(count, beside, 1, z + first, 1);
        });
        const auto solve = [&](R* z) { driver::solve<R>(op, Diagonal::stored, columns, z); };
        expect("solution", !forward, solve, [&](int j, R* z) {
            const auto [beside, first, count] = columns.beside(j);
            const auto dot = forward ? kernel::dot<R, false> : kernel::dot_short<R>;
            if (transposed(op)) z[j] -= dot(count, beside, 1, z + first, 1);
            z[j] /= *columns.diagonal(j);
            if (!transposed(op)) kernel::axpy<R>(count, -z[j], beside, 1, z + first, 1);
        });
    }

    void expect_general(Op op) const
    {
        const int below = triangle == Triangle::lower ? k : 0;
        const auto multiply = [&](R* z) { driver::add_band_product<R>(op, false, n, n, below, k - below, alpha, a, k + 1, x, z); };
        expect("general product", true, multiply, [&](int j, R* z) {
            const auto [column, first, count] = columns.all(j);
            if (transposed(op)) z[j] = std::fma(alpha, kernel::dot(count, column, 1, x + first, 1), z[j]);
            else kernel::axpy<R>(count, alpha * x[j], column, 1, z + first, 1);
        });
    }

    void expect_symmetric() const
    {
        const auto multiply = [&](R* z) { driver::add_product<R>(false, alpha, columns, x.data(), z); };
        expect("symmetric product", true, multiply, [&](int j, R* z) {
            const auto [beside, first, count] = columns.beside(j);
            kernel::axpy<R>(count, alpha * x[j], beside, 1, z + first, 1);
            z[j] = std::fma(alpha * x[j], *columns.diagonal(j), z[j]);
            z[j] = std::fma(alpha, kernel::dot_short(count, beside, 1, x + first, 1), z[j]);
        });
    }
};

template <class R> void expect_narrow_band(int k, Triangle triangle)
{
    const NarrowBand<R> band{k, triangle};
    for (const Op op : {Op::none, Op::transpose}) {
        band.expect_triangular(op);
        band.expect_general(op);
    }
    band.expect_symmetric();
}

TEST(Level2Rounding, NarrowBands)
{
    for (int k = 0; k < 10; ++k)
        for (const Triangle triangle : {Triangle::upper, Triangle::lower}) {
            expect_narrow_band<float>(k, triangle);
            expect_narrow_band<double>(k, triangle);
        }
}

}  // namespace

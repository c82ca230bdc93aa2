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
    for (int j = 0; j < n; j += group) {
        while (group > n - j) group /= 2;
        for (const bool imaginary : {false, true})
            for (int k = j; k < j + group; ++k) {
                const Complex<R> part = imaginary ? Complex<R>{0, a[k * lda].im} : Complex<R>{a[k * lda].re, 0}, t = scaled(x[k], alpha);
                y = imaginary ? Complex<R>{std::fma(-part.im, t.im, y.re), std::fma(part.im, t.re, y.im)}
                              : Complex<R>{std::fma(part.re, t.re, y.re), std::fma(part.re, t.im, y.im)};
            }
    }
    return y;
}

// One element of y + alpha A^T x: every lane sums for itself. In whole rounds of four vectors it has `parts` sums, which the
// vectors are added to one after the other.
template <class T> T column(int m, const T* a, const T* x, T alpha, T y, int parts)
{
    const int L = lanes<T>(), rounds = parts > 1 ? m / (4 * L) * 4 * L : 0;
    std::vector<T> lane(4 * L, T());
    for (int i = 0; i < m; ++i) {
        T& sum = lane[(i < rounds ? i / L % parts : 0) * L + i % L];
        sum = add_product(sum, a[i], x[i]);
    }
    std::vector<Real<T>> re(L), im(L);
    for (int i = 0; i < L; ++i)
        if constexpr (is_complex<T>) {
            const T term = scaled(lane[i], alpha);
            re[i] = term.re, im[i] = term.im;
        } else re[i] = (lane[i] + lane[i + L]) + (lane[i + 2 * L] + lane[i + 3 * L]);
    if constexpr (is_complex<T>) return {y.re + sum(re), y.im + sum(im)};
    else return std::fma(alpha, sum(re), y);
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
        const int parts = !std::is_same_v<T, double> ? 1 : j < n / 4 * 4 ? 2 : 4;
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
    const int m = 101, L = lanes<T>(), rounds = m / (4 * L) * 4 * L;
    const auto a = fractions<T>(m, 1), x = fractions<T>(m, 2), scalars = fractions<T>(3, 3);
    const T alpha = scalars[0];
    kit::Guarded<T> down(x), y(1, scalars[1]);
    kernel::gemv_mirrored_column(false, m, alpha, a.data(), &scalars[2], down.data(), x.data(), y.data());
    std::vector<T> lane(4 * L, T());
    for (int i = 0; i < m; ++i) {
        T& sum = lane[(i < rounds ? i / L % 4 : 0) * L + i % L];
        sum = add_product(sum, conj(a[i]), x[i]);
    }
    std::vector<Real<T>> re(L), im(L);
    for (int i = 0; i < L; ++i) {
        const auto total = [&](auto part) { return (lane[i].*part + lane[i + L].*part) + (lane[i + 2 * L].*part + lane[i + 3 * L].*part); };
        const T term = add_product(i == 0 ? scalars[1] : T(), T{total(&T::re), total(&T::im)}, alpha);
        re[i] = term.re, im[i] = term.im;
    }
    EXPECT_EQ(bits(y[0]), bits(T{sum(re), sum(im)}));
}

TEST(Level2Rounding, PackedHermitianColumns)
{
    expect_packed_column<Complex<float>>();
    expect_packed_column<Complex<double>>();
}

// x[i] of a small system: one chain over the solved elements, from the first solved to the last. With A^T and a lower A the rows
// that no block of four takes go the other way.
TEST(Level2Rounding, SmallSystems)
{
    const int n = 23;
    const auto a = fractions<double>(n * n, 5), b = fractions<double>(n, 6);
    for (const Op op : {Op::none, Op::transpose})
        for (const Triangle triangle : {Triangle::upper, Triangle::lower}) {
            const bool forward = (triangle == Triangle::upper) == transposed(op);
            kit::Guarded<double> x(b), wanted(b);
            driver::solve(op, Diagonal::stored, driver::columns<const double>(driver::Storage::full, triangle, n, 0, a, n), x.data());
            for (int k = 0; k < n; ++k) {
                const auto nth = [&](int k) { return forward ? k : n - 1 - k; };
                const bool reversed = transposed(op) && triangle == Triangle::lower && k >= n / 4 * 4;
                const int i = nth(k);
                for (int l = 0; l < k; ++l) {
                    const int j = nth(reversed ? k - 1 - l : l);
                    wanted[i] = std::fma(-(transposed(op) ? a[j + i * n] : a[i + j * n]), wanted[j], wanted[i]);
                }
                wanted[i] /= a[i + i * n];
            }
            EXPECT_TRUE(x.same_bits(wanted)) << int(op) << int(triangle);
        }
}

// A column after the other is added to the rest of x, but for those whose element of x is zero, whatever they hold. Systems in double
// finish six columns first, and add all of them in the order of memory.
template <class R> void expect_triangles(bool solves, Triangle triangle)
{
    const int group = solves && sizeof(R) == 8 ? 6 : 1, n = group > 1 ? 99 : 63;  // small systems in double go another way
    auto a = fractions<R>(n * n, 7);
    const auto b = fractions<R>(n, 8);
    const bool forward = solves == (triangle == Triangle::lower);
    for (const int zero : {0, 31, 62}) {
        b[zero] = 0;
        if (!solves || (group == 1 && zero == (forward ? 0 : n - 1)))  // in a system, only the first one stays zero
            for (int i = 0; i < n; ++i)
                if (i != zero) a[i + zero * n] = std::numeric_limits<R>::infinity();
    }
    kit::Guarded<R> x(b), wanted(b);
    const auto nth = [&](int k) { return forward ? k : n - 1 - k; };
    const auto add = [&](int k, int from, int to) {
        for (int l = from; l < to; ++l) {
            const int i = nth(l), j = nth(k);
            wanted[i] = std::fma(solves ? -wanted[j] : wanted[j], a[i + j * n], wanted[i]);
        }
    };
    for (int first = 0; first < n; first += group) {
        const int end = std::min(first + group, n);
        for (int k = first; k < end; ++k) {
            R& own = wanted[nth(k)];
            if (solves) own /= a[nth(k) * (n + 1)];
            if (own != 0) add(k, solves ? k + 1 : 0, solves ? (group > 1 ? end : n) : k);
            if (!solves) own = a[nth(k) * (n + 1)] * own;
        }
        for (int k = first; k < end && group > 1; ++k) add(forward ? k : first + end - 1 - k, end, n);
    }
    const auto columns = driver::columns<const R>(driver::Storage::full, triangle, n, 0, a, n);
    if (solves) driver::solve(Op::none, Diagonal::stored, columns, x.data());
    else driver::multiply<R>(Op::none, Diagonal::stored, columns, x, nullptr);
    EXPECT_TRUE(x.same_bits(wanted)) << sizeof(R) << " bytes, " << (solves ? "system, " : "product, ") << int(triangle);
}

TEST(Level2Rounding, Triangles)
{
    for (const bool solves : {false, true})
        for (const Triangle triangle : {Triangle::upper, Triangle::lower}) {
            expect_triangles<float>(solves, triangle);
            expect_triangles<double>(solves, triangle);
        }
}

// Narrow bands don't call the kernels for vectors, but give the same bits as if they did.
template <class R> void expect_narrow_bands(int k, Triangle triangle)
{
    SCOPED_TRACE(testing::Message() << sizeof(R) << " bytes, " << k << " diagonals, triangle " << int(triangle));
    const int n = 20, below = triangle == Triangle::lower ? k : 0;
    const R alpha = R(0.7);
    const auto a = fractions<R>((k + 1) * n, 9), x = fractions<R>(n, 10), y = fractions<R>(n, 11);
    const auto band = driver::columns<const R>(driver::Storage::band, triangle, n, k, a, k + 1);
    const auto expect = [&](bool forward, auto compute, auto step) {  // step(j, the column beside its diagonal element, z)
        kit::Guarded<R> z(y), wanted(y);
        compute(z.data());
        for (int i = 0; i < n; ++i) {
            const int64_t j = forward ? i : n - 1 - i;
            step(j, band.beside(j), wanted.data());
        }
        EXPECT_TRUE(z.same_bits(wanted));
    };
    for (const Op op : {Op::none, Op::transpose}) {
        const bool forward = (triangle == Triangle::upper) != transposed(op);
        expect(
            forward, [&](R* z) { driver::multiply<R>(op, Diagonal::stored, band, z, nullptr); },
            [&](int64_t j, driver::Rows<const R> rest, R* z) {
                if (!transposed(op)) kernel::axpy<R>(rest.count, z[j], rest.elements, 1, z + rest.first, 1);
                z[j] = *band.diagonal(j) * z[j];
                if (transposed(op) && rest.count > 0) z[j] += kernel::dot(rest.count, rest.elements, 1, z + rest.first, 1);
            });
        expect(
            !forward, [&](R* z) { driver::solve<R>(op, Diagonal::stored, band, z); },
            [&](int64_t j, driver::Rows<const R> rest, R* z) {
                const auto dot = forward ? kernel::dot<R, false> : kernel::dot_short<R>;
                if (transposed(op)) z[j] -= dot(rest.count, rest.elements, 1, z + rest.first, 1);
                z[j] /= *band.diagonal(j);
                if (!transposed(op)) kernel::axpy<R>(rest.count, -z[j], rest.elements, 1, z + rest.first, 1);
            });
        expect(
            true, [&](R* z) { driver::add_band_product<R>(op, false, n, n, below, k - below, alpha, a, k + 1, x, z); },
            [&](int64_t j, driver::Rows<const R>, R* z) {
                const auto [column, first, count] = band.all(j);
                if (transposed(op)) z[j] = std::fma(alpha, kernel::dot(count, column, 1, x + first, 1), z[j]);
                else kernel::axpy<R>(count, alpha * x[j], column, 1, z + first, 1);
            });
    }
    expect(
        true, [&](R* z) { driver::add_product<R>(false, alpha, band, x.data(), z); },
        [&](int64_t j, driver::Rows<const R> rest, R* z) {
            kernel::axpy<R>(rest.count, alpha * x[j], rest.elements, 1, z + rest.first, 1);
            z[j] = std::fma(alpha * x[j], *band.diagonal(j), z[j]);
            z[j] = std::fma(alpha, kernel::dot_short(rest.count, rest.elements, 1, x + rest.first, 1), z[j]);
        });
}

TEST(Level2Rounding, NarrowBands)
{
    for (int k = 0; k < 10; ++k)
        for (const Triangle triangle : {Triangle::upper, Triangle::lower}) {
            expect_narrow_bands<float>(k, triangle);
            expect_narrow_bands<double>(k, triangle);
        }
}

}  // namespace

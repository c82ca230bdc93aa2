// Every form of a matrix product against three loops. The data are whole numbers, so all sums are exact in any order.
#include <thread>

#include "tests/blas/level3/gemm.hpp"

namespace {

using kit::Matrix;

constexpr CBLAS_TRANSPOSE operations[] = {CblasNoTrans, CblasTrans, CblasConjNoTrans, CblasConjTrans};
char letter(CBLAS_TRANSPOSE op) { return op == CblasNoTrans ? 'n' : op == CblasTrans ? 'T' : op == CblasConjTrans ? 'C' : 'r'; }

// C = alpha op(A) op(B) + beta C for whole numbers.
template <class T> struct Product {
    CBLAS_TRANSPOSE op_a, op_b;
    int k;
    T alpha, beta;
    Matrix<T> a, b, c;

    Product(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE op_a, CBLAS_TRANSPOSE op_b, int m, int n, int k, T alpha, T beta)
        : op_a(op_a),
          op_b(op_b),
          k(k),
          alpha(alpha),
          beta(beta),
          a(operand(layout, op_a, m, k)),
          b(operand(layout, op_b, k, n)),
          c(layout, m, n)
    {
        kit::Integers numbers(m + 10 * n + 100 * k);
        a.fill(numbers);
        b.fill(numbers);
        if (beta != T(0)) c.fill(numbers);  // else it keeps its NaN, which must not survive
    }
    static Matrix<T> operand(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE op, int rows, int columns)
    {
        return op == CblasTrans || op == CblasConjTrans ? Matrix<T>(layout, columns, rows) : Matrix<T>(layout, rows, columns);
    }

    Matrix<T> expected() const
    {
        Matrix<T> result = c;
        kit::Whole x(op_a, a), y(op_b, b);
        for (int i = 0; i < c.rows; ++i)
            for (int j = 0; j < c.columns; ++j) {
                long re = 0, im = 0;
                for (int l = 0; l < k; ++l) {
                    const auto p = x(i, l), q = y(l, j);
                    re += p.re * q.re - p.im * q.im;
                    im += p.re * q.im + p.im * q.re;
                }
                result(i, j) = alpha * kit::number<T>(re, im) + (beta == T(0) ? T(0) : beta * c(i, j));
            }
        return result;
    }
    Matrix<T> by_c() const
    {
        Matrix<T> result = c;
        Gemm<T>::by_c(
            c.layout, op_a, op_b, c.rows, c.columns, k, kit::by_c(alpha), a.data, a.ld, b.data, b.ld, kit::by_c(beta), result.data, c.ld);
        return result;
    }
    Matrix<T> by_fortran() const
    {
        Matrix<T> result = c;
        const char ta = letter(op_a), tb = letter(op_b);
        Gemm<T>::by_fortran(&ta, &tb, &c.rows, &c.columns, &k, &alpha, a.data, &a.ld, b.data, &b.ld, &beta, result.data, &c.ld);
        return result;
    }
};

template <class T> class GemmOf : public testing::Test
{
};
using Types = testing::Types<float, double, std::complex<float>, std::complex<double>>;
TYPED_TEST_SUITE(GemmOf, Types);

TYPED_TEST(GemmOf, IsExactForEveryPairOfOperationsAndLayout)
{
    using T = TypeParam;
    const struct {
        int m, n, k;
        T alpha, beta;
    } cases[] = {
        {1, 1, 1, T(2), T(0)},
        {3, 23, 9, T(1), kit::number<T>(2, 0)},
        {7, 4, 33, T(-1), T(1)},
        {29, 15, 16, kit::number<T>(2, 1), kit::number<T>(0, 1)},
        {77, 49, 8, kit::number<T>(0, 1), T(-1)},
        {5, 101, 25, T(1), T(0)},
        {101, 14, 97, T(-1), T(2)},
    };
    for (const auto op_a : operations)
        for (const auto op_b : operations)
            for (const auto& x : cases) {
                const Product<T> columns(CblasColMajor, op_a, op_b, x.m, x.n, x.k, x.alpha, x.beta);
                const Product<T> rows(CblasRowMajor, op_a, op_b, x.m, x.n, x.k, x.alpha, x.beta);
                const Matrix<T> wanted = columns.expected();
                const std::string which = std::string() + letter(op_a) + letter(op_b) + " " + std::to_string(x.m);
                EXPECT_TRUE(same(columns.by_c(), wanted)) << which;
                EXPECT_TRUE(same(columns.by_fortran(), wanted)) << which;
                EXPECT_TRUE(same(rows.by_c(), wanted)) << which;
            }
}

// Without steps or with alpha = 0 only beta is applied: A and B may be missing.
TYPED_TEST(GemmOf, WithoutAProductScalesC)
{
    using T = TypeParam;
    const T zero = 0, one = 1, two = 2;
    for (const int n : {7, 120}) {
        const Product<T> p(CblasColMajor, CblasNoTrans, CblasNoTrans, n, n, 3, one, two);
        Matrix<T> wanted = p.c, got = p.c;
        for (int j = 0; j < n; ++j)
            for (int i = 0; i < n; ++i) wanted(i, j) *= two;
        Gemm<T>::by_c(
            CblasColMajor, CblasNoTrans, CblasNoTrans, n, n, 0, kit::by_c(one), nullptr, n, nullptr, n, kit::by_c(two), got.data, got.ld);
        EXPECT_TRUE(same(got, wanted));
        got = p.c;
        Gemm<T>::by_c(
            CblasColMajor, CblasNoTrans, CblasNoTrans, n, n, 9, kit::by_c(zero), nullptr, n, nullptr, 9, kit::by_c(two), got.data, got.ld);
        EXPECT_TRUE(same(got, wanted));
    }
}

TEST(Gemm, ReportsAnIllegalArgumentAndReturns)
{
    float x = 3;
    const auto report = [&](int layout) {
        return kit::capture([&] {
            cblas_sgemm(CBLAS_LAYOUT(layout), CblasNoTrans, CblasNoTrans, -1, 5, 5, 1, &x, 5, &x, 5, 0, &x, 5);
        }).out;
    };
    EXPECT_EQ(report(101), " ** On entry to SGEMM  parameter number  4 had an illegal value\n");
    EXPECT_EQ(report(100), " ** On entry to SGEMM  parameter number  0 had an illegal value\n");
    EXPECT_EQ(x, 3);
}

TEST(Gemm, ComplexScalarsTakeTheWholeComplexProduct)
{
    const std::complex<float> one = 1, two = 2;
    std::complex<float> c(INFINITY, 0);
    cblas_cgemm(CblasColMajor, CblasNoTrans, CblasNoTrans, 1, 1, 0, &one, &c, 1, &c, 1, &two, &c, 1);
    EXPECT_EQ(c.real(), INFINITY);
    EXPECT_TRUE(std::isnan(c.imag()));
}

template <class T> void repeat_product(int m, int n, int k)
{
    const Product<T> p(CblasColMajor, CblasTrans, CblasConjTrans, m, n, k, T(2), T(-1));
    const Matrix<T> wanted = p.expected();
    int wrong = 0;
    for (int i = 0; i < 500; ++i) wrong += !same(p.by_c(), wanted);
    EXPECT_EQ(wrong, 0);
}

TEST(Gemm, RunsOnThreadsAtTheSameTime)
{
    std::thread other([] { repeat_product<double>(25, 13, 31); });
    repeat_product<std::complex<double>>(9, 17, 12);
    other.join();
}

}  // namespace

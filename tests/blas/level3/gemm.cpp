// Every form of a matrix product against three loops. The data are whole numbers, so all sums are exact in any order.
#include <thread>

#include "tests/blas/level3/matrix.hpp"

namespace {

using kit::Matrix;

template <class T> struct Gemm;
#define GEMM(t, T)                                     \
    template <> struct Gemm<T> {                       \
        static constexpr auto by_c = cblas_##t##gemm;  \
        static constexpr auto by_fortran = t##gemm_;   \
        static constexpr const char* name = #t "gemm"; \
    };
GEMM(s, float)
GEMM(d, double)
GEMM(c, std::complex<float>)
GEMM(z, std::complex<double>)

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

}  // namespace

// Complex products from three real ones: exact on whole numbers for every pair of operations, across all edges of their blocks.
#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

template <class T> class ThreeProducts : public testing::Test
{
};
using Types = testing::Types<std::complex<float>, std::complex<double>>;
TYPED_TEST_SUITE(ThreeProducts, Types);

TYPED_TEST(ThreeProducts, EqualTheWholeProduct)
{
    using T = TypeParam;
    // A complex number of floats takes 8 bytes and one of doubles 16, so the size tells the
    // precision, which decides the sizes tried below.
    const bool single = sizeof(T) == 8;
    const struct {
        int m, n, k;
        T alpha, beta;
    } cases[] = {{17, 13, single ? 577 : 217, {2, 1}, {0, 1}}, {3, 7, single ? 1153 : 433, {0, -1}, 0}, {single ? 193 : 313, 23, 2, 1, -1}};
    kit::Integers numbers;
    int turn = 0;
    for (const char op_a : {'N', 'T', 'R', 'C'})
        for (const char op_b : {'N', 'T', 'R', 'C'})
            for (const auto& [m, n, k, alpha, beta] : cases) {
                // turn grows once per case and there are three cases, so each case keeps one way
                // of calling through all sixteen pairs of operations. A fourth case would mix
                // them.
                const Way way = ways[turn++ % 3];
                const auto storage = [&](int rows, int columns) { return full(rows, columns, 2, way.by_rows); };
                // R only conjugates, so its operand has the shape of the factor, as with N. T and
                // C need rows and columns swapped.
                const auto factor = [&](char op, int rows, int columns) {
                    return op == 'N' || op == 'R' ? storage(rows, columns) : storage(columns, rows);
                };
                const Storage in_a = factor(op_a, m, k), in_b = factor(op_b, k, n), in_c = storage(m, n);
                const Matrix<T> a = random<T>(in_a, numbers), b = random<T>(in_b, numbers), c = random<T>(in_c, numbers);
                // With a zero beta the routine must not read C, so it starts from unread numbers,
                // while the wanted result takes 0 times the finite c.
                const auto result = store(in_c, beta == T() ? unread_matrix<T>(m, n) : c);
                call(way.form, way.by_rows, letter<T> + std::string("gemm3m"), transposition(op_a), transposition(op_b), m, n, k, alpha,
                    store(in_a, a).data(), in_a.ld, store(in_b, b).data(), in_b.ld, beta, result.data(), in_c.ld);
                EXPECT_TRUE(same(result, store(in_c, combine(alpha, transformed(op_a, a) * transformed(op_b, b), beta, c))))
                    << op_a << op_b << " " << m << " " << n << " " << k;
            }
}

TEST(ThreeProducts, KeepNaN)
{
    // A NaN in beta reaches both parts of beta c: each part has a term with it, and NaN times 0 is
    // NaN too. With k 0 there is no product, yet C must still be scaled.
    const std::complex<double> one = 1, x[] = {1, 2}, not_a_number = unread<double>();
    for (const int k : {0, 1}) {
        std::complex<double> c = 3;
        cblas_zgemm3m(CblasColMajor, CblasNoTrans, CblasNoTrans, 1, 1, k, &one, x, 1, x, 1, &not_a_number, &c, 1);
        EXPECT_TRUE(std::isnan(c.real()) && std::isnan(c.imag()));
    }
}

}  // namespace

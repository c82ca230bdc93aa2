// The order of operations in a matrix product, to the last bit and at every vector length: a chain of fused multiply-adds for
// each block of steps, then alpha times the chain fused with the addition to C. Updates of symmetric matrices differ in squares on the
// diagonal: there alpha times the chain is rounded before it is added.
#include "tests/blas/rounding.hpp"

#include "blas/driver/gemm.hpp"
#include "include/vblas.h"

using namespace rounding;

namespace {

template <class T> void expect_order(std::initializer_list<int> depths)
{
    constexpr int m = 37, n = 35, k = 600;
    const auto a = fractions<T>(m * k, 1), b = fractions<T>(k * n, 2), c = fractions<T>(m * n, 3);
    const T alpha = fractions<T>(1, 4)[0];
    kit::Guarded<T> wanted = c;
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < m; ++i) {
            int step = 0;
            for (const int depth : depths) {
                T sum{};
                for (const int end = step + depth; step < end; ++step) sum = add_product(sum, a[i + step * m], b[step + j * k]);
                wanted[i + j * m] = add_product(wanted[i + j * m], sum, alpha);
            }
        }
    const auto left = kernel::left_operand<T>(Op::none, a, m), right = kernel::right_operand<T>(Op::none, b, k);
    EXPECT_TRUE(driver::gemm(k, alpha, left, right, from_real<T>(1), driver::Block<T>{m, n, c, m}));
    EXPECT_TRUE(c.same_bits(wanted));
}

TEST(GemmRounding, FollowsTheOrderOfOperations)
{
    expect_order<float>({304, 296});
    expect_order<double>({216, 192, 192});
    expect_order<Complex<float>>({304, 296});
    expect_order<Complex<double>>({208, 200, 192});
}

TEST(UpdateRounding, RoundsTwiceInSquaresOnTheDiagonal)
{
    constexpr int n = 37, k = 217, square = 24;
    const double alpha = 3 / 7.0;
    const auto a = fractions<double>(n * k, 1), b = fractions<double>(n * k, 2), one = fractions<double>(n * n, 3),
               two = fractions<double>(n * n, 4);
    kit::Guarded<double> wanted_one = one, wanted_two = two;
    for (int j = 0; j < n; ++j)
        for (int i = 0; i <= j; ++i)
            for (const auto& [from, to] : {std::pair(0, 109), {109, k}}) {
                const auto sum = [&, from = from, to = to](const double* x, const double* y) {
                    double sum = 0;
                    for (int step = from; step < to; ++step) sum = std::fma(x[i + step * n], y[j + step * n], sum);
                    return sum;
                };
                const double aa = sum(a, a), ab = sum(a, b), ba = sum(b, a);
                double &x = wanted_one[i + j * n], &y = wanted_two[i + j * n];
                if (i / square == j / square) x += alpha * aa, y += alpha * ab + alpha * ba;
                else x = std::fma(alpha, aa, x), y = std::fma(alpha, ba, std::fma(alpha, ab, y));
            }
    cblas_dsyrk(CblasColMajor, CblasUpper, CblasNoTrans, n, k, alpha, a, n, 1, one, n);
    cblas_dsyr2k(CblasColMajor, CblasUpper, CblasNoTrans, n, k, alpha, a, n, b, n, 1, two, n);
    EXPECT_TRUE(one.same_bits(wanted_one));
    EXPECT_TRUE(two.same_bits(wanted_two));
}

}  // namespace

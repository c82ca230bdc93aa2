// The order of operations in a matrix product, to the last bit and at every vector length: a chain of fused multiply-adds for
// each block of steps, then alpha times the chain fused with the addition to C. Updates of symmetric matrices differ in squares on the
// diagonal: there alpha times the chain is rounded before it is added.
#include <cmath>

#include "tests/blas/level3/gemm.hpp"

namespace {

template <class R> R multiply_add(R sum, R a, R b) { return std::fma(a, b, sum); }
template <class R> std::complex<R> multiply_add(std::complex<R> sum, std::complex<R> a, std::complex<R> b)
{
    const R re = std::fma(a.real(), b.real(), sum.real()), im = std::fma(a.real(), b.imag(), sum.imag());
    return {std::fma(-a.imag(), b.imag(), re), std::fma(a.imag(), b.real(), im)};
}

template <class T> void fill(kit::Guarded<T>& numbers, int seed)
{
    kit::Integers draw(seed, 1000);
    draw.fill(numbers);
    for (T& x : numbers) x /= T(7);
}

template <class T> void expect_order(std::initializer_list<int> depths)
{
    constexpr int m = 37, n = 35, k = 600;
    const T alpha = kit::number<T>(3, 1) / T(7);
    kit::Guarded<T> a(m * k), b(k * n), c(m * n);
    fill(a, 1), fill(b, 2), fill(c, 3);
    kit::Guarded<T> wanted = c;
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < m; ++i) {
            int step = 0;
            for (const int depth : depths) {
                T sum = 0;
                for (const int end = step + depth; step < end; ++step) sum = multiply_add(sum, a[i + step * m], b[step + j * k]);
                wanted[i + j * m] = multiply_add(wanted[i + j * m], sum, alpha);
            }
        }
    const T one = 1;
    Gemm<T>::by_c(CblasColMajor, CblasNoTrans, CblasNoTrans, m, n, k, kit::by_c(alpha), a, m, b, k, kit::by_c(one), c, m);
    EXPECT_TRUE(c.same_bits(wanted));
}

TEST(GemmRounding, FollowsTheOrderOfOperations)
{
    expect_order<float>({304, 296});
    expect_order<double>({216, 192, 192});
    expect_order<std::complex<float>>({304, 296});
    expect_order<std::complex<double>>({208, 200, 192});
}

TEST(UpdateRounding, RoundsTwiceInSquaresOnTheDiagonal)
{
    constexpr int n = 37, k = 217, square = 24;
    const double alpha = 3 / 7.0;
    kit::Guarded<double> a(n * k), b(n * k), one(n * n), two(n * n);
    fill(a, 1), fill(b, 2), fill(one, 3), fill(two, 4);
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

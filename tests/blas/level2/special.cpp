// What products of whole numbers don't show.
#include <cmath>
#include <limits>

#include "include/vblas.h"
#include "tests/blas/far_apart.hpp"

namespace {

constexpr float inf = std::numeric_limits<float>::infinity();

TEST(Level2Special, AZeroInXHidesAnInfiniteColumnOnlyFromRealProducts)
{
    const float a[] = {1, 0, inf, 1}, complex_a[] = {1, 0, 0, 0, inf, 0, 1, 0};
    float x[] = {1, 0}, complex_x[] = {1, 0, 0, 0};
    cblas_strmv(CblasColMajor, CblasUpper, CblasNoTrans, CblasNonUnit, 2, a, 2, x, 1);
    cblas_ctrmv(CblasColMajor, CblasUpper, CblasNoTrans, CblasNonUnit, 2, complex_a, 2, complex_x, 1);
    EXPECT_EQ(x[0], 1);
    EXPECT_TRUE(std::isnan(complex_x[0]));
}

TEST(Level2Special, AMatrixWithoutRowsOrColumnsLeavesYAlone)
{
    float y[] = {5, 5};
    cblas_sgemv(CblasColMajor, CblasNoTrans, 2, 0, 1, y, 2, y, 1, 0, y, 1);
    cblas_sgemv(CblasColMajor, CblasTrans, 0, 2, 1, y, 2, y, 1, 0, y, 1);
    EXPECT_EQ(y[0] + y[1], 10);
}

// The product is collected in other memory, which the stack has only for a short x.
TEST(Level2Special, AWideBandTimesALongVector)
{
    constexpr int n = 600, k = 30;
    const std::vector<float> a(n * (k + 1), 1);
    std::vector<float> x(n, 1);
    cblas_stbmv(CblasColMajor, CblasLower, CblasNoTrans, CblasNonUnit, n, k, a.data(), k + 1, x.data(), 1);
    for (int i = 0; i < n; ++i) EXPECT_EQ(x[i], std::min(i, k) + 1);
}

// More than 2^32 elements. Columns whose element of x is zero aren't touched.
TEST(Level2Special, APackedMatrixMayHaveManyColumns)
{
    float* const a = reinterpret_cast<float*>(calls::far_memory());
    if (!a) GTEST_SKIP() << "the system gives a program too few addresses";
    constexpr long n = 93000;
    float* const last = a + n * (n + 1) / 2 - 1;
    std::vector<float> x(n);
    x.back() = 3;
    *last = 2;
    cblas_sspr(CblasColMajor, CblasUpper, n, 1, x.data(), 1, a);
    EXPECT_EQ(*last, 11);
}

// 1 / (1e30 + 1e30 i): its square would overflow.
TEST(Level2Special, LargeComplexDiagonalsDivide)
{
    const float a[] = {1e30f, 1e30f};
    float x[] = {1e30f, 1e30f};
    cblas_ctrsv(CblasColMajor, CblasUpper, CblasNoTrans, CblasNonUnit, 1, a, 1, x, 1);
    EXPECT_FLOAT_EQ(x[0], 1);
    EXPECT_NEAR(x[1], 0, 1e-6);
}

}  // namespace

// What whole numbers don't show: infinities that are or aren't multiplied, and arguments at the end of their range.
#include <cmath>
#include <limits>

#include "include/vblas.h"
#include "tests/kit/kit.hpp"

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

}  // namespace

// What whole numbers don't show: special values, scalars that leave a vector alone, arguments without a vector.
#include <algorithm>
#include <climits>
#include <cmath>
#include <limits>

#include "include/vblas.h"
#include "tests/kit/kit.hpp"

namespace {

const double nan = std::nan(""), inf = std::numeric_limits<double>::infinity();
using Pair = std::complex<double>;

TEST(Level1Special, AScalarDecidesWhatIsRead)
{
    for (const int n : {1, 3, 50}) {
        // 2n doubles serve as 2n real elements or as n complex ones.
        const std::vector<double> bad(2 * n, nan), ones(2 * n, 1);
        const auto all = [&](const std::vector<double>& y, double value) {
            // NaN equals nothing, itself included. If the value sought is NaN, each element must
            // therefore differ from itself.
            return std::all_of(y.begin(), y.end(), [=](double v) { return value == value ? v == value : v != v; });
        };
        // The zero has a negative zero as its imaginary part, which must still count as zero.
        // nan_part has a zero real part only, so it mustn't be taken for zero.
        const double zero[] = {0, -0.0}, one[] = {1, 0}, nan_part[] = {0, nan};
        std::vector<double> y(ones);
        // With alpha zero, x must not even be multiplied: 0 * NaN is NaN and would spread into y.
        cblas_daxpy(n, -0.0, bad.data(), 1, y.data(), 1);
        cblas_zaxpy(n, zero, bad.data(), 1, y.data(), 1);
        cblas_daxpby(2 * n, 0, bad.data(), 1, 1, y.data(), 1);
        cblas_zaxpby(n, zero, bad.data(), 1, one, y.data(), 1);
        EXPECT_TRUE(all(y, 1));
        cblas_daxpby(2 * n, 0, bad.data(), 1, 5, y.data(), 1);
        EXPECT_TRUE(all(y, 5));
        // With beta zero, the old y is overwritten and not multiplied, so its NaNs vanish and
        // alpha * 1 remains.
        for (const double alpha : {0.0, 1.0, 3.0}) {
            y = bad;
            cblas_daxpby(2 * n, alpha, ones.data(), 1, 0, y.data(), 1);
            EXPECT_TRUE(all(y, alpha));
        }
        y = bad;
        cblas_zaxpby(n, zero, bad.data(), 1, zero, y.data(), 1);
        EXPECT_TRUE(all(y, 0));
        // (0 + NaN i) * (1 + i) has NaN in both parts, so all of y changes, which was zero until
        // now.
        cblas_zaxpy(n, nan_part, ones.data(), 1, y.data(), 1);
        EXPECT_TRUE(all(y, nan));
        cblas_dscal(2 * n, 1, y.data(), 1);
        // Here scal differs from axpby with beta zero, which clears the vector.
        cblas_dscal(2 * n, 0, y.data(), 1);  // a zero is no reason to forget a NaN
        cblas_zscal(n, zero, y.data(), 1);
        EXPECT_TRUE(all(y, nan));
    }
}

TEST(Level1Special, TwoZeroIncrementsAreOneStep)
{
    float x[] = {1, 1}, y[] = {1, 0};
    const float two[] = {2, 0};
    // Three steps on the same element: 1 + 3 * 2 * 1 = 7. The complex calls below add 3 * 2 * (1 +
    // i), or its conjugate, to 1.
    cblas_saxpy(3, 2, x, 0, y, 0);
    EXPECT_EQ(y[0], 7);
    y[0] = 1;
    cblas_caxpy(3, two, x, 0, y, 0);
    EXPECT_EQ(std::complex<float>(y[0], y[1]), std::complex<float>(7, 6));
    y[0] = 1, y[1] = 0;
    cblas_caxpyc(3, two, x, 0, y, 0);
    EXPECT_EQ(std::complex<float>(y[0], y[1]), std::complex<float>(7, -6));
}

TEST(Level1Special, NormsNeitherOverflowNorLoseInfinity)
{
    for (const int inc : {1, 2})
        for (const int n : {1, 2, 7, 40, 300}) {
            SCOPED_TRACE(testing::Message() << n << " elements, increment " << inc);
            // The square of the one underflows to zero, that of the other overflows, though the
            // norms themselves fit easily.
            for (const double size : {1e-300, 1e300}) {
                std::vector<double> x(2 * n * inc, size);
                EXPECT_NEAR(cblas_dnrm2(n, x.data(), inc) / size, std::sqrt(n), 1e-13 * n);
                EXPECT_NEAR(cblas_dznrm2(n, x.data(), inc) / size, std::sqrt(2 * n), 1e-13 * n);
                // The order matters for n = 1, where both lines write the same element.
                x[(n - 1) * inc] = -inf;
                x[0] = inf;
                EXPECT_EQ(cblas_dnrm2(n, x.data(), inc), inf);
                // A NaN must win over the infinity in x[0]. For n = 1 it replaces that infinity.
                x[n / 2 * inc] = nan;
                EXPECT_TRUE(std::isnan(cblas_dnrm2(n, x.data(), inc)));
            }
        }
}

TEST(Level1Special, NormsKeepManySmallNumbersBesideALargeOne)
{
    constexpr int n = 1 << 16;
    std::vector<float> x(2 * n, 0x1p-15f);
    x[0] = 1;
    // Each small square is 2^-30, and a float 1 + 2^-30 is 1 again, so adding them one by one
    // would lose them all. Together the 2^16 squares make about 2^-14; the complex norm below has
    // twice as many.
    for (const int inc : {1, 2}) EXPECT_FLOAT_EQ(cblas_snrm2(n, x.data(), inc), std::sqrt(1 + 0x1p-14)) << inc;
    EXPECT_FLOAT_EQ(cblas_scnrm2(n, x.data(), 1), std::sqrt(1 + 0x1p-13));
}

// The square of this one has more digits than a float.
TEST(Level1Special, SomeSumsOfFloatsAreDoubles)
{
    const float x = 4097;
    // 4097 * 4097 = 16785409 is odd and above 2^24, where floats are 2 apart. Rounded to a float,
    // the product couldn't leave exactly 1 in the next line.
    EXPECT_EQ(cblas_dsdot(1, &x, 1, &x, 1), 16785409);
    EXPECT_EQ(cblas_sdsdot(1, -16785408, &x, 1, &x, 1), 1);
}

TEST(Level1Special, ANanWinsAPositionOnlyAsTheFirstElement)
{
    for (const int inc : {1, 2})
        for (const int n : {3, 10, 40, 300}) {
            SCOPED_TRACE(testing::Message() << n << " elements, increment " << inc);
            for (const double bad : {nan, std::numeric_limits<double>::signaling_NaN()}) {
                std::vector<double> x(2 * n * inc, 5);
                for (int i = 1; i < n; i += 2) x[i * inc] = bad;
                // Always odd, so that middle - 1 is an even index and not one of the NaNs: n = 10
                // gives 5 and index 4, n = 40 gives 21 and index 20.
                const int middle = n / 2 | 1;
                x[(middle - 1) * inc] = -9;
                EXPECT_EQ(cblas_idamax(n, x.data(), inc), size_t(middle - 1));
                x[(middle - 1) * inc] = 1;
                EXPECT_EQ(cblas_idamin(n, x.data(), inc), size_t(middle - 1));
                x[0] = bad;
                EXPECT_EQ(idamax_(&n, x.data(), &inc), 1);
                EXPECT_EQ(idamin_(&n, x.data(), &inc), 1);
            }
            std::vector<Pair> z(n * inc, Pair(2, -2));
            // Its size is NaN, so it must lose although 9 alone exceeds the winner's size, |-3| +
            // |3| = 6.
            z[inc] = Pair(9, nan);
            z[2 * inc] = Pair(-3, 3);
            EXPECT_EQ(cblas_izamax(n, z.data(), inc), 2u);
        }
}

TEST(Level1Special, CallsWithoutAVectorOrAnArgument)
{
    const int n = 3, one = 1;
    double x[] = {1, 2, 3}, y[] = {4, 5, 6};
    float sb = -0.0f, f[] = {1, 2, 3};
    EXPECT_EQ(cblas_dasum(3, x, -1), 0);
    EXPECT_EQ(cblas_ddot(3, x, 1, nullptr, 1), 0);
    EXPECT_EQ(cblas_idamax(-3, x, 1), 0u);
    // Without elements the result is the first number itself, down to the sign of its zero.
    EXPECT_TRUE(std::signbit(cblas_sdsdot(0, sb, f, 1, f, 1)));
    EXPECT_EQ(ddot_(nullptr, x, &one, y, &one), 0);
    // A missing number gives 0, not the bare product, which would be 14.
    EXPECT_EQ(sdsdot_(&n, nullptr, f, &one, f, &one), 0);
    EXPECT_EQ(__real__ zdotc_(&n, x, &one, y, nullptr), 0);
    cblas_zdotu_sub(1, x, 1, y, 1, nullptr);
    // Without alpha, y must stay as it is; y[1] is checked for that below, while y[0] is
    // overwritten by the copy.
    daxpy_(&n, nullptr, x, &one, y, &one);
    zaxpy_(&n, nullptr, x, &one, y, &one);
    cblas_zscal(3, nullptr, x, 1);
    cblas_dcopy(1, x, INT_MIN, y, INT_MIN);  // a single element is itself at any increment
    EXPECT_EQ(y[0], 1);
    EXPECT_EQ(y[1], 5);
    // Starts at 7, so that the zeros below must have been written by the call.
    double result[] = {7, 7};
    cblas_zdotu_sub(1, nullptr, 1, y, 1, result);
    EXPECT_EQ(result[0], 0);
    EXPECT_EQ(result[1], 0);
}

}  // namespace

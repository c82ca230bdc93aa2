// The generators of rotations: what they must do to the numbers they are made from, and their special cases.
#include <array>
#include <cmath>
#include <limits>

#include "include/vblas.h"
#include "tests/kit/kit.hpp"

namespace {

const double nan = std::nan(""), inf = std::numeric_limits<double>::infinity();

// The routine gets a and b and leaves r and z in their places. z packs the rotation into one
// number: s if |a| > |b|, 1 if c is 0, otherwise 1 / c, and 0 for two zeros. So (4, -3) gives z =
// s = -0.6, and (3, 4) gives 1 / 0.6.
struct RealRotation {
    double a, b, r, c, s, z;
};
template <class R> void expect_rotation(const RealRotation& t, void (*rotg)(R*, R*, R*, R*))
{
    SCOPED_TRACE(testing::Message() << t.a << ", " << t.b);
    R a = t.a, b = t.b, c, s;
    rotg(&a, &b, &c, &s);
    // The tolerance is relative to the expected value, so an expected 0 has to be met exactly.
    for (const auto& [found, expected] : {std::pair{a, t.r}, {b, t.z}, {c, t.c}, {s, t.s}})
        EXPECT_NEAR(found, expected, 4 * std::numeric_limits<R>::epsilon() * std::abs(expected));
}

TEST(Rotation, TurnsTwoNumbersIntoOne)
{
    // r takes the sign of whichever number is larger in magnitude: (3, -4) gives -5. In the last
    // row the squares would overflow although r itself, about 1.41e308, still fits into a double.
    const RealRotation cases[] = {
        {0, 0, 0, 1, 0, 0},
        {3, 4, 5, 0.6, 0.8, 1 / 0.6},
        {-3, 4, 5, -0.6, 0.8, -1 / 0.6},
        {4, -3, 5, 0.8, -0.6, -0.6},
        {3, -4, -5, -0.6, 0.8, -1 / 0.6},
        {0, 2, 2, 0, 1, 1},
        {1e308, 1e308, std::sqrt(2) * 1e308, std::sqrt(0.5), std::sqrt(0.5), std::sqrt(2)},
    };
    for (const RealRotation& t : cases) {
        for (const auto rotg : {cblas_drotg, drotg_}) expect_rotation(t, rotg);
        // A float ends near 3.4e38, so the row with 1e308 is for doubles only.
        if (t.a > 1e38) continue;
        for (const auto rotg : {cblas_srotg, srotg_}) expect_rotation(t, rotg);
    }
}

template <class R> void expect_complex_rotation(std::complex<R> a, std::complex<R> b, void (*rotg)(void*, const void*, R*, void*))
{
    SCOPED_TRACE(testing::Message() << a << ", " << b);
    // Everything is divided by the larger magnitude before it is checked, so the checks themselves
    // can't overflow and one absolute tolerance suits all sizes. a and b must not both be zero.
    const R size = std::max(std::abs(a), std::abs(b)), allowed = 8 * std::numeric_limits<R>::epsilon();
    std::complex<R> r = a, s;
    R c;
    rotg(&r, &b, &c, &s);
    const std::complex<R> u = a / size, v = b / size;
    // The rotation has to turn (a, b) into (r, 0), and the third check makes it unitary.
    EXPECT_NEAR(std::abs(c * u + s * v - r / size), 0, allowed);
    EXPECT_NEAR(std::abs(c * v - std::conj(s) * u), 0, allowed);
    EXPECT_NEAR(c * c + std::norm(s), 1, allowed);
}

TEST(Rotation, TurnsTwoComplexNumbersIntoOne)
{
    for (const auto& [a, b] :
        {std::pair<std::complex<double>, std::complex<double>>{{3, 4}, 0}, {1, {0, 2}}, {{-3, 1}, {2, 5}}, {0, {2, 1}}}) {
        expect_complex_rotation<double>(a, b, zrotg_);
        expect_complex_rotation<float>(std::complex<float>(a), std::complex<float>(b), crotg_);
    }
    expect_complex_rotation<double>({1e308, 0}, {0, 1e308}, zrotg_);
    // The squared ratio of these two, 1e-400, underflows to 0 in a double.
    expect_complex_rotation<double>({1e200, 0}, {0, 1}, zrotg_);
    // With a = 0 the result is wanted exactly: r = b, c = 0 and s = 1. c starts as 7, so one that
    // is left unwritten is noticed.
    std::complex<double> a = 0, b(2, 1), s;
    double c = 7;
    zrotg_(&a, &b, &c, &s);
    EXPECT_TRUE(a == b && c == 0 && s == 1.0);
}

// The numbers d1, d2, x1 and y1, and what becomes of the first three and of param, which holds 7s before.
struct Modified {
    double d1, d2, x1, y1;
    // In the order d1, d2, x1, then param: the flag, h11, h21, h12, h22. Flag 0 implies a diagonal
    // of ones and flag 1 implies h21 = -1 and h12 = 1, so those places keep their 7.
    std::vector<double> wanted;
};

TEST(Rotation, ModifiedRotationsHaveSpecialCases)
{
    const double up = 0x1p24, kept = 7;
    // For (1, 1, 2, 1), h21 = -1/2 and h12 = 1/2, so u = 1 - h12 h21 = 1.25; both weights become 1
    // / 1.25 = 0.8 and x1 becomes 2 * 1.25 = 2.5. Rescaling moves d1 by 2^24 and x1, h11 and h12
    // by 2^12. The lower bound 2^-24 does cause it, unlike the upper one.
    const std::vector<Modified> cases = {
        {-1, 0, 3, 4, {-1, 0, 3, -2, kept, kept, kept, kept}},               // a zero weight comes before a negative one
        {1, 2, 3, 0, {1, 2, 3, -2, kept, kept, kept, kept}},                 //
        {-1, 2, 3, 0, {-1, 2, 3, -2, kept, kept, kept, kept}},               // and so does a zero y1
        {-1, 2, 3, 4, {0, 0, 0, -1, 0, 0, 0, 0}},                            //
        {0, 2, 3, 4, {2, 0, 4, 1, 0, kept, kept, 0}},                        // exchanged, without rescaling
        {1, 1e-200, 3, 1e-200, {1, 1e-200, 3, -2, kept, kept, kept, kept}},  // the product underflows
        {1, 1, 2, 1, {0.8, 0.8, 2.5, 0, kept, -0.5, 0.5, kept}},             //
        {1, 1, 1, 2, {0.8, 0.8, 2.5, 1, 0.5, kept, kept, 0.5}},              //
        {1, -4, 1, 1, {0, 0, 0, -1, 0, 0, 0, 0}},                            // the weights allow no rotation
        {1, -1, 0, 1e-170, {0, 0, 0, -1, 0, 0, 0, 0}},                       // nor when its sign is lost in an underflow
        {up, 1, 1, 0x1p-40, {up, 1, 1, 0, kept, -0x1p-40, 0x1p-64, kept}},   // the bound itself is no reason to rescale
        {2 * up, 1, 1, 0x1p-40, {2, 1, 0x1p12, -1, 0x1p12, -0x1p-40, 0x1p-53, 1}},
        {0x1p-24, 1, 1, 0x1p-40, {1, 1, 0x1p-12, -1, 0x1p-12, -0x1p-40, 0x1p-28, 1}},
        {inf, 1, 1, 1, {inf, 1, 1, kept, kept, kept, kept, kept}},
    };
    for (const Modified& t : cases)
        for (const bool fortran : {false, true}) {
            SCOPED_TRACE(testing::Message() << t.d1 << ", " << t.d2 << ", " << t.x1 << ", " << t.y1);
            double v[] = {t.d1, t.d2, t.x1, 7, 7, 7, 7, 7};
            if (fortran) drotmg_(v, v + 1, v + 2, &t.y1, v + 3);
            else cblas_drotmg(v, v + 1, v + 2, t.y1, v + 3);
            for (int i = 0; i < 8; ++i) EXPECT_DOUBLE_EQ(v[i], t.wanted[i]) << i;
        }
    // One step of 2^24 lifts d1 to about 1.7e-13, still below 2^-24; the second brings it to about
    // 2.8e-6.
    float v[] = {1e-20f, 1, 1, 7, 7, 7, 7, 7};  // rescaled twice
    cblas_srotmg(v, v + 1, v + 2, 1e-15f, v + 3);
    EXPECT_EQ(v[3], -1);
    EXPECT_FLOAT_EQ(v[0], 1e-20f * 0x1p48f);
    for (auto [d1, d2, x1, y1] : {std::array{nan, 1.0, 1.0, 1.0}, {1, -1, nan, 1}, {1, -1, 1, nan}}) {
        double param[5];
        cblas_drotmg(&d1, &d2, &x1, y1, param);
        EXPECT_TRUE(std::isnan(x1) && std::isnan(d2));
    }
}

// Whatever the form: y1 vanishes, and the weighted length stays.
TEST(Rotation, ModifiedRotationsRemoveTheSecondNumber)
{
    kit::Integers numbers(5, 1000);
    // The exponential keeps the weights positive, and adding 0.5 to whole numbers keeps x1 and y1
    // from being zero.
    const auto positive = [&] { return std::exp(numbers.next() / 40.0); };
    for (int i = 0; i < 200; ++i) {
        const double d1 = positive(), d2 = positive(), x1 = numbers.next() + 0.5, y1 = numbers.next() + 0.5;
        // e1, e2 and x are replaced by the generator, while u and v start as the original pair and
        // are turned by the matrix it made. The originals stay for the comparison of lengths.
        double e1 = d1, e2 = d2, x = x1, p[5], u = x1, v = y1;
        cblas_drotmg(&e1, &e2, &x, y1, p);
        cblas_drotm(1, &u, 1, &v, 1, p);
        EXPECT_NEAR(u / x, 1, 1e-14) << i;
        EXPECT_NEAR(e2 * v * v / (e1 * u * u), 0, 1e-28) << i;
        // For example, d = (1, 1) with (2, 1) has the weighted length 4 + 1 = 5, and afterwards
        // 0.8 * 2.5 * 2.5 = 5.
        EXPECT_NEAR(e1 * u * u / (d1 * x1 * x1 + d2 * y1 * y1), 1, 1e-14) << i;
    }
}

}  // namespace

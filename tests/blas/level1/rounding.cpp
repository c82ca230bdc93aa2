// The order of operations is part of the vector kernels' results. Plain loops that follow it must give the same bits, on
// data whose products and sums are all rounded.
#include <algorithm>
#include <limits>
#include <type_traits>

#include "blas/kernel/vectors/vector.hpp"
#include "tests/blas/rounding.hpp"

using namespace blas;
using namespace rounding;

namespace {

// ---- The orders ----

template <class R> R in_order(int n, const R* x, const R* y, int inc, R s = 0)
{
    // Each product is added with a single rounding. A caller may pass the sum so far as `s` to
    // continue it.
    for (int i = 0; i < n; ++i) s = std::fma(x[i * inc], y[i * inc], s);
    return s;
}

// What doesn't fill blocks of eight vectors is added to the first sum of its lane.
float dot(int n, const float* x, const float* y, int inc)
{
    // Only adjacent elements are taken in blocks; with another increment all of them go through
    // the last loop. If L is 8, n = 100 leaves 64 elements in blocks and 36 for the rest.
    const int L = lanes<float>(), in_blocks = inc == 1 ? n / (8 * L) * 8 * L : 0;
    std::vector<std::vector<float>> sums(4, std::vector<float>(L));
    for (int i = 0; i < in_blocks; ++i) {
        // A block has eight vectors but there are four sums, so each gets two vectors per block.
        // With L = 8, element 42 is in vector 5 and goes to sum 1, lane 2.
        float& s = sums[i / L % 4][i % L];
        s = std::fma(x[i], y[i], s);
    }
    // The grouping matters, as floating-point addition isn't associative. The rest is added after
    // the four sums have become one, lane by lane.
    std::vector<float> lane = (sums[1] + (sums[2] + sums[3])) + sums[0];
    for (int i = in_blocks; i < n; ++i) lane[i % L] = std::fma(x[i * inc], y[i * inc], lane[i % L]);
    return sum(lane);
}

double dot(int n, const double* x, const double* y, int inc)
{
    if (inc != 1) return in_order(n, x, y, inc);
    const int L = lanes<double>(), in_blocks = n / (4 * L) * 4 * L;
    std::vector<std::vector<double>> sums(4, std::vector<double>(L));
    for (int i = 0; i < in_blocks; ++i) {
        double& s = sums[i / L % 4][i % L];
        s = std::fma(x[i], y[i], s);
    }
    // The rest goes vector by vector. Its products are rounded on their own, missing ones count as
    // zero, and each vector is summed across its lanes before it joins the total.
    double rest = 0;
    for (int i = in_blocks; i < n; i += L) {
        std::vector<double> products(L);
        for (int k = i; k < n && k < i + L; ++k) products[k - i] = x[k] * y[k];
        rest = sum(products) + rest;
    }
    return sum((sums[0] + sums[1]) + (sums[2] + sums[3])) + rest;
}

template <class R> Complex<R> dot(int n, const Complex<R>* x, const Complex<R>* y, int inc, bool conjugate)
{
    const auto factor = [=](int i) { return conjugate_if(conjugate, x[i * inc]); };
    if (inc != 1) {
        Complex<R> s{};
        // The factors stand the other way round than in the loop for adjacent elements, because
        // add_product may round differently when they are swapped.
        for (int i = 0; i < n; ++i) s = add_product(s, y[i * inc], factor(i));
        return s;
    }
    const int L = lanes<Complex<R>>(), in_blocks = n / (4 * L) * 4 * L;
    std::vector<std::vector<Complex<R>>> sums(5, std::vector<Complex<R>>(L));  // the last one is for the rest
    for (int i = 0; i < n; ++i) {
        Complex<R>& s = sums[i < in_blocks ? i / L % 4 : 4][i % L];
        s = add_product(s, factor(i), y[i]);
    }
    // The rest keeps its own lanes to the end and is added as one number, after the four sums have
    // been joined in pairs.
    return sum((sums[0] + sums[1]) + (sums[2] + sums[3])) + sum(sums[4]);
}

float dot_short(int n, const float* x, const float* y, int inc)
{
    if (inc != 1) return in_order(n, x, y, inc);
    float a[4]{};
    for (int i = 0; i < n / 4 * 4; ++i) a[i % 4] = std::fma(x[i], y[i], a[i % 4]);
    // The joined sums are the starting value for the last n % 4 elements. With n = 7, elements 0
    // to 3 fill the four sums and 4 to 6 follow one by one.
    return in_order(n % 4, x + n / 4 * 4, y + n / 4 * 4, 1, (a[0] + a[2]) + (a[1] + a[3]));
}

// Sixteen sums in double. First fours of them are added up, which lie `stride` apart: 2 for doubles, 4 for floats.
template <class R> double sixteen(int n, const R* x, const R* y, int inc, int stride)
{
    // With stride 2 the fours begin at 0, 8, 1 and 9, with stride 4 at 0, 2, 1 and 3. Either way
    // each of the sixteen sums is used once: four(8) takes 8, 10, 12, 14, and four(2) with stride
    // 4 takes 2, 6, 10, 14.
    const int in_blocks = inc == 1 ? n / 16 * 16 : 0, next_four = stride == 2 ? 8 : 2;
    double a[16]{};
    for (int i = 0; i < in_blocks; ++i) a[i % 16] = std::fma(double(x[i]), double(y[i]), a[i % 16]);
    const auto four = [&](int k) { return (a[k] + a[k + stride]) + (a[k + 2 * stride] + a[k + 3 * stride]); };
    double s = (four(0) + four(next_four)) + (four(1) + four(1 + next_four));
    // This takes what is left behind the blocks, or the whole vector if the increment isn't 1;
    // then s is still 0.
    for (int i = in_blocks; i < n; ++i) s = std::fma(double(x[i * inc]), double(y[i * inc]), s);
    return s;
}

template <class T> void expect_dots(int n, int inc)
{
    const auto x = fractions<T>(n * inc, 1), y = fractions<T>(n * inc, 2);
    SCOPED_TRACE(testing::Message() << n << " elements, increment " << inc << ", " << sizeof(T) << " bytes");
    if constexpr (is_complex<T>) {
        EXPECT_EQ(bits(kernel::dot(n, x.data(), inc, y.data(), inc)), bits(dot(n, x.data(), y.data(), inc, false)));
        EXPECT_EQ(bits(kernel::dotc(n, x.data(), inc, y.data(), inc)), bits(dot(n, x.data(), y.data(), inc, true)));
    } else {
        EXPECT_EQ(kernel::dot(n, x.data(), inc, y.data(), inc), dot(n, x.data(), y.data(), inc));
        if constexpr (std::is_same_v<T, float>) {
            EXPECT_EQ(kernel::dot_short(n, x.data(), inc, y.data(), inc), dot_short(n, x.data(), y.data(), inc));
            EXPECT_EQ(kernel::dsdot(n, x.data(), inc, y.data(), inc), sixteen(n, x.data(), y.data(), inc, 4));
        } else {
            EXPECT_EQ(kernel::dot_short(n, x.data(), inc, y.data(), inc), sixteen(n, x.data(), y.data(), inc, 2));
        }
    }
}

template <class R> void expect_complex_updates(int n, int inc)
{
    using T = Complex<R>;
    const auto x = fractions<T>(n * inc, 3), y = fractions<T>(n * inc, 4);
    // `none` is a negative zero, since adding it changes no number, not even the sign of a zero. A
    // positive zero would turn -0 into +0 and the bits would differ.
    const T alpha{R(0.7), R(-1.3)}, beta{R(-0.3), R(0.9)}, none{-R(0), -R(0)};
    const auto expect = [&](const char* what, auto update, auto formula) {
        // The kernel works on a copy, so the formula still sees the old y.
        kit::Guarded<T> z(y);
        update(z.data());
        for (int i = 0; i < n; ++i)
            EXPECT_EQ(bits(z[i * inc]), bits(formula(i, x[i * inc], y[i * inc])))
                << what << ", element " << i << " of " << n << ", increment " << inc;
        EXPECT_TRUE(z.intact());
    };
    // Here, too, the order of the factors depends on the increment; axpy_short has one order for
    // both.
    expect(
        "axpy", [&](T* z) { kernel::axpy(n, alpha, x.data(), inc, z, inc); },
        [&](int, T x, T y) { return inc == 1 ? add_product(y, x, alpha) : add_product(y, alpha, x); });
    expect(
        "axpyc", [&](T* z) { kernel::axpyc(n, alpha, x.data(), inc, z, inc); },
        [&](int, T x, T y) { return inc == 1 ? add_product(y, conj(x), alpha) : add_product(y, alpha, conj(x)); });
    expect(
        "axpy_short", [&](T* z) { kernel::axpy_short(n, alpha, x.data(), inc, z, inc); },
        [&](int, T x, T y) { return add_product(y, alpha, x); });
    expect(
        "scal", [&](T* z) { kernel::scal(n, alpha, z, inc); }, [&](int, T, T y) { return add_product(T{}, y, alpha); });
    // Four elements at a time have the terms with real parts first.
    const auto together = [&](int i) { return inc == 1 && i < n / 4 * 4; };
    expect(
        "axpby", [&](T* z) { kernel::axpby(n, alpha, x.data(), inc, beta, z, inc); },
        [&](int i, T x, T y) {
            if (!together(i)) return add_product(add_product(none, alpha, x), beta, y);
            // Read from the inside: the product with x.re is rounded first, then y.re, x.im and
            // y.im join by one fused step each.
            return T{std::fma(-y.im, beta.im, std::fma(-x.im, alpha.im, std::fma(y.re, beta.re, x.re * alpha.re))),
                std::fma(y.im, beta.re, std::fma(x.im, alpha.re, std::fma(y.re, beta.im, x.re * alpha.im)))};
        });
    // With beta = 0 the old element isn't part of the formula, so the result must come from x
    // alone.
    expect(
        "conjugated scaled copy", [&](T* z) { kernel::axpby<T, true>(n, alpha, x.data(), inc, T{}, z, inc); },
        [&](int i, T x, T) { return together(i) ? add_product(none, conj(x), alpha) : add_product(none, alpha, conj(x)); });
}

// The root is taken in double as well, and rounding to float comes last.
float norm(int n, const float* x) { return float(std::sqrt(sixteen(n, x, x, 1, 4))); }

// Doubles: blocks of four vectors, then single ones, each divided by the largest magnitude so far.
double norm(int n, const double* x)
{
    using R = double;
    const int L = lanes<R>();
    // The squared norm so far is scale * scale * total. The first block that isn't zero multiplies
    // the initial total by (0 / largest) squared, which removes the 1; a vector of zeros gives 0 *
    // 1.
    R scale = 0, total = 1;
    for (int i = 0, size; i < n; i += size) {
        // With L = 4 and n = 23 the steps are 16, 4 and 4 elements, the last one filled up with a
        // zero.
        size = n - i >= 4 * L ? 4 * L : L;
        std::vector<R> a(4 * L);  // zeros behind the end
        for (int k = i; k < n && k < i + size; ++k) a[k - i] = std::fabs(x[k]);
        const R largest = *std::max_element(a.begin(), a.end());
        if (largest == 0) continue;
        if (largest > scale) {
            // The old total has to be converted before scale changes. If 3 comes in one block and
            // 4 in the next, total goes from 1 to 9/16, then to 25/16, and 4 * 1.25 = 5.
            total = total * ((scale / largest) * (scale / largest));
            scale = largest;
        }
        for (R& value : a) {
            // The comparison also covers infinity, where the division would give NaN.
            const R ratio = value == scale ? 1 : value / scale;
            value = ratio * ratio;
        }
        std::vector<R> joined(L);
        for (int k = 0; k < L; ++k) joined[k] = (a[k] + a[k + L]) + (a[k + 2 * L] + a[k + 3 * L]);
        total += sum(joined);
    }
    return scale * std::sqrt(total);
}

void expect_strided_norm(int n, const float* x, int inc)
{
    long double squares = 0;
    for (int i = 0; i < n; ++i) squares += static_cast<long double>(x[i * inc]) * x[i * inc];
    // For tiny results the relative tolerance would underflow to 0, so at least the smallest
    // subnormal number is allowed.
    const float exact = std::sqrt(squares), allowed = std::max(exact * 0x1p-22f, std::numeric_limits<float>::denorm_min());
    const float norm = kernel::nrm2(n, x, inc);
    EXPECT_TRUE(norm == exact || std::fabs(norm - exact) <= allowed) << norm << " for " << exact;  // both may be infinite
}

// Quotients come without divisions, but not near the ends of the range. Floats are squared in double.
template <class R> void expect_norms()
{
    constexpr int most = std::numeric_limits<R>::max_exponent, n = 150;
    kit::Integers exponents(7, 20);
    // The exponents run from below the smallest subnormal numbers to beyond the largest finite
    // ones, and each element is shifted by an amount of its own.
    for (int exponent = -most - 30; exponent <= most + 18; exponent += 3) {
        auto x = fractions<R>(2 * n, exponent + 2 * most);
        for (R& value : x) value = std::ldexp(value, exponent + exponents.next());
        // A zero at an odd place is met by the contiguous norm but skipped by the one with
        // increment 2.
        x[5] = 0;
        EXPECT_EQ(kernel::nrm2(n, x.data(), 1), norm(n, x.data())) << "2^" << exponent;
        if constexpr (std::is_same_v<R, float>) expect_strided_norm(n, x.data(), 2);
    }
}

TEST(Rounding, OfNorms)
{
    expect_norms<float>();
    expect_norms<double>();
}

TEST(Rounding, FollowsTheStatedOrders)
{
    // Increment 1 leads through the blocks and 3 through the strided loops. The lengths lie on and
    // beside multiples of likely block sizes, such as 15, 16, 17 and 127, 128, 129, so that full
    // blocks occur with and without a rest.
    for (const int inc : {1, 3})
        for (const int n : {1, 2, 3, 4, 7, 15, 16, 17, 31, 33, 64, 100, 127, 128, 129, 300}) {
            expect_dots<float>(n, inc);
            expect_dots<double>(n, inc);
            expect_dots<Complex<float>>(n, inc);
            expect_dots<Complex<double>>(n, inc);
            expect_complex_updates<float>(n, inc);
            expect_complex_updates<double>(n, inc);
        }
}

}  // namespace

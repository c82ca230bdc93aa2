// Every vector routine, in both forms, against a loop over its elements. The data are whole numbers, so all sums are exact.
#include <climits>
#include <cmath>
#include <limits>

#include "include/vblas.h"
#include "tests/blas/calls.hpp"

using namespace calls;

namespace {

// ---- One type, length and pair of increments ----

template <class T> struct Names;  // the letters of a type in names: of vectors, of real results, of real factors
template <> struct Names<float> {
    static constexpr auto vector = "s", result = "s", factor = "s";
};
template <> struct Names<double> {
    static constexpr auto vector = "d", result = "d", factor = "d";
};
// In complex names the letters of a real result and of a real factor stand in opposite orders:
// scasum returns a float for complex data, csscal scales complex data by a float. For float and
// double all three names are the same.
template <> struct Names<std::complex<float>> {
    static constexpr auto vector = "c", result = "sc", factor = "cs";
};
template <> struct Names<std::complex<double>> {
    static constexpr auto vector = "z", result = "dz", factor = "zd";
};

// Complex numbers are measured by the sum of their absolute parts, as asum and amax do, and not by
// the modulus: 3-4i has size 7, not 5.
template <class T> Real<T> size(T a)
{
    if constexpr (is_complex<T>) return std::abs(a.real()) + std::abs(a.imag());
    else return std::abs(a);
}
// The checks are const and let a routine write only to copies, so each one starts from the same
// numbers whatever ran before it.
template <class T> struct Problem {
    using R = Real<T>;
    Language language;
    int n, incx, incy;
    // These must stay declared after n, for their initialisers call span(), which reads the member
    // n.
    kit::Guarded<T> x, y;

    Problem(Language language, int n, int incx, int incy) : language(language), n(n), incx(incx), incy(incy), x(span(incx)), y(span(incy))
    {
        kit::Integers numbers(n);
        numbers.fill(x);
        numbers.fill(y);
    }
    // Counts from the first element touched to the last: 3 elements at increment -2 need 5 places,
    // 7 at increment 0 need one. An empty vector is a case of its own, since at increment 3 the
    // formula would give -2, which becomes huge when unsigned.
    std::size_t span(int inc) const { return n ? (n - 1) * std::abs(inc) + 1 : 0; }
    // Index of the i-th element visited. A negative increment starts at the far end: with n = 3
    // and inc = -2 the order is 4, 2, 0. For i below n the index stays within span().
    int at(int i, int inc) const { return inc < 0 ? (n - 1 - i) * -inc : i * inc; }

    // Runs f on the pairs of elements in order, and the routine on a copy: both vectors must be the same, gaps included.
    template <class F, class Run> void expect(const std::string& name, F f, Run run) const
    {
        Problem wanted(*this), got(*this);
        // The order matters at a zero increment, where each step works on what the step before it
        // has left.
        for (int i = 0; i < n; ++i) f(wanted.x[at(i, incx)], wanted.y[at(i, incy)]);
        run(got);
        const auto equal = [](const auto& a, const auto& b) { return std::equal(a.begin(), a.end(), b.begin()); };
        EXPECT_TRUE(equal(got.x, wanted.x) && equal(got.y, wanted.y) && got.x.intact() && got.y.intact()) << name;
    }
    template <class F> T sum(F f) const
    {
        T total{};
        for (int i = 0; i < n; ++i) total += f(x[at(i, incx)], y[at(i, incy)]);
        return total;
    }
    // The position counts from 1, as in Fortran, and is 0 for an empty vector or an increment that
    // isn't positive. The comparison must be strict so that the first of equals wins: sizes 2, 5,
    // 5 give 2 for the largest.
    template <class Better> int first_best(Better better) const
    {
        if (n == 0 || incx <= 0) return 0;
        int best = 0;
        for (int i = 1; i < n; ++i)
            if (better(size(x[i * incx]), size(x[best * incx]))) best = i;
        return best + 1;
    }

    void check_updates() const
    {
        const std::string t = Names<T>::vector;
        const T alpha = scalar<T>(2, -3), beta = scalar<T>(-2, 1);
        expect(
            "copy", [](T x, T& y) { y = x; }, [&](Problem& p) { call(language, t + "copy", n, p.x, incx, p.y, incy); });
        expect(
            "swap", [](T& x, T& y) { std::swap(x, y); }, [&](Problem& p) { call(language, t + "swap", n, p.x, incx, p.y, incy); });
        expect(
            "axpy", [&](T x, T& y) { y += alpha * x; }, [&](Problem& p) { call(language, t + "axpy", n, alpha, p.x, incx, p.y, incy); });
        if constexpr (is_complex<T>)
            expect(
                "axpyc", [&](T x, T& y) { y += alpha * conj(x); },
                [&](Problem& p) { call(language, t + "axpyc", n, alpha, p.x, incx, p.y, incy); });
        // Nine pairs, so that the special scalars one and zero meet each other as well as an
        // ordinary partner.
        for (const T a : {alpha, T(1), T(0)})
            for (const T b : {beta, T(1), T(0)})
                expect(
                    "axpby", [&](T x, T& y) { y = a * x + b * y; },
                    [&](Problem& p) { call(language, t + "axpby", n, a, p.x, incx, b, p.y, incy); });
    }

    // A vector with a negative increment isn't scaled.
    template <class Factor> void check_scaling(const std::string& letters, Factor factor) const
    {
        // Increment 0 also leaves x as it was. y takes no part in the call, but expect() still
        // compares it.
        expect(
            letters + "scal", [&](T& x, T) { x = incx > 0 ? factor * x : x; },
            [&](Problem& p) { call(language, letters + "scal", n, factor, p.x, incx); });
    }

    void check_rotations() const
    {
        // No real rotation, as the squares don't add up to 1, but whole numbers keep the results
        // exact: x = 1, y = 4 become -10 and 11.
        const R cosine = 2, sine = -3;
        expect(
            "rot",
            [&](T& x, T& y) {
                // y needs the x from before the step, and the next line overwrites it.
                const T old = x;
                x = cosine * x + sine * y;
                y = cosine * y - sine * old;
            },
            [&](Problem& p) { call(language, Names<T>::factor + std::string("rot"), n, p.x, incx, p.y, incy, cosine, sine); });
        if constexpr (!is_complex<T>) check_modified_rotations();
    }

    void check_modified_rotations() const
    {
        // param holds the flag, then h11, h21, h12, h22, column by column. The other members are
        // the matrix that must come out of it.
        struct Case {
            T param[5];  // 7: not to be used, for the flag implies the element
            T h11, h21, h12, h22;
        };
        // Flag -1 takes all four elements, 0 implies a diagonal of ones, 1 implies h21 = -1 and
        // h12 = 1, and -2 means the identity. So does 0.5, which is none of these. With flag 0, x
        // = 1 and y = 4 become 1 - 2 * 4 = -7 and 3 * 1 + 4 = 7.
        for (const Case& h : {Case{{-2, 7, 7, 7, 7}, 1, 0, 0, 1}, {{-1, 2, 3, -2, 1}, 2, 3, -2, 1}, {{0, 7, 3, -2, 7}, 1, 3, -2, 1},
                 {{1, 2, 7, 7, 3}, 2, -1, 1, 3}, {{0.5, 7, 7, 7, 7}, 1, 0, 0, 1}})
            expect(
                "rotm",
                [&](T& x, T& y) {
                    const T old = x;
                    x = h.h11 * x + h.h12 * y;
                    y = h.h21 * old + h.h22 * y;
                },
                [&](Problem& p) { call(language, std::string(Names<T>::vector) + "rotm", n, p.x, incx, p.y, incy, h.param); });
    }

    void check_sums() const
    {
        const std::string t = Names<T>::vector, r = Names<T>::result;
        const T dot = sum([](T x, T y) { return x * y; });
        if constexpr (is_complex<T>) {
            const T dotc = sum([](T x, T y) { return conj(x) * y; });
            EXPECT_EQ((call<T>(language, t + "dotu", n, x, incx, y, incy)), dot);
            EXPECT_EQ((call<T>(language, t + "dotc", n, x, incx, y, incy)), dotc);
            // Only C has these forms, which write the result through a pointer. The two calls fill
            // neighbouring elements, so writing more than one would show.
            if (language == Language::C) {
                T result[2]{};
                call(language, t + "dotu_sub", n, x, incx, y, incy, result);
                call(language, t + "dotc_sub", n, x, incx, y, incy, result + 1);
                EXPECT_EQ(result[0], dot);
                EXPECT_EQ(result[1], dotc);
            }
        } else {
            EXPECT_EQ(call<T>(language, t + "dot", n, x, incx, y, incy), dot);
        }
        // Both add up in double, yet the float loop is a fair measure because its sum is exact.
        // The 5 is the number that sdsdot adds to the product.
        if constexpr (std::is_same_v<T, float>) {
            EXPECT_EQ(call<double>(language, "dsdot", n, x, incx, y, incy), dot);
            EXPECT_EQ(call<float>(language, "sdsdot", n, 5.f, x, incx, y, incy), 5 + dot);
        }
        // The loop would also add up elements at a zero or negative increment, but asum returns 0
        // there.
        EXPECT_EQ(call<R>(language, r + "asum", n, x, incx), incx > 0 ? std::abs(sum([](T x, T) { return T(size(x)); })) : 0);
        const R norm = std::sqrt(std::abs(sum([](T x, T) { return x * conj(x); })));
        // Only the root is rounded, hence a few units of relative error. For a norm of 0 the
        // tolerance is 0 too. Unlike asum, the norm counts at every increment: 4 elements of 3 at
        // increment 0 give 6.
        EXPECT_NEAR(call<R>(language, r + "nrm2", n, x, incx), norm, norm * 8 * std::numeric_limits<R>::epsilon());
    }

    void check_positions() const
    {
        const std::string t = std::string("i") + Names<T>::vector;
        const int largest = first_best(std::greater<>()), smallest = first_best(std::less<>());
        if (language == Language::Fortran) {
            EXPECT_EQ(call<int>(language, t + "amax", n, x, incx), largest);
            EXPECT_EQ(call<int>(language, t + "amin", n, x, incx), smallest);
        } else {
            // C counts from 0 and has no value for "none", so an empty vector and a best first
            // element both give 0.
            EXPECT_EQ(call<size_t>(language, t + "amax", n, x, incx), size_t(std::max(largest - 1, 0)));
            EXPECT_EQ(call<size_t>(language, t + "amin", n, x, incx), size_t(std::max(smallest - 1, 0)));
        }
    }
};

template <class T> class Level1 : public testing::Test
{
};
using Types = testing::Types<float, double, std::complex<float>, std::complex<double>>;
TYPED_TEST_SUITE(Level1, Types);

TYPED_TEST(Level1, EveryRoutineAgreesWithALoop)
{
    const int increments[][2] = {{1, 1}, {-1, -1}, {1, -1}, {3, 1}, {-2, 3}, {0, 1}, {2, 0}, {0, 0}};
    on_threads(2, [&](int i) {
        const Language language = i == 0 ? Language::C : Language::Fortran;
        for (const auto& [incx, incy] : increments)
            for (const int n : {0, 1, 2, 3, 4, 5, 7, 8, 9, 15, 16, 17, 31, 32, 33, 63, 65, 127, 129, 260}) {
                // Leaving the loop is enough, since the lengths ascend and all later ones are too
                // long as well.
                if (n > 7 && (incx == 0 || incy == 0)) break;   // one element taken many times outgrows exact numbers
                if (n > 17 && (incx != 1 || incy != 1)) break;  // only unit strides have longer blocks
                SCOPED_TRACE(testing::Message() << language << ", " << n << " elements, increments " << incx << " and " << incy);
                const Problem<TypeParam> problem(language, n, incx, incy);
                problem.check_updates();
                problem.check_scaling(Names<TypeParam>::vector, scalar<TypeParam>(2, -3));
                // A real factor on complex data is a routine of its own, such as csscal. For real
                // types this names the same routine as the line above.
                problem.check_scaling(Names<TypeParam>::factor, Real<TypeParam>(3));
                problem.check_rotations();
                problem.check_sums();
                problem.check_positions();
            }
    });
}

}  // namespace

// Transforms between reals and half a spectrum: every length, rank and layout, in all precisions.
#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

template <class Precision> struct RealData : testing::Test {
};
TYPED_TEST_SUITE(RealData, Precisions);

enum Members { alike, uneven };  // in their size; some of the uneven ones have a NaN among their numbers

Values some_members(const Batch& batch, Members members)
{
    const std::size_t length = count(batch.n);
    Values x = some_reals(length * batch.howmany);
    if (members == alike) return x;
    constexpr double sizes[] = {1, 5 / 32.0, 1 / 128.0, 1 / 128.0, 1 / 128.0};
    constexpr std::size_t different = std::size(sizes), spoilt = 3;
    for (std::size_t i = 0; i < x.size(); ++i) {
        const std::size_t member = i / length % different;
        x[i] = member == spoilt && i % length == length / 2 ? NAN : sizes[member] * x[i];
    }
    return x;
}

// There, from reals to their spectrum, and back.
template <class A> void check(Batch there, Members members = alike)
{
    there.kind = r2c;
    SCOPED_TRACE(testing::Message() << there << (members == uneven ? " uneven" : ""));
    const Values x = some_members(there, members);
    Values spectrum = half_spectrum(dft(x, there.n, -1), there.n.back());
    const double elements = count(there.n), of_roundings = A::accuracy * (1 + std::log2(elements)),
                 allowed = members == alike ? of_roundings : std::min(of_roundings, 4e-3);  // three digits of halves, whatever lies beside

    const Values bins = run<A>(there, x);
    EXPECT_LE(largest_error(bins, spectrum, there.howmany), allowed);
    for (std::size_t i = 0; i < bins.size(); ++i)
        if (is_real_bin(there.n, i)) {
            EXPECT_EQ(bins[i].imag(), 0) << "bin " << i;
            spectrum[i].imag(NAN);
        }

    Batch back = there;
    back.kind = c2r;
    std::swap(back.in, back.out);
    Values again = run<A>(back, spectrum);
    for (Value& value : again) value /= elements;
    EXPECT_LE(largest_error(again, x, there.howmany), allowed);
}

}  // namespace

TYPED_TEST(RealData, EveryLength)
{
    using A = TypeParam;
    std::vector<int> lengths = {83, 101, 105, 123, 135, 164, 180, 405, 1022, 1024, 1029, 1050, 1152, 1794, 2048, 2916};
    if (!std::is_same_v<A, Half>) lengths.insert(lengths.end(), {4098, 6000, 16384, 32768});
    for (int n = 1; n <= 130; n += n < 70 ? 1 : 2) lengths.push_back(n);
    for (const int n : lengths) {
        check<A>({.n = {n}});
        check<A>({.n = {n}, .in = {.step = 3}, .out = {.step = 2}});
        check<A>(padded_in_place(r2c, {n}));
    }
}

TYPED_TEST(RealData, BatchesAndDimensions)
{
    using A = TypeParam;
    for (const std::vector<int>& n : std::vector<std::vector<int>>{
             {1}, {2}, {3}, {8}, {9}, {16}, {34}, {64}, {90}, {128}, {105}, {4, 6}, {5, 7}, {1, 8}, {8, 6, 10}, {3, 4, 5, 6}}) {
        if (n.size() > most_dimensions<A>) continue;
        for (const int howmany : {1, 2, 3, 9}) {
            check<A>({.n = n, .howmany = howmany, .in = {rows}, .out = {rows}});
            check<A>({.n = n, .howmany = howmany, .in = {columns}, .out = {columns}});
            check<A>({.n = n, .howmany = howmany, .in = {rows}, .out = {columns}});
            check<A>({.n = n, .howmany = howmany, .in = {columns}, .out = {columns}, .in_place = true});
            check<A>(padded_in_place(r2c, n, howmany));
        }
    }
}

TYPED_TEST(RealData, EveryCodelet)
{
    using A = TypeParam;
    for (int n = 2; n <= 37; ++n) check<A>({.n = {n}, .howmany = 9, .in = {columns}, .out = {columns}});  // one each, as a rule
    // Together, in these layouts, they run every stage that any length has.
    for (const int n : {33, 38, 40, 45, 58, 62, 63, 66, 74, 77, 80, 130, 144, 147, 224, 255, 275, 288, 320, 324, 338, 350, 368, 392, 408,
             420, 448, 510, 648, 900, 1260}) {
        check<A>({.n = {n}});
        check<A>({.n = {n}, .howmany = 9});
        check<A>({.n = {n}, .howmany = 9, .in = {columns}, .out = {columns}});
        check<A>({.n = {n}, .howmany = 9, .in = {.order = columns, .gap = 3}, .out = {.order = columns, .gap = 1}});
    }
}

TYPED_TEST(RealData, MembersKeepTheirDigits)
{
    using A = TypeParam;
    for (const int n : {29, 40, 101, 202, 303})
        for (const Order in : {rows, columns})
            for (const Order out : {rows, columns}) check<A>({.n = {n}, .howmany = 9, .in = {in}, .out = {out}}, uneven);
    // More neighbours than go through a chain together, in whole blocks or with a smaller one; the last go in pairs.
    for (const auto& [n, howmany] : {std::pair(64, 256), {260, 134}, {1156, 34}})
        check<A>({.n = {n}, .howmany = howmany, .in = {columns}, .out = {.order = columns, .gap = 3}}, uneven);
}

// What isn't 0 in the others comes from rounded factors.
TEST(Constants, HaveOneBin)
{
    for (const int n : {30, 336}) {
        std::vector<double> x(n, 1), bins(n + 2);
        const auto plan = arx_fft_plan_dft_r2c_1d(n, x.data(), reinterpret_cast<arx_fft_complex*>(bins.data()), 0);
        arx_fft_execute(plan);
        arx_fft_destroy_plan(plan);
        EXPECT_EQ(bins[0], n);
        for (std::size_t i = 1; i < bins.size(); ++i) EXPECT_NEAR(bins[i], 0, n * 5e-17) << "n " << n;
    }
}

TYPED_TEST(RealData, AnyLayout)
{
    using A = TypeParam;
    Random random(3);
    for (int i = 0; i < 300; ++i) check<A>(random.batch(r2c, most_dimensions<A>, 150));
}

TYPED_TEST(RealData, RowsTooShortForTheirSpectrumAreRefused)
{
    using A = TypeParam;
    typename A::Real reals[128];
    const auto bins = A::complex(reals);
    const int n[] = {4, 8};
    for (const int row : {4, 5}) {
        const int embed[] = {4, row};
        const auto forward = A::plan_many_dft_r2c(2, n, 1, reals, nullptr, 1, 0, bins, embed, 1, 0, 0);
        const auto backward = A::plan_many_dft_c2r(2, n, 1, bins, embed, 1, 0, reals, nullptr, 1, 0, 0);
        EXPECT_EQ(forward != nullptr, row == 5);
        EXPECT_EQ(backward != nullptr, row == 5);
        A::destroy_plan(forward), A::destroy_plan(backward);
    }
}

// Transforms between reals and half a spectrum: every length, rank and layout, in all precisions.
#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

template <class Precision> struct RealData : testing::Test {
};
TYPED_TEST_SUITE(RealData, Precisions);

struct Case {
    std::vector<int> n;
    int howmany;
    Side reals, bins;
    bool in_place = false, uneven = false;  // members of very different size, some of them NaN

    std::vector<int> half() const  // the shape of the spectrum
    {
        std::vector<int> shape = n;
        shape.back() = n.back() / 2 + 1;
        return shape;
    }
};

// The largest one that a member has by itself: a small one must not lose digits to its neighbours, nor to NaN in them.
double largest_error(const Values& result, const Values& expected, std::size_t member)
{
    double largest = 0;
    for (std::size_t i = 0; i < result.size(); i += member) {
        const auto part = [=](const Values& all) { return Values(all.begin() + i, all.begin() + i + member); };
        const Values own = part(expected);
        if (std::ranges::none_of(own, [](Value v) { return std::isnan(v.real()); })) largest = std::max(largest, error(part(result), own));
    }
    return largest;
}

// There and back. Of single dimensions, the first bin and the one at n/2 are real: nothing else is written or read there.
template <class A> void check(const Case& c)
{
    const Batch there = {c.n, c.howmany, c.reals, c.bins, c.in_place}, back = {c.n, c.howmany, c.bins, c.reals, c.in_place};
    SCOPED_TRACE(testing::Message() << there << (c.uneven ? " uneven" : ""));
    const std::size_t elements = count(c.n), bins = count(c.half()), row = c.n.back();
    Values x = some_reals(elements * c.howmany);
    constexpr double sizes[] = {1, 5 / 32.0, 1 / 128.0, NAN, 1 / 128.0};
    for (std::size_t i = 0; i < x.size(); ++i) {
        const double size = c.uneven ? sizes[i / elements % std::size(sizes)] : 1;
        x[i] *= std::isnan(size) && i % elements != elements / 2 ? 1 / 128.0 : size;  // one NaN among others
    }
    Values spectrum = half_spectrum(dft(x, c.n, -1), row);

    const Numbers in_time = reals(c.n, c.howmany, c.reals), in_frequency = pairs(c.half(), c.howmany, c.bins);
    const double of_its_roundings = A::accuracy * (1 + std::log2(elements)),
                 allowed = c.uneven ? std::min(of_its_roundings, 4e-3) : of_its_roundings;  // three digits of halves, whatever lies beside
    const Values result = run<A>(
        in_time, in_frequency, x, c.in_place, [&](auto in, auto out) { return there.plan(A::plan_many_dft_r2c, in, A::complex(out), 0); });
    EXPECT_LE(largest_error(result, spectrum, bins), allowed);
    for (std::size_t i = 0; i < spectrum.size(); ++i)
        if (c.n.size() == 1 && 2 * (i % bins) % row == 0) {
            EXPECT_EQ(result[i].imag(), 0) << "bin " << i % bins;
            spectrum[i] = {spectrum[i].real(), NAN};
        }

    Values again = run<A>(in_frequency, in_time, spectrum, c.in_place,
        [&](auto in, auto out) { return back.plan(A::plan_many_dft_c2r, A::complex(in), out, 0); });
    for (Value& value : again) value /= double(elements);
    EXPECT_LE(largest_error(again, x, elements), allowed);
}

// Rows of reals that are padded to the length of their spectrum, as they are in place.
Case in_place(const std::vector<int>& n, int howmany)
{
    Case c{n, howmany, {}, {}, true};
    c.bins = rows(c.half());
    std::vector<int> padded = n;
    padded.back() = 2 * c.half().back();
    c.reals = rows(padded);
    return c;
}

}  // namespace

TYPED_TEST(RealData, EveryLength)
{
    using A = TypeParam;
    std::vector<int> lengths = {83, 101, 105, 123, 135, 164, 180, 405, 1022, 1024, 1029, 1050, 1152, 1794, 2048, 2916};
    if (!std::is_same_v<A, Half>) lengths.insert(lengths.end(), {4098, 6000, 16384, 32768});
    for (int n = 1; n <= 130; n += n < 70 ? 1 : 2) lengths.push_back(n);
    for (const int n : lengths) {
        check<A>({{n}, 1, rows({n}), rows({n / 2 + 1})});
        check<A>({{n}, 1, rows({n}, 3), rows({n / 2 + 1}, 2)});
        check<A>(in_place({n}, 1));
    }
}

TYPED_TEST(RealData, BatchesAndDimensions)
{
    using A = TypeParam;
    for (const std::vector<int>& n : std::vector<std::vector<int>>{
             {1}, {2}, {3}, {8}, {9}, {16}, {34}, {64}, {90}, {128}, {105}, {4, 6}, {5, 7}, {1, 8}, {8, 6, 10}, {3, 4, 5, 6}}) {
        if (n.size() == 4 && !std::is_same_v<A, Double>) continue;
        for (const int howmany : {1, 2, 3, 9}) {
            const Case c{n, howmany, rows(n), {}};
            const std::vector<int> half = c.half();
            check<A>({n, howmany, rows(n), rows(half)});
            check<A>({n, howmany, columns(n, howmany), columns(half, howmany)});
            check<A>({n, howmany, rows(n), columns(half, howmany)});
            check<A>({n, howmany, columns(n, howmany), columns(half, howmany), true});
            check<A>(in_place(n, howmany));
        }
    }
    for (int n = 2; n <= 37; ++n) check<A>({{n}, 9, columns({n}, 9), columns({n / 2 + 1}, 9)});  // one codelet each, as a rule
    // Together, in these layouts, they run every stage that any length has.
    for (const int n : {33, 38, 40, 45, 58, 62, 63, 66, 74, 77, 80, 130, 144, 147, 224, 255, 275, 288, 320, 324, 338, 350, 368, 392, 408,
             420, 448, 510, 648, 900, 1260}) {
        check<A>({{n}, 1, rows({n}), rows({n / 2 + 1})});
        check<A>({{n}, 9, rows({n}), rows({n / 2 + 1})});
        check<A>({{n}, 9, columns({n}, 9), columns({n / 2 + 1}, 9)});
        check<A>({{n}, 9, columns({n}, 12), columns({n / 2 + 1}, 10)});
    }
    // More neighbours than go through a chain together, in whole blocks or with a smaller one; the last go in pairs.
    for (const auto& [n, howmany] : {std::pair(64, 256), {260, 134}, {1156, 34}})
        check<A>({{n}, howmany, columns({n}, howmany), columns({n / 2 + 1}, howmany, 1, 3), false, true});
}

TYPED_TEST(RealData, MembersKeepTheirDigits)
{
    for (const int n : {29, 40, 101, 202, 303}) {
        const Side lines = rows({n}), wide = columns({n}, 9), half_lines = rows({n / 2 + 1}), half_wide = columns({n / 2 + 1}, 9);
        for (const auto& [reals, bins] : {std::pair(lines, half_lines), {wide, half_wide}, {wide, half_lines}, {lines, half_wide}})
            check<TypeParam>({{n}, 9, reals, bins, false, true});
    }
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
    for (int i = 0; i < 300; ++i) {
        std::vector<int> n(1 + random.below(std::is_same_v<A, Double> ? 4 : 3));
        const int longest = n.size() == 1 ? 150 : n.size() == 2 ? 14 : 7;
        for (int& length : n) length = 1 + random.below(longest);
        Case c{n, random.below(3) ? 1 + random.below(40 / n.size()) : 1, {}, {}, random.below(3) == 0};
        c.reals = random.side(n, c.howmany);
        c.bins = random.side(c.half(), c.howmany);
        check<A>(c);
    }
}

TYPED_TEST(RealData, RowsTooShortForTheirSpectrumAreRefused)
{
    using A = TypeParam;
    Array<A> data(64);
    const auto reals = reinterpret_cast<typename A::Real*>(data.data());
    const int n[] = {4, 8};
    for (const int row : {4, 5}) {
        const int embed[] = {4, row};
        const auto forward = A::plan_many_dft_r2c(2, n, 1, reals, nullptr, 1, 0, data.data(), embed, 1, 0, 0);
        const auto backward = A::plan_many_dft_c2r(2, n, 1, data.data(), embed, 1, 0, reals, nullptr, 1, 0, 0);
        EXPECT_EQ(forward != nullptr, row == 5);
        EXPECT_EQ(backward != nullptr, row == 5);
        A::destroy_plan(forward), A::destroy_plan(backward);
    }
}

// Stages of scaled transforms against the ordinary ones: the same bits from halves that were multiplied before, in single precision.
#include <cmath>

#include "fft/codelets/complex/codelets.hpp"
#include "fft/core/twiddle.hpp"
#include "tests/fft/codelets/radices.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;

namespace {

struct Family {
    const char* name;
    const Codelets<StageFn>&scaled, &ordinary;
    bool is_last, narrows, widens, is_group;
};
const Family families[] = {
    {"first_narrow", sve_first_narrow, sve_first, false, true, false, false},
    {"first_group_narrow", sve_first_group_narrow, sve_first_group, false, true, false, true},
    {"last_wide", sve_last_wide, sve_last, true, false, true, false},
    {"last_group_wide", sve_last_group_wide, sve_last_group, true, false, true, true},
    {"whole_wide", sve_whole_wide, sve_first_group, false, true, true, true},
};

// The exponent and the factor of transform t.
struct Choice {
    int (*up)(int t);
    float (*down)(int t);
};
const Choice choices[] = {{[](int) { return -3; }, [](int) { return 8.0f; }}, {[](int) { return 0; }, [](int) { return 8.0f; }},
    {[](int t) { return t % 5 - 3; }, [](int t) { return std::ldexp(1.0f, t % 7 - 2); }}};

struct Layout {
    int columns, together, in_gap, out_gap;
};

template <class T> bool same_bits(const kit::Guarded<T>& a, const kit::Guarded<T>& b) { return a.same_bits(b) && a.intact(); }

void check(const Family& f, int radix, i64 sign, const Layout& layout, const Choice& choice)
{
    const auto [columns, together, in_gap, out_gap] = layout;
    const i64 n = radix * columns, is = together + in_gap, os = together + out_gap, room = (n - 1) * is + together;
    const Real nan = NAN, mark = 77;
    kit::Integers draw(radix, 64);
    kit::Guarded<Cpx> x(room, {nan, nan}), multiplied = x, halves((n - 1) * os + together, {mark, mark}), expected_halves = halves;
    kit::Guarded<std::int16_t> up(2 * together);
    kit::Guarded<float> down(together);
    for (int t = 0; t < together; ++t) {
        up[2 * t] = up[2 * t + 1] = choice.up(t), down[t] = choice.down(t);
        for (i64 i = 0; i < n; ++i) {
            const int re = draw.next(), im = draw.next(), power = f.narrows ? up[2 * t] : 0;
            x[i * is + t] = {Real(re), Real(im)};
            multiplied[i * is + t] = {Real(std::ldexp(re, power)), Real(std::ldexp(im, power))};
        }
    }
    const u64 l = f.is_last ? columns : 1, m = f.is_last ? 1 : columns;
    std::vector<Cpx> table(n);
    if (f.is_last) twiddles(table.data(), Roots(n), radix, l, m, sign, f.scaled.twiddle_group);
    const Powers powers = {up, down};
    const FftStage stage = {nullptr, m, l, u64(is), u64(os), table.data(), u64(radix), sign, u64(together), &powers};
    f.ordinary.find(radix, sign)(&stage, multiplied, expected_halves);

    const StageFn codelet = f.scaled.find(radix, sign);
    SCOPED_TRACE(testing::Message() << f.name << ", radix " << radix << ", sign " << sign << ", " << columns << " columns, " << together
                                    << " together, gaps " << in_gap << " and " << out_gap);
    if (f.widens) {
        kit::Guarded<WideCpx> wide(halves.size(), {mark, mark}), expected = wide;
        for (i64 i = 0; i < n; ++i)
            for (int t = 0; t < together; ++t) {
                const Cpx y = expected_halves[i * os + t];
                expected[i * os + t] = {float(y.re) * down[t], float(y.im) * down[t]};
            }
        codelet(&stage, x, reinterpret_cast<Cpx*>(wide.data()));
        ASSERT_TRUE(same_bits(wide, expected));
    } else {
        codelet(&stage, x, halves);
        ASSERT_TRUE(same_bits(halves, expected_halves));
        if (is != os) return;
        codelet(&stage, x, x);
        for (i64 i = 0; i < n; ++i) ASSERT_FALSE(std::memcmp(x + i * is, expected_halves + i * os, together * sizeof(Cpx))) << "in place";
    }
}

TEST(ScaledCodelets, GiveTheBitsOfOrdinaryOnes)
{
    kit::Integers pick(1, 1);
    const auto gap = [&] { return 1 + pick.next(); };
    for (const Family& f : families)
        for (const int radix : radices)
            for (const i64 sign : {-1, 1})
                for (const int columns : {1, 5, 17})
                    if (f.is_group)
                        for (const int together : {1, 16, 19})
                            check(f, radix, sign, {columns, together, gap(), gap()}, choices[1 + pick.next()]);
                    else
                        for (const Choice& choice : choices) check(f, radix, sign, {columns, 1, 0, 0}, choice);
}

// Results that depend on the last digits of factors.
TEST(ScaledCodelets, ExactValues)
{
    const auto run = [](int radix, i64 sign, const std::vector<Cpx>& x) {
        std::int16_t up[] = {0, 0};
        float down[] = {1};
        const Powers powers = {up, down};
        const FftStage stage = {nullptr, 1, 1, 1, 1, nullptr, u64(radix), sign, 1, &powers};
        std::vector<WideCpx> y(radix);
        sve_whole_wide.find(radix, sign)(&stage, x.data(), reinterpret_cast<Cpx*>(y.data()));
        return y;
    };
    std::vector<Cpx> one_at_3(64);
    one_at_3[3] = {1, 0};
    const WideCpx a = run(32, -1, one_at_3)[1], b = run(64, 1, one_at_3)[1];
    EXPECT_TRUE(a.re == 0.8310546875f && a.im == -0.5556640625f);
    EXPECT_TRUE(b.re == 0.95703125f && b.im == 0.2900390625f);
    const std::vector<WideCpx> y = run(7, -1, std::vector<Cpx>(7, {1, 0}));
    EXPECT_TRUE(y[1].re == -0x1p-10f && y[6].re == -0x1p-10f && y[3].re == 0x1p-12f && y[4].re == 0x1p-12f);
}

}  // namespace

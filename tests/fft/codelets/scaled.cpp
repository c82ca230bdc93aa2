// Stages of scaled transforms against the ordinary ones: the same bits from halves that were multiplied before, in single precision.
#include <cmath>

#include "fft/codelets/complex/codelets.hpp"
#include "fft/core/twiddle.hpp"
#include "tests/fft/codelets/radices.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;

namespace {

constexpr Cpx gap = {77, 77};  // between results

struct Family {
    const char* name;
    const Codelets<StageFn>&scaled, &ordinary;
    bool is_last = false, is_group = false;
    bool narrows = false;  // multiplies what it reads
    bool widens = false;   // multiplies results, in single precision
};
const Family families[] = {
    {.name = "first_narrow", .scaled = sve_first_narrow, .ordinary = sve_first, .narrows = true},
    {.name = "first_group_narrow", .scaled = sve_first_group_narrow, .ordinary = sve_first_group, .is_group = true, .narrows = true},
    {.name = "last_wide", .scaled = sve_last_wide, .ordinary = sve_last, .is_last = true, .widens = true},
    {.name = "last_group_wide",
        .scaled = sve_last_group_wide,
        .ordinary = sve_last_group,
        .is_last = true,
        .is_group = true,
        .widens = true},
    {.name = "whole_wide", .scaled = sve_whole_wide, .ordinary = sve_first_group, .is_group = true, .narrows = true, .widens = true},
};

// Results in halves have the bits of an ordinary stage. In place there may be something else in the gaps.
void check_halves(StageFn codelet, const FftStage& stage, const kit::Guarded<Cpx>& x, const kit::Guarded<Cpx>& ordinary)
{
    const kit::Guarded<Cpx> y(ordinary.size(), gap);
    codelet(&stage, x, y);
    ASSERT_TRUE(y.same_bits(ordinary) && y.intact());
    if (stage.in_stride != stage.out_stride) return;
    codelet(&stage, x, x);
    for (u64 i = 0; i < x.size(); i += stage.in_stride)
        ASSERT_FALSE(std::memcmp(x + i, ordinary + i, stage.together * sizeof(Cpx))) << "in place";
}

// Results in single precision are those of an ordinary stage, times the factor of their transform.
void check_wide(StageFn codelet, const FftStage& stage, const kit::Guarded<Cpx>& x, const kit::Guarded<Cpx>& ordinary)
{
    const kit::Guarded<WideCpx> y(ordinary.size(), {gap.re, gap.im}), expected = y;
    for (u64 i = 0; i < y.size(); i += stage.out_stride)
        for (u64 t = 0; t < stage.together; ++t) {
            const float factor = stage.powers->down[t];
            expected[i + t] = {float(ordinary[i + t].re) * factor, float(ordinary[i + t].im) * factor};
        }
    codelet(&stage, x, reinterpret_cast<Cpx*>(y.data()));
    ASSERT_TRUE(y.same_bits(expected) && y.intact());
}

struct Layout {
    int columns, together, in_gap, out_gap;
};

void check(const Family& f, int radix, i64 sign, const Layout& layout)
{
    const auto [columns, together, in_gap, out_gap] = layout;
    SCOPED_TRACE(testing::Message() << f.name << ", radix " << radix << ", sign " << sign << ", " << columns << " columns, " << together
                                    << " together, gaps " << in_gap << " and " << out_gap);
    const kit::Guarded<std::int16_t> up(2 * together);
    const kit::Guarded<float> down(together);
    for (int t = 0; t < together; ++t) up[2 * t] = up[2 * t + 1] = t % 5 - 3, down[t] = std::ldexp(1.0f, t % 7 - 2);
    const Powers powers = {up, down};

    const int n = radix * columns;
    std::vector<Cpx> table(n);
    FftStage stage = first_stage(radix, sign, columns, together);
    stage.in_stride += in_gap, stage.out_stride += out_gap, stage.twiddles = table.data(), stage.powers = &powers;
    if (f.is_last) {
        std::swap(stage.l, stage.m);
        twiddles(table.data(), Roots(n), radix, stage.l, stage.m, sign, f.scaled.twiddle_group);
    }

    const kit::Guarded<Cpx> x((n - 1) * stage.in_stride + together, {Real(NAN), Real(NAN)}), multiplied = x;
    kit::Integers draw(radix, 64);
    for (u64 i = 0; i < x.size(); i += stage.in_stride)
        for (int t = 0; t < together; ++t) {
            const int re = draw.next(), im = draw.next(), power = f.narrows ? up[2 * t] : 0;
            x[i + t] = {Real(re), Real(im)};
            multiplied[i + t] = {Real(std::ldexp(re, power)), Real(std::ldexp(im, power))};
        }
    const kit::Guarded<Cpx> ordinary((n - 1) * stage.out_stride + together, gap);
    f.ordinary.find(radix, sign)(&stage, multiplied, ordinary);
    (f.widens ? check_wide : check_halves)(f.scaled.find(radix, sign), stage, x, ordinary);
}

TEST(ScaledCodelets, GiveTheBitsOfOrdinaryOnes)
{
    kit::Integers pick(1, 1);
    const auto some_gap = [&] { return 1 + pick.next(); };
    for (const Family& f : families)
        for (const int radix : radices)
            for (const i64 sign : {-1, 1})
                for (const int columns : {1, 5, 17}) {
                    if (!f.is_group) check(f, radix, sign, {columns, 1, 0, 0});
                    else
                        for (const int together : {1, 16, 19}) check(f, radix, sign, {columns, together, some_gap(), some_gap()});
                }
}

// Results that depend on the last digits of factors.
TEST(ScaledCodelets, ExactValues)
{
    const auto run = [](int radix, i64 sign, const std::vector<Cpx>& x) {
        std::int16_t up[] = {0, 0};
        float down[] = {1};
        const Powers powers = {up, down};
        FftStage stage = first_stage(radix, sign, 1);
        stage.powers = &powers;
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

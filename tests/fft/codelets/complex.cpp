// The complex codelets of one precision: direct ones against the defining sum, all others column by column against those.
#include <algorithm>
#include <cmath>
#include <set>
#include <span>

#include "simd/complex_scalar.hpp"  // first: the butterflies are written with its names

#include "fft/codelets/butterflies/transform.hpp"
#include "fft/codelets/complex/batches.hpp"
#include "fft/codelets/complex/scalar_tables.hpp"
#include "tests/fft/codelets/radices.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;

namespace {

constexpr double unit = by_precision(0x1p-53, 0x1p-24, 0x1p-11);
using Array = kit::Guarded<Cpx>;

Array random(i64 n, int seed = 1)
{
    kit::Integers draw(seed, 1 << 20);
    Array x(n);
    for (Cpx& value : x) value.re = Real(draw.next() * 0x1p-20), value.im = Real(draw.next() * 0x1p-20);
    return x;
}

// The transform of one column by the codelets that all others of their vector unit are compared with. They round no product before it is
// added: `neon_direct` does so with radix 8, and `neon_direct_strided` with radix 16.
using Column = void (*)(int r, i64 sign, const Cpx* in, Cpx* out);

void transform_by_neon(int r, i64 sign, const Cpx* in, Cpx* out)
{
    if (r == 8) neon_direct_strided.find(r, sign)(out, in, 1, 1);
    else neon_direct.find(r, sign)(out, in);
}

void transform_by_sve(int r, i64 sign, const Cpx* in, Cpx* out)
{
    Cpx x[64 * group] = {}, y[64 * group];
    for (int k = 0; k < r; ++k) x[k * group] = in[k];
    sve_batched.find(r, sign)(y, x, group, group);
    for (int k = 0; k < r; ++k) out[k] = y[k * group];
}

void expect_transform(int r, i64 sign, const Cpx* in, const Cpx* out, const char* family)
{
    long double cosine[64], sine[64];
    for (int k = 0; k < r; ++k) cosine[k] = cosl(2 * M_PIl * k / r), sine[k] = sign * sinl(2 * M_PIl * k / r);
    for (int k = 0; k < r; ++k) {
        long double re = 0, im = 0;
        for (int p = 0; p < r; ++p) {
            const long double c = cosine[p * k % r], s = sine[p * k % r];
            re += c * in[p].re - s * in[p].im, im += c * in[p].im + s * in[p].re;
        }
        const double error = std::hypot(double(re - out[k].re), double(im - out[k].im));
        EXPECT_LT(error, 4 * unit * r) << family << ", radix " << r << ", sign " << sign << ", output " << k;
    }
}

// One for a radix that there isn't yet: it hands its legs on.
template <Form F, class V, class X, class C, class Put> void butterfly(Radix<26>, X x, C, Put put)
{
    unroll<26>([&](auto k) { put(k, x[k]); });
}

TEST(Butterflies, BelongToTheirRadix)
{
    using Number = Complex<Real>;
    int right = 0;
    with_factors<Real, 26>(Direction::forward, [&](auto factors) {
        transform<26, Form::fused, Number>(
            [](auto k) {
                return Number{Real(k), 0};
            },
            factors, [&](auto k, Number y) { right += y.re == k; });
    });
    EXPECT_EQ(right, 26);
}

TEST(Codelets, DirectOnesTransform)
{
    for (const int r : radices)
        for (const i64 sign : {-1, 1}) {
            const Array x = random(r), y(r);
            transform_by_sve(r, sign, x, y);
            expect_transform(r, sign, x, y, "SVE");
            if (!has_neon_codelets) continue;
            transform_by_neon(r, sign, x, y);
            expect_transform(r, sign, x, y, "NEON");
        }
}

// Lengths in two rounds have codelets for whole transforms only. How many there are depends on the precision.
constexpr int lengths_in_two_rounds[] = {22, 25, 26, 27, 28, 30, 33, 35, 36, 39, 40, 42, 44, 45, 48, 49, 50, 52, 54, 55, 56, 60, 63};

TEST(Codelets, SomeHaveLengthsInTwoRounds)
{
    for (const int n : lengths_in_two_rounds)
        for (const i64 sign : {-1, 1}) {
            const bool is_short = n <= 30;
            EXPECT_EQ(neon_direct.find(n, sign) != nullptr, by_precision(true, n <= 48, false)) << n;
            EXPECT_EQ(neon_batched.find(n, sign) != nullptr, has_neon_batches && is_short) << n;
            EXPECT_EQ(sve_first_group.find(n, sign) != nullptr, by_precision(true, is_short, is_short)) << n;
        }
}

void check_in_place(DirectFn codelet, int n, i64 sign)
{
    const Array x = random(n), y = x;
    codelet(y, y);
    expect_transform(n, sign, x, y, "NEON, in place");
    EXPECT_TRUE(y.intact());
}

void check_rows(BatchFn codelet, int n, i64 sign)
{
    constexpr i64 howmany = 3;
    const i64 distance = n + 1;
    const Array x = random(howmany * n), y(howmany * distance - 1);
    codelet({howmany, n, distance}, x, y, 1, 1);
    for (i64 t = 0; t < howmany; ++t) expect_transform(n, sign, x + t * n, y + t * distance, "NEON, rows");
    EXPECT_TRUE(y.intact());
}

void check_neighbours(StageFn codelet, int n, i64 sign)
{
    constexpr i64 howmany = 3;
    const Array x = random(howmany * n), y(howmany * n), one_x(n), one_y(n);
    const FftStage stage = first_stage(n, sign, 1, howmany);
    codelet(&stage, x, y);
    for (i64 t = 0; t < howmany; ++t) {
        for (int k = 0; k < n; ++k) one_x[k] = x[k * howmany + t], one_y[k] = y[k * howmany + t];
        expect_transform(n, sign, one_x, one_y, "SVE, neighbours");
    }
    EXPECT_TRUE(y.intact());
}

TEST(Codelets, LengthsInTwoRoundsTransform)
{
    for (const int n : lengths_in_two_rounds)
        for (const i64 sign : {-1, 1}) {
            if (const DirectFn direct = neon_direct.find(n, sign)) check_in_place(direct, n, sign);
            if (const BatchFn batched = neon_batched.find(n, sign)) check_rows(batched, n, sign);
            if (const StageFn neighbours = sve_first_group.find(n, sign)) check_neighbours(neighbours, n, sign);
        }
}

// Compares r numbers with those that lie `stride` apart.
bool equal(int r, const Cpx* a, const Cpx* b, i64 stride = 1)
{
    for (int k = 0; k < r; ++k)
        if (a[k].re != b[k * stride].re || a[k].im != b[k * stride].im) return false;
    return true;
}

TEST(Codelets, DirectOnesMayWriteOverTheirInput)
{
    for (const int r : radices)
        for (const i64 sign : {-1, 1}) {
            SCOPED_TRACE(testing::Message() << "radix " << r << ", sign " << sign);
            const Array x = random(r), expected(r);
            Array y = x;
            transform_by_sve(r, sign, x, expected);
            if (r != 32) {  // which has none
                sve_direct.find(r, sign)(y, y);
                EXPECT_TRUE(equal(r, expected, y)) << "SVE";
            }
            if (!has_neon_codelets) continue;
            transform_by_neon(r, sign, x, expected);
            if (r != 8) {
                y = x;
                neon_direct.find(r, sign)(y, y);
                EXPECT_TRUE(equal(r, expected, y)) << "NEON";
            }
            if (r != 16) {
                const Array spread(2 * r);
                std::copy(x.begin(), x.end(), spread.begin());
                neon_direct_strided.find(r, sign)(spread, spread, 1, 2);
                EXPECT_TRUE(equal(r, expected, spread, 2)) << "NEON, results two places apart";
            }
        }
}

struct Scalar {
    int r;
    i64 sign;
    DirectFn direct, zoom_out = nullptr;
    WideDirectFn zoom_in = nullptr, scale = nullptr;  // the last three in half precision only
};

template <int R, Direction D> Scalar scalar()
{
    using Of = ScalarCodelets<R, D>;
    Scalar codelets = {R, D == Direction::forward ? -1 : 1, Of::direct};
    if constexpr (has_scaled_codelets) codelets.zoom_out = Of::zoom_out, codelets.zoom_in = Of::zoom_in, codelets.scale = Of::scale;
    return codelets;
}

template <int... I> std::vector<Scalar> all_scalar(std::integer_sequence<int, I...>)
{
    return {scalar<radices[I], Direction::forward>()..., scalar<radices[I], Direction::backward>()...};
}

// With eight times the result, with an eighth of the input, and with both.
void check_scaled(const Scalar& codelets, const Array& x, const Array& transformed)
{
    const int r = codelets.r;
    const kit::Guarded<WideCpx> wide(r);
    const auto is_eight_times = [&](const Array& plain) {
        for (int k = 0; k < r; ++k)
            if (wide[k].re != 8 * float(plain[k].re) || wide[k].im != 8 * float(plain[k].im)) return false;
        return wide.intact();
    };
    codelets.zoom_in(wide, x);
    EXPECT_TRUE(is_eight_times(transformed));

    const Array eighth(r), transformed_eighth(r), y(r);
    for (int k = 0; k < r; ++k) eighth[k] = {Real(x[k].re / 8), Real(x[k].im / 8)};
    codelets.direct(transformed_eighth, eighth);
    codelets.zoom_out(y, x);
    EXPECT_TRUE(y.same_bits(transformed_eighth));
    codelets.scale(wide, x);
    EXPECT_TRUE(is_eight_times(transformed_eighth));
}

TEST(Codelets, ScalarOnesGiveTheBitsOfVectors)
{
    for (const Scalar& codelets : all_scalar(std::make_integer_sequence<int, std::size(radices)>())) {
        SCOPED_TRACE(testing::Message() << "radix " << codelets.r << ", sign " << codelets.sign);
        const Array x = random(codelets.r), expected(codelets.r);
        Array y = expected;
        transform_by_sve(codelets.r, codelets.sign, x, expected);
        codelets.direct(y, x);
        EXPECT_TRUE(y.same_bits(expected) && y.intact());
        y = x;
        codelets.direct(y, y);
        EXPECT_TRUE(y.same_bits(expected)) << "in place";
        if (has_scaled_codelets) check_scaled(codelets, x, expected);
    }
}

TEST(Codelets, SomeLengthsHaveScalarOnesInTables)
{
    const std::set<int> plain = {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 15, 16, 17, 21, 24};
    for (int r = 1; r <= 64; ++r)
        for (const i64 sign : {-1, 1}) {
            const bool has_scaled = has_scaled_codelets && (plain.contains(r) || r == 14);
            EXPECT_EQ(scalar_direct.find(r, sign) != nullptr, plain.contains(r)) << r;
            EXPECT_EQ(scalar_zoom_in.find(r, sign) != nullptr, has_scaled) << r;
            EXPECT_EQ(scalar_zoom_out.find(r, sign) != nullptr, has_scaled) << r;
            EXPECT_EQ(scalar_scale.find(r, sign) != nullptr, has_scaled) << r;
        }
}

TEST(Codelets, SomeProductsAreRoundedOnceWhereOthersAreFused)
{
    if (!has_neon_codelets) return;
    std::set<int> by_unit, by_stride;  // the radices with different results
    for (const int r : radices)
        for (int seed = 1; seed < 20; ++seed) {
            const Array x = random(r, seed), neon(r), sve(r), direct(r), strided(r);
            transform_by_neon(r, -1, x, neon);
            transform_by_sve(r, -1, x, sve);
            neon_direct.find(r, -1)(direct, x);
            neon_direct_strided.find(r, -1)(strided, x, 1, 1);
            if (!equal(r, neon, sve)) by_unit.insert(r);
            if (!equal(r, direct, strided)) by_stride.insert(r);
        }
    EXPECT_EQ(by_unit, (std::set<int>{8, 15, 16, 18, 24, 32, 64}));
    EXPECT_EQ(by_stride, (std::set<int>{8, 16}));
}

// Results that depend on the last digit of a factor, on the order of a sum, or on what is rounded first.
TEST(Codelets, ExactValues)
{
    struct Case {
        int r;
        std::vector<Cpx> x;  // and then more of the last one
        int output;
        double re, im;
    };
    const std::vector<Cpx> ones = {{1, 0}}, one_at_1 = {{0, 0}, {1, 0}, {0, 0}},
                           large_numbers_that_cancel = {{1, 0}, {2048, 0}, {-2048, 0}};
    std::vector<Case> cases = {
        {.r = 64, .x = ones, .output = 7, .re = 0, .im = 0},
        {.r = 3, .x = large_numbers_that_cancel, .output = 0, .re = 1, .im = 0},
    };
    const Case in_double[] = {
        {.r = 11, .x = ones, .output = 5, .re = 0x1p-54, .im = 0},
        {.r = 11, .x = ones, .output = 1, .re = 0, .im = 0},
        {.r = 15, .x = ones, .output = 5, .re = 2.220446049250313e-15, .im = 0},
        {.r = 24, .x = ones, .output = 8, .re = -7.105427357601002e-15, .im = 0},
        {.r = 24, .x = one_at_1, .output = 2, .re = 0.866025403784439, .im = -0.5000000000000004},
        {.r = 21, .x = one_at_1, .output = 3, .re = 0.6234898018587336, .im = -0.7818314824680297},
    };
    if (sizeof(Real) == 8) cases.insert(cases.end(), std::begin(in_double), std::end(in_double));
    for (const auto& [r, first, output, re, im] : cases) {
        const Array x(r, first.back()), y(r);
        std::copy(first.begin(), first.end(), x.begin());
        transform_by_sve(r, -1, x, y);
        EXPECT_TRUE(y[output].re == re && y[output].im == im)
            << "radix " << r << ": output " << output << " is " << double(y[output].re) << ", " << double(y[output].im);
    }
}

TEST(Codelets, MakeOnesOfAnImpulse)
{
    for (const int r : radices) {
        const Array x(r), y(r);
        x[0] = {1, 0};
        transform_by_sve(r, -1, x, y);
        for (const Cpx value : y) EXPECT_TRUE(value.re == 1 && value.im == 0) << "radix " << r;
    }
}

enum Position { first, middle, last };  // of a stage in its chain

struct Family {
    const char* name;
    const Codelets<StageFn>* codelets;
    Column column;
    Position position;
    bool is_strided = false, is_group = false, is_dit = false;  // DIT is decimation in time
    bool in_place = false;
};

// l * m columns in `together` neighbouring transforms, as codelets.hpp explains them.
struct Stage {
    const Family& family;
    int radix;
    i64 sign, l, m, together = 1, is = 1, os = 1;

    i64 elements() const { return radix * l * m; }
    i64 leg(i64 j, i64 q, int p) const { return family.is_dit ? (p * m + q) * l + j : (j * radix + p) * m + q; }
    i64 result(i64 j, i64 q, int k) const { return family.is_dit ? (q * radix + k) * l + j : (k * l + j) * m + q; }

    // Twiddle factors lie in blocks of columns, leg by leg inside a block, and those after the last whole block column by column.
    i64 twiddle(i64 j, int p) const
    {
        const i64 width = family.codelets->twiddle_group ? family.codelets->twiddle_group : l, block = j / width * width;
        if (block + width > l) return j * (radix - 1) + p - 1;
        return block * (radix - 1) + (p - 1) * width + j - block;
    }
};

// So many columns, or a few times more.
Stage make_stage(const Family& family, int radix, i64 sign, i64 columns)
{
    Stage stage = {.family = family, .radix = radix, .sign = sign, .l = columns, .m = columns};
    if (family.position == first) stage.l = 1;
    if (family.position == middle) stage.l = 2 + columns % 3;
    if (family.position == last) stage.m = 1;
    if (family.is_group) stage.together = group + 2 - columns;  // more than fill vectors, as many, or fewer
    stage.is = stage.os = stage.together;
    return stage;
}

// Twiddle factors are powers of i, so that products are exact.
Cpx times_power_of_i(Cpx x, i64 exponent)
{
    for (; exponent % 4; --exponent) x = {Real(-x.im), x.re};
    return x;
}

// Different ones for each leg and column. Those of column 0 are 1, and only some families read them.
Array make_twiddles(const Stage& stage)
{
    const Family& f = stage.family;
    const bool reads_all = f.position == last || (f.position == middle && f.is_dit);
    const Array twiddles(stage.l * (stage.radix - 1), {Real(NAN), Real(NAN)});
    for (i64 j = reads_all ? 0 : 1; j < stage.l; ++j)
        for (int p = 1; p < stage.radix; ++p) twiddles[stage.twiddle(j, p)] = times_power_of_i({1, 0}, j * p);
    return twiddles;
}

// Writes to y what the stage makes of x, one column after the other.
void transform_columns(const Stage& stage, const Cpx* x, Cpx* y)
{
    for (i64 t = 0; t < stage.together; ++t)
        for (i64 j = 0; j < stage.l; ++j)
            for (i64 q = 0; q < stage.m; ++q) {
                Cpx legs[64], results[64];
                for (int p = 0; p < stage.radix; ++p) legs[p] = times_power_of_i(x[stage.leg(j, q, p) * stage.is + t], j * p);
                stage.family.column(stage.radix, stage.sign, legs, results);
                for (int k = 0; k < stage.radix; ++k) y[stage.result(j, q, k) * stage.os + t] = results[k];
            }
}

void check(const Stage& stage)
{
    const auto& [family, radix, sign, l, m, together, is, os] = stage;
    const Array x = random((stage.elements() - 1) * is + together, 7), twiddles = make_twiddles(stage);
    const Array y = family.in_place ? x : Array((stage.elements() - 1) * os + together, {Real(77), Real(77)}), expected = y;
    transform_columns(stage, x, expected);
    const FftStage own = {nullptr, u64(m), u64(l), u64(is), u64(os), twiddles, u64(radix), sign, u64(together)};
    family.codelets->find(radix, sign)(&own, family.in_place ? y : x, y);
    EXPECT_TRUE(equal(y.size(), y, expected) && y.intact())
        << family.name << ", radix " << radix << ", sign " << sign << ", l = " << l << ", m = " << m << ", " << together
        << " together, strides " << is << ", " << os;
}

constexpr Column sve = transform_by_sve, neon = transform_by_neon;
const Family sve_families[] = {
    {.name = "SVE first", .codelets = &sve_first, .column = sve, .position = first, .in_place = true},
    {.name = "SVE first strided", .codelets = &sve_first_strided, .column = sve, .position = first, .is_strided = true},
    {.name = "SVE first group", .codelets = &sve_first_group, .column = sve, .position = first, .is_strided = true, .is_group = true},
    {.name = "SVE middle", .codelets = &sve_middle, .column = sve, .position = middle},
    {.name = "SVE middle group", .codelets = &sve_middle_group, .column = sve, .position = middle, .is_group = true},
    {.name = "SVE last", .codelets = &sve_last, .column = sve, .position = last},
    {.name = "SVE last strided", .codelets = &sve_last_strided, .column = sve, .position = last, .is_strided = true},
    {.name = "SVE last group", .codelets = &sve_last_group, .column = sve, .position = last, .is_strided = true, .is_group = true},
    {.name = "SVE DIT first", .codelets = &sve_dit_first, .column = sve, .position = first, .is_dit = true},
    {.name = "SVE DIT middle", .codelets = &sve_dit_middle, .column = sve, .position = middle, .is_dit = true},
    {.name = "SVE DIT last", .codelets = &sve_dit_last, .column = sve, .position = last, .is_dit = true},
};
const Family neon_families[] = {
    {.name = "NEON first", .codelets = &neon_first, .column = neon, .position = first, .in_place = true},
    {.name = "NEON first strided", .codelets = &neon_first_strided, .column = neon, .position = first, .is_strided = true},
    {.name = "NEON middle", .codelets = &neon_middle, .column = neon, .position = middle},
    {.name = "NEON last", .codelets = &neon_last, .column = neon, .position = last},
    {.name = "NEON last strided", .codelets = &neon_last_strided, .column = neon, .position = last, .is_strided = true},
};
const Family neon_batch_families[] = {
    {.name = "NEON first group", .codelets = &neon_first_group, .column = neon, .position = first, .is_strided = true, .is_group = true},
    {.name = "NEON middle group", .codelets = &neon_middle, .column = neon, .position = middle, .is_group = true},
    {.name = "NEON last group", .codelets = &neon_last_group, .column = neon, .position = last, .is_strided = true, .is_group = true},
};

void check_families(std::span<const Family> families)
{
    for (const Family& family : families)
        for (const int radix : radices)
            for (const i64 sign : {-1, 1})
                for (const i64 columns : {1, 2, 3, 5, by_precision(9, 17, 33)}) {  // up to two of the longest vectors and one
                    if (family.is_group && columns > 3) continue;
                    Stage stage = make_stage(family, radix, sign, columns);
                    check(stage);
                    if (!family.is_strided) continue;
                    stage.is += 2 * (columns % 3), stage.os += columns % 2;  // gaps on both sides or on one
                    check(stage);
                }
}

TEST(Codelets, StagesTransformEveryColumnAlike)
{
    check_families(sve_families);
    if (has_neon_codelets) check_families(neon_families);
    if (has_neon_batches) check_families(neon_batch_families);
}

}  // namespace

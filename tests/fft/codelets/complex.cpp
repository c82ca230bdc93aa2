// The complex codelets of one precision: direct ones against the defining sum, all others column by column against those.
#include <algorithm>
#include <cmath>
#include <limits>
#include <set>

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

// The transform of one column by the codelets that all others of their vector unit are compared with.
struct Reference {
    bool sve;

    void operator()(int r, i64 sign, const Cpx* in, Cpx* out) const
    {
        if (!sve) return r == 8 ? neon_direct_strided.find(r, sign)(out, in, 1, 1) : neon_direct.find(r, sign)(out, in);
        Cpx x[64 * group] = {}, y[64 * group];
        for (int k = 0; k < r; ++k) x[k * group] = in[k];
        sve_batched.find(r, sign)(y, x, group, group);
        for (int k = 0; k < r; ++k) out[k] = y[k * group];
    }
};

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
    for (int r : radices)
        for (i64 sign : {-1, 1}) {
            const Array x = random(r);
            Array y(r);
            for (bool sve : {false, true}) {
                if (!sve && !has_neon_codelets) continue;
                Reference{sve}(r, sign, x, y);
                expect_transform(r, sign, x, y, sve ? "SVE" : "NEON");
            }
        }
}

TEST(Codelets, LengthsInTwoRoundsTransform)
{
    for (int n : {22, 25, 26, 27, 28, 30, 33, 35, 36, 39, 40, 42, 44, 45, 48, 49, 50, 52, 54, 55, 56, 60, 63})
        for (i64 sign : {-1, 1}) {
            const bool is_short = n <= 30;
            const DirectFn direct = neon_direct.find(n, sign);
            const BatchFn batch = neon_batched.find(n, sign);
            const StageFn neighbours = sve_first_group.find(n, sign);
            EXPECT_TRUE(!direct == !by_precision(true, n <= 48, false) && !batch == !(has_neon_batches && is_short) &&
                        !neighbours == !by_precision(true, is_short, is_short))
                << n;
            constexpr i64 members = 3;
            const Array x = random(n * members), one(n);
            if (direct) {
                std::copy_n(x.begin(), n, one.begin());
                direct(one, one);
                expect_transform(n, sign, x, one, "NEON, in place");
                EXPECT_TRUE(one.intact());
            }
            if (batch) {
                const Array rows((n + 1) * members - 1);
                batch({members, n, n + 1}, x, rows, 1, 1);
                for (i64 t = 0; t < members; ++t) expect_transform(n, sign, x + t * n, rows + t * (n + 1), "NEON, rows");
                EXPECT_TRUE(rows.intact());
            }
            if (!neighbours) continue;
            const Array y(n * members), its_input(n);
            const FftStage stage{nullptr, 1, 1, members, members, nullptr, u64(n), sign, members};
            neighbours(&stage, x, y);
            for (i64 t = 0; t < members; ++t) {
                for (int k = 0; k < n; ++k) its_input[k] = x[k * members + t], one[k] = y[k * members + t];
                expect_transform(n, sign, its_input, one, "SVE, neighbours");
            }
            EXPECT_TRUE(y.intact());
        }
}

bool equal(int r, const Cpx* a, const Cpx* b, i64 stride = 1)
{
    for (int k = 0; k < r; ++k)
        if (!(a[k].re == b[k * stride].re && a[k].im == b[k * stride].im)) return false;
    return true;
}

TEST(Codelets, DirectOnesMayWriteOverTheirInput)
{
    for (int r : radices)
        for (i64 sign : {-1, 1}) {
            const Array x = random(r);
            Array expected(r), y(2 * r);
            const auto check = [&](auto codelet, i64 stride, auto... strides) {
                std::copy(x.begin(), x.end(), y.begin());
                if (codelet) codelet(y, y, strides...);
                EXPECT_TRUE(equal(r, expected, y, stride) || !codelet)
                    << "radix " << r << ", sign " << sign << ", output stride " << stride;
            };
            Reference{true}(r, sign, x, expected);
            check(sve_direct.find(r, sign), 1);
            if (!has_neon_codelets) continue;
            Reference{false}(r, sign, x, expected);
            if (r != 8) check(neon_direct.find(r, sign), 1);
            if (r != 16) check(neon_direct_strided.find(r, sign), 2, i64(1), i64(2));
        }
}

struct Scalar {
    int r;
    i64 sign;
    DirectFn direct, zoom_out = nullptr;
    WideDirectFn zoom_in = nullptr, scale = nullptr;
};

template <int R, Direction D> Scalar scalar()
{
    using Of = ScalarCodelets<R, D>;
    Scalar codelets{R, D == Direction::forward ? -1 : 1, Of::direct};
    if constexpr (sizeof(Real) == 2) codelets.zoom_out = Of::zoom_out, codelets.zoom_in = Of::zoom_in, codelets.scale = Of::scale;
    return codelets;
}

template <int... I> std::vector<Scalar> all_scalar(std::integer_sequence<int, I...>)
{
    return {scalar<radices[I], Direction::forward>()..., scalar<radices[I], Direction::backward>()...};
}

TEST(Codelets, ScalarOnesGiveTheBitsOfVectors)
{
    for (const Scalar& codelets : all_scalar(std::make_integer_sequence<int, std::size(radices)>())) {
        const int r = codelets.r;
        SCOPED_TRACE(testing::Message() << "radix " << r << ", sign " << codelets.sign);
        const Array x = random(r);
        Array expected(r), y(r), eighth(r);
        Reference{true}(r, codelets.sign, x, expected);
        codelets.direct(y, x);
        EXPECT_TRUE(y.same_bits(expected) && y.intact());
        y = x;
        codelets.direct(y, y);
        EXPECT_TRUE(y.same_bits(expected)) << "in place";
        if (!codelets.scale) continue;

        // With an eighth of the input, with eight times the result, and with both.
        kit::Guarded<WideCpx> wide(r);
        const auto eight_times = [&](const Array& plain) {
            for (int k = 0; k < r; ++k)
                if (wide[k].re != 8 * float(plain[k].re) || wide[k].im != 8 * float(plain[k].im)) return false;
            return wide.intact();
        };
        codelets.zoom_in(wide, x);
        EXPECT_TRUE(eight_times(expected));
        for (int k = 0; k < r; ++k) eighth[k] = {Real(x[k].re / 8), Real(x[k].im / 8)};
        codelets.direct(expected, eighth);
        codelets.scale(wide, x);
        EXPECT_TRUE(eight_times(expected));
        codelets.zoom_out(y, x);
        EXPECT_TRUE(y.same_bits(expected));
    }
}

TEST(Codelets, SomeLengthsHaveScalarOnesInTables)
{
    const std::set<int> plain = {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 15, 16, 17, 21, 24};
    for (int r = 1; r <= 64; ++r)
        for (const i64 sign : {-1, 1}) {
            EXPECT_EQ(scalar_direct.find(r, sign) != nullptr, plain.contains(r)) << r;
            const bool scaled = sizeof(Real) == 2 && (plain.contains(r) || r == 14);
            EXPECT_TRUE(!scalar_zoom_in.find(r, sign) == !scaled && !scalar_scale.find(r, sign) == !scaled &&
                        !scalar_zoom_out.find(r, sign) == !scaled)
                << r;
        }
}

TEST(Codelets, SomeProductsAreRoundedOnceWhereOthersAreFused)
{
    if (!has_neon_codelets) return;
    std::set<int> by_unit, by_stride;
    for (int r : radices)
        for (int seed = 1; seed < 20; ++seed) {
            const Array x = random(r, seed);
            Array fused(r), rounded(r), direct(r), strided(r);
            Reference{false}(r, -1, x, fused);
            Reference{true}(r, -1, x, rounded);
            neon_direct.find(r, -1)(direct, x);
            neon_direct_strided.find(r, -1)(strided, x, 1, 1);
            if (!equal(r, fused, rounded)) by_unit.insert(r);
            if (!equal(r, direct, strided)) by_stride.insert(r);
        }
    EXPECT_EQ(by_unit, (std::set<int>{8, 15, 16, 18, 24, 32, 64}));
    EXPECT_EQ(by_stride, (std::set<int>{8, 16}));
}

// Results that depend on the last digit of a factor, on the order of a sum, or on what is rounded first.
TEST(Codelets, ExactValues)
{
    constexpr bool in_double = sizeof(Real) == 8;
    const struct {
        const char* input;
        int r;
        std::vector<Cpx> x;  // and then more of the last one
        int k;
        double re, im;
        bool holds;
    } cases[] = {
        {"all ones", 11, {{1, 0}}, 5, 0x1p-54, 0, in_double},
        {"all ones", 11, {{1, 0}}, 1, 0, 0, in_double},
        {"all ones", 64, {{1, 0}}, 7, 0, 0, true},
        {"all ones", 15, {{1, 0}}, 5, 2.220446049250313e-15, 0, in_double},
        {"all ones", 24, {{1, 0}}, 8, -7.105427357601002e-15, 0, in_double},
        {"a one at 1", 24, {{0, 0}, {1, 0}, {0, 0}}, 2, 0.866025403784439, -0.5000000000000004, in_double},
        {"a one at 1", 21, {{0, 0}, {1, 0}, {0, 0}}, 3, 0.6234898018587336, -0.7818314824680297, in_double},
        {"large numbers that cancel", 3, {{1, 0}, {2048, 0}, {-2048, 0}}, 0, 1, 0, true},
    };
    for (const auto& c : cases) {
        if (!c.holds) continue;
        Array x(c.r), y(c.r);
        for (int p = 0; p < c.r; ++p) x[p] = c.x[std::min<std::size_t>(p, c.x.size() - 1)];
        Reference{true}(c.r, -1, x, y);
        EXPECT_TRUE(y[c.k].re == c.re && y[c.k].im == c.im)
            << c.input << ", radix " << c.r << ": output " << c.k << " is " << double(y[c.k].re) << ", " << double(y[c.k].im);
    }
    for (int r : radices) {
        Array x(r), y(r);
        x[0] = {1, 0};
        Reference{true}(r, -1, x, y);
        for (const Cpx value : y) EXPECT_TRUE(value.re == 1 && value.im == 0) << "a one at 0, radix " << r;
    }
}

// A stage of l * m columns, of one transform or of `together` neighbouring ones at once. Its twiddle factors are powers of i, different for
// each leg and column, so that products are exact.
struct Family {
    const char* name;
    const Codelets<StageFn>* codelets;
    Reference column;
    i64 l, m;  // more than 1 where the stage may have more than one
    bool strided = false, together = false, dit = false, in_place = false;
};

Cpx power_of_i(Cpx x, int e)
{
    for (; e % 4; --e) x = {Real(-x.im), x.re};
    return x;
}

// Where the twiddle factor of leg p of column j lies.
i64 twiddle_place(i64 group, i64 l, int r, i64 j, int p)
{
    if (!group) group = l;
    const i64 block = j / group * group;
    return block + group > l ? j * (r - 1) + p - 1 : block * (r - 1) + (p - 1) * group + j - block;
}

void check(const Family& f, int r, i64 sign, i64 l, i64 m, i64 together, i64 in_gap, i64 out_gap)
{
    const i64 n = r * l * m, is = together + in_gap, os = together + out_gap;
    const Array x = random((n - 1) * is + together, 7);
    Array y(f.in_place ? x : Array((n - 1) * os + together, {Real(77), Real(77)})), expected = y;
    Array twiddles(l * (r - 1));
    const bool twiddled = f.l > 1;
    for (i64 j = 0; j < l; ++j)
        for (int p = 1; p < r; ++p) {
            Cpx& w = twiddles[twiddle_place(f.codelets->twiddle_group, l, r, j, p)];
            w = power_of_i({1, 0}, j * p);
            if (f.m > 1 && !f.dit && j == 0) w.re = w.im = Real(std::numeric_limits<float>::quiet_NaN());  // never read
        }
    for (i64 t = 0; t < together; ++t)
        for (i64 j = 0; j < l; ++j)
            for (i64 q = 0; q < m; ++q) {
                Cpx legs[64], results[64];
                for (int p = 0; p < r; ++p)
                    legs[p] = power_of_i(x[(f.dit ? (p * m + q) * l + j : (j * r + p) * m + q) * is + t], twiddled ? j * p : 0);
                f.column(r, sign, legs, results);
                for (int k = 0; k < r; ++k) expected[(f.dit ? (q * r + k) * l + j : (k * l + j) * m + q) * os + t] = results[k];
            }

    const FftStage stage{nullptr, u64(m), u64(l), u64(is), u64(os), twiddled ? twiddles.data() : nullptr, u64(r), sign, u64(together)};
    f.codelets->find(r, sign)(&stage, f.in_place ? y : x, y);
    EXPECT_TRUE(equal(y.size(), y, expected) && y.intact())
        << f.name << ", radix " << r << ", sign " << sign << ", l = " << l << ", m = " << m << ", " << together << " together, strides "
        << is << ", " << os;
}

TEST(Codelets, StagesTransformEveryColumnAlike)
{
    const Reference neon{false}, sve{true};
    std::vector<Family> families{
        {"SVE first", &sve_first, sve, 1, 2, false, false, false, true},
        {"SVE first strided", &sve_first_strided, sve, 1, 2, true},
        {"SVE first group", &sve_first_group, sve, 1, 2, true, true},
        {"SVE middle", &sve_middle, sve, 2, 2},
        {"SVE middle group", &sve_middle_group, sve, 2, 2, false, true},
        {"SVE last", &sve_last, sve, 2, 1},
        {"SVE last strided", &sve_last_strided, sve, 2, 1, true},
        {"SVE last group", &sve_last_group, sve, 2, 1, true, true},
        {"SVE DIT first", &sve_dit_first, sve, 1, 2, false, false, true},
        {"SVE DIT middle", &sve_dit_middle, sve, 2, 2, false, false, true},
        {"SVE DIT last", &sve_dit_last, sve, 2, 1, false, false, true},
    };
    if (has_neon_codelets)
        families.insert(families.end(), {
                                            {"NEON first", &neon_first, neon, 1, 2, false, false, false, true},
                                            {"NEON first strided", &neon_first_strided, neon, 1, 2, true},
                                            {"NEON middle", &neon_middle, neon, 2, 2},
                                            {"NEON last", &neon_last, neon, 2, 1},
                                            {"NEON last strided", &neon_last_strided, neon, 2, 1, true},
                                        });
    if (has_neon_batches)
        families.insert(families.end(), {
                                            {"NEON first group", &neon_first_group, neon, 1, 2, true, true},
                                            {"NEON middle group", &neon_middle, neon, 2, 2, false, true},
                                            {"NEON last group", &neon_last_group, neon, 2, 1, true, true},
                                        });
    for (const Family& f : families)
        for (int r : radices)
            for (i64 sign : {-1, 1})
                for (i64 n : {1, 2, 3, 5, by_precision(9, 17, 33)}) {  // up to two of the longest vectors and one
                    if (f.together && n > 3) continue;
                    const i64 l = f.l > 1 ? (f.m > 1 ? 2 + n % 3 : n) : 1, m = f.m > 1 ? n : 1;
                    const i64 together = f.together ? group + 2 - n : 1;  // more than fill vectors, as many, or fewer
                    check(f, r, sign, l, m, together, 0, 0);
                    if (f.strided) check(f, r, sign, l, m, together, 2 * (n % 3), n % 2);  // gaps on both sides or on one
                }
}

}  // namespace

// Transforms between reals against their defining sums, and enlarged images.
#include <algorithm>
#include <array>

#include "tests/fft/layouts.hpp"

using namespace fft;

namespace {

template <class Precision> struct Reals : testing::Test {
};
TYPED_TEST_SUITE(Reals, Precisions);

constexpr unsigned kinds = ARX_FFT_RODFT11 + 1;

// What sample j adds to result k of a transform of length n.
double weight(unsigned kind, int n, int j, int k)
{
    const auto part = [](int turns, int whole) { return 2 * M_PI * (turns % whole) / whole; };
    const double sign = k % 2 ? -1 : 1, wave = part(j * k, n);
    const int odd_j = 2 * j + 1, odd_k = 2 * k + 1;
    switch (kind) {
        case ARX_FFT_R2HC:
            return 2 * k <= n ? std::cos(wave) : std::sin(wave);  // the angle of bin n-k is that of bin k backwards
        case ARX_FFT_HC2R:
            return j == 0 ? 1 : 2 * j == n ? sign : 2 * (2 * j < n ? std::cos(wave) : std::sin(wave));
        case ARX_FFT_DHT:
            return std::cos(wave) + std::sin(wave);
        case ARX_FFT_REDFT00:
            return j == 0 ? 1 : j == n - 1 ? sign : 2 * std::cos(part(j * k, 2 * (n - 1)));
        case ARX_FFT_REDFT10:
            return 2 * std::cos(part(odd_j * k, 4 * n));
        case ARX_FFT_REDFT01:
            return j == 0 ? 1 : 2 * std::cos(part(j * odd_k, 4 * n));
        case ARX_FFT_REDFT11:
            return 2 * std::cos(part(odd_j * odd_k, 8 * n));
        case ARX_FFT_RODFT00:
            return 2 * std::sin(part((j + 1) * (k + 1), 2 * (n + 1)));
        case ARX_FFT_RODFT10:
            return 2 * std::sin(part(odd_j * (k + 1), 4 * n));
        case ARX_FFT_RODFT01:
            return j == n - 1 ? sign : 2 * std::sin(part((j + 1) * odd_k, 4 * n));
        default:
            return 2 * std::sin(part(odd_j * odd_k, 8 * n));
    }
}

Values transform(const Values& x, unsigned kind)
{
    const int n = x.size();
    static std::vector<double> weights;  // of the last kind and length
    static unsigned last_kind = kinds;
    if (weights.size() != x.size() * n || last_kind != kind) {
        weights.clear(), last_kind = kind;
        for (int k = 0; k < n; ++k)
            for (int j = 0; j < n; ++j) weights.push_back(weight(kind, n, j, k));
    }
    Values y(n);
    for (int k = 0; k < n; ++k)
        for (int j = 0; j < n; ++j) y[k] += weights[k * n + j] * x[j].real();
    return y;
}

Values transform(Values x, const std::vector<int>& n, const unsigned* kind)
{
    return along_each_dimension(std::move(x), n, [&](const Values& line, std::size_t d) { return transform(line, kind[d]); });
}

template <class A>
void check(const std::vector<int>& n, const unsigned* kind, int howmany, const Side& in_side, const Side& out_side, bool in_place = false)
{
    SCOPED_TRACE(testing::Message() << "kind " << kind[0] << " n " << n[0] << " rank " << n.size() << " howmany " << howmany << " strides "
                                    << in_side.stride << " " << out_side.stride << (in_place ? " in place" : ""));
    using Real = typename A::Real;
    std::size_t elements = 1;
    for (const int length : n) elements *= length;
    const std::size_t in_room = in_side.place(n, elements - 1, howmany - 1) + 1,
                      out_room = out_side.place(n, elements - 1, howmany - 1) + 1;
    constexpr double unwritten = 61000;  // more than any result
    kit::Guarded<Real> in(in_place ? std::max(in_room, out_room) : in_room, Real(NAN)), separate(out_room, Real(unwritten));
    Real* const out = in_place ? in : separate;
    const auto plan = A::plan_many_r2r(n.size(), n.data(), howmany, in, in_side.embed.data(), in_side.stride, in_side.distance, out,
        out_side.embed.data(), out_side.stride, out_side.distance, kind, 0);
    ASSERT_TRUE(plan);
    A::execute(plan);  // of NaN, which then lies in work memory

    Values x = some_values(elements * howmany), result, expected;
    for (std::size_t i = 0; i < x.size(); ++i) in[in_side.place(n, i % elements, i / elements)] = Real((x[i] = x[i].real()).real());
    A::execute(plan);
    A::destroy_plan(plan);
    for (int b = 0; b < howmany; ++b) {
        const Values y = transform(Values(x.begin() + b * elements, x.begin() + (b + 1) * elements), n, kind);
        expected.insert(expected.end(), y.begin(), y.end());
        for (std::size_t i = 0; i < elements; ++i) result.push_back(double(out[out_side.place(n, i, b)]));
    }
    EXPECT_LE(error(result, expected), 2 * A::accuracy * (1 + std::log2(elements)));
    EXPECT_TRUE(in.intact() && separate.intact());
    EXPECT_EQ(separate.size() - std::count(separate.begin(), separate.end(), Real(unwritten)), in_place ? 0 : result.size());
}

}  // namespace

TYPED_TEST(Reals, EveryKindAndLength)
{
    std::vector<int> lengths = {64, 83, 100, 101, 105, 128};
    for (int n = 1; n <= 41; ++n) lengths.push_back(n);
    for (unsigned kind = 0; kind < kinds; ++kind)
        for (const int n : lengths) {
            if (kind == ARX_FFT_REDFT00 && n == 1) continue;
            check<TypeParam>({n}, &kind, 1, rows({n}), rows({n}));
            check<TypeParam>({n}, &kind, 1, rows({n}, 3), rows({n}, 2), true);
            check<TypeParam>({n}, &kind, 19, rows({n}, 2), rows({n}, 3));
            check<TypeParam>({n}, &kind, 3, columns({n}, 3), rows({n}), true);
            check<TypeParam>({n}, &kind, 11, rows({n}, 1, 1), rows({n}, 1, 2));
            check<TypeParam>({n}, &kind, 11, rows({n}, 1, 1), rows({n}, 1, 1), true);
            check<TypeParam>({n}, &kind, 19, rows({n}), columns({n}, 19, 1, 1));
            check<TypeParam>({n}, &kind, 19, columns({n}, 19, 1, 1), columns({n}, 19, 1, 1), true);
        }
}

// Convolutions of any length keep the digits of halves. An impulse at j gives the weights of sample j.
TEST(Halves, KeepTheirDigitsInLongPrimeLengths)
{
    constexpr int n = 524287, at = 3;
    constexpr unsigned kind = ARX_FFT_DHT;
    std::vector<__fp16> x(n);
    x[at] = 1;
    const auto plan = arx_ffth_plan_many_r2r(1, &n, 1, x.data(), nullptr, 1, 0, x.data(), nullptr, 1, 0, &kind, 0);
    ASSERT_TRUE(plan);
    arx_ffth_execute(plan);
    arx_ffth_destroy_plan(plan);
    Values result(n), expected(n);
    for (int k = 0; k < n; ++k) result[k] = double(x[k]), expected[k] = weight(kind, n, at, k);
    EXPECT_LE(error(result, expected), 2 * Half::accuracy);
}

TYPED_TEST(Reals, DimensionsAndColumns)
{
    const unsigned mixed[] = {ARX_FFT_REDFT10, ARX_FFT_RODFT11, ARX_FFT_R2HC};
    check<TypeParam>({5, 6}, mixed, 1, rows({5, 6}), rows({5, 6}));
    check<TypeParam>({4, 3, 8}, mixed, 2, columns({4, 4, 9}, 2), rows({4, 3, 10}));
    check<TypeParam>({12}, mixed, 9, columns({12}, 9), rows({12}));
    // Columns go together in blocks, of which the last one may be smaller or take a few columns more.
    for (const auto& [n, howmany] : {std::pair(12, 48), {50, 2}, {101, 3}, {399, 20}, {401, 33}})
        for (unsigned kind = 0; kind < kinds; ++kind) {
            const bool in_place = (n + kind) % 2;
            check<TypeParam>({n}, &kind, howmany, columns({n}, howmany, 1, 5), columns({n}, howmany, 1, in_place ? 5 : 2), in_place);
        }
}

// Members of a batch share vectors, but neither what is wrong with one of them nor what else is in the batch changes another.
TYPED_TEST(Reals, ShortOnesAreIndependent)
{
    using A = TypeParam;
    using Real = typename A::Real;
    constexpr int howmany = 11, bad = 5;
    const auto run = [](int n, unsigned kind, int first, int count, bool in_rows, const kit::Guarded<Real>& in) {
        const int stride = in_rows ? 1 : howmany, distance = in_rows ? n : 1;
        kit::Guarded<Real> out(in.size());
        Real *const from = in + first * distance, *const to = out + first * distance;
        const auto plan = A::plan_many_r2r(1, &n, count, from, nullptr, stride, distance, to, nullptr, stride, distance, &kind, 0);
        A::execute(plan);
        A::destroy_plan(plan);
        return out;
    };
    for (unsigned kind = 0; kind < kinds; ++kind)
        for (const int n : {2, 3, 7, 12, 15, 18, 30, 32})
            for (const bool in_rows : {true, false}) {
                if ((kind == ARX_FFT_RODFT00 || kind == ARX_FFT_REDFT00) && n > 17) continue;  // they have no codelets
                SCOPED_TRACE(testing::Message() << "kind " << kind << " n " << n << (in_rows ? " rows" : " columns"));
                kit::Guarded<Real> in(n * howmany);
                kit::Integers(n, 64).fill(in);
                const auto all = run(n, kind, 0, howmany, in_rows, in), one = run(n, kind, 0, 1, in_rows, in),
                           others = run(n, kind, 1, howmany - 1, in_rows, in);
                for (int j = 0; j < n; ++j) in[in_rows ? bad * n + j : j * howmany + bad] = Real(NAN);
                const auto with_bad = run(n, kind, 0, howmany, in_rows, in);
                for (int i = 0; i < n * howmany; ++i) {
                    const int member = in_rows ? i / n : i % howmany;
                    if (member > 0 || n <= 15) {  // a longer one goes another way alone
                        ASSERT_EQ(all[i], (member > 0 ? others : one)[i]) << "at " << i;
                    }
                    if (member != bad) { ASSERT_EQ(all[i], with_bad[i]) << "at " << i; }
                }
            }
}

TYPED_TEST(Reals, RefuseWhatHasNoTransform)
{
    using A = TypeParam;
    typename A::Real x[4] = {};
    const int n[] = {1, 4};
    const unsigned first_cosine = ARX_FFT_REDFT00, unknown = kinds;
    EXPECT_FALSE(A::plan_many_r2r(1, n, 1, x, nullptr, 1, 0, x, nullptr, 1, 0, &first_cosine, 0));
    EXPECT_FALSE(A::plan_many_r2r(1, n + 1, 1, x, nullptr, 1, 0, x, nullptr, 1, 0, &unknown, 0));
    EXPECT_FALSE(A::plan_many_r2r(1, n + 1, 1, x, nullptr, 1, 0, x, nullptr, 1, 0, nullptr, 0));
}

// The spectrum of the image by definition, summed up where the new pixels lie. The last frequency of an even length stands for both signs.
TYPED_TEST(Reals, ImagesGrow)
{
    using A = TypeParam;
    using Real = typename A::Real;
    for (const auto& [n0, n1, m0, m1] : std::vector<std::array<int, 4>>{
             {4, 6, 4, 6}, {3, 5, 7, 10}, {6, 8, 12, 16}, {1, 1, 3, 2}, {2, 2, 5, 7}, {7, 5, 9, 10}, {4, 4, 9, 4}, {3, 4, 64, 4}})
        for (const double shift : {0.0, 0.3}) {
            SCOPED_TRACE(testing::Message() << n0 << " x " << n1 << " to " << m0 << " x " << m1 << " shift " << shift);
            kit::Guarded<Real> image(n0 * n1), large(m0 * m1);
            const auto plan = A::plan_upsampling_2d(n0, n1, m0, m1, image, large, 0, shift, -shift / 2);
            ASSERT_TRUE(plan);
            Values x = some_values(n0 * n1), result, expected(m0 * m1);
            for (int i = 0; i < n0 * n1; ++i) image[i] = Real((x[i] = x[i].real()).real());
            for (int again = 0; again < 2; ++again) A::execute(plan);
            A::destroy_plan(plan);
            for (const Real pixel : large) result.push_back(double(pixel));

            const Values spectrum = dft(x, {n0, n1}, -1);
            for (int k = 0; k < n0; ++k)
                for (int j = 0; j <= n1 / 2; ++j) {
                    const Value bin = spectrum[k * n1 + j] * (j == 0 || 2 * j == n1 ? 1.0 : 2.0) / (double(m0) * m1);
                    for (int i = 0; i < m0 * m1; ++i) {
                        const double y = 2 * M_PI * (i / m1 + shift) / m0, x = 2 * M_PI * (i % m1 - shift / 2) / m1;
                        const Value turn = 2 * k == n0 ? std::cos(k * y) : std::polar(1.0, (2 * k > n0 ? k - n0 : k) * y);
                        expected[i] += (bin * turn * std::polar(1.0, j * x)).real();
                    }
                }
            EXPECT_LE(error(result, expected), 4 * A::accuracy * (1 + std::log2(m0 * m1)));
        }
    Real pixels[4] = {};
    EXPECT_FALSE(A::plan_upsampling_2d(2, 1, 1, 1, pixels, pixels, 0, 0, 0));
    EXPECT_FALSE(A::plan_upsampling_2d(1, 2, 1, 1, pixels, pixels, 0, 0, 0));
}

// Transforms between reals against their defining sums, and enlarged images.
#include <tuple>

#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

template <class Precision> struct Reals : testing::Test {
};
TYPED_TEST_SUITE(Reals, Precisions);

// Numbers for a batch, and what they become by definition. Many layouts and all precisions share them.
struct Example {
    Values x, y;
};
const Example& find_example(const Batch& batch)
{
    static std::map<std::tuple<std::vector<int>, int, std::vector<unsigned>>, Example> known;
    Example& example = known[{batch.n, batch.howmany, batch.kinds}];
    auto& [x, y] = example;
    if (x.empty()) {
        x = some_reals(count(batch.n) * batch.howmany);
        y = along_each_dimension(x, batch.n, [&](const Values& line, std::size_t d) { return real_transform(line, batch.kinds[d]); });
    }
    return example;
}

// `kinds` has one for each dimension.
template <class A> void check(Batch batch, const std::vector<unsigned>& kinds)
{
    batch.kind = r2r;
    batch.kinds = kinds;
    SCOPED_TRACE(testing::Message() << batch);
    const auto& [x, expected] = find_example(batch);
    EXPECT_LE(error(run<A>(batch, x), expected), 2 * A::accuracy * (1 + std::log2(count(batch.n))));
}

}  // namespace

TYPED_TEST(Reals, EveryKindAndLength)
{
    using A = TypeParam;
    const Side spread_columns = {.order = columns, .gap = 1};
    std::vector<int> lengths = {64, 83, 100, 101, 105, 128};
    for (int n = 1; n <= 41; ++n) lengths.push_back(n);
    for (unsigned kind = 0; kind < r2r_kinds; ++kind)
        for (const int n : lengths) {
            if (kind == ARX_FFT_REDFT00 && n == 1) continue;
            check<A>({.n = {n}}, {kind});
            check<A>({.n = {n}, .in = {.step = 3}, .out = {.step = 2}, .in_place = true}, {kind});
            check<A>({.n = {n}, .howmany = 19, .in = {.step = 2}, .out = {.step = 3}}, {kind});
            check<A>({.n = {n}, .howmany = 3, .in = {columns}, .in_place = true}, {kind});
            check<A>({.n = {n}, .howmany = 11, .in = {.gap = 1}, .out = {.gap = 2}}, {kind});
            check<A>({.n = {n}, .howmany = 11, .in = {.gap = 1}, .out = {.gap = 1}, .in_place = true}, {kind});
            check<A>({.n = {n}, .howmany = 19, .out = spread_columns}, {kind});
            check<A>({.n = {n}, .howmany = 19, .in = spread_columns, .out = spread_columns, .in_place = true}, {kind});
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
    for (int k = 0; k < n; ++k) {
        result[k] = double(x[k]);
        expected[k] = weight(kind, n, at, k);
    }
    EXPECT_LE(error(result, expected), 2 * Half::accuracy);
}

TYPED_TEST(Reals, DimensionsAndColumns)
{
    using A = TypeParam;
    const std::vector<unsigned> mixed = {ARX_FFT_REDFT10, ARX_FFT_RODFT11, ARX_FFT_R2HC};
    check<A>({.n = {5, 6}}, mixed);
    check<A>({.n = {4, 3, 8}, .howmany = 2, .in = {.order = columns, .embed = {4, 4, 9}}, .out = {.embed = {4, 3, 10}}}, mixed);
    check<A>({.n = {12}, .howmany = 9, .in = {columns}}, mixed);
    // Columns go together in blocks, of which the last one may be smaller or take a few columns more.
    const Side wide = {.order = columns, .gap = 5}, narrow = {.order = columns, .gap = 2};
    for (const auto& [n, howmany] : {std::pair(12, 48), {50, 2}, {101, 3}, {399, 20}, {401, 33}})
        for (unsigned kind = 0; kind < r2r_kinds; ++kind) {
            if ((n + kind) % 2) check<A>({.n = {n}, .howmany = howmany, .in = wide, .out = wide, .in_place = true}, {kind});
            else check<A>({.n = {n}, .howmany = howmany, .in = wide, .out = narrow}, {kind});
        }
}

namespace {

// Transforms so many members of a batch, from the first one given, at their places among all of them.
template <class A, class Array> Array transform_members(const Batch& batch, int first, int count, const Array& in)
{
    const Strides strides = batch.in_strides();
    const int start = first * strides.distance;
    Array out(in.size());
    const auto plan = A::plan_many_r2r(1, batch.n.data(), count, in + start, nullptr, strides.stride, strides.distance, out + start,
        nullptr, strides.stride, strides.distance, batch.kinds.data(), 0);
    A::execute(plan);
    A::destroy_plan(plan);
    return out;
}

template <class A> void expect_independent_members(const Batch& batch)
{
    SCOPED_TRACE(testing::Message() << batch);
    using Real = typename A::Real;
    constexpr int spoilt = 5;
    const int n = batch.n[0], howmany = batch.howmany;
    const Strides strides = batch.in_strides();
    const auto place = [&](int i, int member) { return strides.place(batch.n, i, member); };
    kit::Guarded<Real> in(n * howmany);
    kit::Integers(n, 64).fill(in);
    const auto all = transform_members<A>(batch, 0, howmany, in), first = transform_members<A>(batch, 0, 1, in),
               others = transform_members<A>(batch, 1, howmany - 1, in);
    for (int i = 0; i < n; ++i) in[place(i, spoilt)] = Real(NAN);
    const auto beside_nan = transform_members<A>(batch, 0, howmany, in);
    for (int member = 0; member < howmany; ++member)
        for (int i = 0; i < n; ++i) {
            const std::size_t k = place(i, member);
            if (member > 0) {
                ASSERT_EQ(all[k], others[k]) << "at " << k;
            } else if (n <= 15) {  // a longer one goes another way alone
                ASSERT_EQ(all[k], first[k]) << "at " << k;
            }
            if (member != spoilt) { ASSERT_EQ(all[k], beside_nan[k]) << "at " << k; }
        }
}

}  // namespace

// Members of a batch share vectors, but neither what is wrong with one of them nor what else is in the batch changes another.
TYPED_TEST(Reals, ShortOnesAreIndependent)
{
    for (unsigned kind = 0; kind < r2r_kinds; ++kind)
        for (const int n : {2, 3, 7, 12, 15, 18, 30, 32}) {
            const bool has_codelet = n <= 17 || (kind != ARX_FFT_RODFT00 && kind != ARX_FFT_REDFT00);
            for (const Order order : {rows, columns})
                if (has_codelet)
                    expect_independent_members<TypeParam>(
                        {.kind = r2r, .n = {n}, .howmany = 11, .in = {order}, .out = {order}, .kinds = {kind}});
        }
}

TYPED_TEST(Reals, RefuseWhatHasNoTransform)
{
    using A = TypeParam;
    typename A::Real x[4] = {};
    const int n[] = {1, 4};
    const unsigned first_cosine = ARX_FFT_REDFT00, unknown = r2r_kinds;
    EXPECT_FALSE(A::plan_many_r2r(1, n, 1, x, nullptr, 1, 0, x, nullptr, 1, 0, &first_cosine, 0));
    EXPECT_FALSE(A::plan_many_r2r(1, n + 1, 1, x, nullptr, 1, 0, x, nullptr, 1, 0, &unknown, 0));
    EXPECT_FALSE(A::plan_many_r2r(1, n + 1, 1, x, nullptr, 1, 0, x, nullptr, 1, 0, nullptr, 0));
}

namespace {

struct Image {
    int height, width;

    std::vector<int> shape() const { return {height, width}; }
    Numbers pixels() const { return Batch{.kind = r2r, .n = shape()}.layout().from; }
};

// Wave k of a spectrum of length n, at an angle. Those above n/2 have a negative frequency, and n/2 stands for both signs.
Value wave(int k, int n, double angle)
{
    if (2 * k == n) return std::cos(k * angle);
    return std::polar(1.0, (2 * k > n ? k - n : k) * angle);
}

// The spectrum of the small image by definition, summed up where the new pixels lie: shifted by a part of their distance.
Values enlarge(const Values& image, Image small, Image large, double shift_down, double shift_right)
{
    const Values spectrum = dft(image, small.shape(), -1);
    Values pixels(large.height * large.width);
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        const double y = 2 * M_PI * (i / large.width + shift_down) / large.height,
                     x = 2 * M_PI * (i % large.width + shift_right) / large.width;
        for (std::size_t k = 0; k < spectrum.size(); ++k)
            pixels[i] += spectrum[k] * wave(k / small.width, small.height, y) * wave(k % small.width, small.width, x);
        pixels[i] = pixels[i].real() / double(pixels.size());
    }
    return pixels;
}

}  // namespace

TYPED_TEST(Reals, ImagesGrow)
{
    using A = TypeParam;
    const std::pair<Image, Image> sizes[] = {{{4, 6}, {4, 6}}, {{3, 5}, {7, 10}}, {{6, 8}, {12, 16}}, {{1, 1}, {3, 2}}, {{2, 2}, {5, 7}},
        {{7, 5}, {9, 10}}, {{4, 4}, {9, 4}}, {{3, 4}, {64, 4}}};
    for (const auto& [small, large] : sizes)
        for (const double shift : {0.0, 0.3}) {
            SCOPED_TRACE(testing::Message() << small.height << " x " << small.width << " to " << large.height << " x " << large.width
                                            << " shift " << shift);
            const unsigned flags = shift ? ARX_FFT_MEASURE : 0;
            const Values x = some_reals(small.height * small.width);
            const Values result = run<A>({small.pixels(), large.pixels()}, x, [&](auto in, auto out) {
                return A::plan_upsampling_2d(small.height, small.width, large.height, large.width, in, out, flags, shift, -shift / 2);
            });
            EXPECT_LE(error(result, enlarge(x, small, large, shift, -shift / 2)), 4 * A::accuracy * (1 + std::log2(result.size())));
        }
    typename A::Real pixels[4] = {};
    EXPECT_FALSE(A::plan_upsampling_2d(2, 1, 1, 1, pixels, pixels, 0, 0, 0));
    EXPECT_FALSE(A::plan_upsampling_2d(1, 2, 1, 1, pixels, pixels, 0, 0, 0));
}

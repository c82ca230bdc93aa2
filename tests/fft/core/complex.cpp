// Complex transforms: every length, rank and layout, in all precisions.
#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

template <class Precision> struct ComplexData : testing::Test {
};
TYPED_TEST_SUITE(ComplexData, Precisions);

template <class A> void check(const Batch& batch, const Values& x, const Values& expected)
{
    SCOPED_TRACE(testing::Message() << batch);
    const double of_roundings = A::accuracy * std::max(1.0, std::log2(count(batch.n)));
    const bool through_longer_ones = std::ranges::any_of(batch.n, has_large_prime_factor);
    EXPECT_LE(error(run<A>(batch, x), expected), through_longer_ones ? 10 * of_roundings : of_roundings);
}

// Members may share places of the input.
template <class A> void check(const Batch& batch)
{
    const Numbers from = batch.layout().from;
    const Values array = some_values(from.room());
    Values x;
    for (const std::size_t place : from.places) x.push_back(array[place]);
    check<A>(batch, x, dft(x, batch.n, batch.sign));
}

// Transforms x, whose spectrum is known. Backward, the same numbers come in the reverse order.
template <class A> void check_single(const Batch& layout, const Values& x, Values spectrum)
{
    if (layout.sign > 0) std::reverse(spectrum.begin() + 1, spectrum.end());
    check<A>(layout, x, spectrum);
}

// A sequence and its spectrum. Long sequences have only a few numbers that aren't 0: sums over all would take too long.
std::pair<Values, Values> signal_and_spectrum(int n)
{
    const Values numbers = some_values(n);
    if (n < 20000) return {numbers, dft(numbers, -1)};
    const Values& root = roots(n, -1);
    Values x(n), spectrum(n);
    for (int j = 1; j < n; j += n / 7) {
        x[j] = numbers[j];
        for (int k = 0, turn = 0; k < n; ++k, turn = (turn + j) % n) spectrum[k] += times(x[j], root[turn]);
    }
    return {x, spectrum};
}

}  // namespace

TYPED_TEST(ComplexData, EveryLengthWithoutALargePrimeFactor)
{
    using A = TypeParam;
    std::vector<int> lengths = {1000, 4096, 5145, 16384};
    for (int n = 2; n <= 256; ++n)
        if (!has_large_prime_factor(n)) lengths.push_back(n);
    for (const int n : lengths) {
        const auto [x, spectrum] = signal_and_spectrum(n);
        for (const int sign : {-1, 1}) {
            check_single<A>({.n = {n}, .sign = sign}, x, spectrum);
            check_single<A>({.n = {n}, .in_place = true, .sign = sign}, x, spectrum);
            check_single<A>({.n = {n}, .in = {.step = 3}, .out = {.step = 2}, .sign = sign}, x, spectrum);
            check_single<A>({.n = {n}, .in = {.step = 2}, .out = {.step = 2}, .in_place = true, .sign = sign}, x, spectrum);
        }
    }
}

TYPED_TEST(ComplexData, LongLengthsAndLargePrimeFactors)
{
    using A = TypeParam;
    for (const int n : {41, 47, 83, 166, 656, 1763, 3156, 15936, 32768, 65536, 65537, 150000, 1 << 20}) {
        if (n > 65537 && !std::is_same_v<A, Double>) continue;
        const auto [x, spectrum] = signal_and_spectrum(n);
        for (const int sign : {-1, 1}) check_single<A>({.n = {n}, .in_place = true, .sign = sign}, x, spectrum);
        check_single<A>({.n = {n}, .out = {.step = 2}, .sign = -1}, x, spectrum);
        check_single<A>({.n = {n}, .in = {.step = 3}, .sign = 1}, x, spectrum);
    }
}

// Lengths that are transformed by their definition.
TEST(Halves, KeepTheirDigitsInLongSums)
{
    constexpr double value = 57 / 64.0;
    for (const int n : {83, 89, 107, 149, 166}) {
        std::vector<__fp16> numbers(2 * n);
        for (int k = 0; k < n; ++k) numbers[2 * k] = __fp16(value);
        const auto x = Half::complex(numbers.data());
        const auto plan = arx_ffth_plan_dft_1d(n, x, x, -1, 0);
        arx_ffth_execute(plan);
        arx_ffth_destroy_plan(plan);
        EXPECT_NEAR(numbers[0] / (n * value), 1, Half::accuracy) << "n " << n;
    }
}

TYPED_TEST(ComplexData, BatchesAndDimensions)
{
    using A = TypeParam;
    const std::pair<std::vector<int>, int> shapes[] = {{{64, 48}, 1}, {{7, 9, 10}, 1}, {{3, 4, 5, 6}, 1}, {{1, 5}, 1}, {{12}, 7},
        {{105}, 1}, {{105}, 4}, {{15, 9, 11}, 1}, {{15, 9, 11}, 3}, {{64, 3, 5}, 1}, {{64, 3, 5}, 2}, {{1}, 5}, {{22}, 16}, {{32}, 33},
        {{64}, 72}, {{100}, 67}, {{1024}, 70}, {{12, 12, 12}, 1}, {{100, 100}, 1}};
    for (const auto& [n, howmany] : shapes) {
        if (n.size() > most_dimensions<A>) continue;
        for (const bool in_place : {false, true}) {
            const int sign = in_place ? 1 : -1;
            check<A>({.n = n, .howmany = howmany, .in = {columns}, .out = {columns}, .in_place = in_place, .sign = -1});
            check<A>({.n = n, .howmany = howmany, .in = {rows}, .out = {rows}, .in_place = in_place, .sign = 1});
            check<A>({.n = n, .howmany = howmany, .in = {columns}, .out = {rows}, .in_place = in_place, .sign = sign});
            check<A>({.n = n, .howmany = howmany, .in = {rows}, .out = {columns}, .in_place = in_place, .sign = -sign});
        }
    }
}

TYPED_TEST(ComplexData, BatchesThatAreMovedInBlocks)
{
    using A = TypeParam;
    // Blocks of neighbours and a single one.
    check<A>({.n = {1056}, .howmany = 33, .in = {columns}, .out = {.order = columns, .gap = 2}, .sign = 1});
    // Elements so far apart that a few members at a time are transposed.
    const Side far = {.order = columns, .gap = 60}, near = {.step = 2};
    check<A>({.n = {1066}, .howmany = 9, .in = far, .out = near, .sign = 1});
    check<A>({.n = {1066}, .howmany = 9, .in = near, .out = far, .sign = -1});
}

TYPED_TEST(ComplexData, OneWindowAtEverySample) { check<TypeParam>({.n = {1024}, .howmany = 64, .in = {.gap = 1 - 1024}}); }

TYPED_TEST(ComplexData, AnyLayout)
{
    using A = TypeParam;
    Random random(7);
    for (int i = 0; i < 400; ++i) {
        Batch batch = random.batch(c2c, most_dimensions<A>, 60);
        if (batch.in_place && random.one_in(2)) batch.out = batch.in;
        batch.sign = random.one_in(2) ? 1 : -1;
        check<A>(batch);
    }
}

TYPED_TEST(ComplexData, Refusals)
{
    using A = TypeParam;
    typename A::Complex x[64];
    struct Request {
        int rank = 1;
        std::vector<int> n = {8, 1, 1, 1, 1};
        int howmany = 1;
        std::vector<int> embed = {};
        int stride = 1, distance = 8, sign = -1;
    };
    // In place, with a dense output. An empty list is a null pointer.
    const auto accepts = [&](const Request& r) {
        const auto plan =
            A::plan_many_dft(r.rank, r.n.data(), r.howmany, x, r.embed.data(), r.stride, r.distance, x, nullptr, 1, 8, r.sign, 0);
        A::destroy_plan(plan);
        return plan != nullptr;
    };
    EXPECT_TRUE(accepts({}));
    EXPECT_FALSE(accepts({.sign = 0}));
    EXPECT_FALSE(accepts({.sign = 2}));
    EXPECT_FALSE(accepts({.rank = most_dimensions<A> + 1}));
    EXPECT_FALSE(accepts({.rank = 0}));
    EXPECT_FALSE(accepts({.n = {}}));
    EXPECT_FALSE(accepts({.n = {0}}));
    EXPECT_FALSE(accepts({.howmany = 0}));
    EXPECT_FALSE(accepts({.stride = 0}));
    EXPECT_FALSE(accepts({.rank = 2, .n = {4, 8}, .embed = {4, 7}}));
    // One transform would overwrite another:
    EXPECT_TRUE(accepts({.howmany = 4, .stride = 1, .distance = 8}));
    EXPECT_FALSE(accepts({.howmany = 4, .stride = 2, .distance = 8}));
    EXPECT_TRUE(accepts({.howmany = 4, .stride = 2, .distance = 16}));
    // No memory holds so many numbers:
    constexpr int huge = 1 << 30;
    EXPECT_FALSE(accepts({.rank = 3, .n = {huge, huge, huge}, .stride = huge}));
}

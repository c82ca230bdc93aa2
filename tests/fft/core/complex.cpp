// Complex transforms: every length, rank and layout, in all precisions.
#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

template <class Precision> struct ComplexData : testing::Test {
};
TYPED_TEST_SUITE(ComplexData, Precisions);

template <class A> void check(const Batch& batch, int sign, const Values& x, const Values& expected)
{
    SCOPED_TRACE(testing::Message() << batch << " sign " << sign);
    const Values result = run<A>(pairs(batch.n, batch.howmany, batch.in), pairs(batch.n, batch.howmany, batch.out), x, batch.in_place,
        [&](auto in, auto out) { return batch.plan(A::plan_many_dft, A::complex(in), A::complex(out), sign, 0); });
    EXPECT_LE(error(result, expected),
        A::accuracy * std::max(1.0, std::log2(count(batch.n))) * (std::ranges::any_of(batch.n, has_large_prime_factor) ? 10 : 1));
}

// Members may share places of the input.
template <class A> void check(const Batch& batch, int sign)
{
    const Numbers from = pairs(batch.n, batch.howmany, batch.in);
    const Values array = some_values(from.room());
    Values x;
    for (const std::size_t place : from.places) x.push_back(array[place]);
    check<A>(batch, sign, x, dft(x, batch.n, sign));
}

Batch alone(int n, int in_stride, int out_stride, bool in_place = false)
{
    return {{n}, 1, rows({n}, in_stride), rows({n}, out_stride), in_place};
}

// Results of a backward transform are those of a forward one in the reverse order.
void turn_round(Values& results) { std::reverse(results.begin() + 1, results.end()); }

}  // namespace

TYPED_TEST(ComplexData, EveryLengthWithoutALargePrimeFactor)
{
    std::vector<int> lengths = {1000, 4096, 5145, 16384};
    for (int n = 2; n <= 256; ++n)
        if (!has_large_prime_factor(n)) lengths.push_back(n);
    for (const int n : lengths) {
        const Values x = some_values(n);
        Values expected = dft(x, -1);
        for (const int sign : {-1, 1}) {
            for (const Batch& layout : {alone(n, 1, 1), alone(n, 1, 1, true), alone(n, 3, 2), alone(n, 2, 2, true)})
                check<TypeParam>(layout, sign, x, expected);
            turn_round(expected);
        }
    }
}

// Long sequences keep only some of their numbers: sums over all would take too long.
TYPED_TEST(ComplexData, LongLengthsAndLargePrimeFactors)
{
    for (const int n : {41, 47, 83, 166, 656, 1763, 3156, 15936, 32768, 65536, 65537, 150000, 1 << 20}) {
        if (n > 65537 && !std::is_same_v<TypeParam, Double>) continue;
        const Values& root = roots(n, -1);
        Values x = some_values(n), expected(n);
        if (n < 20000) expected = dft(x, -1);
        else
            for (int j = 0; j < n; ++j) {
                if (j % (n / 7) != 1) x[j] = 0;
                else
                    for (int k = 0, turn = 0; k < n; ++k, turn = (turn + j) % n) expected[k] += times(x[j], root[turn]);
            }
        for (const int sign : {-1, 1}) {
            for (const Batch& layout : {alone(n, 1, 1, true), sign < 0 ? alone(n, 1, 2) : alone(n, 3, 1)})
                check<TypeParam>(layout, sign, x, expected);
            turn_round(expected);
        }
    }
}

// Lengths that are transformed by their definition.
TEST(Halves, KeepTheirDigitsInLongSums)
{
    constexpr double value = 57 / 64.0;
    for (const int n : {83, 89, 107, 149, 166}) {
        Array<Half> data(n);
        for (int k = 0; k < n; ++k) data.set(k, value);
        const auto plan = arx_ffth_plan_dft_1d(n, data.data(), data.data(), -1, 0);
        arx_ffth_execute(plan);
        arx_ffth_destroy_plan(plan);
        EXPECT_NEAR(data[0].real() / (n * value), 1, Half::accuracy) << "n " << n;
    }
}

TYPED_TEST(ComplexData, BatchesAndDimensions)
{
    using A = TypeParam;
    const std::pair<std::vector<int>, int> shapes[] = {{{64, 48}, 1}, {{7, 9, 10}, 1}, {{3, 4, 5, 6}, 1}, {{1, 5}, 1}, {{12}, 7},
        {{105}, 1}, {{105}, 4}, {{15, 9, 11}, 1}, {{15, 9, 11}, 3}, {{64, 3, 5}, 1}, {{64, 3, 5}, 2}, {{1}, 5}, {{22}, 16}, {{32}, 33},
        {{64}, 72}, {{100}, 67}, {{1024}, 70}, {{12, 12, 12}, 1}, {{100, 100}, 1}};
    for (const auto& [n, howmany] : shapes)
        for (const bool in_place : {false, true}) {
            if (n.size() == 4 && !std::is_same_v<A, Double>) continue;
            const Side row = rows(n), column = columns(n, howmany);
            check<A>({n, howmany, column, column, in_place}, -1);
            check<A>({n, howmany, row, row, in_place}, 1);
            check<A>({n, howmany, column, row, in_place}, in_place ? 1 : -1);
            check<A>({n, howmany, row, column, in_place}, in_place ? -1 : 1);
        }
    check<A>({{1024}, 64, {{1024}, 1, 1}, rows({1024})}, -1);  // a window at every sample
    // Blocks of neighbours and a single one; and elements so far apart that a few members at a time are transposed.
    check<A>({{1056}, 33, columns({1056}, 33), columns({1056}, 33, 1, 2)}, 1);
    const Side far = columns({1066}, 9, 1, 60), near = rows({1066}, 1, 2);
    check<A>({{1066}, 9, far, near}, 1);
    check<A>({{1066}, 9, near, far}, -1);
}

TYPED_TEST(ComplexData, AnyLayout)
{
    using A = TypeParam;
    Random random(7);
    for (int i = 0; i < 400; ++i) {
        std::vector<int> n(1 + random.below(std::is_same_v<A, Double> ? 4 : 3));
        const int longest = n.size() == 1 ? 60 : n.size() == 2 ? 14 : 7;
        for (int& length : n) length = 1 + random.below(longest);
        const int howmany = random.below(3) ? 1 + random.below(40 / n.size()) : 1;
        const bool in_place = random.below(3) == 0;
        const Side in = random.side(n, howmany);
        check<A>({n, howmany, in, in_place && random.below(2) ? in : random.side(n, howmany), in_place}, random.below(2) ? 1 : -1);
    }
}

TYPED_TEST(ComplexData, Refusals)
{
    using A = TypeParam;
    Array<A> data(64);
    const auto in = data.data();
    const int eight[] = {8, 1, 1, 1, 1}, none[] = {0}, two[] = {4, 8}, narrow[] = {4, 7};
    const int too_many = std::is_same_v<A, Double> ? 5 : 4;
    const auto refused = [&](int rank, const int* n, int howmany, const int* embed, int stride, int distance, int sign) {
        const auto plan = A::plan_many_dft(rank, n, howmany, in, embed, stride, distance, in, nullptr, 1, 8, sign, 0);
        A::destroy_plan(plan);
        return !plan;
    };
    EXPECT_FALSE(refused(1, eight, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(1, eight, 1, nullptr, 1, 0, 0));
    EXPECT_TRUE(refused(1, eight, 1, nullptr, 1, 0, 2));
    EXPECT_TRUE(refused(too_many, eight, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(0, eight, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(1, nullptr, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(1, none, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(1, eight, 0, nullptr, 1, 8, -1));
    EXPECT_TRUE(refused(1, eight, 1, nullptr, 0, 0, -1));
    EXPECT_TRUE(refused(2, two, 1, narrow, 1, 0, -1));
    // In place, where one transform would overwrite another:
    EXPECT_FALSE(refused(1, eight, 4, nullptr, 1, 8, -1));
    EXPECT_TRUE(refused(1, eight, 4, nullptr, 2, 8, -1));
    EXPECT_FALSE(refused(1, eight, 4, nullptr, 2, 16, -1));
    // Sizes that no memory holds:
    const int huge[] = {1 << 30, 1 << 30, 1 << 30};
    EXPECT_TRUE(refused(3, huge, 1, nullptr, 1 << 30, 0, -1));
}

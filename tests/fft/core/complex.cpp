// Complex transforms through the interface, in all precisions.
#include <thread>

#include "tests/fft/transforms.hpp"

using namespace fft;

namespace {

template <class Real> struct Complex1d : testing::Test {
};
TYPED_TEST_SUITE(Complex1d, Precisions);

struct Strides {
    int in, out;
    bool in_place;
};

// Transforms n numbers with the given strides, and looks at every element of the output and at the gaps between them.
template <class A> void check_length(int n, int sign, Strides strides, const Values& x, const Values& expected)
{
    SCOPED_TRACE(testing::Message() << "n " << n << " sign " << sign << " strides " << strides.in << " " << strides.out
                                    << (strides.in_place ? " in place" : ""));
    Array<A> in((n - 1) * std::size_t(strides.in) + 1), separate((n - 1) * std::size_t(strides.out) + 1);
    Array<A>& out = strides.in_place ? in : separate;
    const auto plan = A::plan_many_dft(1, &n, 1, in.data(), nullptr, strides.in, 0, out.data(), nullptr, strides.out, 0, sign, 0);
    ASSERT_TRUE(plan);
    for (int k = 0; k < n; ++k) in.set(k * std::size_t(strides.in), x[k]);
    A::execute(plan);
    A::destroy_plan(plan);

    Values result(n);
    bool gaps = true;
    for (std::size_t i = 0; i < out.size(); ++i)
        if (i % strides.out == 0) result[i / strides.out] = out[i];
        else gaps &= out.untouched(i);
    EXPECT_LE(error(result, expected), A::accuracy * std::log2(n) * (has_large_prime_factor(n) ? 10 : 1));
    EXPECT_TRUE(gaps && in.intact() && out.intact());
}

}  // namespace

TYPED_TEST(Complex1d, EveryLengthWithoutALargePrimeFactor)
{
    std::vector<int> lengths = {1000, 4096, 5145, 16384};
    for (int n = 2; n <= 256; ++n)
        if (!has_large_prime_factor(n)) lengths.push_back(n);
    for (const int n : lengths) {
        const Values x = some_values(n);
        for (const int sign : {-1, 1}) {
            const Values expected = dft(x, sign);
            for (const Strides strides : {Strides{1, 1, false}, {1, 1, true}, {3, 2, false}, {2, 2, true}})
                check_length<TypeParam>(n, sign, strides, x, expected);
        }
    }
}

// Long sequences keep only some of their numbers: sums over all would take too long.
TYPED_TEST(Complex1d, LongLengthsAndLargePrimeFactors)
{
    for (const int n : {41, 47, 83, 166, 656, 1763, 3156, 15936, 32768, 65536, 65537, 150000, 1 << 20}) {
        if (n > 65537 && !std::is_same_v<TypeParam, Double>) continue;
        for (const int sign : {-1, 1}) {
            Values x = some_values(n), expected(n);
            if (n < 20000) expected = dft(x, sign);
            else
                for (int j = 0; j < n; ++j) {
                    if (j % (n / 13) != 1) x[j] = 0;
                    else
                        for (int k = 0; k < n; ++k) expected[k] += x[j] * roots(n, sign)[std::int64_t(j) * k % n];
                }
            for (const Strides strides : {Strides{1, 1, true}, sign < 0 ? Strides{1, 2, false} : Strides{3, 1, false}})
                check_length<TypeParam>(n, sign, strides, x, expected);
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

TYPED_TEST(Complex1d, OnePlanServesManyThreadsAtOnce)
{
    using A = TypeParam;
    constexpr int n = 1000, threads = 8;
    Array<A> planned(n);
    const auto plan = A::plan_dft_1d(n, planned.data(), planned.data(), -1, 0);
    ASSERT_TRUE(plan);
    const Values x = some_values(n), expected = dft(x, -1);
    double worst[threads] = {};
    std::vector<std::thread> team;
    for (int t = 0; t < threads; ++t)
        team.emplace_back([&, t] {
            for (int repeat = 0; repeat < 20; ++repeat) {
                Array<A> data(n);
                for (int k = 0; k < n; ++k) data.set(k, x[k]);
                A::execute_dft(plan, data.data(), data.data());
                worst[t] = std::max(worst[t], error(data, expected));
            }
        });
    for (auto& thread : team) thread.join();
    for (const double e : worst) EXPECT_LE(e, A::accuracy * std::log2(n));
    A::destroy_plan(plan);
}

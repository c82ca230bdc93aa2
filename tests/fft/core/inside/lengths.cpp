// How lengths are taken apart: into prime factors, into the radices of a chain of stages, and for convolutions into longer ones.
#include <numeric>

#include "fft/core/chain.hpp"
#include "fft/core/convolution.hpp"
#include "tests/fft/core/inside/problems.hpp"

using namespace VFFT;

namespace {

std::vector<u64> radices_of(const Problem& problem)
{
    const Chain chain = fft_factor_c2c(problem, problem.last().n);
    return {chain.radix, chain.radix + chain.count};
}

}  // namespace

TEST(Numbers, AreTakenApart)
{
    for (const int n : {1, 2, 3, 37, 65537}) EXPECT_TRUE(fft_is_prime(n)) << n;
    for (const int n : {4, 9, 49, 41 * 43}) EXPECT_FALSE(fft_is_prime(n)) << n;
    for (const int n : {1, 2, 2 * 37, 37 * 37}) EXPECT_FALSE(fft_has_large_prime_factor(n)) << n;
    for (const int n : {41, 2 * 41, 41 * 43}) EXPECT_TRUE(fft_has_large_prime_factor(n)) << n;

    constexpr std::uint8_t radices[] = {16, 8, 5, 4, 3, 2};
    EXPECT_EQ(fft_strip_factors(7 * 64, radices), 7u);
    EXPECT_EQ(fft_strip_factors(2916, radices), 1u);

    EXPECT_EQ(fft_find_root(41), 6);
    EXPECT_EQ(fft_find_root(3631), 15);  // 3630 ends in 11 * 11
}

TEST(Chain, HasTheFewestStagesThatPay)
{
    const std::pair<int, std::size_t> stages[] = {{64, 2}, {37, 1}, {74, 2}, {81, 2}, {1000, 3}, {2000, 3}, {5040, 3}, {4096, 3}};
    for (const auto& [n, count] : stages) EXPECT_EQ(radices_of(complex_1d(n)).size(), count) << n;
    EXPECT_EQ(radices_of(complex_1d(1)).size(), 0u);
}

TEST(Chain, BeginsWithThePrimesThatHaveNoCodelet)
{
    const std::pair<int, u64> first_radices[] = {{41, 41}, {83 * 192, 83}, {41 * 43 * 6, 41 * 43}};
    for (const auto& [n, radix] : first_radices) EXPECT_EQ(radices_of(complex_1d(n))[0], radix) << n;
}

// Or the last digits of a transform would depend on the others in its batch.
TEST(Chain, IsTheSameForBatchesOfAnySize) { EXPECT_EQ(radices_of(neighbours(3000, 5, 5)), radices_of(neighbours(3000, 500, 500))); }

// For a prime p, a sequence of 2p - 1 numbers or somewhat more.
TEST(Convolutions, HaveFastLengths)
{
    const std::pair<i64, i64> fast_lengths[] = {
        {41, 96}, {97, 196}, {101, 256}, {131, 280}, {863, 1728}, {1201, 2401}, {1763, 3528}, {1949, 3920}, {4099, 8232}};
    for (const auto& [p, fast] : fast_lengths)
        for (const i64 width : {1, 2, 14}) {
            const i64 least = 2 * p - 1, most = 5 * p / 2;
            const ConvolutionChain chain = find_convolution_chain(least, most, width);
            EXPECT_EQ(std::accumulate(chain.radix, chain.radix + chain.count, i64(1), std::multiplies()), chain.length);
            EXPECT_TRUE(chain.length >= least && chain.length <= most) << p;
            EXPECT_LE(chain.cost, find_convolution_chain(fast, fast, width).cost) << p;
        }
    EXPECT_EQ(find_convolution_chain(41, 41, 1).count, 0) << "a prime without codelets has no chain";
}

#include "fft/core/chain.hpp"

#include <algorithm>
#include <bit>

#include "fft/core/numbers.hpp"
#include "fft/core/search.hpp"
#include "fft/core/together.hpp"

namespace VFFT {
namespace {

// The factors of radix 24 are a few units beside the nearest numbers. In double precision it has to save more than a little.
constexpr float inaccurate(float cost) { return by_precision(1.1f, 1.0f, 1.0f) * cost; }

// What stages cost, in cycles of a processor with vectors of 256 bits: each radix for a vector of its legs, in a first stage, one in the
// middle and a last one.
struct Costs {
    struct Row {
        std::uint8_t radix;
        float first, middle, last;
    };
    static constexpr Row rows[] = {{37, 445.2, 479.7, 512.3}, {32, 117.3, 145.6, 150.5}, {31, 302.1, 330.6, 345.6},
        {29, 265.2, 284.5, 295.7}, {24, inaccurate(79.2), inaccurate(100.6), inaccurate(105.4)}, {23, 178.9, 185.4, 190.0},
        {21, 83.2, 100.5, 104.5}, {20, 64.7, 80.8, 83.7}, {19, 123.1, 133.5, 140.6}, {18, 66.2, 80.9, 86.4}, {17, 92.1, 108.0, 112.1},
        {16, 44.5, 58.0, 60.6}, {15, 53.1, 67.4, 71.2}, {14, 46.0, 60.9, 59.7}, {13, 58.0, 69.1, 71.1}, {12, 30.5, 40.1, 42.7},
        {11, 42.6, 51.6, 57.3}, {10, 27.5, 35.7, 36.6}, {9, 28.5, 35.3, 37.1}, {8, 15.9, 22.5, 23.5}, {7, 19.9, 25.0, 26.1},
        {6, 11.9, 16.5, 17.5}, {5, 11.0, 14.7, 15.2}, {4, 4.9, 7.8, 8.5}, {3, 4.5, 6.4, 6.7}, {2, 2.4, 2.8, 3.3}};

    static constexpr bool falling = false;

    double all;    // vectors
    u64 together;  // neighbouring transforms

    Costs(u64 n, u64 together) : all(vectors(n * together)), together(together) {}
    static double vectors(u64 numbers) { return double((numbers * sizeof(Cpx) + 31) / 32); }

    double of(const Row& row, u64 l, u64 m) const
    {
        if (l == 1) return 30 + vectors(m * together) * row.first;
        if (m * together == 1) return 30 + vectors(l) * row.last;
        return 35 + double(l) * (0.7 * row.radix + vectors(m * together) * row.middle);
    }

    // No radix is cheaper for a leg, or for half of its length.
    double of_rest(u64 m) const { return m == 1 ? 0 : 30 + all * std::max(1.4, 0.9 * (std::bit_width(m) - 1)); }
};

// Chains whose first stage the matrix unit does, first stage first. Zeros fill a row.
struct KnownChain {
    std::uint8_t radix[6];
    u32 length;

    constexpr KnownChain(auto... radices) : radix{std::uint8_t(radices)...}, length((... * radices)) {}
};
constexpr KnownChain outer_products[] = {
    {16, 17, 16},
    {16, 19, 16},
    {32, 10, 16},
    {16, 20, 20},
    {16, 29, 16},
    {16, 31, 16},
    {32, 16, 16},
    {16, 24, 24},
    {16, 16, 8},
    {16, 24, 6},
    {32, 8, 10},
    {16, 16, 11},
    {16, 24, 8},
    {16, 16, 13},
    {16, 16, 14},
    {16, 24, 10},
    {16, 16, 16},
    {16, 24, 12},
    {16, 24, 14},
    {16, 23, 16},
    {16, 24, 16},
    {16, 24, 18},
    {16, 8, 14, 4},
    {16, 24, 20},
    {16, 16, 8, 8},
    {16, 16, 16, 8},
    {16, 16, 16, 16},
    {16, 16, 8, 8, 8},
    {16, 16, 16, 8, 8},
    {16, 16, 16, 16, 8},
    {16, 16, 16, 16, 16},
};

}  // namespace

Chain fft_factor_c2c(const Problem& problem, u64 n)
{
    Chain first;
    if (const u64 large = fft_strip_factors(n, primes_with_codelets); large > 1) first = {1, {large}};
    return ChainSearch(Costs(n, has_neighbours(problem) ? most_in_first_cache(n) : 1), n, first).best;
}

Chain fft_factor_outer_products(u64 n)
{
    Chain chain;
    for (const KnownChain& row : outer_products)
        if (row.length == n && chain.count == 0)
            for (const u64 radix : row.radix)
                if (radix) chain.radix[chain.count++] = radix;
    return chain;
}

bool has_odd_real_chain(i64 n)
{
    constexpr std::uint8_t small_primes[] = {3, 5, 7, 11, 13};
    return n <= longest_real_chain && fft_strip_factors(n, small_primes) <= 37 && !fft_is_prime(n);
}

}  // namespace VFFT

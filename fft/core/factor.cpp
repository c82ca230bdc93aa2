#include "fft/core/factor.hpp"

#include <bit>

#include "fft/codelets/passes/interleave.hpp"
#include "fft/codelets/real/real_codelets.hpp"
#include "fft/core/search.hpp"

namespace VFFT {
namespace {

constexpr std::uint8_t primes[] = {2, 3, 5, 7, 11, 13, 17, 19, 23, 29, 31, 37};  // that have codelets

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
struct Row {
    std::uint8_t radix[6];
    u32 length;

    constexpr Row(auto... radices) : radix{std::uint8_t(radices)...}, length((... * radices)) {}
};
constexpr Row outer_products[] = {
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

Factors fft_factor_c2c(const Problem& problem, u64 n)
{
    Factors first;
    if (const u64 large = fft_strip_factors(n, primes); large > 1) first = {1, {large}};
    return ChainSearch(Costs(n, has_neighbours(problem) ? most_side_by_side(n) : 1), n, first).best;
}

Factors fft_factor_outer_products(u64 n)
{
    Factors factors;
    for (const Row& row : outer_products)
        if (row.length == n && factors.count == 0)
            for (const u64 radix : row.radix)
                if (radix) factors.radix[factors.count++] = radix;
    return factors;
}

u64 fft_strip_factors(u64 n, std::span<const std::uint8_t> radices)
{
    for (u64 before = 0; n != before && n;) {
        before = n;
        for (const u64 radix : radices)
            if (n % radix == 0) n /= radix;
    }
    return n;
}

bool fft_has_large_prime_factor(u64 n) { return fft_strip_factors(n, primes) > 1; }

bool fft_is_prime(u64 n)
{
    if (n > 3 && n % 2 == 0) return false;
    for (u64 divisor = 3; divisor <= n / divisor; divisor += 2)
        if (n % divisor == 0) return false;
    return true;
}

bool has_odd_real_chain(i64 n)
{
    constexpr std::uint8_t small_primes[] = {3, 5, 7, 11, 13};
    return n <= longest_real_chain && fft_strip_factors(n, small_primes) <= 37 && !fft_is_prime(n);
}

i64 fft_find_root(i64 p)
{
    const auto power = [=](i64 a, i64 exponent) {
        i64 result = 1;
        for (; exponent; exponent /= 2, a = multiply_modulo(a, a, p))
            if (exponent % 2) result = multiply_modulo(result, a, p);
        return result;
    };
    // A number has p-1 different powers if none of those is 1 whose exponent is p-1 over one of its prime factors.
    const auto generates = [&](i64 a) {
        i64 rest = p - 1;
        for (i64 factor = 2; rest > 1; ++factor) {
            if (factor > rest / factor) factor = rest;
            if (rest % factor) continue;
            if (power(a, (p - 1) / factor) == 1) return false;
            while (rest % factor == 0) rest /= factor;
        }
        return true;
    };
    i64 root = 2;
    while (!generates(root)) ++root;
    return root;
}

bool has_neighbours(const Problem& problem)
{
    const Dimension& loop = problem.howmany[0];
    return problem.kind == Kind::c2c && !problem.split && problem.is_batch_1d() && loop.is == 1 && loop.os == 1 && problem.dims[0].n > 1 &&
           !fft_has_large_prime_factor(problem.dims[0].n);
}

namespace {

// Which batches are worth moving together: of so many members at least, and of these lengths.
struct Together {
    i64 fewest, shortest, longest;

    bool suits(i64 howmany, i64 n) const { return howmany >= fewest && n >= shortest && n <= longest && !fft_has_large_prime_factor(n); }
};
constexpr Together never = {0, 1, 0};

// With neighbours on one side, all but the shortest transforms are worth the move on the other. From rows to rows it takes two, which pay
// where a chain for one transform fills its vectors badly: never in double precision. Reals with gaps between them would be copied anyway,
// those without have a way of their own, and so have short ones.
Together choose_together(const Problem& problem)
{
    const Dimension &elements = problem.dims[0], &members = problem.howmany[0];
    const Kind kind = unscaled(problem.kind);
    const bool complex = kind == Kind::c2c, real = kind == Kind::r2c || kind == Kind::c2r;
    if ((!complex && !real) || problem.split || !problem.is_batch_1d() || (members.is == 1 && members.os == 1)) return never;
    if (members.is == 1 || members.os == 1) return {fewest_together, 8, 4096};
    if (complex) return by_precision<Together>(never, {fewest_together, 33, 100}, {fewest_together, 2, 100});
    const bool has_gaps = elements.is != 1 || elements.os != 1;
    return has_gaps && !suits_real_codelet(elements.n) ? Together{16, 2, 256} : never;
}

}  // namespace

bool goes_together(const Problem& problem) { return choose_together(problem).suits(problem.howmany[0].n, problem.dims[0].n); }

// A member alone goes another way than among others. So do two or three that could be moved together or whose reals lie side by side, and
// short rows of reals that are too few to be interleaved.
i64 fewest_members(const Problem& batch)
{
    const Kind kind = unscaled(batch.kind);
    const bool has_half_spectra = kind == Kind::r2c || kind == Kind::c2r;
    if (goes_together(batch)) return choose_together(batch).fewest;
    if (!has_half_spectra) return 2;
    if (batch.howmany[0].is == 1 && batch.howmany[0].os == 1) return 4;
    return batch.rank == 1 && batch.dims[0].n <= longest_interleaved ? interleaved : 2;
}

}  // namespace VFFT

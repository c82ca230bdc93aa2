#include "fft/core/factor.hpp"

#include "fft/codelets/passes/interleave.hpp"

namespace VFFT {
namespace {

// Chains that are better than the greedy ones, first stage first. Zeros fill a row.
struct Row {
    std::uint8_t radix[6];
    u32 length;

    constexpr Row(auto... radices) : radix{std::uint8_t(radices)...}, length((... * radices)) {}
};

constexpr Row tuned[] = {
    {12, 2},
    {3, 10},
    {6, 6},
    {4, 10},
    {9, 5},
    {12, 4},
    {9, 6},
    {8, 7},
    {6, 10},
    {16, 4},
    {12, 6},
    {7, 11},
    {11, 8},
    {8, 13},
    {8, 14},
    {14, 12},
    {18, 12},
    {32, 32},
    {8, 16, 16},
    {8, 12, 32},
    {8, 16, 32},
    {32, 16, 12},
    {10, 8},
    {12, 8},
    {17, 6},
    {12, 10},
    {16, 8},
    {9, 5, 3},
    {12, 12},
    {16, 10},
    {9, 6, 3},
    {7, 5, 5},
    {6, 6, 5},
    {9, 7, 3},
    {12, 16},
    {7, 6, 5},
    {16, 14},
    {20, 12},
    {7, 6, 6},
    {32, 8},
    {13, 20},
    {9, 6, 5},
    {32, 9},
    {3, 10, 10},
    {16, 20},
    {18, 18},
    {8, 7, 6},
    {10, 6, 6},
    {9, 7, 6},
    {8, 6, 8},
    {20, 20},
    {32, 13},
    {10, 7, 6},
    {3, 12, 12},
    {16, 7, 4},
    {10, 8, 6},
    {9, 9, 6},
    {16, 32},
    {12, 4, 11},
    {7, 7, 11},
    {10, 9, 6},
    {10, 8, 7},
    {3, 10, 19},
    {4, 12, 12},
    {10, 10, 6},
    {11, 5, 11},
    {13, 4, 12},
    {10, 8, 8},
    {16, 11, 4},
    {10, 9, 8},
    {12, 8, 8},
    {6, 12, 11},
    {10, 10, 8},
    {17, 4, 12},
    {16, 13, 4},
    {16, 7, 8},
    {10, 10, 9},
    {5, 7, 3, 9},
    {3, 29, 11},
    {12, 10, 8},
    {12, 12, 7},
    {23, 4, 11},
    {5, 12, 17},
    {3, 31, 11},
    {7, 6, 5, 5},
    {6, 11, 16},
    {12, 10, 9},
    {16, 17, 4},
    {9, 7, 6, 3},
    {8, 12, 12},
    {12, 10, 10},
    {9, 9, 5, 3},
    {19, 2, 32},
    {16, 10, 8},
    {12, 12, 9},
    {9, 7, 7, 3},
    {9, 6, 5, 5},
    {16, 11, 8},
    {12, 12, 10},
    {9, 9, 18},
    {7, 7, 6, 5},
    {10, 6, 5, 5},
    {7, 6, 6, 6},
    {4, 12, 32},
    {32, 7, 7},
    {9, 6, 6, 5},
    {13, 4, 32},
    {8, 7, 6, 5},
    {9, 9, 7, 3},
    {12, 12, 12},
    {7, 7, 6, 6},
    {16, 16, 7},
    {10, 6, 6, 5},
    {9, 7, 6, 5},
    {32, 15, 4},
    {9, 6, 6, 6},
    {10, 8, 5, 5},
    {8, 7, 6, 6},
    {32, 17, 4},
    {10, 7, 6, 5},
    {10, 6, 6, 6},
    {9, 7, 6, 6},
    {10, 12, 19},
    {6, 12, 32},
    {8, 7, 7, 6},
    {10, 8, 6, 5},
    {9, 9, 6, 5},
    {32, 19, 4},
    {10, 7, 6, 6},
    {16, 16, 10},
    {9, 8, 6, 6},
    {9, 7, 7, 6},
    {8, 8, 7, 6},
    {10, 9, 6, 5},
    {10, 8, 7, 5},
    {10, 8, 6, 6},
    {9, 9, 9, 4},
    {10, 7, 7, 6},
    {10, 10, 6, 5},
    {9, 8, 7, 6},
    {8, 8, 7, 7},
    {10, 9, 7, 5},
    {10, 8, 8, 5},
    {10, 9, 6, 6},
    {10, 8, 7, 6},
    {9, 9, 7, 6},
    {9, 8, 8, 6},
    {10, 10, 6, 6},
    {10, 9, 7, 6},
    {10, 8, 8, 6},
    {9, 9, 8, 6},
    {10, 8, 7, 7},
    {10, 10, 8, 5},
    {10, 10, 7, 6},
    {32, 11, 12},
    {10, 9, 8, 6},
    {9, 9, 9, 6},
    {32, 12, 12},
    {10, 10, 9, 5},
    {10, 10, 8, 6},
    {10, 9, 9, 6},
    {32, 13, 12},
    {10, 9, 8, 7},
    {7, 7, 7, 5, 3},
    {9, 9, 8, 8},
    {12, 8, 8, 7},
    {10, 10, 9, 6},
    {10, 10, 8, 7},
    {10, 9, 8, 8},
    {10, 10, 10, 6},
    {12, 9, 8, 7},
    {10, 10, 9, 7},
    {9, 12, 6, 10},
    {12, 10, 8, 7},
    {12, 9, 8, 8},
    {12, 12, 7, 7},
    {10, 10, 9, 8},
    {7, 7, 6, 5, 5},
    {10, 6, 5, 5, 5},
    {12, 10, 8, 8},
    {12, 9, 9, 8},
    {9, 7, 7, 6, 3},
    {20, 20, 20},
    {10, 10, 9, 9},
    {9, 9, 7, 5, 3},
    {12, 10, 9, 8},
    {7, 7, 6, 6, 5},
    {16, 10, 8, 7},
    {10, 10, 10, 9},
    {16, 12, 7, 7},
    {9, 7, 6, 5, 5},
    {16, 16, 8, 8},
    {32, 32, 32, 16},
};

// Long ones that the matrix unit can begin, and that are better than others without it too.
constexpr Row tuned_long[] = {
    {16, 17, 16},
    {16, 19, 16},
    {32, 10, 16},
    {16, 20, 20},
    {16, 29, 16},
    {16, 31, 16},
    {32, 16, 16},
    {16, 24, 24},
};

// More of them, which only pay where the matrix unit does the first stage.
constexpr Row tuned_outer_products[] = {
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

// For neighbours that go side by side.
constexpr Row tuned_neighbours[] = {
    {8, 4, 16},
    {32, 32},
    {16, 16, 8},
    {16, 16, 12},
    {16, 16, 16},
};

// In the order of preference.
constexpr std::uint8_t radices[] = {64, 32, 16, 37, 31, 29, 24, 23, 21, 20, 19, 18, 17, 15, 14, 13, 12, 11, 10, 8, 7, 6, 5, 4, 2, 9, 3};

Factors find_tuned(u64 n, std::initializer_list<std::span<const Row>> tables)
{
    for (const auto table : tables)
        for (const Row& row : table) {
            if (row.length != n) continue;
            Factors factors;
            for (const u64 radix : row.radix)
                if (radix) factors.radix[factors.count++] = radix;
            return factors;
        }
    return {};
}

// Always the first radix that divides what is left. What none of them divides becomes the first stage.
Factors factor_greedily(u64 n, std::span<const std::uint8_t> radices)
{
    Factors factors;
    while (n > 1) {
        u64 radix = 0;
        for (const u64 candidate : radices)
            if (n % candidate == 0) {
                radix = candidate;
                break;
            }
        if (radix == 0) {
            for (int s = factors.count; s > 0; --s) factors.radix[s] = factors.radix[s - 1];
            factors.radix[0] = n;
            ++factors.count;
            break;
        }
        factors.radix[factors.count++] = radix;
        n /= radix;
    }
    return factors;
}

}  // namespace

Factors fft_factor_c2c(const Problem& problem, u64 n)
{
    const Factors together = has_neighbours(problem) ? find_tuned(n, {tuned_neighbours}) : Factors();
    const Factors alone = find_tuned(n, {tuned, tuned_long});
    return together.count ? together : alone.count ? alone : factor_greedily(n, radices);
}

Factors fft_factor_outer_products(u64 n) { return find_tuned(n, {tuned_long, tuned_outer_products}); }

u64 fft_strip_factors(u64 n, std::span<const std::uint8_t> radices)
{
    for (u64 before = 0; n != before && n;) {
        before = n;
        for (const u64 radix : radices)
            if (n % radix == 0) n /= radix;
    }
    return n;
}

bool fft_has_large_prime_factor(u64 n)
{
    constexpr std::uint8_t primes[] = {2, 3, 5, 7, 11, 13, 17, 19, 23, 29, 31, 37};
    return fft_strip_factors(n, primes) > 1;
}

bool fft_is_prime(u64 n)
{
    if (n > 3 && n % 2 == 0) return false;
    for (u64 divisor = 3; divisor <= n / divisor; divisor += 2)
        if (n % divisor == 0) return false;
    return true;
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

// With neighbours on one side, all but the shortest transforms are worth the move on the other. From rows to rows it takes two, which pay
// where a chain for one transform fills its vectors badly. Real rows have a way of their own.
bool goes_together(const Problem& problem)
{
    const auto [n, is, os] = problem.dims[0];
    const auto [howmany, in_distance, out_distance] = problem.howmany[0];
    const Kind kind = unscaled(problem.kind);
    if ((kind != Kind::c2c && kind != Kind::r2c && kind != Kind::c2r) || problem.split || !problem.is_batch_1d() ||
        howmany < fewest_together)
        return false;
    const bool moves_in = in_distance != 1, moves_out = out_distance != 1;
    if (!moves_in && !moves_out) return false;
    constexpr i64 shortest = 8, longest = 4096, shortest_of_two = by_precision(101, 33, 2), longest_of_two = 100;
    const bool real_rows = kind != Kind::c2c && is == 1 && os == 1;
    const bool is_worth_it =
        moves_in && moves_out ? n >= shortest_of_two && n <= longest_of_two && !real_rows : n >= shortest && n <= longest;
    return is_worth_it && !fft_has_large_prime_factor(n);
}

// A member alone goes another way than among others. So do two or three that could be moved together or whose reals lie side by side, and
// short rows of reals that are too few to be interleaved.
i64 fewest_members(const Problem& batch)
{
    const Kind kind = unscaled(batch.kind);
    const bool has_half_spectra = kind == Kind::r2c || kind == Kind::c2r;
    if (goes_together(batch)) return fewest_together;
    if (!has_half_spectra) return 2;
    if (batch.howmany[0].is == 1 && batch.howmany[0].os == 1) return 4;
    return batch.rank == 1 && batch.dims[0].n <= longest_interleaved ? interleaved : 2;
}

}  // namespace VFFT

// How a length is split into the radices of its stages, and the questions about whole numbers that solvers ask.
#pragma once
#include <algorithm>
#include <span>

#include "fft/core/plan.hpp"

namespace VFFT {

constexpr int max_stages = 32;  // no 64-bit length has more than 5^27

// The radices of the stages in order. A count of 0: there is no such chain.
struct Factors {
    int count = 0;
    u64 radix[max_stages] = {};
};

// The chain of a complex transform of length n. A prime factor without codelets, or a product of some, comes first.
Factors fft_factor_c2c(const Problem& problem, u64 n);

// One whose first stage the matrix unit does faster than vectors do. Few lengths have one.
Factors fft_factor_outer_products(u64 n);

// What is left of n after all divisions by these radices.
u64 fft_strip_factors(u64 n, std::span<const std::uint8_t> radices);

bool fft_has_large_prime_factor(u64 n);  // one above 37: there are no codelets for it
bool fft_is_prime(u64 n);                // 0 and 1 count as prime

// Whether reals of an odd length have a chain of stages that are made for them. Only its first radix may have a prime factor above 13.
constexpr i64 longest_real_chain = 32768;  // others are better off as complex ones, which are made for the caches
bool has_odd_real_chain(i64 n);

// The smallest number whose powers modulo a prime p are all numbers from 1 to p-1, and products modulo p.
i64 fft_find_root(i64 p);
inline i64 multiply_modulo(i64 a, i64 b, i64 p) { return p <= u32(-1) ? u64(a) * u64(b) % u64(p) : i64(__int128(a) * b % p); }

constexpr bool fft_is_power_of_two(u64 n) { return (n & (n - 1)) == 0; }

// Whether the problem is a batch of complex transforms whose elements lie side by side.
bool has_neighbours(const Problem& problem);

// How many neighbours of length n go through a chain at once: as many as the first-level cache holds, in whole pairs of cache
// lines, for that is how memory is read.
constexpr i64 in_cache_lines = 128 / sizeof(Cpx);
constexpr i64 most_side_by_side(i64 n) { return std::max<i64>(512 / n, 1) * in_cache_lines; }
inline bool goes_side_by_side(const Problem& problem)
{
    return has_neighbours(problem) && problem.howmany[0].n <= most_side_by_side(problem.dims[0].n);
}

// Whether members of a batch are moved together first, because they lie apart on one side at least. Fewer than `fewest_together` never are.
constexpr i64 fewest_together = 4;
bool goes_together(const Problem& problem);

// A batch may be cut into parts that begin at multiples of this number and have at least so many members. Then all of them are transformed
// in the same way as in the whole batch, to the last bit.
i64 fewest_members(const Problem& batch);

}  // namespace VFFT

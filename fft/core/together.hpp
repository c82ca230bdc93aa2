// Which members of a batch are transformed at once. Vectors are filled best by neighbours: members that lie side by side.
#pragma once
#include <algorithm>

#include "fft/core/plan.hpp"

namespace VFFT {

// Whether the problem is a batch of complex transforms whose elements lie side by side.
bool has_neighbours(const Problem& problem);

// How many neighbours of length n fit the first-level cache, in whole pairs of cache lines: chains are chosen for so many. Of longer ones
// more go through a chain at once, as the second level holds them and memory is read in pieces of 512 bytes then, not of 128.
constexpr i64 in_cache_lines = 128 / sizeof(Cpx);
constexpr i64 most_in_first_cache(i64 n) { return std::max<i64>(512 / n, 1) * in_cache_lines; }
constexpr i64 most_side_by_side(i64 n) { return std::max(most_in_first_cache(n), std::min<i64>(4, 2048 / n) * in_cache_lines); }
inline bool goes_side_by_side(const Problem& problem)
{
    return has_neighbours(problem) && problem.howmany[0].n <= most_side_by_side(problem.dims[0].n);
}

// Whether members that lie so on one side of a batch, with such a stride between their elements, are better moved to where they are
// neighbours without gaps: those that lie apart, and neighbours whose elements compete in the cache.
bool needs_move(const Problem& batch, i64 distance, i64 stride);

// Whether members of a batch are moved together first, on one side at least. Fewer than `fewest_together` never are.
constexpr i64 fewest_together = 4;
bool goes_together(const Problem& problem);

// Members go through a work space in blocks. Where fewer than `fewest_together` are left over, they go with the last one: alone they would
// be transformed in another way, and their last bits would tell how the batch was cut.
constexpr i64 next_block(i64 left, i64 most) { return left < most + fewest_together ? left : most; }
constexpr i64 last_block(i64 howmany, i64 block)  // 0: it is one like the others
{
    const i64 left = howmany % block;
    return left > 0 && left < fewest_together ? block + left : left;
}

// A batch may be cut into parts that begin at multiples of this number and have at least so many members. Then all of them are transformed
// in the same way as in the whole batch, to the last bit.
i64 fewest_members(const Problem& batch);

}  // namespace VFFT

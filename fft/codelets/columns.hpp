// What the loops around the butterflies share: where columns lie, where their outputs go, and the factors in registers.
#pragma once
#include "fft/codelets/factors.hpp"
#include "fft/codelets/radix.hpp"

namespace VFFT {
namespace {

// The legs of the columns of a run, `distance` apart. Only one offset changes from column to column, or a few where there are
// more legs than address registers: then some neighbours share a base.
template <int R, class T> struct Legs {
    static constexpr int near = R <= 12 ? 1 : R <= 20 ? 2 : 4, count = (R + near - 1) / near;
    T *first, *base[count];
    i64 offset[near];

    // Outputs of a backward transform lie in reverse order behind the first one.
    INLINE Legs(T* first, i64 distance, Direction direction) : first(first)
    {
        T* others = direction == Direction::forward ? first : first + R * distance;
        if (direction == Direction::backward) distance = -distance;
        unroll<count>([&](auto i) INLINED { base[i] = i * near ? others + i * near * distance : near == 1 ? first : others; });
        unroll<count>([&](auto i) INLINED { asm("" : "+r"(base[i])); });
        unroll<near>([&](auto i) INLINED { offset[i] = i * distance; });
    }
    INLINE T* operator[](int k) const { return (k ? base[k / near] : first) + offset[k % near]; }
    INLINE void advance(i64 by)
    {
        unroll<near>([&](auto i) INLINED { offset[i] += by; });
    }
};

// Blocks of columns, and the distances between legs, columns and blocks where they are read and written. Twiddle factors have
// them too.
struct Distances {
    i64 leg = 0, column = 0, block = 0;
};
struct Columns {
    i64 blocks, columns;
    Distances in, out, twiddles = {};
};

}  // namespace
}  // namespace VFFT

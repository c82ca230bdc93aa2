// Where the columns that a codelet runs through lie, and how they are addressed.
#pragma once
#include "fft/codelets/butterflies/factors.hpp"
#include "fft/codelets/complex/radix.hpp"

namespace VFFT {
namespace {

// Blocks of columns, and the distances between legs, columns and blocks where they are read and written. Twiddle factors have
// them too.
struct Distances {
    i64 leg = 0, column = 0, block = 0;
};
struct Columns {
    i64 blocks, columns;
    Distances in, out, twiddles = {};
};

// The addresses of the legs of a column, `distance` apart. From column to column one offset changes, which all of them share; where
// legs outnumber registers there are a few offsets, and neighbours share a base.
template <int R, class T> class Addresses
{
public:
    // Each address is made from the one before, by a single addition.
    INLINE Addresses(T* first, i64 distance) : first(first)
    {
        base[0] = first, offset[0] = 0;
        unroll<shared - 1>([&](auto i) INLINED { offset[i + 1] = offset[i] + distance; });
        distance *= shared;
        unroll<bases - 1>([&](auto i) INLINED {
            base[i + 1] = base[i] + distance;
            asm("" : "+r"(base[i + 1]));  // or the compiler would compute every address for every column
        });
    }

    // The outputs of a backward transform lie in reverse order after the first one.
    INLINE Addresses(T* first, i64 distance, Direction direction) : first(first)
    {
        T* others = direction == Direction::forward ? first : first + R * distance;
        if (direction == Direction::backward) distance = -distance;
        unroll<bases>([&](auto i) INLINED {
            base[i] = i == 0 && shared == 1 ? first : others + i * shared * distance;
            asm("" : "+r"(base[i]));
        });
        unroll<shared>([&](auto i) INLINED { offset[i] = i * distance; });
    }
    INLINE T* operator[](int k) const { return (k ? base[k / shared] : first) + offset[k % shared]; }
    INLINE void advance(i64 by)
    {
        unroll<shared>([&](auto i) INLINED { offset[i] += by; });
    }

private:
    static constexpr int shared = R <= 12 ? 1 : R <= 20 ? 2 : 4, bases = (R + shared - 1) / shared;
    T *first, *base[bases];
    i64 offset[shared];
};

}  // namespace
}  // namespace VFFT

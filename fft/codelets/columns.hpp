// What the loops around the butterflies share: where columns lie, where their outputs go, and the factors in registers.
#pragma once
#include "fft/codelets/factors.hpp"
#include "fft/codelets/radix.hpp"

namespace VFFT {
namespace {

// Calls body with the factors of a radix in registers. Their values are hidden from the compiler, which would otherwise make
// every one a load of its own.
template <class Quad, int R, class Body> INLINE void with_factors(Direction direction, Body body)
{
    constexpr int count = Quads<R>::count;
    const Real(*pair)[16 / sizeof(Real)] = quads<R>.pair;
    asm("" : "+r"(pair));
    registers<Quad, count>([&](auto quad) INLINED {
        unroll<count>([&](auto i) INLINED { quad[i] = load_quad<Quad>(pair[i]); });
        body(Factors<Quad, count>{quad, direction});
    });
}

// Where the outputs of a column go: output k to `leg` times k behind the first, backward to R-k.
template <int R> struct Outputs {
    Cpx *first, *others;
    i64 leg;

    INLINE Outputs(Cpx* out, i64 leg, Direction direction)
        : first(out), others(direction == Direction::forward ? out : out + R * leg), leg(direction == Direction::forward ? leg : -leg)
    {
    }
    INLINE Cpx* operator[](int k) const { return k ? others + k * leg : first; }
};

// Blocks of columns: leg k of column t of block j lies at j * in.block + t * in.column + k * in.leg.
struct Places {
    i64 block, column, leg;
};
struct Columns {
    i64 blocks, columns;
    Places in, out;
};

}  // namespace
}  // namespace VFFT

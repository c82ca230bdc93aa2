// Moves some members of a batch of reals side by side, wherever their elements lie, and back to their places.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

// Element j of member t lies at j * element + t * member, and among neighbours at j * row + t.
struct Apart {
    i64 element, member;

    // Whether vectors can reach so far: they count places in 32 bits where elements are no longer than that.
    bool is_near() const { return sizeof(Real) == 8 || (member < (1 << 24) && member > -(1 << 24)); }
};
void gather_neighbours(const Real* in, const Apart& from, Real* out, i64 row, i64 n, i64 count);
void scatter_neighbours(const Real* in, i64 row, Real* out, const Apart& to, i64 n, i64 count);

}  // namespace VFFT

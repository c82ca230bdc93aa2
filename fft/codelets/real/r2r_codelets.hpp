// The codelets of transforms between reals as the planner sees them: each is straight-line code for one small length.
#pragma once
#include "fft/kinds.hpp"

namespace VFFT {

// Transforms a batch that lies in rows, each `row` after the one before. Members are read before they are written. `derived` asks for the
// kind that shares the codelets of this one.
using R2rRows = void (*)(const Real* in, i64 in_row, Real* out, i64 out_row, i64 count, bool derived);

// One length of a kind. What a kind hasn't got is null.
struct R2rCodelets {
    // Members side by side: element j of all of them lies in row j.
    R2rRows neighbours;
    // Contiguous members, each a row. Their number must be a multiple of `r2r_rows_together`.
    R2rRows rows;
    // One member with any strides.
    void (*alone)(const Real* in, i64 in_stride, Real* out, i64 out_stride, bool derived);
};
constexpr int r2r_rows_together = by_precision(2, 4, 4), longest_r2r = 32;

// Some kinds are derived from another one by the order and the signs of samples and results, and share its codelets.
constexpr R2rKind r2r_origin(R2rKind kind)
{
    using enum R2rKind;
    return kind == dht ? r2hc : kind == rodft01 ? redft01 : kind == rodft10 ? redft10 : kind == rodft11 ? redft11 : kind;
}

// Those of one kind are a table, which the build compiles as files of their own.
template <R2rKind kind> R2rRows find_r2r_neighbours(i64 n);
template <R2rKind kind> R2rCodelets find_r2r_rows(i64 n);

R2rCodelets find_r2r_codelets(R2rKind kind, i64 n);

}  // namespace VFFT

// Transposes inside one process, before, after or between the messages of a distributed one.
//
// An element is h consecutive reals that move together; a matrix of R rows and C columns is stored row after row.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

// `count` runs of `length` reals, `from_step` apart, to runs `to_step` apart.
void copy_runs(const Real* from, i64 from_step, Real* to, i64 to_step, i64 count, i64 length);

// Element (r, c) of `in` becomes element (c, r) of `out`; the rows of both may be longer than the matrix.
void mpi_local_transpose(const Real* in, i64 in_row, Real* out, i64 out_row, i64 R, i64 C, i64 h);

// A becomes its transpose where it lies. False: no memory, and nothing was moved.
[[nodiscard]] bool mpi_transpose_inplace_with_buffer(Real* A, i64 R, i64 C, i64 h);

// An n x n grid of blocks of b reals, block (i, j) at i*s0 + j*s1: each block changes places with its mirror image.
void transpose_square_blocks(Real* A, i64 n, i64 s0, i64 s1, i64 b);

}  // namespace VFFT

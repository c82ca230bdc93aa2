// The ways to exchange: all deliver the same transposed matrix, and differ in messages, work memory and where they write.
//
// On process p, row c of the result holds, at position r, the element of global row r and column col_starts[p] + c.
#pragma once
#include "fft/mpi/mpi.hpp"
#include "fft/mpi/transpose_tables.hpp"

namespace VFFT {

enum class Method {
    by_levels,         // one exchange per factor of the process count, in place
    by_chunks,         // chunks of rows
    by_rows,           // single rows
    by_blocks,         // a local transpose in place, then its blocks from `in` to `out`
    by_blocks_back,    // a local transpose into `out`, then its blocks back to `in`
    collective_first,  // one collective exchange before a local transpose,
    collective_last,   // or after it: for the even shapes of a one-dimensional transform
};

using TransposeFn = void (*)(MPI_Comm, const FftTransposeArgs&, bool row_by_row);

struct FftTransposeMethod {
    TransposeFn transpose;  // null: nothing to exchange
    bool row_by_row;        // blocks go straight from array to array instead of through work memory
    bool to_out;            // the result is in `out`; otherwise in `in`, and `out` may be used as work memory
};

FftTransposeMethod mpi_set_transpose_method(Method method, bool row_by_row);

// Reals in the longest message of a method: it must fit 32 bits.
i64 mpi_longest_message(Method method, const FftTransposeArgs&, int processes, bool row_by_row);

}  // namespace VFFT

// The ways to exchange: all deliver the same transposed matrix, and differ in messages, work memory and where they write.
//
// On process p, row c of the result holds, at position r, the element of global row r and column col_starts[p] + c.
#pragma once
#include "fft/mpi/mpi.hpp"
#include "fft/mpi/transpose_tables.hpp"

namespace VFFT {

using TransposeFn = void (*)(MPI_Comm, const FftTransposeArgs&, bool row_by_row);

struct FftTransposeMethod {
    TransposeFn transpose;  // null: nothing to exchange
    bool row_by_row;        // block exchange of methods 8 and 16: straight from array to array instead of through work memory
    bool to_out;            // the result is in `out`; otherwise in `in`, and `out` may be used as work memory
};

// Codes: 1 multi-level, in place; 2 chunks of rows; 4 single rows; 8 local transpose, then blocks back into `in`; 16 the
// same from `in` into `out`; 32 and 64 one collective exchange, for the even shapes of a one-dimensional transform.
FftTransposeMethod mpi_set_transpose_method(int code, bool row_by_row);

// Reals in the longest message of a method: it must fit 32 bits.
i64 mpi_longest_message(int code, const FftTransposeArgs&, int processes, bool row_by_row);

}  // namespace VFFT

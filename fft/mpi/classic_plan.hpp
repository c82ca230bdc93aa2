// The classic distributed transforms: data in slabs, and a plan that is an ordinary plan node with a record of six steps.
//
// Transform what is local, exchange, transform the rest, exchange back:
//     exchange 1, local transforms A, exchange 2, twiddle factors, local transforms B, exchange 3.
// What a kind of transform doesn't need stays empty. One dimension is viewed as two, which takes the twiddle factors.
#pragma once
#include "fft/core/plan.hpp"
#include "fft/mpi/private_comm.hpp"
#include "fft/mpi/transpose_methods.hpp"

namespace VFFT {

enum : u32 {  // planner flags of this layer; the local transforms get all others
    preserve_input = 16,
    scrambled_in = 0x08000000,  // one dimension: without the first or the last exchange
    scrambled_out = 0x10000000,
    transposed_in = 0x20000000,  // more dimensions: the first two have changed places
    transposed_out = 0x40000000,
    layout_flags = 0x78000000,
};

// The local transforms of one step: the child does a row, or all of them at once.
struct FftBatchArgs {
    i64 count;   // calls of the child
    i64 stride;  // reals between them
};

// Element (j, k) of the twiddled matrix is multiplied by exp(sign * 2 pi i * j*k / N), made of two small tables.
struct FftMpiTwiddleArgs {
    i64 n0;                  // length of the inner index j
    i64 shift, first, last;  // the tables split an exponent here; the outer indices k that this process holds
    const Cpx *table_lo, *table_hi;
    i64 howmany;
    bool forward;
};

// Which array a step reads and writes. An exchange in place has its data in the first and works in the second.
enum class Array : unsigned char { none, in, out, work };
struct FftMpiBinding {
    Array t1[2], a[2], t2[2], b[2], t3[2];
};

enum class Exchanges { one_dimension, there_and_back, one_way, c2r_2d, transpose };  // what is exchanged, and when

struct FftMpiPlan : DistributedPart {
    static void operator delete(void* record) { fft_internal_free(record); }  // with the tables after it

    Exchanges exchanges;
    u32 flags;
    FftBatchArgs stepA, stepB;
    FftTransposeArgs t1, t2, t3;
    FftTransposeMethod t1_method, t2_method, t3_method;
    FftMpiTwiddleArgs twiddle;
    i64 buffer_count;  // reals of work memory
    PrivateComm comm;
};

struct ClassicRequest {
    Kind kind;
    int rank;
    const i64* n;
    i64 howmany, block, tblock;
    void *in, *out;
    MPI_Comm comm;
    int sign;
    u32 flags;
    const u32* kinds;  // of an r2r transform
};

// A planned node, or null: on all processes or on none. A process whose arguments are wrong passes is_valid = false.
FftPlan* mpi_plan_build_classic(const ClassicRequest& request, bool is_valid);
// A plan that only transposes; an element is howmany reals.
FftPlan* mpi_plan_build_transpose(const ClassicRequest& request, bool is_valid);

void execute_mpi_distributed(const FftPlan& plan, const void* in, void* out);

}  // namespace VFFT

// What every file of the distributed layer needs of MPI.
#pragma once
#include <mpi.h>
#include <sys/mman.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <new>

#include "fft/prec.hpp"

#ifndef OPEN_MPI
#error "The transforms need Open MPI, and this is another one: load its module, or set MPI_HOME"
#endif

namespace VFFT {

// Half values travel as their bit patterns.
inline MPI_Datatype wire_type() { return sizeof(Real) == 8 ? MPI_DOUBLE : sizeof(Real) == 4 ? MPI_FLOAT : MPI_INT16_T; }

inline void mpi_rank_size(int* size, int* rank, MPI_Comm comm)
{
    if (size) MPI_Comm_size(comm, size);
    if (rank) MPI_Comm_rank(comm, rank);
}

// A process that isn't of a communicator has none. Nothing can be asked of it then.
inline bool is_member(MPI_Comm comm) { return comm && comm != MPI_COMM_NULL; }

// Whether something holds on all processes; collective.
inline bool everywhere(MPI_Comm comm, bool here)
{
    const int mine = here;
    int all;
    MPI_Allreduce(&mine, &all, 1, MPI_INT, MPI_LAND, comm);
    return all;
}

// Whether all processes have the same bytes as process 0; collective.
template <class T> bool same_everywhere(MPI_Comm comm, const T& here)
{
    T first;
    std::memcpy(&first, &here, sizeof here);
    MPI_Bcast(&first, sizeof first, MPI_BYTE, 0, comm);
    return everywhere(comm, !std::memcmp(&first, &here, sizeof here));
}

// For failures in the middle of a collective step, where the other processes already wait for this one.
[[noreturn]] inline void mpi_give_up(MPI_Comm comm)
{
    int rank = 0;
    MPI_Comm_rank(comm, &rank);
    std::fprintf(stderr, "Error on process with rank %d: Allocation of internal buffer failed\n", rank);
    MPI_Abort(comm, 1);
    std::abort();
}

// For the small tables of a collective step.
template <class F> auto or_give_up(MPI_Comm comm, F step)
{
    try {
        return step();
    } catch (const std::bad_alloc&) {
        mpi_give_up(comm);
    }
}

constexpr i64 largest_message = std::numeric_limits<int>::max();  // MPI counts are 32-bit

// Work memory of one collective step, aligned to 128 bytes and not cleared. Up to 32 MB, malloc soon keeps what is freed for the next
// step, which it never learns to do for aligned_alloc. What is longer comes from the system every time, which clears it: large pages keep
// that from being thousands of pieces of work.
class StepBuffer
{
public:
    StepBuffer(MPI_Comm comm, i64 reals)
    {
        const std::size_t bytes = reals * sizeof(Real), unit = bytes < large_page ? 128 : large_page;
        allocated = std::malloc(bytes + unit);
        if (!allocated) mpi_give_up(comm);
        start = static_cast<char*>(allocated) + unit - reinterpret_cast<std::uintptr_t>(allocated) % unit;
        if (unit == large_page) madvise(start, bytes, MADV_HUGEPAGE);
    }
    ~StepBuffer() { std::free(allocated); }
    StepBuffer(const StepBuffer&) = delete;
    StepBuffer& operator=(const StepBuffer&) = delete;
    operator Real*() const { return static_cast<Real*>(start); }

private:
    static constexpr std::size_t large_page = 2 << 20;
    void *allocated, *start;
};

}  // namespace VFFT

// How an extended plan divides and exchanges its data: chosen by the caller and by the environment at every planning.
#pragma once
#include <optional>
#include <string>

#include "fft/core/plan.hpp"
#include "fft/mpi/layout.hpp"
#include "fft/mpi/mpi.hpp"

namespace VFFT {

enum Decomposition { slabs, pencils, no_plan };  // whole planes, whole lines, nothing

// The ways to exchange between two layouts:
//   1 to 3  pack everything, exchange (one collective call, all messages at once, or step by step), unpack everything
//   4       send every block as soon as it is packed, unpack every one that arrives, on all threads
//   5       the same on one thread
//   6, 7    whole planes or rows straight from array to array
//   8       pack into the receiver's memory, through the parallel runtime
constexpr bool overlaps_packing(int algorithm) { return algorithm == 4 || algorithm == 5 || algorithm == 8; }
constexpr bool uses_runtime(int algorithm) { return algorithm == 8; }

struct FftMpiConfig {
    Decomposition type;
    int pre, mid1, mid2, post;  // the algorithm of each exchange
    int grid[3];                // processes along the axes of the memory order

    bool any_uses_runtime() const { return uses_runtime(pre) || uses_runtime(mid1) || uses_runtime(mid2) || uses_runtime(post); }
    void set_all(int algorithm) { pre = mid1 = mid2 = post = algorithm; }
};

Decomposition mpi_decomposition(int value);  // every other value means pencils

// The grid that fits a number of processes best.
void mpi_default_grid(Decomposition type, int processes, int (&grid)[3]);

// A variable of the environment as process 0 has it: a launcher may give those of a shell only to the processes of the same
// machine. Collective.
std::optional<std::string> mpi_variable(const char* name, MPI_Comm comm);

// DARODIV_PROC_GRID: three numbers, taken if they make sense for the decomposition and cover the processes.
bool mpi_read_proc_grid(const char* text, Decomposition type, int processes, int (&grid)[3]);

// Collective. `grid` is the caller's proposal, `same_order` says that input and output have one memory order.
FftMpiConfig mpi_resolve_config(Kind kind, bool same_order, const int (&grid)[3], MPI_Comm comm, int caller_type);

}  // namespace VFFT

// Everything a distributed transpose needs to know, computed once at planning: who holds which rows before and after,
// where each block lies, and in which order the processes meet.
#pragma once
#include "fft/mpi/layout.hpp"

namespace VFFT {

constexpr int most_levels = 5;

// One exchange: a global matrix of rows x cols elements, held by rows, becomes its transpose, held by columns.
struct FftTransposeArgs {
    Real *in, *out;  // bound at each execution
    i64 rows, cols;
    i64 elem;                            // reals per element
    i64 tile;                            // work memory of the block exchange, in reals
    const i64 *row_blocks, *col_blocks;  // rows that each process holds before and after
    const i64 *row_starts, *col_starts;
    const u32* schedule;  // the peers, in order
    i64 max_row_block, max_col_block;
    const u32* level_schedule;  // the multi-level transpose: the positions to meet, level after level,
    const u32* level_factors;   // and the factors of the process count, largest first
    int level_count;
};

// The tables of one plan, for dimension 0 (A) and dimension 1 (B), laid out in one piece of memory after the plan record.
class FftMpiTables
{
public:
    static std::size_t bytes(int processes) { return (4 * processes + (2 * processes + most_levels + 1) / 2) * sizeof(i64); }
    FftMpiTables() = default;
    FftMpiTables(void* memory, int processes);

    // Fills everything but the levels.
    void init(const Slabs& A, const Slabs& B, int me);
    // The exchange from rows of dimension 0 to rows of dimension 1, or the inverse one.
    FftTransposeArgs exchange(i64 elem, bool inverse) const;

    i64 local_size() const;  // elements of the largest tile
    u32* levels() const { return level_schedule; }

private:
    int processes = 0;
    Slabs a{}, b{};
    i64 *a_blocks, *b_blocks, *a_starts, *b_starts;
    u32 *schedule, *level_schedule;
};

// What the choice of levels depends on: the message size in reals of the whole exchange per process, the rank of the
// transform (0 for a plain transpose), and on how many machines the processes run.
struct LevelRequest {
    i64 message;
    int rank;
    int nodes;
};
// Factors the process count into levels, largest first, and writes the schedule of `me` for each; the number of levels.
int mpi_transpose_levels(u32* schedule, u32* factors, int processes, int me, LevelRequest request);

// The peers of `me` among n processes, round by round: if a meets b in a round, b meets a in the same one.
void mpi_pairwise_schedule(u32* schedule, int me, int n);

}  // namespace VFFT

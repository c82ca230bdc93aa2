#include "fft/mpi/transpose_tables.hpp"

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

namespace VFFT {
namespace {

bool composite(int n) { return n > 3 && mpi_largest_divisor_le_sqrt(n) > 1; }

// How many levels pay off: few large messages against many small ones, as measured.
int wanted_levels(LevelRequest request)
{
    const double message = double(request.message), most = request.rank >= 2 || request.nodes > 1 ? 5 : 4;
    double levels;
    if (request.rank >= 2) {
        if (sizeof(Real) == 8) levels = 21.83 - 1.443 * std::log(message);
        else if (const double size = std::floor(std::log2(message)); size < 20) levels = (1 - 1 / std::sqrt(20 - size)) * 5;
        else levels = 2;
    } else {
        const double half = double(request.message / 2);
        if (request.nodes == 1) levels = 31.723 * std::pow(half, -0.2445);
        else if (half == 32768 && request.nodes > 2) levels = 4;
        else levels = 4.7 - 6e-5 * half - 8e-10 * half * half;
    }
    return int(std::clamp(std::round(levels), 2.0, most));  // clamped before the cast: an empty message gives infinity
}

}  // namespace

void mpi_pairwise_schedule(u32* schedule, int me, int n)
{
    const int rounds = n % 2 ? n : n - 1;  // an even number has a process that doesn't fit the circle: the last one
    if (n % 2 == 0) *schedule++ = me;
    for (int r = 0; r < rounds; ++r) {
        const int opposite = ((2 * r - me) % rounds + rounds) % rounds;
        schedule[r] = n % 2 ? opposite : me == rounds ? r : me == r ? rounds : opposite;
    }
}

FftMpiTables::FftMpiTables(void* memory, int processes) : processes(processes)
{
    i64** const wide[] = {&a_blocks, &b_blocks, &a_starts, &b_starts};
    i64* next = static_cast<i64*>(memory);
    for (i64** table : wide) *table = next, next += processes;
    schedule = reinterpret_cast<u32*>(next);
    level_schedule = schedule + processes;
}

void FftMpiTables::init(const Slabs& A, const Slabs& B, int me)
{
    a = A, b = B;
    for (int k = 0; k < processes; ++k) {
        a_blocks[k] = A.rows(k), a_starts[k] = A.start(k);
        b_blocks[k] = B.rows(k), b_starts[k] = B.start(k);
    }
    mpi_pairwise_schedule(schedule, me, processes);
}

i64 FftMpiTables::local_size() const { return a.largest() * b.largest(); }

FftTransposeArgs FftMpiTables::exchange(i64 elem, bool inverse) const
{
    FftTransposeArgs t{};
    t.rows = a.n, t.cols = b.n;
    t.row_blocks = a_blocks, t.col_blocks = b_blocks;
    t.row_starts = a_starts, t.col_starts = b_starts;
    t.max_row_block = a.largest(), t.max_col_block = b.largest();
    if (inverse) {
        std::swap(t.rows, t.cols);
        std::swap(t.row_blocks, t.col_blocks);
        std::swap(t.row_starts, t.col_starts);
        std::swap(t.max_row_block, t.max_col_block);
    }
    t.elem = elem;
    t.tile = elem * local_size();
    t.schedule = schedule;
    t.level_schedule = level_schedule;
    t.level_factors = level_schedule + processes;
    t.level_count = 1;
    return t;
}

int mpi_transpose_levels(u32* schedule, u32* factors, int processes, int me, LevelRequest request)
{
    int count = 1;
    factors[0] = processes;
    if (composite(processes)) {
        const bool by_machine = request.rank >= 2 && request.nodes >= 2 && request.nodes < processes && processes % request.nodes == 0;
        factors[0] = by_machine ? request.nodes : mpi_largest_divisor_le_sqrt(processes);
        factors[1] = processes / factors[0];
        count = 2;
        const int wanted = wanted_levels(request);
        while (count < wanted) {
            int split = count - 1;
            while (split >= 0 && !composite(factors[split])) --split;
            if (split < 0) break;
            const u32 divisor = mpi_largest_divisor_le_sqrt(factors[split]);
            factors[split] /= divisor;
            factors[count++] = divisor;
            std::sort(factors, factors + count);
        }
    }
    std::sort(factors, factors + count, std::greater<>());

    mpi_pairwise_schedule(schedule, me % factors[0], factors[0]);
    int rest = me, group = processes;
    for (int i = 1; i < count; ++i) {
        schedule += factors[i - 1];
        group /= factors[i];
        mpi_pairwise_schedule(schedule, rest / group, factors[i]);
        rest %= group;
    }
    return count;
}

}  // namespace VFFT

#include "fft/mpi/ext_config.hpp"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "fft/mpi/vupl.hpp"

namespace VFFT {
namespace {

// Reads numbers between commas; empty fields don't count. The result is how many there are, at most `most`, or -1 if one
// has to be a whole field and isn't.
int read_numbers(const char* text, long* numbers, int most, bool whole)
{
    int count = 0;
    while (count < most && *(text += std::strspn(text, ","))) {
        char* end;
        numbers[count++] = std::strtol(text, &end, 10);
        if (whole && (end == text || (*end && *end != ','))) return -1;
        text += std::strcspn(text, ",");
    }
    return count;
}

int to_number(const std::string& text) { return int(std::strtol(text.c_str(), nullptr, 10)); }

// Algorithms 6 and 7 take rows as they lie, which only slabs of equal memory order allow.
int valid_algorithm(int value, bool direct)
{
    if ((value >= 1 && value <= 5) || value == 8 || ((value == 6 || value == 7) && direct)) return value;
    return 4;
}

// DARODIV_MID_A2A_ALGO: one algorithm for both exchanges or one for each; a text with anything else in it is ignored.
void read_middle(const char* text, FftMpiConfig& config, bool direct)
{
    long numbers[3];
    const int count = read_numbers(text, numbers, 3, true);
    if (count < 1) return;
    config.mid1 = valid_algorithm(int(numbers[0]), direct);
    config.mid2 = valid_algorithm(int(numbers[count > 1]), direct);
}

bool mpi_all_on_one_node(MPI_Comm comm)
{
    char name[MPI_MAX_PROCESSOR_NAME] = {};
    int length;
    MPI_Get_processor_name(name, &length);
    return same_everywhere(comm, name);
}

// The caller's grid is kept where it covers the processes and the planner can use it.
bool is_usable(Decomposition type, int processes, const int (&grid)[3], bool direct)
{
    if (i64(grid[0]) * grid[1] * grid[2] != processes) return false;
    if (type == slabs) return i64(grid[0]) * grid[1] == 1 || (i64(grid[0]) * grid[2] == 1 && !direct);
    return type == no_plan || (grid[0] == 1 && grid[1] != 1 && grid[2] != 1);
}

// All exchanges of a plan have to go together; algorithm 4 works everywhere.
void make_consistent(FftMpiConfig& config, MPI_Comm comm)
{
    for (const int algorithm : {4, 5})
        if (config.mid1 == algorithm || config.mid2 == algorithm) {
            config.set_all(algorithm);
            break;
        }
    const bool one_node = mpi_all_on_one_node(comm);
    if (!one_node && config.any_uses_runtime()) config.set_all(4);
    if (overlaps_packing(config.mid1) != overlaps_packing(config.mid2)) config.set_all(4);
    if (!config.any_uses_runtime()) return;
    if (everywhere(comm, fft_load_vupl())) return;
    std::puts("vupl not available");
    config.set_all(4);
}

}  // namespace

std::optional<std::string> mpi_variable(const char* name, MPI_Comm comm)
{
    int me;
    mpi_rank_size(nullptr, &me, comm);
    const char* const mine = me == 0 ? std::getenv(name) : nullptr;
    std::string text = mine ? mine : "";
    int length = mine ? int(text.size()) : -1;
    MPI_Bcast(&length, 1, MPI_INT, 0, comm);
    if (length < 0) return std::nullopt;
    text.resize(length);
    MPI_Bcast(text.data(), length, MPI_CHAR, 0, comm);
    return text;
}

Decomposition mpi_decomposition(int value) { return value == 0 ? slabs : value == 2 ? no_plan : pencils; }

void mpi_default_grid(Decomposition type, int processes, int (&grid)[3])
{
    const int d = type == pencils ? mpi_largest_divisor_le_sqrt(processes) : processes;
    grid[0] = 1, grid[1] = processes / d, grid[2] = d;
}

bool mpi_read_proc_grid(const char* text, Decomposition type, int processes, int (&grid)[3])
{
    long p[3];
    if (read_numbers(text, p, 3, false) != 3 || type == no_plan) return false;
    for (const long value : p)
        if (value < 1 || value > processes) return false;
    if (i64(p[0]) * p[1] * p[2] != processes || p[0] != 1 || (type == slabs && p[1] != 1)) return false;
    std::copy_n(p, 3, grid);
    return true;
}

FftMpiConfig mpi_resolve_config(Kind kind, bool same_order, const int (&grid)[3], MPI_Comm comm, int caller_type)
{
    FftMpiConfig config{};
    const auto type = mpi_variable("DARODIV_DECOMPOSE_TYPE", comm);
    config.type = mpi_decomposition(type ? to_number(*type) : caller_type);
    const bool direct = kind == Kind::c2c && same_order && config.type == slabs;  // what the slab planner takes

    int processes;
    mpi_rank_size(&processes, nullptr, comm);
    const auto wanted = mpi_variable("DARODIV_PROC_GRID", comm);
    if (!wanted || !mpi_read_proc_grid(wanted->c_str(), config.type, processes, config.grid)) {
        if (is_usable(config.type, processes, grid, direct)) std::copy_n(grid, 3, config.grid);
        else mpi_default_grid(config.type, processes, config.grid);
    }

    config.set_all(4);
    if (const auto text = mpi_variable("DARODIV_PRE_A2A_ALGO", comm)) config.pre = valid_algorithm(to_number(*text), direct);
    if (const auto text = mpi_variable("DARODIV_MID_A2A_ALGO", comm)) read_middle(text->c_str(), config, direct);
    if (const auto text = mpi_variable("DARODIV_POST_A2A_ALGO", comm)) config.post = valid_algorithm(to_number(*text), direct);
    make_consistent(config, comm);
    return config;
}

}  // namespace VFFT

// The exported functions of the extended distributed transforms.
#include <algorithm>
#include <cstdlib>
#include <new>

#include "fft/mpi/ext_plan.hpp"
#include "include/vfft_mpi.h"

using namespace VFFT;

namespace {

using Plan = VFFT_EXPORT(mpi_ext_plan);

constexpr int natural_order[3] = {0, 1, 2};

FftMpiExtPlan* record(Plan plan) { return reinterpret_cast<FftMpiExtPlan*>(plan); }

Plan handle(FftMpiExtPlan* plan) { return reinterpret_cast<Plan>(plan); }

bool is_box(const int* lo, const int* hi)
{
    for (int d = 0; d < 3; ++d)
        if (lo[d] < -1 || hi[d] < -1 || i64(hi[d]) - lo[d] < -1) return false;
    return true;
}

// What lies below 0 isn't part of any array: a box from -1 to -1 is empty.
FftMpiBox box_of(const int* lo, const int* hi, const int* order)
{
    FftMpiBox box;
    for (int d = 0; d < 3; ++d) box.axis[d] = {hi[d] < 0 ? 0 : lo[d], hi[d]}, box.order[d] = order[d];
    return box;
}

// The size of the whole array, as far as the boxes of all processes reach.
void find_size(const std::vector<FftMpiBox>& boxes, int (&n)[3])
{
    for (int d = 0; d < 3; ++d) {
        n[d] = 1;
        for (const FftMpiBox& box : boxes)
            if (box.axis[d].size() > 0) n[d] = std::max(n[d], box.axis[d].hi + 1);
    }
}

// In how many places the boxes begin along each axis; boxes that make no regular grid count as slabs.
void find_grid(const std::vector<FftMpiBox>& boxes, const int* order, int (&grid)[3])
{
    const int processes = int(boxes.size());
    for (int place = 0; place < 3; ++place) {
        std::vector<int> starts;
        for (const FftMpiBox& box : boxes) starts.push_back(box.axis[order[place]].lo);
        std::sort(starts.begin(), starts.end());
        grid[place] = int(std::unique(starts.begin(), starts.end()) - starts.begin());
    }
    const bool has_empty = std::any_of(boxes.begin(), boxes.end(), [](const FftMpiBox& box) { return box.volume() == 0; });
    if (has_empty || i64(grid[0]) * grid[1] * grid[2] != processes) grid[0] = grid[1] = 1, grid[2] = processes;
}

std::vector<FftMpiBox> gather(const FftMpiBox& box, MPI_Comm comm)
{
    int processes;
    mpi_rank_size(&processes, nullptr, comm);
    std::vector<FftMpiBox> boxes(processes);
    MPI_Allgather(&box, sizeof box, MPI_BYTE, boxes.data(), sizeof box, MPI_BYTE, comm);
    return boxes;
}

Plan plan_boxes(Kind kind, const int* in_lo, const int* in_hi, const int* in_order, const int* out_lo, const int* out_hi,
    const int* out_order, const int* kinds, MPI_Comm comm, FftMpiExtOptions options)
{
    if (!is_member(comm)) return nullptr;
    if (!in_order) in_order = natural_order;
    if (!out_order) out_order = natural_order;
    const bool valid = is_permutation(in_order) && is_permutation(out_order) && in_lo && in_hi && out_lo && out_hi &&
                       is_box(in_lo, in_hi) && is_box(out_lo, out_hi) && (kind != Kind::r2r || kinds);
    return handle(or_give_up(comm, [&]() -> FftMpiExtPlan* {
        const PrivateComm own(comm);
        if (!everywhere(own, valid)) return nullptr;  // every process has boxes of its own
        ExtRequest r{
            kind, box_of(in_lo, in_hi, in_order), box_of(out_lo, out_hi, out_order), {}, {}, kinds, {}, own, options.decompose_type};
        const std::vector<FftMpiBox> inputs = gather(r.in, r.comm);
        find_size(inputs, r.in_n);
        find_size(kind == Kind::r2c || kind == Kind::c2r ? gather(r.out, r.comm) : inputs, r.out_n);
        find_grid(inputs, in_order, r.grid);
        return mpi_plan_create_ext(r);
    }));
}

// The grid by which the local_size functions divide an array. They don't talk to other processes, so each reads its own variable.
void find_local_grid(int type, MPI_Comm comm, int (&grid)[3])
{
    int processes;
    mpi_rank_size(&processes, nullptr, comm);
    mpi_default_grid(mpi_decomposition(type), processes, grid);
    if (const char* text = std::getenv("DARODIV_PROC_GRID")) mpi_read_proc_grid(text, mpi_decomposition(type), processes, grid);
}

// Where the grids differ the boxes overlap or leave gaps. Collective.
bool is_divided_alike(int type, MPI_Comm comm)
{
    int grid[3], me;
    find_local_grid(type, comm, grid);
    const bool alike = same_everywhere(comm, grid);
    mpi_rank_size(nullptr, &me, comm);
    if (!alike && me == 0) std::fputs("Error: DARODIV_PROC_GRID must be the same on all processes\n", stderr);
    return alike;
}

i64 find_local_box(const i64* n, MPI_Comm comm, int type, const int* order, i64* lo, i64* hi)
{
    if (!is_member(comm) || !n || !lo || !hi || !is_permutation(order) || mpi_decomposition(type) == no_plan) return -1;
    if (std::any_of(n, n + 3, [](i64 length) { return length < 1 || length > std::numeric_limits<int>::max(); })) return -1;
    int me, grid[3];
    mpi_rank_size(nullptr, &me, comm);
    find_local_grid(type, comm, grid);
    const int sizes[3] = {int(n[0]), int(n[1]), int(n[2])}, axes[3] = {order[0], order[1], order[2]};
    const FftMpiBox box = mpi_pencil_box(sizes, axes, grid[1], me / grid[2], grid[2], me % grid[2]);
    for (int d = 0; d < 3; ++d) lo[d] = box.axis[d].lo, hi[d] = box.axis[d].hi;
    return box.volume() < too_far ? box.volume() : -1;
}

Plan plan_3d(
    Kind kind, int n0, int n1, int n2, const int* in_order, const int* out_order, const int* kinds, MPI_Comm comm, FftMpiExtOptions options)
{
    if (!is_member(comm)) return nullptr;
    if (!in_order) in_order = natural_order;
    if (!out_order) out_order = natural_order;
    const bool valid = n0 >= 1 && n1 >= 1 && n2 >= 1 && is_permutation(in_order) && is_permutation(out_order) &&
                       mpi_decomposition(options.decompose_type) != no_plan;
    return handle(or_give_up(comm, [&]() -> FftMpiExtPlan* {
        ExtRequest r{kind, {}, {}, {kind == Kind::c2r ? n0 / 2 + 1 : n0, n1, n2}, {kind == Kind::r2c ? n0 / 2 + 1 : n0, n1, n2}, kinds, {},
            PrivateComm(comm), options.decompose_type};
        if (!everywhere(r.comm, valid) || !is_divided_alike(options.decompose_type, r.comm)) return nullptr;
        const auto local_box = [&](const int(&n)[3], const int* order) {
            const i64 size[3] = {n[0], n[1], n[2]};
            i64 lo[3], hi[3];
            find_local_box(size, comm, options.decompose_type, order, lo, hi);
            const int first[3] = {int(lo[0]), int(lo[1]), int(lo[2])}, last[3] = {int(hi[0]), int(hi[1]), int(hi[2])};
            return box_of(first, last, order);
        };
        r.in = local_box(r.in_n, in_order), r.out = local_box(r.out_n, out_order);
        int processes;
        mpi_rank_size(&processes, nullptr, comm);
        mpi_default_grid(mpi_decomposition(options.decompose_type), processes, r.grid);
        return mpi_plan_create_ext(r);
    }));
}

void execute(Plan handle, const Real* in, Real* out, unsigned normalize, int sign)
{
    const FftMpiExtPlan* const plan = record(handle);
    if (!plan || normalize > 1 || (sign != -1 && sign != 1)) return;
    if ((!in && plan->in_box.volume() > 0) || (!out && plan->out_box.volume() > 0)) return;
    or_give_up(plan->comm, [&] { mpi_execute_ext(*plan, in, out, sign, normalize); });
}

}  // namespace

#define NAME(function) VFFT_EXPORT(mpi_##function)

i64 NAME(local_size_transposed_ext)(int rank, const i64* n, MPI_Comm comm, int type, const int* order, i64* lo, i64* hi)
{
    return rank == 3 ? find_local_box(n, comm, type, order ? order : natural_order, lo, hi) : -1;
}
i64 NAME(local_size_ext)(int rank, const i64* n, MPI_Comm comm, int type, i64* lo, i64* hi)
{
    return NAME(local_size_transposed_ext)(rank, n, comm, type, nullptr, lo, hi);
}
i64 NAME(local_size_3d_transposed_ext)(i64 n0, i64 n1, i64 n2, MPI_Comm comm, int type, const int* order, i64* lo, i64* hi)
{
    const i64 n[] = {n0, n1, n2};
    return NAME(local_size_transposed_ext)(3, n, comm, type, order, lo, hi);
}
i64 NAME(local_size_3d_ext)(i64 n0, i64 n1, i64 n2, MPI_Comm comm, int type, i64* lo, i64* hi)
{
    return NAME(local_size_3d_transposed_ext)(n0, n1, n2, comm, type, nullptr, lo, hi);
}

#define BOXES int, const int *in_lo, const int *in_hi, const int *in_order, const int *out_lo, const int *out_hi, const int *out_order
Plan NAME(plan_create)(BOXES, MPI_Comm comm, FftMpiExtOptions options)
{
    return plan_boxes(Kind::c2c, in_lo, in_hi, in_order, out_lo, out_hi, out_order, nullptr, comm, options);
}
Plan NAME(plan_create_r2c)(BOXES, MPI_Comm comm, FftMpiExtOptions options)
{
    return plan_boxes(Kind::r2c, in_lo, in_hi, in_order, out_lo, out_hi, out_order, nullptr, comm, options);
}
Plan NAME(plan_create_c2r)(BOXES, MPI_Comm comm, FftMpiExtOptions options)
{
    return plan_boxes(Kind::c2r, in_lo, in_hi, in_order, out_lo, out_hi, out_order, nullptr, comm, options);
}
Plan NAME(plan_create_r2r)(BOXES, const int* kinds, MPI_Comm comm, FftMpiExtOptions options)
{
    return plan_boxes(Kind::r2r, in_lo, in_hi, in_order, out_lo, out_hi, out_order, kinds, comm, options);
}

#define SHAPE int n0, int n1, int n2, const int *in_order, const int *out_order
Plan NAME(plan_dft_3d_ext)(SHAPE, MPI_Comm comm, FftMpiExtOptions options)
{
    return plan_3d(Kind::c2c, n0, n1, n2, in_order, out_order, nullptr, comm, options);
}
Plan NAME(plan_dft_r2c_3d_ext)(SHAPE, MPI_Comm comm, FftMpiExtOptions options)
{
    return plan_3d(Kind::r2c, n0, n1, n2, in_order, out_order, nullptr, comm, options);
}
Plan NAME(plan_dft_c2r_3d_ext)(SHAPE, MPI_Comm comm, FftMpiExtOptions options)
{
    return plan_3d(Kind::c2r, n0, n1, n2, in_order, out_order, nullptr, comm, options);
}
Plan NAME(plan_r2r_3d_ext)(SHAPE, int kind0, int kind1, int kind2, MPI_Comm comm, FftMpiExtOptions options)
{
    const int kinds[] = {kind0, kind1, kind2};
    return plan_3d(Kind::r2r, n0, n1, n2, in_order, out_order, kinds, comm, options);
}

void VFFT_EXPORT(destroy_plan_ext)(Plan plan) { delete record(plan); }

#define CALL Plan plan, const Real *in, Real *out, unsigned normalize
void NAME(execute_dft_ext)(CALL, int sign) { execute(plan, in, out, normalize, sign); }
void NAME(execute_dft_r2c_ext)(CALL) { execute(plan, in, out, normalize, -1); }
void NAME(execute_dft_c2r_ext)(CALL) { execute(plan, in, out, normalize, 1); }
void NAME(execute_r2r_ext)(CALL) { execute(plan, in, out, normalize, -1); }
void NAME(forward_c2c)(CALL) { execute(plan, in, out, normalize, -1); }
void NAME(backward_c2c)(CALL) { execute(plan, in, out, normalize, 1); }
void NAME(forward_r2c)(CALL) { execute(plan, in, out, normalize, -1); }
void NAME(backward_c2r)(CALL) { execute(plan, in, out, normalize, 1); }

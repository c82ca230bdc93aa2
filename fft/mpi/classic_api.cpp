// The exported functions of the classic distributed transforms: local sizes, planning, execution, and their twins that take
// Fortran communicators.
#include <algorithm>
#include <numeric>

#include "fft/mpi/classic_plan.hpp"
#include "include/vfft_mpi.h"

using namespace VFFT;

namespace {

using Plan = VFFT_EXPORT(plan);
using Complex = VFFT_EXPORT(complex);

bool mpi_check_local_size_args(int rank, const i64* n, i64 howmany, MPI_Comm comm)
{
    if (!n || rank < 1 || rank > max_rank || *std::min_element(n, n + rank) < 1 || howmany < 1) return false;
    return std::accumulate(n, n + rank, multiply(howmany, 1), multiply) < too_far && is_member(comm);
}

void set(i64* to, i64 value)
{
    if (to) *to = value;
}

Plan handle(FftPlan* plan) { return reinterpret_cast<Plan>(plan); }

bool are_kinds(const unsigned* kinds, const i64* n, int rank)
{
    for (int d = 0; d < rank; ++d)
        if (kinds[d] > u32(R2rKind::rodft11) || (kinds[d] == u32(R2rKind::redft00) && n[d] == 1)) return false;
    return true;
}

// One process that knows of a wrong argument has to say so to the others, unless it has no communicator for that.
Plan plan_together(FftPlan* (*build)(const ClassicRequest&, bool), const ClassicRequest& r, bool is_valid)
{
    if (!is_member(r.comm)) return nullptr;
    is_valid = is_valid && mpi_check_local_size_args(r.rank, r.n, r.howmany, r.comm) && r.rank <= 3;
    return handle(or_give_up(r.comm, [&] { return build(r, is_valid); }));
}

Plan plan_classic(const ClassicRequest& r, bool is_valid) { return plan_together(mpi_plan_build_classic, r, is_valid); }

// The plan of an ordinary transform where one process has all data in the usual layout, so that nothing is exchanged. Null: it isn't so.
template <class Planner> Plan plan_serial(int rank, const i64* n, i64 howmany, MPI_Comm comm, unsigned flags, Planner planner)
{
    int processes = 0, lengths[max_rank];
    if (rank < 2 || !mpi_check_local_size_args(rank, n, howmany, comm) || !fits_int(n, rank) || !fits_int(&howmany, 1)) return nullptr;
    mpi_rank_size(&processes, nullptr, comm);
    if (processes != 1 || flags & layout_flags) return nullptr;
    std::copy_n(n, rank, lengths);
    return planner(lengths, int(howmany));
}

}  // namespace

#define NAME(function) VFFT_EXPORT(mpi_##function)

// ---- Local sizes ----

i64 NAME(local_size_many_transposed)(int rank, const i64* n, i64 howmany, i64 block0, i64 block1, MPI_Comm comm, i64* local_n0,
    i64* local_0_start, i64* local_n1, i64* local_1_start)
{
    if (rank == 1 || !mpi_check_local_size_args(rank, n, howmany, comm)) return -1;
    int processes, me;
    mpi_rank_size(&processes, &me, comm);
    const Slabs a = mpi_slab_blocks(n[0], block0, processes), b = mpi_slab_blocks(n[1], block1, processes);
    const bool has_blocks = block0 > 0 || block1 > 0;
    const i64 matrix = multiply(multiply(a.largest(), b.largest()), has_blocks ? std::max(a.last, b.last) + 1 : processes);
    const i64 size = std::accumulate(n + 2, n + rank, multiply(matrix, howmany), multiply);
    if (size >= too_far) return -1;
    set(local_n0, a.rows(me)), set(local_0_start, a.start(me));
    set(local_n1, b.rows(me)), set(local_1_start, b.start(me));
    return size;
}

i64 NAME(local_size_many)(int rank, const i64* n, i64 howmany, i64 block0, MPI_Comm comm, i64* local_n0, i64* local_0_start)
{
    return NAME(local_size_many_transposed)(rank, n, howmany, block0, 0, comm, local_n0, local_0_start, nullptr, nullptr);
}

i64 NAME(local_size_transposed)(int rank, const i64* n, MPI_Comm comm, i64* local_n0, i64* local_0_start, i64* local_n1, i64* local_1_start)
{
    return NAME(local_size_many_transposed)(rank, n, 1, 0, 0, comm, local_n0, local_0_start, local_n1, local_1_start);
}

i64 NAME(local_size)(int rank, const i64* n, MPI_Comm comm, i64* local_n0, i64* local_0_start)
{
    return NAME(local_size_many)(rank, n, 1, 0, comm, local_n0, local_0_start);
}

i64 NAME(local_size_2d)(i64 n0, i64 n1, MPI_Comm comm, i64* local_n0, i64* local_0_start)
{
    return NAME(local_size_2d_transposed)(n0, n1, comm, local_n0, local_0_start, nullptr, nullptr);
}

i64 NAME(local_size_2d_transposed)(i64 n0, i64 n1, MPI_Comm comm, i64* local_n0, i64* local_0_start, i64* local_n1, i64* local_1_start)
{
    const i64 n[] = {n0, n1};
    return NAME(local_size_transposed)(2, n, comm, local_n0, local_0_start, local_n1, local_1_start);
}

i64 NAME(local_size_3d)(i64 n0, i64 n1, i64 n2, MPI_Comm comm, i64* local_n0, i64* local_0_start)
{
    return NAME(local_size_3d_transposed)(n0, n1, n2, comm, local_n0, local_0_start, nullptr, nullptr);
}

i64 NAME(local_size_3d_transposed)(
    i64 n0, i64 n1, i64 n2, MPI_Comm comm, i64* local_n0, i64* local_0_start, i64* local_n1, i64* local_1_start)
{
    const i64 n[] = {n0, n1, n2};
    return NAME(local_size_transposed)(3, n, comm, local_n0, local_0_start, local_n1, local_1_start);
}

// A length that can't be split has no layout: 1, and nothing is written.
i64 NAME(local_size_many_1d)(
    i64 n0, i64 howmany, MPI_Comm comm, int sign, unsigned flags, i64* local_ni, i64* local_i_start, i64* local_no, i64* local_o_start)
{
    if (!mpi_check_local_size_args(1, &n0, howmany, comm)) return -1;
    int processes, me;
    mpi_rank_size(&processes, &me, comm);
    i64 a, b;
    const i64 m = mpi_split_1d(n0, processes, sign, &a, &b);
    if (m == 0) return 1;
    const i64 first = m * b, second = n0 / m * a;  // elements per process before and after an exchange
    const auto share = [&](i64 block, i64* count, i64* start) {
        const i64 begin = std::min(n0, me * block), end = std::min(n0, begin + block);
        set(count, end - begin);
        set(start, end > begin ? begin : 0);
    };
    share(flags & scrambled_in ? second : first, local_ni, local_i_start);
    share(flags & scrambled_out ? first : second, local_no, local_o_start);
    return a * b * processes * howmany;
}

i64 NAME(local_size_1d)(
    i64 n0, MPI_Comm comm, int sign, unsigned flags, i64* local_ni, i64* local_i_start, i64* local_no, i64* local_o_start)
{
    return NAME(local_size_many_1d)(n0, 1, comm, sign, flags, local_ni, local_i_start, local_no, local_o_start);
}

void NAME(split_world)(const int* n, const int* p, int* lo, int* hi)
{
    if (!n || !p || !lo || !hi || *std::min_element(n, n + 3) < 1 || *std::min_element(p, p + 3) < 1) return;
    for (int r = 0; r < p[0] * p[1] * p[2]; ++r) {
        const int at[] = {r / (p[1] * p[2]), r % (p[1] * p[2]) / p[2], r % p[2]};
        for (int d = 0; d < 3; ++d) {
            const Range part = mpi_split_range(at[d], n[d], p[d]);
            lo[3 * r + d] = part.lo, hi[3 * r + d] = part.hi;
        }
    }
}

// ---- Planning ----

Plan NAME(plan_many_dft)(
    int rank, const i64* n, i64 howmany, i64 block, i64 tblock, Complex* in, Complex* out, MPI_Comm comm, int sign, unsigned flags)
{
    const bool is_valid = sign == -1 || sign == 1;
    const Plan serial = plan_serial(rank, n, howmany, comm, flags, [&](const int* lengths, int h) {
        return VFFT_EXPORT(plan_many_dft)(rank, lengths, h, in, nullptr, h, 1, out, nullptr, h, 1, sign, flags);
    });
    if (serial) return serial;
    return plan_classic({Kind::c2c, rank, n, howmany, block, tblock, in, out, comm, sign, flags, nullptr}, is_valid);
}

Plan NAME(plan_many_dft_r2c)(
    int rank, const i64* n, i64 howmany, i64 block, i64 tblock, Real* in, Complex* out, MPI_Comm comm, unsigned flags)
{
    const bool is_valid = rank != 1 && !(rank == 2 && flags & transposed_in);
    return plan_classic({Kind::r2c, rank, n, howmany, block, tblock, in, out, comm, -1, flags, nullptr}, is_valid);
}

Plan NAME(plan_many_dft_c2r)(
    int rank, const i64* n, i64 howmany, i64 block, i64 tblock, Complex* in, Real* out, MPI_Comm comm, unsigned flags)
{
    const bool is_valid = rank != 1 && !(flags & preserve_input) && !(rank == 2 && flags == transposed_out);
    return plan_classic({Kind::c2r, rank, n, howmany, block, tblock, in, out, comm, 1, flags, nullptr}, is_valid);
}

Plan NAME(plan_many_r2r)(
    int rank, const i64* n, i64 howmany, i64 block, i64 tblock, Real* in, Real* out, MPI_Comm comm, const unsigned* kinds, unsigned flags)
{
    const bool is_valid = rank >= 2 && rank <= max_rank && n && kinds && are_kinds(kinds, n, rank);
    const Plan serial = plan_serial(rank, n, howmany, comm, flags, [&](const int* lengths, int h) {
        return is_valid ? VFFT_EXPORT(plan_many_r2r)(rank, lengths, h, in, nullptr, h, 1, out, nullptr, h, 1, kinds, flags) : nullptr;
    });
    if (serial) return serial;
    return plan_classic({Kind::r2r, rank, n, howmany, block, tblock, in, out, comm, -1, flags, kinds}, is_valid);
}

Plan NAME(plan_many_transpose)(i64 n0, i64 n1, i64 howmany, i64 block0, i64 block1, Real* in, Real* out, MPI_Comm comm, unsigned flags)
{
    const i64 n[] = {n0, n1};
    const bool is_valid = flags != transposed_in && flags != transposed_out;
    return plan_together(mpi_plan_build_transpose, {Kind::r2r, 2, n, howmany, block0, block1, in, out, comm, -1, flags, nullptr}, is_valid);
}

// The short forms: one transform, evenly divided.
Plan NAME(plan_transpose)(i64 n0, i64 n1, Real* in, Real* out, MPI_Comm comm, unsigned flags)
{
    return NAME(plan_many_transpose)(n0, n1, 1, 0, 0, in, out, comm, flags);
}

Plan NAME(plan_dft)(int rank, const i64* n, Complex* in, Complex* out, MPI_Comm comm, int sign, unsigned flags)
{
    return NAME(plan_many_dft)(rank, n, 1, 0, 0, in, out, comm, sign, flags);
}
Plan NAME(plan_dft_1d)(i64 n0, Complex* in, Complex* out, MPI_Comm comm, int sign, unsigned flags)
{
    return NAME(plan_dft)(1, &n0, in, out, comm, sign, flags);
}
Plan NAME(plan_dft_2d)(i64 n0, i64 n1, Complex* in, Complex* out, MPI_Comm comm, int sign, unsigned flags)
{
    const i64 n[] = {n0, n1};
    return NAME(plan_dft)(2, n, in, out, comm, sign, flags);
}
Plan NAME(plan_dft_3d)(i64 n0, i64 n1, i64 n2, Complex* in, Complex* out, MPI_Comm comm, int sign, unsigned flags)
{
    const i64 n[] = {n0, n1, n2};
    return NAME(plan_dft)(3, n, in, out, comm, sign, flags);
}

Plan NAME(plan_dft_r2c)(int rank, const i64* n, Real* in, Complex* out, MPI_Comm comm, unsigned flags)
{
    return NAME(plan_many_dft_r2c)(rank, n, 1, 0, 0, in, out, comm, flags);
}
Plan NAME(plan_dft_r2c_2d)(i64 n0, i64 n1, Real* in, Complex* out, MPI_Comm comm, unsigned flags)
{
    const i64 n[] = {n0, n1};
    return NAME(plan_dft_r2c)(2, n, in, out, comm, flags);
}
Plan NAME(plan_dft_r2c_3d)(i64 n0, i64 n1, i64 n2, Real* in, Complex* out, MPI_Comm comm, unsigned flags)
{
    const i64 n[] = {n0, n1, n2};
    return NAME(plan_dft_r2c)(3, n, in, out, comm, flags);
}

Plan NAME(plan_dft_c2r)(int rank, const i64* n, Complex* in, Real* out, MPI_Comm comm, unsigned flags)
{
    return NAME(plan_many_dft_c2r)(rank, n, 1, 0, 0, in, out, comm, flags);
}
Plan NAME(plan_dft_c2r_2d)(i64 n0, i64 n1, Complex* in, Real* out, MPI_Comm comm, unsigned flags)
{
    const i64 n[] = {n0, n1};
    return NAME(plan_dft_c2r)(2, n, in, out, comm, flags);
}
Plan NAME(plan_dft_c2r_3d)(i64 n0, i64 n1, i64 n2, Complex* in, Real* out, MPI_Comm comm, unsigned flags)
{
    const i64 n[] = {n0, n1, n2};
    return NAME(plan_dft_c2r)(3, n, in, out, comm, flags);
}

Plan NAME(plan_r2r)(int rank, const i64* n, Real* in, Real* out, MPI_Comm comm, const unsigned* kinds, unsigned flags)
{
    return NAME(plan_many_r2r)(rank, n, 1, 0, 0, in, out, comm, kinds, flags);
}
Plan NAME(plan_r2r_2d)(i64 n0, i64 n1, Real* in, Real* out, MPI_Comm comm, unsigned kind0, unsigned kind1, unsigned flags)
{
    const i64 n[] = {n0, n1};
    const unsigned kinds[] = {kind0, kind1};
    return NAME(plan_r2r)(2, n, in, out, comm, kinds, flags);
}
Plan NAME(plan_r2r_3d)(
    i64 n0, i64 n1, i64 n2, Real* in, Real* out, MPI_Comm comm, unsigned kind0, unsigned kind1, unsigned kind2, unsigned flags)
{
    const i64 n[] = {n0, n1, n2};
    const unsigned kinds[] = {kind0, kind1, kind2};
    return NAME(plan_r2r)(3, n, in, out, comm, kinds, flags);
}

// ---- Execution: a distributed plan is an ordinary one ----

namespace {

void execute(Plan plan, const void* in, void* out)
{
    if (plan && in && out) reinterpret_cast<const FftPlan*>(plan)->run(in, out);
}

}  // namespace

void NAME(execute_dft)(const Plan plan, Complex* in, Complex* out) { execute(plan, in, out); }
void NAME(execute_dft_r2c)(const Plan plan, Real* in, Complex* out) { execute(plan, in, out); }
void NAME(execute_dft_c2r)(const Plan plan, Complex* in, Real* out) { execute(plan, in, out); }
void NAME(execute_r2r)(const Plan plan, Real* in, Real* out) { execute(plan, in, out); }

void NAME(init)() {}
void NAME(cleanup)() {}
void NAME(gather_wisdom)(MPI_Comm) {}
void NAME(broadcast_wisdom)(MPI_Comm) {}

// ---- For Fortran 2003: the same functions, with the communicator as an integer ----

#define F03(function, parameters, ...) \
    auto VFFT_EXPORT(mpi_##function##_f03) parameters->decltype(NAME(function)(__VA_ARGS__)) { return NAME(function)(__VA_ARGS__); }
#define COMM MPI_Comm_f2c(comm)

F03(local_size_many_transposed,
    (int rank, const i64* n, i64 howmany, i64 block0, i64 block1, MPI_Fint comm, i64* local_n0, i64* local_0_start, i64* local_n1,
        i64* local_1_start),
    rank, n, howmany, block0, block1, COMM, local_n0, local_0_start, local_n1, local_1_start)
F03(local_size_many, (int rank, const i64* n, i64 howmany, i64 block0, MPI_Fint comm, i64* local_n0, i64* local_0_start), rank, n, howmany,
    block0, COMM, local_n0, local_0_start)
F03(local_size_transposed, (int rank, const i64* n, MPI_Fint comm, i64* local_n0, i64* local_0_start, i64* local_n1, i64* local_1_start),
    rank, n, COMM, local_n0, local_0_start, local_n1, local_1_start)
F03(local_size, (int rank, const i64* n, MPI_Fint comm, i64* local_n0, i64* local_0_start), rank, n, COMM, local_n0, local_0_start)
F03(local_size_many_1d,
    (i64 n0, i64 howmany, MPI_Fint comm, int sign, unsigned flags, i64* local_ni, i64* local_i_start, i64* local_no, i64* local_o_start),
    n0, howmany, COMM, sign, flags, local_ni, local_i_start, local_no, local_o_start)
F03(local_size_1d, (i64 n0, MPI_Fint comm, int sign, unsigned flags, i64* local_ni, i64* local_i_start, i64* local_no, i64* local_o_start),
    n0, COMM, sign, flags, local_ni, local_i_start, local_no, local_o_start)
F03(local_size_2d, (i64 n0, i64 n1, MPI_Fint comm, i64* local_n0, i64* local_0_start), n0, n1, COMM, local_n0, local_0_start)
F03(local_size_2d_transposed, (i64 n0, i64 n1, MPI_Fint comm, i64* local_n0, i64* local_0_start, i64* local_n1, i64* local_1_start), n0, n1,
    COMM, local_n0, local_0_start, local_n1, local_1_start)
F03(local_size_3d, (i64 n0, i64 n1, i64 n2, MPI_Fint comm, i64* local_n0, i64* local_0_start), n0, n1, n2, COMM, local_n0, local_0_start)
F03(local_size_3d_transposed, (i64 n0, i64 n1, i64 n2, MPI_Fint comm, i64* local_n0, i64* local_0_start, i64* local_n1, i64* local_1_start),
    n0, n1, n2, COMM, local_n0, local_0_start, local_n1, local_1_start)
F03(plan_many_transpose, (i64 n0, i64 n1, i64 howmany, i64 block0, i64 block1, Real* in, Real* out, MPI_Fint comm, unsigned flags), n0, n1,
    howmany, block0, block1, in, out, COMM, flags)
F03(plan_transpose, (i64 n0, i64 n1, Real* in, Real* out, MPI_Fint comm, unsigned flags), n0, n1, in, out, COMM, flags)
F03(plan_many_dft,
    (int rank, const i64* n, i64 howmany, i64 block, i64 tblock, Complex* in, Complex* out, MPI_Fint comm, int sign, unsigned flags), rank,
    n, howmany, block, tblock, in, out, COMM, sign, flags)
F03(plan_dft, (int rank, const i64* n, Complex* in, Complex* out, MPI_Fint comm, int sign, unsigned flags), rank, n, in, out, COMM, sign,
    flags)
F03(plan_dft_1d, (i64 n0, Complex* in, Complex* out, MPI_Fint comm, int sign, unsigned flags), n0, in, out, COMM, sign, flags)
F03(plan_dft_2d, (i64 n0, i64 n1, Complex* in, Complex* out, MPI_Fint comm, int sign, unsigned flags), n0, n1, in, out, COMM, sign, flags)
F03(plan_dft_3d, (i64 n0, i64 n1, i64 n2, Complex* in, Complex* out, MPI_Fint comm, int sign, unsigned flags), n0, n1, n2, in, out, COMM,
    sign, flags)
F03(plan_many_r2r,
    (int rank, const i64* n, i64 howmany, i64 block, i64 tblock, Real* in, Real* out, MPI_Fint comm, const unsigned* kinds, unsigned flags),
    rank, n, howmany, block, tblock, in, out, COMM, kinds, flags)
F03(plan_r2r, (int rank, const i64* n, Real* in, Real* out, MPI_Fint comm, const unsigned* kinds, unsigned flags), rank, n, in, out, COMM,
    kinds, flags)
F03(plan_r2r_2d, (i64 n0, i64 n1, Real* in, Real* out, MPI_Fint comm, unsigned kind0, unsigned kind1, unsigned flags), n0, n1, in, out,
    COMM, kind0, kind1, flags)
F03(plan_r2r_3d,
    (i64 n0, i64 n1, i64 n2, Real* in, Real* out, MPI_Fint comm, unsigned kind0, unsigned kind1, unsigned kind2, unsigned flags), n0, n1,
    n2, in, out, COMM, kind0, kind1, kind2, flags)
F03(plan_many_dft_r2c, (int rank, const i64* n, i64 howmany, i64 block, i64 tblock, Real* in, Complex* out, MPI_Fint comm, unsigned flags),
    rank, n, howmany, block, tblock, in, out, COMM, flags)
F03(plan_dft_r2c, (int rank, const i64* n, Real* in, Complex* out, MPI_Fint comm, unsigned flags), rank, n, in, out, COMM, flags)
F03(plan_dft_r2c_2d, (i64 n0, i64 n1, Real* in, Complex* out, MPI_Fint comm, unsigned flags), n0, n1, in, out, COMM, flags)
F03(plan_dft_r2c_3d, (i64 n0, i64 n1, i64 n2, Real* in, Complex* out, MPI_Fint comm, unsigned flags), n0, n1, n2, in, out, COMM, flags)
F03(plan_many_dft_c2r, (int rank, const i64* n, i64 howmany, i64 block, i64 tblock, Complex* in, Real* out, MPI_Fint comm, unsigned flags),
    rank, n, howmany, block, tblock, in, out, COMM, flags)
F03(plan_dft_c2r, (int rank, const i64* n, Complex* in, Real* out, MPI_Fint comm, unsigned flags), rank, n, in, out, COMM, flags)
F03(plan_dft_c2r_2d, (i64 n0, i64 n1, Complex* in, Real* out, MPI_Fint comm, unsigned flags), n0, n1, in, out, COMM, flags)
F03(plan_dft_c2r_3d, (i64 n0, i64 n1, i64 n2, Complex* in, Real* out, MPI_Fint comm, unsigned flags), n0, n1, n2, in, out, COMM, flags)

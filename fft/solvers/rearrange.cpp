// Transforms of rank 0, which only move numbers: from one layout to another, within an array or between two.
#include <algorithm>

#include "fft/core/move.hpp"

namespace VFFT {
namespace {

bool only_moves(const FftPlan& plan) { return plan.rank == 0 && !plan.split && (plan.kind == Kind::c2c || plan.kind == Kind::r2r); }

bool is_transpose(const FftPlan& plan) { return plan.howmany_rank == 2 && plan.howmany[1].is == 1 && plan.howmany[0].os == 1; }

template <class T> void execute_copy(const FftPlan& plan, const T* in, T* out)
{
    if (in != out) copy_nd(in, out, plan.howmany, plan.howmany_rank);
}

template <class T> void execute_transpose(const FftPlan& plan, const T* in, T* out)
{
    transpose(in, out, plan.howmany[0].n, plan.howmany[1].n, plan.howmany[0].is, plan.howmany[1].os);
}

// Within the array: each block changes places with its mirror image, by way of `aside`.
template <class T> void execute_square_transpose(const FftPlan& plan, const T* in, T* out)
{
    if (in != out) return execute_transpose(plan, in, out);
    constexpr i64 side = 16;
    T aside[side * side];
    const i64 n = plan.howmany[0].n, row = plan.howmany[0].is;
    for (i64 i = 0; i < n; i += side)
        for (i64 j = 0; j <= i; j += side) {
            const i64 rows = std::min(side, n - i), cols = std::min(side, n - j);
            T *const block = out + i * row + j, *const mirror = out + j * row + i;
            transpose(block, aside, rows, cols, row, side);
            if (i != j) transpose(mirror, block, cols, rows, row, row);
            copy_2d(aside, mirror, cols, rows, side, row);
        }
}

}  // namespace

// Other layouts within one array are set aside by the planner.
bool solve_problem_rearrange_inplace(FftPlan& plan)
{
    if (!only_moves(plan) || !plan.in_place() || !is_transpose(plan)) return false;
    const auto [rows, from_row, from_column] = plan.howmany[0];
    const auto [cols, to_column, to_row] = plan.howmany[1];
    if (rows != cols || from_row != to_row) return false;
    if (plan.kind == Kind::c2c) plan.install<execute_square_transpose<Cpx>>("execute_trans_cpx_square_matrix");
    else plan.install<execute_square_transpose<Real>>("execute_trans_fp_square_matrix");
    return true;
}

bool solve_problem_rearrange_outplace(FftPlan& plan)
{
    const bool complex = plan.kind == Kind::c2c, transposes = is_transpose(plan);
    if (!only_moves(plan)) return false;
    if (complex && transposes) plan.install<execute_transpose<Cpx>>("execute_trans_cpx");
    else if (complex) plan.install<execute_copy<Cpx>>("execute_copy_cpx");
    else if (transposes) plan.install<execute_transpose<Real>>("execute_trans_fp");
    else plan.install<execute_copy<Real>>("execute_copy_fp");
    return true;
}

}  // namespace VFFT

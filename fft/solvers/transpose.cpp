// Batches that are rows before and columns after, or the other way round. Where a column spans more than the cache holds, a few
// transforms at a time are transposed, so that memory is read and written by whole cache lines.
#include "fft/codelets/passes/pointwise.hpp"
#include "fft/core/move.hpp"
#include "fft/core/together.hpp"

namespace VFFT {
namespace {

bool is_batch(const FftPlan& plan, Kind kind) { return plan.kind == kind && !plan.split && plan.is_batch_1d(); }
bool is_far(i64 n, i64 stride) { return n * stride * i64(sizeof(Cpx)) > by_precision(131071, 262143, 262143); }

// Within one array, nothing may be written before the last member is read.
i64 choose_block(const FftPlan& plan)
{
    const i64 howmany = plan.howmany[0].n;
    return plan.in_place() ? howmany : std::min(howmany, most_side_by_side(plan.dims[0].n));
}

void execute_rows_to_columns(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    Cpx* const panel = scratch;
    const i64 n = plan.dims[0].n, howmany = plan.howmany[0].n, block = choose_block(plan);
    for (i64 i = 0; i < howmany; i += block) {
        const i64 count = std::min(block, howmany - i);
        const Cpx* rows = in + i * plan.howmany[0].is;
        if (plan.rotate) {
            multiply(rows, plan.rotate + i * n, panel, count * n);
            rows = panel;
        }
        plan.children[count < block].run(rows, panel);
        transpose(panel, out + i, count, n, n, plan.dims[0].os);
    }
}

void execute_columns_to_rows(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const i64 n = plan.dims[0].n, howmany = plan.howmany[0].n, row = plan.howmany[0].os, block = choose_block(plan);
    for (i64 i = 0; i < howmany; i += block) {
        const i64 count = std::min(block, howmany - i);
        Cpx* const rows = out + i * row;
        transpose(in + i, rows, n, count, plan.dims[0].is, row);
        plan.children[count < block].run(rows, rows);
    }
}

// Children for whole blocks of rows and, if some are left over, for a smaller one.
bool plan_rows(FftPlan& plan, i64 in_row, i64 out_row, const void* in, void* out)
{
    const i64 n = plan.dims[0].n, block = choose_block(plan), rest = plan.howmany[0].n % block;
    if (!fft_plan_create_children(plan, rest ? 2 : 1)) return false;
    for (int k = 0; k < plan.child_count; ++k) {
        Problem& rows = child(plan, k).as(Kind::c2c, plan.sign).shape({n, 1, 1}).batch({k == 0 ? block : rest, in_row, out_row});
        rows.on(in, out).rotate = nullptr;
    }
    return fft_plan_children(plan);
}

}  // namespace

bool solve_problem_dft_many_transpose(FftPlan& plan)
{
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, idist, odist] = plan.howmany[0];
    if (!is_batch(plan, Kind::c2c) || idist != 1 || os != 1 || odist < n || !is_far(n, is)) return false;
    plan.install<execute_columns_to_rows>("execute_many_transpose");
    return plan_rows(plan, odist, odist, plan.out, plan.out);
}

// Rows that begin one number apart are neighbours already.
bool solve_problem_dft_many_post_transpose(FftPlan& plan)
{
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, idist, odist] = plan.howmany[0];
    if (!is_batch(plan, Kind::c2c) || is != 1 || idist == 1 || odist != 1 || !is_far(n, os)) return false;
    plan.install<execute_rows_to_columns>("execute_many_post_transpose");
    return plan.create_work(choose_block(plan) * n * sizeof(Cpx)) && plan_rows(plan, idist, n, plan.in, plan.work);
}

// The second half of a large transform.
bool solve_problem_dft_many_transpose_rotate(FftPlan& plan)
{
    const i64 n = plan.dims[0].n;
    if (!is_batch(plan, Kind::rotated_rows)) return false;
    plan.install<execute_rows_to_columns>("execute_many_transpose_rotate");
    return plan.create_work(choose_block(plan) * n * sizeof(Cpx)) && plan_rows(plan, n, n, plan.work, plan.work);
}

}  // namespace VFFT

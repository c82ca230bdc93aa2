// Batches: many transforms of one shape. Neighbours, whose elements lie side by side, go side by side through every codelet: then
// a vector holds the same element of several transforms. Other batches are loops over smaller ones.
#include <algorithm>

#include "fft/codelets/complex/batches.hpp"
#include "fft/core/move.hpp"
#include "fft/core/stages.hpp"
#include "fft/core/together.hpp"

namespace VFFT {
namespace {

void execute_many_reset(const FftPlan& plan, const void* in, void* out) { plan.children[0].run(in, out); }

void execute_many(const FftPlan& plan, const char* in, char* out)
{
    const Dimension& loop = plan.howmany[0];
    const i64 in_step = loop.is * plan.in_bytes(), out_step = loop.os * plan.out_bytes();
    for (i64 i = 0; i < loop.n; ++i) plan.children[0].run(in + i * in_step, out + i * out_step);
}

void execute_nop(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    if (in != out) copy_nd(in, out, plan.howmany, plan.howmany_rank);
}

// ---- Neighbours ----

void execute_neighbours_directly(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const auto& stage = plan.get_data<FftStage>();
    stage.codelet(&stage, in, out);
}

// Blocks of neighbours, and a smaller one at the end.
void execute_neighbours(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const i64 howmany = plan.howmany[0].n, block = plan.children[0].howmany[0].n;
    i64 i = 0;
    for (; i + block <= howmany; i += block) plan.children[0].run(in + i, out + i);
    if (i < howmany) plan.children[1].run(in + i, out + i);
}

// One codelet for the whole length. That of radix 64 is slower than two stages: it does not fit the registers.
template <class Fn> Fn find_one_codelet(const FftPlan& plan, const Codelets<Fn>& codelets)
{
    return plan.dims[0].n != 64 || plan.measure ? codelets.find(plan.dims[0].n, plan.sign) : nullptr;
}

bool solve_neighbours_directly(FftPlan& plan, const Codelets<StageFn>& codelets, const char* executor)
{
    const auto [n, is, os] = plan.dims[0];
    const StageFn codelet = has_neighbours(plan) ? find_one_codelet(plan, codelets) : nullptr;
    FftStage* const stage = codelet ? plan.create_data<FftStage>() : nullptr;
    if (!stage) return false;
    *stage = {codelet, 1, 1, u64(is), u64(os), nullptr, u64(n), plan.sign, u64(plan.howmany[0].n)};
    plan.install<execute_neighbours_directly>(executor);
    return true;
}

// ---- Transforms that lie apart ----

void execute_apart(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Dimension &transform = plan.dims[0], &loop = plan.howmany[0];
    plan.get_data<BatchFn>()({loop.n, loop.is, loop.os}, in, out, transform.is, transform.os);
}

}  // namespace

// A batch of one transform, or of none: then a transform within the array does no harm.
bool solve_problem_many_reset(FftPlan& plan)
{
    if (plan.split || plan.kind == Kind::rotated_rows || plan.howmany_rank != 1 || plan.howmany[0].n > 1) return false;
    if (!fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).single();
    plan.install<execute_many_reset>("execute_many_reset");
    return fft_plan_children(plan);
}

bool solve_problem_nop(FftPlan& plan)
{
    if (plan.kind != Kind::c2c || plan.split || plan.rank != 1 || plan.dims[0].n != 1) return false;
    plan.install<execute_nop>("execute_nop");
    return true;
}

bool solve_problem_c2c_many_block_col_col(FftPlan& plan)
{
    if (!has_neighbours(plan) || find_one_codelet(plan, sve_first_group)) return false;
    const i64 howmany = plan.howmany[0].n, most = most_side_by_side(plan.dims[0].n);
    if (howmany <= most) return false;
    const i64 blocks = (howmany + most - 1) / most, equal = (howmany + blocks - 1) / blocks;
    const i64 block = (equal + in_cache_lines - 1) / in_cache_lines * in_cache_lines, rest = howmany % block;
    if (!fft_plan_create_children(plan, rest ? 2 : 1)) return false;
    child(plan, 0).batch({block, 1, 1});
    if (rest) child(plan, 1).batch({rest, 1, 1});
    plan.install<execute_neighbours>("execute_c2c_many_block_col_col_parallel");
    if (rest != 1) return fft_plan_children(plan);
    // The planner would send a single one through other stages, and its last bits would tell how the batch was cut.
    child(plan, 1).howmany_rank = 1, child(plan, 1).howmany[0] = {1, 1, 1};
    return fft_planner_plan(plan.children[0]) && plan_with(plan.children[1], "solve_problem_c2c_1d_sve");
}

bool solve_problem_c2c_many_direct_parallel_sve(FftPlan& plan)
{
    return solve_neighbours_directly(plan, sve_first_group, "execute_c2c_many_direct_parallel_sve");
}

bool solve_problem_c2c_many_direct_parallel_neon(FftPlan& plan)
{
    return solve_neighbours_directly(plan, neon_first_group, "execute_c2c_many_direct_parallel_neon");
}

bool solve_problem_c2c_many_direct_assemble_neon(FftPlan& plan)
{
    if (plan.kind != Kind::c2c || plan.split || !plan.is_batch_1d() || (plan.howmany[0].is == 1 && plan.howmany[0].os == 1)) return false;
    const BatchFn codelet = find_one_codelet(plan, neon_batched);
    BatchFn* const data = codelet ? plan.create_data<BatchFn>() : nullptr;
    if (!data) return false;
    *data = codelet;
    plan.install<execute_apart>("execute_c2c_many_direct_assemble_neon");
    return true;
}

// One loop less. Neighbours that go side by side are left to the solver of chains.
bool solve_problem_dft_many(FftPlan& plan)
{
    const bool real = plan.kind == Kind::r2c || plan.kind == Kind::c2r;
    const bool any = real || plan.kind == Kind::c2c || plan.kind == Kind::r2r || plan.kind == Kind::upsampling_row;
    if (!any || plan.split || plan.rank < 1 || plan.howmany_rank < 1 || goes_side_by_side(plan)) return false;
    if (!fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).batch(plan.howmany + 1, plan.howmany_rank - 1);
    plan.install<execute_many>("execute_many");
    return fft_plan_children(plan);
}

}  // namespace VFFT

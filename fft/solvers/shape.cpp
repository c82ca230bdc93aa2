// Transforms of several dimensions, taken apart into batches of fewer.
#include <algorithm>

#include "fft/core/plan.hpp"

namespace VFFT {
namespace {

void execute_multidimension(const FftPlan& plan, const void* in, void* out)
{
    plan.children[0].run(in, out);
    plan.children[1].run(out, out);
}

}  // namespace

// First all dimensions but the outermost, once for each of its indices; then the outermost one within the output. Only
// complex-to-real transforms need the reverse order.
bool solve_problem_multidimension(FftPlan& plan)
{
    if (plan.split || plan.kind == Kind::c2r || is_scaled(plan.kind) || plan.howmany_rank != 0 || plan.rank < 2) return false;
    if (!fft_plan_create_children(plan, 2)) return false;
    const int inner = plan.rank - 1;
    Problem& rows = child(plan, 0).shape(plan.dims + 1, inner).batch(plan.dims[0]);
    for (int d = 0; d < inner; ++d) rows.kinds[d] = plan.kinds[d + 1];

    const auto within_output = [](Dimension d) { return Dimension{d.n, d.os, d.os}; };
    Dimension loops[max_rank];
    std::transform(plan.dims + 1, plan.dims + plan.rank, loops, within_output);
    if (plan.kind == Kind::r2c) loops[inner - 1].n = plan.last().n / 2 + 1;
    Problem& columns = child(plan, 1).shape(within_output(plan.dims[0])).batch(loops, inner).on(plan.out, plan.out);
    if (plan.kind == Kind::r2c) columns.kind = Kind::c2c;
    plan.install<execute_multidimension>("execute_multidimension");
    return fft_plan_children(plan);
}

}  // namespace VFFT

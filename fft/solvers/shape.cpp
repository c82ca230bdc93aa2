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

void execute_bufferized(const FftPlan& plan, const void* in, void* out)
{
    const Scratch scratch(plan);
    void* const between = scratch;
    plan.children[0].run(in, between);
    plan.children[1].run(between, out);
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

// The outermost dimension first, as complex transforms of the half spectrum; then all others, once for each of its indices. What
// lies in between fits an array that is both input and output. Otherwise it needs one of its own, as the input has to stay.
bool solve_problem_c2r_multidimension(FftPlan& plan)
{
    if (plan.kind != Kind::c2r || plan.split || plan.howmany_rank != 0 || plan.rank < 2) return false;
    const bool within_output = plan.in && plan.in_place();
    Dimension columns[max_rank], rows[max_rank];
    i64 elements = 1;
    for (int d = plan.rank - 1; d >= 0; --d) {
        const auto [n, is, os] = plan.dims[d];
        const i64 bins = d == plan.rank - 1 ? n / 2 + 1 : n, between = within_output ? is : elements;
        columns[d] = {bins, is, between}, rows[d] = {n, between, os};
        elements *= bins;
    }
    if (within_output) plan.install<execute_multidimension>("execute_c2r_multidimension");
    else plan.install<execute_bufferized>("execute_c2r_multidimension_bufferized");
    if (!within_output && !plan.create_work(elements * sizeof(Cpx))) return false;
    if (!fft_plan_create_children(plan, 2)) return false;
    void* const between = within_output ? plan.out : plan.work;
    child(plan, 0).as(Kind::c2c, plan.sign).shape(columns[0]).batch(columns + 1, plan.rank - 1).on(plan.in, between);
    child(plan, 1).shape(rows + 1, plan.rank - 1).batch(rows[0]).on(between, plan.out);
    return fft_plan_children(plan);
}

}  // namespace VFFT

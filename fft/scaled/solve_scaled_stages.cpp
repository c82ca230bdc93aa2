// Scaled complex transforms that are chains of stages: the first one brings halves into their range, and the last one writes single
// precision. All in between are the ordinary ones.
#include "fft/core/chain.hpp"
#include "fft/core/numbers.hpp"
#include "fft/core/stages.hpp"
#include "fft/core/together.hpp"
#include "fft/scaled/range.hpp"

namespace VFFT {
namespace {

const FftStageList& get_chain(const FftPlan& plan) { return plan.children[0].get_data<FftStageList>(); }

// The first and the last stage take the powers, which are those of one execution: so each has copies of these two stages. What the last one
// reads lies in `spare`.
void run_scaled_chain(const FftStageList& list, const Cpx* in, Cpx* out, Cpx* spare, Cpx* other, const Powers& powers)
{
    FftStage first = list.stage[0];
    first.powers = &powers;
    if (list.count == 1) return first.codelet(&first, in, out);
    FftStage last = list.stage[list.count - 1];
    last.powers = &powers;
    const auto run_first = [&](const FftStage&, const Cpx* x, Cpx* y) { first.codelet(&first, x, y); };
    run_chain({list.count - 1, list.stage, nullptr}, in, spare, other, spare, run_first);
    last.codelet(&last, spare, out);
}

void execute_scaled_chain(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    std::int16_t up[2];
    float down;
    choose_powers(in, plan.dims[0].n, {up, &down});
    const Scratch scratch(plan);
    run_scaled_chain(get_chain(plan), in, out, scratch, out, {up, &down});
}

// Short transforms alone are converted before and after an ordinary codelet, in whole vectors. The codelet would do it number by number.
void execute_scaled_codelet(const FftPlan& plan, const Cpx* in, WideCpx* out)
{
    const i64 n = plan.dims[0].n;
    Cpx numbers[64];
    const float factor = narrow(in, n, numbers);
    plan.get_data<DirectFn>()(numbers, numbers);
    widen(numbers, n, factor, out);
}

void execute_scaled_neighbours(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const auto [n, is, os] = plan.dims[0];
    const i64 transforms = plan.howmany[0].n;
    const Scratch scratch(plan);
    Cpx *const spare = scratch, *const other = spare + n * transforms, *const up = other + n * transforms;
    const Powers powers = {reinterpret_cast<std::int16_t*>(up), reinterpret_cast<float*>(up + transforms)};
    choose_powers(in, {{transforms, 1, 1}, {n, is, os}, 1}, n, Ends::complex, powers);
    run_scaled_chain(get_chain(plan), in, out, spare, other, powers);
}

}  // namespace

// Some transforms run in one codelet. Of others the child is the ordinary transform: it isn't run, but says of which stages it would
// consist, so that the bits are the same.
bool solve_problem_c2c_1d_scaled(FftPlan& plan)
{
    constexpr StageFamilies single = {&sve_first_narrow, &sve_middle, &sve_last_wide}, whole = {&sve_whole_wide, nullptr, nullptr};
    constexpr StageFamilies neighbours = {&sve_first_group_narrow, &sve_middle_group, &sve_last_group_wide};
    const auto [n, is, os] = plan.dims[0];
    if (plan.kind != Kind::scaled_c2c || plan.rank != 1 || n < 2 || fft_has_large_prime_factor(n)) return false;
    Problem problem = plan;
    const bool together = has_neighbours(problem.as(Kind::c2c, plan.sign));
    if (together ? plan.in_place() : !plan.is_single_1d() || is != 1 || os != 1) return false;  // results may not overwrite input
    if (const DirectFn codelet = together || n == 64 ? nullptr : sve_direct.find(n, plan.sign)) {
        DirectFn* const data = plan.create_data<DirectFn>();
        if (data) *data = codelet;
        plan.install<execute_scaled_codelet>("execute_scaled_codelet");
        return data;
    }
    if (!fft_plan_create_children(plan, 1)) return false;
    FftPlan& ordinary = plan.children[0];
    ordinary.kind = Kind::c2c;
    const bool one_codelet = together && n != 64 && sve_whole_wide.find(n, plan.sign);
    const Chain chain = one_codelet ? Chain{1, {u64(n)}} : fft_factor_c2c(ordinary, n);
    if (!fft_stage_list_build(ordinary, !together ? single : one_codelet ? whole : neighbours, chain)) return false;
    if (together) plan.install<execute_scaled_neighbours>("execute_scaled_neighbours");
    else plan.install<execute_scaled_chain>("execute_scaled_chain");
    return plan.create_work((together ? (2 * n + 2) * plan.howmany[0].n : n) * sizeof(Cpx));
}

}  // namespace VFFT

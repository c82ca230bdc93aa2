// Batches on several threads: each transforms a part of neighbouring members with a plan of its own.
#include <algorithm>

#include "fft/core/threads.hpp"
#include "fft/core/together.hpp"

namespace VFFT {
namespace {

i64 round_up(i64 n, i64 unit) { return (n + unit - 1) / unit * unit; }

// How many members go to a thread: whole groups, and several of them where there are enough.
i64 choose_part(i64 howmany, i64 threads, i64 fewest)
{
    constexpr i64 several = by_precision(8, 16, 32), one = by_precision(2, 8, 16);
    return round_up((howmany + threads - 1) / threads, several * threads < howmany ? several : std::max(one, fewest));
}

bool is_worth_it(const Problem& problem, i64 parts)
{
    i64 points = 1;
    for (int d = 0; d < problem.rank; ++d) points *= problem.dims[d].n;
    for (int d = 0; d < problem.howmany_rank; ++d) points *= problem.howmany[d].n;
    return points / parts >= 257 || points >= 1281;
}

void execute_multithread(const FftPlan& plan, const char* in, char* out)
{
    const i64 part = plan.get_data<i64>();
    const i64 in_step = part * plan.howmany[0].is * plan.in_bytes(), out_step = part * plan.howmany[0].os * plan.out_bytes();
    on_threads(plan.child_count, plan.threads, [&](int i) { plan.children[i].run(in + i * in_step, out + i * out_step); });
}

// A part's array within that of the whole batch, if that is known yet.
void* within(const void* array, i64 offset) { return array ? static_cast<char*>(const_cast<void*>(array)) + offset : nullptr; }

}  // namespace

bool solve_problem_dft_many_multithread(FftPlan& plan)
{
    const auto [howmany, idist, odist] = plan.howmany[0];
    if (plan.split || plan.kind == Kind::upsampling_2d || plan.howmany_rank < 1 || plan.threads < 2) return false;
    if ((plan.rank == 0 || is_scaled(plan.kind)) && plan.in_place()) return false;  // one part would overwrite another's input
    const i64 fewest = fewest_members(plan), part = choose_part(howmany, plan.threads, fewest);
    const i64 parts = std::max<i64>(1, howmany / part + (howmany % part >= fewest));  // the last thread gets what is too few for one more
    i64* const data = plan.create_data<i64>();
    if (!data || !is_worth_it(plan, parts) || !fft_plan_create_children(plan, parts)) return false;
    *data = part;
    for (i64 i = 0; i < parts; ++i) {
        Dimension loops[max_rank];
        std::copy_n(plan.howmany, plan.howmany_rank, loops);
        loops[0].n = i < parts - 1 ? part : howmany - i * part;
        Problem& problem = child(plan, i).batch(loops, plan.howmany_rank);
        problem.on(within(plan.in, i * part * idist * plan.in_bytes()), within(plan.out, i * part * odist * plan.out_bytes()));
        problem.threads = parts == 1 ? 1 : plan.threads / parts;
        if (plan.rotate) problem.rotate = plan.rotate + i * part * plan.last().n;
    }
    plan.install<execute_multithread>("execute_multithread");
    return fft_plan_children(plan);
}

}  // namespace VFFT

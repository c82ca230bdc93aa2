// Batches of real transforms whose elements lie side by side, such as those of the columns of a matrix.
#include <algorithm>

#include "fft/codelets/passes/fold.hpp"
#include "fft/core/factor.hpp"
#include "fft/core/move.hpp"

namespace VFFT {
namespace {

bool are_columns(const FftPlan& plan)
{
    return !plan.split && plan.is_batch_1d() && plan.howmany[0].is == 1 && plan.howmany[0].os == 1 && plan.dims[0].n > 1;
}

// ---- Half spectra of lengths without real stages: two neighbours are one complex column ----

// What lies side by side in an array of reals, seen as complex numbers.
const Cpx* pairs_at(const Real* p) { return reinterpret_cast<const Cpx*>(p); }
Cpx* pairs_at(Real* p) { return reinterpret_cast<Cpx*>(p); }

// A few pairs at a time, which the work buffer holds as complex numbers; a column that is left over goes alone.
template <class In, class Out, class Step> void each_block(const FftPlan& plan, const In* in, Out* out, Step step)
{
    const i64 howmany = plan.howmany[0].n, pairs = howmany / 2, block = plan.children[0].howmany[0].n;
    const Scratch scratch(plan);
    Cpx* const z = scratch;
    for (i64 t = 0; t < pairs; t += block) {
        const i64 count = std::min(block, pairs - t);
        step(plan.children[count < block], in + 2 * t, out + 2 * t, z, count);
    }
    if (howmany % 2) plan.children[plan.child_count - 1].run(in + 2 * pairs, out + 2 * pairs);
}

// An odd stride does not allow that view of the caller's array.
void execute_r2c_columns(const FftPlan& plan, const Real* in, Cpx* out)
{
    const auto [n, is, os] = plan.dims[0];
    each_block(plan, in, out, [n, is, os](const FftPlan& complex, const Real* x, Cpx* spectra, Cpx* z, i64 pairs) {
        if (is % 2) copy_2d(x, &z->re, n, 2 * pairs, is, 2 * pairs);
        complex.run(is % 2 ? z : pairs_at(x), z);
        part_columns(z, spectra, n, pairs, os);
    });
}

void execute_c2r_columns(const FftPlan& plan, const Cpx* in, Real* out)
{
    const auto [n, is, os] = plan.dims[0];
    each_block(plan, in, out, [n, is, os](const FftPlan& complex, const Cpx* spectra, Real* x, Cpx* z, i64 pairs) {
        pair_columns(spectra, z, n, pairs, is);
        complex.run(z, os % 2 ? z : pairs_at(x));
        if (os % 2) copy_2d(&z->re, x, n, 2 * pairs, 2 * pairs, os);
    });
}

// A single pair has to go the way of several, else the last bits would tell how a batch was cut.
bool plan_pairs(FftPlan& pairs)
{
    if (pairs.howmany_rank) return fft_planner_plan(pairs);
    pairs.howmany_rank = 1, pairs.howmany[0] = {1, 1, 1};
    return plan_with(pairs, "solve_problem_c2c_many_direct_parallel_sve") || plan_with(pairs, "solve_problem_c2c_1d_sve") ||
           fft_planner_plan(pairs);
}

}  // namespace

bool solve_problem_real_many_neighbours(FftPlan& plan)
{
    const bool r2c = plan.kind == Kind::r2c;
    const auto [n, is, os] = plan.dims[0];
    const i64 howmany = plan.howmany[0].n, pairs = howmany / 2;
    if (!are_columns(plan) || (!r2c && plan.kind != Kind::c2r) || pairs < 2) return false;
    const i64 block = std::min(pairs, most_side_by_side(n)), rest = pairs % block, stride = r2c ? is : os;
    if (!plan.create_work(n * block * sizeof(Cpx)) || !fft_plan_create_children(plan, 1 + (rest != 0) + howmany % 2)) return false;

    int k = 0;
    for (const i64 count : {block, rest}) {
        if (count == 0) continue;
        const i64 outside = stride % 2 ? count : stride / 2;
        Problem& complex = child(plan, k).as(Kind::c2c, plan.sign).batch({count, 1, 1});
        complex.shape({n, r2c ? outside : count, r2c ? count : outside});
        complex.on(r2c && stride % 2 == 0 ? plan.in : plan.work, !r2c && stride % 2 == 0 ? plan.out : plan.work);
        if (!plan_pairs(plan.children[k++])) return false;
    }
    if (r2c) plan.install<execute_r2c_columns>("execute_r2c_many_neighbours");
    else plan.install<execute_c2r_columns>("execute_c2r_many_neighbours");
    if (howmany % 2 == 0) return true;
    child(plan, k).single();
    return fft_planner_plan(plan.children[k]);
}

}  // namespace VFFT

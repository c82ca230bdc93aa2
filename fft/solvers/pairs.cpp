// Two real transforms of a batch in one complex transform of their length, x + i y. Its rounding errors are those of the larger one, so
// members of different size go alone.
#include <algorithm>

#include "fft/codelets/passes/fold.hpp"
#include "fft/codelets/passes/sizes.hpp"
#include "fft/core/chain.hpp"
#include "fft/core/move.hpp"
#include "fft/core/together.hpp"
#include "fft/solvers/real_direct.hpp"

namespace VFFT {
namespace {

bool is_batch(const FftPlan& plan) { return (plan.kind == Kind::r2c || plan.kind == Kind::c2r) && !plan.split && plan.is_batch_1d(); }

// The last child is for members that go alone.
bool plan_alone(FftPlan& plan)
{
    child(plan, plan.child_count - 1).single();
    return fft_planner_plan(plan.children[plan.child_count - 1]);
}

template <class In, class Out> void run_alone(const FftPlan& plan, const In* in, Out* out, i64 first, i64 count)
{
    const auto [howmany, is, os] = plan.howmany[0];
    for (i64 t = first; t < first + count; ++t) plan.children[plan.child_count - 1].run(in + t * is, out + t * os);
}

// ---- One pair after the other ----

Real* reals(Cpx* z) { return &z->re; }

// Calls step(x, y, z, spectra) for each pair, which begins at x and y: false if its members have to go alone. The work space holds the
// pair, and the spectra of its members where those of the caller have a stride.
template <class In, class Out, class Step> void each_pair(const FftPlan& plan, const In* in, Out* out, Step step)
{
    const auto [howmany, is, os] = plan.howmany[0];
    const Scratch scratch(plan);
    Cpx* const z = scratch;
    i64 t = 0;
    for (; t + 2 <= howmany; t += 2)
        if (!step(in + t * is, out + t * os, z, z + plan.dims[0].n)) run_alone(plan, in, out, t, 2);
    run_alone(plan, in, out, t, howmany - t);
}

void execute_r2c_many(const FftPlan& plan, const Real* in, Cpx* out)
{
    each_pair(plan, in, out, [&](const Real* x, Cpx* spectrum, Cpx* z, Cpx* first) {
        const auto [n, is, os] = plan.dims[0];
        const i64 bins = n / 2 + 1, next_in = plan.howmany[0].is, next_out = plan.howmany[0].os;
        if (is == 1) pair_samples(x, x + next_in, z, n);
        else copy_1d(x, reals(z), n, is, 2), copy_1d(x + next_in, reals(z) + 1, n, is, 2);
        if (!are_similar(z, n)) return false;
        plan.children[0].run(z, z);
        if (os == 1) part_bins(z, spectrum, spectrum + next_out, n);
        else part_bins(z, first, first + bins, n), copy_2d(first, spectrum, 2, bins, bins, next_out, 1, os);
        return true;
    });
}

void execute_c2r_many(const FftPlan& plan, const Cpx* in, Real* out)
{
    each_pair(plan, in, out, [&](const Cpx* spectrum, Real* x, Cpx* z, Cpx* first) {
        const auto [n, is, os] = plan.dims[0];
        const i64 bins = n / 2 + 1, next_in = plan.howmany[0].is, next_out = plan.howmany[0].os;
        if (is == 1) pair_bins(spectrum, spectrum + next_in, z, n);
        else copy_2d(spectrum, first, 2, bins, next_in, bins, is, 1), pair_bins(first, first + bins, z, n);
        plan.children[0].run(z, z);
        if (!are_similar(z, n)) return false;
        if (os == 1) part_samples(z, x, x + next_out, n);
        else copy_2d(reals(z), x, 2, n, 1, next_out, 2, os);
        return true;
    });
}

// Whether single transforms are faster than pairs: those that don't waste half of a complex transform. Of primes, those are without a
// complex codelet; among halves pairs fill vectors better.
bool suits_single_transforms(i64 n)
{
    const bool short_prime = n > 37 && n <= by_precision(61, 61, 0) && suits_odd_reals(n);
    return n % 2 == 0 || has_odd_real_chain(n) || short_prime;
}

bool solve_pairs(FftPlan& plan, Kind kind)
{
    const auto [n, is, os] = plan.dims[0];
    if (plan.kind != kind || !is_batch(plan) || plan.howmany[0].n < 2) return false;
    if (suits_single_transforms(n)) return false;  // measured plans too: the members of a pair may differ in their last digits
    const i64 spectra = (kind == Kind::r2c ? os : is) == 1 ? 0 : 2 * (n / 2 + 1);
    if (!plan.create_work((n + spectra) * sizeof(Cpx)) || !fft_plan_create_children(plan, 2)) return false;
    child(plan, 0).as(Kind::c2c, plan.sign).shape({n, 1, 1}).single().on(plan.work, plan.work);
    return fft_planner_plan(plan.children[0]) && plan_alone(plan);
}

// ---- Neighbours: two of them are one complex column ----

// Neighbours in an array of reals, two by two as complex numbers.
const Cpx* pairs_at(const Real* p) { return reinterpret_cast<const Cpx*>(p); }
Cpx* pairs_at(Real* p) { return reinterpret_cast<Cpx*>(p); }

// A few pairs at a time, which the work buffer holds as complex numbers. `reals` is whichever of the arrays holds those.
template <class In, class Out, class Step>
void each_block(const FftPlan& plan, const In* in, Out* out, const Real* reals, i64 stride, Step step)
{
    const i64 n = plan.dims[0].n, howmany = plan.howmany[0].n, pairs = howmany / 2, block = plan.children[0].howmany[0].n;
    const Scratch scratch(plan);
    Cpx* const z = scratch;
    Square* const sums = reinterpret_cast<Square*>(z + n * block);
    for (i64 t = 0; t < pairs; t += block) {
        const i64 count = std::min(block, pairs - t);
        step(plan.children[count < block], in + 2 * t, out + 2 * t, z, count);
        sum_squares(reals + 2 * t, n, 2 * count, stride, sums);
        for (i64 pair = 0; pair < count; ++pair)
            if (!are_similar(sums[2 * pair], sums[2 * pair + 1])) run_alone(plan, in, out, 2 * (t + pair), 2);
    }
    run_alone(plan, in, out, 2 * pairs, howmany % 2);
}

// An odd stride does not allow that view of the caller's array.
void execute_r2c_columns(const FftPlan& plan, const Real* in, Cpx* out)
{
    const auto [n, is, os] = plan.dims[0];
    each_block(plan, in, out, in, is, [n, is, os](const FftPlan& complex, const Real* x, Cpx* spectra, Cpx* z, i64 pairs) {
        if (is % 2) copy_2d(x, &z->re, n, 2 * pairs, is, 2 * pairs);
        complex.run(is % 2 ? z : pairs_at(x), z);
        part_columns(z, spectra, n, pairs, os);
    });
}

void execute_c2r_columns(const FftPlan& plan, const Cpx* in, Real* out)
{
    const auto [n, is, os] = plan.dims[0];
    each_block(plan, in, out, out, os, [n, is, os](const FftPlan& complex, const Cpx* spectra, Real* x, Cpx* z, i64 pairs) {
        pair_columns(spectra, z, n, pairs, is);
        complex.run(z, os % 2 ? z : pairs_at(x));
        if (os % 2) copy_2d(&z->re, x, n, 2 * pairs, 2 * pairs, os);
    });
}

// A single pair has to go the way of several, else the last bits would tell how a batch was cut.
bool plan_columns(FftPlan& pairs)
{
    if (pairs.howmany_rank) return fft_planner_plan(pairs);
    pairs.howmany_rank = 1, pairs.howmany[0] = {1, 1, 1};
    return plan_with(pairs, "solve_problem_c2c_many_direct_parallel_sve") || plan_with(pairs, "solve_problem_c2c_1d_sve") ||
           fft_planner_plan(pairs);
}

}  // namespace

bool solve_problem_r2c_many(FftPlan& plan)
{
    plan.install<execute_r2c_many>("execute_r2c_many");
    return solve_pairs(plan, Kind::r2c);
}

bool solve_problem_c2r_many(FftPlan& plan)
{
    plan.install<execute_c2r_many>("execute_c2r_many");
    return solve_pairs(plan, Kind::c2r);
}

bool solve_problem_real_many_neighbours(FftPlan& plan)
{
    const bool r2c = plan.kind == Kind::r2c;
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, in_distance, out_distance] = plan.howmany[0];
    const i64 pairs = howmany / 2;
    if (!is_batch(plan) || in_distance != 1 || out_distance != 1 || n < 2 || pairs < 2) return false;
    const i64 block = std::min(pairs, most_side_by_side(n)), rest = pairs % block, stride = r2c ? is : os;
    if (!plan.create_work(n * block * sizeof(Cpx) + 2 * block * sizeof(Square)) || !fft_plan_create_children(plan, rest ? 3 : 2))
        return false;
    for (int k = 0; k < plan.child_count - 1; ++k) {
        const i64 count = k == 0 ? block : rest, outside = stride % 2 ? count : stride / 2;
        Problem& complex = child(plan, k).as(Kind::c2c, plan.sign).batch({count, 1, 1});
        complex.shape({n, r2c ? outside : count, r2c ? count : outside});
        complex.on(r2c && stride % 2 == 0 ? plan.in : plan.work, !r2c && stride % 2 == 0 ? plan.out : plan.work);
        if (!plan_columns(plan.children[k])) return false;
    }
    if (r2c) plan.install<execute_r2c_columns>("execute_r2c_many_neighbours");
    else plan.install<execute_c2r_columns>("execute_c2r_many_neighbours");
    return plan_alone(plan);
}

}  // namespace VFFT

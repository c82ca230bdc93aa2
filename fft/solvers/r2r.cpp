// Transforms between reals, in one dimension. Every kind is a transform between reals and half a spectrum, or a complex one,
// between a pass that arranges the samples and one that arranges the result.
#include <algorithm>

#include "fft/codelets/passes/r2r_passes.hpp"
#include "fft/core/move.hpp"
#include "fft/core/together.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {
namespace {

// To which transform a kind is reduced, with the passes before and after it. `length` is that of its reals.
struct Reduction {
    Kind kind;
    i64 sign, length;
    Pass before, after;
    i64 half = 0;  // the length of a second transform, of the same kind as the whole one; 0: there is none
};

// Type I takes one of half the length and one of type II, which itself is a real transform, as long as that is faster.
Reduction reduce_type_1(i64 n, i64 intervals)
{
    constexpr i64 shortest = by_precision(100, 200, 400);
    if (intervals % 2 || n < shortest) return {Kind::r2c, -1, 2 * intervals, mirror_samples, take_real_or_imaginary};
    return {Kind::r2c, -1, intervals / 2, part_samples_of_type_1, join_halves_of_type_1, n / 2 + (intervals < n)};
}

Reduction reduce(R2rKind kind, i64 n)
{
    switch (kind) {
        case R2rKind::r2hc:
            return {Kind::r2c, -1, n, copy_samples, spectrum_to_halfcomplex};
        case R2rKind::hc2r:
            return {Kind::c2r, 1, n, halfcomplex_to_spectrum, copy_samples};
        case R2rKind::dht:
            return {Kind::r2c, -1, n, copy_samples, spectrum_to_hartley};
        case R2rKind::redft00:
            return reduce_type_1(n, n - 1);
        case R2rKind::rodft00:
            return reduce_type_1(n, n + 1);
        case R2rKind::redft10:
        case R2rKind::rodft10:
            return {Kind::r2c, -1, n, sort_samples, rotate_out};
        case R2rKind::redft01:
        case R2rKind::rodft01:
            return {Kind::c2r, 1, n, rotate_in, unsort_samples};
        case R2rKind::redft11:
        case R2rKind::rodft11:
            if (n % 2) return {Kind::r2c, -1, n, permute_samples, permute_spectrum};
            return {Kind::c2c, -1, n / 2, pair_ends_in, pair_ends_out};
    }
    return {};
}

struct R2r {
    Members members;
    Reduction reduction;
    i64 buffer;  // reals in each half of the work buffer
};

// Data change between the two halves with every step. What belongs to the second transform lies after the other.
template <class Run> INLINE void run_parts(const Reduction& reduction, i64 together, Real* samples, Real* spectra, Run run)
{
    run(0, samples, spectra);
    if (reduction.half) run(1, samples + reduction.length * together, spectra + 2 * (reduction.length / 2 + 1) * together);
}

INLINE void transform(
    const R2r& r2r, const FftPlan* part, const Members& before, const Real* in, const Members& after, Real* out, Real* work)
{
    Real *const spectra = work, *const samples = work + r2r.buffer;
    r2r.reduction.before(before, in, samples);
    run_parts(r2r.reduction, std::max<i64>(before.together, 1), samples, spectra,
        [&](int k, const Real* from, Real* to) { part[k].run(from, to); });
    r2r.reduction.after(after, spectra, out);
}

void execute_r2r(const FftPlan& plan, const Real* in, Real* out)
{
    const auto& r2r = plan.get_data<R2r>();
    const auto [n, is, os] = plan.dims[0];
    const Scratch scratch(plan);
    Real *const work = scratch, *const dense = work + r2r.buffer;
    if (is != 1) copy_1d(in, work, n, is, 1);
    transform(r2r, plan.children, r2r.members, is == 1 ? in : work, r2r.members, os == 1 ? out : dense, work);
    if (os != 1) copy_1d(dense, out, n, 1, os);
}

// As many neighbours at a time as the cache holds.
void execute_r2r_neighbours(const FftPlan& plan, const Real* in, Real* out)
{
    const auto& r2r = plan.get_data<R2r>();
    const auto [n, is, os] = plan.dims[0];
    const i64 howmany = plan.howmany[0].n, block = plan.children[0].howmany[0].n;
    const Scratch scratch(plan);
    Members before = r2r.members, after = r2r.members;
    before.in_row = is, after.out_row = os;
    for (i64 t = 0, count; t < howmany; t += count) {
        count = next_block(howmany - t, block);
        before.together = before.out_row = after.together = after.in_row = count;
        const FftPlan* const part = plan.children + (count == block ? 0 : r2r.reduction.half ? 2 : 1);
        transform(r2r, part, before, in + t, after, out + t, scratch);
    }
}

// Types II to IV rotate their spectrum.
bool rotates(R2rKind kind) { return (kind >= R2rKind::redft01 && kind <= R2rKind::redft11) || kind >= R2rKind::rodft01; }

void make_roots(Cpx* roots, Cpx* doubled_roots, i64 count, R2rKind kind, i64 n)
{
    const bool type_4 = kind == R2rKind::redft11 || kind == R2rKind::rodft11;
    for (i64 k = 0; k < count; ++k) {
        roots[k] = type_4 ? fft_twiddle_exact(8 * k + 1, 16 * n) : fft_twiddle_exact(k, 4 * n);
        doubled_roots[k] = {Real(2 * roots[k].re), Real(2 * roots[k].im)};
    }
}

// Plans transforms of `block` neighbours and, if that isn't 0, of `rest` of them. A block of 1 is a transform alone.
bool solve_by_passes(FftPlan& plan, i64 block, i64 rest)
{
    const R2rKind kind = plan.kinds[0];
    const i64 n = plan.dims[0].n;
    const Reduction reduction = reduce(kind, n);
    const i64 rotated = reduction.half ? reduction.length : rotates(kind) ? n : 0, roots = rotated ? rotated / 2 + 1 : 0;
    if (reduction.length < 1) return false;

    const auto data = plan.create_data<R2r>(2 * roots * sizeof(Cpx));
    if (!data) return false;
    Cpx* const table = reinterpret_cast<Cpx*>(data + 1);
    *data = {{n, kind >= R2rKind::rodft00 ? Wave::sine : Wave::cosine, table, table + roots}, reduction,
        (std::max(n, reduction.length) + 2) * std::max(block, rest)};

    const int parts = reduction.half ? 2 : 1;
    if (!plan.create_work(2 * data->buffer * sizeof(Real)) || !fft_plan_create_children(plan, rest ? 2 * parts : parts)) return false;
    Real* const work = static_cast<Real*>(plan.work);
    for (const i64 together : {block, rest}) {
        if (together == 0) continue;
        run_parts(reduction, together, work + data->buffer, work, [&](int k, Real* samples, Real* spectra) {
            Problem& part = child(plan, together == block ? k : parts + k).on(samples, spectra).batch({together, 1, 1});
            if (k == 0) part.as(reduction.kind, reduction.sign).shape({reduction.length, together, together});
            else part.shape({reduction.half, together, together});
        });
    }
    if (!fft_plan_children(plan)) return false;
    make_roots(table, table + roots, roots, kind, rotated);
    return true;
}

}  // namespace

bool solve_problem_r2r_1d(FftPlan& plan)
{
    plan.install<execute_r2r>("execute_r2r");
    return plan.kind == Kind::r2r && plan.is_single_1d() && solve_by_passes(plan, 1, 0);
}

bool solve_problem_r2r_many_block_col_col(FftPlan& plan)
{
    const auto [howmany, in_distance, out_distance] = plan.howmany[0];
    if (plan.kind != Kind::r2r || !plan.is_batch_1d() || in_distance != 1 || out_distance != 1) return false;
    const i64 block = next_block(howmany, 2 * most_in_first_cache(plan.dims[0].n));
    plan.install<execute_r2r_neighbours>("execute_r2r_many_block_col_col");
    return solve_by_passes(plan, block, last_block(howmany, block));
}

}  // namespace VFFT

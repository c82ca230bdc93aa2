// Complex data with real and imaginary parts in arrays of their own. No codelet works on those: a transform is joined in the
// work space, transformed there, and taken apart again.
#include "fft/codelets/passes/fold.hpp"
#include "fft/core/move.hpp"

namespace VFFT {
namespace {

// What is joined and what is taken apart: n numbers from stride `is` to stride `os`, the outermost dimension first.
struct SplitLayout {
    int rank;
    Dimension join[max_rank], part[max_rank];
};

void join(const Real* re, const Real* im, Cpx* z, const Dimension* dims, int rank)
{
    if (rank > 1) {
        for (i64 i = 0; i < dims->n; ++i) join(re + i * dims->is, im + i * dims->is, z + i * dims->os, dims + 1, rank - 1);
    } else if (dims->is == 1 && dims->os == 1) {
        pair_samples(re, im, z, dims->n);
    } else {
        copy_1d(re, &z->re, dims->n, dims->is, 2 * dims->os);
        copy_1d(im, &z->im, dims->n, dims->is, 2 * dims->os);
    }
}

void part(const Cpx* z, Real* re, Real* im, const Dimension* dims, int rank)
{
    if (rank > 1) {
        for (i64 i = 0; i < dims->n; ++i) part(z + i * dims->is, re + i * dims->os, im + i * dims->os, dims + 1, rank - 1);
    } else if (dims->is == 1 && dims->os == 1) {
        part_samples(z, re, im, dims->n);
    } else {
        copy_1d(&z->re, re, dims->n, 2 * dims->is, dims->os);
        copy_1d(&z->im, im, dims->n, 2 * dims->is, dims->os);
    }
}

void execute_split(const FftPlan& plan, const Real* in, const Real* in_imaginary, Real* out, Real* out_imaginary)
{
    const Scratch scratch(plan);
    Cpx* const z = scratch;
    const auto& layout = plan.get_data<SplitLayout>();
    const bool from_reals = plan.kind == Kind::r2c, to_reals = plan.kind == Kind::c2r;
    if (!from_reals) join(in, in_imaginary, z, layout.join, layout.rank);
    if (plan.rank > 0) plan.children[0].run(from_reals ? static_cast<const void*>(in) : z, to_reals ? static_cast<void*>(out) : z);
    if (!to_reals) part(z, out, out_imaginary, layout.part, layout.rank);
}

void execute_many_split(const FftPlan& plan, const Real* in, const Real* in_imaginary, Real* out, Real* out_imaginary)
{
    const auto [howmany, idist, odist] = plan.howmany[0];
    for (i64 i = 0; i < howmany; ++i) {
        plan.children[0].split_execute(plan.children[0], in, in_imaginary, out, out_imaginary);
        in += idist, out += odist;
        if (in_imaginary) in_imaginary += idist;
        if (out_imaginary) out_imaginary += odist;
    }
}

}  // namespace

// Everything is read before the first number is written, except reals that the transform takes from their own array.
bool solve_problem_dft_split(FftPlan& plan)
{
    if (!plan.split || (plan.rank == 0 ? plan.kind != Kind::c2c : plan.howmany_rank != 0)) return false;
    constexpr Dimension single_number = {1, 1, 1};
    const Dimension* const dims = plan.rank ? plan.dims : plan.howmany_rank ? plan.howmany : &single_number;
    const auto layout = plan.create_data<SplitLayout>();
    if (!layout) return false;
    layout->rank = plan.rank + plan.howmany_rank ? plan.rank + plan.howmany_rank : 1;
    Dimension inner[max_rank];
    i64 elements = 1;
    for (int d = layout->rank - 1; d >= 0; --d) {
        const auto [n, is, os] = dims[d];
        const bool half = (plan.kind == Kind::r2c || plan.kind == Kind::c2r) && d == layout->rank - 1;
        const i64 count = half ? n / 2 + 1 : n;
        layout->join[d] = {count, is, elements}, layout->part[d] = {count, elements, os};
        inner[d] = {n, plan.kind == Kind::r2c ? is : elements, plan.kind == Kind::c2r ? os : elements};
        elements *= count;
    }
    if (!plan.create_work(elements * sizeof(Cpx))) return false;
    plan.install_split<execute_split>("execute_split");
    if (plan.rank == 0) return true;
    if (!fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).shape(inner, plan.rank).on(plan.kind == Kind::r2c ? plan.in : plan.work, plan.kind == Kind::c2r ? plan.out : plan.work);
    child(plan, 0).split = false;
    return fft_plan_children(plan);
}

bool solve_problem_dft_many_split(FftPlan& plan)
{
    if (!plan.split || plan.howmany_rank < 1 || !fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).batch(plan.howmany + 1, plan.howmany_rank - 1);
    if (plan.rank == 1) child(plan, 0).threads = 1;  // a long member would go another way, with other last bits
    plan.install_split<execute_many_split>("execute_many_split");
    return fft_plan_children(plan);
}

}  // namespace VFFT

#include "fft/core/plan.hpp"

#include <sched.h>

#include <algorithm>
#include <new>
#include <span>

namespace VFFT {

Problem& Problem::shape(const Dimension* dimensions, int count)
{
    rank = count;
    std::copy_n(dimensions, count, dims);
    return *this;
}

Problem& Problem::batch(const Dimension* loops, int count)
{
    howmany_rank = 0;
    for (const Dimension& loop : std::span(loops, count)) {
        Dimension* const outer = howmany_rank ? &howmany[howmany_rank - 1] : nullptr;
        if (loop.n == 1) continue;
        if (outer && outer->is == loop.n * loop.is && outer->os == loop.n * loop.os) *outer = {outer->n * loop.n, loop.is, loop.os};
        else howmany[howmany_rank++] = loop;
    }
    return *this;
}

void fft_problem_set_dims(Problem& problem, int rank, const int* n, const int* inembed, i64 istride, const int* onembed, i64 ostride)
{
    const auto row = [&](Kind spectrum, const int* embed, int d) -> i64 {
        if (embed) return embed[d];
        const bool real_data = problem.kind == Kind::r2c || problem.kind == Kind::c2r;
        const i64 length = n[d], bins = length / 2 + 1;
        if (d < rank - 1 || !real_data) return length;
        if (problem.kind == spectrum) return bins;
        return problem.in_place() ? 2 * bins : length;
    };
    problem.rank = rank;
    problem.dims[rank - 1] = {n[rank - 1], istride, ostride};
    for (int d = rank - 2; d >= 0; --d) {
        const Dimension& inner = problem.dims[d + 1];
        problem.dims[d] = {n[d], multiply(inner.is, row(Kind::c2r, inembed, d + 1)), multiply(inner.os, row(Kind::r2c, onembed, d + 1))};
    }
}

void fft_problem_set_howmany(Problem& problem, i64 howmany, i64 idist, i64 odist) { problem.batch({howmany, idist, odist}); }

bool fits_memory(const Problem& problem)
{
    i64 elements = 1, in_span = 0, out_span = 0;
    const auto add = [&](const Dimension& d) {
        elements = multiply(elements, d.n);
        in_span += multiply(d.n, d.is);
        out_span += multiply(d.n, d.os);
    };
    std::for_each_n(problem.dims, problem.rank, add);
    if (problem.kind == Kind::upsampling_2d) elements = 1;  // what follows isn't a batch but another image
    std::for_each_n(problem.howmany, problem.howmany_rank, add);
    // The data may be a file that is larger than memory, but tables as long as a dimension are not.
    const auto has_room = [](const Dimension& d) { return fft_has_memory(d.n * sizeof(Cpx)); };
    return elements < too_far && in_span < too_far && out_span < too_far &&
           std::all_of(problem.dims, problem.dims + problem.rank, has_room);
}

void FftPlan::reset()
{
    delete[] children;
    fft_internal_free(work);
    fft_internal_free(data);
    static_cast<Solution&>(*this) = {};
}

bool FftPlan::create_work(u64 bytes)
{
    fft_internal_free(work);
    work_bytes = bytes;
    return (work = fft_internal_malloc(bytes));
}

void FftPlan::run_split(const Real* in, const Real* in_imaginary, Real* out, Real* out_imaginary) const
{
    const bool complete = (in_imaginary || kind == Kind::r2c) && (out_imaginary || kind == Kind::c2r);
    if (split_execute && complete) split_execute(*this, in, in_imaginary, out, out_imaginary);
}

void FftPlan::execute_with_own_imaginary(const FftPlan& plan, const Real* in, Real* out)
{
    plan.run_split(in, static_cast<const Real*>(plan.in_imaginary), out, static_cast<Real*>(plan.out_imaginary));
}

FftPlan* fft_plan_create(const Problem& problem) { return new (std::nothrow) FftPlan(problem); }

void fft_plan_destroy_node(FftPlan* root) { delete root; }

bool fft_plan_create_children(FftPlan& plan, int count)
{
    plan.children = new (std::nothrow) FftPlan[count];
    if (!plan.children) return false;
    plan.child_count = count;
    for (int k = 0; k < count; ++k) child(plan, k) = plan;
    // Measured each by itself, the parts of a batch might go different ways, and members would differ in their last digits.
    if (plan.howmany_rank && count > 1)
        for (int k = 0; k < count; ++k) child(plan, k).measure = false;
    return true;
}

// A long execution takes the plan's own buffer, or another one if somebody else has that. Without memory it waits: whoever holds the plan's
// buffer never waits for the same plan again, so it comes free.
void Scratch::take_from_plan()
{
    thread = nullptr;
    const auto is_taken = [this] { return plan.busy.exchange(true, std::memory_order_acquire); };
    if (is_taken()) {
        memory = fft_internal_malloc(plan.work_bytes, false);
        if (memory) return;
        while (is_taken()) sched_yield();
    }
    memory = plan.work;
}

void Scratch::give_back_to_plan()
{
    if (memory == plan.work) plan.busy.store(false, std::memory_order_release);
    else fft_internal_free(memory);
}

}  // namespace VFFT

#include "fft/core/plan.hpp"

#include <sched.h>

#include <algorithm>
#include <new>

namespace VFFT {

Problem& Problem::shape(const Dimension* dimensions, int count)
{
    rank = count;
    std::copy_n(dimensions, count, dims);
    return *this;
}

Problem& Problem::batch(const Dimension* loops, int count)
{
    howmany_rank = count;
    std::copy_n(loops, count, howmany);
    return *this;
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

void FftPlan::execute_with_own_imaginary(const FftPlan& plan, const Real* in, Real* out)
{
    const auto in_imaginary = static_cast<const Real*>(plan.in_imaginary);
    const auto out_imaginary = static_cast<Real*>(plan.out_imaginary);
    if ((in_imaginary || plan.kind == Kind::r2c) && (out_imaginary || plan.kind == Kind::c2r))
        plan.split_execute(plan, in, in_imaginary, out, out_imaginary);
}

FftPlan* fft_plan_create(const Problem& problem) { return new (std::nothrow) FftPlan(problem); }

void fft_plan_destroy_node(FftPlan* root)
{
    if (!root) return;
    fft_internal_free(root->distributed);
    delete root;
}

bool fft_plan_create_children(FftPlan& plan, int count)
{
    plan.children = new (std::nothrow) FftPlan[count];
    if (!plan.children) return false;
    plan.child_count = count;
    for (int k = 0; k < count; ++k) child(plan, k) = plan;
    return true;
}

// Without memory for a buffer of its own, an execution waits for the plan's. Whoever holds that one never waits for the
// same plan again, so it comes free.
Scratch::Scratch(const FftPlan& plan) : plan(plan), memory(plan.work)
{
    if (!plan.busy.exchange(true, std::memory_order_acquire)) return;
    memory = fft_internal_malloc(plan.work_bytes);
    if (memory) return;
    while (plan.busy.exchange(true, std::memory_order_acquire)) sched_yield();
    memory = plan.work;
}

Scratch::~Scratch()
{
    if (memory == plan.work) plan.busy.store(false, std::memory_order_release);
    else fft_internal_free(memory);
}

}  // namespace VFFT

// How many threads a plan may use.
#pragma once
#include <omp.h>

#include "fft/prec.hpp"

namespace VFFT {

constexpr int max_threads = 512;

u64 fft_thread_count();  // for the plans that this thread makes from now on

// Whether this process was forked from one with threads. Then the parts of a transform run one after the other.
bool fft_has_lost_threads();

// Calls step(k) for every part, each on a thread of its own as long as there are any. The team has all threads that the plan may use,
// however few of them have work: the runtime ends those that a smaller one leaves over, and makes them anew for the next larger one. Within
// a parallel region, even one of a single thread, it makes every team anew, so there it has no more than there are parts.
template <class Step> void on_threads(int parts, u64 threads, Step step)
{
    if (parts == 1) return step(0);
    const u64 team = omp_get_level() ? parts : threads;
#pragma omp parallel for schedule(static, 1) num_threads(team) if (!fft_has_lost_threads())
    for (int k = 0; k < parts; ++k) step(k);
}

}  // namespace VFFT

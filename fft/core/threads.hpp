// How many threads a plan may use.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

constexpr int max_threads = 512;

u64 fft_thread_count();  // for the plans that this thread makes from now on

// Whether this process was forked from one with threads. Then the parts of a transform run one after the other.
bool fft_has_lost_threads();

}  // namespace VFFT

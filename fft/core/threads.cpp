#include "fft/core/threads.hpp"

#include <algorithm>
#include <atomic>

#include "include/vfft.h"

namespace VFFT {
namespace {

std::atomic<int> for_all = 1;
thread_local int for_this = 0;  // 0: like all others

}  // namespace

u64 fft_thread_count() { return for_this ? for_this : for_all.load(); }

}  // namespace VFFT

using namespace VFFT;

void VFFT_EXPORT(plan_with_nthreads)(int count) { for_all = std::clamp(count, 1, max_threads); }
void VFFT_EXPORT(plan_with_nthreads_local)(int count) { for_this = std::clamp(count, 1, max_threads); }

int VFFT_EXPORT(init_threads)(void) { return 1; }  // nothing has to be made ready
void VFFT_EXPORT(cleanup_threads)(void) {}

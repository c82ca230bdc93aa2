#include "fft/core/threads.hpp"

#include <pthread.h>
#if __has_include(<sys/single_threaded.h>)
#include <sys/single_threaded.h>
#else
constexpr bool __libc_single_threaded = false;  // before glibc 2.32 nobody knows
#endif

#include <algorithm>
#include <atomic>

#include "include/vfft.h"

namespace VFFT {
namespace {

std::atomic<int> for_all = 1;
thread_local int for_this = 0;  // 0: like all others

// A forked child has none of its parent's threads, but the parallel runtime would wait for them.
bool had_threads = false, lost_threads = false;
const int watching = pthread_atfork([] { had_threads = !__libc_single_threaded; }, nullptr, [] { lost_threads |= had_threads; });

}  // namespace

bool fft_has_lost_threads() { return lost_threads; }

u64 fft_thread_count() { return for_this ? for_this : for_all.load(); }

}  // namespace VFFT

using namespace VFFT;

void VFFT_EXPORT(plan_with_nthreads)(int count) { for_all = std::clamp(count, 1, max_threads); }
void VFFT_EXPORT(plan_with_nthreads_local)(int count) { for_this = std::clamp(count, 1, max_threads); }

int VFFT_EXPORT(init_threads)(void) { return 1; }  // nothing has to be made ready
void VFFT_EXPORT(cleanup_threads)(void) {}

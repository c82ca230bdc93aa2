// How many threads plans may use.
#include "fft/core/threads.hpp"

#include <atomic>
#include <thread>

#include "tests/fft/core/inside/problems.hpp"

using namespace VFFT;

TEST(Threads, AreSetForAllPlansOrForThoseOfOneThread)
{
    for (const auto& [given, taken] : {std::pair{-3, 1u}, {0, 1}, {7, 7}, {1000, 512}}) {
        VFFT_EXPORT(plan_with_nthreads)(given);
        EXPECT_EQ(fft_thread_count(), taken);
    }
    std::thread([] {
        EXPECT_EQ(fft_thread_count(), 512u);
        VFFT_EXPORT(plan_with_nthreads_local)(2);
        EXPECT_EQ(fft_thread_count(), 2u);
    }).join();
    EXPECT_EQ(fft_thread_count(), 512u);
    VFFT_EXPORT(plan_with_nthreads)(1);
}

// Within a parallel region, even one of a single thread, a team isn't kept for the next transform.
TEST(Threads, AreNoMoreThanNeededWhereTheyAreMadeAnew)
{
    std::atomic<int> team = 0;
#pragma omp parallel num_threads(1)
    on_threads(2, 5, [&](int) { team = omp_get_num_threads(); });
    EXPECT_EQ(team, 2);
}

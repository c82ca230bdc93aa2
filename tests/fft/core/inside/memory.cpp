// The memory of plans, the work memory of their executions, and what becomes of them without any.
#include "fft/core/memory.hpp"

#include <atomic>
#include <optional>
#include <span>
#include <thread>

#include "fft/codelets/complex/codelets.hpp"
#include "fft/interface/request.hpp"
#include "tests/fft/core/inside/problems.hpp"
#include "tests/fft/core/inside/scarce_memory.hpp"

using namespace VFFT;

TEST(Memory, IsAlignedAndReportedWhenMissing)
{
    for (const u64 bytes : {0, 1, 1000}) {
        void* const block = fft_internal_malloc(bytes);
        EXPECT_TRUE(block && reinterpret_cast<u64>(block) % 64 == 0);
        fft_internal_free(block);
    }
    for (const u64 bytes : {SIZE_MAX, SIZE_MAX - 71, SIZE_MAX / 2}) EXPECT_FALSE(fft_internal_malloc(bytes)) << bytes;
    double foreign[4] = {};
    fft_internal_free(foreign + 2);
    fft_internal_free(nullptr);
}

namespace {

// On a thread that keeps no work memory yet.
fft::Values run_without_memory(const FftPlan& plan, std::vector<Cpx>& x, std::vector<Cpx>& y)
{
    std::ranges::transform(fft::some_values(x.size()), x.begin(), number);
    std::ranges::fill(y, Cpx{0, 0});
    std::thread([&] {
        const ScarceMemory none({.successes = 0});
        plan.run(x.data(), y.data());
    }).join();
    if (is_scaled(plan.kind)) return values(std::span(reinterpret_cast<const WideCpx*>(y.data()), y.size() / 2));
    return values(y);
}

struct Outcome {
    fft::Values result;    // nothing if there is no plan
    long allocations = 0;  // during planning
};

// Plans a transform while memory is scarce, and runs it when there is none at all.
Outcome transform(Problem problem, unsigned flags, ScarceMemory::Limits limits)
{
    std::vector<Cpx> x(600), y(x.size());
    problem.on(x.data(), y.data());
    Outcome outcome;
    FftPlan* plan;
    {
        const ScarceMemory memory(limits);
        plan = plan_problem(problem, flags);
        outcome.allocations = memory.allocations();
    }
    if (plan) outcome.result = run_without_memory(*plan, x, y);
    fft_plan_destroy_node(plan);
    return outcome;
}

}  // namespace

// Planning does without what it can't have, or gives up. Execution needs none.
TEST(Memory, MayEndAnywhere)
{
    const Dimension columns_to_rows[] = {{6, 41, 1}, {41, 1, 6}};
    std::vector<Problem> problems = {
        complex_1d(41 * 6),
        complex_1d(1).shape(columns_to_rows, 2),
        complex_1d(100).shape({100, 1, 5}).batch({5, 100, 1}),
        complex_1d(105).as(Kind::r2c, -1).batch({5, 106, 53}),
        neighbours(101, 5, 5).as(Kind::c2r, 1),
        between_reals(R2rKind::dht, 101),
        between_reals(R2rKind::redft11, 29).batch({5, 29, 29}),
    };
    if (has_scaled_codelets) problems.push_back(complex_1d(60).as(Kind::scaled_r2c, -1).batch({5, 60, 31}));
    for (const Problem& problem : problems)
        for (const unsigned flags : {0u, ARX_FFT_MEASURE}) {
            SCOPED_TRACE(testing::Message() << "kind " << int(problem.kind) << ", n " << problem.last().n << ", flags " << flags);
            const Outcome expected = transform(problem, flags, {.failures = 0});
            EXPECT_TRUE(!expected.result.empty() && expected.allocations > 3);
            const int blocks = blocks_in_use();
            for (long k = 0; k < expected.allocations; ++k) {
                // Measured plans have many allocations, of which a single one fails.
                const Outcome outcome = transform(problem, flags, {.successes = k, .failures = flags ? 1 : ScarceMemory::all});
                if (outcome.result.empty()) continue;
                EXPECT_LE(fft::error(outcome.result, expected.result), 20 * accuracy) << "after " << k << " allocations";
            }
            EXPECT_EQ(blocks_in_use(), blocks);
        }
}

TEST(Scratch, IsALongPlansOwnUntilSomebodyElseTakesIt)
{
    FftPlan plan;
    ASSERT_TRUE(plan.create_work(1 << 20));
    const auto take_both = [&] {
        const Scratch first(plan);
        const char* const own = first;
        EXPECT_EQ(own, plan.work);
        for (int again = 0; again < 2; ++again) {
            const Scratch second(plan);
            const char* const other = second;
            EXPECT_TRUE(other && other != own);
        }
    };
    take_both();
    const int blocks = blocks_in_use();  // the thread may keep what it took
    take_both();
    EXPECT_EQ(blocks_in_use(), blocks);
}

// Threads that run it at once would wait for each other, also within an execution of another plan.
TEST(Scratch, OfAShortPlanLeavesThePlanAlone)
{
    for (const u64 bytes : {100, 500000, 1000000}) {
        FftPlan around, plan;
        ASSERT_TRUE(around.create_work(bytes) && plan.create_work(100));
        const Scratch outer(around), first(plan), second(plan);
        const char *const one = first, *const other = second;
        EXPECT_TRUE(one != plan.work && other >= one + 100 && !plan.busy) << "within " << bytes;
    }
}

TEST(Scratch, WithoutMemoryForAnotherOneWaitsForThePlansOwn)
{
    FftPlan plan;
    ASSERT_TRUE(plan.create_work(100));
    plan.work_bytes = SIZE_MAX;  // so that nobody gets another one
    std::atomic<bool> started = false, served = false;
    std::optional<Scratch> first(std::in_place, plan);
    std::thread waiting([&] {
        started = true, started.notify_one();
        const Scratch second(plan);
        const char* const memory = second;
        served = memory == plan.work;
    });
    started.wait(false);
    usleep(2000);
    EXPECT_FALSE(served);
    first.reset();
    waiting.join();
    EXPECT_TRUE(served);
}

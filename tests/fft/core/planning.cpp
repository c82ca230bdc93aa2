// Plans that use several threads, and plans that were measured: they must do the same as plain ones.
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cfenv>
#include <ctime>
#include <thread>

#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

template <class Precision> struct Planning : testing::Test {
};
TYPED_TEST_SUITE(Planning, Precisions);

// Makes a plan and runs it once on its own arrays.
template <class A> Values transform(const Batch& batch, unsigned flags = 0)
{
    const Layout layout = batch.layout();
    const Arrays<typename A::Real> fresh(layout), own = fresh;
    std::feclearexcept(FE_ALL_EXCEPT);
    std::feraiseexcept(FE_DIVBYZERO);
    const auto plan = batch.plan<A>(own.input(), own.output(), flags);
    EXPECT_TRUE(plan);
    EXPECT_EQ(std::fetestexcept(FE_ALL_EXCEPT), FE_DIVBYZERO);  // which is the program's own
    EXPECT_EQ(own.result() == fresh.result(), flags != ARX_FFT_MEASURE) << "only measuring runs a plan";
    for (const auto* arrays : {&fresh, &own}) arrays->write(some_values(layout.from.places.size()));
    A::execute(plan);
    A::destroy_plan(plan);
    const Values result = own.result();
    EXPECT_TRUE(own.kept_all_else(fresh));
    return result;
}

// An emulator may have a thread more for a moment, while the program starts.
const int threads_at_start = [] {
    int fewest = kit::count_threads();
    for (int i = 0; i < 20; ++i) {
        usleep(1000);
        fewest = std::min(fewest, kit::count_threads());
    }
    return fewest;
}();

// Transforms on eight threads at once. Each of them has one of two inputs, and half of them make a plan of their own meanwhile.
template <class A> void check_at_once(const Batch& batch)
{
    using Array = kit::Guarded<typename A::Real>;
    const Layout layout = batch.layout();
    const std::size_t size = std::max(layout.from.room(), layout.to.room());
    const std::vector inputs(2, Array(size));
    for (const int k : {0, 1}) kit::Integers(k).fill(inputs[k]);
    const auto make_plan = [&] {
        const Array in(size), out(size);
        return batch.plan<A>(in, batch.in_place ? in : out);
    };
    const auto run = [&](typename A::Plan plan, int k, Array& result) {
        if (batch.in_place) result = inputs[k];
        A::execute_dft(plan, A::complex(batch.in_place ? result : inputs[k]), A::complex(result));
    };

    typename A::Plan shared;
    std::thread([&] { shared = make_plan(); }).join();  // it outlives its maker
    ASSERT_TRUE(shared);
    std::vector expected(2, Array(size));
    for (const int k : {0, 1}) run(shared, k, expected[k]);
    std::atomic<int> wrong = 0;
    const auto repeat = [&](int k, bool has_own_plan) {
        const auto plan = has_own_plan ? make_plan() : shared;
        Array result(size);
        for (std::size_t numbers = 0; numbers < 100000; numbers += size) {
            run(plan, k, result);
            wrong += !result.same_bits(expected[k]);
        }
        if (has_own_plan) A::destroy_plan(plan);
    };
    std::vector<std::thread> team;
    for (int t = 0; t < 8; ++t) team.emplace_back(repeat, t % 2, t < 4);
    for (std::thread& thread : team) thread.join();
    EXPECT_EQ(wrong, 0) << batch;
    A::destroy_plan(shared);
}

}  // namespace

TYPED_TEST(Planning, ThreadsDontChangeABit)
{
    using A = TypeParam;
    const Batch batches[] = {
        {.n = {100}, .howmany = 100},
        {.n = {512}, .howmany = 33, .in = {columns}, .out = {columns}},
        {.n = {512}, .howmany = 9, .in = {columns}, .out = {columns}},
        {.n = {1000}, .howmany = 70, .in = {columns}},
        {.n = {1000}, .howmany = 70, .out = {columns}},
        {.n = {1056}, .howmany = 17, .in = {columns}, .out = {columns}},
        {.n = {60, 50}},
        {.n = {150000}},
        {.kind = r2c, .n = {105}, .howmany = 21},
        {.kind = r2c, .n = {512}, .howmany = 39, .in = {columns}, .out = {columns}},
        {.kind = c2r, .n = {30, 18}, .howmany = 5, .in = {columns}, .out = {columns}},
        {.kind = r2r, .n = {100}, .howmany = 51, .in = {columns}, .out = {columns}, .kinds = {ARX_FFT_RODFT00}},
    };
    for (const Batch& batch : batches) {
        A::plan_with_nthreads(1);
        const Values alone = transform<A>(batch);
        for (const int several : {4, 3}) {
            A::plan_with_nthreads(several);
            EXPECT_TRUE(transform<A>(batch) == alone) << batch << " with " << several << " threads";
            EXPECT_GT(kit::count_threads(), threads_at_start);
        }
    }
    A::plan_with_nthreads(1);
}

TYPED_TEST(Planning, ManyThreadsTransformAtOnce)
{
    using A = TypeParam;
    const Side spread = {.step = 2};
    check_at_once<A>({.n = {1000}, .in_place = true});
    check_at_once<A>({.n = {65536}, .in_place = true});
    check_at_once<A>({.kind = r2c, .n = {4096}, .in_place = true});
    check_at_once<A>({.kind = r2c, .n = {1000}, .in = spread, .out = spread, .in_place = true});
    A::plan_with_nthreads(2);  // for each of the eight
    check_at_once<A>({.n = {1009}});
    check_at_once<A>({.n = {300}, .howmany = 20, .in = {rows}, .out = {columns}});
    check_at_once<A>({.kind = c2r, .n = {60, 60}});
    check_at_once<A>({.kind = r2r, .n = {1000}, .kinds = {ARX_FFT_REDFT10}});
    A::plan_with_nthreads(1);
}

// The runtime ends threads that a smaller team leaves over, and makes new ones for the next that is larger.
TYPED_TEST(Planning, ThreadsOfAProgramStay)
{
    using A = TypeParam;
    constexpr int threads = 8;
    const auto team = [] {
        std::array<pid_t, threads> members;
#pragma omp parallel for schedule(static, 1) num_threads(threads)
        for (int i = 0; i < threads; ++i) members[i] = gettid();
        return members;
    };
    A::plan_with_nthreads(threads);
    const auto before = team();
    for (const int howmany : {threads * 100, 33, 9}) {
        transform<A>({.n = {512}, .howmany = howmany, .in = {columns}, .out = {columns}});
        EXPECT_EQ(team(), before) << howmany;
    }
    A::plan_with_nthreads(1);
}

// As Python's multiprocessing does it.
TYPED_TEST(Planning, ThreadsOfAParentAreNotWaitedFor)
{
    const Batch batch = {.n = {512}, .howmany = 33, .in = {columns}, .out = {columns}};
    TypeParam::plan_with_nthreads(4);
    const Values expected = transform<TypeParam>(batch);
    const pid_t child = fork();
    if (child == 0) {
        alarm(60);
        _exit(transform<TypeParam>(batch) != expected);
    }
    int status;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    TypeParam::plan_with_nthreads(1);
}

TYPED_TEST(Planning, MeasuredPlans)
{
    using A = TypeParam;
    const Batch batches[] = {
        {.n = {64}},
        {.n = {1000}},
        {.n = {41 * 6}},
        {.n = {1000}, .howmany = 3, .in = {columns}},
        {.n = {1000}, .howmany = 2, .in = {columns}, .out = {columns}},
        {.n = {12, 10}, .howmany = 4},
        {.kind = r2c, .n = {105}},
        {.kind = r2c, .n = {1001}},
        {.kind = c2r, .n = {105}, .howmany = 5, .in = {columns}, .out = {columns}},
        {.kind = c2r, .n = {6, 8, 10}},
        {.kind = r2r, .n = {9}, .kinds = {ARX_FFT_RODFT00}},
        {.kind = r2r, .n = {20, 12}, .kinds = {ARX_FFT_DHT, ARX_FFT_DHT}},
    };
    for (const Batch& batch : batches)
        EXPECT_LE(error(transform<A>(batch, ARX_FFT_MEASURE), transform<A>(batch)), 20 * A::accuracy * std::log2(count(batch.n))) << batch;
}

// Members that lie apart are transformed in blocks, and a smaller one at the end. Equal members have equal results, to the last bit.
TYPED_TEST(Planning, MembersOfAMeasuredBatchAreAlike)
{
    using A = TypeParam;
    constexpr int n = 600, howmany = 37;
    const Values member = some_values(n);
    Values x;
    for (int b = 0; b < howmany; ++b) x.insert(x.end(), member.begin(), member.end());
    const Batch batches[] = {{.n = {n}, .howmany = howmany, .in = {rows}, .out = {columns}},
        {.kind = r2c, .n = {n}, .howmany = howmany, .in = {columns}, .out = {rows}},
        {.kind = r2c, .n = {n}, .howmany = howmany, .in = {rows}, .out = {rows}}};
    for (int repeat = 0; repeat < 3; ++repeat)
        for (const Batch& batch : batches) {
            const Layout layout = batch.layout();
            const Arrays<typename A::Real> arrays(layout);
            const auto plan = batch.plan<A>(arrays.input(), arrays.output(), ARX_FFT_MEASURE);
            ASSERT_TRUE(plan);
            A::cleanup();  // leaves plans as they are
            arrays.write(x);
            A::execute(plan);
            A::destroy_plan(plan);
            const Values result = arrays.result();
            const std::size_t length = result.size() / howmany;
            int different = 0;
            for (std::size_t i = length; i < result.size(); ++i) different += result[i] != result[i - length];
            EXPECT_EQ(different, 0) << batch;
        }
}

// As the time of the processor says, whatever else the machine does.
TYPED_TEST(Planning, MeasuringKeepsToItsTime)
{
    using A = TypeParam;
    const Batch single = {.n = {110880}};
    const Layout layout = single.layout();
    const Arrays<typename A::Real> arrays(layout);
    const auto time = [&](unsigned flags) {
        const auto start = std::clock();
        const auto plan = single.plan<A>(arrays.input(), arrays.output(), flags);
        A::execute(plan);
        A::destroy_plan(plan);
        return std::clock() - start;
    };
    A::set_timelimit(1e-6);
    A::set_timelimit(-1);
    EXPECT_LT(time(ARX_FFT_MEASURE), 12 * time(0));  // about 6 times as much; without a limit at least 20 times
    A::set_timelimit(0);
}

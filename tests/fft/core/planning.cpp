// Plans that use several threads, and plans that were measured: they must do the same as plain ones.
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cfenv>
#include <ctime>
#include <thread>

#include "tests/fft/transforms.hpp"

using namespace fft;

namespace {

template <class Precision> struct Planning : testing::Test {
};
TYPED_TEST_SUITE(Planning, Precisions);

// A transform of some kind whose arrays hold so many complex numbers.
template <class A> struct Transform {
    std::vector<int> n;
    int howmany, in_stride, in_distance, out_stride, out_distance;
    std::size_t room;
    int kind = -1;  // of a transform between reals; -1 is complex, -2 from reals to half spectra, -3 back

    typename A::Plan plan(const Array<A>& in, const Array<A>& out, unsigned flags) const
    {
        const auto x = in.data(), y = out.data();
        const auto re_x = reinterpret_cast<typename A::Real*>(x), re_y = reinterpret_cast<typename A::Real*>(y);
        const int rank = n.size(), is = in_stride, id = in_distance, os = out_stride, od = out_distance;
        const std::vector<unsigned> kinds(rank, kind);
        if (kind == -1) return A::plan_many_dft(rank, n.data(), howmany, x, nullptr, is, id, y, nullptr, os, od, 1, flags);
        if (kind == -2) return A::plan_many_dft_r2c(rank, n.data(), howmany, re_x, nullptr, is, id, y, nullptr, os, od, flags);
        if (kind == -3) return A::plan_many_dft_c2r(rank, n.data(), howmany, x, nullptr, is, id, re_y, nullptr, os, od, flags);
        return A::plan_many_r2r(rank, n.data(), howmany, re_x, nullptr, is, id, re_y, nullptr, os, od, kinds.data(), flags);
    }

    Array<A> run(unsigned flags) const
    {
        Array<A> in(room), out(room);
        std::feclearexcept(FE_ALL_EXCEPT), std::feraiseexcept(FE_DIVBYZERO);
        const auto made = plan(in, out, flags);
        EXPECT_TRUE(made);
        EXPECT_EQ(std::fetestexcept(FE_ALL_EXCEPT), FE_DIVBYZERO);  // which is the program's own
        EXPECT_EQ(out.untouched(0), flags != ARX_FFT_MEASURE);      // only measuring runs it
        if (!made) return out;
        const Values x = some_values(room);
        for (std::size_t i = 0; i < room; ++i) in.set(i, x[i]);
        A::execute(made);
        A::destroy_plan(made);
        EXPECT_TRUE(in.intact() && out.intact());
        return out;
    }
};

template <class A> Values values(const Array<A>& array)
{
    Values all(array.size());
    for (std::size_t i = 0; i < all.size(); ++i) all[i] = array[i];
    return all;
}

// An emulator may have a thread more for a moment, while the program starts.
const int threads_at_start = [] {
    int fewest = kit::count_threads();
    for (int i = 0; i < 20; ++i) usleep(1000), fewest = std::min(fewest, kit::count_threads());
    return fewest;
}();

}  // namespace

TYPED_TEST(Planning, ThreadsDontChangeABit)
{
    using A = TypeParam;
    const Transform<A> transforms[] = {{{100}, 100, 1, 100, 1, 100, 10000}, {{512}, 33, 33, 1, 33, 1, 512 * 33},
        {{512}, 9, 9, 1, 9, 1, 512 * 9}, {{1000}, 70, 70, 1, 1, 1000, 70000}, {{1000}, 70, 1, 1000, 70, 1, 70000},
        {{60, 50}, 1, 1, 1, 1, 1, 3000}, {{105}, 21, 1, 105, 1, 53, 2205, -2}, {{30, 18}, 5, 5, 1, 5, 1, 2700, -3},
        {{512}, 39, 39, 1, 39, 1, 512 * 39, -2}, {{1056}, 17, 17, 1, 17, 1, 1056 * 17}, {{100}, 51, 51, 1, 51, 1, 5100, ARX_FFT_RODFT00},
        {{150000}, 1, 1, 0, 1, 0, 150000}};
    for (const Transform<A>& transform : transforms) {
        A::plan_with_nthreads(1);
        const Values alone = values(transform.run(0));
        for (const int several : {4, 3}) {
            A::plan_with_nthreads(several);
            EXPECT_TRUE(values(transform.run(0)) == alone) << transform.n[0] << " with " << several << " threads";
            EXPECT_GT(kit::count_threads(), threads_at_start);
        }
    }
    A::plan_with_nthreads(1);
}

// They have one of two inputs, and one of two plans: half of them make their own meanwhile. Every other transform works in place, the
// others have two threads each.
TYPED_TEST(Planning, ManyThreadsTransformAtOnce)
{
    using A = TypeParam;
    const Transform<A> transforms[] = {{{1000}, 1, 1, 1, 1, 1, 1000}, {{1009}, 1, 1, 1, 1, 1, 1009}, {{65536}, 1, 1, 1, 1, 1, 65536},
        {{300}, 20, 1, 300, 20, 1, 6000}, {{4096}, 1, 1, 1, 1, 1, 4096, -2}, {{60, 60}, 1, 1, 1, 1, 1, 3600, -3},
        {{1000}, 1, 2, 1, 2, 1, 2000, -2}, {{1000}, 1, 1, 1, 1, 1, 1000, ARX_FFT_REDFT10}};
    bool in_place = false;
    for (const Transform<A>& transform : transforms) {
        in_place = !in_place;
        A::plan_with_nthreads(in_place ? 1 : 2);
        const std::size_t room = transform.room;
        std::vector in(2, Array<A>(room));
        const Values x = some_values(2 * room);
        for (std::size_t i = 0; i < x.size(); ++i) in[i % 2].set(i / 2, x[i]);
        const auto make_plan = [&] {
            const Array<A> from(room), to(room);
            return transform.plan(from, in_place ? from : to, 0);
        };
        const auto run = [&](typename A::Plan plan, int k, Array<A>& result) {
            if (in_place) result = in[k];
            A::execute_dft(plan, in_place ? result.data() : in[k].data(), result.data());
        };
        typename A::Plan plan;
        std::thread([&] { plan = make_plan(); }).join();  // it outlives its maker
        ASSERT_TRUE(plan);
        std::vector expected(2, Array<A>(room));
        for (const int k : {0, 1}) run(plan, k, expected[k]);
        std::atomic<int> wrong = 0;
        std::vector<std::thread> team;
        for (int t = 0; t < 8; ++t)
            team.emplace_back([&, k = t % 2, plans = t < 4] {
                const auto own = plans ? make_plan() : nullptr;
                Array<A> result(room);
                for (std::size_t points = 0; points < 50000; points += room) {
                    run(own ? own : plan, k, result);
                    wrong += std::memcmp(result.data(), expected[k].data(), room * sizeof(typename A::Complex)) != 0;
                }
                A::destroy_plan(own);
            });
        for (auto& thread : team) thread.join();
        EXPECT_EQ(wrong, 0) << transform.n[0] << " kind " << transform.kind;
        A::destroy_plan(plan);
    }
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
        Transform<A>{{512}, howmany, howmany, 1, howmany, 1, 512ul * howmany}.run(0);
        EXPECT_EQ(team(), before) << howmany;
    }
    A::plan_with_nthreads(1);
}

// As Python's multiprocessing does it.
TYPED_TEST(Planning, ThreadsOfAParentAreNotWaitedFor)
{
    const Transform<TypeParam> transform = {{512}, 33, 33, 1, 33, 1, 512 * 33};
    TypeParam::plan_with_nthreads(4);
    const Values expected = values(transform.run(0));
    const pid_t child = fork();
    if (child == 0) {
        alarm(60);
        _exit(values(transform.run(0)) != expected);
    }
    int status;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    TypeParam::plan_with_nthreads(1);
}

TYPED_TEST(Planning, MeasuredPlans)
{
    using A = TypeParam;
    const Transform<A> transforms[] = {{{64}, 1, 1, 1, 1, 1, 64}, {{1000}, 1, 1, 1, 1, 1, 1000}, {{41 * 6}, 1, 1, 1, 1, 1, 246},
        {{1000}, 3, 3, 1, 1, 1000, 3000}, {{1000}, 2, 2, 1, 2, 1, 2000}, {{12, 10}, 4, 1, 120, 1, 120, 480},
        {{105}, 1, 1, 1, 1, 1, 105, -2}, {{1001}, 1, 1, 1, 1, 1, 1001, -2}, {{105}, 5, 5, 1, 5, 1, 525, -3},
        {{6, 8, 10}, 1, 1, 1, 1, 1, 480, -3}, {{9}, 1, 1, 1, 1, 1, 9, ARX_FFT_RODFT00}, {{20, 12}, 1, 1, 1, 1, 1, 240, ARX_FFT_DHT}};
    for (const Transform<A>& transform : transforms)
        EXPECT_LE(error(transform.run(ARX_FFT_MEASURE), values(transform.run(0))), 20 * A::accuracy * std::log2(transform.room))
            << transform.n[0] << " kind " << transform.kind;
}

// Members that lie apart are transformed in blocks, and a smaller one at the end. Equal members have equal results, to the last bit.
TYPED_TEST(Planning, MembersOfAMeasuredBatchAreAlike)
{
    using A = TypeParam;
    constexpr int n = 600, howmany = 37, bins = n / 2 + 1;
    const Transform<A> rows_to_columns = {{n}, howmany, 1, n, howmany, 1, n * howmany},
                       columns_to_rows = {{n}, howmany, howmany, 1, 1, bins, n * howmany, -2},
                       real_rows = {{n}, howmany, 1, n, 1, bins, n * howmany, -2};
    const Values x = some_values(n);
    for (int repeat = 0; repeat < 3; ++repeat)
        for (const Transform<A>* transform : {&rows_to_columns, &columns_to_rows, &real_rows}) {
            const bool real = transform->kind == -2;
            Array<A> in(transform->room), out(transform->room);
            const auto plan = transform->plan(in, out, ARX_FFT_MEASURE);
            ASSERT_TRUE(plan);
            A::cleanup();  // leaves plans as they are
            const auto numbers = reinterpret_cast<typename A::Real*>(in.data());
            for (int i = 0; i < n * howmany; ++i) {
                const int place = i % n * transform->in_stride + i / n * transform->in_distance;
                if (real) numbers[place] = x[i % n].real();
                else in.set(place, x[i % n]);
            }
            A::execute(plan);
            A::destroy_plan(plan);
            int different = 0;
            for (int k = 0; k < (real ? bins : n); ++k)
                for (int b = 1; b < howmany; ++b) {
                    const int first = k * transform->out_stride;
                    different += out[first + b * transform->out_distance] != out[first];
                }
            EXPECT_EQ(different, 0) << "kind " << transform->kind << " input stride " << transform->in_stride;
        }
}

// As the time of the processor says, whatever else the machine does.
TYPED_TEST(Planning, MeasuringKeepsToItsTime)
{
    const auto time = [](unsigned flags) {
        const auto start = std::clock();
        Transform<TypeParam>{{110880}, 1, 1, 1, 1, 1, 110880}.run(flags);
        return std::clock() - start;
    };
    TypeParam::set_timelimit(1e-6);
    TypeParam::set_timelimit(-1);
    EXPECT_LT(time(ARX_FFT_MEASURE), 12 * time(0));  // 4 or 5 times as much; without a limit at least 20 times
    TypeParam::set_timelimit(0);
}

// What lies inside the core, compiled for one precision: lengths, twiddle factors, memory, and solvers that the planner would
// not choose by itself.
#include <algorithm>
#include <numeric>
#include <optional>
#include <span>
#include <thread>

#include "fft/codelets/complex/batches.hpp"
#include "fft/codelets/complex/outer_products.hpp"
#include "fft/core/chain.hpp"
#include "fft/core/convolution.hpp"
#include "fft/core/move.hpp"
#include "fft/core/numbers.hpp"
#include "fft/core/threads.hpp"
#include "fft/core/twiddle.hpp"
#include "fft/interface/request.hpp"
#include "tests/fft/codelets/radices.hpp"
#include "tests/fft/transforms.hpp"

using namespace VFFT;

namespace {

constexpr double accuracy = by_precision(1e-15, 5e-7, 2e-3);

Problem complex_1d(i64 n, i64 sign = -1)
{
    Problem problem;
    problem.as(Kind::c2c, sign).shape({n, 1, 1});
    return problem;
}
Problem between_reals(R2rKind kind, i64 n)
{
    Problem problem = complex_1d(n).as(Kind::r2r, -1);
    problem.kinds[0] = kind;
    return problem;
}

Cpx number(fft::Value value) { return {Real(value.real()), Real(value.imag())}; }
template <class Numbers> fft::Values values(const Numbers& numbers)
{
    fft::Values all;
    for (const auto [re, im] : numbers) all.emplace_back(re, im);
    return all;
}

std::vector<u64> chain(const Problem& problem)
{
    const Chain stages = fft_factor_c2c(problem, problem.last().n);
    return {stages.radix, stages.radix + stages.count};
}

}  // namespace

TEST(Chain, HasTheFewestStagesThatPay)
{
    const std::pair<int, std::size_t> chains[] = {{64, 2}, {37, 1}, {74, 2}, {81, 2}, {1000, 3}, {2000, 3}, {5040, 3}, {4096, 3}};
    for (const auto& [n, stages] : chains) EXPECT_EQ(chain(complex_1d(n)).size(), stages) << n;
    for (const int n : {41, 83 * 192, 1763 * 6})
        EXPECT_EQ(chain(complex_1d(n))[0], fft_strip_factors(n, std::array<std::uint8_t, 2>{2, 3}));
    EXPECT_EQ(chain(complex_1d(3000).batch({5, 1, 1})), chain(complex_1d(3000).batch({500, 1, 1})));  // or bits would depend on the batch
    EXPECT_EQ(fft_factor_c2c(complex_1d(1), 1).count, 0);

    for (const int n : {1, 2, 74, 37 * 37}) EXPECT_FALSE(fft_has_large_prime_factor(n)) << n;
    for (const int n : {41, 82, 41 * 43}) EXPECT_TRUE(fft_has_large_prime_factor(n)) << n;
    for (const int n : {1, 2, 3, 37, 65537}) EXPECT_TRUE(fft_is_prime(n)) << n;
    for (const int n : {4, 9, 49, 1763}) EXPECT_FALSE(fft_is_prime(n)) << n;
    for (const auto& [prime, root] : {std::pair(41, 6), {3631, 15}}) EXPECT_EQ(fft_find_root(prime), root);  // 3630 ends in 11 * 11
    constexpr std::uint8_t small[] = {16, 8, 5, 4, 3, 2};
    EXPECT_EQ(fft_strip_factors(7 * 64, small), 7u);
    EXPECT_EQ(fft_strip_factors(2916, small), 1u);
}

TEST(Twiddles, MirrorExactlyAndLieInBlocks)
{
    const auto equal = [](Cpx a, double re, double im) { return a.re == Real(re) && a.im == Real(im); };
    for (const i64 n : {4, 7, 12, 90, 1000}) {
        const Roots roots(n);
        for (i64 k = 0; k <= n; ++k) {
            const Cpx a = fft_twiddle_exact(k, n), b = fft_twiddle_exact(-k, n);
            const double re = std::cos(2 * M_PI * k / n), im = std::sin(2 * M_PI * k / n);
            EXPECT_TRUE(4 * k % n || equal(a, std::round(re), std::round(im))) << k << " of " << n;
            EXPECT_TRUE(equal(roots(k), a.re, a.im) && equal(roots(k - n), a.re, a.im)) << k << " of " << n;
            EXPECT_TRUE(a.re == b.re && a.im == -b.im) << k << " of " << n;
            EXPECT_NEAR(a.re, re, accuracy);
            EXPECT_NEAR(a.im, im, accuracy);
        }
    }
    // Five columns of a stage of radix 3, whose places are written as column and leg:
    constexpr u64 l = 5, m = 2, n = 3 * l * m;
    const std::pair<u64, std::vector<int>> layouts[] = {{1, {1, 2, 11, 12, 21, 22, 31, 32, 41, 42}},
        {2, {1, 11, 2, 12, 21, 31, 22, 32, 41, 42}}, {0, {1, 11, 21, 31, 41, 2, 12, 22, 32, 42}}};
    for (const auto& [width, places] : layouts) {
        Cpx table[2 * l];
        twiddles(table, Roots(n), 3, l, m, -1, width);
        for (u64 i = 0; i < 2 * l; ++i) {
            const Cpx expected = fft_twiddle_exact(-i64(places[i] / 10 * (places[i] % 10) * m), n);
            EXPECT_TRUE(equal(table[i], expected.re, expected.im)) << "width " << width << " place " << i;
        }
    }
}

template <class T> void check_moves()
{
    for (const i64 rows : {0, 1, 3, 4, 13, 16, 17, 70, 130})
        for (const i64 cols : {0, 1, 5, 8, 15, 17, 33, 70}) {
            const i64 is = cols + 2, os = rows + 1;
            const kit::Guarded<T> in(rows * is), out(cols * os), strided(rows * 3), dense(rows);
            char* const bytes = reinterpret_cast<char*>(in.data());
            for (u64 i = 0; i < in.size() * sizeof(T); ++i) bytes[i] = char(i * 7 + i / 256);
            kit::Guarded<T> expected(out.size());
            for (i64 i = 0; i < rows; ++i)
                for (i64 j = 0; j < cols; ++j) expected[j * os + i] = in[i * is + j];
            transpose(in.data(), out.data(), rows, cols, is, os);
            EXPECT_TRUE(out.same_bits(expected) && out.intact()) << rows << " x " << cols;
            if constexpr (has_outer_products && sizeof(T) == sizeof(Cpx))
                if (matrix_unit_bytes()) {
                    const kit::Guarded<T> tiled(out.size());
                    sme_transpose_complex(rows, cols, in, is, tiled, os);
                    EXPECT_TRUE(tiled.same_bits(expected) && tiled.intact()) << rows << " x " << cols << " by the matrix unit";
                }

            copy_1d(in.data(), strided.data(), rows, is, 3);
            copy_1d(strided.data(), dense.data(), rows, 3, 1);
            for (i64 i = 0; i < rows; ++i) EXPECT_FALSE(std::memcmp(&dense[i], &in[i * is], sizeof(T))) << i << " of " << rows;
        }
}

TEST(Moves, CopyAndTransposeInAnyShape)
{
    check_moves<Real>();
    check_moves<Cpx>();
}

TEST(Memory, IsAlignedAndReportedWhenMissing)
{
    for (const u64 bytes : {0, 1, 1000}) {
        void* const block = fft_internal_malloc(bytes);
        EXPECT_TRUE(block && reinterpret_cast<u64>(block) % 64 == 0);
        fft_internal_free(block);
    }
    EXPECT_FALSE(fft_internal_malloc(SIZE_MAX) || fft_internal_malloc(SIZE_MAX - 71) || fft_internal_malloc(SIZE_MAX / 2));
    double foreign[4] = {};
    fft_internal_free(foreign + 2);
    fft_internal_free(nullptr);
}

namespace {

int succeeding = INT_MAX, failing = 1;  // so many allocations succeed, then so many fail
std::atomic<int> blocks = 0;            // that weren't released yet

bool may_allocate() { return --succeeding >= 0 || succeeding < -failing; }

}  // namespace

extern "C" {
void *__libc_malloc(size_t), *__libc_calloc(size_t, size_t), __libc_free(void*);

#pragma GCC visibility push(default)  // for the C++ library too
void* malloc(size_t bytes) { return may_allocate() ? ++blocks, __libc_malloc(bytes) : nullptr; }
void* calloc(size_t count, size_t bytes) { return may_allocate() ? ++blocks, __libc_calloc(count, bytes) : nullptr; }
void free(void* block) { blocks -= block != nullptr, __libc_free(block); }
#pragma GCC visibility pop
}

// Planning does without what it can't have, or gives up. Execution needs none.
TEST(Memory, MayEndAnywhere)
{
    const Dimension columns_to_rows[] = {{6, 41, 1}, {41, 1, 6}};
    std::vector<Problem> problems = {complex_1d(41 * 6), complex_1d(1).shape(columns_to_rows, 2),
        complex_1d(100).shape({100, 1, 5}).batch({5, 100, 1}), complex_1d(105).as(Kind::r2c, -1).batch({5, 106, 53}),
        complex_1d(101).as(Kind::c2r, 1).shape({101, 5, 5}).batch({5, 1, 1}), between_reals(R2rKind::dht, 101),
        between_reals(R2rKind::redft11, 29).batch({5, 29, 29})};
    if (has_scaled_codelets) problems.push_back(complex_1d(60).as(Kind::scaled_r2c, -1).batch({5, 60, 31}));
    std::vector<Cpx> x(600), y(x.size());
    for (Problem problem : problems)
        for (const unsigned flags : {0u, ARX_FFT_MEASURE}) {
            bool enough;
            const auto transform = [&](int allocations) {
                succeeding = allocations;
                FftPlan* const plan = plan_problem(problem.on(x.data(), y.data()), flags);
                enough = std::exchange(succeeding, INT_MAX) >= 0;
                std::ranges::transform(fft::some_values(x.size()), x.begin(), number);
                std::ranges::fill(y, Cpx{0, 0});
                const auto run = [&] { succeeding = 0, plan->run(x.data(), y.data()), succeeding = INT_MAX; };
                if (plan) std::thread(run).join();  // which keeps no memory yet
                fft_plan_destroy_node(plan);
                return plan != nullptr;
            };
            const auto result = [&] {
                const std::span wide(reinterpret_cast<const WideCpx*>(y.data()), y.size() / 2);
                return is_scaled(problem.kind) ? values(wide) : values(y);
            };
            failing = flags ? 1 : INT_MAX;  // a single one, or all from there on
            EXPECT_TRUE(transform(INT_MAX));
            const fft::Values expected = result();
            const int before = blocks;
            int allocations = 0;
            for (enough = false; !enough; ++allocations)
                if (transform(allocations))
                    EXPECT_LE(fft::error(result(), expected), 20 * accuracy)
                        << "kind " << int(problem.kind) << ", n " << problem.last().n << ", after " << allocations;
                else EXPECT_FALSE(enough);
            EXPECT_TRUE(allocations > 3 && blocks == before);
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
    const int before = blocks;  // the thread may keep what it took
    take_both();
    EXPECT_EQ(blocks, before);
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
    plan.work_bytes = SIZE_MAX;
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

TEST(Threads, AreSetForAllPlansOrForThoseOfOneThread)
{
    const auto seen_by_another = [] {
        u64 count = 0;
        std::thread([&] { count = fft_thread_count(); }).join();
        return count;
    };
    for (const auto& [given, taken] : std::map<int, u64>{{-3, 1}, {0, 1}, {7, 7}, {1000, 512}}) {
        VFFT_EXPORT(plan_with_nthreads)(given);
        EXPECT_EQ(fft_thread_count(), taken);
    }
    std::thread([] {
        VFFT_EXPORT(plan_with_nthreads_local)(2);
        EXPECT_EQ(fft_thread_count(), 2u);
    }).join();
    EXPECT_EQ(seen_by_another(), 512u);
}

// Within a parallel region, even one of a single thread, a team isn't kept for the next transform.
TEST(Threads, AreNoMoreThanNeededWhereTheyAreMadeAnew)
{
    std::atomic<int> team = 0;
#pragma omp parallel num_threads(1)
    on_threads(2, 5, [&](int) { team = omp_get_num_threads(); });
    EXPECT_EQ(team, 2);
}

TEST(Solvers, GiveTheRightResultOnTheirOwn)
{
    struct Row {
        const char* solver;
        std::vector<int> lengths;
        int stride = 1, howmany = 1;  // neighbours
    };
    const std::vector<int> chains = {22, 64, 74, 96, 210, 1000, 1024, 1024 * 5, 29 * 31, 31 * 37 * 2, 23 * 19 * 3};
    const std::vector<int> all_radices(std::begin(radices), std::end(radices)), sve_radices = {2, 3, 5, 8, 13, 16, 24, 37, 64};
    const std::vector<int> primes = {41, 47 * 16, 43 * 31 * 24}, small_primes = {41, 43 * 2, 67, 83 * 31 * 8, 251},
                           any_factors = {41, 83, 166, 41 * 43, 83 * 31 * 8};
    std::vector<Row> rows = {{"solve_problem_c2c_1d_direct_sve", sve_radices},
        {"solve_problem_c2c_1d_direct_scalar", {2, 3, 5, 8, 13, 16, 24}}, {"solve_problem_c2c_1d_sve", chains},
        {"solve_problem_c2c_1d_sve", chains, 3}, {"solve_problem_c2c_1d_sve", chains, 7, 7}, {"solve_problem_c2c_1d_sve", chains, 9, 8},
        {"solve_problem_c2c_many_direct_parallel_sve", all_radices, 21, 19}, {"solve_problem_c2c_1d_odd_sve", small_primes},
        {"solve_problem_c2c_1d_rader_sve", primes}, {"solve_problem_c2c_1d_rader_sve", primes, 3},
        {"solve_problem_c2c_1d_dit_sve", {16, 64, 1000, 16384}}, {"solve_problem_c2c_1d_bluestein_sve", any_factors},
        {"solve_problem_c2c_1d_bluestein_sve", any_factors, 2}};
    if (has_neon_codelets)
        rows.insert(
            rows.end(), {{"solve_problem_c2c_1d_direct_neon", all_radices}, {"solve_problem_c2c_1d_direct_discrete_neon", all_radices, 2},
                            {"solve_problem_c2c_1d_neon", chains}, {"solve_problem_c2c_1d_neon", chains, 5}});
    if (has_neon_batches)
        rows.insert(
            rows.end(), {{"solve_problem_c2c_many_direct_parallel_neon", all_radices, 10, 7}, {"solve_problem_c2c_1d_neon", chains, 2, 2},
                            {"solve_problem_c2c_1d_neon", chains, 5, 3}, {"solve_problem_c2c_1d_neon", chains, 8, 8}});
    std::map<int, fft::Values> spectra;  // backward, of the first member; each of the others is a little smaller than the one before
    const auto check = [&](const Row& row, int n, int sign, int out_stride) {
        SCOPED_TRACE(testing::Message() << row.solver << " n " << n << " strides " << row.stride << ", " << out_stride << " sign " << sign);
        Problem problem = complex_1d(n, sign).shape({n, row.stride, out_stride});
        problem.batch({row.howmany, 1, 1});
        problem.measure = std::strcmp(row.solver, "solve_problem_c2c_1d_dit_sve");  // the only one that wouldn't do more then
        FftPlan plan(problem);
        ASSERT_TRUE(plan_with(plan, row.solver));

        const auto size = [](int member) { return 1 - member / 32.0; };  // times x, a number that halves can hold
        const auto room = [&](int stride) { return (n - 1) * stride + row.howmany; };
        const kit::Guarded<Cpx> in(room(row.stride)), out(room(out_stride));
        const fft::Values x = fft::some_values(n);
        for (int b = 0; b < row.howmany; ++b)
            for (int i = 0; i < n; ++i) in[i * row.stride + b] = number(size(b) * x[i]);
        fft::run_beside_another(plan, in.data(), out.data());
        if (out_stride == row.stride) {
            const kit::Guarded<Cpx> both = in;
            plan.run(both.data(), both.data());
            EXPECT_TRUE(both.same_bits(out)) << "in place";
        }

        fft::Values &spectrum = spectra[n], result(n);
        if (spectrum.empty()) spectrum = fft::dft(x, 1);
        for (int b = 0; b < row.howmany; ++b) {
            for (int i = 0; i < n; ++i) {
                const Cpx y = out[i * out_stride + b];
                result[sign > 0 ? i : (n - i) % n] = fft::Value(y.re, y.im) / size(b);
            }
            EXPECT_LE(fft::error(result, spectrum), accuracy * std::log2(n) * (fft_has_large_prime_factor(n) ? 10 : 1));
        }
    };
    kit::on_smallest_stack([&] {
        for (const Row& row : rows)
            for (const int n : row.lengths)
                for (const int sign : {-1, 1}) {
                    check(row, n, sign, row.stride);
                    if (row.stride > 1) check(row, n, sign, row.stride + 1);
                }
    });
}

// Conversions inside the stages give the same bits as those before and after an ordinary transform.
TEST(Solvers, OfScaledTransformsAgree)
{
    if (!has_scaled_codelets) return;
    const char *const chain = "solve_problem_c2c_1d_scaled", *const conversions = "solve_problem_scaled";
    for (const auto& [n, howmany] : {std::pair{16, 1}, {60, 1}, {64, 1}, {4096, 1}, {41, 1}, {16, 40}, {64, 40}, {1000, 30}}) {
        const i64 is = howmany == 1 ? 1 : howmany + 1, os = howmany;
        std::vector<Cpx> x(n * is);
        std::ranges::transform(fft::some_values(x.size()), x.begin(), number);
        const Problem problem = complex_1d(n, 1).as(Kind::scaled_c2c, 1).shape({n, is, os}).batch({howmany, 1, 1}).on(x.data(), nullptr);
        FftPlan planned(problem), other(problem);
        ASSERT_TRUE(fft_planner_plan(planned) && plan_with(other, conversions));
        EXPECT_STREQ(planned.solver, n == 41 ? conversions : chain);
        std::vector<float> y(2 * n * os), expected(y);
        planned.run(x.data(), y.data());
        other.run(x.data(), expected.data());
        EXPECT_EQ(y, expected) << n << ", howmany " << howmany;
    }
}

TEST(Solvers, RefuseLengthsWithoutAScalarCodelet)
{
    for (const int n : {14, 22, 64}) {
        FftPlan plan(complex_1d(n));
        EXPECT_FALSE(plan_with(plan, "solve_problem_c2c_1d_direct_scalar")) << n;
    }
}

// Member b of a batch is the first one times 2^b, and so is its transform, to the last bit. The gaps hold NaN.
TEST(Solvers, TransformEveryMemberOfABatchAlike)
{
    if (!has_neon_batches) return;
    struct Side {
        i64 stride, distance;
        i64 place(i64 k, i64 member) const { return k * stride + member * distance; }
    };
    const auto check = [](int n, int howmany, Side from, Side to, int sign) {
        SCOPED_TRACE(testing::Message() << howmany << " of " << n << " sign " << sign << " strides " << from.stride << ", " << to.stride);
        FftPlan plan(complex_1d(n, sign).shape({n, from.stride, to.stride}).batch({howmany, from.distance, to.distance}));
        plan.measure = true;
        ASSERT_TRUE(plan_with(plan, "solve_problem_c2c_many_direct_assemble_neon"));
        const Real gap = std::nanf("");
        const kit::Guarded<Cpx> in(from.place(n - 1, howmany - 1) + 1, {gap, gap}), out(to.place(n - 1, howmany - 1) + 1, {gap, gap});
        const fft::Values x = fft::some_values(n);
        for (int b = 0; b < howmany; ++b)
            for (int k = 0; k < n; ++k) in[from.place(k, b)] = number(std::ldexp(1, b) * x[k]);
        plan.run(in.data(), out.data());
        fft::Values first(n);
        kit::Guarded<Cpx> expected(out.size(), {gap, gap});
        for (int k = 0; k < n; ++k) {
            const Cpx y = out[to.place(k, 0)];
            first[k] = {double(y.re), double(y.im)};
            for (int b = 0; b < howmany; ++b) expected[to.place(k, b)] = {Real(std::ldexp(y.re, b)), Real(std::ldexp(y.im, b))};
        }
        EXPECT_LE(fft::error(first, fft::dft(x, sign)), accuracy * std::log2(n));
        EXPECT_TRUE(out.same_bits(expected) && out.intact());
        if (from.stride != to.stride || from.distance != to.distance) return;
        plan.run(in.data(), in.data());
        EXPECT_TRUE(in.same_bits(expected) && in.intact()) << "in place";
    };
    for (const int n : radices)
        for (const int howmany : {2, 3, 7, 8})
            for (const int sign : {-1, 1}) {
                const Side rows = {1, n}, neighbours = {howmany, 1};
                for (const Side side : {rows, {1, n + 2}, {3, 3 * n + 1}, {5, 5 * n}, {2 * howmany, 2}})
                    check(n, howmany, side, side, sign);
                check(n, howmany, rows, neighbours, sign);
                check(n, howmany, neighbours, rows, sign);
            }
}

TEST(Convolutions, HaveFastLengths)
{
    const std::map<i64, i64> fast = {
        {41, 96}, {97, 196}, {101, 256}, {131, 280}, {863, 1728}, {1201, 2401}, {1763, 3528}, {1949, 3920}, {4099, 8232}};
    for (const auto& [p, length] : fast)
        for (const i64 width : {1, 2, 14}) {
            const ConvolutionChain chain = find_convolution_chain(2 * p - 1, 5 * p / 2, width);
            EXPECT_EQ(std::accumulate(chain.radix, chain.radix + chain.count, 1, std::multiplies()), chain.length);
            EXPECT_TRUE(chain.length >= 2 * p - 1 && chain.length <= 5 * p / 2) << p;
            EXPECT_LE(chain.cost, find_convolution_chain(length, length, width).cost) << p;
        }
    EXPECT_EQ(find_convolution_chain(41, 41, 1).count, 0);
}

TEST(Convolutions, AreAsAccurateAsOtherTransforms)
{
    for (const int n : {167, 193, 227, 263, 269, 283, 1009}) {  // an impulse, whose spectrum is known exactly
        FftPlan plan(complex_1d(n, 1));
        ASSERT_TRUE(fft_planner_plan(plan));
        std::vector<Cpx> in(n), out(n);
        in[1].re = 1;
        plan.run(in.data(), out.data());
        EXPECT_LE(fft::error(values(out), fft::roots(n, 1)), 2.5 * by_precision(0x1p-53, 0x1p-24, 0x1p-11) * std::sqrt(std::log2(n))) << n;
    }
}

// Two rows of the longest reals that share their array with a spectrum.
TEST(Planner, MeasuresRowsWith64Bits)
{
    const int n[] = {2, 0x7ffffffe};
    Problem problem;
    fft_problem_set_dims(problem.as(Kind::r2c, -1), 2, n, nullptr, 1, nullptr, 1);
    EXPECT_EQ(problem.dims[0].is, i64(1) << 31);
    EXPECT_EQ(problem.dims[0].os, i64(1) << 30);
}

// Set aside, the two loops continue each other, and an odd batch has a last member that goes another way.
TEST(Planner, JoinsLoopsThatContinueEachOther)
{
    const Dimension loops[] = {{15, 90, 60}, {15, 1, 4}};
    Problem problem;
    problem.as(Kind::r2c, -1).shape({6, 15, 1}).batch(loops, 2);
    const kit::Guarded<Real> x(2 * 900);
    kit::Integers(1).fill(x);
    const kit::Guarded<Real> one = x, several = x;
    for (const kit::Guarded<Real>* data : {&one, &several}) {
        problem.threads = data == &one ? 1 : 3;
        FftPlan plan(problem);
        ASSERT_TRUE(fft_planner_plan(plan));
        plan.run(data->data(), data->data());
    }
    EXPECT_TRUE(one.same_bits(several)) << "by several threads";
}

// Elements a power of two apart compete in the cache, and neighbours are moved then: the last bits don't tell.
TEST(Planner, TransformsColumnsAlikeWhereverTheyLie)
{
    constexpr i64 n = 512, howmany = 37, dense = howmany, far = 1024;
    const Cpx gap = {Real(std::nanf("")), 0};
    kit::Guarded<Cpx> x(n * howmany), expected(n * howmany);
    std::ranges::transform(fft::some_values(n * howmany), x.begin(), number);
    const auto spread = [&](const kit::Guarded<Cpx>& columns, i64 stride) {
        kit::Guarded<Cpx> array((n - 1) * stride + howmany, gap);
        copy_2d(columns.data(), array.data(), n, howmany, howmany, stride);
        return array;
    };
    const auto transform = [&](i64 from, i64 to, u64 threads, const Cpx* in, Cpx* out) {
        Problem problem = complex_1d(n, 1).shape({n, from, to}).batch({howmany, 1, 1}).on(in, out);
        problem.threads = threads;
        FftPlan plan(problem);
        ASSERT_TRUE(fft_planner_plan(plan));
        plan.run(in, out);
    };
    transform(dense, dense, 1, x.data(), expected.data());
    for (const u64 threads : {1, 3})
        for (const auto& [from, to] : {std::pair{far, far}, {far, dense}, {dense, far}}) {
            SCOPED_TRACE(testing::Message() << "strides " << from << " " << to << " threads " << threads);
            const kit::Guarded<Cpx> in = spread(x, from), out((n - 1) * to + howmany, gap);
            transform(from, to, threads, in.data(), out.data());
            EXPECT_TRUE(out.same_bits(spread(expected, to)) && out.intact());
            if (from != to) continue;
            transform(from, to, threads, in.data(), in.data());
            EXPECT_TRUE(in.same_bits(out) && in.intact()) << "in place";
        }
}

TEST(Planner, TakesTheFirstSolverThatAccepts)
{
    struct Row {
        Problem problem;
        const char *solver, *executor;
    };
    const bool neon = has_neon_codelets;
    Cpx output;
    const auto reals = [&](i64 n, i64 stride, i64 howmany) {
        const i64 distance = 2 * n * stride;
        return complex_1d(n).as(Kind::r2c, -1).shape({n, stride, stride}).batch({howmany, distance, distance}).on(nullptr, &output);
    };
    const auto cosines = [](i64 n, i64 howmany) { return between_reals(R2rKind::redft10, n).batch({howmany, n, n}); };
    const Row rows[] = {
        {complex_1d(12), neon ? "solve_problem_c2c_1d_direct_neon" : "solve_problem_c2c_1d_direct_sve",
            neon ? "execute_c2c_1d_direct_neon" : "execute_c2c_1d_direct_sve"},
        {complex_1d(64), "solve_problem_c2c_1d_sve", "execute_1d_sve"},
        {complex_1d(1000), "solve_problem_c2c_1d_sve", "execute_1d_sve"},
        {complex_1d(1000).shape({1000, 1, 2}), "solve_problem_c2c_1d_sve", "execute_1d_discrete_sve"},
        {complex_1d(12).batch({0, 12, 12}), "solve_problem_many_reset", "execute_many_reset"},
        {complex_1d(12).shape({12, 9, 9}).batch({9, 1, 1}), "solve_problem_c2c_many_direct_parallel_sve",
            "execute_c2c_many_direct_parallel_sve"},
        {complex_1d(64).shape({64, 9, 9}).batch({9, 1, 1}), "solve_problem_c2c_1d_sve", "execute_1d_neighbours_sve"},
        {complex_1d(1000).shape({1000, 99, 99}).batch({99, 1, 1}), "solve_problem_c2c_many_block_col_col",
            "execute_c2c_many_block_col_col_parallel"},
        {complex_1d(1000).shape({1000, 1024, 1024}).batch({99, 1, 1}), "solve_problem_c2c_many_block_col_col",
            "execute_c2c_many_block_col_col_parallel"},
        {complex_1d(1024).shape({1024, 1024, 1024}).batch({99, 1, 1}), "solve_problem_many_apart", "execute_many_apart"},
        {complex_1d(12).batch({9, 12, 12}),
            by_precision("solve_problem_dft_many", "solve_problem_c2c_many_direct_assemble_neon", "solve_problem_many_apart"),
            by_precision("execute_many", "execute_c2c_many_direct_assemble_neon", "execute_many_apart")},
        // Rows whose stages fill vectors go together if there are more of them.
        {complex_1d(120).batch({5, 120, 120}), "solve_problem_dft_many", "execute_many"},
        {complex_1d(120).batch({12, 120, 120}),
            by_precision("solve_problem_dft_many", "solve_problem_many_apart", "solve_problem_many_apart"),
            by_precision("execute_many", "execute_many_apart", "execute_many_apart")},
        {complex_1d(125).batch({4, 125, 125}),
            by_precision("solve_problem_dft_many", "solve_problem_many_apart", "solve_problem_many_apart"),
            by_precision("execute_many", "execute_many_apart", "execute_many_apart")},
        {complex_1d(6).shape({6, 5, 1}).batch({5, 1, 6}), nullptr, "execute_overlay"},
        {complex_1d(37).as(Kind::r2c, -1), "solve_problem_real_1d_odd", "execute_r2c_by_definition"},
        {complex_1d(41).as(Kind::c2r, 1), "solve_problem_real_1d_odd", "execute_c2r_by_definition"},
        // Within one array, padded reals lie where their spectra do.
        {complex_1d(100).as(Kind::r2c, -1).batch({2, 102, 51}), "solve_problem_dft_many", "execute_many"},
        {complex_1d(100).as(Kind::c2r, 1).batch({2, 51, 102}), "solve_problem_dft_many", "execute_many"},
        // Reals of odd length go in pairs only where they have no chain of their own, and those with gaps together from 16 on, or from 8.
        {reals(825, 1, 9), "solve_problem_dft_many", "execute_many"},
        {reals(589, 1, 9), "solve_problem_r2c_many", "execute_r2c_many"},
        {reals(64, 3, 15), "solve_problem_dft_many", "execute_many"},
        {reals(33, 3, 7), "solve_problem_dft_many", "execute_many"},
        {reals(33, 3, 8), "solve_problem_many_apart", "execute_many_apart"},
        {reals(64, 3, 16), "solve_problem_many_apart", "execute_many_apart"},
        // Transforms between reals go together where they have no codelet.
        {cosines(29, 8), "solve_problem_many_apart", "execute_many_apart"},
        {cosines(29, 7), "solve_problem_dft_many", "execute_many"},
        {cosines(20, 8), "solve_problem_r2r_direct", "execute_r2r_direct"},
    };
    for (const Row& row : rows) {
        FftPlan plan(row.problem);
        ASSERT_TRUE(fft_planner_plan(plan)) << row.executor;
        EXPECT_STREQ(plan.solver, row.solver);
        EXPECT_STREQ(plan.executor, row.executor);
    }
}

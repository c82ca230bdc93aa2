// What the planner makes of problems: which way it takes, and plans that give the same numbers wherever these lie.
#include "fft/core/move.hpp"
#include "tests/fft/core/inside/problems.hpp"

using namespace VFFT;

namespace {

struct Choice {
    Problem problem;
    const char* executor;  // whose name also tells the solver
};

// Each plan also runs while its buffers are another thread's.
void expect_choices(const std::vector<Choice>& choices)
{
    const std::vector<Cpx> x(1 << 20, {1, 0});  // no problem here takes more
    std::vector<Cpx> y(x.size());
    for (const Choice& choice : choices) {
        FftPlan plan(choice.problem);
        ASSERT_TRUE(fft_planner_plan(plan)) << choice.executor;
        EXPECT_STREQ(plan.executor, choice.executor);
        fft::run_beside_another(plan, x.data(), y.data());
    }
}

}  // namespace

TEST(Planner, ChoosesAWayForComplexNumbers)
{
    const char *const one_by_one = "execute_many", *const moved = "execute_many_apart";
    Real imaginary[2][100] = {};
    Problem split = complex_1d(100);
    split.split = true, split.in_imaginary = imaginary[0], split.out_imaginary = imaginary[1];

    expect_choices({
        {complex_1d(12), has_neon_codelets ? "execute_c2c_1d_direct_neon" : "execute_c2c_1d_direct_sve"},
        {complex_1d(64), "execute_1d_sve"},
        {complex_1d(1000), "execute_1d_sve"},
        {complex_1d(1000).shape({1000, 1, 2}), "execute_1d_discrete_sve"},
        {split, "execute_split"},

        {rows(12, 0), "execute_many_reset"},
        {rows(12, 9), by_precision(one_by_one, "execute_c2c_many_direct_assemble_neon", moved)},
        // Rows whose stages fill vectors go together if there are more of them.
        {rows(120, 5), one_by_one},
        {rows(120, 12), by_precision(one_by_one, moved, moved)},
        {rows(125, 4), by_precision(one_by_one, moved, moved)},
        {complex_1d(6).shape({6, 5, 1}).batch({5, 1, 6}), "execute_overlay"},

        {neighbours(12, 9, 9), "execute_c2c_many_direct_parallel_sve"},
        {neighbours(64, 9, 9), "execute_1d_neighbours_sve"},
        {neighbours(1000, 99, 99), "execute_c2c_many_block_col_col_parallel"},
        {neighbours(1000, 99, 1024), "execute_c2c_many_block_col_col_parallel"},
        {neighbours(1024, 99, 1024), moved},
    });
}

TEST(Planner, ChoosesAWayForReals)
{
    // Between the members there is as much room as they take.
    const auto reals = [](i64 n, i64 howmany, i64 stride) {
        static Cpx elsewhere;
        const i64 distance = 2 * n * stride;
        return complex_1d(n).as(Kind::r2c, -1).shape({n, stride, stride}).batch({howmany, distance, distance}).on(nullptr, &elsewhere);
    };
    const auto cosines = [](i64 n, i64 howmany) { return between_reals(R2rKind::redft10, n).batch({howmany, n, n}); };
    const Dimension small_image[] = {{3, 4, 0}, {4, 1, 0}}, large_image[] = {{7, 0, 10}, {9, 0, 1}};

    expect_choices({
        {complex_1d(37).as(Kind::r2c, -1), "execute_r2c_by_definition"},
        {complex_1d(41).as(Kind::c2r, 1), "execute_c2r_by_definition"},
        {complex_1d(101).as(Kind::r2c, -1), "execute_1d_r2c_hartley"},
        {complex_1d(1).as(Kind::upsampling_2d, 0).shape(small_image, 2).batch(large_image, 2), "execute_upsampling_2d"},
        // Within one array, padded reals lie where their spectra do.
        {complex_1d(100).as(Kind::r2c, -1).batch({2, 102, 51}), "execute_many"},
        {complex_1d(100).as(Kind::c2r, 1).batch({2, 51, 102}), "execute_many"},
        // Reals of odd length go in pairs only where they have no chain of their own, and those with gaps together from 16 on, or from 8.
        {reals(825, 9, 1), "execute_many"},
        {reals(589, 9, 1), "execute_r2c_many"},
        {reals(64, 15, 3), "execute_many"},
        {reals(64, 16, 3), "execute_many_apart"},
        {reals(33, 7, 3), "execute_many"},
        {reals(33, 8, 3), "execute_many_apart"},
        // Transforms between reals go together where they have no codelet.
        {cosines(29, 7), "execute_many"},
        {cosines(29, 8), "execute_many_apart"},
        {cosines(20, 8), "execute_r2r_direct"},
    });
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
    Problem problem = complex_1d(6).as(Kind::r2c, -1).shape({6, 15, 1}).batch(loops, 2);
    const auto transform = [&](kit::Guarded<Real> x, u64 threads) {
        problem.threads = threads;
        FftPlan plan(problem);
        EXPECT_TRUE(fft_planner_plan(plan));
        plan.run(x.data(), x.data());
        return x;
    };
    const kit::Guarded<Real> x(2 * 900);
    kit::Integers(1).fill(x);
    EXPECT_TRUE(transform(x, 1).same_bits(transform(x, 3)));
}

namespace {

// Neighbouring columns, and so many numbers from row to row. Between them is NaN.
struct Columns {
    static constexpr i64 n = 512, howmany = 37;
    i64 stride;
    kit::Guarded<Cpx> numbers{u64((n - 1) * stride + howmany), Cpx{Real(std::nanf("")), 0}};

    bool same(const Columns& other) const { return numbers.same_bits(other.numbers) && numbers.intact(); }
    Columns with_stride(i64 other) const
    {
        const Columns columns = {other};
        copy_2d(numbers.data(), columns.numbers.data(), n, howmany, stride, other);
        return columns;
    }
};

void transform(const Columns& from, const Columns& to, u64 threads)
{
    const Cpx* const in = from.numbers;
    Cpx* const out = to.numbers;
    Problem problem = complex_1d(Columns::n, 1).shape({Columns::n, from.stride, to.stride}).batch({Columns::howmany, 1, 1}).on(in, out);
    problem.threads = threads;
    FftPlan plan(problem);
    ASSERT_TRUE(fft_planner_plan(plan));
    plan.run(in, out);
}

}  // namespace

// Elements a power of two apart compete in the cache, and neighbours are moved then: the last bits don't tell.
TEST(Planner, TransformsColumnsAlikeWhereverTheyLie)
{
    constexpr i64 dense = Columns::howmany, far = 1024;
    const Columns x = {dense}, expected = {dense};
    std::ranges::transform(fft::some_values(x.numbers.size()), x.numbers.begin(), number);
    transform(x, expected, 1);
    for (const u64 threads : {1, 3})
        for (const auto& [from, to] : {std::pair{far, far}, {far, dense}, {dense, far}}) {
            SCOPED_TRACE(testing::Message() << "strides " << from << " and " << to << ", " << threads << " threads");
            const Columns in = x.with_stride(from), out = {to};
            transform(in, out, threads);
            EXPECT_TRUE(out.same(expected.with_stride(to)));
            if (from != to) continue;
            transform(in, in, threads);
            EXPECT_TRUE(in.same(out)) << "in place";
        }
}

// Solvers on their own: a transform is offered to a single one, also where the planner would never choose it.
#include "fft/codelets/complex/batches.hpp"
#include "tests/fft/codelets/radices.hpp"
#include "tests/fft/core/inside/problems.hpp"

using namespace VFFT;

namespace {

// Where the members of a batch lie on one side of a transform. In the gaps is NaN.
struct Side {
    i64 stride, distance;

    bool operator==(const Side&) const = default;
    i64 place(i64 k, i64 member) const { return k * stride + member * distance; }
    kit::Guarded<Cpx> make_array(i64 n, i64 howmany) const
    {
        const Real nan = std::nanf("");
        return kit::Guarded<Cpx>(place(n - 1, howmany - 1) + 1, {nan, nan});
    }

    // Each member is x times a size of its own.
    kit::Guarded<Cpx> write(const fft::Values& x, const std::vector<double>& sizes) const
    {
        const kit::Guarded<Cpx> array = make_array(x.size(), sizes.size());
        for (u64 b = 0; b < sizes.size(); ++b)
            for (u64 k = 0; k < x.size(); ++k) array[place(k, b)] = number(sizes[b] * x[k]);
        return array;
    }
    fft::Values read(const kit::Guarded<Cpx>& array, i64 n, i64 member, double size) const
    {
        fft::Values x(n);
        for (i64 k = 0; k < n; ++k) x[k] = value(array[place(k, member)]) / size;
        return x;
    }
};

struct Layout {
    i64 n, howmany;
    Side from, to;
};

void expect_right_results(FftPlan& plan, const Layout& layout)
{
    const auto& [n, howmany, from, to] = layout;
    std::vector<double> sizes;  // no two alike; halves can hold the products
    for (int b = 0; b < howmany; ++b) sizes.push_back(1 - b / 32.0);
    const kit::Guarded<Cpx> in = from.write(fft::some_values(n), sizes), out = to.make_array(n, howmany);
    fft::run_beside_another(plan, in.data(), out.data());
    const fft::Values spectrum = spectrum_of_some_values(n, plan.sign);
    for (int b = 0; b < howmany; ++b) EXPECT_LE(fft::error(to.read(out, n, b, sizes[b]), spectrum), allowed_error(n)) << "member " << b;
    if (from != to) return;
    plan.run(in.data(), in.data());
    EXPECT_TRUE(in.same_bits(out) && in.intact()) << "in place";
}

// To the last bit, wherever they lie. What lies between them stays as it is.
void expect_equal_results_of_equal_members(const FftPlan& plan, const Layout& layout)
{
    const auto& [n, howmany, from, to] = layout;
    const std::vector<double> equal(howmany, 1);
    const kit::Guarded<Cpx> in = from.write(fft::some_values(n), equal), out = to.make_array(n, howmany);
    plan.run(in.data(), out.data());
    EXPECT_TRUE(out.same_bits(to.write(to.read(out, n, 0, 1), equal)) && out.intact());
}

void check(const char* solver, const Layout& layout, i64 sign, bool measure = true)
{
    const auto& [n, howmany, from, to] = layout;
    SCOPED_TRACE(testing::Message() << solver << ", " << howmany << " of length " << n << ", sign " << sign << ", strides " << from.stride
                                    << " and " << to.stride << ", distances " << from.distance << " and " << to.distance);
    FftPlan plan(complex_1d(n, sign).shape({n, from.stride, to.stride}).batch({howmany, from.distance, to.distance}));
    plan.measure = measure;
    ASSERT_TRUE(plan_with(plan, solver));
    expect_right_results(plan, layout);
    const bool lie_apart = from.distance != 1 || to.distance != 1;  // then not all of them go the same way
    if (lie_apart) expect_equal_results_of_equal_members(plan, layout);
}

}  // namespace

TEST(Solvers, GiveTheRightResultOnTheirOwn)
{
    const std::vector<int> direct(std::begin(radices), std::end(radices));  // by one codelet
    const std::vector<int> chains = {22, 64, 74, 96, 210, 1000, 1024, 1024 * 5, 29 * 31, 31 * 37 * 2, 23 * 19 * 3};
    struct Row {
        const char* solver;
        std::vector<int> lengths;
        int stride = 1, howmany = 1;  // of neighbours
        bool exists = true;           // in this precision
        bool measure = true;          // solvers then take more lengths, except for one that takes none
    };
    const Row rows[] = {
        {.solver = "solve_problem_c2c_1d_direct_scalar", .lengths = {2, 3, 5, 8, 13, 16, 24}},
        {.solver = "solve_problem_c2c_1d_direct_sve", .lengths = {2, 3, 5, 8, 13, 16, 24, 37, 64}},
        {.solver = "solve_problem_c2c_1d_direct_neon", .lengths = direct, .exists = has_neon_codelets},
        {.solver = "solve_problem_c2c_1d_direct_discrete_neon", .lengths = direct, .stride = 2, .exists = has_neon_codelets},
        {.solver = "solve_problem_c2c_many_direct_parallel_sve", .lengths = direct, .stride = 21, .howmany = 19},
        {.solver = "solve_problem_c2c_many_direct_parallel_neon",
            .lengths = direct,
            .stride = 10,
            .howmany = 7,
            .exists = has_neon_batches},
        {.solver = "solve_problem_c2c_1d_sve", .lengths = chains},
        {.solver = "solve_problem_c2c_1d_sve", .lengths = chains, .stride = 3},
        {.solver = "solve_problem_c2c_1d_sve", .lengths = chains, .stride = 7, .howmany = 7},
        {.solver = "solve_problem_c2c_1d_sve", .lengths = chains, .stride = 9, .howmany = 8},
        {.solver = "solve_problem_c2c_1d_dit_sve", .lengths = {16, 64, 1000, 16384}, .measure = false},
        {.solver = "solve_problem_c2c_1d_neon", .lengths = chains, .exists = has_neon_codelets},
        {.solver = "solve_problem_c2c_1d_neon", .lengths = chains, .stride = 5, .exists = has_neon_codelets},
        {.solver = "solve_problem_c2c_1d_neon", .lengths = chains, .stride = 2, .howmany = 2, .exists = has_neon_batches},
        {.solver = "solve_problem_c2c_1d_neon", .lengths = chains, .stride = 5, .howmany = 3, .exists = has_neon_batches},
        {.solver = "solve_problem_c2c_1d_neon", .lengths = chains, .stride = 8, .howmany = 8, .exists = has_neon_batches},
        {.solver = "solve_problem_c2c_1d_odd_sve", .lengths = {41, 43 * 2, 67, 83 * 31 * 8, 251}},
        {.solver = "solve_problem_c2c_1d_rader_sve", .lengths = {41, 47 * 16, 43 * 31 * 24}},
        {.solver = "solve_problem_c2c_1d_rader_sve", .lengths = {41, 47 * 16, 43 * 31 * 24}, .stride = 3},
        {.solver = "solve_problem_c2c_1d_bluestein_sve", .lengths = {41, 83, 166, 41 * 43, 83 * 31 * 8}},
        {.solver = "solve_problem_c2c_1d_bluestein_sve", .lengths = {41, 83, 166, 41 * 43, 83 * 31 * 8}, .stride = 2},
    };
    kit::on_smallest_stack([&] {
        for (const Row& row : rows)
            for (const int n : row.lengths)
                for (const int sign : {-1, 1}) {
                    if (!row.exists) continue;
                    const Side side = {row.stride, 1}, wider = {row.stride + 1, 1};
                    check(row.solver, {n, row.howmany, side, side}, sign, row.measure);
                    if (row.stride > 1) check(row.solver, {n, row.howmany, side, wider}, sign, row.measure);
                }
    });
}

TEST(Solvers, TransformMembersThatLieApart)
{
    if (!has_neon_batches) return;
    for (const int n : radices)
        for (const int howmany : {2, 3, 7, 8})
            for (const int sign : {-1, 1}) {
                const Side rows = {1, n}, neighbours = {howmany, 1};
                std::vector<Layout> layouts = {{n, howmany, rows, neighbours}, {n, howmany, neighbours, rows}};
                for (const Side side : {rows, {1, n + 2}, {3, 3 * n + 1}, {5, 5 * n}, {2 * howmany, 2}})
                    layouts.push_back({n, howmany, side, side});
                for (const Layout& layout : layouts) check("solve_problem_c2c_many_direct_assemble_neon", layout, sign);
            }
}

TEST(Solvers, RefuseLengthsWithoutAScalarCodelet)
{
    for (const int n : {14, 22, 64}) {
        FftPlan plan(complex_1d(n));
        EXPECT_FALSE(plan_with(plan, "solve_problem_c2c_1d_direct_scalar")) << n;
    }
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
        const Problem problem = complex_1d(n).as(Kind::scaled_c2c, 1).shape({n, is, os}).batch({howmany, 1, 1}).on(x.data(), nullptr);
        FftPlan planned(problem), other(problem);
        ASSERT_TRUE(fft_planner_plan(planned) && plan_with(other, conversions));
        EXPECT_STREQ(planned.solver, n == 41 ? conversions : chain);
        std::vector<float> y(2 * n * os), expected(y);
        planned.run(x.data(), y.data());
        other.run(x.data(), expected.data());
        EXPECT_EQ(y, expected) << n << ", howmany " << howmany;
    }
}

// The impulse has a spectrum that is known exactly.
TEST(Solvers, OfLargePrimesAreAsAccurateAsOthers)
{
    constexpr double unit = by_precision(0x1p-53, 0x1p-24, 0x1p-11);  // of rounding
    for (const int n : {167, 193, 227, 263, 269, 283, 1009}) {
        FftPlan plan(complex_1d(n, 1));
        ASSERT_TRUE(fft_planner_plan(plan));
        std::vector<Cpx> impulse(n), out(n);
        impulse[1].re = 1;
        plan.run(impulse.data(), out.data());
        EXPECT_LE(fft::error(values(out), fft::roots(n, 1)), 2.5 * unit * std::sqrt(std::log2(n))) << n;
    }
}

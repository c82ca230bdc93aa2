// The extended distributed transforms: any boxes, slabs and pencils, every way to exchange.
#include <gtest/gtest.h>
#include <omp.h>
#include <stdlib.h>

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <complex>
#include <string>
#include <vector>

#include "fft/mpi/ext_plan.hpp"
#include "include/vfft_mpi.h"
#include "tests/fft/mpi/shims.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;
using Value = std::complex<double>;
using Plan = VFFT_EXPORT(mpi_ext_plan);
#define MPI(function) VFFT_EXPORT(mpi_##function)

namespace {

constexpr double tolerance = sizeof(Real) == 8 ? 1e-14 : sizeof(Real) == 4 ? 2e-6 : 1e-2;  // relative, in the 2-norm

constexpr int natural[3] = {0, 1, 2}, rotated[3] = {2, 0, 1}, reversed[3] = {2, 1, 0};

// Variables of the environment for the length of a scope.
class Environment
{
public:
    explicit Environment(std::vector<std::pair<const char*, const char*>> variables) : variables(std::move(variables))
    {
        for (const auto& [name, value] : this->variables)
            if (value) setenv(name, value, 1);
    }
    ~Environment()
    {
        for (const auto& variable : variables) unsetenv(variable.first);
    }

private:
    std::vector<std::pair<const char*, const char*>> variables;
};

// The part of an array that this process has.
struct Local {
    int lo[3], hi[3];
    const int* order;
    i64 volume;

    Local(const int (&n)[3], int type, const int* order) : order(order)
    {
        const i64 size[] = {n[0], n[1], n[2]};
        i64 first[3], last[3];
        volume = MPI(local_size_transposed_ext)(3, size, everyone, type, order, first, last);
        std::copy_n(first, 3, lo), std::copy_n(last, 3, hi);
    }
    Local(const int* first, const int* last, const int* order) : order(order), volume(1)
    {
        for (int d = 0; d < 3; ++d) lo[d] = first[d], hi[d] = last[d], volume *= hi[d] - lo[d] + 1;
    }
    const int* axes() const { return order ? order : natural; }
    // This process's part of an array whose element (i, j, k) is rows[0][i] * rows[1][j] * rows[2][k]. Its spectrum is the same product of
    // the transformed rows.
    std::vector<Real> product(const std::vector<Value> (&rows)[3], bool complex) const
    {
        const int* const axis = axes();
        std::vector<Real> numbers;
        int i[3], &inner = i[axis[0]], &middle = i[axis[1]], &outer = i[axis[2]];
        for (outer = lo[axis[2]]; outer <= hi[axis[2]]; ++outer)
            for (middle = lo[axis[1]]; middle <= hi[axis[1]]; ++middle)
                for (inner = lo[axis[0]]; inner <= hi[axis[0]]; ++inner) {
                    const Value number = rows[0][i[0]] * rows[1][i[1]] * rows[2][i[2]];
                    numbers.push_back(Real(number.real()));
                    if (complex) numbers.push_back(Real(number.imag()));
                }
        return numbers;
    }
};

// Between reals each axis has a transform of its own. There and back, the last two count twice.
constexpr int kinds[2][3] = {{ARX_FFT_DHT, ARX_FFT_REDFT10, ARX_FFT_RODFT10}, {ARX_FFT_DHT, ARX_FFT_REDFT01, ARX_FFT_RODFT01}};

// What element j of a row adds to element k of its transform.
Value weight(Kind kind, int axis, int j, int k, int n)
{
    const double circle = 2 * M_PI * (j * k % n) / n, half = M_PI * (j + 0.5) / n;
    if (kind != Kind::r2r) return std::polar(1.0, -circle);
    return axis == 0 ? std::cos(circle) + std::sin(circle) : axis == 1 ? 2 * std::cos(half * k) : 2 * std::sin(half * (k + 1));
}

// Most transforms have two names.
void transform(Kind kind, Plan plan, const Real* in, Real* out, bool back, bool normalize)
{
    if (kind == Kind::r2r) MPI(execute_r2r_ext)(plan, in, out, normalize);
    else if (kind == Kind::c2c && in == out) MPI(execute_dft_ext)(plan, in, out, normalize, back ? 1 : -1);
    else if (kind == Kind::c2c) (back ? MPI(backward_c2c) : MPI(forward_c2c))(plan, in, out, normalize);
    else if (in == out) (back ? MPI(execute_dft_c2r_ext) : MPI(execute_dft_r2c_ext))(plan, in, out, normalize);
    else (back ? MPI(backward_c2r) : MPI(forward_r2c))(plan, in, out, normalize);
}

// There and back: from array to array, which leaves the input as it is, and in place with twice the data. Either divides by the number of
// elements, one on the way back, the other on the way there.
template <class Planner>
void check(Kind kind, const int (&n)[3], const Local& in, const Local& out, Planner planner, const std::string& what)
{
    const auto plan = [&](const Local& from, const Local& to, bool back) {
        const int* const axis = from.axes();
        const int by_place[] = {kinds[back][axis[0]], kinds[back][axis[1]], kinds[back][axis[2]]};
        return planner(from, to, back, by_place);
    };
    std::feclearexcept(FE_ALL_EXCEPT);
    const Plan there = plan(in, out, false), back = plan(out, in, true);
    EXPECT_FALSE(std::fetestexcept(FE_ALL_EXCEPT & ~FE_INEXACT)) << what;
    ASSERT_TRUE(there && back) << what;
    std::vector<Value> rows[3], transformed[3];
    for (int d = 0; d < 3; ++d) {
        for (int j = 0; j < n[d]; ++j) rows[d].push_back(Value((d + 2) * j % 13 - 3.5, kind == Kind::c2c ? j : 0) / 16.0);
        for (int k = 0; k < n[d]; ++k) {
            transformed[d].emplace_back();
            for (int j = 0; j < n[d]; ++j) transformed[d][k] += rows[d][j] * weight(kind, d, j, k, n[d]);
        }
    }
    const std::vector<Real> data = in.product(rows, kind == Kind::c2c), spectrum = out.product(transformed, kind != Kind::r2r);
    const auto expect = [&](const Real* result, const std::vector<Real>& expected, const char* which, double gain = 1) {
        double wrong = 0, all = 0;
        for (std::size_t i = 0; i < expected.size(); ++i)
            wrong += std::pow(double(result[i]) / gain - double(expected[i]), 2), all += std::pow(double(expected[i]), 2);
        EXPECT_LE(std::sqrt(wrong), tolerance * std::sqrt(all))
            << which << ", kind " << int(kind) << ", axis " << in.axes()[0] << " or " << out.axes()[0] << " contiguous, " << what;
    };
    const double gain = kind == Kind::r2r ? 4 : 1, elements = n[0] * n[1] * n[2];
    kit::Guarded<Real> first(data.size()), second(spectrum.size(), Real(NAN)), third(data.size(), Real(NAN)),
        same(std::max(data.size(), spectrum.size()));
    for (std::size_t i = 0; i < data.size(); ++i) first[i] = data[i], same[i] = 2 * data[i];
    transform(kind, there, first, second, false, false);
    transform(kind, there, same, same, false, true);
    EXPECT_TRUE(std::equal(data.begin(), data.end(), first.data())) << what;
    expect(second, spectrum, "there"), expect(same, spectrum, "there in place", 2 / elements);
    transform(kind, back, second, third, true, true);
    transform(kind, back, same, same, true, false);
    expect(third, data, "back", gain), expect(same, data, "back in place", 2 * gain);
    EXPECT_TRUE(first.intact() && second.intact() && third.intact() && same.intact()) << what;
    for (const Plan plan : {there, back}) VFFT_EXPORT(destroy_plan_ext)(plan);
}

struct Case {
    Kind kind;
    int n[3];
    int type;
    const int *in_order, *out_order;
};

void check(const Case& c, const std::string& what)
{
    const int(&n)[3] = c.n;
    const int spectrum[3] = {c.kind == Kind::r2c ? n[0] / 2 + 1 : n[0], n[1], n[2]};
    const FftMpiExtOptions options = {0, c.type};
    const auto planner = [&](const Local& from, const Local& to, bool back, const int* kind) {
        if (c.kind == Kind::r2r)
            return MPI(plan_r2r_3d_ext)(n[0], n[1], n[2], from.order, to.order, kind[0], kind[1], kind[2], everyone, options);
        const auto plan = c.kind == Kind::c2c ? MPI(plan_dft_3d_ext) : back ? MPI(plan_dft_c2r_3d_ext) : MPI(plan_dft_r2c_3d_ext);
        return plan(n[0], n[1], n[2], from.order, to.order, everyone, options);
    };
    check(
        c.kind, n, Local(n, c.type, c.in_order), Local(spectrum, c.type, c.out_order), planner, what + (c.type ? ", pencils" : ", slabs"));
}

// On four processes: from boxes that overlap and make no regular grid to those of one, and back.
void check_boxes(Kind kind, const int* in_order, const int* out_order, const std::string& what)
{
    constexpr int n[3] = {7, 6, 5}, half[3] = {4, 6, 5}, grids[2][3] = {{1, 4, 1}, {2, 2, 1}};
    constexpr int lo[4][3] = {{0, 0, 1}, {0, 2, 1}, {3, 2, 1}, {0, 0, 0}}, hi[4][3] = {{6, 2, 4}, {2, 5, 4}, {6, 5, 4}, {6, 5, 0}};
    for (const int type : {0, 1}) {
        int first[4][3], last[4][3];
        MPI(split_world)(kind == Kind::r2c ? half : n, grids[type], *first, *last);
        const Local in(lo[me()], hi[me()], in_order), out(first[me()], last[me()], out_order);
        const FftMpiExtOptions options = {0, type};
        const auto planner = [&](const Local& from, const Local& to, bool back, const int* kinds) {
            if (kind == Kind::r2r)
                return MPI(plan_create_r2r)(0, from.lo, from.hi, from.order, to.lo, to.hi, to.order, kinds, everyone, options);
            const auto plan = kind == Kind::c2c ? MPI(plan_create) : back ? MPI(plan_create_c2r) : MPI(plan_create_r2c);
            return plan(-1, from.lo, from.hi, from.order, to.lo, to.hi, to.order, everyone, options);
        };
        check(kind, n, in, out, planner, what + (type ? ", pencils" : ", slabs"));
    }
}

}  // namespace

TEST(Boxes, FollowTheDecomposition)
{
    if (processes() != 4) return;
    constexpr int n[3] = {16, 8, 12};
    const auto expect = [](const Local& box, const std::vector<int>& lo, const std::vector<int>& hi) {
        EXPECT_EQ(std::vector<int>(box.lo, box.lo + 3), lo);
        EXPECT_EQ(std::vector<int>(box.hi, box.hi + 3), hi);
    };
    const Local slab(n, 0, nullptr), pencil(n, 1, nullptr), first(n, 0, reversed);
    EXPECT_EQ(slab.volume, 384);
    EXPECT_EQ(pencil.volume, 384);
    if (me() == 2) expect(slab, {0, 0, 6}, {15, 7, 8});
    if (me() == 3) expect(pencil, {0, 4, 6}, {15, 7, 11});
    if (me() == 1) expect(first, {4, 0, 0}, {7, 7, 11});
    i64 lo[3], hi[3];
    const auto expect_found = [&](i64 volume, const Local& box) {
        EXPECT_EQ(volume, box.volume);
        EXPECT_TRUE(std::equal(lo, lo + 3, box.lo) && std::equal(hi, hi + 3, box.hi));
    };
    const i64 size[] = {16, 8, 12}, bad[] = {4, 0, 4};
    expect_found(MPI(local_size_ext)(3, size, everyone, 0, lo, hi), slab);
    expect_found(MPI(local_size_3d_ext)(16, 8, 12, everyone, 1, lo, hi), pencil);
    expect_found(MPI(local_size_3d_transposed_ext)(16, 8, 12, everyone, 0, reversed, lo, hi), first);
    const Environment environment({std::pair{"DARODIV_PROC_GRID", "1,4,1"}});
    if (me() == 3) expect(Local(n, 1, nullptr), {0, 6, 0}, {15, 7, 11});
    EXPECT_EQ(MPI(local_size_ext)(3, bad, everyone, 0, lo, hi), -1);
}

TEST(Settings, ComeFromTheEnvironmentAndFitTogether)
{
    struct Row {
        const char *pre, *mid, *post;
        int algorithms[4];
        bool direct;
    };
    const Row rows[] = {
        {nullptr, nullptr, nullptr, {4, 4, 4, 4}, true},
        {"1", nullptr, nullptr, {4, 4, 4, 4}, true},
        {"2", "1", "3", {2, 1, 1, 3}, true},
        {nullptr, "5,1", nullptr, {5, 5, 5, 5}, true},
        {nullptr, "1,4", nullptr, {4, 4, 4, 4}, true},
        {nullptr, "1,8", nullptr, {4, 4, 4, 4}, true},
        {nullptr, "6", nullptr, {4, 6, 6, 4}, true},
        {"1", "8", nullptr, {1, 8, 8, 4}, true},
        {nullptr, "6", nullptr, {4, 4, 4, 4}, false},
        {"7", "1", "6", {4, 1, 1, 4}, false},
        {"x", "2,3,x", nullptr, {4, 4, 4, 4}, true},
        {"2x", "2,3", "9", {2, 2, 3, 4}, true},
    };
    const int grid[3] = {1, 1, processes()};
    for (const Row& row : rows) {
        const Environment environment(
            {{"DARODIV_PRE_A2A_ALGO", row.pre}, {"DARODIV_MID_A2A_ALGO", row.mid}, {"DARODIV_POST_A2A_ALGO", row.post}});
        const FftMpiConfig config = mpi_resolve_config(row.direct ? Kind::c2c : Kind::r2c, true, grid, everyone, 0);
        EXPECT_EQ(
            std::vector<int>({config.pre, config.mid1, config.mid2, config.post}), std::vector<int>(row.algorithms, row.algorithms + 4))
            << (row.mid ? row.mid : "");
    }
    shims.machines = 2;  // which share no memory
    const Environment environment({{"DARODIV_DECOMPOSE_TYPE", "0"}, {"DARODIV_MID_A2A_ALGO", "1"}, {"DARODIV_POST_A2A_ALGO", "8"}});
    const FftMpiConfig config = mpi_resolve_config(Kind::c2c, true, grid, everyone, 1);
    EXPECT_EQ(config.type, slabs);
    EXPECT_EQ(config.post, processes() > 1 ? 4 : 8);
    shims.machines = 1;
    int chosen[3];
    EXPECT_TRUE(mpi_read_proc_grid("1,2,4", pencils, 8, chosen));
    EXPECT_FALSE(mpi_read_proc_grid("2,2,2", pencils, 8, chosen));
    EXPECT_FALSE(mpi_read_proc_grid("1,8,1", slabs, 8, chosen));
    EXPECT_FALSE(mpi_read_proc_grid("1,2", pencils, 8, chosen));
    mpi_default_grid(pencils, 12, chosen);
    EXPECT_EQ(std::vector<int>(chosen, chosen + 3), (std::vector<int>{1, 4, 3}));
}

TEST(Transforms, ComeBackFromEveryOrder)
{
    constexpr int lines_first[3] = {0, 2, 1};
    for (const int type : {0, 1})
        for (const auto& [in, out] :
            {std::pair<const int*, const int*>{nullptr, nullptr}, {nullptr, rotated}, {rotated, nullptr}, {reversed, lines_first}})
            for (const Case& c : {Case{Kind::c2c, {8, 6, 10}, type, in, out}, {Kind::c2c, {1, 1, 3}, type, in, out},
                     {Kind::r2c, {9, 6, 5}, type, in, out}, {Kind::r2r, {9, 6, 5}, type, in, out}})
                check(c, "any order");
}

TEST(Transforms, RunOnSeveralThreads)
{
    on_two_threads([] { check({Kind::c2c, {8, 6, 10}, 1, nullptr, rotated}, "at the same time"); });
}

// As many as the caller allows and the thinnest box has planes, on the way back too.
TEST(Plans, CutTheirDataIntoTiles)
{
    if (processes() != 4) return;
    for (const auto& [most, tiles] : {std::pair{"100", 6}, {"3", 3}, {"0", 1}})
        for (const auto& [in, out] : {std::pair{natural, rotated}, {rotated, natural}}) {
            const Environment environment({{"DARODIV_MID_A2A_ALGO", "1"}, {"DARODIV_TILE_COUNT", most}});
            const Plan plan = MPI(plan_dft_3d_ext)(16, 8, 12, in, out, everyone, {0, 1});
            ASSERT_TRUE(plan);
            EXPECT_EQ(reinterpret_cast<FftMpiExtPlan*>(plan)->tile_count, tiles);
            VFFT_EXPORT(destroy_plan_ext)(plan);
        }
}

TEST(Plans, GiveThreadsToTheLocalTransforms)
{
    VFFT_EXPORT(plan_with_nthreads)(2);
    const Plan plan = MPI(plan_dft_3d_ext)(32, 24, 16, nullptr, nullptr, everyone, {0, 0});
    VFFT_EXPORT(plan_with_nthreads)(1);
    ASSERT_TRUE(plan);
    EXPECT_EQ(reinterpret_cast<FftMpiExtPlan*>(plan)->stages[0].forward[0]->threads, 2u);
    VFFT_EXPORT(destroy_plan_ext)(plan);
}

TEST(Exchanges, AllDeliverTheSame)
{
    const Case cases[] = {{Kind::c2c, {8, 14, 15}, 0, nullptr, nullptr}, {Kind::c2c, {8, 12, 9}, 1, nullptr, nullptr},
        {Kind::r2c, {10, 8, 6}, 1, reversed, nullptr}, {Kind::r2r, {8, 12, 9}, 1, nullptr, rotated}};
    // Only the first three cut the data into tiles.
    const int usual = omp_get_max_threads();
    for (const auto& [algorithms, tiles, threads] : {std::tuple{"12345678", "100", usual}, {"123", "3", 1}, {"123", "1", usual}}) {
        omp_set_num_threads(threads);
        for (const char digit : std::string(algorithms)) {
            const std::string algorithm(1, digit);
            const Environment environment({{"DARODIV_PRE_A2A_ALGO", algorithm.c_str()}, {"DARODIV_MID_A2A_ALGO", algorithm.c_str()},
                {"DARODIV_POST_A2A_ALGO", algorithm.c_str()}, {"DARODIV_TILE_COUNT", tiles}});
            for (const Case& c : cases) check(c, algorithm);
            if (processes() == 4) check_boxes(Kind::c2c, rotated, rotated, algorithm);
        }
    }
    omp_set_num_threads(usual);
}

// A spectrum in the order 2, 0, 1 stays where its last lines were transformed, and the way back begins there.
TEST(Exchanges, AreFewestWhenTheSpectrumStaysWhereItWasComputed)
{
    if (processes() != 4) return;
    const auto count = [](Plan there, Plan back, auto execute_there, auto execute_back) {
        std::vector<Real> in(1024), spectrum(1024);
        shims.sent = 0;
        execute_there(there, in.data(), spectrum.data(), 0);
        execute_back(back, spectrum.data(), in.data(), 0);
        for (const Plan plan : {there, back}) VFFT_EXPORT(destroy_plan_ext)(plan);
        return long(shims.sent);
    };
    for (const int type : {0, 1}) {
        const FftMpiExtOptions options = {0, type};
        // There and back each number takes part in 2 exchanges between slabs, or in 4 between pencils, which send 3 of 4 or half of them.
        const long own = 8 * 8 * 8 / 4, sent = type ? 4 * own / 2 : 2 * own * 3 / 4;
        const auto plan_complex = [&](const int* in, const int* out) { return MPI(plan_dft_3d_ext)(8, 8, 8, in, out, everyone, options); };
        const auto plan_real = [&](const int* in, const int* out) {
            return MPI(plan_r2r_3d_ext)(8, 8, 8, in, out, 2, 2, 2, everyone, options);
        };
        EXPECT_EQ(count(plan_complex(nullptr, rotated), plan_complex(rotated, nullptr), MPI(forward_c2c), MPI(backward_c2c)), 2 * sent)
            << type;
        EXPECT_EQ(count(plan_real(nullptr, rotated), plan_real(rotated, nullptr), MPI(execute_r2r_ext), MPI(execute_r2r_ext)), sent)
            << type;
        EXPECT_EQ(count(MPI(plan_dft_r2c_3d_ext)(14, 8, 8, nullptr, rotated, everyone, options),
                      MPI(plan_dft_c2r_3d_ext)(14, 8, 8, rotated, nullptr, everyone, options), MPI(forward_r2c), MPI(backward_c2r)),
            2 * sent)
            << type;
    }
}

// Where the boxes of the program make a grid that suits the transform, it begins in them.
TEST(Exchanges, StartFromTheGridOfTheBoxes)
{
    if (processes() != 4) return;
    constexpr int n[3] = {8, 8, 8}, grid[3] = {4, 1, 1};
    int lo[4][3], hi[4][3];
    MPI(split_world)(n, grid, *lo, *hi);
    const Plan plan = MPI(plan_create)(0, lo[me()], hi[me()], rotated, lo[me()], hi[me()], nullptr, everyone, {0, 0});
    ASSERT_TRUE(plan);
    EXPECT_FALSE(reinterpret_cast<FftMpiExtPlan*>(plan)->pre);
    VFFT_EXPORT(destroy_plan_ext)(plan);
}

TEST(Transforms, TakeAnyBoxes)
{
    if (processes() != 4) return;
    check_boxes(Kind::c2c, nullptr, nullptr, "boxes");
    for (const Kind kind : {Kind::c2c, Kind::r2c, Kind::r2r}) check_boxes(kind, rotated, reversed, "boxes");
}

// A launcher may give the variables of a shell to some processes only.
TEST(Settings, AreThoseOfTheFirstProcess)
{
    if (processes() != 4) return;
    for (const auto& [name, value] : {std::pair{"DARODIV_PROC_GRID", "1,1,4"}, {"DARODIV_DECOMPOSE_TYPE", "0"},
             {"DARODIV_MID_A2A_ALGO", "1"}, {"DARODIV_PRE_A2A_ALGO", "2"}, {"DARODIV_POST_A2A_ALGO", "3"}, {"DARODIV_TILE_COUNT", "2"}})
        for (const int process : {0, 3}) {
            const bool here = me() == process;
            const Environment environment({{"DARODIV_MID_A2A_ALGO", "2"}, {here ? name : "UNKNOWN", value}});
            check_boxes(Kind::c2c, nullptr, nullptr, name);
        }
}

// Where each process finds its box by itself, all have to divide the array alike.
TEST(Settings, DivideAnArrayAlikeOrGiveNoPlan)
{
    if (processes() != 4) return;
    for (const int process : {0, 3}) {
        const Environment environment({std::pair{me() == process ? "DARODIV_PROC_GRID" : "UNKNOWN", "1,1,4"}});
        Plan plan;
        const kit::Output output = kit::capture([&] { plan = MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, everyone, {0, 1}); });
        EXPECT_FALSE(plan);
        EXPECT_EQ(output.err, me() == 0 ? "Error: DARODIV_PROC_GRID must be the same on all processes\n" : "");
    }
    const Environment environment({std::pair{"DARODIV_PROC_GRID", "1,4,1"}});
    check({Kind::c2c, {8, 6, 10}, 1, nullptr, rotated}, "a grid of one column");
}

// Of all processes of the program, whatever the plan's are. Where they exchange tiles, the times of all threads count as one.
TEST(Profile, ListsTheTimesAndTheirAverages)
{
    int process;
    MPI_Comm_rank(MPI_COMM_WORLD, &process);
    for (const auto& [algorithm, mid, fast] : {std::tuple{"4", "6.000000", "4.000000"}, {"1", "3.000000", "2.000000"}}) {
        const Environment environment({std::pair{"DARODIV_MID_A2A_ALGO", algorithm}});
        const Plan plan = MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, everyone, {0, 1});
        ASSERT_TRUE(plan);
        FftMpiExtPlan& made = *reinterpret_cast<FftMpiExtPlan*>(plan);
        FftMpiProfile& profile = made.profile;
        mpi_profile_alloc(profile);
        ASSERT_EQ(profile.fft_fast.size(), 2u);
        profile.pre_times = {1, 2, 3, 4}, profile.mid1_times = {{5, 0, 0, 0}, {1, 0, 0, 0}}, profile.fft_fast = {1, 3};
        const std::string rank = "rank:" + std::to_string(process);
        std::vector<std::string> lines = {
            rank + ", tid:0, phase:pre, transpose_time=1.000000, pack_time=2.000000, unpack_time=3.000000, a2a_time=4.000000\n",
            rank + ", tid:1, phase:mid1, transpose_time=1.000000, ", rank + ", tid:1, phase:fast, fft_time=3.000000\n"};
        if (process == 0)
            lines.insert(lines.end(), {"overview: \npre transpose (avg):1.000000\npre pack (avg):2.000000\npre a2a (avg):4.000000\n",
                                          std::string("mid1 transpose (avg):") + mid, std::string("fft1d fast (avg):") + fast});
        for (const bool has_times : {true, false}) {
            const std::string text = kit::capture([&] { mpi_profile_report(made); }).out;
            for (const std::string& line : lines) EXPECT_EQ(text.find(line) != std::string::npos, has_times) << line << " in\n" << text;
            scal_profile_init(plan);
        }
        VFFT_EXPORT(destroy_plan_ext)(plan);
    }
}

// What a process needs has to come from somewhere, and all have to name the axes in the same order. Boxes may overlap.
TEST(Plans, AreNullForBoxesThatDoNotFit)
{
    if (processes() != 4) return;
    const FftMpiExtOptions slab = {0, 0}, pencil = {0, 1};
    const auto is_planned = [&](const int* in_lo, const int* in_hi, const int* out_lo, const int* out_hi, FftMpiExtOptions options) {
        const Plan plan = MPI(plan_create)(0, in_lo, in_hi, nullptr, out_lo, out_hi, nullptr, everyone, options);
        VFFT_EXPORT(destroy_plan_ext)(plan);
        return plan != nullptr;
    };
    const int first[3] = {0, 0, 2 * me()}, last[3] = {7, 7, 2 * me() + 1}, halo[3] = {7, 7, std::min(2 * me() + 2, 7)},
              beyond[3] = {7, 7, 2 * me() + 2}, gap[3] = {7, 7 - (me() == 1), 2 * me() + 1};
    for (const FftMpiExtOptions options : {slab, pencil}) {
        EXPECT_TRUE(is_planned(first, last, first, last, options));
        EXPECT_TRUE(is_planned(first, halo, first, halo, options));
        EXPECT_FALSE(is_planned(first, last, first, beyond, options));
        EXPECT_FALSE(is_planned(first, gap, first, last, options));
        const int* const order = me() == 2 ? rotated : nullptr;
        EXPECT_FALSE(MPI(plan_dft_3d_ext)(8, 8, 8, order, nullptr, everyone, options));
        EXPECT_FALSE(MPI(plan_create)(0, first, last, nullptr, first, last, order, everyone, options));
    }
}

TEST(Plans, AreNullOutsideOfTheCommunicatorAndForSizesBeyondAllMemory)
{
    i64 lo[3], hi[3];
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, MPI_COMM_NULL, {0, 1}));
    EXPECT_FALSE(MPI(plan_create)(0, natural, natural, nullptr, natural, natural, nullptr, MPI_COMM_NULL, {0, 1}));
    EXPECT_EQ(MPI(local_size_3d_ext)(8, 8, 8, MPI_COMM_NULL, 1, lo, hi), -1);
    const i64 long_side = 1 << 22;
    EXPECT_EQ(MPI(local_size_3d_ext)(long_side, long_side, long_side / 4, everyone, 1, lo, hi), -1);
    EXPECT_EQ(MPI(local_size_3d)(long_side, long_side, long_side / 4, everyone, lo, hi), -1);
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(long_side, long_side, long_side / 4, nullptr, nullptr, everyone, {0, 1}));
    // A process may send up to 2^31 numbers: here 3 messages of 2^30.
    if (processes() == 4) { EXPECT_FALSE(MPI(plan_dft_3d_ext)(2048, 2048, 2048, nullptr, nullptr, everyone, {0, 0})); }
    EXPECT_FALSE(MPI(plan_dft_3d)(long_side, long_side, long_side / 4, nullptr, nullptr, everyone, -1, 0));
}

TEST(Plans, EndTheProgramWithATextWhereMemoryRunsOut)
{
    if (processes() == 1) return;
    const Plan plan = MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, everyone, {0, 1});
    ASSERT_TRUE(plan);
    std::vector<Real> data(2 * 8 * 8 * 8);
    const kit::Output output = kit::capture([&] {
        shims.memory = false;
        EXPECT_THROW(MPI(forward_c2c)(plan, data.data(), data.data(), 0), Aborted);
        shims.memory = true;
    });
    EXPECT_EQ(output.err, "Error on process with rank " + std::to_string(me()) + ": Allocation of internal buffer failed\n");
    VFFT_EXPORT(destroy_plan_ext)(plan);
}

TEST(Plans, AreNullOnAllProcessesOrOnNone)
{
    const int lo[3] = {0, 0, 0}, hi[3] = {3, 3, me() < 2 ? 3 : -1}, no_box[3] = {3, 3, -2}, twice[3] = {0, 0, 2};
    const FftMpiExtOptions slab = {0, 0}, none = {0, 2};
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, 4, 4, nullptr, nullptr, everyone, none));
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, me() == 0 ? 0 : 4, 4, nullptr, nullptr, everyone, slab));
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, 4, 4, me() == 0 ? twice : nullptr, nullptr, everyone, slab));
    EXPECT_FALSE(MPI(plan_create)(0, lo, hi, twice, lo, hi, nullptr, everyone, slab));
    EXPECT_FALSE(MPI(plan_create)(0, lo, me() == 0 ? no_box : hi, nullptr, lo, hi, nullptr, everyone, slab));
    EXPECT_FALSE(MPI(plan_r2r_3d_ext)(4, 4, 4, nullptr, nullptr, 0, 11, 0, everyone, slab));
    shims.threads = false;
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, 4, 4, nullptr, nullptr, everyone, slab));
    shims.threads = true;
    {  // the runtime is there, but one process reaches no memory of others
        const Environment environment({{"DARODIV_MID_A2A_ALGO", "8"}, {me() == 0 ? "NO_SHARED_MEMORY" : "UNKNOWN", "1"}});
        const Plan plan = MPI(plan_dft_3d_ext)(4, 4, 4, nullptr, nullptr, everyone, slab);
        EXPECT_EQ(plan == nullptr, processes() > 1);
        VFFT_EXPORT(destroy_plan_ext)(plan);
    }
    // Two groups, each with all data on its first process: the others help. The plan outlives its communicator.
    const int communicators = shims.communicators;
    MPI_Comm comm;
    MPI_Comm_split(everyone, me() % 2, 0, &comm);
    const Plan plan = MPI(plan_create)(0, lo, hi, nullptr, lo, hi, nullptr, comm, slab);
    PMPI_Comm_free(&comm);
    ASSERT_TRUE(plan);
    std::vector<Cpx> data(me() < 2 ? 64 : 0, Cpx{Real(1), Real(0)});
    Real* const reals = reinterpret_cast<Real*>(data.data());
    MPI(forward_c2c)(plan, reals, reals, 1);
    if (me() < 2) { EXPECT_NEAR(double(data[0].re), 1, tolerance); }
    scal_profile_init(plan);
    VFFT_EXPORT(destroy_plan_ext)(plan);
    scal_profile_init(nullptr);
    VFFT_EXPORT(destroy_plan_ext)(nullptr);
    EXPECT_EQ(shims.communicators, communicators);
}

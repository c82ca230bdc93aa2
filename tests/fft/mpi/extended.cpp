// The extended distributed transforms: any boxes, slabs and pencils, every way to exchange.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <complex>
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

constexpr double tolerance = sizeof(Real) == 8 ? 1e-12 : sizeof(Real) == 4 ? 1e-4 : 5e-2;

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

struct Local {
    i64 lo[3], hi[3], volume;
    int order[3];

    Local(const int (&n)[3], int type, const int* wanted)
    {
        const i64 size[] = {n[0], n[1], n[2]};
        for (int d = 0; d < 3; ++d) order[d] = wanted ? wanted[d] : d;
        volume = MPI(local_size_transposed_ext)(3, size, MPI_COMM_WORLD, type, wanted, lo, hi);
    }
    Local(const int* first, const int* last) : volume(1), order{0, 1, 2}
    {
        for (int d = 0; d < 3; ++d) lo[d] = first[d], hi[d] = last[d], volume *= hi[d] - lo[d] + 1;
    }
    template <class F> void each(F f) const  // f(index in the local array, global index of each axis)
    {
        i64 at = 0, i[3];
        for (i[order[2]] = lo[order[2]]; i[order[2]] <= hi[order[2]]; ++i[order[2]])
            for (i[order[1]] = lo[order[1]]; i[order[1]] <= hi[order[1]]; ++i[order[1]])
                for (i[order[0]] = lo[order[0]]; i[order[0]] <= hi[order[0]]; ++i[order[0]]) f(at++, i);
    }
};

Value wave(const i64* i, const int (&point)[3], const int (&n)[3])
{
    double turns = 0;
    for (int d = 0; d < 3; ++d) turns += double(i[d] * point[d] % n[d]) / n[d];
    return std::polar(1.0, -2 * M_PI * turns);
}

struct Case {
    int n[3];
    int type;
    const int *in_order, *out_order;
};

// A one at a single place gives a pure wave; back again, in place, and divided by the size it is the one at that place.
void check_complex(const Case& c, const char* what)
{
    const Local in(c.n, c.type, c.in_order), out(c.n, c.type, c.out_order);
    const int point[3] = {c.n[0] - 1, c.n[1] / 2, c.n[2] / 3};
    std::vector<Cpx> data(in.volume), spectrum(std::max(in.volume, out.volume));
    in.each([&](i64 at, const i64* i) { data[at] = {Real(std::equal(point, point + 3, i)), Real(0)}; });
    const std::vector<Cpx> before = data;
    const auto reals = [](std::vector<Cpx>& v) { return reinterpret_cast<Real*>(v.data()); };

    const FftMpiExtOptions options = {0, c.type};
    const Plan plan = MPI(plan_dft_3d_ext)(c.n[0], c.n[1], c.n[2], c.in_order, c.out_order, MPI_COMM_WORLD, options);
    ASSERT_TRUE(plan) << what;
    MPI(forward_c2c)(plan, reals(data), reals(spectrum), 0);
    double worst = 0;
    out.each([&](i64 at, const i64* i) {
        worst = std::max(worst, std::abs(Value(double(spectrum[at].re), double(spectrum[at].im)) - wave(i, point, c.n)));
    });
    EXPECT_LT(worst, tolerance) << what;
    EXPECT_TRUE(std::equal(data.begin(), data.end(), before.begin(), [](Cpx a, Cpx b) { return a.re == b.re && a.im == b.im; })) << what;
    VFFT_EXPORT(destroy_plan_ext)(plan);

    const Plan back = MPI(plan_dft_3d_ext)(c.n[0], c.n[1], c.n[2], c.out_order, c.in_order, MPI_COMM_WORLD, options);
    ASSERT_TRUE(back) << what;
    MPI(execute_dft_ext)(back, reals(spectrum), reals(spectrum), 1, 1);
    worst = 0;
    in.each([&](i64 at, const i64*) {
        worst = std::max(worst, std::abs(Value(double(spectrum[at].re), double(spectrum[at].im)) - Value(double(before[at].re), 0)));
    });
    EXPECT_LT(worst, tolerance) << what << ", backward";
    VFFT_EXPORT(destroy_plan_ext)(back);
}

constexpr int natural[3] = {0, 1, 2}, rotated[3] = {2, 0, 1}, reversed[3] = {2, 1, 0};

}  // namespace

TEST(Boxes, FollowTheDecomposition)
{
    if (processes() != 4) return;
    const int n[3] = {16, 8, 8};
    const Local slab(n, 0, nullptr), pencil(n, 1, nullptr), first(n, 0, reversed);
    EXPECT_EQ(slab.volume, 256);
    EXPECT_EQ(pencil.volume, 256);
    if (me() == 2) {
        EXPECT_EQ(std::vector<i64>({slab.lo[0], slab.lo[1], slab.lo[2], slab.hi[0], slab.hi[1], slab.hi[2]}),
            (std::vector<i64>{0, 0, 4, 15, 7, 5}));
    }
    if (me() == 3) {
        EXPECT_EQ(std::vector<i64>({pencil.lo[0], pencil.lo[1], pencil.lo[2], pencil.hi[0], pencil.hi[1], pencil.hi[2]}),
            (std::vector<i64>{0, 4, 4, 15, 7, 7}));
    }
    if (me() == 1) { EXPECT_EQ(first.lo[0], 4); }
    i64 lo[3], hi[3];
    EXPECT_EQ(MPI(local_size_3d_transposed_ext)(16, 8, 8, MPI_COMM_WORLD, 0, reversed, lo, hi), first.volume);
    EXPECT_TRUE(std::equal(lo, lo + 3, first.lo) && std::equal(hi, hi + 3, first.hi));
    const i64 bad[] = {4, 0, 4};
    EXPECT_EQ(MPI(local_size_ext)(3, bad, MPI_COMM_WORLD, 0, lo, hi), -1);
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
        {"2x", "2,3,x", nullptr, {4, 4, 4, 4}, true},
        {"2x", "2,3", "9", {2, 2, 3, 4}, true},
    };
    const int grid[3] = {1, 1, processes()};
    for (const Row& row : rows) {
        const Environment environment(
            {{"DARODIV_PRE_A2A_ALGO", row.pre}, {"DARODIV_MID_A2A_ALGO", row.mid}, {"DARODIV_POST_A2A_ALGO", row.post}});
        const FftMpiConfig config = mpi_resolve_config(row.direct ? Kind::c2c : Kind::r2c, true, grid, MPI_COMM_WORLD, 0);
        EXPECT_EQ(
            std::vector<int>({config.pre, config.mid1, config.mid2, config.post}), std::vector<int>(row.algorithms, row.algorithms + 4))
            << (row.mid ? row.mid : "");
    }
    int chosen[3];
    EXPECT_TRUE(mpi_read_proc_grid("1,2,4", pencils, 8, chosen));
    EXPECT_FALSE(mpi_read_proc_grid("2,2,2", pencils, 8, chosen));
    EXPECT_FALSE(mpi_read_proc_grid("1,8,1", slabs, 8, chosen));
    EXPECT_FALSE(mpi_read_proc_grid("1,2", pencils, 8, chosen));
    mpi_default_grid(pencils, 12, chosen);
    EXPECT_EQ(std::vector<int>(chosen, chosen + 3), (std::vector<int>{1, 4, 3}));
}

TEST(Complex, TransformsAPointIntoAWaveAndBack)
{
    for (const int type : {0, 1})
        for (const int* out_order : {static_cast<const int*>(nullptr), rotated})
            for (const Case& c : {Case{{8, 6, 10}, type, nullptr, out_order}, Case{{5, 7, 3}, type, reversed, out_order}}) {
                check_complex(c, type ? "pencils" : "slabs");
            }
}

// As many as the caller allows and the thinnest box has planes, on the way back too.
TEST(Plans, CutTheirDataIntoTiles)
{
    if (processes() != 4) return;
    for (const auto& [most, tiles] : {std::pair{"100", 4}, {"3", 3}, {"0", 1}})
        for (const auto& [in, out] : {std::pair{natural, rotated}, {rotated, natural}}) {
            const Environment environment({{"DARODIV_MID_A2A_ALGO", "1"}, {"DARODIV_TILE_COUNT", most}});
            const Plan plan = MPI(plan_dft_3d_ext)(8, 8, 8, in, out, MPI_COMM_WORLD, {0, 1});
            ASSERT_TRUE(plan);
            EXPECT_EQ(reinterpret_cast<FftMpiExtPlan*>(plan)->tile_count, tiles);
            VFFT_EXPORT(destroy_plan_ext)(plan);
        }
}

TEST(Plans, GiveThreadsToTheLocalTransforms)
{
    VFFT_EXPORT(plan_with_nthreads)(2);
    const Plan plan = MPI(plan_dft_3d_ext)(32, 24, 16, nullptr, nullptr, MPI_COMM_WORLD, {0, 0});
    VFFT_EXPORT(plan_with_nthreads)(1);
    ASSERT_TRUE(plan);
    EXPECT_EQ(reinterpret_cast<FftMpiExtPlan*>(plan)->stages[0].forward[0]->threads, 2u);
    VFFT_EXPORT(destroy_plan_ext)(plan);
}

TEST(Exchanges, AllDeliverTheSame)
{
    const Case cases[] = {{{8, 12, 9}, 0, nullptr, nullptr}, {{8, 12, 9}, 1, nullptr, nullptr}, {{8, 12, 9}, 1, nullptr, rotated}};
    for (const char* algorithm : {"1", "2", "3", "4", "5", "6", "7", "8"}) {
        for (const char* tiles : {"1", "3", "100"}) {
            const Environment environment({{"DARODIV_PRE_A2A_ALGO", algorithm}, {"DARODIV_MID_A2A_ALGO", algorithm},
                {"DARODIV_POST_A2A_ALGO", algorithm}, {"DARODIV_TILE_COUNT", tiles}});
            for (const Case& c : cases) check_complex(c, algorithm);
        }
    }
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
        const auto plan_complex = [&](const int* in, const int* out) {
            return MPI(plan_dft_3d_ext)(8, 8, 8, in, out, MPI_COMM_WORLD, options);
        };
        const auto plan_real = [&](const int* in, const int* out) {
            return MPI(plan_r2r_3d_ext)(8, 8, 8, in, out, 2, 2, 2, MPI_COMM_WORLD, options);
        };
        EXPECT_EQ(count(plan_complex(nullptr, rotated), plan_complex(rotated, nullptr), MPI(forward_c2c), MPI(backward_c2c)), 2 * sent)
            << type;
        EXPECT_EQ(count(plan_real(nullptr, rotated), plan_real(rotated, nullptr), MPI(execute_r2r_ext), MPI(execute_r2r_ext)), sent)
            << type;
        EXPECT_EQ(count(MPI(plan_dft_r2c_3d_ext)(14, 8, 8, nullptr, rotated, MPI_COMM_WORLD, options),
                      MPI(plan_dft_c2r_3d_ext)(14, 8, 8, rotated, nullptr, MPI_COMM_WORLD, options), MPI(forward_r2c), MPI(backward_c2r)),
            2 * sent)
            << type;
    }
}

namespace {

// On four processes, in boxes that make no regular grid.
void check_boxes(const char* what)
{
    const int lo[4][3] = {{0, 0, 0}, {0, 0, 1}, {0, 2, 1}, {0, 2, 3}}, hi[4][3] = {{3, 5, 0}, {3, 1, 4}, {3, 5, 2}, {3, 5, 4}},
              n[3] = {4, 6, 5};
    for (const int type : {0, 1}) {
        const Plan plan = MPI(plan_create)(0, lo[me()], hi[me()], nullptr, lo[me()], hi[me()], nullptr, MPI_COMM_WORLD, {0, type});
        ASSERT_TRUE(plan) << what;
        const Local box(lo[me()], hi[me()]);
        std::vector<Cpx> data(box.volume);
        const int point[3] = {1, 4, 2};
        box.each([&](i64 at, const i64* i) { data[at] = {Real(std::equal(point, point + 3, i)), Real(0)}; });
        Real* const reals = reinterpret_cast<Real*>(data.data());
        MPI(forward_c2c)(plan, reals, reals, 0);
        double worst = 0;
        box.each([&](i64 at, const i64* i) {
            worst = std::max(worst, std::abs(Value(double(data[at].re), double(data[at].im)) - wave(i, point, n)));
        });
        EXPECT_LT(worst, tolerance) << "type " << type << ", " << what;
        VFFT_EXPORT(destroy_plan_ext)(plan);
    }
}

}  // namespace

TEST(Complex, TakesAnyBoxes)
{
    if (processes() == 4) check_boxes("plain");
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
            check_boxes(name);
        }
}

// Where each process finds its box by itself, all have to divide the array alike.
TEST(Settings, ThatDivideAnArrayDifferentlyGiveNoPlan)
{
    if (processes() != 4) return;
    for (const int process : {0, 3}) {
        const Environment environment({std::pair{me() == process ? "DARODIV_PROC_GRID" : "UNKNOWN", "1,1,4"}});
        Plan plan;
        const kit::Output output = kit::capture([&] { plan = MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, MPI_COMM_WORLD, {0, 1}); });
        EXPECT_FALSE(plan);
        EXPECT_EQ(output.err, me() == 0 ? "Error: DARODIV_PROC_GRID must be the same on all processes\n" : "");
    }
}

// The real side is axis 0; with normalize = 1 there and back is the input, also within one array.
TEST(Real, ComesBack)
{
    const int n[3] = {9, 6, 5}, half[3] = {5, 6, 5};
    for (const int type : {0, 1}) {
        const FftMpiExtOptions options = {0, type};
        const Local real(n, type, nullptr), complex(half, type, rotated);
        std::vector<Real> in(real.volume), again(std::max(real.volume, 2 * complex.volume)), other(2 * complex.volume);
        real.each([&](i64 at, const i64* i) { in[at] = Real(int((i[0] * 7 + i[1] * 5 + i[2] * 3) % 11) - 5); });
        const Plan forward = MPI(plan_dft_r2c_3d_ext)(n[0], n[1], n[2], nullptr, rotated, MPI_COMM_WORLD, options);
        const Plan backward = MPI(plan_dft_c2r_3d_ext)(n[0], n[1], n[2], rotated, nullptr, MPI_COMM_WORLD, options);
        ASSERT_TRUE(forward && backward);
        for (Real* const spectrum : {other.data(), again.data()}) {
            std::copy(in.begin(), in.end(), again.begin());
            MPI(forward_r2c)(forward, again.data(), spectrum, 0);
            MPI(backward_c2r)(backward, spectrum, again.data(), 1);
            for (i64 i = 0; i < real.volume; ++i) EXPECT_NEAR(double(again[i]), double(in[i]), tolerance) << "type " << type;
        }
        VFFT_EXPORT(destroy_plan_ext)(forward);
        VFFT_EXPORT(destroy_plan_ext)(backward);

        for (const int* order : {natural, rotated}) {  // the kinds follow the order of the input
            const Local between(n, type, order);
            const int back_kinds[3] = {4, 2, 8};
            const Plan there = MPI(plan_r2r_3d_ext)(n[0], n[1], n[2], nullptr, order, 5, 2, 9, MPI_COMM_WORLD, options);
            const Plan back = MPI(plan_r2r_3d_ext)(n[0], n[1], n[2], order, nullptr, back_kinds[order[0]], back_kinds[order[1]],
                back_kinds[order[2]], MPI_COMM_WORLD, options);
            ASSERT_TRUE(there && back);
            std::vector<Real> data = in;
            data.resize(std::max(real.volume, between.volume));
            MPI(execute_r2r_ext)(there, data.data(), data.data(), 1);  // cosines and sines count twice
            MPI(execute_r2r_ext)(back, data.data(), data.data(), 0);
            for (i64 i = 0; i < real.volume; ++i) EXPECT_NEAR(double(data[i]) / 4, double(in[i]), 4 * tolerance) << "type " << type;
            VFFT_EXPORT(destroy_plan_ext)(there);
            VFFT_EXPORT(destroy_plan_ext)(back);
        }
    }
}

// In boxes of the program's: one grid over the reals, and another over their half spectrum.
TEST(Real, TakesAnyBoxes)
{
    if (processes() != 4) return;
    const int n[3] = {9, 6, 5}, half[3] = {5, 6, 5}, grid[3] = {1, 2, 2}, half_grid[3] = {2, 1, 2}, point[3] = {4, 1, 2};
    int lo[4][3], hi[4][3], half_lo[4][3], half_hi[4][3];
    MPI(split_world)(n, grid, *lo, *hi);
    MPI(split_world)(half, half_grid, *half_lo, *half_hi);
    const int *const first = lo[me()], *const last = hi[me()], *const half_first = half_lo[me()], *const half_last = half_hi[me()];
    const Local box(first, last), half_box(half_first, half_last);
    std::vector<Real> in(box.volume), again(box.volume);
    std::vector<Cpx> spectrum(half_box.volume);
    Real* const bins = reinterpret_cast<Real*>(spectrum.data());
    box.each([&](i64 at, const i64* i) { in[at] = Real(std::equal(point, point + 3, i)); });
    const auto expect_input = [&] {
        for (i64 i = 0; i < box.volume; ++i) EXPECT_NEAR(double(again[i]), double(in[i]), tolerance);
    };

    const Plan there = MPI(plan_create_r2c)(0, first, last, nullptr, half_first, half_last, nullptr, MPI_COMM_WORLD, {0, 1});
    const Plan back = MPI(plan_create_c2r)(0, half_first, half_last, nullptr, first, last, nullptr, MPI_COMM_WORLD, {0, 1});
    constexpr int hartley[] = {2, 2, 2};  // its own inverse
    const Plan same = MPI(plan_create_r2r)(0, first, last, nullptr, first, last, nullptr, hartley, MPI_COMM_WORLD, {0, 1});
    ASSERT_TRUE(there && back && same);
    MPI(execute_dft_r2c_ext)(there, in.data(), bins, 0);
    half_box.each([&](i64 at, const i64* i) {
        EXPECT_LT(std::abs(Value(double(spectrum[at].re), double(spectrum[at].im)) - wave(i, point, n)), tolerance);
    });
    MPI(execute_dft_c2r_ext)(back, bins, again.data(), 1);
    expect_input();
    MPI(execute_r2r_ext)(same, in.data(), again.data(), 0);
    MPI(execute_r2r_ext)(same, again.data(), again.data(), 1);
    expect_input();
    for (const Plan plan : {there, back, same}) VFFT_EXPORT(destroy_plan_ext)(plan);
}

// Where the processes exchange tiles, the times of all threads count as one.
TEST(Profile, ListsTheTimesAndTheirAverages)
{
    for (const auto& [algorithm, mid, fast] : {std::tuple{"4", "6.000000", "4.000000"}, {"1", "3.000000", "2.000000"}}) {
        const Environment environment({std::pair{"DARODIV_MID_A2A_ALGO", algorithm}});
        const Plan plan = MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, MPI_COMM_WORLD, {0, 1});
        ASSERT_TRUE(plan);
        FftMpiExtPlan& made = *reinterpret_cast<FftMpiExtPlan*>(plan);
        FftMpiProfile& profile = made.profile;
        mpi_profile_alloc(profile);
        ASSERT_EQ(profile.fft_fast.size(), 2u);
        profile.pre_times = {1, 2, 3, 4}, profile.mid1_times = {{5, 0, 0, 0}, {1, 0, 0, 0}}, profile.fft_fast = {1, 3};
        const std::string rank = "rank:" + std::to_string(me());
        std::vector<std::string> lines = {
            rank + ", tid:0, phase:pre, transpose_time=1.000000, pack_time=2.000000, unpack_time=3.000000, a2a_time=4.000000\n",
            rank + ", tid:1, phase:mid1, transpose_time=1.000000, ", rank + ", tid:1, phase:fast, fft_time=3.000000\n"};
        if (me() == 0)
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
        const Plan plan = MPI(plan_create)(0, in_lo, in_hi, nullptr, out_lo, out_hi, nullptr, MPI_COMM_WORLD, options);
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
        EXPECT_FALSE(MPI(plan_dft_3d_ext)(8, 8, 8, order, nullptr, MPI_COMM_WORLD, options));
        EXPECT_FALSE(MPI(plan_create)(0, first, last, nullptr, first, last, order, MPI_COMM_WORLD, options));
    }
}

TEST(Plans, AreNullOutsideOfTheCommunicatorAndForSizesBeyondAllMemory)
{
    i64 lo[3], hi[3];
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, MPI_COMM_NULL, {0, 1}));
    EXPECT_FALSE(MPI(plan_create)(0, natural, natural, nullptr, natural, natural, nullptr, MPI_COMM_NULL, {0, 1}));
    EXPECT_EQ(MPI(local_size_3d_ext)(8, 8, 8, MPI_COMM_NULL, 1, lo, hi), -1);
    const i64 long_side = 1 << 22;
    EXPECT_EQ(MPI(local_size_3d_ext)(long_side, long_side, long_side / 4, MPI_COMM_WORLD, 1, lo, hi), -1);
    EXPECT_EQ(MPI(local_size_3d)(long_side, long_side, long_side / 4, MPI_COMM_WORLD, lo, hi), -1);
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(long_side, long_side, long_side / 4, nullptr, nullptr, MPI_COMM_WORLD, {0, 1}));
    EXPECT_FALSE(MPI(plan_dft_3d)(long_side, long_side, long_side / 4, nullptr, nullptr, MPI_COMM_WORLD, -1, 0));
}

TEST(Plans, EndTheProgramWithATextWhereMemoryRunsOut)
{
    if (processes() == 1) return;
    const Plan plan = MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, MPI_COMM_WORLD, {0, 1});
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
    const int lo[3] = {0, 0, 0}, hi[3] = {3, 3, me() == 0 ? 3 : -1}, no_box[3] = {3, 3, -2}, twice[3] = {0, 0, 2};
    const FftMpiExtOptions slab = {0, 0}, none = {0, 2};
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, 4, 4, nullptr, nullptr, MPI_COMM_WORLD, none));
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, me() == 0 ? 0 : 4, 4, nullptr, nullptr, MPI_COMM_WORLD, slab));
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, 4, 4, me() == 0 ? twice : nullptr, nullptr, MPI_COMM_WORLD, slab));
    EXPECT_FALSE(MPI(plan_create)(0, lo, hi, twice, lo, hi, nullptr, MPI_COMM_WORLD, slab));
    EXPECT_FALSE(MPI(plan_create)(0, lo, me() == 0 ? no_box : hi, nullptr, lo, hi, nullptr, MPI_COMM_WORLD, slab));
    EXPECT_FALSE(MPI(plan_r2r_3d_ext)(4, 4, 4, nullptr, nullptr, 0, 11, 0, MPI_COMM_WORLD, slab));
    shims.threads = false;
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, 4, 4, nullptr, nullptr, MPI_COMM_WORLD, slab));
    shims.threads = true;
    // All data on the first process: the others help.
    const Plan plan = MPI(plan_create)(0, lo, hi, nullptr, lo, hi, nullptr, MPI_COMM_WORLD, slab);
    ASSERT_TRUE(plan);
    std::vector<Cpx> data(me() == 0 ? 64 : 0, Cpx{Real(1), Real(0)});
    Real* const reals = reinterpret_cast<Real*>(data.data());
    MPI(forward_c2c)(plan, reals, reals, 1);
    if (me() == 0) { EXPECT_NEAR(double(data[0].re), 1, tolerance); }
    scal_profile_init(plan);
    VFFT_EXPORT(destroy_plan_ext)(plan);
    VFFT_EXPORT(destroy_plan_ext)(nullptr);
}

// Extended distributed plans: how they divide their data, what they take from the environment, and when there are none.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "fft/mpi/ext_plan.hpp"
#include "tests/fft/mpi/distributed.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;
using Plan = VFFT_EXPORT(mpi_ext_plan);

namespace {

constexpr FftMpiExtOptions in_slabs = {.reserved = 0, .decompose_type = slabs}, in_pencils = {.reserved = 0, .decompose_type = pencils};

FftMpiExtPlan& inside(Plan plan) { return *reinterpret_cast<FftMpiExtPlan*>(plan); }

// What the local_size functions say: how many elements this process has, and where.
struct Share {
    i64 size;
    std::array<i64, 3> lo, hi;
    bool operator==(const Share&) const = default;
};
template <class LocalSize, class... Arguments> Share find_share(LocalSize local_size, Arguments... arguments)
{
    Share share;
    share.size = local_size(arguments..., share.lo.data(), share.hi.data());
    return share;
}

// Parts of the report about the times that the test of the profile sets. They come from all processes of the program, whatever the plan's
// are, and averages from the first one.
std::vector<std::string> describe_times(const std::string& middle_average, const std::string& fast_average)
{
    int process;
    MPI_Comm_rank(MPI_COMM_WORLD, &process);
    const std::string rank = "rank:" + std::to_string(process);
    std::vector<std::string> parts = {
        rank + ", tid:0, phase:pre, transpose_time=1.000000, pack_time=2.000000, unpack_time=3.000000, a2a_time=4.000000\n",
        rank + ", tid:1, phase:mid1, transpose_time=1.000000, ",
        rank + ", tid:1, phase:fast, fft_time=3.000000\n",
    };
    if (process == 0) {
        parts.push_back("overview: \npre transpose (avg):1.000000\npre pack (avg):2.000000\npre a2a (avg):4.000000\n");
        parts.push_back("mid1 transpose (avg):" + middle_average);
        parts.push_back("fft1d fast (avg):" + fast_average);
    }
    return parts;
}

}  // namespace

TEST(Boxes, FollowTheDecomposition)
{
    if (processes() != 4) return;
    const i64 n[] = {16, 8, 12}, bad[] = {4, 0, 4};
    constexpr i64 size = 16 * 8 * 12 / 4;
    const auto local_size = MPI(local_size_transposed_ext);
    const Share slab = find_share(local_size, 3, n, everyone, slabs, nullptr);
    const Share pencil = find_share(local_size, 3, n, everyone, pencils, nullptr);
    const Share turned = find_share(local_size, 3, n, everyone, slabs, reversed);
    for (const Share& share : {slab, pencil, turned}) EXPECT_EQ(share.size, size);
    if (me() == 1) { EXPECT_TRUE((turned == Share{size, {4, 0, 0}, {7, 7, 11}})); }
    if (me() == 2) { EXPECT_TRUE((slab == Share{size, {0, 0, 6}, {15, 7, 8}})); }
    if (me() == 3) { EXPECT_TRUE((pencil == Share{size, {0, 4, 6}, {15, 7, 11}})); }

    EXPECT_TRUE(find_share(MPI(local_size_ext), 3, n, everyone, slabs) == slab);
    EXPECT_TRUE(find_share(MPI(local_size_3d_ext), 16, 8, 12, everyone, pencils) == pencil);
    EXPECT_TRUE(find_share(MPI(local_size_3d_transposed_ext), 16, 8, 12, everyone, slabs, reversed) == turned);
    EXPECT_EQ(find_share(MPI(local_size_ext), 3, bad, everyone, slabs).size, -1);

    Environment environment;
    environment.set("DARODIV_PROC_GRID", "1,4,1");
    const Share column = find_share(local_size, 3, n, everyone, pencils, nullptr);
    if (me() == 3) { EXPECT_TRUE((column == Share{size, {0, 6, 0}, {15, 7, 11}})); }
}

TEST(Settings, ChooseAlgorithmsThatFitTogether)
{
    const struct {
        const char *pre = nullptr, *mid = nullptr, *post = nullptr;
        Kind kind = Kind::c2c;
        std::vector<int> chosen;  // before, twice during and after the transform
    } cases[] = {
        {.chosen = {4, 4, 4, 4}},
        {.pre = "1", .chosen = {4, 4, 4, 4}},
        {.pre = "2", .mid = "1", .post = "3", .chosen = {2, 1, 1, 3}},
        {.mid = "5,1", .chosen = {5, 5, 5, 5}},
        {.mid = "1,4", .chosen = {4, 4, 4, 4}},
        {.mid = "1,8", .chosen = {4, 4, 4, 4}},
        {.mid = "6", .chosen = {4, 6, 6, 4}},
        {.pre = "1", .mid = "8", .chosen = {1, 8, 8, 4}},
        {.mid = "6", .kind = Kind::r2c, .chosen = {4, 4, 4, 4}},
        {.pre = "7", .mid = "1", .post = "6", .kind = Kind::r2c, .chosen = {4, 1, 1, 4}},
        {.pre = "x", .mid = "2,3,x", .chosen = {4, 4, 4, 4}},
        {.pre = "2x", .mid = "2,3", .post = "9", .chosen = {2, 2, 3, 4}},
    };
    const int grid[3] = {1, 1, processes()};
    constexpr bool same_order = true;
    for (const auto& c : cases) {
        Environment environment;
        if (c.pre) environment.set("DARODIV_PRE_A2A_ALGO", c.pre);
        if (c.mid) environment.set("DARODIV_MID_A2A_ALGO", c.mid);
        if (c.post) environment.set("DARODIV_POST_A2A_ALGO", c.post);
        const FftMpiConfig config = mpi_resolve_config(c.kind, same_order, grid, everyone, slabs);
        EXPECT_EQ(std::vector<int>({config.pre, config.mid1, config.mid2, config.post}), c.chosen) << (c.mid ? c.mid : "");
    }
}

// Algorithm 8 needs shared memory, which several machines don't have.
TEST(Settings, FitTheMachines)
{
    const int grid[3] = {1, 1, processes()};
    constexpr bool same_order = true;
    Environment environment;
    environment.set("DARODIV_DECOMPOSE_TYPE", "0");
    environment.set("DARODIV_MID_A2A_ALGO", "1");
    environment.set("DARODIV_POST_A2A_ALGO", "8");
    shims.machines = 2;
    const FftMpiConfig config = mpi_resolve_config(Kind::c2c, same_order, grid, everyone, pencils);
    shims.machines = 1;
    EXPECT_EQ(config.type, slabs);
    EXPECT_EQ(config.post, processes() > 1 ? 4 : 8);
}

TEST(Settings, NameAGridForAllProcesses)
{
    int grid[3];
    EXPECT_TRUE(mpi_read_proc_grid("1,2,4", pencils, 8, grid));
    EXPECT_FALSE(mpi_read_proc_grid("2,2,2", pencils, 8, grid));
    EXPECT_FALSE(mpi_read_proc_grid("1,8,1", slabs, 8, grid));
    EXPECT_FALSE(mpi_read_proc_grid("1,2", pencils, 8, grid));
    mpi_default_grid(pencils, 12, grid);
    EXPECT_EQ(std::vector<int>(grid, grid + 3), (std::vector<int>{1, 4, 3}));
}

// As many as the caller allows and the thinnest box has planes, on the way back too.
TEST(Plans, CutTheirDataIntoTiles)
{
    if (processes() != 4) return;
    const std::pair<const char*, int> tiles[] = {{"100", 6}, {"3", 3}, {"0", 1}};
    for (const auto& [most, expected] : tiles) {
        Environment environment;
        environment.set("DARODIV_MID_A2A_ALGO", "1");
        environment.set("DARODIV_TILE_COUNT", most);
        const Plan there = MPI(plan_dft_3d_ext)(16, 8, 12, nullptr, rotated, everyone, in_pencils);
        const Plan back = MPI(plan_dft_3d_ext)(16, 8, 12, rotated, nullptr, everyone, in_pencils);
        for (const Plan plan : {there, back}) {
            ASSERT_TRUE(plan);
            EXPECT_EQ(inside(plan).tile_count, expected);
            VFFT_EXPORT(destroy_plan_ext)(plan);
        }
    }
}

TEST(Plans, GiveThreadsToTheLocalTransforms)
{
    VFFT_EXPORT(plan_with_nthreads)(2);
    const Plan plan = MPI(plan_dft_3d_ext)(32, 24, 16, nullptr, nullptr, everyone, in_slabs);
    VFFT_EXPORT(plan_with_nthreads)(1);
    ASSERT_TRUE(plan);
    EXPECT_EQ(inside(plan).stages[0].forward[0]->threads, 2u);
    VFFT_EXPORT(destroy_plan_ext)(plan);
}

// Where the boxes of the program make a grid that suits the transform, it begins in them.
TEST(Plans, StartFromTheGridOfTheBoxes)
{
    if (processes() != 4) return;
    constexpr int n[3] = {8, 8, 8}, grid[3] = {4, 1, 1};
    int lo[4][3], hi[4][3];
    MPI(split_world)(n, grid, *lo, *hi);
    const Plan plan = MPI(plan_create)(0, lo[me()], hi[me()], rotated, lo[me()], hi[me()], nullptr, everyone, in_slabs);
    ASSERT_TRUE(plan);
    EXPECT_FALSE(inside(plan).pre);
    VFFT_EXPORT(destroy_plan_ext)(plan);
}

// With algorithm 1 each of two threads has times of its own, and averages are by thread. With algorithm 4 their times count as one.
TEST(Profile, ListsTimesAndTheirAverages)
{
    const struct {
        const char *algorithm, *middle, *fast;
    } averages[] = {{"4", "6.000000", "4.000000"}, {"1", "3.000000", "2.000000"}};
    for (const auto& [algorithm, middle, fast] : averages) {
        Environment environment;
        environment.set("DARODIV_MID_A2A_ALGO", algorithm);
        const Plan plan = MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, everyone, in_pencils);
        ASSERT_TRUE(plan);
        FftMpiProfile& profile = inside(plan).profile;
        mpi_profile_alloc(profile);
        ASSERT_EQ(profile.fft_fast.size(), 2u);
        profile.pre_times = {.transpose = 1, .pack = 2, .unpack = 3, .a2a = 4};
        profile.mid1_times[0].transpose = 5, profile.mid1_times[1].transpose = 1;
        profile.fft_fast = {1, 3};

        const std::string report = kit::capture([&] { mpi_profile_report(inside(plan)); }).out;
        scal_profile_init(plan);
        const std::string empty = kit::capture([&] { mpi_profile_report(inside(plan)); }).out;
        for (const std::string& part : describe_times(middle, fast)) {
            EXPECT_NE(report.find(part), std::string::npos) << part << " in\n" << report;
            EXPECT_EQ(empty.find(part), std::string::npos) << part << " in\n" << empty;
        }
        VFFT_EXPORT(destroy_plan_ext)(plan);
    }
    scal_profile_init(nullptr);
}

// What a process needs has to come from somewhere, and all have to name the axes in the same order. Boxes may overlap.
TEST(Plans, AreNullForBoxesThatDoNotFit)
{
    if (processes() != 4) return;
    const int lo[3] = {0, 0, 2 * me()}, last = 2 * me() + 1;  // two planes of eight for each process
    const int hi[3] = {7, 7, last}, overlapping[3] = {7, 7, std::min(last + 1, 7)}, beyond[3] = {7, 7, last + 1};
    const int with_gap[3] = {7, me() == 1 ? 6 : 7, last};
    const int* const different = me() == 2 ? rotated : nullptr;
    for (const FftMpiExtOptions options : {in_slabs, in_pencils}) {
        const auto is_planned = [&](const int* in_hi, const int* out_hi) {
            const Plan plan = MPI(plan_create)(0, lo, in_hi, nullptr, lo, out_hi, nullptr, everyone, options);
            VFFT_EXPORT(destroy_plan_ext)(plan);
            return plan != nullptr;
        };
        EXPECT_TRUE(is_planned(hi, hi));
        EXPECT_TRUE(is_planned(overlapping, overlapping));
        EXPECT_FALSE(is_planned(hi, beyond));
        EXPECT_FALSE(is_planned(with_gap, hi));
        EXPECT_FALSE(MPI(plan_dft_3d_ext)(8, 8, 8, different, nullptr, everyone, options));
        EXPECT_FALSE(MPI(plan_create)(0, lo, hi, nullptr, lo, hi, different, everyone, options));
    }
}

TEST(Plans, AreNullOutsideOfTheCommunicator)
{
    const int lo[3] = {0, 0, 0}, hi[3] = {7, 7, 7};
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, MPI_COMM_NULL, in_pencils));
    EXPECT_FALSE(MPI(plan_create)(0, lo, hi, nullptr, lo, hi, nullptr, MPI_COMM_NULL, in_pencils));
    EXPECT_EQ(find_share(MPI(local_size_3d_ext), 8, 8, 8, MPI_COMM_NULL, pencils).size, -1);
}

TEST(Plans, AreNullForSizesBeyondAllMemory)
{
    constexpr int n = 1 << 22;  // n * n * n/4 is 2^64
    i64 rows, first;
    EXPECT_EQ(find_share(MPI(local_size_3d_ext), n, n, n / 4, everyone, pencils).size, -1);
    EXPECT_EQ(MPI(local_size_3d)(n, n, n / 4, everyone, &rows, &first), -1);
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(n, n, n / 4, nullptr, nullptr, everyone, in_pencils));
    EXPECT_FALSE(MPI(plan_dft_3d)(n, n, n / 4, nullptr, nullptr, everyone, -1, 0));
    // A process may send up to 2^31 numbers: here 3 messages of 2^30.
    if (processes() == 4) { EXPECT_FALSE(MPI(plan_dft_3d_ext)(2048, 2048, 2048, nullptr, nullptr, everyone, in_slabs)); }
}

TEST(Plans, AreNullOnAllProcessesOrOnNone)
{
    constexpr int no_order[3] = {0, 0, 2}, lo[3] = {0, 0, 0}, hi[3] = {3, 3, 3}, no_box[3] = {3, 3, -2};
    constexpr FftMpiExtOptions in_nothing = {.reserved = 0, .decompose_type = no_plan};
    const bool wrong = me() == 0;
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, 4, 4, nullptr, nullptr, everyone, in_nothing));
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, wrong ? 0 : 4, 4, nullptr, nullptr, everyone, in_slabs));
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, 4, 4, wrong ? no_order : nullptr, nullptr, everyone, in_slabs));
    EXPECT_FALSE(MPI(plan_create)(0, lo, hi, no_order, lo, hi, nullptr, everyone, in_slabs));
    EXPECT_FALSE(MPI(plan_create)(0, lo, wrong ? no_box : hi, nullptr, lo, hi, nullptr, everyone, in_slabs));
    EXPECT_FALSE(MPI(plan_r2r_3d_ext)(4, 4, 4, nullptr, nullptr, 0, ARX_FFT_RODFT11 + 1, 0, everyone, in_slabs));
    shims.threads = false;
    EXPECT_FALSE(MPI(plan_dft_3d_ext)(4, 4, 4, nullptr, nullptr, everyone, in_slabs));
    shims.threads = true;

    // The parallel runtime is there, but one process reaches no memory of others.
    Environment environment;
    environment.set("DARODIV_MID_A2A_ALGO", "8");
    if (wrong) environment.set("NO_SHARED_MEMORY", "1");
    const Plan plan = MPI(plan_dft_3d_ext)(4, 4, 4, nullptr, nullptr, everyone, in_slabs);
    EXPECT_EQ(plan == nullptr, processes() > 1);
    VFFT_EXPORT(destroy_plan_ext)(plan);
}

// Two groups of processes, each with all data on its first one: the others help.
TEST(Plans, OutliveTheirCommunicatorAndFreeTheirOwn)
{
    const int communicators = shims.communicators;
    const bool has_data = me() < 2;
    const int lo[3] = {0, 0, 0}, hi[3] = {3, 3, has_data ? 3 : -1};
    MPI_Comm comm;
    MPI_Comm_split(everyone, me() % 2, 0, &comm);
    const Plan plan = MPI(plan_create)(0, lo, hi, nullptr, lo, hi, nullptr, comm, in_slabs);
    PMPI_Comm_free(&comm);
    ASSERT_TRUE(plan);
    std::vector<Real> ones(has_data ? 2 * 4 * 4 * 4 : 0, Real(1));
    MPI(forward_c2c)(plan, ones.data(), ones.data(), true);
    if (has_data) { EXPECT_EQ(double(ones[0]), 1); }
    VFFT_EXPORT(destroy_plan_ext)(plan);
    VFFT_EXPORT(destroy_plan_ext)(nullptr);
    EXPECT_EQ(shims.communicators, communicators);
}

TEST(Plans, EndTheProgramWithATextWhereMemoryRunsOut)
{
    if (processes() == 1) return;
    const Plan plan = MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, everyone, in_pencils);
    ASSERT_TRUE(plan);
    std::vector<Real> data(2 * 8 * 8 * 8);
    const kit::Output output = kit::capture([&] {
        shims.memory = false;
        EXPECT_THROW(MPI(forward_c2c)(plan, data.data(), data.data(), false), Aborted);
        shims.memory = true;
    });
    EXPECT_EQ(output.err, "Error on process with rank " + std::to_string(me()) + ": Allocation of internal buffer failed\n");
    VFFT_EXPORT(destroy_plan_ext)(plan);
}

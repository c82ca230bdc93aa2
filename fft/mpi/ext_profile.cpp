// The profile of an extended plan: seconds by phase and thread. Nothing records times yet, and only a test calls the report, which adds
// them up and prints them.
#include <omp.h>

#include <algorithm>
#include <numeric>

#include "fft/mpi/ext_plan.hpp"
#include "include/vfft_mpi.h"

namespace VFFT {
namespace {

void print_phase(const FftMpiTimes& times, int rank, int thread, const char* phase)
{
    std::printf("rank:%d, tid:%d, phase:%s, transpose_time=%lf, pack_time=%lf, unpack_time=%lf, a2a_time=%lf\n", rank, thread, phase,
        times.transpose, times.pack, times.unpack, times.a2a);
}

FftMpiTimes sum(const std::vector<FftMpiTimes>& all)
{
    FftMpiTimes total{};
    for (const FftMpiTimes& t : all) total.transpose += t.transpose, total.pack += t.pack, total.unpack += t.unpack, total.a2a += t.a2a;
    return total;
}

// The sums over all processes, printed by the first one as averages.
void mpi_profile_overview(const FftMpiTimes (&phases)[4], const double (&axes)[3], int rank, int size, int threads)
{
    constexpr const char *phase_names[] = {"pre", "mid1", "mid2", "post"}, *axis_names[] = {"fast", "mid", "slow"};
    FftMpiTimes total[4];
    double axis_total[3];
    MPI_Reduce(phases, total, 16, MPI_DOUBLE, MPI_SUM, 0, MPI_COMM_WORLD);
    MPI_Reduce(axes, axis_total, 3, MPI_DOUBLE, MPI_SUM, 0, MPI_COMM_WORLD);
    if (rank != 0) return;
    std::puts("profile data overview: ");
    for (int p = 0; p < 4; ++p) {
        const double by = double(size) * (p == 1 || p == 2 ? threads : 1);
        std::printf("%s transpose (avg):%lf\n", phase_names[p], total[p].transpose / by);
        std::printf("%s pack (avg):%lf\n", phase_names[p], total[p].pack / by);
        std::printf("%s a2a (avg):%lf\n", phase_names[p], total[p].a2a / by);
        std::printf("%s unpack (avg):%lf\n", phase_names[p], total[p].unpack / by);
    }
    for (int a = 0; a < 3; ++a) std::printf("fft1d %s (avg):%lf\n", axis_names[a], axis_total[a] / (double(size) * threads));
}

}  // namespace

void mpi_profile_alloc(FftMpiProfile& profile)
{
    const int threads = omp_get_max_threads();
    for (auto* times : {&profile.fft_fast, &profile.fft_mid, &profile.fft_slow}) times->assign(threads, 0);
    for (auto* times : {&profile.mid1_times, &profile.mid2_times}) times->assign(threads, {});
}

void mpi_profile_report(const FftMpiExtPlan& plan)
{
    const FftMpiProfile& profile = plan.profile;
    int size, rank;
    mpi_rank_size(&size, &rank, MPI_COMM_WORLD);
    print_phase(profile.pre_times, rank, 0, "pre");
    for (std::size_t t = 0; t < profile.mid1_times.size(); ++t) print_phase(profile.mid1_times[t], rank, int(t), "mid1");
    for (std::size_t t = 0; t < profile.mid2_times.size(); ++t) print_phase(profile.mid2_times[t], rank, int(t), "mid2");
    print_phase(profile.post_times, rank, 0, "post");
    for (std::size_t t = 0; t < profile.fft_fast.size(); ++t)
        for (const auto& [name, times] : {std::pair{"fast", &profile.fft_fast}, {"mid", &profile.fft_mid}, {"slow", &profile.fft_slow}})
            std::printf("rank:%d, tid:%d, phase:%s, fft_time=%lf\n", rank, int(t), name, (*times)[t]);

    const auto total = [](const std::vector<double>& times) { return std::accumulate(times.begin(), times.end(), 0.0); };
    // Where the middle exchanges use all threads themselves, their times were taken once.
    const bool by_thread = plan.config.type != slabs && !(plan.config.mid1 >= 4 && plan.config.mid1 <= 7);
    mpi_profile_overview({profile.pre_times, sum(profile.mid1_times), sum(profile.mid2_times), profile.post_times},
        {total(profile.fft_fast), total(profile.fft_mid), total(profile.fft_slow)}, rank, size, by_thread ? omp_get_max_threads() : 1);
}

}  // namespace VFFT

void scal_profile_init(void* plan)
{
    using namespace VFFT;
    if (!plan) return;
    FftMpiProfile& profile = static_cast<FftMpiExtPlan*>(plan)->profile;
    profile.pre_times = profile.post_times = {};
    for (auto* times : {&profile.fft_fast, &profile.fft_mid, &profile.fft_slow}) std::fill(times->begin(), times->end(), 0.0);
    for (auto* times : {&profile.mid1_times, &profile.mid2_times}) std::fill(times->begin(), times->end(), FftMpiTimes{});
}

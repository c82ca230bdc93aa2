// The extended distributed transforms of three-dimensional arrays: any boxes before and after, on slabs or pencils between.
//
// A plan is a list of stages. At each one a process has a box in which some axes are whole, and transforms along these;
// then the data move on to the next box. Slabs take two stages (planes, then lines), pencils three.
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "fft/mpi/ext_config.hpp"
#include "fft/mpi/ext_exchange.hpp"
#include "fft/mpi/private_comm.hpp"

namespace VFFT {

struct FftMpiStage {
    FftMpiBox box;     // where the data lie before the local transforms,
    FftMpiBox result;  // and after them: a real axis and its half spectrum differ in length
    bool tile_rows;    // a tile takes rows of every plane; otherwise whole planes
    bool real_side;    // from reals to complex numbers or back, which needs two arrays

    struct PlanDeleter {
        void operator()(FftPlan* plan) const { fft_plan_destroy_node(plan); }
    };
    using Plan = std::unique_ptr<FftPlan, PlanDeleter>;
    Plan forward[2], backward[2];  // for the tiles of ordinary length, and for the longer ones

    std::vector<FftExchangePlan> to_next;  // one per tile

    int tiled_place() const { return tile_rows ? 1 : 2; }  // in the memory order
};

// Times of one exchange, in seconds.
struct FftMpiTimes {
    double transpose, pack, unpack, a2a;
};
struct FftMpiProfile {
    std::vector<double> fft_fast, fft_mid, fft_slow;  // by thread
    FftMpiTimes pre_times, post_times;
    std::vector<FftMpiTimes> mid1_times, mid2_times;
};

struct FftMpiExtPlan {
    FftMpiExtPlan(Kind kind, const PrivateComm& comm, const FftMpiConfig& config) : kind(kind), comm(comm), config(config) {}

    Kind kind;
    PrivateComm comm;
    FftMpiConfig config;
    int global_n[3];  // of the real array, where there is one
    FftMpiBox in_box, out_box;
    int tile_count = 1;

    std::vector<FftMpiStage> stages;
    std::optional<FftExchangePlan> pre, post;  // from the caller's input box, to his output box

    // Between work arrays the data go back and forth. There is no second one where the output is large enough to stand in for it.
    std::unique_ptr<Real[]> work[2], packed, received;
    i64 work_reals = 0;                      // in each work array
    i64 packed_step = 0, received_step = 0;  // reals of one tile in the message buffers
    FftMpiProfile profile{};

    int reals_per_input() const { return kind == Kind::r2c || kind == Kind::r2r ? 1 : 2; }
    int reals_per_output() const { return kind == Kind::c2r || kind == Kind::r2r ? 1 : 2; }
    int reals_between() const { return kind == Kind::r2r ? 1 : 2; }
};

struct ExtRequest {
    Kind kind;
    FftMpiBox in, out;
    int in_n[3], out_n[3];
    const int* kinds;  // of an r2r transform, in the order of the input's axes
    int grid[3];
    PrivateComm comm;
    int decompose_type;
};

// Collective; null on all processes or on none.
FftMpiExtPlan* mpi_plan_create_ext(const ExtRequest& request);

// Makes room for times by thread; prints them all, and their averages over all processes (collective).
void mpi_profile_alloc(FftMpiProfile& profile);
void mpi_profile_report(const FftMpiExtPlan& plan);

void mpi_execute_ext(const FftMpiExtPlan& plan, const Real* in, Real* out, int sign, bool normalize);

}  // namespace VFFT

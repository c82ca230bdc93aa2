#include <algorithm>

#include "fft/mpi/ext_plan.hpp"

namespace VFFT {
namespace {

using Plans = FftMpiStage::Plan[2];
const Plans& plans_of(const FftMpiStage& stage, int sign) { return sign == -1 ? stage.forward : stage.backward; }

// One stage after the other, each on everything this process has.
void run_phased(const FftMpiExtPlan& plan, const Real* in, Real* out, int sign)
{
    Real *here = plan.work[0].get(), *there = plan.work[1].get();
    const auto exchange = [&](const FftExchangePlan& e, const Real* from, Real* to) {
        e.run(from, to, plan.packed.get(), plan.received.get());
    };
    const Real* data = in;
    if (plan.pre) exchange(*plan.pre, in, here), data = here;
    for (const FftMpiStage& stage : plan.stages) {
        if (stage.real_side && data == here) std::swap(here, there);
        if (const FftPlan* local = plans_of(stage, sign)[0].get()) local->run(data, here);
        data = here;
        if (stage.to_next.empty()) break;
        exchange(stage.to_next[0], here, there);
        std::swap(here, there);
        data = here;
    }
    exchange(*plan.post, data, out);
}

// The local transforms of one tile, where its data lie in the whole array.
void transform_tile(const FftMpiExtPlan& plan, const FftMpiStage& stage, int tile, int sign, const Real* from, Real* to)
{
    const int width = plan.reals_between(), length = int(stage.box.size(stage.tiled_place()));
    const Range range = mpi_block_range({0, length - 1}, tile, plan.tile_count);
    const FftPlan* const local = plans_of(stage, sign)[range.size() > length / plan.tile_count].get();
    const i64 row = stage.box.size(0) * width, plane = row * stage.box.size(1);
    if (!local) return;
    if (!stage.tile_rows) return local->run(from + range.lo * plane, to + range.lo * plane);
    for (i64 p = 0; p < stage.box.size(2); ++p) local->run(from + p * plane + range.lo * row, to + p * plane + range.lo * row);
}

// Two stages with the exchange between them, tile by tile: while one tile travels, others are transformed. Only one travels
// at a time, in the same order on all processes, so that messages of two tiles never meet.
void overlap_tiles(
    const FftMpiExtPlan& plan, const FftMpiStage& stage, const FftMpiStage* last, const Real* from, Real* here, Real* there, int sign)
{
    const int tiles = plan.tile_count;
    std::vector<char> packed(tiles), arrived(tiles);  // their addresses order the tasks
    [[maybe_unused]] char order = 0;
    [[maybe_unused]] char *const is_packed = packed.data(), *const has_arrived = arrived.data();
#pragma omp parallel
#pragma omp single
    for (int t = 0; t < tiles; ++t) {
        Real *const outgoing = plan.packed.get() + t * plan.packed_step, *const incoming = plan.received.get() + t * plan.received_step;
#pragma omp task depend(out : is_packed[t])
        {
            transform_tile(plan, stage, t, sign, from, here);
            stage.to_next[t].keep(here, there);
            stage.to_next[t].pack(here, outgoing);
        }
#pragma omp task depend(in : is_packed[t]) depend(inout : order) depend(out : has_arrived[t])
        stage.to_next[t].transport(outgoing, incoming);
#pragma omp task depend(in : has_arrived[t])
        {
            stage.to_next[t].unpack(incoming, there);
            if (last) transform_tile(plan, *last, t, sign, there, there);
        }
    }
}

void run_tiled(const FftMpiExtPlan& plan, const Real* in, Real* out, int sign)
{
    Real *const a = plan.work[0].get(), *const b = plan.work[1].get();
    if (plan.pre) plan.pre->run(in, a, plan.packed.get(), plan.received.get());
    overlap_tiles(plan, plan.stages[0], nullptr, plan.pre ? a : in, a, b, sign);
    overlap_tiles(plan, plan.stages[1], &plan.stages[2], b, b, a, sign);
    plan.post->run(a, out, plan.packed.get(), plan.received.get());
}

// In double precision up to the last rounding: the factor alone can be too small for a short type.
void mpi_normalize(const FftMpiExtPlan& plan, Real* out)
{
    const double factor = 1 / (double(plan.global_n[0]) * plan.global_n[1] * plan.global_n[2]);
    const i64 reals = plan.out_box.volume() * plan.reals_per_output();
    for (i64 i = 0; i < reals; ++i) out[i] = Real(out[i] * factor);
}

}  // namespace

void mpi_execute_ext(const FftMpiExtPlan& plan, const Real* in, Real* out, int sign, bool normalize)
{
    (plan.tile_count > 1 ? run_tiled : run_phased)(plan, in, out, sign);
    if (normalize) mpi_normalize(plan, out);
}

}  // namespace VFFT

// Runs extended plans: stage after stage, or tile by tile, with an exchange between two stages.
#include <algorithm>

#include "fft/mpi/ext_plan.hpp"

namespace VFFT {
namespace {

using Plans = FftMpiStage::Plan[2];
const Plans& plans_of(const FftMpiStage& stage, int sign) { return sign == -1 ? stage.forward : stage.backward; }

// The arrays that the data pass through. The output is idle until the end, so it takes turns with an array of the plan's, in such an
// order that the data end in it.
class Route
{
public:
    Route(const FftMpiExtPlan& plan, const Real* in, Real* out) : plan(plan), out(out)
    {
        const bool real_first = plan.stages.front().real_side, real_last = plan.stages.back().real_side;
        left = int(plan.stages.size()) + real_last + (plan.pre && real_first) + plan.post.has_value();
        // In place, with an output that stands in for a work array, the first of an odd number of arrays is the one that is read. An
        // exchange and a transform of reals need another. Tiles need that one: what arrives of them must not lie on others that are
        // still to be read. Where the number doesn't fit there is one array more, and a copy at the end.
        const bool elsewhere = plan.pre || real_first, tiled = plan.tile_count > 1;
        if (in == out && !plan.work[1] && (left % 2 ? elsewhere : tiled && !elsewhere)) ++left;
    }
    Real* next()
    {
        --left;
        return left % 2 ? plan.work[0].get() : left && plan.work[1] ? plan.work[1].get() : out;
    }
    void end_in_output(const Real* data) const
    {
        if (data != out) std::copy_n(data, plan.out_box.volume() * plan.reals_per_output(), out);
    }

private:
    const FftMpiExtPlan& plan;
    Real* const out;
    int left;  // arrays to come
};

// One stage after the other, each on everything this process has. Returns where the data are.
const Real* run_phased(const FftMpiExtPlan& plan, Route& route, const Real* in, int sign)
{
    const auto exchange = [&](const FftExchangePlan& e, const Real* from, Real* to) {
        e.run(from, to, plan.packed.get(), plan.received.get());
        return to;
    };
    Real* here = route.next();
    const Real* data = plan.pre ? exchange(*plan.pre, in, here) : in;
    for (const FftMpiStage& stage : plan.stages) {
        if (stage.real_side && data == here) here = route.next();
        if (const FftPlan* local = plans_of(stage, sign)[0].get()) local->run(data, here);
        data = here;
        if (!stage.to_next.empty()) data = here = exchange(stage.to_next[0], data, route.next());
    }
    return plan.post ? exchange(*plan.post, data, route.next()) : data;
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

const Real* run_tiled(const FftMpiExtPlan& plan, Route& route, const Real* in, int sign)
{
    Real *const a = route.next(), *const b = route.next(), *const c = route.next();
    if (plan.pre) plan.pre->run(in, a, plan.packed.get(), plan.received.get());
    overlap_tiles(plan, plan.stages[0], nullptr, plan.pre ? a : in, a, b, sign);
    overlap_tiles(plan, plan.stages[1], &plan.stages[2], b, b, c, sign);
    if (!plan.post) return c;
    Real* const last = route.next();
    plan.post->run(c, last, plan.packed.get(), plan.received.get());
    return last;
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
    Route route(plan, in, out);
    route.end_in_output((plan.tile_count > 1 ? run_tiled : run_phased)(plan, route, in, sign));
    if (normalize) mpi_normalize(plan, out);
}

}  // namespace VFFT

#include "fft/mpi/ext_plan.hpp"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "fft/core/exceptions.hpp"
#include "fft/core/threads.hpp"

namespace VFFT {
namespace {

// The pencil in which the next axis is whole. The order of the axes rotates with it, and one of the other two keeps its cut, so that
// the data move only between the processes of one row of the grid.
FftMpiBox mpi_next_pencil_box(const int (&n)[3], const FftMpiBox& before, int p1, int c1, int p2, int c2)
{
    const int* const s = before.order;
    return mpi_pencil_box(n, {s[1], s[2], s[0]}, p1, c1, p2, c2);
}

struct Place {
    int c1, c2;  // of this process in the grid
};
Place place_in_grid(const FftMpiConfig& config, int me)
{
    const int* const p = config.grid;
    if (config.type == pencils) return {me / p[2], me % p[2]};
    return p[1] == 1 ? Place{0, me} : p[2] == 1 ? Place{me, 0} : Place{0, 0};
}

FftMpiStage stage_of(const FftMpiBox& box, bool tile_rows) { return {box, box, tile_rows, false, {}, {}, {}}; }

// Planes first, then lines along the slowest axis.
void set_slab_boxes(FftMpiExtPlan& plan, const ExtRequest& r, Place at)
{
    const int* const p = plan.config.grid;
    plan.stages.push_back(stage_of(mpi_pencil_box(r.in_n, r.in.order, p[1], at.c1, p[2], at.c2), false));
    plan.stages.push_back(stage_of(mpi_pencil_box(r.in_n, r.in.order, p[2], at.c2, p[1], at.c1), false));
}

// Lines along one axis after the other. The real side of a transform is always axis 0. What comes in the order of such last
// lines goes back the way it came: so neither end needs an exchange.
void set_pencil_boxes(FftMpiExtPlan& plan, const ExtRequest& r, Place at)
{
    const int* const p = plan.config.grid;
    const int by_axis[3] = {0, 1, 2}, real_last[3] = {1, 2, 0};
    const int(&home)[3] = r.kind == Kind::c2r ? by_axis : r.out.order;
    const int last_first[3] = {home[2], home[0], home[1]};
    const bool back = r.kind != Kind::r2c && std::equal(last_first, last_first + 3, r.in.order);
    const int(&order)[3] = back ? home : r.kind == Kind::r2c ? by_axis : r.kind == Kind::c2r ? real_last : r.in.order;

    const int(&n)[3] = r.kind == Kind::r2c ? r.out_n : r.in_n;  // the complex array, if there is one
    FftMpiBox boxes[3] = {mpi_pencil_box(n, order, p[1], at.c1, p[2], at.c2)};
    boxes[1] = mpi_next_pencil_box(n, boxes[0], p[2], at.c2, p[1], at.c1);
    boxes[2] = mpi_next_pencil_box(n, boxes[1], p[1], at.c1, p[2], at.c2);
    if (back) std::swap(boxes[0], boxes[2]);
    for (const FftMpiBox& box : boxes) plan.stages.push_back(stage_of(box, (&box == &boxes[2]) != back));

    FftMpiStage &first = plan.stages[0], &last = plan.stages[2];
    if (r.kind == Kind::r2c) first.real_side = true, first.box.axis[0].hi = r.in_n[0] - 1;
    if (r.kind == Kind::c2r) last.real_side = true, last.result.axis[0].hi = r.out_n[0] - 1;
}

// Tiles let the exchange of one part of the data overlap with the transforms of others: as many as the thinnest box has
// planes along the axis that both sides of an exchange keep, unless the algorithm overlaps by itself.
int count_tiles(const FftMpiExtPlan& plan)
{
    const auto count_planes = [](const FftMpiStage& stage) { return stage.result.size(stage.tiled_place()); };
    i64 planes = std::min(count_planes(plan.stages[0]), count_planes(plan.stages[1]));
    MPI_Allreduce(MPI_IN_PLACE, &planes, 1, MPI_INT64_T, MPI_MIN, plan.comm);
    if (overlaps_packing(plan.config.mid1) || plan.stages.size() < 3 || plan.kind == Kind::c2r || plan.kind == Kind::r2c) return 1;
    const auto most = mpi_variable("DARODIV_TILE_COUNT", plan.comm);
    if (most) planes = std::min<i64>(planes, std::strtol(most->c_str(), nullptr, 10));
    return int(std::max<i64>(planes, 1));
}

// Where everybody's data already lie in their place there is nothing to exchange.
bool is_in_place(const FftMpiExtPlan& plan, const FftMpiBox& before, const FftMpiBox& after)
{
    return everywhere(plan.comm, before == after || (before.volume() == 0 && after.volume() == 0));
}

bool plan_exchanges(FftMpiExtPlan& plan)
{
    const FftMpiConfig& config = plan.config;
    const FftMpiBox &first = plan.stages.front().box, &last = plan.stages.back().result;
    if (!is_in_place(plan, plan.in_box, first)) plan.pre.emplace(plan.comm, plan.in_box, first, plan.reals_per_input(), config.pre);
    bool possible = !plan.pre || plan.pre->is_possible();
    for (std::size_t s = 0; s + 1 < plan.stages.size(); ++s) {
        FftMpiStage& stage = plan.stages[s];
        for (int tile = 0; tile < plan.tile_count; ++tile) {
            stage.to_next.emplace_back(plan.comm, stage.result, plan.stages[s + 1].box, plan.reals_between(),
                s == 0 ? config.mid1 : config.mid2, Tile{stage.result.order[stage.tiled_place()], tile, plan.tile_count});
            possible = possible && stage.to_next.back().is_possible();
        }
    }
    if (!is_in_place(plan, last, plan.out_box)) plan.post.emplace(plan.comm, last, plan.out_box, plan.reals_per_output(), config.post);
    return possible && (!plan.post || plan.post->is_possible());
}

std::unique_ptr<Real[]> buffer(i64 reals) { return std::unique_ptr<Real[]>(new (std::nothrow) Real[std::max<i64>(reals, 1)]); }

bool create_buffers(FftMpiExtPlan& plan)
{
    const FftMpiStage &first = plan.stages.front(), &last = plan.stages.back();
    i64 data = std::max(
        first.box.volume() * plan.reals_per_input(), std::max(last.result.volume(), plan.out_box.volume()) * plan.reals_per_output());
    i64 packed = 0, received = 0;
    for (const auto* end : {&plan.pre, &plan.post})
        if (*end) packed = std::max(packed, (*end)->send_total()), received = std::max(received, (*end)->recv_total());
    for (const FftMpiStage& stage : plan.stages) {
        if (&stage != &first) data = std::max(data, stage.box.volume() * plan.reals_between());
        if (&stage != &last) data = std::max(data, stage.result.volume() * plan.reals_between());
        for (const FftExchangePlan& exchange : stage.to_next) {
            plan.packed_step = std::max(plan.packed_step, exchange.send_total());
            plan.received_step = std::max(plan.received_step, exchange.recv_total());
        }
    }
    plan.work_reals = data;
    for (auto& work : plan.work) work = buffer(data);
    plan.packed = buffer(std::max(packed, plan.packed_step * plan.tile_count));
    plan.received = buffer(std::max(received, plan.received_step * plan.tile_count));
    return plan.work[0] && plan.work[1] && plan.packed && plan.received;
}

// Plans one kind of local transforms; an empty box needs none.
bool plan_local(const FftMpiExtPlan& plan, FftMpiStage::Plan& made, Problem problem)
{
    for (int d = 0; d < problem.howmany_rank; ++d)
        if (problem.howmany[d].n == 0) return true;
    problem.on(plan.work[0].get(), plan.work[problem.kind == Kind::r2c || problem.kind == Kind::c2r].get());
    problem.threads = fft_thread_count();
    made.reset(fft_plan_create(problem));
    return made && fft_planner_plan(*made);
}

// The rows of one tile, or of everything when there is only one: `length` of them in a run.
bool plan_pencil_stage(const FftMpiExtPlan& plan, FftMpiStage& stage, const int* kinds)
{
    const i64 in_row = stage.box.size(0), out_row = stage.result.size(0), rows = stage.box.size(1), planes = stage.box.size(2);
    const i64 tiled = stage.tile_rows ? rows : planes, within = stage.tile_rows ? (plan.tile_count == 1 ? planes : 1) : rows;
    Problem problem;
    problem.as(stage.real_side || plan.kind == Kind::r2r ? plan.kind : Kind::c2c, -1).shape({std::max(in_row, out_row), 1, 1});
    const int* const order = plan.in_box.order;
    if (kinds) problem.kinds[0] = R2rKind(kinds[std::find(order, order + 3, stage.box.order[0]) - order]);
    bool planned = true;
    for (const int longer : {0, 1}) {
        const i64 count = (tiled / plan.tile_count + longer) * within;
        if (longer && tiled % plan.tile_count == 0) break;
        problem.batch({count, in_row, out_row});
        if (plan.kind != Kind::c2r) planned = planned && plan_local(plan, stage.forward[longer], problem.as(problem.kind, -1));
        if (plan.kind == Kind::c2c || plan.kind == Kind::c2r)
            planned = planned && plan_local(plan, stage.backward[longer], problem.as(problem.kind, 1));
    }
    return planned;
}

bool plan_slab_stages(FftMpiExtPlan& plan)
{
    const FftMpiBox &planes = plan.stages[0].box, &lines = plan.stages[1].box;
    const i64 row = planes.size(0), plane = row * planes.size(1), across = lines.size(0) * lines.size(1);
    const Dimension dims[] = {{planes.size(1), row, row}, {row, 1, 1}};
    Problem first, second;
    first.shape(dims, 2).batch({planes.size(2), plane, plane});
    second.shape({lines.size(2), across, across}).batch({across, 1, 1});
    return plan_local(plan, plan.stages[0].forward[0], first.as(Kind::c2c, -1)) &&
           plan_local(plan, plan.stages[0].backward[0], first.as(Kind::c2c, 1)) &&
           plan_local(plan, plan.stages[1].forward[0], second.as(Kind::c2c, -1)) &&
           plan_local(plan, plan.stages[1].backward[0], second.as(Kind::c2c, 1));
}

bool plan_stages(FftMpiExtPlan& plan, const int* kinds)
{
    if (plan.stages.size() == 2) return plan_slab_stages(plan);
    bool planned = true;
    for (FftMpiStage& stage : plan.stages) planned = planned && plan_pencil_stage(plan, stage, kinds);
    return planned;
}

}  // namespace

FftMpiExtPlan* mpi_plan_create_ext(const ExtRequest& r)
{
    const CallersExceptions kept;
    if (!same_everywhere(r.comm, r.in.order) || !same_everywhere(r.comm, r.out.order)) return nullptr;
    const bool same_order = std::equal(r.in.order, r.in.order + 3, r.out.order);
    const FftMpiConfig config = mpi_resolve_config(r.kind, same_order, r.grid, r.comm, r.decompose_type);
    int level;
    MPI_Query_thread(&level);
    const bool halves = r.kind == Kind::r2c ? r.out_n[0] == r.in_n[0] / 2 + 1 : r.kind != Kind::c2r || r.in_n[0] == r.out_n[0] / 2 + 1;
    if (!everywhere(r.comm, config.type != no_plan && level == MPI_THREAD_MULTIPLE && halves)) return nullptr;

    auto plan = std::make_unique<FftMpiExtPlan>(r.kind, r.comm, config);
    std::copy_n(r.kind == Kind::c2r ? r.out_n : r.in_n, 3, plan->global_n);
    plan->in_box = r.in, plan->out_box = r.out;
    int me;
    mpi_rank_size(nullptr, &me, r.comm);
    const bool is_slab = config.type == slabs && r.kind == Kind::c2c && same_order;
    (is_slab ? set_slab_boxes : set_pencil_boxes)(*plan, r, place_in_grid(config, me));
    plan->tile_count = count_tiles(*plan);
    const bool possible = plan_exchanges(*plan);
    const bool made = possible && create_buffers(*plan) && plan_stages(*plan, r.kinds);
    if (plan->out_box.volume() * plan->reals_per_output() == plan->work_reals) plan->work[1].reset();
    return everywhere(r.comm, made) ? plan.release() : nullptr;
}

}  // namespace VFFT

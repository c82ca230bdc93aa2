// Batches: many transforms of one shape. Neighbouring ones are done side by side in groups, where every vector holds the same
// element of several transforms. Whatever no other solver takes becomes a loop over a smaller batch.
#include <algorithm>
#include <span>

#include "fft/codelets/codelets.hpp"
#include "fft/core/factor.hpp"
#include "fft/core/move.hpp"

namespace VFFT {
namespace {

bool is_complex_batch(const FftPlan& plan) { return plan.kind == Kind::c2c && !plan.split && plan.is_batch_1d(); }

// ---- Smaller batches ----

void execute_many_reset(const FftPlan& plan, const void* in, void* out) { plan.children[0].run(in, out); }

void execute_many(const FftPlan& plan, const char* in, char* out)
{
    const Dimension& loop = plan.howmany[0];
    const i64 in_step = loop.is * plan.in_bytes(), out_step = loop.os * plan.out_bytes();
    for (i64 i = 0; i < loop.n; ++i) plan.children[0].run(in + i * in_step, out + i * out_step);
}

// Whole groups first, then the members left over.
void execute_c2c_many_parallel(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const i64 grouped = plan.children[0].howmany[0].n;
    plan.children[0].run(in, out);
    plan.children[1].run(in + grouped * plan.howmany[0].is, out + grouped * plan.howmany[0].os);
}

void execute_nop(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    if (in != out) copy_nd(in, out, plan.howmany, plan.howmany_rank);
}

// ---- Groups by one codelet ----

void execute_groups_directly(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const auto codelet = plan.get_data<StridedFn>();
    const auto [n, is, os] = plan.dims[0];
    const i64 howmany = plan.howmany[0].n;
    i64 i = 0;
    for (; i + group <= howmany; i += group) codelet(out + i, in + i, is, os);
    for (; i < howmany; ++i) plan.children[0].run(in + i, out + i);
}

// ---- Panels ----

// How a block of a batch is transformed.
enum Way {
    groups,      // where it lies, one group after the other
    columns,     // in a panel, where the members are columns as they are outside
    rows,        // in a panel, where they become rows
    plain_rows,  // in a panel, rows as they are outside
};

struct Panel {
    i64 n, howmany, stride, block;  // a howmany or stride of 0 stands for any
    Way way;
};

// The first row that fits a batch says what is best for it, as measured. Batches without one go in groups.
constexpr Panel in_double[] = {
    {32, 32768, 0, 128, columns},
    {32, 1024, 0, 128, columns},
    {45, 91124, 0, 76, columns},
    {55, 166374, 0, 54, columns},
    {64, 0, 0, 64, columns},
    {72, 0, 0, 64, rows},
    {80, 0, 0, 64, columns},
    {88, 0, 0, 64, rows},
    {96, 0, 0, 64, columns},
    {104, 0, 0, 32, columns},
    {112, 64, 0, 2, groups},
    {112, 0, 0, 32, columns},
    {120, 0, 0, 32, columns},
    {128, 64, 0, 2, groups},
    {128, 128, 0, 2, groups},
    {128, 0, 0, 32, columns},
    {144, 0, 0, 32, columns},
    {152, 0, 0, 32, columns},
    {160, 0, 0, 32, columns},
    {168, 0, 0, 32, rows},
    {176, 0, 0, 16, columns},
    {192, 0, 0, 16, columns},
    {200, 0, 0, 16, columns},
    {208, 208, 0, 2, groups},
    {208, 0, 0, 64, columns},
    {216, 0, 0, 64, rows},
    {224, 0, 0, 32, columns},
    {240, 0, 0, 32, columns},
    {512, 0, 0, 16, columns},
    {1024, 0, 0, 16, columns},
    {1458, 0, 0, 2, groups},
    {2048, 0, 0, 16, columns},
    {2916, 0, 0, 2, groups},
    {3072, 0, 0, 8, rows},
    {4096, 0, 0, 8, rows},
    {6144, 0, 0, 8, rows},
};
constexpr Panel in_single[] = {
    {512, 0, 262144, 64, columns},
    {384, 0, 0, 64, columns},
    {1024, 0, 1048576, 64, rows},
    {4096, 0, 0, 64, rows},
    {8192, 0, 0, 64, rows},
    {16384, 0, 0, 64, rows},
};
constexpr Panel in_half[] = {
    {256, 0, 65536, 128, columns},
    {512, 0, 262144, 128, columns},
    {1024, 0, 1048576, 128, columns},
    {4096, 2048, 0, 16, groups},
    {16384, 8192, 0, 16, groups},
    {4096, 0, 0, 128, columns},
    {8192, 0, 0, 128, columns},
    {16384, 0, 0, 128, columns},
};

Panel choose_panel(const FftPlan& plan)
{
    const std::span<const Panel> panels = by_precision<std::span<const Panel>>(in_double, in_single, in_half);
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, idist, odist] = plan.howmany[0];
    const bool neighbours = idist == 1 && odist == 1;
    for (const Panel& panel : panels) {
        const bool fits = panel.n == n && (panel.howmany == 0 || panel.howmany == howmany) && (panel.stride == 0 || panel.stride == is);
        if (fits && howmany > panel.block && howmany % panel.block == 0 && (neighbours || panel.way == columns)) return panel;
    }
    return {n, howmany, is, neighbours ? group : 0, groups};
}

void execute_groups(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    for (i64 i = 0; i < plan.howmany[0].n; i += group) plan.children[0].run(in + i, out + i);
}

template <Way way> void execute_panels(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    Cpx* const panel = scratch;
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, idist, odist] = plan.howmany[0];
    const i64 width = plan.children[0].howmany[0].n;  // of the panel, also when the last block is smaller
    for (i64 done = 0; done < howmany; done += width) {
        const bool whole = done + width <= howmany;
        const i64 block = whole ? width : howmany - done;
        const Cpx* const from = in + done * idist;
        Cpx* const to = out + done * odist;
        if constexpr (way == columns) copy_2d(from, panel, n, block, is, width, idist, 1);
        if constexpr (way == rows) transpose(from, panel, n, block, is, n);
        if constexpr (way == plain_rows) copy_2d(from, panel, block, n, idist, n);
        plan.children[whole ? 0 : 1].run(panel, panel);
        if constexpr (way == columns) copy_2d(panel, to, n, block, width, os, 1, odist);
        if constexpr (way == rows) transpose(panel, to, block, n, n, os);
        if constexpr (way == plain_rows) copy_2d(panel, to, block, n, n, odist);
    }
}

// Children for whole panels and, if some members are left over, for a smaller one.
template <Way way> bool solve_panels(FftPlan& plan, i64 block, const char* executor)
{
    const auto [n, is, os] = plan.dims[0];
    const i64 rest = plan.howmany[0].n % block;
    if (!plan.create_work(block * n * sizeof(Cpx)) || !fft_plan_create_children(plan, rest ? 2 : 1)) return false;
    for (int k = 0; k < plan.child_count; ++k) {
        const i64 members = k == 0 ? block : rest, stride = way == columns ? block : 1, distance = way == columns ? 1 : n;
        child(plan, k).shape({n, stride, stride}).batch({members, distance, distance}).on(plan.work, plan.work);
    }
    plan.install<execute_panels<way>>(executor);
    return fft_plan_children(plan);
}

}  // namespace

// A batch of one transform, or of none: then a transform within the array does no harm.
bool solve_problem_many_reset(FftPlan& plan)
{
    if (plan.split || plan.kind == Kind::split_columns || plan.howmany_rank != 1 || plan.howmany[0].n > 1) return false;
    if (!fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).single();
    plan.install<execute_many_reset>("execute_many_reset");
    return fft_plan_children(plan);
}

bool solve_problem_nop(FftPlan& plan)
{
    if (plan.kind != Kind::c2c || plan.split || plan.rank != 1 || plan.dims[0].n != 1) return false;
    plan.install<execute_nop>("execute_nop");
    return true;
}

bool solve_problem_c2c_many_parallel(FftPlan& plan)
{
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, idist, odist] = plan.howmany[0];
    if (!is_complex_batch(plan) || howmany <= group || howmany % group == 0 || fft_has_large_prime_factor(n)) return false;
    if (!fft_plan_create_children(plan, 2)) return false;
    child(plan, 0).batch({howmany - howmany % group, idist, odist});
    child(plan, 1).batch({howmany % group, idist, odist});
    plan.install<execute_c2c_many_parallel>("execute_c2c_many_parallel");
    return fft_plan_children(plan);
}

bool solve_problem_c2c_many_direct_parallel_sve(FftPlan& plan)
{
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, idist, odist] = plan.howmany[0];
    if (!is_complex_batch(plan) || idist != 1 || odist != 1 || (n == 64 && !plan.measure)) return false;
    const StridedFn codelet = sve_batched.find(n, plan.sign);
    StridedFn* const data = codelet ? plan.create_data<StridedFn>() : nullptr;
    if (!data) return false;
    *data = codelet;
    const bool tail = howmany % group != 0;
    plan.install<execute_groups_directly>(tail ? "execute_c2c_many_direct_parallel_sve_tail" : "execute_c2c_many_direct_parallel_sve");
    if (!tail) return true;
    if (!fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).single();
    return fft_plan_children(plan);
}

bool solve_problem_c2c_many_block_col_col(FftPlan& plan)
{
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, idist, odist] = plan.howmany[0];
    if (!is_complex_batch(plan) || (is == 1 && os == 1) || howmany <= group || howmany % group || (idist != 1 && odist != 1)) return false;
    const Panel panel = choose_panel(plan);
    if (panel.way == columns) return solve_panels<columns>(plan, panel.block, "execute_c2c_many_block_col_col_copy");
    if (panel.way == rows) return solve_panels<rows>(plan, panel.block, "execute_c2c_many_block_col_col_trans");
    if (panel.block == 0 || !fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).batch({group, 1, 1});
    plan.install<execute_groups>("execute_c2c_many_block_col_col_parallel");
    return fft_plan_children(plan);
}

bool solve_problem_c2c_many_block_row_row(FftPlan& plan)
{
    const auto [n, is, os] = plan.dims[0];
    const i64 howmany = plan.howmany[0].n;
    if (!is_complex_batch(plan) || is != 1 || os != 1 || n < 2048 || howmany != n || !fft_is_power_of_two(n) || plan.in_place())
        return false;
    return solve_panels<plain_rows>(plan, n == 2048 ? 16 : n == 4096 ? 4 : 8, "execute_c2c_many_block_row_row");
}

// Only measuring can tell whether this pays.
bool solve_problem_bufferization2(FftPlan& plan)
{
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, idist, odist] = plan.howmany[0];
    if (!plan.measure || !is_complex_batch(plan) || n < 256 || n > 1024 || howmany < 17) return false;
    if (idist != 1 || odist != 1 || is != n || os != n) return false;
    return solve_panels<columns>(plan, 16, "execute_bufferization2");
}

// One loop less. A single group stays whole for the solver of chains, and so do interleaved real batches for theirs.
bool solve_problem_dft_many(FftPlan& plan)
{
    const Dimension& loop = plan.howmany[0];
    const bool real = plan.kind == Kind::r2c || plan.kind == Kind::c2r;
    const bool any = real || plan.kind == Kind::c2c || plan.kind == Kind::r2r || plan.kind == Kind::upsampling_row;
    if (!any || plan.split || plan.rank < 1 || plan.howmany_rank < 1 || is_group(plan)) return false;
    if (real && plan.howmany_rank == 1 && loop.is == 1 && loop.os == 1) {
        if (plan.rank == 1 && (plan.kind == Kind::r2c || plan.dims[0].n != 1)) return false;
        if (plan.rank == 2 && plan.in_place()) return false;
    }
    if (!fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).batch(plan.howmany + 1, plan.howmany_rank - 1);
    plan.install<execute_many>("execute_many");
    return fft_plan_children(plan);
}

}  // namespace VFFT

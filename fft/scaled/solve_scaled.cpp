// Scaled transforms: halves in, single precision out. An ordinary transform of halves does the work, in dense memory and in the range
// that suits it.
#include <algorithm>

#include "fft/core/move.hpp"
#include "fft/core/threads.hpp"
#include "fft/core/together.hpp"
#include "fft/scaled/slices.hpp"

namespace VFFT {
namespace {

// One side of a transform, from the caller's layout to a dense one or back.
struct Layout {
    Dimension loops[max_rank + 1] = {};  // the outermost first
    int rank = 0, transforms = -1;       // which of them runs from transform to transform
    i64 numbers = 1;
    ScaledBatch batch = {};
    bool copied = false;  // the conversions don't see the caller's layout: `batch` is that of a dense copy
};

// Loops that continue each other become one. False: what is left isn't a batch of pieces.
bool describe_batch(Layout& layout)
{
    auto& [transforms, pieces, piece] = layout.batch = {};
    for (int k = layout.rank - 1; k >= 0; --k) {
        const auto [n, is, os] = layout.loops[k];
        if (n == 1) continue;
        if (k == layout.transforms) transforms = {n, is, os};
        else if (pieces.n == 1 && is == piece && os == piece) piece *= n;
        else if (pieces.n == 1) pieces = {n, is, os};
        else if (is == pieces.n * pieces.is && os == pieces.n * pieces.os) pieces.n *= n;
        else return false;
    }
    return piece > 1 || layout.numbers == 1 || (transforms.n > 1 && transforms.is == 1 && transforms.os == 1);
}

// Makes one side of a problem dense. Its loops keep their order, so neighbours stay neighbours and rows stay rows.
Layout make_dense(Problem& problem, i64 Dimension::*stride, Kind half_spectrum)
{
    const auto dense_stride = stride == &Dimension::is ? &Dimension::os : &Dimension::is;
    Dimension *order[max_rank + 1], *const last = &problem.dims[problem.rank - 1];
    Layout layout;
    if (problem.howmany_rank) order[layout.rank++] = problem.howmany;
    for (int d = 0; d < problem.rank; ++d) order[layout.rank++] = &problem.dims[d];
    std::stable_sort(order, order + layout.rank, [=](const Dimension* a, const Dimension* b) { return a->*stride > b->*stride; });
    for (int k = layout.rank - 1; k >= 0; --k) {
        Dimension &d = *order[k], &loop = layout.loops[k];
        if (&d == problem.howmany) layout.transforms = k;
        loop.n = &d == last && problem.kind == half_spectrum ? d.n / 2 + 1 : d.n;
        loop.*stride = d.*stride, loop.*dense_stride = d.*stride = layout.numbers;
        layout.numbers *= loop.n;
    }
    layout.copied = !describe_batch(layout);
    if (layout.copied) {
        Layout copy = layout;
        for (Dimension& loop : copy.loops) loop.*stride = loop.*dense_stride;
        describe_batch(copy);
        layout.batch = copy.batch;
    }
    return layout;
}

struct Scaled {
    Layout in, out;
    i64 length;  // of a transform, all dimensions together
    Ends ends;   // of the input
    int slices;
    i64 up, data, result, wide;  // where they begin in the work buffer, in bytes; `down` lies before them
};

// The slice with the largest number sets the power for all of a transform.
template <class T> void share_smaller(Powers powers, Powers others)
{
    if (others.up[0] >= powers.up[0]) return;
    std::copy_n(others.up, parts<T>, powers.up);
    powers.down[0] = others.down[0];
}

// Batches and transforms of several dimensions run on several threads, if each has enough to do.
int count_slices(const FftPlan& plan, const Scaled& s)
{
    constexpr i64 worthwhile = 8192;
    const bool several = s.in.batch.transforms.n > 1 || (plan.rank > 1 && s.ends == Ends::complex);
    return several ? std::clamp<i64>(s.in.numbers / worthwhile, 1, plan.threads) : 1;
}

template <class In, class Out> void execute_scaled(const FftPlan& plan, const In* in, Widened<Out>* out)
{
    const Scratch scratch(plan);
    const auto& s = plan.get_data<Scaled>();
    char* const work = scratch;
    In* const data = reinterpret_cast<In*>(work + s.data);
    Out* const result = reinterpret_cast<Out*>(work + s.result);
    const Powers powers = {reinterpret_cast<std::int16_t*>(work + s.up), reinterpret_cast<float*>(work)};
    if (s.in.copied) {
        copy_nd(in, data, s.in.loops, s.in.rank);
        in = data;
    }
    const auto from = [=](i64 t) { return Powers{powers.up + t * parts<In>, powers.down + t}; };
    const bool single = s.in.batch.transforms.n == 1;
    const auto each_slice = [&](const ScaledBatch& batch, auto step) {
        on_threads(s.slices, plan.threads, [&](int k) { step(cut(batch, k, s.slices), k); });
    };
    each_slice(
        s.in.batch, [&](const Slice& x, int k) { choose_powers(in + x.in, x.batch, s.length, s.ends, from(single ? k : x.transform)); });
    if (single)
        for (int k = 1; k < s.slices; ++k) share_smaller<In>(from(0), from(k));
    each_slice(s.in.batch, [&](const Slice& x, int) { narrow(in + x.in, x.batch, from(x.transform), data + x.out); });
    plan.children[0].run(data, result);
    Widened<Out>* const wide = s.out.copied ? reinterpret_cast<Widened<Out>*>(work + s.wide) : out;
    each_slice(s.out.batch, [&](const Slice& x, int) { widen(result + x.in, x.batch, from(x.transform), wide + x.out); });
    if (s.out.copied) copy_nd(wide, out, s.out.loops, s.out.rank);
}

bool create_work(FftPlan& plan, Scaled& s, const Problem& dense)
{
    const auto in_lines = [](i64 bytes) { return (bytes + 63) / 64 * 64; };
    const auto is_same = [](const Dimension& d) { return d.is == d.os; };
    const bool in_place = dense.kind == Kind::c2c && std::all_of(dense.dims, dense.dims + dense.rank, is_same) &&
                          std::all_of(dense.howmany, dense.howmany + dense.howmany_rank, is_same);
    const i64 result_bytes = s.out.numbers * dense.out_bytes(),
              powers_bytes = in_lines(std::max<i64>(s.in.batch.transforms.n, s.slices) * sizeof(float));
    s.up = powers_bytes;
    s.data = s.up + powers_bytes;
    s.result = s.data + (in_place ? 0 : in_lines(s.in.numbers * dense.in_bytes()));
    s.wide = s.result + in_lines(result_bytes);
    return plan.create_work(s.wide + (s.out.copied ? 2 * result_bytes : 0));
}

i64 count(const Dimension* loops, int rank)
{
    i64 numbers = 1;
    for (int d = 0; d < rank; ++d) numbers *= loops[d].n;
    return numbers;
}

// ---- Batches ----

// All of one size but the last, which gets what is too few for one more.
struct Blocks {
    i64 size, count;
};

void execute_blocks(const FftPlan& plan, const char* in, char* out)
{
    const auto [size, count] = plan.get_data<Blocks>();
    const i64 in_step = size * plan.howmany[0].is * plan.in_bytes(), out_step = size * plan.howmany[0].os * plan.out_bytes();
    for (i64 k = 0; k < count; ++k) plan.children[k < count - 1 ? 0 : plan.child_count - 1].run(in + k * in_step, out + k * out_step);
}

}  // namespace

// As many transforms at a time as the cache holds. Within one array, results would overwrite what is still to be read.
bool solve_problem_scaled_many(FftPlan& plan)
{
    if (!is_scaled(plan.kind) || plan.in_place() || plan.howmany_rank == 0) return false;
    const i64 length = count(plan.dims, plan.rank), fewest = fewest_members(plan);
    const auto [howmany, is, os] = plan.howmany[0];
    const i64 most = is == 1 && os == 1 ? most_in_first_cache(length) : std::max<i64>(most_in_first_cache(1) / length, 1);
    const i64 fewest_blocks = (howmany + most - 1) / most, equal = (howmany + fewest_blocks - 1) / fewest_blocks;
    const i64 size = equal < fewest ? equal : equal / fewest * fewest;
    const Blocks blocks = {size, howmany / size + (howmany % size >= fewest)};
    Blocks* const data = howmany > most && blocks.count > 1 ? plan.create_data<Blocks>() : nullptr;
    if (!data || !fft_plan_create_children(plan, howmany % size ? 2 : 1)) return false;
    *data = blocks;
    child(plan, 0).batch({size, is, os});
    if (howmany % size) child(plan, 1).batch({howmany - (blocks.count - 1) * size, is, os});
    plan.install<execute_blocks>("execute_scaled_blocks");
    return fft_plan_children(plan);
}

bool solve_problem_scaled(FftPlan& plan)
{
    Scaled* const s = is_scaled(plan.kind) ? plan.create_data<Scaled>() : nullptr;
    if (!s || !fft_plan_create_children(plan, 1)) return false;
    Problem& dense = child(plan, 0).as(unscaled(plan.kind), plan.sign);
    s->length = count(plan.dims, plan.rank);
    s->ends = dense.kind == Kind::c2r && s->length == dense.last().n ? Ends::real : Ends::complex;
    s->in = make_dense(dense, &Dimension::is, Kind::c2r);
    s->out = make_dense(dense, &Dimension::os, Kind::r2c);
    s->slices = count_slices(plan, *s);
    if (!create_work(plan, *s, dense)) return false;
    dense.on(static_cast<char*>(plan.work) + s->data, static_cast<char*>(plan.work) + s->result);
    if (dense.kind == Kind::c2c) plan.install<execute_scaled<Cpx, Cpx>>("execute_scaled_c2c");
    else if (dense.kind == Kind::r2c) plan.install<execute_scaled<Real, Cpx>>("execute_scaled_r2c");
    else plan.install<execute_scaled<Cpx, Real>>("execute_scaled_c2r");
    return fft_plan_children(plan);
}

}  // namespace VFFT

// Runs classic plans: six steps, for which a table says which array each of them reads and writes.
#include <cmath>
#include <optional>

#include "fft/mpi/classic_plan.hpp"

namespace VFFT {
namespace {

constexpr signed char any = -1;

struct BindingCase {
    Exchanges exchanges;
    signed char to_out1, to_out2, to_out3;  // does the exchange write a separate array; 2: it does not run
    signed char work_is_out;                // the output array is the work memory
    FftMpiBinding binding;
};

constexpr Array no = Array::none, in = Array::in, out = Array::out, work = Array::work;

// One row per case: every step finds its data where the one before left them, and the last one leaves them in `out`.
constexpr BindingCase cases[] = {
    //                               t1          A             t2           B             t3
    {Exchanges::there_and_back, any, 1, any, any, {{no, no}, {in, out}, {out, work}, {work, work}, {work, out}}},
    {Exchanges::there_and_back, any, 0, any, any, {{no, no}, {in, out}, {out, work}, {out, out}, {out, work}}},
    {Exchanges::one_way, any, 1, any, any, {{no, no}, {in, work}, {work, out}, {out, out}, {no, no}}},
    {Exchanges::one_way, any, 0, any, any, {{no, no}, {in, out}, {out, work}, {out, out}, {no, no}}},

    {Exchanges::c2r_2d, 2, 0, any, any, {{no, no}, {in, work}, {work, in}, {work, out}, {no, no}}},
    {Exchanges::c2r_2d, 2, 1, any, any, {{no, no}, {in, work}, {work, in}, {in, out}, {no, no}}},
    {Exchanges::c2r_2d, 1, any, any, any, {{in, work}, {work, work}, {work, in}, {in, out}, {no, no}}},
    {Exchanges::c2r_2d, 0, any, any, any, {{in, work}, {in, in}, {in, work}, {in, out}, {no, no}}},

    {Exchanges::one_dimension, 2, 1, 2, any, {{no, no}, {in, work}, {work, out}, {out, out}, {no, no}}},
    {Exchanges::one_dimension, 2, 1, any, any, {{no, no}, {in, work}, {work, out}, {out, work}, {work, out}}},
    {Exchanges::one_dimension, 2, 0, any, any, {{no, no}, {in, work}, {work, out}, {work, out}, {out, work}}},
    {Exchanges::one_dimension, 0, any, any, 1, {{in, work}, {in, in}, {in, work}, {in, out}, {out, in}}},
    {Exchanges::one_dimension, 0, any, any, 0, {{in, work}, {in, in}, {in, work}, {in, out}, {out, work}}},
    {Exchanges::one_dimension, 1, 0, any, any, {{in, work}, {work, work}, {work, out}, {work, out}, {out, work}}},
    {Exchanges::one_dimension, 1, 1, 1, 0, {{in, work}, {work, work}, {work, out}, {out, work}, {work, out}}},
    {Exchanges::one_dimension, 1, 1, any, 0, {{in, work}, {work, work}, {work, out}, {out, out}, {out, work}}},
    {Exchanges::one_dimension, 1, 1, 1, 1, {{in, out}, {out, out}, {out, in}, {in, in}, {in, out}}},
    {Exchanges::one_dimension, 1, 1, any, 1, {{in, out}, {out, out}, {out, in}, {in, out}, {out, in}}},
};

FftMpiBinding bind_steps(const FftMpiPlan& plan, bool work_is_out)
{
    const auto matches = [](signed char wanted, int is) { return wanted == any || wanted == is; };
    const auto writes_out = [](const FftTransposeMethod& method) { return !method.transpose ? 2 : int(method.to_out); };
    for (const BindingCase& c : cases)
        if (c.exchanges == plan.exchanges && matches(c.to_out1, writes_out(plan.t1_method)) &&
            matches(c.to_out2, writes_out(plan.t2_method)) && matches(c.to_out3, writes_out(plan.t3_method)) &&
            matches(c.work_is_out, work_is_out))
            return c.binding;
    return {};
}

// The caller's arrays, and the work memory of this execution: one of them where it may be overwritten, else an own block.
class Arrays
{
public:
    Arrays(const FftMpiPlan& plan, Real* input, Real* output) : at{nullptr, input, output, choose(plan, input, output)}
    {
        if (at[int(work)]) return;
        own.emplace(plan.comm, plan.buffer_count);
        at[int(work)] = *own;
    }
    Real* operator[](Array array) const { return at[int(array)]; }
    bool work_is_out() const { return at[int(work)] == at[int(out)]; }

private:
    static Real* choose(const FftMpiPlan& plan, Real* input, Real* output)
    {
        if (input == output) return nullptr;
        if (plan.exchanges == Exchanges::c2r_2d) return output;
        if (plan.flags & preserve_input) return nullptr;
        return plan.exchanges == Exchanges::one_dimension && !(plan.flags & scrambled_in) ? output : input;
    }
    Real* at[4];
    std::optional<StepBuffer> own;
};

void exchange(const FftMpiPlan& plan, const FftTransposeMethod& method, FftTransposeArgs t, Real* from, Real* to)
{
    if (!method.transpose) return;
    t.in = from, t.out = to;
    method.transpose(plan.comm, t, method.row_by_row);
}

void transform(const FftPlan& child, const FftBatchArgs& step, const Real* from, Real* to)
{
    for (i64 i = 0; i < step.count; ++i) child.run(from + i * step.stride, to + i * step.stride);
}

// Half precision rounds the factor and each part of a product once.
void mpi_twiddle_multiply(const FftMpiTwiddleArgs& t, Cpx* x)
{
    const i64 mask = (i64(1) << t.shift) - 1;
    for (i64 k = t.first; k <= t.last; ++k) {
        for (i64 j = 0; j < t.n0; ++j) {
            const i64 exponent = j * k;
            const Cpx lo = t.table_lo[exponent & mask], hi = t.table_hi[exponent >> t.shift];
            const Real re = Real(std::fma(Wide(lo.re), Wide(hi.re), -(Wide(lo.im) * Wide(hi.im))));
            const Real im = Real(std::fma(Wide(lo.re), Wide(hi.im), Wide(lo.im) * Wide(hi.re)));
            const Wide c = re, s = t.forward ? -Wide(im) : Wide(im);
            for (i64 b = 0; b < t.howmany; ++b, ++x) *x = {Real(x->re * c - x->im * s), Real(x->im * c + x->re * s)};
        }
    }
}

void execute_transform(const FftPlan& node, const FftMpiPlan& plan, Real* input, Real* output)
{
    const Arrays arrays(plan, input, output);
    const FftMpiBinding at = bind_steps(plan, arrays.work_is_out());
    exchange(plan, plan.t1_method, plan.t1, arrays[at.t1[0]], arrays[at.t1[1]]);
    transform(node.children[0], plan.stepA, arrays[at.a[0]], arrays[at.a[1]]);
    exchange(plan, plan.t2_method, plan.t2, arrays[at.t2[0]], arrays[at.t2[1]]);
    if (plan.exchanges == Exchanges::one_dimension) mpi_twiddle_multiply(plan.twiddle, reinterpret_cast<Cpx*>(arrays[at.b[0]]));
    transform(node.children[1], plan.stepB, arrays[at.b[0]], arrays[at.b[1]]);
    exchange(plan, plan.t3_method, plan.t3, arrays[at.t3[0]], arrays[at.t3[1]]);
}

// The second method is for calls that are in place when the plan isn't, or the other way round.
void execute_transpose(const FftPlan& node, const FftMpiPlan& plan, Real* input, Real* output)
{
    const bool in_place = input == output;
    const FftTransposeMethod& method = in_place == node.in_place() ? plan.t1_method : plan.t2_method;
    if (!in_place) return exchange(plan, method, plan.t1, input, output);
    const StepBuffer work(plan.comm, plan.buffer_count);
    exchange(plan, method, plan.t1, input, work);
}

}  // namespace

void execute_mpi_distributed(const FftPlan& node, const void* in, void* out)
{
    const auto& plan = *static_cast<const FftMpiPlan*>(node.distributed.get());
    Real *const input = static_cast<Real*>(const_cast<void*>(in)), *const output = static_cast<Real*>(out);
    (plan.exchanges == Exchanges::transpose ? execute_transpose : execute_transform)(node, plan, input, output);
}

}  // namespace VFFT

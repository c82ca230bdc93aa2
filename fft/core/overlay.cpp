#include "fft/core/overlay.hpp"

#include "fft/core/move.hpp"

namespace VFFT {
namespace {

// Of strides that address the same place of an array: a complex element takes the room of two real ones.
bool differs(const Problem& problem, const Dimension& d, bool innermost)
{
    if (problem.split || problem.kind == Kind::c2c || problem.kind == Kind::r2r) return d.is != d.os;
    if (innermost) return d.is != 1 || d.os != 1;
    return problem.kind == Kind::r2c ? d.is != 2 * d.os : 2 * d.is != d.os;
}

struct InputCopy {
    Dimension dims[2 * max_rank];  // from the caller's layout to a dense one
    int rank;
    i64 elements;
};

InputCopy describe_input(const Problem& problem)
{
    InputCopy copy = {};
    for (int d = 0; d < problem.howmany_rank; ++d) copy.dims[copy.rank++] = problem.howmany[d];
    for (int d = 0; d < problem.rank; ++d) copy.dims[copy.rank++] = problem.dims[d];
    if (problem.kind == Kind::c2r && problem.rank) copy.dims[copy.rank - 1].n = problem.last().n / 2 + 1;
    copy.elements = 1;
    for (int d = copy.rank - 1; d >= 0; --d) {
        copy.dims[d].os = copy.elements;
        copy.elements *= copy.dims[d].n;
    }
    return copy;
}

template <class T> void execute_overlay(const FftPlan& plan, const T* in, T* out)
{
    const Scratch aside(plan);
    const auto& input = plan.get_data<InputCopy>();
    copy_nd<T>(in, aside, input.dims, input.rank);
    plan.children[0].run(aside, out);
}

void execute_split_overlay(const FftPlan& plan, const Real* in, const Real* in_imaginary, Real* out, Real* out_imaginary)
{
    const Scratch aside(plan);
    const auto& input = plan.get_data<InputCopy>();
    Real *const re = aside, *const im = re + input.elements;
    copy_nd(in, re, input.dims, input.rank);
    if (in_imaginary) copy_nd(in_imaginary, im, input.dims, input.rank);
    plan.children[0].split_execute(plan.children[0], re, im, out, out_imaginary);
}

// Whether an array of the input is one of the output, too. Real and imaginary parts may be exchanged between them.
bool shares_array(const Problem& problem)
{
    const auto is_output = [&](const void* array) { return array && (array == problem.out || array == problem.out_imaginary); };
    return problem.in_place() || (problem.split && (is_output(problem.in) || is_output(problem.in_imaginary)));
}

}  // namespace

bool is_overlay(const Problem& problem)
{
    if (!shares_array(problem) || problem.kind > Kind::r2r) return false;
    bool many = problem.rank != 1, moved = false;
    for (int d = 0; d < problem.rank; ++d) moved |= differs(problem, problem.dims[d], d == problem.rank - 1);
    for (int d = 0; d < problem.howmany_rank; ++d) {
        many |= problem.howmany[d].n > 1;
        moved |= differs(problem, problem.howmany[d], false);
    }
    return many && moved;
}

bool solve_overlay(FftPlan& plan)
{
    const auto input = plan.create_data<InputCopy>();
    if (!input) return false;
    *input = describe_input(plan);
    const bool complex = !plan.split && (plan.kind == Kind::c2c || plan.kind == Kind::c2r);
    if (!plan.create_work(input->elements * (plan.split || complex ? sizeof(Cpx) : sizeof(Real)))) return false;
    if (!fft_plan_create_children(plan, 1)) return false;

    Problem& dense = child(plan, 0).on(plan.work, plan.out);
    dense.in_imaginary = static_cast<Real*>(plan.work) + input->elements;
    for (int d = 0; d < plan.howmany_rank; ++d) dense.howmany[d].is = input->dims[d].os;
    for (int d = 0; d < plan.rank; ++d) dense.dims[d].is = input->dims[plan.howmany_rank + d].os;
    dense.batch(dense.howmany, plan.howmany_rank);  // joins loops that continue each other now
    if (plan.split) plan.install_split<execute_split_overlay>("execute_overlay");
    else if (complex) plan.install<execute_overlay<Cpx>>("execute_overlay");
    else plan.install<execute_overlay<Real>>("execute_overlay");
    return fft_plan_children(plan);
}

}  // namespace VFFT

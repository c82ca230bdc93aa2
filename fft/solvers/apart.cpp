// Batches whose members lie apart, before the transform, after it or both. Some at a time are moved together until their elements lie
// side by side: such neighbours fill all vectors. So are neighbours whose elements compete in the cache.
#include <algorithm>

#include "fft/codelets/complex/codelets.hpp"
#include "fft/core/move.hpp"
#include "fft/core/together.hpp"

namespace VFFT {
namespace {

struct Apart {
    Dimension in, out;  // the elements of a member and where they lie for the caller
    bool moves_in, moves_out;
    i64 after;  // where the moved results begin in the work space
};

template <class In, class Out> void execute_apart(const FftPlan& plan, const In* in, Out* out)
{
    const auto& [from, to, moves_in, moves_out, after] = plan.get_data<Apart>();
    const auto [howmany, in_distance, out_distance] = plan.howmany[0];
    const i64 block = plan.children[0].howmany[0].n;
    const Scratch scratch(plan);
    In* const moved_in = scratch;
    Out* const moved_out = reinterpret_cast<Out*>(static_cast<Cpx*>(scratch) + after);
    for (i64 left = howmany, count; left > 0; left -= count, in += count * in_distance, out += count * out_distance) {
        count = next_block(left, block);
        const FftPlan& neighbours = plan.children[count != block];
        if (moves_in) move_members(in, moved_in, {count, in_distance, 1}, {from.n, from.is, count});
        neighbours.run(moves_in ? moved_in : in, moves_out ? moved_out : out);
        if (moves_out) move_members(moved_out, out, {count, 1, out_distance}, {to.n, count, to.os});
    }
}

}  // namespace

bool solve_problem_many_apart(FftPlan& plan)
{
    const bool scaled = plan.kind == Kind::scaled_c2c;  // then results take twice the room of what they come from
    if (!goes_together(plan) || (is_scaled(plan.kind) && (!scaled || plan.in_place()))) return false;
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, in_distance, out_distance] = plan.howmany[0];
    const bool moves_in = needs_move(plan, in_distance, is), moves_out = needs_move(plan, out_distance, os);
    const i64 most = (in_distance == 1 && out_distance == 1 ? std::min<i64>(4, 4096 / n) : 2) * in_cache_lines;
    const i64 block = next_block(howmany, most), last = last_block(howmany, block), largest = std::max(block, last), bins = n / 2 + 1;
    const Dimension in = {plan.kind == Kind::c2r ? bins : n, is, 1}, out = {plan.kind == Kind::r2c ? bins : n, 1, os};
    const i64 before = moves_in ? in.n * largest : 0, results = moves_out ? out.n * largest * (scaled ? 2 : 1) : 0;
    const i64 after = plan.kind == Kind::c2c ? 0 : before;  // complex results take the place of what they come from
    const auto data = plan.create_data<Apart>();
    if (!data || !plan.create_work(std::max(before, after + results) * sizeof(Cpx)) || !fft_plan_create_children(plan, last ? 2 : 1))
        return false;
    *data = {in, out, moves_in, moves_out, after};
    for (int k = 0; k < plan.child_count; ++k) {
        const i64 count = k == 0 ? block : last;
        Problem& neighbours = child(plan, k).batch({count, 1, 1}).shape({n, moves_in ? count : is, moves_out ? count : os});
        neighbours.on(moves_in ? plan.work : plan.in, moves_out ? static_cast<Cpx*>(plan.work) + after : plan.out);
    }
    if (plan.kind == Kind::c2c) plan.install<execute_apart<Cpx, Cpx>>("execute_many_apart");
    else if (plan.kind == Kind::r2c) plan.install<execute_apart<Real, Cpx>>("execute_many_apart");
    else if (scaled) plan.install<execute_apart<Cpx, WideCpx>>("execute_many_apart");
    else if (plan.kind == Kind::r2r) plan.install<execute_apart<Real, Real>>("execute_many_apart");
    else plan.install<execute_apart<Cpx, Real>>("execute_many_apart");
    return fft_plan_children(plan);
}

}  // namespace VFFT

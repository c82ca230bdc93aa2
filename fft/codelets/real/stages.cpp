// The table of the stages for real data.
#include "fft/codelets/real/stages.hpp"

#include <iterator>
#include <utility>

#include "fft/codelets/real/radix_stages.hpp"

namespace VFFT {
namespace {

// The real end of neighbours. Where there are gaps between elements, each of them is a row of its own.
template <StageFn codelet, class In, class Out> void run_real_end(const FftStage* s, const Cpx* in, Cpx* out)
{
    const u64 rows = s->m * s->l, is = s->in_stride, os = s->out_stride;
    FftStage row = *s;
    // Element k of a row lies k blocks of `rows` rows further on, so the strides grow by that
    // factor. With 4 rows and in_stride 10, element k of row j is at 10*j + 40*k.
    row.in_stride = rows * is, row.out_stride = rows * os;
    // The strides count reals at the real end and complex numbers at the other, so each pointer
    // must step in its own type.
    const In* from = reinterpret_cast<const In*>(in);
    Out* to = reinterpret_cast<Out*>(out);
    for (u64 j = 0; j < rows; ++j, from += is, to += os) codelet(&row, reinterpret_cast<const Cpx*>(from), reinterpret_cast<Cpx*>(to));
}

struct Stages {
    // Indexed by the radix itself, up to 37; what add() doesn't set stays null.
    StageFn alone[3][38] = {}, neighbours[3][38] = {};  // by place and radix
};

template <int R, Direction D> constexpr void add(Stages& stages)
{
    using Codelets = RealStages<R, D>;
    constexpr bool forward = D == Direction::forward;
    const auto set = [&](StagePlace place, StageFn alone, StageFn neighbours) {
        stages.alone[int(place)][R] = alone, stages.neighbours[int(place)][R] = neighbours;
    };
    using In = std::conditional_t<forward, Real, Cpx>;
    using Out = std::conditional_t<forward, Cpx, Real>;
    set(StagePlace::real_end, Codelets::real_end, run_real_end<Codelets::real_end, In, Out>);
    // Radices such as 17 or 22 have no such members, so their entries for these places remain
    // null.
    if constexpr (takes_bins(R)) {
        set(StagePlace::middle, Codelets::middle, Codelets::middle);
        set(StagePlace::complex_end, Codelets::complex_end, Codelets::complex_end_of_neighbours);
    }
}

template <Direction D, int... I> constexpr Stages table(std::integer_sequence<int, I...>)
{
    Stages stages;
    (add<real_radices[I], D>(stages), ...);
    return stages;
}

using All = std::make_integer_sequence<int, std::size(real_radices)>;
// Built at compile time, so lookups work even during the initialization of other static objects.
constinit const Stages forward = table<Direction::forward>(All()), backward = table<Direction::backward>(All());

}  // namespace

StageFn find_real_stage(i64 sign, StagePlace place, u64 radix, bool neighbours)
{
    const Stages& stages = sign == -1 ? forward : backward;
    // The bound is tested before the table is indexed; a gap within it, such as 25, gives null
    // from the table.
    return radix > 37 ? nullptr : (neighbours ? stages.neighbours : stages.alone)[int(place)][radix];
}

}  // namespace VFFT

// Cuts blocks into panels of the widths that panel.hpp lists; panel_copy.hpp copies them.
#include "blas/kernel/matrices/pack.hpp"

#include <algorithm>

#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/matrices/panel_copy.hpp"

namespace blas::kernel {
namespace {

// How many steps are packed at a time. Where the lanes of a step are neighbours and all steps spread over more than 512 KiB, those of a
// panel are on many pages. So all panels take a few steps, before the next ones are touched.
template <class X> INLINE int64_t steps_at_once(int64_t steps, const X&) { return steps; }
template <class T> INLINE int64_t steps_at_once(int64_t steps, const Operand<T>& x)
{
    constexpr int64_t few = 16;
    return x.lane_stride == 1 && steps * x.step_stride * int64_t(sizeof(T)) > 512 * 1024 ? few : steps;
}

template <class T, class Widths, class X> INLINE void pack(Widths widths, int64_t unit, int64_t steps, int64_t lanes, const X& x, T* block)
{
    const int64_t most = steps_at_once(steps, x);
    for (int64_t step = 0; step < steps; step += most)
        for (int64_t lane = 0, width; lane < lanes; lane += width) {
            width = panel_width(widths, unit, lanes - lane);
            const int64_t some = std::min(most, steps - step);
            T* const panel = block + lane * steps;
            if constexpr (std::is_same_v<T, InParts>) {
                const int64_t places = (width + unit - 1) / unit * unit;
                copy_panel(some, width, x.from(lane, step), panel + step * places, places);
            } else if constexpr (Widths::have_room)
                copy_panel(some, std::min(width, lanes - lane), x.from(lane, step), panel + step * width, width);
            else copy_panel(some, width, x.from(lane, step), panel + step * width);
        }
}

}  // namespace

template <template <class> class Kind, class T> void pack_inner(int64_t steps, int64_t lanes, const Kind<T>& x, Packed<T>* block)
{
    pack(typename Panels<Packed<T>>::Inner(), per_vector<Packed<T>>(), steps, lanes, x, block);
}
template <template <class> class Kind, class T> void pack_outer(int64_t steps, int64_t lanes, const Kind<T>& x, Packed<T>* block)
{
    pack(typename Panels<Packed<T>>::Outer(), 1, steps, lanes, x, block);
}

void pack_inner(int64_t steps, int64_t lanes, const Operand<Bf16>& x, Bf16* block)
{
    pack(Panels<float>::Inner(), per_vector<float>(), steps, lanes, x, block);
}
void pack_outer(int64_t steps, int64_t lanes, const Operand<Bf16>& x, Bf16* block)
{
    pack(Panels<float>::Outer(), 1, steps, lanes, x, block);
}
void widen(int64_t elements, const Bf16* from, float* to)
{
    for_each_vector<float>(
        elements, [](svbool_t active, const Bf16* x, float* y) INLINED { store(active, y, load(active, x)); }, from, to);
}

template <class T> int64_t inner_panel_lanes() { return Panels<T>::Inner::full * per_vector<T>(); }

#define INSTANTIATE(Kind, T)                                                \
    template void pack_inner(int64_t, int64_t, const Kind<T>&, Packed<T>*); \
    template void pack_outer(int64_t, int64_t, const Kind<T>&, Packed<T>*);
#define FOR_KIND(Kind)        \
    INSTANTIATE(Kind, float)  \
    INSTANTIATE(Kind, double) \
    INSTANTIATE(Kind, Complex<float>) INSTANTIATE(Kind, Complex<double>)
FOR_KIND(Operand)
FOR_KIND(MirroredOperand)
FOR_KIND(TriangularOperand)
INSTANTIATE(PartsOperand, float)
INSTANTIATE(PartsOperand, double)
INSTANTIATE(Operand, Fp16)
INSTANTIATE(Operand, Bf16)
INSTANTIATE(Operand, Complex<Fp16>)
INSTANTIATE(Operand, Complex<Bf16>)
template int64_t inner_panel_lanes<float>();
template int64_t inner_panel_lanes<double>();
template int64_t inner_panel_lanes<Complex<float>>();
template int64_t inner_panel_lanes<Complex<double>>();

}  // namespace blas::kernel

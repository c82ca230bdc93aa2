// Copies some steps of one panel, of every kind of operand: all packing is made of this.
//
// Where the lanes of a step are neighbours in memory, a step is copied with vector loads and stores. Where the steps of a lane are, the
// copy transposes. Elements that are packed as something else are loaded as vectors of steps then and scattered over the panel: unlike
// those of a gather from the matrix, the distances there are short whatever the leading dimension is.
#pragma once
#include "blas/kernel/matrices/operand.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/matrices/transposed_copy.hpp"
#include "blas/kernel/vectors/formula.hpp"
#include "blas/kernel/vectors/reciprocal.hpp"

namespace blas::kernel {
namespace {

// Vector i of the elements from an address on.
template <class T> INLINE auto load(const Operand<T>&, svbool_t negated, svbool_t active, const T* from, int64_t i)
{
    return negate<T>(negated, svld1_vnum(active, reals(from), i));
}
template <class R> INLINE auto load(const PartsOperand<R>& x, svbool_t, svbool_t active, const Complex<R>* from, int64_t i)
{
    const auto both = svld2_vnum(active, reals(from), 2 * i);
    return svmla_x(active, svmul_x(active, svget2(both, 0), x.re), svget2(both, 1), x.im);
}

// bf16 numbers are packed as floats.
INLINE svfloat32_t load(const Operand<Bf16>&, svbool_t, svbool_t active, const Bf16* from, int64_t i)
{
    return load(active, from + i * Sve<float>::lanes());
}
template <bool imaginary> struct PartOfBf16 : Operand<Complex<Bf16>> {
};
template <bool imaginary>
INLINE svfloat32_t load(const PartOfBf16<imaginary>&, svbool_t, svbool_t active, const Complex<Bf16>* from, int64_t i)
{
    const svuint32_t pairs = svld1_vnum(active, reinterpret_cast<const uint32_t*>(from), i);
    return svreinterpret_f32(imaginary ? svand_x(active, pairs, 0xffff0000) : svlsl_x(active, pairs, 16));
}

// Below, the steps of a panel lie `distance` elements apart: mostly its width.
template <class T, int vectors, class X> INLINE void copy_steps(int64_t steps, int64_t width, const X& x, T* panel, int64_t distance)
{
    using S = Sve<Real<T>>;
    const svbool_t negated = negated_places<T>(x.conjugate), last = S::below((vectors - 1) * S::lanes(), width * parts<T>);
    const auto* from = x.first;
#pragma GCC unroll 4
    for (; steps > 0; --steps, from += x.step_stride, panel += distance)
        unroll<vectors>([&](auto i) INLINED {
            const svbool_t active = i < vectors - 1 ? S::all() : last;
            svst1_vnum(active, reals(panel), i, load(x, negated, active, from, i));
        });
}

// `vectors` vectors of steps of every lane; the active ones of the last vector.
template <class T, int vectors, class X> INLINE void scatter_steps(svbool_t active, int64_t width, const X& x, T* panel, int64_t distance)
{
    const svbool_t negated = negated_places<T>(x.conjugate);
    const auto first = places(T(), distance);
    using Places = std::remove_const_t<decltype(first)>;
    registers<Places, vectors>([&](auto place) INLINED {
        unroll<vectors>([&](auto i) INLINED { place[i] = svadd_x(svptrue_b8(), first, i * Sve<T>::lanes() * distance); });
        const auto* from = x.first;
        for (int64_t lane = 0; lane < width; ++lane, from += x.lane_stride, ++panel)
            unroll<vectors>([&](auto i) INLINED { svst1_scatter_index(active, panel, place[i], load(x, negated, active, from, i)); });
    });
}

// An Operand, or another kind that has its own `load`.
template <class T, class X> INLINE void copy_panel(int64_t steps, int64_t width, X x, T* panel, int64_t distance)
{
    if (x.lane_stride == 1) {
        const int64_t vectors = (width + per_vector<T>() - 1) / per_vector<T>();
        unroll<4>([&](auto i) INLINED {
            if (vectors == i + 1) copy_steps<T, i + 1>(steps, width, x, panel, distance);
        });
        return;
    }
    if constexpr (std::is_same_v<X, Operand<T>>) copy_transposed(steps, width, x, panel, distance);
    else {
        using S = Sve<T>;
        const int64_t vector = S::lanes();
        for (; steps >= 4 * vector; steps -= 4 * vector, x.first += 4 * vector, panel += 4 * vector * distance)
            scatter_steps<T, 4>(S::all(), width, x, panel, distance);
        for (; steps > 0; steps -= vector, x.first += vector, panel += vector * distance)
            scatter_steps<T, 1>(S::below(0, steps), width, x, panel, distance);
    }
}
template <class T, class X> INLINE void copy_panel(int64_t steps, int64_t width, const X& x, T* panel)
{
    copy_panel(steps, width, x, panel, width);
}
// bf16 numbers that stay such: 16 bits are 16 bits.
template <class T, class H> INLINE void copy_as_halves(int64_t steps, int64_t width, const Operand<T>& x, H* panel)
{
    copy_panel(steps, width, Operand<H>{reinterpret_cast<const H*>(x.first), x.lane_stride, x.step_stride, x.conjugate}, panel);
}
INLINE void copy_panel(int64_t steps, int64_t width, const Operand<Complex<Bf16>>& x, Complex<Bf16>* panel)
{
    copy_as_halves(steps, width, x, reinterpret_cast<Complex<Fp16>*>(panel));
}
INLINE void copy_panel(int64_t steps, int64_t width, const Operand<Bf16>& x, Bf16* panel)
{
    copy_as_halves(steps, width, x, reinterpret_cast<Fp16*>(panel));
}
// In a step with room for `places` lanes. The parts of a conjugate y are exchanged, which makes i conj(y) of it without a change of
// sign; who adds up the products takes the i out again.
INLINE void copy_panel(int64_t steps, int64_t width, const Operand<Complex<Bf16>>& x, InParts* panel, int64_t places)
{
    float *const first = &panel->im, *const second = first + places;
    copy_panel(steps, width, PartOfBf16<true>{x}, x.conjugate ? second : first, 2 * places);
    copy_panel(steps, width, PartOfBf16<false>{x}, x.conjugate ? first : second, 2 * places);
}

INLINE int64_t clamp(int64_t x, int64_t end) { return x < 0 ? 0 : x < end ? x : end; }

// Only what lies on one side of a diagonal, the diagonal included, which meets lane 0 at step `diagonal`: the steps from there on
// if `ahead`, else those up to it. Nothing else is read or written.
template <bool by_steps, class T>
INLINE void copy_side(int64_t steps, int64_t width, const Operand<T>& x, int64_t diagonal, bool ahead, T* panel)
{
    // A line is what lies side by side in memory: the lanes of a step, or the steps of a lane.
    const int64_t lines = by_steps ? steps : width, length = by_steps ? width : steps, vector = per_vector<T>();
    const int64_t stride = by_steps ? x.step_stride : x.lane_stride;
    const svbool_t negated = negated_places<T>(x.conjugate);
    const auto place = places(T(), width);
    const T* line = x.first;
    for (int64_t border = by_steps ? -diagonal : diagonal, end = border + lines; border < end; ++border, line += stride) {
        const int64_t from = by_steps == ahead ? 0 : clamp(border, length), to = by_steps == ahead ? clamp(border + 1, length) : length;
        for (int64_t i = from; i < to; i += vector) {
            const svbool_t active = Sve<Real<T>>::below(i * parts<T>, to * parts<T>);
            const auto elements = negate<T>(negated, svld1(active, reals(line + i)));
            if (by_steps) svst1(active, reals(panel + i), elements);
            else svst1_scatter_index(active, reals(panel + i * width), place, elements);
        }
        panel += by_steps ? width : 1;
    }
}
template <class T> void copy_side(int64_t steps, int64_t width, const Operand<T>& x, int64_t diagonal, bool ahead, T* panel)
{
    if (x.lane_stride == 1) copy_side<true>(steps, width, x, diagonal, ahead, panel);
    else copy_side<false>(steps, width, x, diagonal, ahead, panel);
}

// What packed triangles have on their diagonal: `count` elements from the first one on, which are one step and one lane apart. If
// `negative`, ones and reciprocals have the other sign.
template <class T> INLINE void replace_diagonal(OnDiagonal on_diagonal, int64_t count, int64_t width, T* element, bool negative = false)
{
    if (on_diagonal == OnDiagonal::elements) return;
    const Real<T> one = negative ? -1 : 1;
    for (; count > 0; --count, element += width + 1) {
        const T factor = on_diagonal == OnDiagonal::ones ? from_real<T>(1) : reciprocal(*element);
        if constexpr (is_complex<T>) *element = {one * factor.re, one * factor.im};
        else *element = one * factor;
    }
}

// Steps at which the panel has no element are left out. Those that meet the diagonal have zeros beyond it.
template <class T> INLINE void copy_panel(int64_t steps, int64_t width, const TriangularOperand<T>& x, T* panel)
{
    const int64_t from = clamp(x.diagonal, steps), to = clamp(x.diagonal + width, steps);
    if (x.ahead) copy_panel(steps - to, width, x.all.from(0, to), panel + to * width);
    else copy_panel(from, width, x.all, panel);

    T* const crossing = panel + from * width;
    const int64_t beside = x.on_diagonal != OnDiagonal::ones ? 0 : x.ahead ? 1 : -1;
    __builtin_memset(crossing, 0, (to - from) * width * sizeof(T));
    copy_side(to - from, width, x.all.from(0, from), x.diagonal - from + beside, x.ahead, crossing);
    replace_diagonal(x.on_diagonal, to - from, width, crossing + from - x.diagonal);
}

// Steps before and after the diagonal are copied from one side or the other, those that meet it from both.
template <class T> INLINE void copy_panel(int64_t steps, int64_t width, const MirroredOperand<T>& x, T* panel)
{
    const int64_t from = clamp(x.diagonal, steps), to = clamp(x.diagonal + width, steps);
    copy_panel(from, width, x.before, panel);
    copy_panel(steps - to, width, x.after.from(0, to), panel + to * width);

    T* const crossing = panel + from * width;
    copy_side(to - from, width, x.before.from(0, from), x.diagonal - from, false, crossing);
    copy_side(to - from, width, x.after.from(0, from), x.diagonal - from, true, crossing);
    if constexpr (is_complex<T>)
        for (int64_t step = from; x.hermitian && step < to; ++step) panel[step * width + step - x.diagonal].im = 0;
}

}  // namespace
}  // namespace blas::kernel

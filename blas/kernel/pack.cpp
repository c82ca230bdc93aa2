// A block of a matrix, panel by panel.
#include "blas/kernel/pack.hpp"

#include "blas/kernel/panel.hpp"
#include "blas/kernel/panel_copy.hpp"

namespace blas::kernel {
namespace {

template <class T, class Widths, class X> INLINE void pack(Widths widths, int64_t unit, int64_t steps, int64_t lanes, X x, T* block)
{
    for (int64_t width; lanes > 0; lanes -= width, x = x.from(width, 0), block += width * steps) {
        width = panel_width(widths, unit, lanes);
        copy_panel(steps, width, x, block);
    }
}

}  // namespace

template <template <class> class Kind, class T> void pack_inner(int64_t steps, int64_t lanes, const Kind<T>& x, T* block)
{
    pack(typename Panels<T>::Inner(), per_vector<T>(), steps, lanes, x, block);
}
template <template <class> class Kind, class T> void pack_outer(int64_t steps, int64_t lanes, const Kind<T>& x, T* block)
{
    pack(typename Panels<T>::Outer(), 1, steps, lanes, x, block);
}

template <class T> int64_t inner_panel_lanes() { return Panels<T>::Inner::full * per_vector<T>(); }

#define INSTANTIATE(Kind, T)                                        \
    template void pack_inner(int64_t, int64_t, const Kind<T>&, T*); \
    template void pack_outer(int64_t, int64_t, const Kind<T>&, T*);
#define FOR_KIND(Kind)        \
    INSTANTIATE(Kind, float)  \
    INSTANTIATE(Kind, double) \
    INSTANTIATE(Kind, Complex<float>) INSTANTIATE(Kind, Complex<double>)
FOR_KIND(Operand)
FOR_KIND(MirroredOperand)
FOR_KIND(TriangularOperand)
INSTANTIATE(PartsOperand, float)
INSTANTIATE(PartsOperand, double)
template int64_t inner_panel_lanes<float>();
template int64_t inner_panel_lanes<double>();
template int64_t inner_panel_lanes<Complex<float>>();
template int64_t inner_panel_lanes<Complex<double>>();

}  // namespace blas::kernel

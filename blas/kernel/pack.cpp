// A block of a matrix, panel by panel.
#include "blas/kernel/pack.hpp"

#include "blas/kernel/panel.hpp"
#include "blas/kernel/panel_copy.hpp"

namespace blas::kernel {
namespace {

template <class T, class Widths> INLINE void pack(Widths widths, int64_t unit, int64_t steps, int64_t lanes, Operand<T> x, T* block)
{
    for (int64_t width; lanes > 0; lanes -= width, x = x.from(width, 0), block += width * steps) {
        width = panel_width(widths, unit, lanes);
        copy_panel(steps, width, x, block);
    }
}

}  // namespace

template <class T> void pack_inner(int64_t steps, int64_t lanes, const Operand<T>& x, T* block)
{
    pack(typename Panels<T>::Inner(), per_vector<T>(), steps, lanes, x, block);
}
template <class T> void pack_outer(int64_t steps, int64_t lanes, const Operand<T>& x, T* block)
{
    pack(typename Panels<T>::Outer(), 1, steps, lanes, x, block);
}

template void pack_inner(int64_t, int64_t, const Operand<float>&, float*);
template void pack_inner(int64_t, int64_t, const Operand<double>&, double*);
template void pack_inner(int64_t, int64_t, const Operand<Complex<float>>&, Complex<float>*);
template void pack_inner(int64_t, int64_t, const Operand<Complex<double>>&, Complex<double>*);
template void pack_outer(int64_t, int64_t, const Operand<float>&, float*);
template void pack_outer(int64_t, int64_t, const Operand<double>&, double*);
template void pack_outer(int64_t, int64_t, const Operand<Complex<float>>&, Complex<float>*);
template void pack_outer(int64_t, int64_t, const Operand<Complex<double>>&, Complex<double>*);

}  // namespace blas::kernel

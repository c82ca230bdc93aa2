#include "fft/codelets/passes/pointwise.hpp"

#include "fft/codelets/passes/places.hpp"
#include "fft/codelets/passes/vectors.hpp"

namespace VFFT {
namespace {

template <class Step> INLINE void each_vector(i64 numbers, Step step) { each_vector<Real>(2 * numbers, step); }

INLINE Vector load(svbool_t here, const Cpx* p, i64 t) { return svld1(here, &p->re + t); }
INLINE void store(svbool_t here, Cpx* p, i64 t, Vector v) { svst1(here, &p->re + t, v); }

// A vector of reals. Those of half precision go through lanes that are as wide as their places.
template <class T, class Index> INLINE void gather_reals(svbool_t here, const T* in, const Index* place, T* out)
{
    svst1(here, out, svld1_gather_index(here, in, svld1(here, place)));
}
INLINE void gather_reals(svbool_t here, const __fp16* in, const u32* place, __fp16* out)
{
    const svuint32_t halves = svld1uh_gather_index_u32(here, reinterpret_cast<const std::uint16_t*>(in), svld1(here, place));
    svst1h(here, reinterpret_cast<std::uint16_t*>(out), halves);
}
template <class T, class Index> INLINE void scatter_reals(svbool_t here, const T* in, const Index* place, T* out)
{
    svst1_scatter_index(here, out, svld1(here, place), svld1(here, in));
}
INLINE void scatter_reals(svbool_t here, const __fp16* in, const u32* place, __fp16* out)
{
    const svuint32_t halves = svld1uh_u32(here, reinterpret_cast<const std::uint16_t*>(in));
    svst1h_scatter_index(here, reinterpret_cast<std::uint16_t*>(out), svld1(here, place), halves);
}
using PlaceLane = std::conditional_t<sizeof(RealPlace) == 8, double, float>;

}  // namespace

void multiply(const Cpx* a, const Cpx* b, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t here, i64 t) INLINED { store(here, out, t, times(load(here, a, t), load(here, b, t))); });
}

void gather(const Cpx* in, const Place* place, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t here, i64 t) INLINED { store(here, out, t, gather(here, in, load_places(here, place, t))); });
}

void gather(const Cpx* in, const Place* place, const Cpx* factor, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t here, i64 t)
                       INLINED { store(here, out, t, times(gather(here, in, load_places(here, place, t)), load(here, factor, t))); });
}

void scatter(const Cpx* in, const Place* place, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t here, i64 t) INLINED { scatter(here, out, load_places(here, place, t), load(here, in, t)); });
}

void scatter(const Cpx* in, const Place* place, const Cpx* factor, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t here, i64 t)
                       INLINED { scatter(here, out, load_places(here, place, t), times(load(here, in, t), load(here, factor, t))); });
}

void gather(const Real* in, const RealPlace* place, Real* out, i64 n)
{
    each_vector<PlaceLane>(n, [&](svbool_t here, i64 t) INLINED { gather_reals(here, in, place + t, out + t); });
}

void scatter(const Real* in, const RealPlace* place, Real* out, i64 n)
{
    each_vector<PlaceLane>(n, [&](svbool_t here, i64 t) INLINED { scatter_reals(here, in + t, place + t, out); });
}

void split_sum(Cpx* first, Cpx* sum, Real scale, i64 n)
{
    each_vector(n, [&](svbool_t here, i64 t) INLINED {
        const Vector x = load(here, first, t), y = load(here, sum, t);
        store(here, first, t, svadd_x(here, x, y));
        store(here, sum, t, svmls_x(here, x, y, Sve<Real>::dup(scale)));
    });
}

}  // namespace VFFT

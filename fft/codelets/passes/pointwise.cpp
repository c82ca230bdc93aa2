#include "fft/codelets/passes/pointwise.hpp"

#include "fft/codelets/passes/places.hpp"
#include "fft/codelets/passes/vectors.hpp"

namespace VFFT {
namespace {

template <class Step> INLINE void each_vector(i64 numbers, Step step) { each_vector<Real>(2 * numbers, step); }

INLINE Vector load(svbool_t active, const Cpx* p, i64 t) { return svld1(active, &p->re + t); }
INLINE void store(svbool_t active, Cpx* p, i64 t, Vector v) { svst1(active, &p->re + t, v); }

// A vector of reals. Those of half precision go through lanes that are as wide as their places.
template <class T, class Index> INLINE void gather_reals(svbool_t active, const T* in, const Index* place, T* out)
{
    svst1(active, out, svld1_gather_index(active, in, svld1(active, place)));
}
INLINE void gather_reals(svbool_t active, const __fp16* in, const u32* place, __fp16* out)
{
    const svuint32_t halves = svld1uh_gather_index_u32(active, reinterpret_cast<const std::uint16_t*>(in), svld1(active, place));
    svst1h(active, reinterpret_cast<std::uint16_t*>(out), halves);
}
template <class T, class Index> INLINE void scatter_reals(svbool_t active, const T* in, const Index* place, T* out)
{
    svst1_scatter_index(active, out, svld1(active, place), svld1(active, in));
}
INLINE void scatter_reals(svbool_t active, const __fp16* in, const u32* place, __fp16* out)
{
    const svuint32_t halves = svld1uh_u32(active, reinterpret_cast<const std::uint16_t*>(in));
    svst1h_scatter_index(active, reinterpret_cast<std::uint16_t*>(out), svld1(active, place), halves);
}
using PlaceLane = std::conditional_t<sizeof(RealPlace) == 8, double, float>;

}  // namespace

void multiply(const Cpx* a, const Cpx* b, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t active, i64 t) INLINED { store(active, out, t, times(load(active, a, t), load(active, b, t))); });
}

void gather(const Cpx* in, const Place* place, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t active, i64 t) INLINED { store(active, out, t, gather(active, in, load_places(active, place, t))); });
}

void gather(const Cpx* in, const Place* place, const Cpx* factor, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t active, i64 t) INLINED {
        store(active, out, t, times(gather(active, in, load_places(active, place, t)), load(active, factor, t)));
    });
}

void scatter(const Cpx* in, const Place* place, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t active, i64 t) INLINED { scatter(active, out, load_places(active, place, t), load(active, in, t)); });
}

void scatter(const Cpx* in, const Place* place, const Cpx* factor, Cpx* out, i64 n)
{
    each_vector(n, [&](svbool_t active, i64 t) INLINED {
        scatter(active, out, load_places(active, place, t), times(load(active, in, t), load(active, factor, t)));
    });
}

void gather(const Real* in, const RealPlace* place, Real* out, i64 n)
{
    each_vector<PlaceLane>(n, [&](svbool_t active, i64 t) INLINED { gather_reals(active, in, place + t, out + t); });
}

void scatter(const Real* in, const RealPlace* place, Real* out, i64 n)
{
    each_vector<PlaceLane>(n, [&](svbool_t active, i64 t) INLINED { scatter_reals(active, in + t, place + t, out); });
}

void split_sum(Cpx* first, Cpx* sum, Real scale, i64 n)
{
    each_vector(n, [&](svbool_t active, i64 t) INLINED {
        const Vector x = load(active, first, t), y = load(active, sum, t);
        store(active, first, t, svadd_x(active, x, y));
        store(active, sum, t, svmls_x(active, x, y, Sve<Real>::dup(scale)));
    });
}

}  // namespace VFFT

#include "fft/codelets/pointwise.hpp"

#include "fft/codelets/places.hpp"

namespace VFFT {
namespace {

// Calls step(here, t) for one vector of n complex numbers after the other, eight a round: its lanes hold parts t, t+1, ... of them.
template <class Step> INLINE void each_vector(i64 n, Step step)
{
    const i64 parts = 2 * n, lanes = Sve<Real>::lanes();
    i64 t = 0;
    for (; t + 8 * lanes <= parts; t += 8 * lanes) unroll<8>([&](auto k) INLINED { step(Sve<Real>::all(), t + k * lanes); });
    for (; t < parts; t += lanes) step(Sve<Real>::below(t, parts), t);
}

INLINE Vector load(svbool_t here, const Cpx* p, i64 t) { return svld1(here, &p->re + t); }
INLINE void store(svbool_t here, Cpx* p, i64 t, Vector v) { svst1(here, &p->re + t, v); }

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

void split_sum(Cpx* first, Cpx* sum, Real scale, i64 n)
{
    each_vector(n, [&](svbool_t here, i64 t) INLINED {
        const Vector x = load(here, first, t), y = load(here, sum, t);
        store(here, first, t, svadd_x(here, x, y));
        store(here, sum, t, svmls_x(here, x, y, Sve<Real>::dup(scale)));
    });
}

}  // namespace VFFT

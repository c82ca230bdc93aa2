#include "fft/codelets/pointwise.hpp"

#include "simd/sve.hpp"

namespace VFFT {

// Four vectors a step.
void multiply(const Cpx* a, const Cpx* b, Cpx* out, i64 n)
{
    const Real *x = &a->re, *y = &b->re;
    Real* z = &out->re;
    const auto step = [&](svbool_t here, long k) INLINED {
        const auto p = svld1_vnum(here, x, k), q = svld1_vnum(here, y, k);
        svst1_vnum(here, z, k, svcmla_x(here, svcmla_x(here, Sve<Real>::zero(), p, q, 0), p, q, 90));
    };
    const i64 lanes = Sve<Real>::lanes();
    i64 left = 2 * n;
    for (; left >= 4 * lanes; left -= 4 * lanes, x += 4 * lanes, y += 4 * lanes, z += 4 * lanes)
        unroll<4>([&](auto k) INLINED { step(Sve<Real>::all(), k); });
    for (; left > 0; left -= lanes, x += lanes, y += lanes, z += lanes) step(Sve<Real>::below(0, left), 0);
}

}  // namespace VFFT

#include "fft/codelets/pointwise.hpp"

#include "simd/sve.hpp"

namespace VFFT {
namespace {

// Four vectors a step. The second half of a complex product adds i Im(a) b, or -i Im(a) b for conj(a).
template <int rotation> INLINE void run(const Cpx* a, const Cpx* b, Cpx* out, i64 n)
{
    const Real *x = &a->re, *y = &b->re;
    Real* z = &out->re;
    const auto step = [&](svbool_t here, long k) INLINED {
        const auto p = svld1_vnum(here, x, k), q = svld1_vnum(here, y, k);
        svst1_vnum(here, z, k, svcmla_x(here, svcmla_x(here, Sve<Real>::zero(), p, q, 0), p, q, rotation));
    };
    const i64 lanes = Sve<Real>::lanes();
    i64 left = 2 * n;
    for (; left >= 4 * lanes; left -= 4 * lanes, x += 4 * lanes, y += 4 * lanes, z += 4 * lanes)
        unroll<4>([&](auto k) INLINED { step(Sve<Real>::all(), k); });
    for (; left > 0; left -= lanes, x += lanes, y += lanes, z += lanes) step(Sve<Real>::below(0, left), 0);
}

}  // namespace

void multiply(const Cpx* a, const Cpx* b, Cpx* out, i64 n) { run<90>(a, b, out, n); }
void multiply_conjugate(const Cpx* a, const Cpx* b, Cpx* out, i64 n) { run<270>(a, b, out, n); }

}  // namespace VFFT

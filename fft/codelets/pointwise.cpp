#include "fft/codelets/pointwise.hpp"

#include "simd/sve.hpp"

namespace VFFT {
namespace {

// The second half of a complex product adds i Im(a) b, or -i Im(a) b for conj(a).
template <int rotation> INLINE void run(const Cpx* a, const Cpx* b, Cpx* out, i64 n)
{
    const Real *const x = &a->re, *const y = &b->re;
    Real* const z = &out->re;
    for (i64 i = 0; i < 2 * n; i += Sve<Real>::lanes()) {
        const svbool_t here = Sve<Real>::below(i, 2 * n);
        const auto p = svld1(here, x + i), q = svld1(here, y + i);
        svst1(here, z + i, svcmla_x(here, svcmla_x(here, Sve<Real>::zero(), p, q, 0), p, q, rotation));
    }
}

}  // namespace

void multiply(const Cpx* a, const Cpx* b, Cpx* out, i64 n) { run<90>(a, b, out, n); }
void multiply_conjugate(const Cpx* a, const Cpx* b, Cpx* out, i64 n) { run<270>(a, b, out, n); }

}  // namespace VFFT

// The scalar codelets of one radix: the butterfly on plain numbers, for one column.
#pragma once
#include "simd/complex_scalar.hpp"  // first: the butterflies below are written with its names

#include "fft/codelets/butterflies/transform.hpp"
#include "fft/codelets/complex/scalar_tables.hpp"

namespace VFFT {
namespace {

// Legs are multiplied by `before`, results by `after`: powers of two, so that only numbers close to the ends of the range are rounded.
template <int R, Direction D, class Out> INLINE void run(Out* out, const Cpx* in, Real before, float after)
{
    using Number = Complex<Real>;
    with_factors<Real, R>(D, [&](auto factors) INLINED {
        transform<R, Form::rounded, Number>(
            [&](auto k) INLINED {
                return mul<0>(Number{in[k].re, in[k].im}, before);
            },
            factors,
            [&](auto k, Number y) INLINED {
                using T = decltype(out->re);
                out[D == Direction::forward ? k : (R - k) % R] = {T(y.re * T(after)), T(y.im * T(after))};
            });
    });
}

}  // namespace

template <int R, Direction D> void ScalarCodelets<R, D>::direct(Cpx* out, const Cpx* in) { run<R, D>(out, in, 1, 1); }

template <int R, Direction D> void ScalarCodelets<R, D>::zoom_in(WideCpx* out, const Cpx* in) requires(sizeof(Real) == 2)
{
    run<R, D>(out, in, 1, 8);
}

template <int R, Direction D> void ScalarCodelets<R, D>::scale(WideCpx* out, const Cpx* in) requires(sizeof(Real) == 2)
{
    run<R, D>(out, in, 0.125, 8);
}

template <int R, Direction D> void ScalarCodelets<R, D>::zoom_out(Cpx* out, const Cpx* in) requires(sizeof(Real) == 2)
{
    run<R, D>(out, in, 0.125, 1);
}

}  // namespace VFFT

#define COMPILE_CODELETS(radix)                                            \
    template struct VFFT::ScalarCodelets<radix, VFFT::Direction::forward>; \
    template struct VFFT::ScalarCodelets<radix, VFFT::Direction::backward>;

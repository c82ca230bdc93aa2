// Vectors of halves that are written in single precision.
#pragma once
#include "fft/codelets/complex/codelets.hpp"
#include "simd/sve.hpp"

namespace VFFT {
namespace {

// A number in each lane of 32 bits, of which a conversion takes the lower half.
INLINE svfloat32_t widen(svuint32_t halves, svfloat32_t factors)
{
    return svmul_x(svptrue_b32(), svcvt_f32_x(svptrue_b32(), svreinterpret_f16(halves)), factors);
}
INLINE void store_wide(svbool_t active, svuint32_t x, svfloat32_t factors, float* out) { svst1(active, out, widen(x, factors)); }
INLINE void store_wide(svbool_t active, svuint32_t x, svfloat32_t factors, WideCpx* out)
{
    const svfloat32_t im = widen(svlsr_x(svptrue_b32(), x, 16), factors);  // first: then re takes the register of x
    svst2(active, &out->re, svcreate2(widen(x, factors), im));
}

}  // namespace
}  // namespace VFFT

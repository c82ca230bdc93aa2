// Places, as gathers and scatters take them.
#pragma once
#include "fft/codelets/complex/sve.hpp"

namespace VFFT {
namespace {

// Those that belong to parts t, t+1, ... of complex numbers, real and imaginary ones counted.
INLINE Index load_places(svbool_t here, const Place* places, i64 t)
{
    static_assert(sizeof(Place) == sizeof(Cpx));
    return svld1(here, reinterpret_cast<const Place::Index*>(reinterpret_cast<const Real*>(places) + t));
}

}  // namespace
}  // namespace VFFT

// Loads the places of complex numbers as gathers and scatters take them: as a vector of indices.
#pragma once
#include "fft/codelets/complex/sve_columns.hpp"

namespace VFFT {
namespace {

// Those that belong to parts t, t+1, ... of complex numbers, real and imaginary ones counted.
INLINE Index load_places(svbool_t active, const Place* places, i64 t)
{
    static_assert(sizeof(Place) == sizeof(Cpx));
    return svld1(active, reinterpret_cast<const Place::Index*>(reinterpret_cast<const Real*>(places) + t));
}

}  // namespace
}  // namespace VFFT

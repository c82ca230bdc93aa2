// The NEON codelets of a length in two rounds: only those for single transforms, since they are long.
#pragma once
#include "fft/codelets/complex/neon_codelets.hpp"

#include "fft/codelets/butterflies/two_rounds.hpp"

#undef COMPILE_CODELETS
#define COMPILE_CODELETS(length)                                                                              \
    template void VFFT::NeonCodelets<length, VFFT::Direction::forward>::direct(VFFT::Cpx*, const VFFT::Cpx*); \
    template void VFFT::NeonCodelets<length, VFFT::Direction::backward>::direct(VFFT::Cpx*, const VFFT::Cpx*);

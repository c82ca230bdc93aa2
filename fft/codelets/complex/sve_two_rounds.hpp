// The SVE codelets of a length in two rounds: only those for neighbours, since they are long.
#pragma once
#include "fft/codelets/complex/sve_codelets.hpp"

namespace VFFT {
namespace {

template <class V> INLINE V repeat(const Cpx* p) { return repeat(p); }  // as in simd/complex_neon.hpp

}  // namespace
}  // namespace VFFT

#include "fft/codelets/butterflies/two_rounds.hpp"  // last: it is written with this name

#undef COMPILE_CODELETS
#define COMPILE_CODELETS(length)                                                                                                         \
    template void VFFT::SveCodelets<length, VFFT::Direction::forward>::first_group(const VFFT::FftStage*, const VFFT::Cpx*, VFFT::Cpx*); \
    template void VFFT::SveCodelets<length, VFFT::Direction::backward>::first_group(const VFFT::FftStage*, const VFFT::Cpx*, VFFT::Cpx*);

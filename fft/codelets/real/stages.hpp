// Real transforms as chains of stages that store only half of every spectrum in between.
//
// A buffer holds T spectra of length L, bin k of spectrum t in place t + T*k, for k <= L/2. Backward, a stage of radix R splits l
// spectra into R*l shorter ones of length m, until the last one makes n reals of them; forward, m*R spectra of length l are joined
// to m longer ones. The stage record is that of complex chains. The imaginary parts of bins 0 and L/2 are errors of rounding inside
// a chain; callers may give anything there.
#pragma once
#include "fft/codelets/complex/codelets.hpp"

namespace VFFT {

constexpr std::uint8_t real_radices[] = {
    2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 26, 28, 29, 30, 31, 32, 36, 37};

enum class StagePlace { real_end, middle, complex_end };  // forward a chain starts at the real end

// The codelet of a radix for its place, or null. A sign of -1 is forward. Neighbours are transforms whose elements lie side by side:
// element k of transform t at k*stride + t.
//
// The stage at the complex end of a single transform has its twiddle factors leg by leg, others have them bin by bin, in both cases
// for bins 0 to L/2 of the shorter spectra. The stage at the real end has none; that of a single transform takes a whole row of
// columns, `together` of them, and finds element k of column t at k*stride + t.
StageFn find_real_stage(i64 sign, StagePlace place, u64 radix, bool neighbours);

}  // namespace VFFT

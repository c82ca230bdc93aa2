// The stages of one radix and direction, by their place in a chain. Each radix is compiled in a file of its own, which the build
// writes; the table in stages.cpp holds their addresses.
#pragma once
#include "fft/codelets/complex/radix.hpp"

namespace VFFT {

// More radices serve at the real end, where all numbers are real, than elsewhere.
constexpr bool takes_bins(int radix) { return radix <= 16 || radix == 18 || radix == 20 || radix == 24; }

template <int R, Direction D> struct RealStages {
    static void real_end(const FftStage*, const Cpx* in, Cpx* out);
    static void middle(const FftStage*, const Cpx* in, Cpx* out) requires(takes_bins(R));
    static void complex_end(const FftStage*, const Cpx* in, Cpx* out) requires(takes_bins(R));
    static void complex_end_of_neighbours(const FftStage*, const Cpx* in, Cpx* out) requires(takes_bins(R));
};

}  // namespace VFFT

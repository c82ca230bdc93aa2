// The direct codelets of real transforms as the planner sees them: a call transforms a whole batch of one small length.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

// Where a real sequence and its half spectrum lie in their arrays: x[j] at j * sample and X[k] at k * bin, which counts complex numbers.
struct RealLayout {
    i64 sample, bin;

    bool is_contiguous() const { return sample == 1 && bin == 1; }
};

// A transform reads all its input before it writes; the members of a batch follow each other in order. The imaginary parts of
// X[0] and X[n/2] are 0 forward, and are not read backward. Distances count reals.
using RealCodelet = void (*)(const Real* in, Real* out, const RealLayout& layout, i64 count, i64 in_distance, i64 out_distance);

// The codelet of a length, or null. Forward is from samples to spectrum.
RealCodelet find_forward_codelet(i64 n, const RealLayout& layout);
RealCodelet find_backward_codelet(i64 n, const RealLayout& layout);
inline RealCodelet find_real_codelet(i64 n, i64 sign, const RealLayout& layout)
{
    return sign == -1 ? find_forward_codelet(n, layout) : find_backward_codelet(n, layout);
}

// Whether nothing transforms a batch of this length faster than its codelet, wherever the members lie.
inline bool suits_real_codelet(i64 n) { return n <= by_precision(32, 32, 16) && find_forward_codelet(n, {}); }

// A single transform between contiguous reals and their half spectrum, for the lengths where no other way is faster. It takes the
// place of a plan's executor and leaves the plan alone.
struct FftPlan;
using SingleRealCodelet = void (*)(const FftPlan&, const void* in, void* out);
SingleRealCodelet find_single_real_codelet(i64 n, i64 sign);

// Real transforms of length n may be faster together than one by one, even with moves before and after (passes/interleave.hpp): none that
// are longer, and with vectors of up to 256 bits none that have a codelet when they are alone.
constexpr i64 longest_interleaved = by_precision(64, 100, 512);
bool pays_to_interleave(i64 n, i64 sign);

}  // namespace VFFT

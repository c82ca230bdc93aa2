// The direct codelets of real transforms as the planner sees them: a call transforms a whole batch of one small length.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

// Where a real sequence and its half spectrum lie in their arrays, in reals: x[j] at j * sample, Re X[k] at k * re, and
// Im X[k] at imaginary + k * im.
struct RealLayout {
    i64 sample, re, imaginary, im;

    static RealLayout complex(i64 sample_stride, i64 bin_stride) { return {sample_stride, 2 * bin_stride, 1, 2 * bin_stride}; }
    static RealLayout halfcomplex(i64 n, i64 sample_stride, i64 stride) { return {sample_stride, stride, n * stride, -stride}; }
    bool is_contiguous() const { return sample == 1 && re == 2 && imaginary == 1 && im == 2; }
};

// A transform reads all its input before it writes; the members of a batch follow each other in order. The imaginary parts of
// X[0] and X[n/2] are 0 forward, unless the layout has no place for them, and are not read backward.
using RealCodelet = void (*)(const Real* in, Real* out, const RealLayout& layout, i64 count, i64 in_distance, i64 out_distance);

// The codelet of a length, or null. A sign of -1 is forward, from samples to spectrum.
RealCodelet find_real_codelet(i64 n, i64 sign, const RealLayout& layout);

// A single transform between contiguous reals and their half spectrum, for the lengths where no other way is faster. It takes the
// place of a plan's executor and leaves the plan alone.
struct FftPlan;
using SingleRealCodelet = void (*)(const FftPlan&, const void* in, void* out);
SingleRealCodelet find_single_real_codelet(i64 n, i64 sign);

// The same for cosine transforms of type I. Result k lies where Re X[k] does.
RealCodelet find_redft00_codelet(i64 n);

}  // namespace VFFT

// Planning: a call makes the plan of a transform and destroys it. Steps are the points of the transform.
#include <memory>

#include "benchmarks/frame.hpp"
#include "include/vfft.h"

namespace {

template <class Plan> bench::Routine routine(const char* name, Plan plan)
{
    return {name, {64, 1000, 1009, 4096, 4099, 65536},
        [](double n) {
            return bench::Work{0, n};
        },
        [=](int n) {
            const std::shared_ptr<arx_fft_complex[]> in(new arx_fft_complex[n + 1]), out(new arx_fft_complex[n + 1]);
            return [=] { arx_fft_destroy_plan(plan(n, in.get(), out.get())); };
        }};
}

const bench::Listed complex(routine(
    "zdft_planning", [](int n, arx_fft_complex* in, arx_fft_complex* out) { return arx_fft_plan_dft_1d(n, in, out, ARX_FFT_FORWARD, 0); }));
const bench::Listed real(
    routine("ddft_planning", [](int n, arx_fft_complex* in, arx_fft_complex* out) { return arx_fft_plan_dft_r2c_1d(n, *in, out, 0); }));

}  // namespace

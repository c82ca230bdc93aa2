// The exported functions of scaled transforms. They exist in half precision only.
#include "fft/interface/request.hpp"
#include "include/vfft.h"

using namespace VFFT;
using Plan = arx_ffth_plan;

// Complex transforms have a sign to pass on: their last argument here is its declaration.
#define SCALED_PLANS(NAME, KIND, IN, OUT, SIGN, ...)                                                                                  \
    Plan arx_ffth_plan_many_##NAME(int rank, const int* n, int howmany, IN* in, const int* inembed, int istride, int idist, OUT* out, \
        const int* onembed, int ostride, int odist __VA_OPT__(, ) __VA_ARGS__, unsigned flags)                                        \
    {                                                                                                                                 \
        const Request request = {Kind::KIND, SIGN, rank, n, howmany, {inembed, istride, idist}, {onembed, ostride, odist}};           \
        return reinterpret_cast<Plan>(plan_request(request, in, out, flags));                                                         \
    }                                                                                                                                 \
    Plan arx_ffth_plan_##NAME(int rank, const int* n, IN* in, OUT* out __VA_OPT__(, ) __VA_ARGS__, unsigned flags)                    \
    {                                                                                                                                 \
        return arx_ffth_plan_many_##NAME(rank, n, 1, in, nullptr, 1, 0, out, nullptr, 1, 0 __VA_OPT__(, sign), flags);                \
    }                                                                                                                                 \
    Plan arx_ffth_plan_##NAME##_1d(int n, IN* in, OUT* out __VA_OPT__(, ) __VA_ARGS__, unsigned flags)                                \
    {                                                                                                                                 \
        return arx_ffth_plan_##NAME(1, &n, in, out __VA_OPT__(, sign), flags);                                                        \
    }                                                                                                                                 \
    Plan arx_ffth_plan_##NAME##_2d(int n0, int n1, IN* in, OUT* out __VA_OPT__(, ) __VA_ARGS__, unsigned flags)                       \
    {                                                                                                                                 \
        const int n[] = {n0, n1};                                                                                                     \
        return arx_ffth_plan_##NAME(2, n, in, out __VA_OPT__(, sign), flags);                                                         \
    }                                                                                                                                 \
    void arx_ffth_execute_##NAME(const Plan plan, IN* in, OUT* out)                                                                   \
    {                                                                                                                                 \
        if (plan && in && out) reinterpret_cast<const FftPlan*>(plan)->run(in, out);                                                  \
    }
SCALED_PLANS(dft_scale, scaled_c2c, arx_ffth_complex, arx_fftf_complex, sign, int sign)
SCALED_PLANS(dft_scale_r2c, scaled_r2c, __fp16, arx_fftf_complex, -1)
SCALED_PLANS(dft_scale_c2r, scaled_c2r, arx_ffth_complex, float, 1)

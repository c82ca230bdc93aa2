#include "fft/core/measure.hpp"

#include <atomic>
#include <chrono>

#include "include/vfft.h"

namespace VFFT {
namespace {

double seconds()
{
    using namespace std::chrono;
    return duration<double>(steady_clock::now().time_since_epoch()).count();
}

std::atomic<double> limit = 0;  // in seconds
thread_local double started;
thread_local int measuring = 0;  // the plans that are being measured now, each a part of the one before

}  // namespace

MeasuringTime::MeasuringTime()
{
    if (measuring++ == 0) started = seconds();
}
MeasuringTime::~MeasuringTime() { --measuring; }

bool MeasuringTime::is_over() { return measuring && limit > 1e-10 && seconds() - started > limit; }

bool can_measure(const FftPlan& plan)
{
    return plan.in && plan.out &&
           (!plan.split || ((plan.in_imaginary || plan.kind == Kind::r2c) && (plan.out_imaginary || plan.kind == Kind::c2r)));
}

double measure(const FftPlan& plan)
{
    plan.run(plan.in, plan.out);
    const double start = seconds();
    for (int repeat = 0; repeat < 4; ++repeat) plan.run(plan.in, plan.out);
    return seconds() - start;
}

}  // namespace VFFT

void VFFT_EXPORT(set_timelimit)(double seconds)
{
    if (seconds >= 0) VFFT::limit = seconds;
}

#include "fft/core/measure.hpp"

#include <algorithm>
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

double measure(const FftPlan& plan, double best)
{
    constexpr double long_enough = 1e-5;  // for the clock
    const auto run = [&](int count) {
        const double start = seconds();
        for (int i = 0; i < count; ++i) plan.run(plan.in, plan.out);
        return (seconds() - start) / count;
    };
    const double cold = run(1);  // its data and tables may not be in the caches yet
    if (cold > 2 * best) return cold;
    const int count = cold < long_enough ? 10 : 1;
    double fastest = run(count);  // others may have been disturbed
    for (int repeat = 1; repeat < 4 && fastest < 1.1 * best; ++repeat) fastest = std::min(fastest, run(count));
    return fastest;
}

}  // namespace VFFT

void VFFT_EXPORT(set_timelimit)(double seconds)
{
    if (seconds >= 0) VFFT::limit = seconds;
}

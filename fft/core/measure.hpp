// Measured plans: what takes how long on the arrays that were given for planning. Those are overwritten.
#pragma once
#include <cmath>
#include <utility>

#include "fft/core/chain.hpp"

namespace VFFT {

bool can_measure(const FftPlan& plan);  // whether all its arrays are known

// Seconds that an execution of a solved plan takes. Once it is clear that those are more than `best`, it is given up.
double measure(const FftPlan& plan, double best = INFINITY);

// The time that one call of a planning function may spend on measuring runs from its first measurement to its last. Whatever is
// still to be measured then is left out.
class MeasuringTime
{
public:
    MeasuringTime();
    ~MeasuringTime();
    MeasuringTime(const MeasuringTime&) = delete;
    static bool is_over();
};

// Rebuilds a solved plan with neighbouring stages exchanged, for as long as that makes it faster: there are too many orders to try all
// of them. Those before `first` keep their places. False: build(chain) failed.
template <class Build> bool measure_stage_orders(FftPlan& plan, const Chain& chain, int first, Build build)
{
    const int pairs = chain.count - first - 1;
    if (pairs < 1 || !can_measure(plan)) return true;
    Chain order = chain;
    double best = measure(plan);
    for (int s = 0, in_vain = 0; in_vain < pairs && !MeasuringTime::is_over(); s = (s + 1) % pairs, ++in_vain) {
        u64 &a = order.radix[first + s], &b = order.radix[first + s + 1];
        if (a == b) continue;
        std::swap(a, b);
        if (!build(order)) return false;
        const double time = measure(plan, best);
        if (time < best) best = time, in_vain = 0;
        else std::swap(a, b);
    }
    return build(order);
}

}  // namespace VFFT

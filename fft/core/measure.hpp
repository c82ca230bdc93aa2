// Measured plans: what takes how long on the arrays that were given for planning. Those are overwritten.
#pragma once
#include <algorithm>

#include "fft/core/factor.hpp"

namespace VFFT {

bool can_measure(const FftPlan& plan);  // whether all its arrays are known

// Seconds that a solved plan takes for a few executions.
double measure(const FftPlan& plan);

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

// Rebuilds a solved plan with its stages in every order, where those before `first` keep their places, and at last in the fastest
// one. False: build(factors) failed.
template <class Build> bool measure_stage_orders(FftPlan& plan, const Factors& factors, int first, Build build)
{
    if (factors.count - first < 2 || !can_measure(plan)) return true;
    Factors order = factors, fastest = factors;
    u64 *const begin = order.radix + first, *const end = order.radix + order.count;
    double best = measure(plan);
    std::sort(begin, end);
    for (int pass = 0; pass < 2; ++pass)  // a measurement can be disturbed, but rarely twice
        do {
            if (MeasuringTime::is_over()) return build(fastest);
            if (!build(order)) return false;
            const double time = measure(plan);
            if (time < best) best = time, fastest = order;
        } while (std::next_permutation(begin, end));
    return build(fastest);
}

}  // namespace VFFT

// Measured plans: what takes how long on the arrays that were given for planning. Those are overwritten.
#pragma once
#include <functional>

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
bool measure_stage_orders(FftPlan& plan, const Factors& factors, int first, const std::function<bool(const Factors&)>& build);

}  // namespace VFFT

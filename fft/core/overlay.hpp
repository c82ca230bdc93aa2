// Overlays: transforms that share one array but lie in it in one way before and in another way after. Written one after the
// other they would destroy the input of those still to come, so only solvers that read everything first may take them.
#pragma once
#include "fft/core/plan.hpp"

namespace VFFT {

bool is_overlay(const Problem& problem);

// Serves every overlay: sets the input aside and transforms it from there.
bool solve_overlay(FftPlan& plan);

}  // namespace VFFT

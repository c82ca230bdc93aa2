// The planner: one ordered list of solvers, and the first that accepts a problem wins. Their order decides; costs are
// asked inside a solver only, for chains of stages and for large prime factors. Only measured plans compare some of those that accept.
#include <cmath>
#include <cstring>
#include <utility>

#include "fft/core/measure.hpp"
#include "fft/core/overlay.hpp"
#include "fft/core/plan.hpp"

namespace VFFT {

#define SOLVER(function, ...) bool function(FftPlan& plan);
#include "fft/solvers/solvers.def"
#undef SOLVER

namespace {

enum Trait : u32 {
    overlay = 1,
    unlisted = 2,
    not_double = 4,
    not_single = 8,
    not_half = 16,
    only_single = not_double | not_half,
    only_half = not_double | not_single,
};

constexpr bool is_here(u32 traits) { return !(traits & by_precision(not_double, not_single, not_half)); }

struct Entry {
    const char* name;
    Solver solve;  // null where a precision does without it: the function needn't exist there
    u32 traits;
};

constexpr Entry solvers[] = {
#define SOLVER(function, ...) {#function, is_here(u32{__VA_ARGS__}) ? function : nullptr, u32{__VA_ARGS__}},
#include "fft/solvers/solvers.def"
};

constexpr Entry last_resort = {nullptr, solve_overlay, overlay};

bool offer(FftPlan& plan, const Entry& entry)
{
    plan.reset();
    if (!entry.solve || !entry.solve(plan)) return false;
    plan.solver = entry.name;
    return true;
}

// Offers the problem to the solvers in order until `is_enough` says so of one that has accepted.
template <class Enough> void walk(FftPlan& plan, Enough is_enough)
{
    const bool overlaid = is_overlay(plan);
    for (const Entry& entry : solvers)
        if (!(entry.traits & unlisted) && (entry.traits & overlay || !overlaid) && offer(plan, entry) && is_enough()) return;
    if (overlaid && offer(plan, last_resort) && is_enough()) return;
    plan.reset();
}

// Measures the first few solutions that there are, with each solver free to do what isn't always best. The fastest one stays.
void find_fastest(FftPlan& plan)
{
    const MeasuringTime time;
    FftPlan candidate(static_cast<const Problem&>(plan));
    candidate.measure = true;
    double best = plan.execute ? measure(plan) : INFINITY;
    if (MeasuringTime::is_over()) return;
    int measured = 0;
    walk(candidate, [&] {
        const double seconds = measure(candidate, best);
        if (seconds <= best) best = seconds, std::swap<Solution>(plan, candidate);
        return ++measured == 5 || MeasuringTime::is_over();
    });
}

}  // namespace

bool fft_planner_plan(FftPlan& plan)
{
    const bool measured = std::exchange(plan.measure, false) && can_measure(plan) && !MeasuringTime::is_over();
    walk(plan, [] { return true; });
    if (measured) find_fastest(plan);
    return plan.execute;
}

bool fft_plan_children(FftPlan& plan)
{
    for (int k = 0; k < plan.child_count; ++k)
        if (!fft_planner_plan(plan.children[k])) return false;
    return true;
}

bool plan_with(FftPlan& plan, const char* solver)
{
    for (const Entry& entry : solvers)
        if (!std::strcmp(entry.name, solver)) return offer(plan, entry);
    return false;
}

}  // namespace VFFT

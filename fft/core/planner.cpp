// The planner: one ordered list of solvers, and the first that accepts a problem wins. There is no cost model. Only measured
// plans compare some of those that accept.
#include <cmath>
#include <cstring>
#include <utility>

#include "fft/core/measure.hpp"
#include "fft/core/overlay.hpp"
#include "fft/core/plan.hpp"

namespace VFFT {

#define SOLVER(function, in_double, in_single, in_half, layout) bool function(FftPlan& plan);
#define LATER(function, in_double, in_single, in_half, layout)
#define VACANT(in_double, in_single, in_half)
#include "fft/core/solvers.def"
#undef SOLVER
#undef LATER
#undef VACANT

namespace {

enum Layout { separate, overlay };

struct Entry {
    int place;
    Solver solve;
    const char* name;
    Layout layout;
};

constexpr Entry listed[] = {
#define SOLVER(function, in_double, in_single, in_half, layout) {by_precision(in_double, in_single, in_half), function, #function, layout},
#define LATER(function, in_double, in_single, in_half, layout) {by_precision(in_double, in_single, in_half), nullptr, #function, layout},
#define VACANT(in_double, in_single, in_half) {by_precision(in_double, in_single, in_half), nullptr, "", separate},
#include "fft/core/solvers.def"
};

constexpr int count_solvers()
{
    int count = 0;
    for (const Entry& entry : listed) count += entry.place >= 0;
    return count;
}

struct SolverTable {
    Entry entry[count_solvers()] = {};
    bool complete = true;  // every place is taken exactly once
    constexpr SolverTable()
    {
        for (const Entry& next : listed) {
            if (next.place < 0) continue;
            if (next.place >= count_solvers() || entry[next.place].name) complete = false;
            else entry[next.place] = next;
        }
    }
};
constexpr SolverTable solvers;
static_assert(solvers.complete, "solvers.def: two solvers have one place, or a place is left out");

constexpr Entry last_resort = {-1, solve_overlay, nullptr, overlay};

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
    for (const Entry& entry : solvers.entry)
        if ((entry.layout == overlay || !overlaid) && offer(plan, entry) && is_enough()) return;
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
        const double seconds = measure(candidate);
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
    for (const Entry& entry : listed)  // with those that only another precision uses
        if (!std::strcmp(entry.name, solver)) return offer(plan, entry);
    return false;
}

}  // namespace VFFT

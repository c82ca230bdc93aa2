// The planner: one ordered list of solvers, and the first that accepts a problem wins. There is no cost model.
#include <cstring>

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

bool offer(FftPlan& plan, const Entry& entry)
{
    plan.reset();
    if (!entry.solve || !entry.solve(plan)) return false;
    plan.solver = entry.name;
    return true;
}

}  // namespace

bool fft_planner_plan(FftPlan& plan)
{
    plan.measure = false;  // this walk finds what is good as a rule; only candidates for timing go beyond that
    const bool overlaid = is_overlay(plan);
    for (const Entry& entry : solvers.entry)
        if ((entry.layout == overlay || !overlaid) && offer(plan, entry)) return true;
    plan.reset();
    if (overlaid && solve_overlay(plan)) return true;
    plan.reset();
    return false;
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

// Plans that consist of one call of a real codelet.
#pragma once
#include "fft/codelets/real/real_codelets.hpp"
#include "fft/core/plan.hpp"

namespace VFFT {

// Up to which length codelets are taken. Several transforms fill the lanes of the vectors that codelets use; a longer one alone is faster
// as a chain of stages.
constexpr i64 longest_direct_batch = 32, longest_direct_alone = by_precision(27, 23, 23);

// Whether nothing transforms a single sequence of this odd length faster than its definition (real_odd.cpp).
bool suits_odd_reals(i64 n);

struct RealDirect {
    RealCodelet codelet;
    RealLayout layout;
    i64 howmany, in_distance, out_distance;  // in reals

    void run(const Real* in, Real* out) const { codelet(in, out, layout, howmany, in_distance, out_distance); }
};

// Makes a codelet for a single transform or a batch the plan's data. `in_reals` and `out_reals` are the reals in an element of the
// arrays. False: there is no codelet, or no memory.
inline bool use_codelet(FftPlan& plan, RealCodelet codelet, const RealLayout& layout, i64 in_reals, i64 out_reals)
{
    const auto direct = codelet ? plan.create_data<RealDirect>() : nullptr;
    if (!direct) return false;
    *direct = {codelet, layout, 1, 0, 0};
    if (const auto [howmany, is, os] = plan.howmany[0]; plan.howmany_rank == 1)
        direct->howmany = howmany, direct->in_distance = is * in_reals, direct->out_distance = os * out_reals;
    return true;
}

}  // namespace VFFT

// A long transform runs as a chain of stages, each one codelet of a small radix over all the data. The chain with its twiddle
// factors is one block, made at planning and only read afterwards.
#pragma once
#include "fft/codelets/complex/codelets.hpp"
#include "fft/core/chain.hpp"
#include "fft/core/move.hpp"

namespace VFFT {

// The codelets for the stages of a chain, by their place in it. Without a family for the first stage its codelet stays null,
// and the executor brings a function for it.
struct StageFamilies {
    const Codelets<StageFn>*first, *middle, *last;
};

struct FftStageList {
    u64 count;
    FftStage* stage;
    void* first_tables;
};

// Makes an empty list the plan's data, with room for its stages, for a table of twiddle factors, and for other tables of the first
// stage. Null: out of memory.
FftStageList* fft_stage_list_create(FftPlan& plan, u64 count, u64 factors, Cpx*& table, u64 first_bytes = 0);

// Makes the chain for plan.last().n the plan's data, with `first_bytes` for tables of a first stage without codelet. False: out
// of memory, or a radix has no codelet.
bool fft_stage_list_build(FftPlan& plan, const StageFamilies& families, const Chain& chain, u64 first_bytes = 0);

// Runs the stages, each on the output of the one before. Results in between lie alternately in `spare` and `other`; the last of
// them lies in `spare`, so `other` may be the output if that is dense. run_first(stage, in, out) runs the first stage.
template <class First> void run_chain(const FftStageList& list, const Cpx* in, Cpx* out, Cpx* spare, Cpx* other, First run_first)
{
    for (u64 s = 0; s < list.count; ++s) {
        const u64 left = list.count - 1 - s;
        Cpx* const to = left == 0 ? out : left % 2 ? spare : other;
        if (s == 0) run_first(list.stage[s], in, to);
        else list.stage[s].codelet(&list.stage[s], in, to);
        in = to;
    }
}
inline void run_first_codelet(const FftStage& stage, const Cpx* in, Cpx* out) { stage.codelet(&stage, in, out); }
inline void run_chain(const FftStageList& list, const Cpx* in, Cpx* out, Cpx* spare, Cpx* other)
{
    run_chain(list, in, out, spare, other, run_first_codelet);
}

// Copies what is strided to and from dense memory, where stages use whole vectors. The work buffer holds the data twice.
template <class First>
void run_chain_between_copies(const FftPlan& plan, const FftStageList& list, const Cpx* in, Cpx* out, Cpx* work, First run_first)
{
    const auto [n, is, os] = plan.dims[0];
    Cpx *const dense = work + n, *const to = os == 1 ? out : dense;
    if (is != 1) {
        copy_1d(in, dense, n, is, 1);
        in = dense;
    }
    run_chain(list, in, to, work, to, run_first);
    if (os != 1) copy_1d(dense, out, n, 1, os);
}

}  // namespace VFFT

// The NEON codelets for batches. They are those of single precision, whose vectors hold an element of two transforms; the other
// precisions have empty tables.
#pragma once
#include "fft/codelets/complex/radix.hpp"

namespace VFFT {

constexpr bool has_neon_batches = by_precision(false, true, false);

// Transforms of one length, and how far each lies from the one before.
struct Batch {
    i64 howmany, in_distance, out_distance;
};
using BatchFn = void (*)(const Batch&, const Cpx* in, Cpx* out, i64 is, i64 os);

// Whole batches, and the stages of neighbours as SVE has them. In the middle `neon_middle` serves, to which they are more columns.
extern const Codelets<BatchFn> neon_batched;
extern const Codelets<StageFn> neon_first_group, neon_last_group;

template <int R, Direction D> struct NeonBatchCodelets {
    static void all(const Batch&, const Cpx* in, Cpx* out, i64 is, i64 os);
};

template <int R, Direction D> struct NeonGroupCodelets {
    static void first(const FftStage*, const Cpx* in, Cpx* out) requires has_neon_batches;
    static void last(const FftStage*, const Cpx* in, Cpx* out) requires has_neon_batches;
};

}  // namespace VFFT

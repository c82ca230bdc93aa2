// The codelets of one radix and direction, by vector unit. Each is compiled for one radix in a file of its own, which the
// build writes; the tables in tables.cpp hold their addresses.
#pragma once
#include "fft/codelets/complex/codelets.hpp"
#include "fft/kinds.hpp"

namespace VFFT {

template <int R, Direction D> struct NeonCodelets {
    static void direct(Cpx* out, const Cpx* in);
    static void direct_strided(Cpx* out, const Cpx* in, i64 is, i64 os);
    static void first(const FftStage*, const Cpx* in, Cpx* out);
    static void first_strided(const FftStage*, const Cpx* in, Cpx* out);
    static void middle(const FftStage*, const Cpx* in, Cpx* out);
    static void last(const FftStage*, const Cpx* in, Cpx* out);
    static void last_strided(const FftStage*, const Cpx* in, Cpx* out);
};

template <int R, Direction D> struct SveCodelets {
    static void direct(Cpx* out, const Cpx* in);
    static void batched(Cpx* out, const Cpx* in, i64 is, i64 os);
    static void first(const FftStage*, const Cpx* in, Cpx* out);
    static void first_strided(const FftStage*, const Cpx* in, Cpx* out);
    static void first_group(const FftStage*, const Cpx* in, Cpx* out);
    static void middle(const FftStage*, const Cpx* in, Cpx* out);
    static void middle_group(const FftStage*, const Cpx* in, Cpx* out);
    static void last(const FftStage*, const Cpx* in, Cpx* out);
    static void last_strided(const FftStage*, const Cpx* in, Cpx* out);
    static void last_group(const FftStage*, const Cpx* in, Cpx* out);
    static void first_narrow(const FftStage*, const Cpx* in, Cpx* out);
    static void first_group_narrow(const FftStage*, const Cpx* in, Cpx* out);
    static void last_wide(const FftStage*, const Cpx* in, Cpx* out);
    static void last_group_wide(const FftStage*, const Cpx* in, Cpx* out);
    static void whole_wide(const FftStage*, const Cpx* in, Cpx* out);
    static void dit_first(const FftStage*, const Cpx* in, Cpx* out);
    static void dit_middle(const FftStage*, const Cpx* in, Cpx* out);
    static void dit_last(const FftStage*, const Cpx* in, Cpx* out);
};

}  // namespace VFFT

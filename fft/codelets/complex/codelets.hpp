// The complex codelets as the planner sees them: one table per family, looked up by radix and direction.
//
// A stage takes a transform of length radix * m * l apart; with w = exp(sign * 2 pi i / radix) it computes
//     out[((k*l + j)*m + q) * os] = sum over p of in[((j*radix + p)*m + q) * is] * t(j, p) * w^(p*k)
// for j < l, q < m, where t are its twiddle factors. A first stage has l = 1, a last stage m = 1. Decimation in time
// keeps its columns on the other side:
//     out[((q*radix + k)*l + j)] = sum over p of in[((p*m + q)*l + j)] * t(j, p) * w^(p*k).
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

struct FftStage;
using DirectFn = void (*)(Cpx* out, const Cpx* in);
using StridedFn = void (*)(Cpx* out, const Cpx* in, i64 is, i64 os);  // strides of the elements of one transform
using StageFn = void (*)(const FftStage*, const Cpx* in, Cpx* out);

struct WideCpx {
    float re, im;
};

// Powers of two that scaled transforms of halves are multiplied by: the exponent where numbers are read, once for each of their parts,
// and the factor where results are written in single precision.
struct Powers {
    std::int16_t* up;
    float* down;
};

struct FftStage {
    StageFn codelet;
    u64 m, l;
    u64 in_stride, out_stride;
    const Cpx* twiddles;
    u64 radix;
    i64 sign;
    u64 together = 1;  // neighbouring transforms that a group stage does side by side
    const Powers* powers = nullptr;
};

// A codelet family. Twiddle factors of its stages lie in blocks of `twiddle_group` columns j, leg by leg inside a block,
// single columns after the last whole block; a group of 0 makes one block of all columns.
template <class Fn> struct Codelets {
    int twiddle_group;
    Fn forward[64], backward[64];  // by radix - 1, null where there is no codelet

    Fn find(u64 radix, i64 sign) const  // a sign of -1 is forward, every other value backward
    {
        return radix < 1 || radix > 64 ? nullptr : (sign == -1 ? forward : backward)[radix - 1];
    }
};

// NEON: double and single precision only; in half precision these tables are empty.
extern const Codelets<DirectFn> neon_direct;
extern const Codelets<StridedFn> neon_direct_strided;
extern const Codelets<StageFn> neon_first, neon_first_strided, neon_middle, neon_last, neon_last_strided;

// SVE. `batched` does `group` neighbouring transforms at once, the group stages do as many as the stage says: element k of
// transform t lies at k*stride + t. Between the stages of a chain these strides are that number, so that nothing lies apart. No solver
// takes sve_batched, sve_first_strided and sve_last_strided: tests compare all others with the first.
extern const Codelets<DirectFn> sve_direct;
extern const Codelets<StridedFn> sve_batched;
extern const Codelets<StageFn> sve_first, sve_first_strided, sve_first_group, sve_middle, sve_middle_group;
extern const Codelets<StageFn> sve_last, sve_last_strided, sve_last_group;
// Half precision only: stages that multiply what they read, and write halves; that write single precision; and one that does both.
extern const Codelets<StageFn> sve_first_narrow, sve_first_group_narrow, sve_last_wide, sve_last_group_wide, sve_whole_wide;
extern const Codelets<StageFn> sve_dit_first, sve_dit_middle, sve_dit_last;

// The fastest last stage for single transforms: sve_last gathers its legs, which takes as many loads as a vector has lanes. Those of
// 128 bits hold no more than neon_last loads at once.
const Codelets<StageFn>& choose_last();

}  // namespace VFFT

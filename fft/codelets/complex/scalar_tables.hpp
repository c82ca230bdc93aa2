// Codelets on plain numbers, for whole transforms: a way of their own to run every butterfly, by which tests check the vectors. The planner
// never takes them; solve_problem_c2c_1d_direct_scalar reaches the plain ones, and only tests the scaled ones.
#pragma once
#include "fft/codelets/complex/radix.hpp"

namespace VFFT {

using WideDirectFn = void (*)(WideCpx* out, const Cpx* in);

extern const Codelets<DirectFn> scalar_direct;

// Half precision only: the input is divided by eight, the results are multiplied by eight in single precision, or both.
extern const Codelets<DirectFn> scalar_zoom_out;
extern const Codelets<WideDirectFn> scalar_zoom_in, scalar_scale;

template <int R, Direction D> struct ScalarCodelets {
    static void direct(Cpx* out, const Cpx* in);
    static void zoom_out(Cpx* out, const Cpx* in) requires(sizeof(Real) == 2);
    static void zoom_in(WideCpx* out, const Cpx* in) requires(sizeof(Real) == 2);
    static void scale(WideCpx* out, const Cpx* in) requires(sizeof(Real) == 2);
};

}  // namespace VFFT

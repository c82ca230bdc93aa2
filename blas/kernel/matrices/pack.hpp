// Packing: copies a block of a matrix into panels (panel.hpp).
#pragma once
#include "blas/kernel/matrices/operand.hpp"
#include "blas/kernel/matrices/panel.hpp"

namespace blas::kernel {

// Packs the first lanes and steps of an operand, of any kind in operand.hpp, as a block of inner or outer panels: steps * lanes elements.
// The panels of a triangle have zeros beyond the diagonal at the steps where it crosses them; steps without any element keep
// their place but aren't written.
template <template <class> class Kind, class T> void pack_inner(int64_t steps, int64_t lanes, const Kind<T>& x, Packed<T>* block);
template <template <class> class Kind, class T> void pack_outer(int64_t steps, int64_t lanes, const Kind<T>& x, Packed<T>* block);

// The same panels, but of bf16 numbers as they are: for programs that keep them. widen() makes floats of any number of whole panels.
void pack_inner(int64_t steps, int64_t lanes, const Operand<Bf16>& x, Bf16* block);
void pack_outer(int64_t steps, int64_t lanes, const Operand<Bf16>& x, Bf16* block);
void widen(int64_t elements, const Bf16* from, float* to);

// The lanes of a whole inner panel, which depend on the vector length.
template <class T> int64_t inner_panel_lanes();

}  // namespace blas::kernel

// Passes over whole arrays of complex numbers, element by element: products, and moves from and to any places.
#pragma once
#include <type_traits>

#include "fft/codelets/complex/place.hpp"

namespace VFFT {

// The result may replace either of the factors.
void multiply(const Cpx* a, const Cpx* b, Cpx* out, i64 n);

// out[k] = in[place[k]], and back: out[place[k]] = in[k]; with factors that is multiplied by factor[k] on its way.
void gather(const Cpx* in, const Place* place, Cpx* out, i64 n);
void gather(const Cpx* in, const Place* place, const Cpx* factor, Cpx* out, i64 n);
void scatter(const Cpx* in, const Place* place, Cpx* out, i64 n);
void scatter(const Cpx* in, const Place* place, const Cpx* factor, Cpx* out, i64 n);

// The same for reals.
using RealPlace = std::conditional_t<sizeof(Real) == 8, u64, u32>;
void gather(const Real* in, const RealPlace* place, Real* out, i64 n);
void scatter(const Real* in, const RealPlace* place, Real* out, i64 n);

// Number by number: the sum takes the place of `first`, first - scale * sum that of `sum`.
void split_sum(Cpx* first, Cpx* sum, Real scale, i64 n);

}  // namespace VFFT

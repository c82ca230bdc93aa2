// Products of whole arrays of complex numbers, element by element. The result may replace either of the factors.
#pragma once
#include "fft/core/prec.hpp"

namespace VFFT {

void multiply(const Cpx* a, const Cpx* b, Cpx* out, i64 n);

}  // namespace VFFT

// Copies that transpose: the steps of a lane are neighbours in the operand, the lanes of a step in the copy.
#pragma once
#include "blas/kernel/matrices/operand.hpp"

namespace blas::kernel {

// The steps of the copy lie `distance` elements apart.
template <class T> void copy_transposed(int64_t steps, int64_t lanes, const Operand<T>& x, T* copy, int64_t distance);

}  // namespace blas::kernel

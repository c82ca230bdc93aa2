// Argument errors: the program's own xerbla_ is called when it has one, so hold no block and no lock here.
#pragma once
#include "include/vblas.h"

namespace blas {

// `routine` is the upper-case name padded with blanks, `parameter` the position in the Fortran argument list (0: a bad
// layout, 19: no work memory). The length that a handler gets counts the closing zero, as the library always has.
template <size_t length> void report(const char (&routine)[length], int parameter) { xerbla_(routine, &parameter, length); }

}  // namespace blas

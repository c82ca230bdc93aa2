// How large real sequences are. Two of them may share a complex transform only if they are of similar size: its rounding errors follow
// the larger one, and one NaN is enough for both.
#pragma once
#include <type_traits>

#include "fft/prec.hpp"

namespace VFFT {

using Square = Wide;  // sums of squares leave the range of halves

// By how much their sums of squares may differ. Halves have no digit to spare: beside a sequence twice as large, one still has three of
// them.
constexpr Square most_apart = by_precision(64, 64, 4);

// Neither zeros nor infinities nor NaN are similar to anything.
constexpr bool are_similar(Square x, Square y) { return x < most_apart * y && y < most_apart * x; }
bool are_similar(const Cpx* pair, i64 n);  // the sequences of real and of imaginary parts

// The sum of squares of each column.
void sum_squares(const Real* x, i64 rows, i64 columns, i64 stride, Square* sums);

}  // namespace VFFT

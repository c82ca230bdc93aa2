// Triangles of real numbers times a vector and systems with them, without transposition: a sweep over the columns, in which a
// multiple of each is added to x.
#pragma once
#include <cstdint>

namespace blas::kernel {

// A triangle in full storage. It begins with the column that comes first in the sweep: the next one is the next in memory, or the
// one before it.
template <class R> struct ColumnSweep {
    int64_t n;
    bool forward, unit;  // unit: ones on the diagonal, which isn't read
    const R* diagonal;   // the first element of it,
    int64_t lda;
    R* x;  // and the one of x that belongs to it
};

// x = A x and x = A^-1 x, for all R the first and for float the second. Columns whose element of x is zero are left out.
template <class R> void multiply_columns(const ColumnSweep<R>& a);
template <class R> void solve_columns(const ColumnSweep<R>& a);

// x = A^-1 x with no column left out; and with the columns in groups of six, beside which they are added in the order of memory and
// none is left out.
void solve_by_fours(const ColumnSweep<double>& a);
void solve_by_sixes(const ColumnSweep<double>& a);

}  // namespace blas::kernel

// Triangles times a vector and systems of equations with them, without transposition: a sweep over the columns, in which a multiple of
// each is added to x.
#pragma once
#include <cstdint>

namespace blas::kernel {

// A triangle in full or packed storage. It begins with the column that comes first in the sweep: the next one is the next in memory, or
// the one before it.
template <class T> struct ColumnSweep {
    int64_t n;
    bool forward, unit;  // unit: ones on the diagonal, which isn't read
    const T* diagonal;   // the first element of it,
    T* x;                // and the one of x that belongs to it
    int64_t lda, bend;   // how far the second column lies from the first one, and how much farther each next one from that before it
    bool conjugate = false;
};

// x = A x and x = A^-1 x. Real columns whose element of x is zero are left out.
template <class T> void multiply_columns(const ColumnSweep<T>& a);
template <class T> void solve_columns(const ColumnSweep<T>& a);

// x = A^-1 x with no column left out; and six columns at a time: zeros are skipped among the six only, the rest of x gets all six, in the
// order of memory.
void solve_by_fours(const ColumnSweep<double>& a);
void solve_by_sixes(const ColumnSweep<double>& a);

}  // namespace blas::kernel

// One triangle of a square matrix, column by column. Full, band and packed storage differ only in where the columns lie, so
// one loop over Columns serves all three.
#pragma once
#include <algorithm>

#include "blas/types.hpp"

namespace blas::driver {

enum class Storage { full, band, packed };

// `count` elements in the rows first, first + 1, ... of one column; or the first column of a panel of so many rows.
template <class T> struct Rows {
    T* elements;
    int64_t first, count;
};

template <class T> struct Columns {
    Storage storage;
    Triangle triangle;
    int64_t n;
    int64_t reach;       // how many elements beside its diagonal a column holds at most
    T* start;            // the diagonal element of column 0
    int64_t step, bend;  // that of column j lies j * step + bend * (0 + 1 + ... + j-1) elements further on

    bool upper() const { return triangle == Triangle::upper; }
    bool has_short_columns() const { return n <= 100 || reach <= 100; }  // those of a band then take kernels for short vectors
    T* diagonal(int64_t j) const { return start + j * step + bend * (j * (j - 1) / 2); }

    // Column j without its diagonal element, and with it.
    Rows<T> beside(int64_t j) const
    {
        const int64_t count = std::min(reach, upper() ? j : n - 1 - j);
        return upper() ? Rows<T>{diagonal(j) - count, j - count, count} : Rows<T>{diagonal(j) + 1, j + 1, count};
    }
    Rows<T> all(int64_t j) const
    {
        const Rows<T> rest = beside(j);
        return upper() ? Rows<T>{rest.elements, rest.first, rest.count + 1} : Rows<T>{diagonal(j), j, rest.count + 1};
    }

    // In full storage: the triangle that `count` columns from `first` on have on the diagonal, and the panel above or below it.
    Columns block(int64_t first, int64_t count) const { return {storage, triangle, count, count, diagonal(first), step, 0}; }
    Rows<T> panel(int64_t first, int64_t count) const
    {
        return upper() ? Rows<T>{diagonal(first) - first, 0, first} : Rows<T>{diagonal(first) + count, first + count, n - first - count};
    }
    int64_t lda() const { return step - 1; }
};

// k counts the diagonals of a band beside the main one; lda isn't used for packed storage.
template <class T> Columns<T> columns(Storage storage, Triangle triangle, int64_t n, int64_t k, T* a, int64_t lda)
{
    const bool upper = triangle == Triangle::upper;
    if (storage == Storage::full) return {storage, triangle, n, n, a, lda + 1, 0};
    if (storage == Storage::band) return {storage, triangle, n, k, upper ? a + k : a, lda, 0};
    return {storage, triangle, n, n, a, upper ? 2 : n, upper ? 1 : -1};
}

}  // namespace blas::driver

// Moving data without changing it: copies between layouts, and transposes. T is whatever an array holds; strides count Ts.
#pragma once
#include <cstring>

#include "fft/core/plan.hpp"

namespace VFFT {

template <class T> void copy_1d(const T* in, T* out, i64 n, i64 is, i64 os)
{
    if (n <= 0) return;
    if (is == 1 && os == 1) std::memcpy(out, in, n * sizeof(T));
    else
        for (i64 k = 0; k < n; ++k) out[k * os] = in[k * is];
}

// Rows of elements: rows lie is_row and os_row apart, the elements of a row is and os.
template <class T> void copy_2d(const T* in, T* out, i64 rows, i64 n, i64 is_row, i64 os_row, i64 is = 1, i64 os = 1)
{
    for (i64 i = 0; i < rows; ++i) copy_1d(in + i * is_row, out + i * os_row, n, is, os);
}

// Any number of dimensions, the outermost first.
template <class T> void copy_nd(const T* in, T* out, const Dimension* dims, int rank)
{
    if (rank == 0) *out = *in;
    else if (rank == 1) copy_1d(in, out, dims->n, dims->is, dims->os);
    else
        for (i64 i = 0; i < dims->n; ++i) copy_nd(in + i * dims->is, out + i * dims->os, dims + 1, rank - 1);
}

// out[j*os + i] = in[i*is + j] for i < rows, j < cols, where an element is `width` neighbouring Ts that stay together:
// out[j*os + i*width + t] = in[i*is + j*width + t]. Halving the longer side until a block fits the cache makes it fast at
// every size. `put` stores one element; the default copies it.
template <int width = 1, class T, class Put> void transpose(const T* in, T* out, i64 rows, i64 cols, i64 is, i64 os, Put put)
{
    constexpr i64 block = 16;
    if (rows > block && rows >= cols) {
        const i64 half = (rows / 2 + block - 1) / block * block;
        transpose<width>(in, out, half, cols, is, os, put);
        transpose<width>(in + half * is, out + half * width, rows - half, cols, is, os, put);
    } else if (cols > block) {
        const i64 half = (cols / 2 + block - 1) / block * block;
        transpose<width>(in, out, rows, half, is, os, put);
        transpose<width>(in + half * width, out + half * os, rows, cols - half, is, os, put);
    } else {
        for (i64 j = 0; j < cols; ++j)
            for (i64 i = 0; i < rows; ++i) put(out + j * os + i * width, in + i * is + j * width);
    }
}
template <int width = 1, class T> void transpose(const T* in, T* out, i64 rows, i64 cols, i64 is, i64 os)
{
    transpose<width>(in, out, rows, cols, is, os, [](T* to, const T* from) { std::memcpy(to, from, width * sizeof(T)); });
}

}  // namespace VFFT

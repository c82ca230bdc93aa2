// Moving data without changing it: copies between layouts, and transposes. T is whatever an array holds; strides count Ts.
#pragma once
#include <cstring>

#include "fft/core/plan.hpp"
#include "simd/registers.hpp"
#include "simd/transpose_neon.hpp"

namespace VFFT {

// Something of the size of an element that fits one register.
typedef u64 Quad __attribute__((vector_size(16)));
template <u64 bytes> using Word =
    std::conditional_t<bytes == 2, std::uint16_t, std::conditional_t<bytes == 4, u32, std::conditional_t<bytes == 8, u64, Quad>>>;

// Four elements a step. A stride that is known while compiling costs nothing.
template <class T, class In, class Out> void copy_apart(const T* in, T* out, i64 n, In is, Out os)
{
    using Whole __attribute__((may_alias, aligned(alignof(T)))) = Word<sizeof(T)>;
    i64 k = 0;
    for (; k + 4 <= n; k += 4, in += 4 * is, out += 4 * os)
        unroll<4>([&](auto t) INLINED { reinterpret_cast<Whole&>(out[t * os]) = reinterpret_cast<const Whole&>(in[t * is]); });
    for (; k < n; ++k, in += is, out += os) *out = *in;
}

template <class T> void copy_1d(const T* in, T* out, i64 n, i64 is, i64 os)
{
    constexpr std::integral_constant<i64, 1> one;
    if (is == 1 && os == 1) std::memmove(out, in, n * sizeof(T));
    else if (os == 1) copy_apart(in, out, n, is, one);
    else if (is == 1) copy_apart(in, out, n, one, os);
    else copy_apart(in, out, n, is, os);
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

// Squares of elements smaller than a vector, row by row in registers.
INLINE void transpose_vectors(float64x2_t (&rows)[4][2])
{
    unroll<2>([&](auto i) INLINED {
        float64x2_t left[] = {rows[2 * i][0], rows[2 * i + 1][0]}, right[] = {rows[2 * i][1], rows[2 * i + 1][1]};
        ::transpose(left), ::transpose(right);
        rows[2 * i][0] = left[0], rows[2 * i + 1][0] = left[1], rows[2 * i][1] = right[0], rows[2 * i + 1][1] = right[1];
    });
    std::swap(rows[0][1], rows[2][0]), std::swap(rows[1][1], rows[3][0]);
}
INLINE void transpose_vectors(float32x4_t (&rows)[4][1])
{
    float32x4_t square[] = {rows[0][0], rows[1][0], rows[2][0], rows[3][0]};
    ::transpose(square);
    unroll<4>([&](auto i) INLINED { rows[i][0] = square[i]; });
}
INLINE void transpose_vectors(float16x8_t (&rows)[8][1])
{
    float16x8_t upper[] = {rows[0][0], rows[1][0], rows[2][0], rows[3][0]}, lower[] = {rows[4][0], rows[5][0], rows[6][0], rows[7][0]};
    ::transpose(upper), ::transpose(lower);
    unroll<4>([&](auto i) INLINED {
        float64x2_t pair[] = {float64x2_t(upper[i]), float64x2_t(lower[i])};
        ::transpose(pair);
        rows[i][0] = float16x8_t(pair[0]), rows[i + 4][0] = float16x8_t(pair[1]);
    });
}

template <u64 bytes> using Vector = std::conditional_t<bytes == 2, float16x8_t, std::conditional_t<bytes == 4, float32x4_t, float64x2_t>>;

// Blocks are made of squares, which move in whole vectors if elements are smaller than one. Two squares, one below the other, fill the
// registers, or four of single vectors.
template <class T> constexpr int square = sizeof(T) == 2 ? 8 : 4;
template <class T> constexpr int tallest = sizeof(T) < 16 ? 2 * square<T> : square<T>;
template <class T> constexpr int widest = sizeof(T) == 4 ? 2 * square<T> : square<T>;

// Row i of a tile, with consecutive i. Rows of several vectors want an address of their own, since pairs of vectors are loaded and
// stored at constant distances only; others are as well off with four distances to one address.
template <int vectors, class T> INLINE T* row(T*& first, i64 stride, int i)
{
    constexpr int step = vectors > 1 ? 1 : 4;
    if (i > 0 && i % step == 0) {
        first += step * stride;
        asm("" : "+r"(first));  // else the compiler takes the sum apart again
    }
    return first + i % step * stride;
}

// Moves a tile; all of it is loaded before anything is stored.
template <int height, int width, class T> INLINE void transpose_tile(const T* in, T* out, i64 is, i64 os)
{
    if constexpr (sizeof(T) < 16 && width % square<T> == 0) {
        using Value __attribute__((may_alias, aligned(alignof(T)))) = Vector<sizeof(T)>;
        constexpr int side = square<T>, vectors = side / (16 / sizeof(T)), down = height / side, across = width / side;
        Vector<sizeof(T)> squares[across][down][side][vectors];
        unroll<height>([&](auto i) INLINED {
            const T* const from = row<across * vectors>(in, is, i);
            unroll<across * vectors>([&](auto v) INLINED {
                squares[v / vectors][i / side][i % side][v % vectors] = reinterpret_cast<const Value&>(from[v * side / vectors]);
            });
        });
        unroll<across * down>([&](auto s) INLINED { transpose_vectors(squares[s / down][s % down]); });
        unroll<width>([&](auto j) INLINED {
            T* const to = row<down * vectors>(out, os, j);
            unroll<down * vectors>([&](auto v) INLINED {
                reinterpret_cast<Value&>(to[v * side / vectors]) = squares[j / side][v / vectors][j % side][v % vectors];
            });
        });
    } else {
        using Value __attribute__((may_alias, aligned(alignof(T)))) = Word<sizeof(T)>;
        registers<Value, height * width>([&](auto tile) INLINED {
            unroll<height>([&](auto i) INLINED {
                const T* const from = row<width>(in, is, i);
                unroll<width>([&](auto j) INLINED { tile[i * width + j] = reinterpret_cast<const Value&>(from[j]); });
            });
            unroll<width>([&](auto j) INLINED {
                T* const to = row<height>(out, os, j);
                unroll<height>([&](auto i) INLINED { reinterpret_cast<Value&>(to[i]) = tile[i * width + j]; });
            });
        });
    }
}

// Some rows in tiles. Where one would stand out at an edge, it is moved back and overlaps another.
template <int height, int width, class T, class Rows> INLINE void transpose_rows(const T* in, T* out, Rows rows, i64 cols, i64 is, i64 os)
{
    if constexpr (height > 1)
        if (rows < height || cols < width) {
            if constexpr (width > square<T>)
                if (rows >= height) return transpose_rows<height, width / 2>(in, out, rows, cols, is, os);
            constexpr int side = height > width ? width : width / 2;
            return transpose_rows<side, side>(in, out, rows, cols, is, os);
        }
    for (i64 j = 0; j < cols; j += width) {
        const i64 column = std::min(j, cols - width);
        const T* from = in + column;
        T* to = out + column * os;
        i64 left = rows;
        for (; left >= height; left -= height, from += height * is, to += height) transpose_tile<height, width>(from, to, is, os);
        if (left > 0) transpose_tile<height, width>(from - (height - left) * is, to - (height - left), is, os);
    }
}

// out[j*os + i] = in[i*is + j] for i < rows, j < cols.
template <class T> void transpose(const T* in, T* out, i64 rows, i64 cols, i64 is, i64 os)
{
    // Halving the longer side until a block fits the caches is fast at every size. In the first one there has to be a line of each of 16
    // rows, whose distance may be a power of two; the lines that are written are finished at once.
    constexpr i64 block = 64;
    constexpr std::integral_constant<i64, 16> together;
    if (rows > block && rows >= cols) {
        const i64 half = (rows / 2 + block - 1) / block * block;
        transpose(in, out, half, cols, is, os);
        transpose(in + half * is, out + half, rows - half, cols, is, os);
    } else if (cols > block) {
        const i64 half = (cols / 2 + block - 1) / block * block;
        transpose(in, out, rows, half, is, os);
        transpose(in + half, out + half * os, rows, cols - half, is, os);
    } else {
        for (; rows >= together; rows -= together, in += together * is, out += together)
            transpose_rows<tallest<T>, widest<T>>(in, out, together, cols, is, os);
        if (rows > 0) transpose_rows<tallest<T>, widest<T>>(in, out, rows, cols, is, os);
    }
}

// The elements of some members of a batch, which lie apart on one side and side by side on the other.
template <class T> void move_members(const T* in, T* out, const Dimension& members, const Dimension& elements)
{
    if (elements.is == 1 && members.os == 1) transpose(in, out, members.n, elements.n, members.is, elements.os);
    else if (members.is == 1 && elements.os == 1) transpose(in, out, elements.n, members.n, elements.is, members.os);
    else copy_2d(in, out, elements.n, members.n, elements.is, elements.os, members.is, members.os);
}

}  // namespace VFFT

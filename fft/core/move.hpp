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

// The side of the tiles that a block is made of. Elements smaller than a vector then move in whole vectors.
template <class T> constexpr int largest_tile = sizeof(T) == 2 ? 8 : 4;

// Moves a tile of side x side elements; all are loaded before the first is stored.
template <int side, class T> INLINE void transpose_tile(const T* in, T* out, i64 is, i64 os)
{
    if constexpr (sizeof(T) < 16 && side == largest_tile<T>) {
        using Value __attribute__((may_alias, aligned(alignof(T)))) = Vector<sizeof(T)>;
        constexpr int lanes = 16 / sizeof(T), vectors = side / lanes;
        Vector<sizeof(T)> rows[side][vectors];
        unroll<side>([&](auto i) INLINED {
            unroll<vectors>([&](auto v) INLINED { rows[i][v] = reinterpret_cast<const Value&>(in[i * is + v * lanes]); });
        });
        transpose_vectors(rows);
        unroll<side>([&](auto i) INLINED {
            unroll<vectors>([&](auto v) INLINED { reinterpret_cast<Value&>(out[i * os + v * lanes]) = rows[i][v]; });
        });
    } else {
        using Value __attribute__((may_alias, aligned(alignof(T)))) = Word<sizeof(T)>;
        registers<Value, side * side>([&](auto tile) INLINED {
            unroll<side>([&](auto i) INLINED {
                const T* row = in + i * is;
                asm("" : "+r"(row));  // else the compiler keeps the offset of every element in a register of its own
                unroll<side>([&](auto j) INLINED { tile[i * side + j] = reinterpret_cast<const Value&>(row[j]); });
            });
            unroll<side>([&](auto j) INLINED {
                T* row = out + j * os;
                asm("" : "+r"(row));
                unroll<side>([&](auto i) INLINED { reinterpret_cast<Value&>(row[i]) = tile[i * side + j]; });
            });
        });
    }
}

// A block in tiles; what they leave over at two edges takes smaller ones, then single elements.
template <int side, class T> INLINE void transpose_block(const T* in, T* out, i64 rows, i64 cols, i64 is, i64 os)
{
    if constexpr (side > 4)
        if (rows < side || cols < side) return transpose_block<4>(in, out, rows, cols, is, os);
    const i64 tiled_rows = rows / side * side, tiled_cols = cols / side * side;
    for (i64 j = 0; j < tiled_cols; j += side)
        for (i64 i = 0; i < tiled_rows; i += side) transpose_tile<side>(in + i * is + j, out + j * os + i, is, os);
    if constexpr (side > 4) {
        if (tiled_rows < rows) transpose_block<4>(in + tiled_rows * is, out + tiled_rows, rows - tiled_rows, tiled_cols, is, os);
        if (tiled_cols < cols) transpose_block<4>(in + tiled_cols, out + tiled_cols * os, rows, cols - tiled_cols, is, os);
    } else {
        for (i64 i = tiled_rows; i < rows; ++i)
            for (i64 j = 0; j < tiled_cols; ++j) transpose_tile<1>(in + i * is + j, out + j * os + i, is, os);
        for (i64 j = tiled_cols; j < cols; ++j)
            for (i64 i = 0; i < rows; ++i) transpose_tile<1>(in + i * is + j, out + j * os + i, is, os);
    }
}

// out[j*os + i] = in[i*is + j] for i < rows, j < cols.
template <class T> void transpose(const T* in, T* out, i64 rows, i64 cols, i64 is, i64 os)
{
    constexpr i64 block = 16;
    if (rows > block && rows >= cols) {  // halving the longer side until a block fits the cache is fast at every size
        const i64 half = (rows / 2 + block - 1) / block * block;
        transpose(in, out, half, cols, is, os);
        transpose(in + half * is, out + half, rows - half, cols, is, os);
    } else if (cols > block) {
        const i64 half = (cols / 2 + block - 1) / block * block;
        transpose(in, out, rows, half, is, os);
        transpose(in + half, out + half * os, rows, cols - half, is, os);
    } else transpose_block<largest_tile<T>>(in, out, rows, cols, is, os);
}

}  // namespace VFFT

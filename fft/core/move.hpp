// Moving data without changing it: copies between layouts, and transposes. T is whatever an array holds; strides count Ts.
#pragma once
#include <cstring>

#include "fft/core/plan.hpp"
#include "simd/registers.hpp"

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

// Moves a tile of side x side elements; all are loaded before the first is stored.
template <int side, class T, class Load> INLINE void transpose_tile(const T* in, T* out, i64 is, i64 os, Load load)
{
    using Value __attribute__((may_alias, aligned(alignof(T)))) = decltype(load(in));
    registers<Value, side * side>([&](auto tile) INLINED {
        unroll<side>([&](auto i) INLINED {
            const T* row = in + i * is;
            asm("" : "+r"(row));  // else the compiler keeps the offset of every element in a register of its own
            unroll<side>([&](auto j) INLINED { tile[i * side + j] = load(row + j); });
        });
        unroll<side>([&](auto j) INLINED {
            T* row = out + j * os;
            asm("" : "+r"(row));
            unroll<side>([&](auto i) INLINED { reinterpret_cast<Value&>(row[i]) = tile[i * side + j]; });
        });
    });
}

// out[j*os + i] = in[i*is + j] for i < rows, j < cols. load(from) reads an element and may change it on the way.
template <class T, class Load> void transpose(const T* in, T* out, i64 rows, i64 cols, i64 is, i64 os, Load load)
{
    constexpr i64 block = 16, side = 4;
    if (rows > block && rows >= cols) {  // halving the longer side until a block fits the cache is fast at every size
        const i64 half = (rows / 2 + block - 1) / block * block;
        transpose(in, out, half, cols, is, os, load);
        transpose(in + half * is, out + half, rows - half, cols, is, os, load);
    } else if (cols > block) {
        const i64 half = (cols / 2 + block - 1) / block * block;
        transpose(in, out, rows, half, is, os, load);
        transpose(in + half, out + half * os, rows, cols - half, is, os, load);
    } else {
        const i64 tiled_rows = rows / side * side, tiled_cols = cols / side * side;
        for (i64 j = 0; j < tiled_cols; j += side)
            for (i64 i = 0; i < tiled_rows; i += side) transpose_tile<side>(in + i * is + j, out + j * os + i, is, os, load);
        for (i64 i = tiled_rows; i < rows; ++i)
            for (i64 j = 0; j < tiled_cols; ++j) transpose_tile<1>(in + i * is + j, out + j * os + i, is, os, load);
        for (i64 j = tiled_cols; j < cols; ++j)
            for (i64 i = 0; i < rows; ++i) transpose_tile<1>(in + i * is + j, out + j * os + i, is, os, load);
    }
}
template <class T> void transpose(const T* in, T* out, i64 rows, i64 cols, i64 is, i64 os)
{
    using Whole __attribute__((may_alias, aligned(alignof(T)))) = Word<sizeof(T)>;
    transpose(in, out, rows, cols, is, os, [](const T* from) INLINED { return reinterpret_cast<const Whole&>(*from); });
}

}  // namespace VFFT

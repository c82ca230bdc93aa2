#include "fft/mpi/transpose_local.hpp"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <new>

namespace VFFT {
namespace {

constexpr i64 tile_bytes = 262144;  // a tile and the rows it is written to stay in the second-level cache

// How one element is moved: a length known while compiling makes it one load and one store.
template <int N> struct Fixed {
    static constexpr i64 length = N;
    static void move(const Real* from, Real* to) { std::memcpy(to, from, N * sizeof(Real)); }
};
struct Any {
    i64 length;
    void move(const Real* from, Real* to) const
    {
        constexpr i64 run = 128 / sizeof(Real);  // eight registers at a time, without a call
        i64 i = 0;
        for (; i + run <= length; i += run) std::memcpy(to + i, from + i, 128);
        for (; i < length; ++i) to[i] = from[i];
    }
};
template <class F> auto with_element(i64 h, F f) { return h == 1 ? f(Fixed<1>{}) : h == 2 ? f(Fixed<2>{}) : f(Any{h}); }

// Reads the columns of a matrix and writes them as rows.
template <class Element> void write_columns(const Real* in, i64 in_row, Real* out, i64 out_row, i64 R, i64 C, Element element)
{
    for (i64 c = 0; c < C; ++c) {
        const Real* from = in + c * element.length;
        Real* to = out + c * out_row;
        i64 r = 0;
        for (; r + 4 <= R; r += 4, from += 4 * in_row, to += 4 * element.length)
#pragma GCC unroll 4
            for (int i = 0; i < 4; ++i) element.move(from + i * in_row, to + i * element.length);
        for (; r < R; ++r, from += in_row, to += element.length) element.move(from, to);
    }
}

// Follows the cycles of the permutation, which take every element to its place; a bit tells which have arrived.
template <class Element> bool follow_cycles(Real* A, i64 R, i64 C, Element element)
{
    const i64 n = R * C, h = element.length;
    const std::unique_ptr<Real[]> first(new (std::nothrow) Real[h]);
    const std::unique_ptr<u64[]> arrived(new (std::nothrow) u64[n / 64 + 1]());
    if (!first || !arrived) return false;
    for (i64 start = 1; start < n - 1; ++start) {
        if (arrived[start / 64] >> (start % 64) & 1) continue;
        element.move(A + start * h, first.get());
        i64 to = start;
        for (;;) {
            arrived[to / 64] |= u64(1) << (to % 64);
            const i64 from = to % R * C + to / R;  // what belongs at `to` in the transposed matrix
            if (from == start) break;
            element.move(A + from * h, A + to * h);
            to = from;
        }
        element.move(first.get(), A + to * h);
    }
    return true;
}

}  // namespace

void copy_runs(const Real* from, i64 from_step, Real* to, i64 to_step, i64 count, i64 length)
{
    if (length == from_step && length == to_step) length *= count, count = count > 0;
    with_element(length, [&](auto run) {
        for (i64 i = 0; i < count; ++i) run.move(from + i * from_step, to + i * to_step);
    });
}

bool mpi_local_transpose_tiled(const Real* in, i64 in_row, Real* out, i64 out_row, i64 R, i64 C, i64 h)
{
    const i64 side = std::max<i64>(1, i64(std::sqrt(double(tile_bytes / (h * i64(sizeof(Real)))))));
    return with_element(h, [&](auto element) {
        if (R * C <= side * side) {
            write_columns(in, in_row, out, out_row, R, C, element);
            return true;
        }
        // Long rows whose length is a power of two would fall on few cache lines: a tile is gathered first, and its rows
        // are one element longer than they need to be.
        const i64 tile_row = (side + 1) * h;
        const std::unique_ptr<Real[]> tile(new (std::nothrow) Real[side * tile_row]);
        if (!tile) return false;
        for (i64 r = 0; r < R; r += side) {
            for (i64 c = 0; c < C; c += side) {
                const i64 rows = std::min(side, R - r), columns = std::min(side, C - c);
                copy_runs(in + r * in_row + c * h, in_row, tile.get(), tile_row, rows, columns * h);
                write_columns(tile.get(), tile_row, out + c * out_row + r * h, out_row, rows, columns, element);
            }
        }
        return true;
    });
}

bool mpi_transpose_inplace_with_buffer(Real* A, i64 R, i64 C, i64 h)
{
    if (R < 2 || C < 2) return true;  // a row and a column look the same
    return with_element(h, [&](auto element) { return follow_cycles(A, R, C, element); });
}

void transpose_square_blocks(Real* A, i64 n, i64 s0, i64 s1, i64 b)
{
    for (i64 i = 1; i < n; ++i)
        for (i64 j = 0; j < i; ++j) std::swap_ranges(A + i * s0 + j * s1, A + i * s0 + j * s1 + b, A + j * s0 + i * s1);
}

}  // namespace VFFT

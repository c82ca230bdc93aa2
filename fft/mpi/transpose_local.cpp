#include "fft/mpi/transpose_local.hpp"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>

namespace VFFT {
namespace {

constexpr i64 columns_at_once = 128;  // each may lie in a page of its own

// How one element is moved: a length known while compiling makes it one load and one store.
template <int N> struct Fixed {
    static constexpr int rows_together = 8;
    static constexpr i64 length = N;
    static void move(const Real* from, Real* to) { std::memcpy(to, from, N * sizeof(Real)); }
};
struct Any {
    static constexpr int rows_together = 4;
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

// Writes rows as columns. A few rows at a time fill whole cache lines of every column, so none has to stay in the cache for long:
// where lengths are powers of two, all of them fall on the same few places there.
template <int together, class Element>
void write_as_columns(const Real* in, i64 in_row, Real* out, i64 out_row, i64 R, i64 C, Element element)
{
    const i64 h = element.length;
    i64 r = 0;
    for (; r + together <= R; r += together)
        for (i64 c = 0; c < C; ++c)
#pragma GCC unroll 16
            for (int i = 0; i < together; ++i) element.move(in + (r + i) * in_row + c * h, out + c * out_row + (r + i) * h);
    if constexpr (together > 1) write_as_columns<together / 2>(in + r * in_row, in_row, out + r * h, out_row, R - r, C, element);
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

void mpi_local_transpose(const Real* in, i64 in_row, Real* out, i64 out_row, i64 R, i64 C, i64 h)
{
    // Columns a multiple of 4 KB apart compete for a few places in the cache. Pieces of them that are twice as long use more places.
    const bool compete = out_row * sizeof(Real) % 4096 == 0;
    with_element(h, [&](auto element) {
        constexpr int together = element.rows_together;
        const auto write = compete ? write_as_columns<2 * together, decltype(element)> : write_as_columns<together, decltype(element)>;
        for (i64 c = 0; c < C; c += columns_at_once)
            write(in + c * h, in_row, out + c * out_row, out_row, R, std::min(columns_at_once, C - c), element);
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

// The elements of packed bytes: groups of 8 neighbours of a line where the processor multiplies squares of bytes, else groups of 4.
#pragma once
#include "blas/kernel/bytes/bytes.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/runtime/settings.hpp"
#include "simd/sve.hpp"

namespace blas::kernel {

template <> struct Panels<int64_t> {
    using Inner = WidthsWithRoom<4, 2, 1>;
    using Outer = WidthsWithRoom<byte_panel_columns, 8, 4, 2, 1>;
};
template <> struct Panels<int32_t> {
    using Inner = WidthsWithRoom<2, 1>;
    using Outer = WidthsWithRoom<byte_panel_columns, 8, 4, 2, 1>;
};

// byte_product for groups of either size.
template <class Word> void multiply_groups(Signs signs, int64_t m, int64_t n, int64_t groups, const Word* a, const Word* b, int32_t beta,
    const Offset& offset, int32_t* c, int64_t ldc);

namespace {

// f(an integer as large as the groups of this processor)
template <class F> INLINE auto with_groups(F f)
{
    if (settings.byte_squares) return f(int64_t());
    return f(int32_t());
}

template <class Word> constexpr int64_t groups_in(int64_t depth) { return (depth + sizeof(Word) - 1) / sizeof(Word); }

// The places of groups that lie `width` apart; and bytes as groups.
INLINE auto places(int64_t, int64_t width) { return svindex_s64(0, width); }
INLINE auto places(int32_t, int64_t width) { return svindex_s32(0, width); }
INLINE auto words(int64_t, svuint8_t bytes) { return svreinterpret_s64(bytes); }
INLINE auto words(int32_t, svuint8_t bytes) { return svreinterpret_s32(bytes); }

// A perfect shuffle of N vectors, `rounds` times: log2(N) rounds bring elements of the same place together.
template <int rounds, class V, int N> INLINE void shuffle(Registers<V, N> x)
{
    if constexpr (rounds > 0)
        registers<V, N>([&](auto y) INLINED {
            unroll<N / 2>([&](auto i) INLINED {
                y[2 * i] = svzip1(x[i], x[i + N / 2]);
                y[2 * i + 1] = svzip2(x[i], x[i + N / 2]);
            });
            shuffle<rounds - 1>(y);
            unroll<N>([&](auto i) INLINED { x[i] = y[i]; });
        });
}

}  // namespace
}  // namespace blas::kernel

#include "fft/codelets/passes/sizes.hpp"

#include "fft/codelets/passes/blocks.hpp"
#include "fft/codelets/passes/vectors.hpp"

namespace VFFT {
namespace {

using B = Blocks<Square>;
using V = B::V;

INLINE void add_square(V& sum, svbool_t active, const Real* x)
{
    const V v = B::read(active, x);
    sum = B::fma(sum, v, v);
}

}  // namespace

bool are_similar(const Cpx* pair, i64 n)
{
    bool similar;
    registers<V, 4>([&](auto sum) INLINED {
        unroll<4>([&](auto v) INLINED { sum[v] = B::dup(0); });
        each_group<Square>(2 * n, [&](auto together, svbool_t active, i64 k) INLINED {
            unroll<together>([&](auto v) INLINED { add_square(sum[v], active, &pair->re + k + v * B::size()); });
        });
        const V all = B::add(B::add(sum[0], sum[1]), B::add(sum[2], sum[3]));
        similar = are_similar(svaddv(B::all(), svuzp1(all, all)), svaddv(B::all(), svuzp2(all, all)));
    });
    return similar;
}

void sum_squares(const Real* x, i64 rows, i64 columns, i64 stride, Square* sums)
{
    each_group<Square>(columns, [&](auto together, svbool_t active, i64 t) INLINED {
        registers<V, together>([&](auto sum) INLINED {
            unroll<together>([&](auto v) INLINED { sum[v] = B::dup(0); });
            const Real* row = x + t;
            for (i64 j = 0; j < rows; ++j, row += stride)
                unroll<together>([&](auto v) INLINED { add_square(sum[v], active, row + v * B::size()); });
            unroll<together>([&](auto v) INLINED { svst1(active, sums + t + v * B::size(), sum[v]); });
        });
    });
}

}  // namespace VFFT

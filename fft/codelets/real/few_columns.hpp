// Real transforms of prime length for few columns, no more than half of what a vector holds.
//
// The even lanes make the real part of every bin and the odd lanes its imaginary part. So one chain of products does for both, and a
// bin lies in its vector as it does in memory. `R` is the length, and legs j and R-j are taken as pairs: their sum goes with the cosine
// of an angle and their difference with the sine.
#pragma once
#include "fft/codelets/butterflies/prime.hpp"

namespace VFFT {
namespace {

// The lanes of real and of imaginary parts.
INLINE svbool_t alternating(svbool_t even, svbool_t odd)
{
    return by_precision(svzip1_b64(even, odd), svzip1_b32(even, odd), svzip1_b16(even, odd));
}
INLINE svbool_t real_lanes() { return alternating(Sve<Real>::all(), svpfalse()); }
INLINE svbool_t imaginary_lanes() { return alternating(svpfalse(), Sve<Real>::all()); }

INLINE Vector conjugate(Vector v) { return svneg_m(v, imaginary_lanes(), v); }

// put(k, sums) gets `first` and what pair(1) to pair(R/2) and their conjugates pair(R-1) to pair(R/2+1) add to it for output k: sums of
// Scale times the products. Where the chains don't fit the registers, they are made in two blocks.
template <int R, int Scale, class Pair, class Put> INLINE void put_chains_of_pairs(Vector first, Pair pair, Put put)
{
    constexpr int half = R / 2, blocks = half < 15 ? 1 : 2, block = (half + blocks - 1) / blocks;
    const Cpx* roots = reinterpret_cast<const Cpx*>(rounded_factors<Real, R, Scale, false>.at);
    asm("" : "+r"(roots));
    registers<Vector, half>([&](auto root) INLINED {
        unroll<half>([&](auto i) INLINED { root[i] = repeat(roots + i); });
        unroll<blocks>([&](auto number) INLINED {
            constexpr int start = number * block + 1, n = std::min(block, half + 1 - start);
            registers<Vector, n>([&](auto chain) INLINED {
                Vector total;
                unroll<half>([&](auto i) INLINED {
                    constexpr Leg<i + 1> j;
                    registers<Vector, 2>([&](auto operand) INLINED {  // the pair and its conjugate
                        operand[0] = pair(j);
                        operand[1] = pair(Leg<R - j>());
                        if constexpr (number == 0) total = j == 1 ? operand[0] : add(total, operand[0]);
                        unroll<n>([&](auto at) INLINED {
                            using A = Angle<R, j, start + at>;
                            chain[at] = fma<0>(j == 1 ? first : chain[at], operand[A::negative], root[A::folded - 1]);
                        });
                    });
                });
                if constexpr (number == 0) put(Output<0>(), add(first, Scale == 1 ? total : add(total, total)));
                unroll<n>([&](auto at) INLINED { put(Output<start + at>(), chain[at]); });
            });
        });
    });
}

// Leg j is what leg(j) returns, with a column in each lane of the first half; bin k goes to put(k, bin).
template <int R, class Legs, class Put> INLINE void forward_few(Legs leg, Put put)
{
    const auto pair = [&](auto j) INLINED {
        const Vector legs = svzip1(leg(R - j), leg(j));
        return sub_i(legs, legs);
    };
    put_chains_of_pairs<R, 1>(svzip1(leg(0), Sve<Real>::zero()), pair,
        [&](auto k, Vector bin) INLINED { put(k, k == 0 ? svsel(real_lanes(), bin, Sve<Real>::zero()) : bin); });
}

// The other way round.
template <int R, class Bins, class Put> INLINE void backward_few(Bins bin, Put put)
{
    const auto pair = [&](auto k) INLINED {
        if constexpr (2 * k < R) return bin(k);
        else return conjugate(bin(R - k));
    };
    put_chains_of_pairs<R, 2>(svsel(real_lanes(), bin(0), Sve<Real>::zero()), pair, [&](auto j, Vector sums) INLINED {
        if constexpr (j == 0) put(0, svuzp1(sums, sums));
        else {
            const Vector samples = add_i(sums, sums);
            put(int(j), svuzp2(samples, samples));
            put(R - j, svuzp1(samples, samples));
        }
    });
}

}  // namespace
}  // namespace VFFT

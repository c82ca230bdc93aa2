// How the NEON codelets run through columns: loops that load the legs of a column, apply twiddle factors, and store what the
// butterfly returns. In single precision two columns share a vector, and an odd last one is done alone.
#pragma once
#include "simd/complex_neon.hpp"  // first: the butterflies below are written with its names

#include "fft/codelets/butterflies/transform.hpp"
#include "fft/codelets/complex/columns.hpp"
#include "fft/codelets/complex/radix.hpp"

namespace VFFT {
namespace {

using OneNumber = std::conditional_t<sizeof(Real) == 8, float64x2_t, float32x2_t>;  // one complex number
using TwoNumbers = float32x4_t;                                                     // two in single precision
using Pair = OneNumber;                                                             // of real factors
constexpr bool has_pairs = sizeof(TwoNumbers) > sizeof(OneNumber);

// Where the columns of a vector lie.
enum class Access {
    anywhere,    // side by side; the next vector is anywhere
    neighbours,  // side by side, as are the vectors
    apart,       // anywhere
    rows,        // one after the other, each with its legs in a row; from there the results go side by side
};

// What the legs of a column but the first are multiplied by: nothing, factors of the whole block, or factors of its own, which
// lie in pairs where two columns share a vector.
enum class Twiddles { none, block, column, pair };

// The legs of two columns that have them in a row, from their addresses. They are loaded by twos: leg k+1 comes with leg k.
template <int R, class V> struct PairedLegs {
    V next;

    template <int K> INLINE V operator()(Leg<K>, const void* first, const void* second)
    {
        if constexpr (asks_as_needed<R> || (K == R - 1 && K % 2 == 0)) return join(first, second);
        else if constexpr (K % 2 == 1) return next;
        else {
            const V a = load<V>(first), b = load<V>(second);
            next = second_ones(a, b);
            return first_ones(a, b);
        }
    }
};

// The legs of the columns that V holds, times their factors.
template <int R, class V, Access A, Twiddles W> struct TwiddledLegs {
    const Addresses<R, const char>& from;
    i64 apart;  // from the first column to the second
    const Cpx* twiddles;
    Registers<V, W == Twiddles::block ? R : 0> of_block;
    PairedLegs<R, V> pairs;

    template <int K> INLINE V operator()(Leg<K> k)
    {
        const V x = load_leg(k);
        if constexpr (K == 0 || W == Twiddles::none) return x;
        else if constexpr (W == Twiddles::block) return times(x, of_block[k]);
        else if constexpr (W == Twiddles::pair) return times(x, load<V>(twiddles + 2 * (k - 1)));
        else return times(x, repeat<V>(twiddles + k - 1));
    }

private:
    template <int K> INLINE V load_leg(Leg<K> k)
    {
        if constexpr (A == Access::apart) return join(from[k], from[k] + apart);
        else if constexpr (A == Access::rows) return pairs(k, from[k], from[k] + R * sizeof(Cpx));
        else return load<V>(from[k]);
    }
};

template <int R, Form F, class V, Access A, Twiddles W>
__attribute__((noinline)) void run(Direction direction, const Columns& c, const Cpx* in, Cpx* out, const Cpx* twiddles)
{
    constexpr i64 size = sizeof(Cpx);
    constexpr i64 width = sizeof(V) / size;
    constexpr bool neighbours = A == Access::neighbours;
    const i64 blocks = c.blocks, vectors = c.columns / width;
    const i64 next_factors = c.twiddles.column * width, next_block_factors = c.twiddles.block;
    const i64 in_apart = c.in.column * size, out_apart = c.out.column * size;
    const i64 in_step = neighbours ? sizeof(V) : in_apart * width, out_step = neighbours ? sizeof(V) : out_apart * width;
    const i64 next_in = c.in.block * size - vectors * in_step, next_out = c.out.block * size - vectors * out_step;
    with_factors<Pair, R>(direction, [&](auto factors) INLINED {
        Addresses<R, const char> from(reinterpret_cast<const char*>(in), c.in.leg * size, Direction::forward);
        Addresses<R, char> to(reinterpret_cast<char*>(out), c.out.leg * size, direction);
        for (i64 j = 0; j < blocks; ++j, twiddles += next_block_factors, from.advance(next_in), to.advance(next_out))
            registers<V, W == Twiddles::block ? R : 0>([&](auto w) INLINED {
                if constexpr (W == Twiddles::block) unroll<R - 1>([&](auto k) INLINED { w[k + 1] = repeat<V>(twiddles + k); });
                const auto vector = [&] INLINED {
                    TwiddledLegs<R, V, A, W> legs{from, in_apart, twiddles, w, {}};
                    transform<R, F, V>([&](auto k) INLINED { return legs(k); }, factors,
                        [&](auto k, V y) INLINED {
                            if constexpr (A == Access::apart) store_apart(to[k], to[k] + out_apart, y);
                            else store(to[k], y);
                        });
                    from.advance(in_step);
                    to.advance(out_step);
                    twiddles += next_factors;
                };
                i64 t = vectors;
                if constexpr (neighbours && R < 4)  // the loop would cost as much as the butterfly
                    for (; t >= 8; t -= 8) unroll<8>([&](auto) INLINED { vector(); });
                for (; t > 0; --t) vector();
            });
    });
}

// Columns wherever they lie, one by one.
template <int R, Twiddles W, Form F = Form::fused>
INLINE void run_single(Direction direction, const Columns& c, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    run<R, F, OneNumber, Access::anywhere, W>(direction, c, in, out, twiddles);
}

// Two columns at a time where a vector holds them, and a last one alone.
template <int R, Access A, Twiddles W>
INLINE void run_columns(Direction direction, Columns c, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    constexpr Access alone = A == Access::neighbours ? A : Access::anywhere;
    constexpr Twiddles own = W == Twiddles::pair ? Twiddles::column : W;
    const i64 all = c.columns, paired = has_pairs ? all / 2 * 2 : 0;
    c.columns = paired;
    if constexpr (has_pairs)
        if (paired) run<R, Form::fused, TwoNumbers, A, W>(direction, c, in, out, twiddles);
    c.columns = all - paired;
    if (paired < all)
        run<R, Form::fused, OneNumber, alone, own>(
            direction, c, in + paired * c.in.column, out + paired * c.out.column, twiddles + paired * c.twiddles.column);
}

// Many legs leave no registers for what is the same in all columns: then one loop serves several cases.
template <int R, Twiddles W>
INLINE void run_neighbours(Direction direction, Columns c, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    c.in.column = c.out.column = 1;
    if constexpr (R <= 16) run_columns<R, Access::neighbours, W>(direction, c, in, out, twiddles);
    else run_columns<R, Access::anywhere, W == Twiddles::block ? Twiddles::column : W>(direction, c, in, out, twiddles);
}

}  // namespace
}  // namespace VFFT

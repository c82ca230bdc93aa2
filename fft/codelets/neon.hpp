// The NEON codelets of one radix: loops that load the legs of a column, apply twiddle factors, and store what the butterfly
// returns. In single precision neighbouring columns share a vector, and an odd last one is done alone.
#pragma once
#include "simd/complex_neon.hpp"  // first: the butterflies below are written with its names

#include "fft/codelets/columns.hpp"
#include "fft/codelets/radix.hpp"
#include "fft/codelets/transform.hpp"

namespace VFFT {
namespace {

using One = std::conditional_t<sizeof(Real) == 8, float64x2_t, float32x2_t>;   // one complex number
using Wide = std::conditional_t<sizeof(Real) == 8, float64x2_t, float32x4_t>;  // a vector of neighbours
using Pair = One;                                                              // of real factors

// What the legs of a column but the first are multiplied by: nothing, factors of the whole block, or factors of its own, which
// lie in pairs where two columns share a vector.
enum class Twiddles { none, block, column, pair };

// The legs of a column, or of as many as V holds, times their factors.
template <int R, class V, Twiddles W> struct TwiddledLegs {
    const Addresses<R, const char>& from;
    const Cpx* twiddles;
    Registers<V, W == Twiddles::block ? R : 0> of_block;
    V next;  // leg k+1, which came with leg k

    template <int K> INLINE V operator()(Leg<K> k)
    {
        const V x = load_leg(k);
        if constexpr (K == 0 || W == Twiddles::none) return x;
        else if constexpr (W == Twiddles::block) return times(x, of_block[k]);
        else if constexpr (W == Twiddles::column) return times(x, repeat<V>(twiddles + k - 1));
        else return times(x, load<V>(twiddles + 2 * (k - 1)));
    }

private:
    template <int K> INLINE V load_leg(Leg<K> k)
    {
        if constexpr (W != Twiddles::pair) return load<V>(from[k]);
        else if constexpr (asks_as_needed<R> || (K == R - 1 && K % 2 == 0)) return join(from[k], from[k] + R * sizeof(Cpx));
        else if constexpr (K % 2 == 1) return next;
        else {
            const V a = load<V>(from[k]), b = load<V>(from[k] + R * sizeof(Cpx));
            next = second_ones(a, b);
            return first_ones(a, b);
        }
    }
};

// With Neighbours, columns are side by side where they are read and where they are written.
template <int R, Form F, class V, Twiddles W, bool Neighbours>
__attribute__((noinline)) void run(Direction direction, const Columns& c, const Cpx* in, Cpx* out, const Cpx* twiddles)
{
    constexpr i64 size = sizeof(Cpx);
    const i64 blocks = c.blocks, columns = c.columns, next_factors = c.twiddles.column, next_block_factors = c.twiddles.block;
    const i64 in_step = Neighbours ? sizeof(V) : c.in.column * size, out_step = Neighbours ? sizeof(V) : c.out.column * size;
    const i64 next_in = c.in.block * size - columns * in_step, next_out = c.out.block * size - columns * out_step;
    with_factors<Pair, R>(direction, [&](auto factors) INLINED {
        Addresses<R, const char> from(reinterpret_cast<const char*>(in), c.in.leg * size, Direction::forward);
        Addresses<R, char> to(reinterpret_cast<char*>(out), c.out.leg * size, direction);
        for (i64 j = 0; j < blocks; ++j, twiddles += next_block_factors, from.advance(next_in), to.advance(next_out))
            registers<V, W == Twiddles::block ? R : 0>([&](auto w) INLINED {
                if constexpr (W == Twiddles::block) unroll<R - 1>([&](auto k) INLINED { w[k + 1] = repeat<V>(twiddles + k); });
                const auto column = [&] INLINED {
                    TwiddledLegs<R, V, W> legs{from, twiddles, w, {}};
                    transform<R, F, V>([&](auto k) INLINED { return legs(k); }, factors, [&](auto k, V y) INLINED { store(to[k], y); });
                    from.advance(in_step);
                    to.advance(out_step);
                    twiddles += next_factors;
                };
                i64 t = columns;
                if constexpr (Neighbours && R < 4)  // the loop would cost as much as the butterfly
                    for (; t >= 8; t -= 8) unroll<8>([&](auto) INLINED { column(); });
                for (; t > 0; --t) column();
            });
    });
}

// Many legs leave no registers for what is the same in all columns: then one loop serves several cases.
template <int R> constexpr bool general = R > 16;

// Columns wherever they lie, one by one.
template <int R, Twiddles W, Form F = Form::fused>
INLINE void run_single(Direction direction, const Columns& c, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    run<R, F, One, W, false>(direction, c, in, out, twiddles);
}

// Neighbouring columns, as many at a time as a vector holds.
template <int R, Twiddles W>
INLINE void run_neighbours(Direction direction, Columns c, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    constexpr Twiddles kind = general<R> && W == Twiddles::block ? Twiddles::column : W;
    constexpr i64 width = sizeof(Wide) / sizeof(Cpx);
    const i64 all = c.columns, whole = all / width * width;
    c.columns = all / width;
    c.in.column = c.out.column = width;
    if (whole) run<R, Form::fused, Wide, kind, !general<R>>(direction, c, in, out, twiddles);
    c.columns = all - whole;
    c.in.column = c.out.column = 1;
    if (whole < all) run<R, Form::fused, One, kind, !general<R>>(direction, c, in + whole, out + whole, twiddles);
}

}  // namespace

template <int R, Direction D> void NeonCodelets<R, D>::direct(Cpx* out, const Cpx* in)
{
    constexpr Form form = R == 8 ? Form::rounded : Form::fused;
    if constexpr (general<R>) run_single<R, Twiddles::none, form>(D, {1, 1, {1}, {1}}, in, out);
    else
        with_factors<Pair, R>(D, [&](auto factors) INLINED {
            transform<R, form, One>([&](auto k) INLINED { return load<One>(in + k); }, factors,
                [&](auto k, One y) INLINED { store(out + (D == Direction::forward ? k : (R - k) % R), y); });
        });
}

template <int R, Direction D> void NeonCodelets<R, D>::direct_strided(Cpx* out, const Cpx* in, i64 is, i64 os)
{
    run_single<R, Twiddles::none, R == 16 ? Form::rounded : Form::fused>(D, {1, 1, {is}, {os}}, in, out);
}

template <int R, Direction D> void NeonCodelets<R, D>::first(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m;
    run_neighbours<R, Twiddles::none>(D, {1, m, {m}, {m}}, in, out);
}

template <int R, Direction D> void NeonCodelets<R, D>::first_strided(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m, is = s->in_stride, os = s->out_stride;
    run_single<R, Twiddles::none>(D, {1, m, {m * is, is}, {m * os, os}}, in, out);
}

template <int R, Direction D> void NeonCodelets<R, D>::middle(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m, l = s->l;
    run_neighbours<R, Twiddles::none>(D, {1, m, {m}, {l * m}}, in, out);  // block 0 has no twiddle factors
    if (l > 1)
        run_neighbours<R, Twiddles::block>(
            D, {l - 1, m, {m, 1, R * m}, {l * m, 1, m}, {0, 0, R - 1}}, in + R * m, out + m, s->twiddles + R - 1);
}

template <int R, Direction D> void NeonCodelets<R, D>::last(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l;
    i64 done = 0;
    if constexpr (sizeof(Wide) > sizeof(One)) {
        done = l / 2 * 2;
        run<R, Form::fused, Wide, Twiddles::pair, false>(D, {1, l / 2, {1, 2 * R}, {l, 2}, {0, 2 * (R - 1)}}, in, out, s->twiddles);
    }
    if (done < l)
        run_single<R, Twiddles::column>(
            D, {1, l - done, {1, R}, {l, 1}, {0, R - 1}}, in + done * R, out + done, s->twiddles + done * (R - 1));
}

template <int R, Direction D> void NeonCodelets<R, D>::last_strided(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l, is = s->in_stride, os = s->out_stride;
    run_single<R, Twiddles::column>(D, {1, l, {is, R * is}, {l * os, os}, {0, R - 1}}, in, out, s->twiddles);
}

}  // namespace VFFT

#define COMPILE_CODELETS(radix)                                          \
    template struct VFFT::NeonCodelets<radix, VFFT::Direction::forward>; \
    template struct VFFT::NeonCodelets<radix, VFFT::Direction::backward>;

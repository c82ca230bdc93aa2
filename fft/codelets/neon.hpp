// The NEON codelets of one radix: loops that load the legs of a column, apply twiddle factors, and store what the butterfly
// returns. In single precision neighbouring columns share a vector, and an odd last one is done alone.
#pragma once
#include "simd/complex_neon.hpp"  // first: the butterflies below are written with its names

#include "fft/codelets/columns.hpp"
#include "fft/codelets/composite.hpp"
#include "fft/codelets/radix.hpp"
#include "fft/codelets/split_radix.hpp"

namespace VFFT {
namespace {

#if VFFT_BITS == 64
using One = float64x2_t;  // one complex number
using Wide = float64x2_t;
INLINE void load(One& v, const Cpx* p) { v = vld1q_f64(&p->re); }
INLINE void repeat(One& v, const Cpx* p) { v = vld1q_f64(&p->re); }
INLINE void store(Cpx* p, One v) { vst1q_f64(&p->re, v); }
#else
using One = float32x2_t;
using Wide = float32x4_t;  // two neighbours
INLINE void load(One& v, const Cpx* p) { v = vld1_f32(&p->re); }
INLINE void repeat(One& v, const Cpx* p) { v = vld1_f32(&p->re); }
INLINE void store(Cpx* p, One v) { vst1_f32(&p->re, v); }
INLINE void load(Wide& v, const Cpx* p) { v = vld1q_f32(&p->re); }
INLINE void repeat(Wide& v, const Cpx* p) { v = vcombine_f32(vld1_f32(&p->re), vld1_f32(&p->re)); }
INLINE void store(Cpx* p, Wide v) { vst1q_f32(&p->re, v); }
#endif
constexpr i64 width = sizeof(Wide) / sizeof(Cpx);

template <int R, Form F, class V, bool Twiddled>
__attribute__((noinline)) void run(Direction direction, const Columns& c, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    with_factors<typename Neon<V>::Quad, R>(direction, [&](auto factors) INLINED {
        for (i64 j = 0; j < c.blocks; ++j, in += c.in.block, out += c.out.block, twiddles += R - 1) {
            registers<V, R>([&](auto w) INLINED {
                if constexpr (Twiddled) unroll<R - 1>([&](auto k) INLINED { repeat(w[k + 1], twiddles + k); });
                const Cpx* from = in;
                Outputs<R> to(out, c.out.leg, direction);
                for (i64 t = 0; t < c.columns; ++t, from += c.in.column, to.first += c.out.column, to.others += c.out.column) {
                    registers<V, R>([&](auto x) INLINED {
                        unroll<R>([&](auto k) INLINED {
                            load(x[k], from + k * c.in.leg);
                            if constexpr (Twiddled && k > 0) x[k] = times(x[k], w[k]);
                        });
                        butterfly<F, V>(Radix<R>(), x, factors, [&](auto k, V y) INLINED { store(to[k], y); });
                    });
                }
            });
        }
    });
}

// Columns that are neighbours on both sides, as many to a vector as fit.
template <int R, Form F, bool Twiddled>
INLINE void run_wide(Direction direction, Columns c, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    const i64 all = c.columns, whole = all / width * width;
    c.columns = all / width;
    c.in.column = c.out.column = width;
    if (whole) run<R, F, Wide, Twiddled>(direction, c, in, out, twiddles);
    c.columns = 1;
    if (whole < all) run<R, F, One, Twiddled>(direction, c, in + whole, out + whole, twiddles);
}

#if VFFT_BITS == 32
// The last stage of columns in pairs, which are R apart where they are read; its twiddle factors lie in pairs as well.
template <int R>
__attribute__((noinline)) void run_pairs(Direction direction, i64 pairs, i64 l, const Cpx* in, Cpx* out, const Cpx* twiddles)
{
    with_factors<Neon<Wide>::Quad, R>(direction, [&](auto factors) INLINED {
        for (i64 j = 0; j < pairs; ++j, in += 2 * R, out += 2, twiddles += 2 * (R - 1)) {
            const Outputs<R> to(out, l, direction);
            registers<Wide, R>([&](auto x) INLINED {
                unroll<R>([&](auto k) INLINED {
                    x[k] = vcombine_f32(vld1_f32(&in[k].re), vld1_f32(&in[R + k].re));
                    if constexpr (k > 0) x[k] = times(x[k], vld1q_f32(&twiddles[2 * (k - 1)].re));
                });
                butterfly<Form::fused, Wide>(Radix<R>(), x, factors, [&](auto k, Wide y) INLINED { store(to[k], y); });
            });
        }
    });
}
#endif

}  // namespace

template <int R, Direction D> void NeonCodelets<R, D>::direct(Cpx* out, const Cpx* in)
{
    with_factors<Neon<One>::Quad, R>(D, [&](auto factors) INLINED {
        registers<One, R>([&](auto x) INLINED {
            unroll<R>([&](auto k) INLINED { load(x[k], in + k); });
            butterfly<R == 8 ? Form::rounded : Form::fused, One>(
                Radix<R>(), x, factors, [&](auto k, One y) INLINED { store(out + (D == Direction::forward ? k : (R - k) % R), y); });
        });
    });
}

template <int R, Direction D> void NeonCodelets<R, D>::direct_strided(Cpx* out, const Cpx* in, i64 is, i64 os)
{
    run<R, R == 16 ? Form::rounded : Form::fused, One, false>(D, {1, 1, {0, 0, is}, {0, 0, os}}, in, out);
}

template <int R, Direction D> void NeonCodelets<R, D>::first(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m;
    run_wide<R, Form::fused, false>(D, {1, m, {0, 1, m}, {0, 1, m}}, in, out);
}

template <int R, Direction D> void NeonCodelets<R, D>::first_strided(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m, is = s->in_stride, os = s->out_stride;
    run<R, Form::fused, One, false>(D, {1, m, {0, is, m * is}, {0, os, m * os}}, in, out);
}

template <int R, Direction D> void NeonCodelets<R, D>::middle(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m, l = s->l;
    Columns c{1, m, {R * m, 1, m}, {m, 1, l * m}};
    run_wide<R, Form::fused, false>(D, c, in, out);  // block 0 has no twiddle factors
    c.blocks = l - 1;
    run_wide<R, Form::fused, true>(D, c, in + R * m, out + m, s->twiddles + R - 1);
}

template <int R, Direction D> void NeonCodelets<R, D>::last(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l;
    i64 done = 0;
#if VFFT_BITS == 32
    done = l / 2 * 2;
    run_pairs<R>(D, l / 2, l, in, out, s->twiddles);
#endif
    run<R, Form::fused, One, true>(D, {l - done, 1, {R, 0, 1}, {1, 0, l}}, in + done * R, out + done, s->twiddles + done * (R - 1));
}

template <int R, Direction D> void NeonCodelets<R, D>::last_strided(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l, is = s->in_stride, os = s->out_stride;
    run<R, Form::fused, One, true>(D, {l, 1, {R * is, 0, is}, {os, 0, l * os}}, in, out, s->twiddles);
}

}  // namespace VFFT

#define COMPILE_CODELETS(radix)                                          \
    template struct VFFT::NeonCodelets<radix, VFFT::Direction::forward>; \
    template struct VFFT::NeonCodelets<radix, VFFT::Direction::backward>;

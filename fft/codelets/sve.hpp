// The SVE codelets of one radix. They are one loop: neighbouring columns go through a vector side by side, as many as it
// holds, and a predicate ends the row. No layout depends on the vector length, and no result on a column's place in a vector.
#pragma once
#include "simd/complex_sve.hpp"  // first: the butterflies below are written with its names

#include "fft/codelets/columns.hpp"
#include "fft/codelets/composite.hpp"
#include "fft/codelets/split_radix.hpp"

namespace VFFT {
namespace {

using Vector = Sve<Real>::Vector;

// One complex number everywhere, and complex numbers that lie `step` apart.
#if VFFT_BITS == 64
using Index = svuint64_t;
INLINE Vector repeat(const Cpx* p) { return svld1rq(svptrue_b64(), &p->re); }
INLINE Index every(i64 step)
{
    const svuint64_t lane = svindex_u64(0, 1), part = svand_x(svptrue_b64(), lane, 1);
    return svmla_x(svptrue_b64(), part, svlsr_x(svptrue_b64(), lane, 1), 2 * step);
}
INLINE Vector gather(svbool_t here, const Cpx* p, Index i) { return svld1_gather_index(here, &p->re, i); }
INLINE void scatter(svbool_t here, Cpx* p, Index i, Vector v) { svst1_scatter_index(here, &p->re, i, v); }
#elif VFFT_BITS == 32
using Index = svuint64_t;
INLINE Vector repeat(const Cpx* p) { return svreinterpret_f32(svdup_u64(*reinterpret_cast<const u64*>(p))); }
INLINE Index every(i64 step) { return svindex_u64(0, step); }
INLINE Vector gather(svbool_t here, const Cpx* p, Index i)
{
    return svreinterpret_f32(svld1_gather_index(here, reinterpret_cast<const u64*>(p), i));
}
INLINE void scatter(svbool_t here, Cpx* p, Index i, Vector v)
{
    svst1_scatter_index(here, reinterpret_cast<u64*>(p), i, svreinterpret_u64(v));
}
#else
using Index = svuint32_t;
INLINE Vector repeat(const Cpx* p) { return svreinterpret_f16(svdup_u32(*reinterpret_cast<const u32*>(p))); }
INLINE Index every(i64 step) { return svindex_u32(0, step); }
INLINE Vector gather(svbool_t here, const Cpx* p, Index i)
{
    return svreinterpret_f16(svld1_gather_index(here, reinterpret_cast<const u32*>(p), i));
}
INLINE void scatter(svbool_t here, Cpx* p, Index i, Vector v)
{
    svst1_scatter_index(here, reinterpret_cast<u32*>(p), i, svreinterpret_u32(v));
}
#endif

// What a column's legs are multiplied by: nothing, one factor per leg and block, or one per leg and column.
enum class Twiddles { none, block, column };

// Where neighbouring columns lie: side by side, or R apart where they are read or written.
enum class Access { rows, gather, scatter };

template <int R, Twiddles W, Access A = Access::rows>
__attribute__((noinline)) void run(Direction direction, const Columns& c, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    const i64 width = Sve<Real>::lanes() / 2;
    with_factors<Vector, R>(direction, [&](auto factors) INLINED {
        const Index apart = every(R);
        for (i64 j = 0; j < c.blocks; ++j, in += c.in.block, out += c.out.block) {
            registers<Vector, R>([&](auto w) INLINED {
                if constexpr (W == Twiddles::block) {
                    unroll<R - 1>([&](auto k) INLINED { w[k + 1] = repeat(twiddles + k); });
                    twiddles += R - 1;
                }
                Outputs<R> to(out, c.out.leg, direction);
                for (i64 t = 0; t < c.columns; t += width) {
                    const svbool_t here = Sve<Real>::below(2 * t, 2 * c.columns);
                    registers<Vector, R>([&](auto x) INLINED {
                        unroll<R>([&](auto k) INLINED {
                            if constexpr (A == Access::gather) x[k] = gather(here, in + t * R + k, apart);
                            else x[k] = svld1(here, &in[t + k * c.in.leg].re);
                            if constexpr (W == Twiddles::block && k > 0) x[k] = times(x[k], w[k]);
                            if constexpr (W == Twiddles::column && k > 0)
                                x[k] = times(x[k], svld1(here, &twiddles[(k - 1) * c.columns + t].re));
                        });
                        butterfly<Form::rounded, Vector>(Radix<R>(), x, factors, [&](auto k, Vector y) INLINED {
                            if constexpr (A == Access::scatter) scatter(here, to[k] + t * R, apart, y);
                            else svst1(here, &to[k][t].re, y);
                        });
                    });
                }
            });
        }
    });
}

// A first stage of `together` neighbouring transforms.
template <int R> INLINE void run_first(Direction d, const FftStage* s, const Cpx* in, Cpx* out, i64 together)
{
    const i64 m = s->m, is = s->in_stride, os = s->out_stride;
    if (is == together && os == together) run<R, Twiddles::none>(d, {1, m * together, {0, 1, m * is}, {0, 1, m * os}}, in, out);
    else run<R, Twiddles::none>(d, {m, together, {is, 1, m * is}, {os, 1, m * os}}, in, out);
}

template <int R> INLINE void run_middle(Direction d, const FftStage* s, const Cpx* in, Cpx* out, i64 together)
{
    const i64 m = s->m * together, l = s->l;
    Columns c{1, m, {R * m, 1, m}, {m, 1, l * m}};
    run<R, Twiddles::none>(d, c, in, out);  // block 0 has no twiddle factors
    c.blocks = l - 1;
    run<R, Twiddles::block>(d, c, in + R * m, out + m, s->twiddles + R - 1);
}

template <int R> INLINE void run_last(Direction d, const FftStage* s, const Cpx* in, Cpx* out, i64 together)
{
    const i64 l = s->l, is = s->in_stride, os = s->out_stride;
    run<R, Twiddles::block>(d, {l, together, {R * is, 1, is}, {os, 1, l * os}}, in, out, s->twiddles);
}

template <int R> INLINE void run_dit(Direction d, const FftStage* s, const Cpx* in, Cpx* out, i64 m)
{
    const i64 l = s->l;
    run<R, Twiddles::column>(d, {m, l, {l, 1, m * l}, {R * l, 1, l}}, in, out, s->twiddles);
}

}  // namespace

template <int R, Direction D> void SveCodelets<R, D>::direct(Cpx* out, const Cpx* in)
{
    run<R, Twiddles::none>(D, {1, 1, {0, 1, 1}, {0, 1, 1}}, in, out);
}
template <int R, Direction D> void SveCodelets<R, D>::batched(Cpx* out, const Cpx* in, i64 is, i64 os)
{
    run<R, Twiddles::none>(D, {1, group, {0, 1, is}, {0, 1, os}}, in, out);
}

template <int R, Direction D> void SveCodelets<R, D>::first(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m;
    run<R, Twiddles::none>(D, {1, m, {0, 1, m}, {0, 1, m}}, in, out);
}
template <int R, Direction D> void SveCodelets<R, D>::first_strided(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_first<R>(D, s, in, out, 1);
}
template <int R, Direction D> void SveCodelets<R, D>::first_group(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_first<R>(D, s, in, out, s->together);
}

template <int R, Direction D> void SveCodelets<R, D>::middle(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_middle<R>(D, s, in, out, 1);
}
template <int R, Direction D> void SveCodelets<R, D>::middle_group(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_middle<R>(D, s, in, out, s->together);
}

template <int R, Direction D> void SveCodelets<R, D>::last(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l;
    run<R, Twiddles::column, Access::gather>(D, {1, l, {0, R, 1}, {0, 1, l}}, in, out, s->twiddles);
}
template <int R, Direction D> void SveCodelets<R, D>::last_strided(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_last<R>(D, s, in, out, 1);
}
template <int R, Direction D> void SveCodelets<R, D>::last_group(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_last<R>(D, s, in, out, s->together);
}

template <int R, Direction D> void SveCodelets<R, D>::dit_first(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m;
    run<R, Twiddles::none, Access::scatter>(D, {1, m, {0, 1, m}, {0, R, 1}}, in, out);
}
template <int R, Direction D> void SveCodelets<R, D>::dit_middle(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_dit<R>(D, s, in, out, s->m);
}
template <int R, Direction D> void SveCodelets<R, D>::dit_last(const FftStage* s, const Cpx* in, Cpx* out) { run_dit<R>(D, s, in, out, 1); }

}  // namespace VFFT

#define COMPILE_CODELETS(radix)                                         \
    template struct VFFT::SveCodelets<radix, VFFT::Direction::forward>; \
    template struct VFFT::SveCodelets<radix, VFFT::Direction::backward>;

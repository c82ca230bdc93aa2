// The SVE codelets of one radix, for stages and for single transforms.
#pragma once
#include "fft/codelets/complex/sve_columns.hpp"

namespace VFFT {
namespace {

// Stages of `together` neighbouring transforms.
template <int R> INLINE void run_first(Direction direction, const FftStage* s, const Cpx* in, Cpx* out, i64 together)
{
    const i64 m = s->m, is = s->in_stride, os = s->out_stride;
    if (is == together && os == together) run_block<R, Twiddles::none>(direction, m * together, m * is, m * os, in, out);
    else run_blocks<R, Twiddles::none>(direction, {first_columns(s, together)}, in, out);
}

template <int R> INLINE void run_middle(Direction direction, const FftStage* s, const Cpx* in, Cpx* out, i64 together)
{
    const i64 m = s->m * together, l = s->l;
    run_block<R, Twiddles::none>(direction, m, m, l * m, in, out);  // block 0 has no twiddle factors
    run_blocks<R, Twiddles::block>(direction, {l - 1, m, {m, 1, R * m}, {l * m, 1, m}}, in + R * m, out + m, s->twiddles + R - 1);
}

template <int R> INLINE void run_last(Direction direction, const FftStage* s, const Cpx* in, Cpx* out, i64 together)
{
    run_blocks<R, Twiddles::block>(direction, {last_columns<R>(s, together)}, in, out, s->twiddles);
}

template <int R> INLINE void run_dit(Direction direction, const FftStage* s, const Cpx* in, Cpx* out, i64 m)
{
    const i64 l = s->l;
    run_blocks<R, Twiddles::column>(direction, {m, l, {m * l, 1, l}, {l, 1, R * l}}, in, out, s->twiddles);
}

}  // namespace

template <int R, Direction D> void SveCodelets<R, D>::direct(Cpx* out, const Cpx* in) { run_block<R, Twiddles::none>(D, 1, 1, 1, in, out); }
template <int R, Direction D> void SveCodelets<R, D>::batched(Cpx* out, const Cpx* in, i64 is, i64 os)
{
    run_block<R, Twiddles::none>(D, group, is, os, in, out);
}

template <int R, Direction D> void SveCodelets<R, D>::first(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_block<R, Twiddles::none>(D, s->m, s->m, s->m, in, out);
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
    run_block<R, Twiddles::column, Access::gather>(D, s->l, 1, s->l, in, out, s->twiddles);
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
    run_block<R, Twiddles::none, Access::scatter>(D, s->m, s->m, 1, in, out);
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

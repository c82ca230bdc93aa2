// The NEON codelets of one radix, for stages and for single transforms.
#pragma once
#include "fft/codelets/complex/batches.hpp"
#include "fft/codelets/complex/neon_columns.hpp"

namespace VFFT {

template <int R, Direction D> void NeonCodelets<R, D>::direct(Cpx* out, const Cpx* in)
{
    constexpr Form form = R == 8 ? Form::rounded : Form::fused;
    with_factors<Pair, R>(D, [&](auto factors) INLINED {
        transform<R, form, OneNumber>([&](auto k) INLINED { return load<OneNumber>(in + k); }, factors,
            [&](auto k, OneNumber y) INLINED { store(out + (D == Direction::forward ? k : (R - k) % R), y); });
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
    const i64 m = s->m * s->together, l = s->l;
    run_neighbours<R, Twiddles::none>(D, {1, m, {m}, {l * m}}, in, out);  // block 0 has no twiddle factors
    if (l > 1)
        run_neighbours<R, Twiddles::block>(
            D, {l - 1, m, {m, 1, R * m}, {l * m, 1, m}, {0, 0, R - 1}}, in + R * m, out + m, s->twiddles + R - 1);
}

template <int R, Direction D> void NeonCodelets<R, D>::last(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l;
    run_columns<R, Access::rows, Twiddles::pair>(D, {1, l, {1, R}, {l, 1}, {0, R - 1}}, in, out, s->twiddles);
}

template <int R, Direction D> void NeonCodelets<R, D>::last_strided(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l, is = s->in_stride, os = s->out_stride;
    run_single<R, Twiddles::column>(D, {1, l, {is, R * is}, {l * os, os}, {0, R - 1}}, in, out, s->twiddles);
}

template <int R, Direction D> void NeonGroupCodelets<R, D>::first(const FftStage* s, const Cpx* in, Cpx* out) requires has_neon_batches
{
    const i64 m = s->m, together = s->together, is = s->in_stride, os = s->out_stride;
    const bool dense = is == together && os == together;  // then all columns are neighbours
    const i64 blocks = dense ? 1 : m, columns = dense ? m * together : together;
    run_neighbours<R, Twiddles::none>(D, {blocks, columns, {m * is, 1, is}, {m * os, 1, os}}, in, out);
}

template <int R, Direction D> void NeonGroupCodelets<R, D>::last(const FftStage* s, const Cpx* in, Cpx* out) requires has_neon_batches
{
    const i64 l = s->l, together = s->together, is = s->in_stride, os = s->out_stride;
    run_neighbours<R, Twiddles::block>(D, {l, together, {is, 1, R * is}, {l * os, 1, os}, {0, 0, R - 1}}, in, out, s->twiddles);
}

}  // namespace VFFT

#define COMPILE_CODELETS(radix)                                               \
    template struct VFFT::NeonCodelets<radix, VFFT::Direction::forward>;      \
    template struct VFFT::NeonCodelets<radix, VFFT::Direction::backward>;     \
    template struct VFFT::NeonGroupCodelets<radix, VFFT::Direction::forward>; \
    template struct VFFT::NeonGroupCodelets<radix, VFFT::Direction::backward>;

// First and last stages of scaled transforms: ordinary stages that multiply what they read by a power of two, and write results in single
// precision.
#pragma once
#include "fft/codelets/complex/sve_columns.hpp"  // first: what follows is written with its names

#include "fft/codelets/complex/wide.hpp"

namespace VFFT {
namespace {

// Which columns have a power: none of them, all the same one, or each its own, as neighbouring transforms do.
enum class Shared { none, all, each };

template <Shared read, Shared written> struct ScaledColumns : Columns {
    using Out = std::conditional_t<written == Shared::none, Cpx, WideCpx>;
    Powers powers;

    // The powers are loaded before the legs. Among them, they would be loaded again after each output.
    template <class Body> INLINE void each(svbool_t active, i64 t, Body body) const
    {
        const svint16_t exponents = read == Shared::each ? svld1(active, powers.up + t) : svdup_s16(read == Shared::all ? *powers.up : 0);
        const svfloat32_t factors =
            written == Shared::each ? svld1(active, powers.down + t / 2) : svdup_f32(written == Shared::all ? *powers.down : 0);
        const auto scaled = [&](Vector x) INLINED { return read == Shared::none ? x : svscale_x(Sve<Real>::all(), x, exponents); };
        body(scaled, [&](auto* to, Vector y) INLINED {
            if constexpr (written == Shared::none) svst1(active, to, y);
            else store_wide(active, svreinterpret_u32(y), factors, reinterpret_cast<WideCpx*>(to));
        });
    }
};

template <int R, Twiddles W, Access A, bool OneBlock, Shared read, Shared written>
INLINE void run_scaled(Direction direction, const FftStage* s, const Columns& c, const Cpx* in, Cpx* out)
{
    using C = ScaledColumns<read, written>;
    run<R, W, A, OneBlock>(direction, C{c, *s->powers}, in, reinterpret_cast<typename C::Out*>(out), s->twiddles);
}

}  // namespace

template <int R, Direction D> void SveCodelets<R, D>::first_narrow(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m;
    run_scaled<R, Twiddles::none, Access::rows, R <= 16, Shared::all, Shared::none>(D, s, {1, m, {m}, {m}}, in, out);
}
template <int R, Direction D> void SveCodelets<R, D>::first_group_narrow(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_scaled<R, Twiddles::none, Access::rows, false, Shared::each, Shared::none>(D, s, first_columns(s, s->together), in, out);
}
template <int R, Direction D> void SveCodelets<R, D>::last_wide(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l;
    run_scaled<R, Twiddles::column, Access::gather, true, Shared::none, Shared::all>(D, s, {1, l, {1}, {l}}, in, out);
}
template <int R, Direction D> void SveCodelets<R, D>::last_group_wide(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_scaled<R, Twiddles::block, Access::rows, false, Shared::none, Shared::each>(D, s, last_columns<R>(s, s->together), in, out);
}
template <int R, Direction D> void SveCodelets<R, D>::whole_wide(const FftStage* s, const Cpx* in, Cpx* out)
{
    run_scaled<R, Twiddles::none, Access::rows, false, Shared::each, Shared::each>(D, s, first_columns(s, s->together), in, out);
}

}  // namespace VFFT

#define COMPILE_MEMBER(radix, member)                                                                                              \
    template void VFFT::SveCodelets<radix, VFFT::Direction::forward>::member(const VFFT::FftStage*, const VFFT::Cpx*, VFFT::Cpx*); \
    template void VFFT::SveCodelets<radix, VFFT::Direction::backward>::member(const VFFT::FftStage*, const VFFT::Cpx*, VFFT::Cpx*);
#define COMPILE_CODELETS(radix)               \
    COMPILE_MEMBER(radix, first_narrow)       \
    COMPILE_MEMBER(radix, first_group_narrow) \
    COMPILE_MEMBER(radix, last_wide)          \
    COMPILE_MEMBER(radix, last_group_wide)    \
    COMPILE_MEMBER(radix, whole_wide)

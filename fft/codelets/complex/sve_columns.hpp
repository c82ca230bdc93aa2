// How the SVE codelets run through columns, with the names for vectors of complex numbers that this takes. They are one loop: neighbouring
// columns go through a vector side by side, as many as it holds, and a predicate ends the row. No layout depends on the vector length, and
// no result on a column's place in a vector.
#pragma once
#include "simd/complex_sve.hpp"  // first: the butterflies below are written with its names

#include "fft/codelets/butterflies/transform.hpp"
#include "fft/codelets/complex/columns.hpp"
#include "fft/codelets/complex/place.hpp"

namespace VFFT {
namespace {

using Vector = Sve<Real>::Vector;

// Complex numbers that don't lie side by side move as whole numbers, and those of double precision, which are too long for one, by
// halves.
using Bits = Sve<Place::Index>;
using Index = Bits::Vector;
INLINE Vector gather(svbool_t active, const void* p, Index i)
{
    return Sve<Real>::same_bits(svld1_gather_index(active, static_cast<const Place::Index*>(p), i));
}
INLINE void scatter(svbool_t active, void* p, Index i, Vector v)
{
    svst1_scatter_index(active, static_cast<Place::Index*>(p), i, Bits::same_bits(v));
}

// The indices of those that lie `step` apart.
INLINE Index every(i64 step)
{
    if constexpr (Place::parts == 1) return Bits::index(0, step);
    const Index lane = Bits::index(0, 1), part = svand_x(svptrue_b64(), lane, 1);
    return svmla_x(svptrue_b64(), part, svlsr_x(svptrue_b64(), lane, 1), 2 * step);
}

// One complex number everywhere.
INLINE Vector repeat(const Cpx* p)
{
    if constexpr (Place::parts == 2) return svld1rq(svptrue_b64(), &p->re);
    return Sve<Real>::same_bits(Bits::dup(*reinterpret_cast<const Place::Index*>(p)));
}

// What the legs of a column but the first are multiplied by: nothing, factors of the whole block, or factors of its own, which
// lie leg by leg.
enum class Twiddles { none, block, column };

// Where neighbouring columns lie: side by side, or R apart where they are read or written.
enum class Access { rows, gather, scatter };

// Columns that are read and written as they are. A type like this says what happens to legs when they are read and to outputs when they
// are written: each(active, t, body) calls body(read, write) for the columns that have parts t, t+1, ...
struct PlainColumns : Columns {
    using Out = Cpx;
    template <class Body> INLINE void each(svbool_t active, i64, Body body) const
    {
        body([](Vector x) INLINED { return x; }, [&](Real* to, Vector y) INLINED { svst1(active, to, y); });
    }
};

// With OneBlock there is a single one. Then the same index serves all addresses.
template <int R, Twiddles W, Access A, bool OneBlock, class C>
__attribute__((noinline)) void run(Direction direction, const C& all, const Cpx* in, typename C::Out* out, const Cpx* twiddles)
{
    const C c = all;  // in registers: stores could change what lies in memory
    constexpr i64 in_step = A == Access::gather ? R : 1, out_step = A == Access::scatter ? R : 1;
    constexpr bool kept = W == Twiddles::block && R <= 16;  // factors of the block, in registers
    const i64 lanes = Sve<Real>::lanes(), parts = 2 * c.columns;
    with_factors<Vector, R>(direction, [&](auto factors) INLINED {
        const Index apart = every(R);
        Addresses<R, const Real> from(&in->re, 2 * c.in.leg, Direction::forward);
        Addresses<R, std::remove_reference_t<decltype(out->re)>> to(&out->re, 2 * c.out.leg, direction);
        for (i64 j = 0; j < (OneBlock ? 1 : c.blocks); ++j) {
            registers<Vector, kept ? R : 0>([&](auto w) INLINED {
                if constexpr (kept) unroll<R - 1>([&](auto k) INLINED { w[k + 1] = repeat(twiddles + k); });
                i64 t = 0;
                for (svbool_t active = Sve<Real>::below(t, parts); svptest_first(Sve<Real>::all(), active);
                     active = Sve<Real>::below(t, parts)) {
                    c.each(active, t, [&](auto read, auto write) INLINED {
                        const auto leg = [&](auto k) INLINED {
                            Vector x;
                            if constexpr (A == Access::gather) x = gather(active, from[k], apart);
                            else x = svld1(active, from[k]);
                            x = read(x);
                            if constexpr (W == Twiddles::none || k == 0) return x;
                            else if constexpr (W == Twiddles::column) return times(x, svld1(active, &twiddles->re + (k - 1) * parts + t));
                            else if constexpr (kept) return times(x, w[k]);
                            else return times(x, repeat(twiddles + k - 1));
                        };
                        transform<R, Form::rounded, Vector>(leg, factors, [&](auto k, Vector y) INLINED {
                            if constexpr (A == Access::scatter) scatter(active, to[k], apart, y);
                            else write(to[k], y);
                        });
                    });
                    t += lanes;
                    from.advance(lanes * in_step);
                    to.advance(lanes * out_step);
                }
                if constexpr (W == Twiddles::block) twiddles += R - 1;
                from.advance(2 * c.in.block - t * in_step);
                to.advance(2 * c.out.block - t * out_step);
            });
        }
    });
}

template <int R, Twiddles W>
INLINE void run_blocks(Direction direction, const PlainColumns& c, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    run<R, W, Access::rows, false>(direction, c, in, out, twiddles);
}

// One block of columns, with the distances between legs.
template <int R, Twiddles W, Access A = Access::rows>
INLINE void run_block(Direction direction, i64 columns, i64 in_leg, i64 out_leg, const Cpx* in, Cpx* out, const Cpx* twiddles = nullptr)
{
    run<R, W, A, R <= 16 || A != Access::rows>(direction, PlainColumns{1, columns, {in_leg}, {out_leg}}, in, out, twiddles);
}

// The columns of a first and of a last stage of `together` neighbouring transforms.
INLINE Columns first_columns(const FftStage* s, i64 together)
{
    const i64 m = s->m, is = s->in_stride, os = s->out_stride;
    return {m, together, {m * is, 1, is}, {m * os, 1, os}};
}
template <int R> INLINE Columns last_columns(const FftStage* s, i64 together)
{
    const i64 l = s->l, is = s->in_stride, os = s->out_stride;
    return {l, together, {is, 1, R * is}, {l * os, 1, os}};
}

}  // namespace
}  // namespace VFFT

// The stages of real_stages.hpp: complex butterflies that take bins above L/2 from their mirror images, and real transforms of
// the length of the radix at the end of the reals.
#include "fft/codelets/sve.hpp"  // first: the headers below are written with its names

#include "fft/codelets/real_blocks.hpp"
#include "fft/codelets/real_dft.hpp"
#include "fft/codelets/real_stages.hpp"

namespace VFFT {
namespace {

using Reals = Blocks<Real>;

// The lanes of imaginary parts.
INLINE svbool_t imaginary_lanes() { return by_precision(svzip1_b64, svzip1_b32, svzip1_b16)(svpfalse(), Sve<Real>::all()); }

// The predicate selects the odd lanes, as a complex number lies with its real part first; the
// merging form passes the even lanes through unchanged.
INLINE Vector conjugate(Vector v) { return svneg_m(v, imaginary_lanes(), v); }

// The complex numbers of a vector from last to first.
INLINE svfloat32_t reversed(svfloat32_t v) { return svreinterpret_f32(svrev(svreinterpret_u64(v))); }
// One complex number of half precision fills 32 bits, so reversing elements of that size turns the
// numbers round but leaves each real part before its imaginary part.
INLINE svfloat16_t reversed(svfloat16_t v) { return svreinterpret_f16(svrev(svreinterpret_u32(v))); }
// Here a complex number fills two 64-bit elements, so reversing elements alone would also swap the
// parts. Flipping the lowest bit of each index swaps them back: with four lanes 3, 2, 1, 0 becomes
// 2, 3, 0, 1.
INLINE svfloat64_t reversed(svfloat64_t v)
{
    const svuint64_t from_last = svindex_u64(svcntd() - 1, -1);
    return svtbl(v, sveor_x(svptrue_b64(), from_last, 1));
}

// As many complex numbers as a vector holds, or the last few.
struct Block {
    // Counted in complex numbers, from 1 to size(); every number takes two lanes.
    i64 count;
    static INLINE i64 size() { return Sve<Real>::lanes() / 2; }

    INLINE svbool_t lanes() const { return Sve<Real>::below(0, 2 * count); }
    // A mirrored block ends at p, so a short one must sit in the upper lanes. With room for 4
    // numbers and a count of 3, p-2 to p are accessed and p-3 is not touched.
    INLINE svbool_t last_lanes() const { return by_precision(svrev_b64, svrev_b32, svrev_b16)(lanes()); }
    INLINE Vector load(const Cpx* p) const { return svld1(lanes(), &p->re); }
    INLINE void store(Cpx* p, Vector v) const { svst1(lanes(), &p->re, v); }

    // The conjugates of the numbers at p, p-1, ...
    INLINE Vector load_mirrored(const Cpx* p) const { return conjugate(reversed(svld1(last_lanes(), &(p - (size() - 1))->re))); }
    // The inverse of load_mirrored: the first number of v goes to p, the next to p-1. Places below
    // p-(count-1) keep their contents.
    INLINE void store_mirrored(Cpx* p, Vector v) const { svst1(last_lanes(), &(p - (size() - 1))->re, reversed(conjugate(v))); }
};

// A butterfly between leg(p), in order, and put(k, y).
template <int R, Direction D, class Factors, class Leg, class Put> INLINE void transform(Factors factors, Leg leg, Put put)
{
    // Changing the sign of the exponent is the same as counting the outputs from the other end, so
    // backward, output k is put as R-k. The remainder keeps 0 in place: for R = 5, 1 becomes 4 and
    // 0 stays 0.
    registers<Vector, R>([&](auto x) INLINED {
        unroll<R>([&](auto p) INLINED { x[p] = leg(p); });
        butterfly<Form::fused, Vector>(
            Radix<R>(), x, factors, [&](auto k, Vector y) INLINED { put(Constant < D == Direction::forward ? k : (R - k) % R > (), y); });
    });
}

// ---- Backward: leg p of bin k is bin k + p*m of a spectrum of length R*m ----

// One spectrum, neighbouring bins. Bin 0 and the middle one of an even length are real: what callers leave in the place of their
// imaginary parts is cleared. They are in legs 0 and R/2 of bin 0, or in the middle leg of the middle bin.
template <int R> void split_first(const FftStage* s, const Cpx* in, Cpx* out)
{
    // `middle` counts reals, not bins. For m = 8 there are 5 bins, and bin 4 has its parts at 8
    // and 9. An odd m has no middle bin, so the bound is moved past the last one: for m = 5 it is
    // 6, while the 3 bins end at 5.
    const i64 m = s->m, bins = m / 2 + 1, middle = m % 2 ? 2 * bins : m;
    const Cpx* const twiddles = s->twiddles;
    with_factors<Vector, R>(Direction::backward, [&](auto factors) INLINED {
        const Index apart = every(R);
        for (i64 k = 0; k < bins; k += Block::size()) {
            const Block block{std::min(Block::size(), bins - k)};
            // Selects one lane, the imaginary part of bin 0, in the block with k = 0 and nothing
            // in later blocks.
            const svbool_t real_zero = svand_z(imaginary_lanes(), imaginary_lanes(), Sve<Real>::below(2 * k, 2));
            // Imaginary lanes from the middle bin on. Those after the last bin may be selected
            // too, but the load has already made them zero.
            const svbool_t real_middle = svbic_z(imaginary_lanes(), imaginary_lanes(), Sve<Real>::below(2 * k, middle));
            const auto leg = [&](auto p) INLINED {
                // Legs with 2p >= R would lie in the upper half, which is not stored. For R = 4
                // and m = 8, leg 3 of bin 1 is bin 25 of 32, the conjugate of bin 7 = (4-3)*8 - 1.
                // As k grows the mirror image moves down, hence the reversed load.
                const Vector v = 2 * p < R ? block.load(in + k + p * m) : block.load_mirrored(in + (R - p) * m - k);
                if constexpr (p == 0 || 2 * p == R) return svsel(real_zero, Sve<Real>::zero(), v);
                else if constexpr (2 * p + 1 == R) return svsel(real_middle, Sve<Real>::zero(), v);
                else return v;
            };
            transform<R, Direction::backward>(factors, leg, [&](auto q, Vector y) INLINED {
                // The factors lie output by output, `bins` of them for each q from 1 on, so that
                // neighbouring bins load as one vector. Output 0 needs none.
                if constexpr (q > 0) y = times(y, block.load(twiddles + (q - 1) * bins + k));
                // The R outputs of a bin become neighbours, so one vector of bins is spread with a
                // distance of R. This is the order split_middle reads: bin by bin, with the
                // spectra side by side.
                scatter(block.lanes(), out + k * R + q, apart, y);
            });
        }
    });
}

// Neighbouring spectra, bin by bin.
template <int R> void split_middle(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m, l = s->l;
    with_factors<Vector, R>(Direction::backward, [&](auto factors) INLINED {
        for (i64 k = 0; k <= m / 2; ++k) {
            // Unlike in split_first, the factors lie bin by bin, R-1 for each, since one factor
            // serves all l spectra.
            const Cpx* const twiddles = s->twiddles + (R - 1) * k;
            for (i64 j = 0; j < l; j += Block::size()) {
                const Block block{std::min(Block::size(), l - j)};
                const auto leg = [&](auto p) INLINED {
                    const Vector v = block.load(in + (2 * p < R ? k + p * m : (R - p) * m - k) * l + j);
                    // The vector runs across spectra, not bins, so a mirrored leg is conjugated
                    // but not reversed.
                    return 2 * p < R ? v : conjugate(v);
                };
                transform<R, Direction::backward>(factors, leg, [&](auto q, Vector y) INLINED {
                    if constexpr (q > 0) y = times(y, repeat(twiddles + q - 1));
                    block.store(out + (k * R + q) * l + j, y);
                });
            }
        }
    });
}

// Spectra of the length of the radix become reals.
template <int R> void split_last(const FftStage* s, const Cpx* in, Cpx* out_reals)
{
    const i64 l = s->l;
    // The results are plain reals, R rows of l, though the common signature of the stages passes
    // complex pointers.
    Real* const out = &out_reals->re;
    Reals::each(0, l - 1, [&](i64 j, i64 count) INLINED {
        registers<Vector, R>([&](auto x) INLINED {
            unroll<R / 2 + 1>([&](auto k) INLINED {
                Vector im;
                Reals::read(in + k * l + j, count, x[k], im);
                if constexpr (k > 0 && 2 * k < R) x[R - k] = im;
            });
            // x is now in halfcomplex order: for R = 5 the real parts of bins 0 to 2 are in x[0]
            // to x[2], the imaginary parts of bins 1 and 2 in x[4] and x[3]. Imaginary parts read
            // for bin 0 and for R/2 of an even radix were dropped. The transform uses the same
            // registers as input and working space.
            backward<Whole<R>, Vector>(x, x, [&](i64 q, Vector y) INLINED { Reals::write(out + q * l + j, count, y); });
        });
    });
}

// ---- Forward: the same the other way round ----

template <int R> void join_first(const FftStage* s, const Cpx* in_reals, Cpx* out)
{
    const i64 m = s->m;
    // The input is reals, sample q of transform j at q*m + j; m transforms run side by side.
    const Real* const in = &in_reals->re;
    Reals::each(0, m - 1, [&](i64 j, i64 count) INLINED {
        registers<Vector, R>([&](auto x) INLINED {
            forward<Whole<R>, Vector>([&](i64 q) INLINED { return Reals::read(in + q * m + j, count); }, x, x);
            unroll<R / 2 + 1>([&](auto k) INLINED {
                Vector im = Sve<Real>::zero();
                if constexpr (k > 0 && 2 * k < R) im = x[R - k];
                Reals::write(out + k * m + j, count, x[k], im);
            });
        });
    });
}

template <int R> void join_middle(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m, l = s->l;
    with_factors<Vector, R>(Direction::forward, [&](auto factors) INLINED {
        // Spectra of length l are joined to length R*l. Bins up to l/2 suffice, as the mirrored
        // outputs fill the rest of the stored half.
        for (i64 k = 0; k <= l / 2; ++k) {
            const Cpx* const twiddles = s->twiddles + (R - 1) * k;
            for (i64 j = 0; j < m; j += Block::size()) {
                const Block block{std::min(Block::size(), m - j)};
                const auto leg = [&](auto q) INLINED {
                    const Vector v = block.load(in + (k * R + q) * m + j);
                    if constexpr (q > 0) return times(v, repeat(twiddles + q - 1));
                    else return v;
                };
                transform<R, Direction::forward>(factors, leg, [&](auto p, Vector y) INLINED {
                    // Output p is bin k + p*l. With 2p >= R its conjugate is stored at the
                    // mirrored bin instead: for R = 4, l = 8, k = 1, output 3 is bin 25 and goes
                    // to bin 7. At k = 0, and at l/2 for even l, two outputs can meet in one
                    // place; they are conjugates, so they agree up to rounding.
                    if constexpr (2 * p < R) block.store(out + (k + p * l) * m + j, y);
                    else block.store(out + ((R - p) * l - k) * m + j, conjugate(y));
                });
            }
        }
    });
}

template <int R> void join_last(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l, bins = l / 2 + 1;
    with_factors<Vector, R>(Direction::forward, [&](auto factors) INLINED {
        const Index apart = every(R);
        for (i64 k = 0; k < bins; k += Block::size()) {
            const Block block{std::min(Block::size(), bins - k)};
            const auto leg = [&](auto q) INLINED {
                // Reads what join_middle or join_first leaves: the R spectra side by side within
                // each bin, so the same leg of the next bin is R further on.
                const Vector v = gather(block.lanes(), in + k * R + q, apart);
                if constexpr (q > 0) return times(v, block.load(s->twiddles + (q - 1) * bins + k));
                else return v;
            };
            transform<R, Direction::forward>(factors, leg, [&](auto p, Vector y) INLINED {
                if constexpr (2 * p < R) block.store(out + k + p * l, y);
                else block.store_mirrored(out + (R - p) * l - k, y);
            });
        }
    });
    // Bin 0, and the middle bin of an even length, are their own mirror images and thus real. The
    // butterflies may leave rounding errors or a negative zero there, so this has to follow the
    // loop.
    out[0].im = 0;
    if (R * l % 2 == 0) out[R * l / 2].im = 0;
}

// ---- The tables ----

struct Stages {
    // Indexed by place, then by the radix itself, up to 32. Radices without a stage stay null.
    StageFn by_place[3][33] = {};
};

// Within this template `Real` is a list of radices and hides the number type. Backward the reals
// come out at the end, so the real radices fill the last place.
template <int... Real, int... Complex>
constexpr Stages backward_stages(std::integer_sequence<int, Real...>, std::integer_sequence<int, Complex...>)
{
    Stages stages;
    ((stages.by_place[int(StagePlace::last)][Real] = split_last<Real>), ...);
    ((stages.by_place[int(StagePlace::first)][Complex] = split_first<Complex>), ...);
    ((stages.by_place[int(StagePlace::middle)][Complex] = split_middle<Complex>), ...);
    return stages;
}
// Forward the reals come in at the start, so here the real radices fill the first place.
template <int... Real, int... Complex>
constexpr Stages forward_stages(std::integer_sequence<int, Real...>, std::integer_sequence<int, Complex...>)
{
    Stages stages;
    ((stages.by_place[int(StagePlace::first)][Real] = join_first<Real>), ...);
    ((stages.by_place[int(StagePlace::last)][Complex] = join_last<Complex>), ...);
    ((stages.by_place[int(StagePlace::middle)][Complex] = join_middle<Complex>), ...);
    return stages;
}

constexpr Stages backward_table = backward_stages(RealRadices(), ComplexRadices());
constexpr Stages forward_table = forward_stages(RealRadices(), ComplexRadices());

}  // namespace

// A sign of -1 means forward, any other value backward. The result is null for a radix above 32 or
// one that has no stage at this place, so callers must check it.
StageFn find_real_stage(i64 sign, StagePlace place, u64 radix)
{
    return radix > 32 ? nullptr : (sign == -1 ? forward_table : backward_table).by_place[int(place)][radix];
}

}  // namespace VFFT

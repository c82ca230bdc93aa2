// The stages of real_stages.hpp: complex butterflies that take bins above L/2 from their mirror images, and real transforms of
// the length of the radix at the end of the reals.
#include "fft/codelets/sve.hpp"  // first: the headers below are written with its names

#include "fft/codelets/real_blocks.hpp"
#include "fft/codelets/real_dft.hpp"
#include "fft/codelets/real_stages.hpp"

namespace VFFT {
namespace {

using Reals = Blocks<Real>;

INLINE svbool_t reversed(svbool_t lanes) { return by_precision(svrev_b64, svrev_b32, svrev_b16)(lanes); }

// The lanes of imaginary parts, of all numbers in a vector or from one up to another.
INLINE svbool_t imaginary_lanes() { return by_precision(svzip1_b64, svzip1_b32, svzip1_b16)(svpfalse(), Sve<Real>::all()); }
INLINE svbool_t imaginary_lanes(i64 first, i64 end)
{
    return svbic_z(imaginary_lanes(), Sve<Real>::below(0, 2 * end), Sve<Real>::below(0, 2 * first));
}

INLINE Vector conjugate(Vector v) { return svneg_m(v, imaginary_lanes(), v); }
INLINE Vector clear(svbool_t lanes, Vector v) { return svsel(lanes, Sve<Real>::zero(), v); }

// As many complex numbers as a vector holds, or the last few.
struct Block {
    i64 count;
    static INLINE i64 size() { return Sve<Real>::lanes() / 2; }

    INLINE svbool_t lanes() const { return Sve<Real>::below(0, 2 * count); }
    INLINE svbool_t last_lanes() const { return reversed(lanes()); }
    INLINE Vector load(const Cpx* p) const { return svld1(lanes(), &p->re); }
    INLINE void store(Cpx* p, Vector v) const { svst1(lanes(), &p->re, v); }

    // The conjugates of the numbers at p, p-1, ... Reversing a vector exchanges real and imaginary parts as well, which makes i
    // times the conjugates.
    INLINE Vector load_mirrored(const Cpx* p) const
    {
        return sub_i(Sve<Real>::zero(), svrev(svld1(last_lanes(), &(p - (size() - 1))->re)));
    }
    INLINE void store_mirrored(Cpx* p, Vector v) const { svst1(last_lanes(), &(p - (size() - 1))->re, svrev(add_i(Sve<Real>::zero(), v))); }
};

// Calls step(with_real, k, count) for bins 0 to length/2 in blocks. Those that may hold a real bin, 0 or the middle one of an even
// length, are the first and the last.
template <class Step> INLINE void for_all_bins(i64 length, i64 block, Step step)
{
    const i64 bins = length / 2 + 1;
    for (i64 k = 0; k < bins; k += block) {
        const i64 count = std::min(block, bins - k);
        if (k == 0 || k + count == bins) step(std::true_type(), k, count);
        else step(std::false_type(), k, count);
    }
}

// A butterfly between leg(p), in order, and put(k, y).
template <int R, Direction D, class Factors, class Leg, class Put> INLINE void transform(Factors factors, Leg leg, Put put)
{
    registers<Vector, R>([&](auto x) INLINED {
        unroll<R>([&](auto p) INLINED { x[p] = leg(p); });
        butterfly<Form::fused, Vector>(
            Radix<R>(), x, factors, [&](auto k, Vector y) INLINED { put(Constant < D == Direction::forward ? k : (R - k) % R > (), y); });
    });
}

// ---- Backward: leg p of bin k is bin k + p*m of a spectrum of length R*m ----

// Clears the imaginary parts of the real bins of that longer spectrum, given the lanes of bin 0 and of the middle bin of the
// shorter ones.
template <int R, int p> INLINE Vector clear_real_leg(Vector v, svbool_t zero, svbool_t middle)
{
    if constexpr (p == 0 || 2 * p == R) return clear(zero, v);
    else if constexpr (2 * p + 1 == R) return clear(middle, v);
    else return v;
}

// One spectrum, neighbouring bins.
template <int R> void split_first(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m, bins = m / 2 + 1;
    with_factors<Vector, R>(Direction::backward, [&](auto factors) INLINED {
        const Index apart = every(R);
        for_all_bins(m, Block::size(), [&](auto with_real, i64 k, i64 count) INLINED {
            const Block block{count};
            const auto leg = [&](auto p) INLINED {
                Vector v = 2 * p < R ? block.load(in + k + p * m) : block.load_mirrored(in + (R - p) * m - k);
                if constexpr (with_real)
                    v = clear_real_leg<R, p>(v, imaginary_lanes(0, k == 0), imaginary_lanes(m / 2 - k, m / 2 - k + (m % 2 == 0)));
                return v;
            };
            transform<R, Direction::backward>(factors, leg, [&](auto q, Vector y) INLINED {
                if constexpr (q > 0) y = times(y, block.load(s->twiddles + (q - 1) * bins + k));
                scatter(block.lanes(), out + k * R + q, apart, y);
            });
        });
    });
}

// Neighbouring spectra, bin by bin.
template <int R> void split_middle(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m, l = s->l;
    with_factors<Vector, R>(Direction::backward, [&](auto factors) INLINED {
        for_all_bins(m, 1, [&](auto with_real, i64 k, i64) INLINED {
            const Cpx* const twiddles = s->twiddles + (R - 1) * k;
            for (i64 j = 0; j < l; j += Block::size()) {
                const Block block{std::min(Block::size(), l - j)};
                const auto leg = [&](auto p) INLINED {
                    Vector v = block.load(in + (2 * p < R ? k + p * m : (R - p) * m - k) * l + j);
                    if constexpr (2 * p >= R) v = conjugate(v);
                    if constexpr (with_real)
                        v = clear_real_leg<R, p>(v, imaginary_lanes(0, k == 0 ? l : 0), imaginary_lanes(0, 2 * k == m ? l : 0));
                    return v;
                };
                transform<R, Direction::backward>(factors, leg, [&](auto q, Vector y) INLINED {
                    if constexpr (q > 0) y = times(y, repeat(twiddles + q - 1));
                    block.store(out + (k * R + q) * l + j, y);
                });
            }
        });
    });
}

// Spectra of the length of the radix become reals.
template <int R> void split_last(const FftStage* s, const Cpx* in, Cpx* out_reals)
{
    const i64 l = s->l;
    Real* const out = &out_reals->re;
    Reals::each(0, l - 1, [&](i64 j, i64 count) INLINED {
        registers<Vector, R>([&](auto x) INLINED {
            unroll<R / 2 + 1>([&](auto k) INLINED {
                Vector im;
                Reals::read(in + k * l + j, count, x[k], im);
                if constexpr (k > 0 && 2 * k < R) x[R - k] = im;
            });
            backward<Whole<R>, Vector>(x, x, [&](i64 q, Vector y) INLINED { Reals::write(out + q * l + j, count, y); });
        });
    });
}

// ---- Forward: the same the other way round ----

template <int R> void join_first(const FftStage* s, const Cpx* in_reals, Cpx* out)
{
    const i64 m = s->m;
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
        for_all_bins(l, 1, [&](auto with_real, i64 k, i64) INLINED {
            const Cpx* const twiddles = s->twiddles + (R - 1) * k;
            const svbool_t real = imaginary_lanes(0, k == 0 || 2 * k == l ? m : 0);
            for (i64 j = 0; j < m; j += Block::size()) {
                const Block block{std::min(Block::size(), m - j)};
                const auto leg = [&](auto q) INLINED {
                    Vector v = block.load(in + (k * R + q) * m + j);
                    if constexpr (with_real) v = clear(real, v);
                    if constexpr (q > 0) v = times(v, repeat(twiddles + q - 1));
                    return v;
                };
                transform<R, Direction::forward>(factors, leg, [&](auto p, Vector y) INLINED {
                    if constexpr (2 * p < R) block.store(out + (k + p * l) * m + j, y);
                    else block.store(out + ((R - p) * l - k) * m + j, conjugate(y));
                });
            }
        });
    });
}

template <int R> void join_last(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 l = s->l, bins = l / 2 + 1;
    with_factors<Vector, R>(Direction::forward, [&](auto factors) INLINED {
        const Index apart = every(R);
        for_all_bins(l, Block::size(), [&](auto with_real, i64 k, i64 count) INLINED {
            const Block block{count};
            const i64 middle = l / 2 - k;
            const svbool_t real = svorr_z(svptrue_b8(), imaginary_lanes(0, k == 0), imaginary_lanes(middle, middle + (l % 2 == 0)));
            const auto leg = [&](auto q) INLINED {
                Vector v = gather(block.lanes(), in + k * R + q, apart);
                if constexpr (with_real) v = clear(real, v);
                if constexpr (q > 0) v = times(v, block.load(s->twiddles + (q - 1) * bins + k));
                return v;
            };
            transform<R, Direction::forward>(factors, leg, [&](auto p, Vector y) INLINED {
                if constexpr (2 * p < R) block.store(out + k + p * l, y);
                else block.store_mirrored(out + (R - p) * l - k, y);
            });
        });
    });
    out[0].im = 0;
    if (R * l % 2 == 0) out[R * l / 2].im = 0;
}

// ---- The tables ----

struct Stages {
    StageFn by_place[3][33] = {};
};

template <int... Real, int... Complex>
constexpr Stages backward_stages(std::integer_sequence<int, Real...>, std::integer_sequence<int, Complex...>)
{
    Stages stages;
    ((stages.by_place[int(StagePlace::last)][Real] = split_last<Real>), ...);
    ((stages.by_place[int(StagePlace::first)][Complex] = split_first<Complex>), ...);
    ((stages.by_place[int(StagePlace::middle)][Complex] = split_middle<Complex>), ...);
    return stages;
}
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

StageFn find_real_stage(i64 sign, StagePlace place, u64 radix)
{
    return radix > 32 ? nullptr : (sign == -1 ? forward_table : backward_table).by_place[int(place)][radix];
}

}  // namespace VFFT

// The stages of real transforms for one radix, in SVE. Stages between spectra are complex butterflies, which take bins above L/2 from
// their mirror images; those at the end of the reals are real transforms of the length of the radix.
#pragma once
#include "fft/codelets/complex/sve_columns.hpp"  // first: the headers below are written with its names

#include "fft/codelets/passes/blocks.hpp"
#include "fft/codelets/real/dft.hpp"
#include "fft/codelets/real/few_columns.hpp"
#include "fft/codelets/real/radix_stages.hpp"

namespace VFFT {
namespace {

using Reals = Blocks<Real>;

// Calls step(active) for one vector after the other of a row of reals, which has at least one, and returns how many they had room for.
template <class Step> INLINE i64 each_vector(i64 reals, Step step)
{
    i64 t = 0;
    svbool_t active = Sve<Real>::below(0, reals);
    do {
        step(active);
        t += Sve<Real>::lanes();
        active = Sve<Real>::below(t, reals);
    } while (svptest_first(Sve<Real>::all(), active));
    return t;
}

// Calls whole(active) for a row of columns like each_vector(), but for those at its end that fill no more than half of a vector,
// few(active columns, active parts of as many bins), if the radix R has a way of its own for them.
template <int R, class Whole, class Few> INLINE void each_columns(i64 columns, Whole whole, Few few)
{
    if constexpr (R < 11 || R % 2 == 0 || !is_prime(R)) each_vector(columns, whole);
    else {
        const i64 lanes = Sve<Real>::lanes();
        for (; 2 * columns > lanes; columns -= lanes) whole(Sve<Real>::below(0, columns));
        if (columns > 0) few(Sve<Real>::below(0, columns), Sve<Real>::below(0, 2 * columns));
    }
}

// The legs of bins k = 0, 1, ... of spectra that are stored by half: leg p is bin k + p*m, and instead of one in the upper half its
// mirror image. Both count reals from the same bases, forwards and backwards.
template <int R, class T> struct MirroredAddresses {
    T* base[R / 2 + 1];
    i64 up = 0, down;

    INLINE MirroredAddresses(T* first, i64 distance, i64 down) : down(down)
    {
        base[0] = first;
        unroll<R / 2>([&](auto i) INLINED {
            base[i + 1] = base[i] + distance;
            asm("" : "+r"(base[i + 1]));
        });
    }
    static constexpr bool is_mirrored(int p) { return 2 * p >= R; }
    INLINE T* operator[](int p) const { return is_mirrored(p) ? base[R - p] + down : base[p] + up; }
    INLINE void advance(i64 up_by, i64 down_by)
    {
        up += up_by, down += down_by;
        asm("" : "+r"(down));  // or the compiler would count bytes, which addresses can't have as an index
    }
};

// A predicate, and the complex numbers of a vector, from last to first.
INLINE svbool_t reversed(svbool_t active) { return by_precision(svrev_b64(active), svrev_b32(active), svrev_b16(active)); }
INLINE svfloat32_t reversed(svfloat32_t v) { return svreinterpret_f32(svrev(svreinterpret_u64(v))); }
INLINE svfloat16_t reversed(svfloat16_t v) { return svreinterpret_f16(svrev(svreinterpret_u32(v))); }
INLINE svfloat64_t reversed(svfloat64_t v)
{
    const svuint64_t from_last = svindex_u64(svcntd() - 1, -1);
    return svtbl(v, sveor_x(svptrue_b64(), from_last, 1));
}

// Complex numbers that lie R apart, from p on: their addresses, to which instructions can add a few places more. Half precision, whose
// lanes are too short for addresses, has indices.
template <int R> INLINE Index places(const Cpx* p)
{
    if constexpr (sizeof(Real) == 2) return Bits::index(0, R);
    const Index first = Bits::index(reinterpret_cast<u64>(p), R * sizeof(Cpx));
    if constexpr (Place::parts == 1) return first;
    return svzip1(first, svadd_x(svptrue_b64(), first, sizeof(Real)));
}
INLINE Vector load_from(const Cpx*, svuint64_t places, i64 more, svbool_t active)
{
    return Sve<Real>::same_bits(svld1_gather_offset_u64(active, places, more * sizeof(Cpx)));
}
INLINE void store_to(Cpx*, svuint64_t places, i64 more, svbool_t active, Vector v)
{
    svst1_scatter_offset(active, places, more * sizeof(Cpx), svreinterpret_u64(v));
}
INLINE Vector load_from(const Cpx* p, svuint32_t places, i64 more, svbool_t active)
{
    return Sve<Real>::same_bits(svld1_gather_index(active, reinterpret_cast<const u32*>(p + more), places));
}
INLINE void store_to(Cpx* p, svuint32_t places, i64 more, svbool_t active, Vector v)
{
    svst1_scatter_index(active, reinterpret_cast<u32*>(p + more), places, svreinterpret_u32(v));
}

// The places of the next vector.
template <int R> INLINE Index next(Index places) { return svadd_x(svptrue_b8(), places, R * (sizeof(Real) == 2 ? svcntw() : svcntb())); }

// Columns of R legs that lie one after the other, as many as a vector of 128 bits holds. To gather a leg of them takes a load for each.
// A plain load brings as many legs of one column, and in a square of such rows columns and legs change places.
constexpr int side = 16 / sizeof(Cpx);
template <int R> struct ColumnsInRows {
    const Cpx* column[side];

    // What follows the last column isn't read: the first one stands for it.
    INLINE ColumnsInRows(const Cpx* first, i64 columns)
    {
        unroll<side>([&](auto i) INLINED { column[i] = first + (i < columns ? i * R : 0); });
    }

    // Legs first, first+1, ... of all of them. Instructions reach 8 vectors back and 7 ahead.
    template <int first> INLINE void load(Registers<Vector, side> leg) const
    {
        constexpr int count = std::min(side, R - first), middle = 8 * side;
        const svbool_t active = count < side ? Sve<Real>::below(0, 2 * count) : Sve<Real>::all();
        unroll<side>([&](auto i) INLINED { leg[i] = svld1_vnum(active, &column[i][middle].re, (first - middle) / side); });
        constexpr int rounds = side / 2;
        unroll<rounds>([&](auto) INLINED {
            registers<Vector, side>([&](auto row) INLINED {
                unroll<side>([&](auto i) INLINED { row[i] = leg[i]; });
                unroll<side / 2>([&](auto i) INLINED {
                    const auto a = Bits::same_bits(row[i]), b = Bits::same_bits(row[i + side / 2]);
                    leg[2 * i] = Sve<Real>::same_bits(svzip1(a, b)), leg[2 * i + 1] = Sve<Real>::same_bits(svzip2(a, b));
                });
            });
        });
    }
};

// The outputs of a butterfly in the order of the direction.
template <int R, Direction D, class Factors, class Leg, class Put> INLINE void transform(Factors factors, Leg leg, Put put)
{
    transform<R, Form::fused, Vector>(leg, factors, [&](auto k, Vector y) INLINED {
        constexpr int place = D == Direction::forward ? k : (R - k) % R;
        put(Constant<place>(), y);
    });
}

// Calls body(twiddle), where twiddle(q) is the factor of leg q for a whole row of bins.
template <int R, class Body> INLINE void with_twiddles(const Cpx* twiddles, Body body)
{
    constexpr int most = by_precision(16, 16, 10);  // more would push legs out of the registers
    if constexpr (R > most) body([&](auto q) INLINED { return repeat(twiddles + q - 1); });
    else
        registers<Vector, R>([&](auto w) INLINED {
            unroll<R - 1>([&](auto i) INLINED { w[i + 1] = repeat(twiddles + i); });
            body([&](auto q) INLINED { return w[q]; });
        });
}

// ---- Backward: leg p of bin k is bin k + p*m of a spectrum of length R*m ----

// One spectrum, neighbouring bins. Bin 0 and the middle one of an even length are real, and what callers leave in the place of their
// imaginary parts is not read. They are in legs 0 and R/2 of bin 0, or in the middle leg of the last bin.
template <int R> void split_one(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 m = s->m, reals = s->m / 2 * 2 + 2, lanes = Sve<Real>::lanes();
    with_factors<Vector, nearest(R)>(Direction::backward, [&](auto factors) INLINED {
        MirroredAddresses<R, const Real> from(&in->re, 2 * m, 2 - lanes);
        Addresses<R - 1, const Real> twiddles(&s->twiddles->re, reals);
        Index to = places<R>(out);
        svbool_t not_read = Sve<Real>::below(0, 2);
        i64 left = reals - (m % 2 == 0);
        each_vector(reals, [&](svbool_t active) INLINED {
            const svbool_t mirrored = reversed(active);
            const auto leg = [&](auto p) INLINED {
                if constexpr (p == 0)
                    return svld1(svbic_z(active, active, svand_z(imaginary_lanes(), imaginary_lanes(), not_read)), from[p]);
                else if constexpr (2 * p == R) {
                    const svbool_t all_but_last =
                        svbic_z(mirrored, mirrored, svand_z(imaginary_lanes(), imaginary_lanes(), reversed(not_read)));
                    return conjugate(reversed(svld1(all_but_last, from[p])));
                } else if constexpr (2 * p + 1 == R) return svld1(Sve<Real>::below(0, left), from[p]);
                else if constexpr (2 * p < R) return svld1(active, from[p]);
                else return conjugate(reversed(svld1(mirrored, from[p])));
            };
            transform<R, Direction::backward>(factors, leg, [&](auto q, Vector y) INLINED {
                if constexpr (q > 0) y = times(y, svld1(active, twiddles[q - 1]));
                store_to(out, to, q, active, y);
            });
            from.advance(lanes, -lanes);
            twiddles.advance(lanes);
            to = next<R>(to);
            not_read = svpfalse();
            left -= lanes;
        });
    });
}

// Neighbouring spectra, bin by bin: rows that lie in_row reals apart. Real bins may be anywhere in a row, but only callers have some
// with imaginary parts that are not to be read.
template <int R, bool of_callers> void split_rows(const FftStage* s, const Cpx* in, Cpx* out, i64 in_row)
{
    const i64 m = s->m, row = 2 * s->l * s->together, lanes = Sve<Real>::lanes();
    with_factors<Vector, nearest(R)>(Direction::backward, [&](auto factors) INLINED {
        MirroredAddresses<R, const Real> from(&in->re, m * in_row, 0);
        Addresses<R, Real> to(&out->re, row);
        const Cpx* twiddles = s->twiddles;
        for (i64 k = 0; k <= m / 2; ++k, twiddles += R - 1) {
            const svbool_t not_first = k == 0 ? imaginary_lanes() : svpfalse();
            const svbool_t not_middle = 2 * k == R % 2 * m ? imaginary_lanes() : svpfalse();
            with_twiddles<R>(twiddles, [&](auto twiddle) INLINED {
                const i64 done = each_vector(row, [&](svbool_t active) INLINED {
                    const auto leg = [&](auto p) INLINED {
                        svbool_t read = active;
                        if constexpr (of_callers && p == 0) read = svbic_z(active, active, not_first);
                        else if constexpr (of_callers && p == R / 2) read = svbic_z(active, active, not_middle);
                        const Vector v = svld1(read, from[p]);
                        return from.is_mirrored(p) ? conjugate(v) : v;
                    };
                    transform<R, Direction::backward>(factors, leg, [&](auto q, Vector y) INLINED {
                        if constexpr (q > 0) y = times(y, twiddle(q));
                        svst1(active, to[q], y);
                    });
                    from.advance(lanes, lanes);
                    to.advance(lanes);
                });
                from.advance(in_row - done, -in_row - done);
                to.advance(R * row - done);
            });
        }
    });
}

// A bin is read when its parts are asked for: real part k in place k, imaginary part k in place R-k.
template <int R, class Load> struct BinsInMemory {
    Load load;  // of bin k

    INLINE Vector operator[](int place) const { return 2 * place <= R ? svget2(load(place), 0) : svget2(load(R - place), 1); }
};
template <int R, class Load> INLINE BinsInMemory<R, Load> bins_in_memory(Load load) { return {load}; }

// Spectra of the length of the radix become reals.
template <int R> void split_to_reals(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 lanes = Sve<Real>::lanes();
    Addresses<R / 2 + 1, const Real> from(&in->re, 2 * s->in_stride);
    Addresses<R, Real> to(&out->re, s->out_stride);
    const auto whole = [&](svbool_t active) INLINED {
        const auto bins = bins_in_memory<R>([&](int k) INLINED { return svld2(active, from[k]); });
        registers<Vector, R>(
            [&](auto x) INLINED { backward<Whole<R>, Vector>(bins, x, [&](i64 q, Vector y) INLINED { svst1(active, to[q], y); }); });
        from.advance(2 * lanes);
        to.advance(lanes);
    };
    each_columns<R>(s->together, whole, [&](svbool_t active_columns, svbool_t active_bins) INLINED {
        backward_few<R>(
            [&](int k) INLINED { return svld1(active_bins, from[k]); }, [&](int q, Vector y) INLINED { svst1(active_columns, to[q], y); });
    });
}

// ---- Forward: the same the other way round ----

// A bin is written as soon as it has both of its parts. The imaginary one comes last.
template <int R, class Store> struct BinsToMemory {
    Registers<Vector, R / 2 + 1> re;
    Store store;  // of bin k

    struct Place {
        const BinsToMemory& bins;
        int place;
        INLINE void operator=(Vector y) const
        {
            if (place == 0 || 2 * place == R) bins.store(place, y, Sve<Real>::zero());
            else if (2 * place < R) bins.re[place] = y;
            else bins.store(R - place, bins.re[R - place], y);
        }
    };
    INLINE Place operator[](int place) const { return {*this, place}; }
};

template <int R> void join_reals(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 lanes = Sve<Real>::lanes();
    Addresses<R, const Real> from(&in->re, s->in_stride);
    Addresses<R / 2 + 1, Real> to(&out->re, 2 * s->out_stride);
    const auto whole = [&](svbool_t active) INLINED {
        const auto store = [&](int k, Vector re, Vector im) INLINED { Reals::write(active, to[k], re, im); };
        registers<Vector, R / 2 + 1>([&](auto re) INLINED {
            const BinsToMemory<R, decltype(store)> bins = {re, store};
            registers<Vector, R>(
                [&](auto x) INLINED { forward<Whole<R>, Vector>([&](i64 q) INLINED { return svld1(active, from[q]); }, x, bins); });
        });
        from.advance(lanes);
        to.advance(2 * lanes);
    };
    each_columns<R>(s->together, whole, [&](svbool_t active_columns, svbool_t active_bins) INLINED {
        forward_few<R>([&](int q) INLINED { return svld1(active_columns, from[q]); },
            [&](int k, Vector bin) INLINED { svst1(active_bins, to[k], bin); });
    });
}

template <int R> void join_rows(const FftStage* s, const Cpx* in, Cpx* out, i64 out_row)
{
    const i64 l = s->l, row = 2 * s->m * s->together, lanes = Sve<Real>::lanes();
    with_factors<Vector, nearest(R)>(Direction::forward, [&](auto factors) INLINED {
        Addresses<R, const Real> from(&in->re, row);
        MirroredAddresses<R, Real> to(&out->re, l * out_row, 0);
        const Cpx* twiddles = s->twiddles;
        for (i64 k = 0; k <= l / 2; ++k, twiddles += R - 1)
            with_twiddles<R>(twiddles, [&](auto twiddle) INLINED {
                const i64 done = each_vector(row, [&](svbool_t active) INLINED {
                    const auto leg = [&](auto q) INLINED {
                        const Vector v = svld1(active, from[q]);
                        if constexpr (q > 0) return times(v, twiddle(q));
                        else return v;
                    };
                    transform<R, Direction::forward>(
                        factors, leg, [&](auto p, Vector y) INLINED { svst1(active, to[p], to.is_mirrored(p) ? conjugate(y) : y); });
                    from.advance(lanes);
                    to.advance(lanes, lanes);
                });
                from.advance(R * row - done);
                to.advance(out_row - done, -out_row - done);
            });
    });
}

inline void clear_imaginary(Cpx* bins, i64 count)
{
    Real* to = &bins->re;
    each_vector(2 * count, [&](svbool_t active) INLINED {
        svst1(svand_z(active, active, imaginary_lanes()), to, Sve<Real>::zero());
        to += Sve<Real>::lanes();
    });
}

template <int R> void join_to_neighbours(const FftStage* s, const Cpx* in, Cpx* out)
{
    const i64 n = R * s->l;
    join_rows<R>(s, in, out, 2 * s->out_stride);
    clear_imaginary(out, s->together);
    if (n % 2 == 0) clear_imaginary(out + n / 2 * s->out_stride, s->together);
}

template <int R, bool in_squares> void join_to_one(const FftStage* s, const Cpx* in, Cpx* out)
{
    constexpr bool single = in_squares && side == 1;  // a column fills the vector
    const i64 l = s->l, reals = s->l / 2 * 2 + 2, lanes = Sve<Real>::lanes();
    with_factors<Vector, nearest(R)>(Direction::forward, [&](auto factors) INLINED {
        MirroredAddresses<R, Real> to(&out->re, 2 * l, 2 - lanes);
        Addresses<R - 1, const Real> twiddles(&s->twiddles->re, reals);
        Index from = places<R>(in);
        i64 left = reals / 2;
        each_vector(reals, [&](svbool_t active) INLINED {
            const ColumnsInRows<R> columns(in + (reals / 2 - left) * R, left);
            const svbool_t mirrored = reversed(active);
            registers<Vector, side>([&](auto square) INLINED {
                const auto load = [&](auto q) INLINED {
                    if constexpr (!in_squares) return load_from(in, from, q, active);
                    else {
                        if constexpr (q % side == 0) columns.template load<q>(square);
                        return square[q % side];
                    }
                };
                const auto leg = [&](auto q) INLINED {
                    if constexpr (q > 0) return times(load(q), svld1(active, twiddles[q - 1]));
                    else return load(q);
                };
                transform<R, Direction::forward>(factors, leg, [&](auto p, Vector y) INLINED {
                    if constexpr (to.is_mirrored(p)) svst1(mirrored, to[p], single ? conjugate(y) : reversed(conjugate(y)));
                    else svst1(active, to[p], y);
                });
            });
            to.advance(lanes, -lanes);
            twiddles.advance(lanes);
            from = next<R>(from);
            left -= side;
        });
    });
    out[0].im = 0;
    if (R * l % 2 == 0) out[R * l / 2].im = 0;
}

}  // namespace

template <int R, Direction D> void RealStages<R, D>::real_end(const FftStage* s, const Cpx* in, Cpx* out)
{
    if constexpr (D == Direction::forward) join_reals<R>(s, in, out);
    else split_to_reals<R>(s, in, out);
}
template <int R, Direction D> void RealStages<R, D>::middle(const FftStage* s, const Cpx* in, Cpx* out) requires(takes_bins(R))
{
    if constexpr (D == Direction::forward) join_rows<R>(s, in, out, 2 * s->m * s->together);
    else split_rows<R, false>(s, in, out, 2 * s->l * s->together);
}
template <int R, Direction D> void RealStages<R, D>::complex_end(const FftStage* s, const Cpx* in, Cpx* out) requires(takes_bins(R))
{
    if constexpr (D == Direction::backward) split_one<R>(s, in, out);
    else if (svcntb() == 16) join_to_one<R, true>(s, in, out);
    else join_to_one<R, false>(s, in, out);
}
template <int R, Direction D>
void RealStages<R, D>::complex_end_of_neighbours(const FftStage* s, const Cpx* in, Cpx* out) requires(takes_bins(R))
{
    if constexpr (D == Direction::forward) join_to_neighbours<R>(s, in, out);
    else split_rows<R, true>(s, in, out, 2 * s->in_stride);
}

}  // namespace VFFT

#define COMPILE_CODELETS(radix)                                        \
    template struct VFFT::RealStages<radix, VFFT::Direction::forward>; \
    template struct VFFT::RealStages<radix, VFFT::Direction::backward>;

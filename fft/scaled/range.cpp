#include "fft/scaled/range.hpp"

#include "fft/codelets/complex/wide.hpp"
#include "fft/codelets/passes/vectors.hpp"

namespace VFFT {
namespace {

using Bits = std::uint16_t;  // of a half; without its sign they grow with the number
using Magnitudes = svuint16_t;

template <class T> const Bits* bits(const T* x) { return reinterpret_cast<const Bits*>(x); }

constexpr Bits no_sign = 0x7fff;
INLINE Magnitudes larger(Magnitudes most, svbool_t active, const Bits* x, Magnitudes mask)
{
    return svmax_x(svptrue_b16(), most, svand_x(svptrue_b16(), svld1(active, x), mask));
}

// ---- The powers ----

// A sum of numbers below 2^a stays below 2^(a + bits of the length), which is brought to 2^14: complex factors add half a bit. Infinities
// and NaN count as the largest number.
INLINE svint16_t choose_exponents(Magnitudes largest, i64 length)
{
    const svbool_t all = svptrue_b16();
    if (length == 1) return svdup_s16(0);
    const int bits_of_length = 64 - __builtin_clzll(length);
    const svuint16_t exponent = svmin_x(all, svlsr_x(all, largest, 10), 30);             // a + 14, if that is above 0; from there on
    const svuint16_t zeros = svmax_x(all, svclz_x(all, svreinterpret_s16(largest)), 6);  // each leading zero after the sixth is one less
    return svreinterpret_s16(svadd_x(all, svsub_x(all, zeros, exponent), 22 - bits_of_length));
}

INLINE svfloat32_t way_down(svint32_t exponents)
{
    return svreinterpret_f32(svlsl_x(svptrue_b32(), svsubr_x(svptrue_b32(), exponents, 127), 23));
}

// Sets the powers of `count` transforms from t on, whose parts the lanes belong to.
template <class T> INLINE void set_powers(Magnitudes largest, i64 t, i64 count, i64 length, Powers powers)
{
    const svbool_t all = svptrue_b16();
    const i64 lanes = svcntw();
    if constexpr (parts<T> == 2) largest = svmax_x(all, largest, svreinterpret_u16(svrevh_x(svptrue_b32(), svreinterpret_u32(largest))));
    const svint16_t up = choose_exponents(largest, length);
    svst1(Sve<Real>::below(0, count * parts<T>), powers.up + t * parts<T>, up);
    if constexpr (parts<T> == 2)
        svst1(Sve<float>::below(0, count), powers.down + t, way_down(svasr_x(svptrue_b32(), svreinterpret_s32(up), 16)));
    else {
        svst1(Sve<float>::below(0, count), powers.down + t, way_down(svunpklo(up)));
        svst1(Sve<float>::below(lanes, count), powers.down + t + lanes, way_down(svunpkhi(up)));
    }
}

// The largest number of each neighbour is found in one way down the columns, with the largest so far in registers.
template <class T> void choose_for_neighbours(const T* x, const ScaledBatch& batch, i64 length, Ends ends, Powers powers)
{
    const i64 lanes = svcnth(), count = batch.transforms.n, rows = batch.pieces.n, row = batch.pieces.is * parts<T>;
    const i64 last = ends == Ends::real && length % 2 == 0 ? length / 2 : rows;
    const Magnitudes all = svdup_u16(no_sign), at_ends = ends == Ends::real ? svreinterpret_u16(svdup_u32(no_sign)) : all;
    each_group<Real>(count * parts<T>, [&](auto V, svbool_t active, i64 k) INLINED {
        registers<Magnitudes, V>([&](auto most) INLINED {
            unroll<V>([&](auto v) INLINED { most[v] = svdup_u16(0); });
            const Bits* column = bits(x) + k;
            const auto search = [&](i64 j, i64 end, Magnitudes mask) INLINED {
                for (; j < end; ++j, column += row)
                    unroll<V>([&](auto v) INLINED { most[v] = larger(most[v], active, column + v * lanes, mask); });
            };
            search(0, 1, at_ends), search(1, last, all), search(last, rows, at_ends);
            unroll<V>([&](auto v) INLINED {
                const i64 t = (k + v * lanes) / parts<T>;
                set_powers<T>(most[v], t, count - t, length, powers);
            });
        });
    });
}

// The largest one of a row's pieces, which lie `apart`, from element `first` on. Element 0 counts too.
INLINE Bits find_largest(const Bits* piece, i64 first, i64 end, i64 pieces, i64 apart)
{
    const i64 lanes = svcnth();
    const svbool_t all = svptrue_b16();
    const Magnitudes mask = svdup_u16(no_sign);
    Magnitudes largest = svdup_u16(*piece & no_sign);
    for (i64 j = 0; j < pieces; ++j, piece += apart) {
        i64 k = first;
        if (k + 4 * lanes <= end)
            registers<Magnitudes, 4>([&](auto most) INLINED {
                unroll<4>([&](auto v) INLINED { most[v] = largest; });
                for (; k + 4 * lanes <= end; k += 4 * lanes)
                    unroll<4>([&](auto v) INLINED { most[v] = larger(most[v], all, piece + k + v * lanes, mask); });
                largest = svmax_x(all, svmax_x(all, most[0], most[1]), svmax_x(all, most[2], most[3]));
            });
        for (; k < end; k += lanes) largest = larger(largest, Sve<Real>::below(k, end), piece + k, mask);
    }
    return svmaxv(all, largest);
}

// Powers are computed for a vector of rows at once. Until then the largest number of each row waits where its powers will be.
template <class T> void choose_for_rows(const T* x, const ScaledBatch& batch, i64 length, Ends ends, Powers powers)
{
    const auto [rows, pieces, piece] = batch;
    const i64 first = ends == Ends::real ? 2 : 0, end = ends == Ends::real ? length + 1 : piece * parts<T>;
    Bits* const largest = reinterpret_cast<Bits*>(powers.up);
    for (i64 t = 0; t < rows.n; ++t, x += rows.is) {
        const Bits own = find_largest(bits(x), first, end, pieces.n, pieces.is * parts<T>);
        unroll<parts<T>>([&](auto part) INLINED { largest[t * parts<T> + part] = own; });
    }
    const i64 together = svcnth() / parts<T>;
    for (i64 t = 0; t < rows.n; t += together) {
        const svbool_t active = Sve<Real>::below(t * parts<T>, rows.n * parts<T>);
        set_powers<T>(svld1(active, largest + t * parts<T>), t, rows.n - t, length, powers);
    }
}

// ---- The way in and out ----

INLINE svint16_t repeat(std::int16_t exponent) { return svdup_s16(exponent); }
INLINE svfloat32_t repeat(float factor) { return svdup_f32(factor); }

// Calls step(active, i, o, power) for one vector after the other, of elements that are read from i on and written from o on. A number
// has `width` of them. Neighbours have powers of their own, the numbers of a piece share one.
template <class Lane, class Power, class Step> INLINE void each_vector(const ScaledBatch& batch, i64 width, const Power* powers, Step step)
{
    const auto [transforms, pieces, piece] = batch;
    const i64 lanes = Sve<Lane>::lanes();
    if (batch.has_neighbours())
        each_group<Lane>(transforms.n * width, [&](auto V, svbool_t active, i64 k) INLINED {
            registers<decltype(repeat(*powers)), V>([&](auto power) INLINED {
                unroll<V>([&](auto v) INLINED { power[v] = svld1(active, powers + k + v * lanes); });
                for (i64 j = 0, i = k, o = k; j < pieces.n; ++j, i += pieces.is * width, o += pieces.os * width)
                    unroll<V>([&](auto v) INLINED { step(active, i + v * lanes, o + v * lanes, power[v]); });
            });
        });
    else if (pieces.n == 1 && piece * width <= 4 * lanes)  // the first vector of all of them, then the next one
        for (i64 k = 0; k < piece * width; k += lanes) {
            const svbool_t active = Sve<Lane>::below(k, piece * width);
            for (i64 t = 0, i = k, o = k; t < transforms.n; ++t, i += transforms.is * width, o += transforms.os * width)
                step(active, i, o, repeat(powers[t * width]));
        }
    else
        for (i64 t = 0, in = 0, out = 0; t < transforms.n; ++t, in += transforms.is * width, out += transforms.os * width) {
            const auto power = repeat(powers[t * width]);
            for (i64 j = 0, i = in, o = out; j < pieces.n; ++j, i += pieces.is * width, o += pieces.os * width)
                each_vector<Lane>(piece * width, [&](svbool_t active, i64 k) INLINED { step(active, i + k, o + k, power); });
        }
}

// Two reals of a piece go through a lane like the parts of a complex number. Two alone would become a piece of one number, as only
// neighbours have it.
bool can_pair(const ScaledBatch& batch)
{
    const auto is_even = [](const ScaledBatch::Loop& loop) { return loop.n == 1 || (loop.is % 2 == 0 && loop.os % 2 == 0); };
    return batch.piece > 2 && batch.piece % 2 == 0 && is_even(batch.transforms) && is_even(batch.pieces);
}
ScaledBatch pair(const ScaledBatch& batch)
{
    const auto [transforms, pieces, piece] = batch;
    return {{transforms.n, transforms.is / 2, transforms.os / 2}, {pieces.n, pieces.is / 2, pieces.os / 2}, piece / 2};
}

// A number in each lane of 32 bits.
INLINE svuint32_t load_numbers(svbool_t active, const Real* x) { return svld1uh_u32(active, bits(x)); }
INLINE svuint32_t load_numbers(svbool_t active, const Cpx* x) { return svld1(active, reinterpret_cast<const u32*>(x)); }

template <class T> INLINE void widen_batch(const T* in, const ScaledBatch& batch, Powers powers, Widened<T>* out)
{
    each_vector<float>(batch, 1, powers.down, [&](svbool_t active, i64 i, i64 o, svfloat32_t factors) INLINED {
        store_wide(active, load_numbers(active, in + i), factors, out + o);
    });
}

}  // namespace

template <class T> void choose_powers(const T* x, const ScaledBatch& batch, i64 length, Ends ends, Powers powers)
{
    if (batch.has_neighbours()) choose_for_neighbours(x, batch, length, ends, powers);
    else choose_for_rows(x, batch, length, ends, powers);
}

template <class T> void narrow(const T* in, const ScaledBatch& batch, Powers powers, T* out)
{
    const Real* const x = reinterpret_cast<const Real*>(in);
    Real* const y = reinterpret_cast<Real*>(out);
    each_vector<Real>(batch, parts<T>, powers.up, [&](svbool_t active, i64 i, i64 o, svint16_t exponents) INLINED {
        svst1(active, y + o, svscale_x(svptrue_b16(), svld1(active, x + i), exponents));
    });
}

template <class T> void widen(const T* in, const ScaledBatch& batch, Powers powers, Widened<T>* out)
{
    if constexpr (std::is_same_v<T, Real>)
        if (can_pair(batch)) return widen(reinterpret_cast<const Cpx*>(in), pair(batch), powers, reinterpret_cast<WideCpx*>(out));
    widen_batch(in, batch, powers, out);
}

void choose_powers(const Cpx* x, i64 n, Powers powers)
{
    set_powers<Cpx>(svdup_u16(find_largest(bits(x), 0, 2 * n, 1, 0)), 0, 1, n, powers);
}

float narrow(const Cpx* in, i64 n, Cpx* out)
{
    const Real* const x = &in->re;
    Magnitudes largest = svdup_u16(0);
    const auto each = [=](auto step) INLINED { each_vector<Real, 2>(2 * n, step); };
    each([&](svbool_t active, i64 k) INLINED { largest = larger(largest, active, bits(x) + k, svdup_u16(no_sign)); });
    const svint16_t up = choose_exponents(svdup_u16(svmaxv(svptrue_b16(), largest)), n);
    each([&](svbool_t active, i64 k) INLINED { svst1(active, &out->re + k, svscale_x(svptrue_b16(), svld1(active, x + k), up)); });
    return svlastb(svptrue_b32(), way_down(svunpklo(up)));
}

void widen(const Cpx* in, i64 n, float factor, WideCpx* out)
{
    const svfloat32_t factors = svdup_f32(factor);
    each_vector<float, 2>(n, [&](svbool_t active, i64 k) INLINED { store_wide(active, load_numbers(active, in + k), factors, out + k); });
}

template void choose_powers(const Real*, const ScaledBatch&, i64, Ends, Powers);
template void choose_powers(const Cpx*, const ScaledBatch&, i64, Ends, Powers);
template void narrow(const Real*, const ScaledBatch&, Powers, Real*);
template void narrow(const Cpx*, const ScaledBatch&, Powers, Cpx*);
template void widen(const Real*, const ScaledBatch&, Powers, float*);
template void widen(const Cpx*, const ScaledBatch&, Powers, WideCpx*);

}  // namespace VFFT

#include "fft/codelets/passes/r2r.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "fft/codelets/passes/blocks.hpp"

namespace VFFT {
namespace {

// The half build rounds transforms of types II to IV only when it stores them.
using Wide = std::conditional_t<sizeof(Real) == 2, float, Real>;
using B = Blocks<Real>;
using W = Blocks<Wide>;
using V = W::V;

// Calls body with the wave as a constant.
template <class Body> INLINE void choose(Wave wave, Body body)
{
    if (wave == Wave::sine) body(std::true_type());
    else body(std::false_type());
}

template <bool yes> INLINE V negative_if(V v)
{
    if constexpr (yes) return svneg_x(W::all(), v);
    else return v;
}

// (re + i im) (c - i s), or the conjugate of that, which is its own inverse.
template <bool conjugate = true> INLINE void turn(V& re, V& im, V c, V s)
{
    const V turned = W::fma(W::mul(re, c), im, s);
    if constexpr (conjugate) im = W::fms(W::mul(re, s), im, c);
    else im = W::fms(W::mul(im, c), re, s);
    re = turned;
}

void copy_real_bins(const Cpx* spectrum, Real* out, i64 n)
{
    out[0] = spectrum[0].re;
    if (n % 2 == 0) out[n / 2] = spectrum[n / 2].re;
}

void write_real_bins(const Real* in, Cpx* spectrum, i64 n)
{
    spectrum[0] = {in[0], 0};
    if (n % 2 == 0) spectrum[n / 2] = {in[n / 2], 0};
}

}  // namespace

void spectrum_to_halfcomplex(const Cpx* spectrum, Real* out, i64 n)
{
    copy_real_bins(spectrum, out, n);
    B::each(1, (n - 1) / 2, [&](i64 k, i64 count) INLINED {
        B::V re, im;
        B::read(spectrum + k, count, re, im);
        B::write(out + k, count, re);
        B::write_back(out + n - k, count, im);
    });
}

void spectrum_to_hartley(const Cpx* spectrum, Real* out, i64 n)
{
    copy_real_bins(spectrum, out, n);
    B::each(1, (n - 1) / 2, [&](i64 k, i64 count) INLINED {
        B::V re, im;
        B::read(spectrum + k, count, re, im);
        B::write(out + k, count, B::sub(re, im));
        B::write_back(out + n - k, count, B::add(re, im));
    });
}

void hartley_to_spectrum(const Real* in, Cpx* spectrum, i64 n)
{
    write_real_bins(in, spectrum, n);
    B::each(1, (n - 1) / 2, [&](i64 k, i64 count) INLINED {
        const B::V up = B::read(in + k, count), down = B::read_back(in + n - k, count);
        B::write(spectrum + k, count, B::half(B::add(down, up)), B::half(B::sub(down, up)));
    });
}

void halfcomplex_to_spectrum(const Real* in, Cpx* spectrum, i64 n)
{
    write_real_bins(in, spectrum, n);
    B::each(1, (n - 1) / 2,
        [&](i64 k, i64 count) INLINED { B::write(spectrum + k, count, B::read(in + k, count), B::read_back(in + n - k, count)); });
}

void mirror_samples(Wave wave, const Real* in, Real* out, i64 n)
{
    choose(wave, [&](auto sine) INLINED {
        const i64 half = sine ? n + 1 : n - 1;  // of the length with the mirror image
        if (sine) out[0] = out[half] = 0;
        else out[0] = in[0], out[half] = in[half];
        const Real* const inner = sine ? in : in + 1;
        B::each(1, half - 1, [&](i64 j, i64 count) INLINED {
            const B::V v = B::read(inner + j - 1, count);
            B::write(out + j, count, v);
            B::write_back(out + 2 * half - j, count, sine ? svneg_x(B::all(), v) : v);
        });
    });
}

void take_real_or_imaginary(Wave wave, const Cpx* spectrum, Real* out, i64 n)
{
    choose(wave, [&](auto sine) INLINED {
        B::each(0, n - 1, [&](i64 k, i64 count) INLINED {
            B::V re, im;
            B::read(spectrum + k + sine, count, re, im);
            B::write(out + k, count, sine ? svneg_x(B::all(), im) : re);
        });
    });
}

void sort_samples(Wave wave, const Real* in, Real* out, i64 n)
{
    choose(wave, [&](auto sine) INLINED {
        W::each(0, n / 2 - 1, [&](i64 j, i64 count) INLINED {
            V even, odd;
            W::read(reinterpret_cast<const Cpx*>(in) + j, count, even, odd);
            W::write(out + j, count, even);
            W::write_back(out + n - 1 - j, count, negative_if<sine>(odd));
        });
    });
    if (n % 2) out[n / 2] = in[n - 1];
}

void unsort_samples(Wave wave, const Real* in, Real* out, i64 n)
{
    choose(wave, [&](auto sine) INLINED {
        W::each(0, n / 2 - 1, [&](i64 j, i64 count) INLINED {
            const V even = W::read(in + j, count), odd = W::read_back(in + n - 1 - j, count);
            W::write(reinterpret_cast<Cpx*>(out) + j, count, even, negative_if<sine>(odd));
        });
    });
    if (n % 2) out[n - 1] = in[n / 2];
}

// Reversed, a result keeps its pairs k and n-k: they change places and lie one place further down.
void rotate_out(Wave wave, const Cpx* spectrum, Real* out, const Cpx* doubled_roots, i64 n)
{
    choose(wave, [&](auto sine) INLINED {
        out[sine ? n - 1 : 0] = 2 * spectrum[0].re;
        if (n % 2 == 0) out[n / 2 - sine] = doubled_roots[n / 2].re * spectrum[n / 2].re;
        W::each(1, (n - 1) / 2, [&](i64 k, i64 count) INLINED {
            V re, im, c, s;
            W::read(spectrum + k, count, re, im);
            W::read(doubled_roots + k, count, c, s);
            turn(re, im, c, s);
            W::write(out + k - sine, count, sine ? im : re);
            W::write_back(out + n - k - sine, count, sine ? re : im);
        });
    });
}

void rotate_in(Wave wave, const Real* in, Cpx* spectrum, const Cpx* roots, i64 n)
{
    choose(wave, [&](auto sine) INLINED {
        spectrum[0] = {in[sine ? n - 1 : 0], 0};
        if (n % 2 == 0) spectrum[n / 2] = {Real(2 * roots[n / 2].re * in[n / 2 - sine]), 0};
        W::each(1, (n - 1) / 2, [&](i64 k, i64 count) INLINED {
            const V first = W::read(in + k - sine, count), last = W::read_back(in + n - k - sine, count);
            V re = sine ? last : first, im = sine ? first : last, c, s;
            W::read(roots + k, count, c, s);
            turn(re, im, c, s);
            W::write(spectrum + k, count, re, im);
        });
    });
}

// Type IV of even length: number j lies in the reals 2j and n-1-2j, so numbers j and n/2-1-j fill a pair of neighbours at either
// end. Backwards, as sine transforms take the samples, real and imaginary parts change places.
void pair_ends_in(Wave wave, const Real* in, Cpx* z, const Cpx* roots, i64 n)
{
    const Cpx* const pairs = reinterpret_cast<const Cpx*>(in);
    const i64 last = n / 2 - 1;
    choose(wave, [&](auto sine) INLINED {
        W::each(0, last / 2, [&](i64 j, i64 count) INLINED {
            V a_even, a_odd, b_even, b_odd, c, s;
            W::read(pairs + j, count, a_even, a_odd);
            W::read_back(pairs + last - j, count, b_even, b_odd);
            V ar = sine ? b_odd : a_even, ai = sine ? a_even : b_odd, br = sine ? a_odd : b_even, bi = sine ? b_even : a_odd;
            W::read(roots + j, count, c, s);
            turn<false>(ar, ai, c, s);
            W::read_back(roots + last - j, count, c, s);
            turn<false>(br, bi, c, s);
            W::write(z + j, count, ar, ai);
            W::write_back(z + last - j, count, br, bi);
        });
    });
}

void pair_ends_out(Wave wave, const Cpx* z, Real* out, const Cpx* doubled_roots, i64 n)
{
    Cpx* const pairs = reinterpret_cast<Cpx*>(out);
    const i64 last = n / 2 - 1;
    choose(wave, [&](auto sine) INLINED {
        W::each(0, last / 2, [&](i64 j, i64 count) INLINED {
            V ar, ai, br, bi, c, s;
            W::read(z + j, count, ar, ai);
            W::read_back(z + last - j, count, br, bi);
            W::read(doubled_roots + j, count, c, s);
            turn(ar, ai, c, s);
            W::read_back(doubled_roots + last - j, count, c, s);
            turn(br, bi, c, s);
            W::write(pairs + j, count, ar, negative_if<sine>(bi));
            W::write_back(pairs + last - j, count, br, negative_if<sine>(ai));
        });
    });
}

// Calls body(j, j % 4) for all j below count, four at a time, so that what depends on the second number stays in registers.
template <class Body> INLINE void by_fours(i64 count, Body body)
{
    i64 j = 0;
    for (; j + 4 <= count; j += 4) unroll<4>([&](auto i) INLINED { body(j + i, i); });
    unroll<3>([&](auto i) INLINED {
        if (j + i < count) body(j + i, i);
    });
}

// With x continued as the waves are, place j takes sample (n-1)/2 + 4j. Through each quarter of a period that is a run of samples: forward,
// backward and negated, forward and negated, backward, and at last forward again up to the first one.
void permute_samples(Wave wave, const Real* in, Real* out, i64 n)
{
    i64 place = n / 2;
    for (int quarter = 0; quarter < 5; ++quarter) {
        const bool backward = (quarter % 2 == 1) != (wave == Wave::sine), negated = quarter == 1 || quarter == 2;
        const i64 count = ((quarter < 4 ? n : n / 2) - place + 3) / 4;
        const auto copy = [&](const Real* from, auto step) INLINED {
            if (negated) by_fours(count, [&](i64 j, int) INLINED { out[j] = -from[j * step]; });
            else by_fours(count, [&](i64 j, int) INLINED { out[j] = from[j * step]; });
        };
        if (backward) copy(in + n - 1 - place, std::integral_constant<int, -4>());
        else copy(in + place, std::integral_constant<int, 4>());
        out += count;
        place += 4 * count - n;
    }
}

// Result k comes from bin 2k + 1, of which the stored half has the odd ones upwards, its mirror image the others downwards, and then the
// even ones in the same way. Of real and imaginary part, one changes its sign from each result to the next.
void permute_spectrum(Wave wave, const Cpx* spectrum, Real* out, i64 n)
{
    const auto factor = [](i64 t) { return t % 4 < 2 ? Wide(1.4142135623730951) : Wide(-1.4142135623730951); };
    const auto take = [&](i64 from, i64 to, const Cpx* bins, auto step) INLINED {  // the results from..to-1; backwards, bins are conjugated
        Wide re[4], im[4];
        for (i64 i = 0; i < 4; ++i) {
            const bool negated = wave == Wave::sine && (from + i) % 2;
            re[i] = factor(from + i + 1 + 2 * negated), im[i] = factor(from + i + 2 * (negated != (step < 0)));
        }
        by_fours(to - from, [&](i64 j, int i) INLINED {
            const Cpx x = bins[j * step];
            out[from + j] = std::fma(im[i], Wide(x.im), re[i] * Wide(x.re));
        });
    };
    constexpr std::integral_constant<int, 2> up;
    constexpr std::integral_constant<int, -2> down;
    const i64 middle = n / 2, odd = (middle + 1) / 2, even = middle + 1 + middle / 2;  // result `middle` is bin 0
    take(0, odd, spectrum + 1, up);
    take(odd, middle, spectrum + n - 1 - 2 * odd, down);
    take(middle, even, spectrum, up);
    take(even, n, spectrum + 2 * n - 1 - 2 * even, down);
}

}  // namespace VFFT

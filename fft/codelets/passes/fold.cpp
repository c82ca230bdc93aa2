// The passes that make one complex transform do for real ones: of half the length for one sequence, of the same length for two.
//
// Bins k and n-k depend on each other alone, so a pass takes a block from each end at once and reads both before it writes. The
// middle bin, if there is one, is its own partner and gets the same value twice.
#include "fft/codelets/passes/fold.hpp"
#include "fft/codelets/passes/blocks.hpp"

namespace VFFT {
namespace {

using B = Blocks<Real>;
using V = B::V;

// With w[k] = exp(-2 pi i k/n):  z[k] = (X[k] + conj X[m-k]) + i conj(w[k]) (X[k] - conj X[m-k])
template <bool lower_half> INLINE void fold_bins(const Cpx* spectrum, Cpx* z, const Cpx* roots, i64 m)
{
    const Real first = spectrum[0].re, last = spectrum[m].re;
    B::each(1, m / 2, [&](i64 k, i64 count) INLINED {
        V ar, ai, br = Sve<Real>::zero(), bi = br, wr, wi;
        B::read(spectrum + k, count, ar, ai);
        if constexpr (!lower_half) B::read_back(spectrum + m - k, count, br, bi);
        B::read(roots + k - 1, count, wr, wi);
        const V even_re = B::add(ar, br), even_im = B::sub(ai, bi), odd_re = B::sub(ar, br), odd_im = B::add(ai, bi);
        const V rotated_re = B::fma(B::mul(odd_re, wr), odd_im, wi), rotated_im = B::fms(B::mul(odd_im, wr), odd_re, wi);
        B::write(z + k, count, B::sub(even_re, rotated_im), B::add(even_im, rotated_re));
        B::write_back(z + m - k, count, B::add(even_re, rotated_im), B::sub(rotated_re, even_im));
    });
    z[0] = {Real(first + last), Real(first - last)};
}

}  // namespace

void fold(const Cpx* spectrum, Cpx* z, const Cpx* roots, i64 m) { fold_bins<false>(spectrum, z, roots, m); }
void fold_lower_half(const Cpx* spectrum, Cpx* z, const Cpx* roots, i64 m) { fold_bins<true>(spectrum, z, roots, m); }

// X[k] = ((z[k] + conj z[m-k]) - i w[k] (z[k] - conj z[m-k])) / 2
void unfold(const Cpx* z, Cpx* spectrum, const Cpx* halved_roots, i64 m)
{
    const Cpx first = z[0];
    B::each(1, m / 2, [&](i64 k, i64 count) INLINED {
        V ar, ai, br, bi, wr, wi;
        B::read(z + k, count, ar, ai);
        B::read_back(z + m - k, count, br, bi);
        B::read(halved_roots + k - 1, count, wr, wi);
        const V even_re = B::half(B::add(ar, br)), even_im = B::half(B::sub(ai, bi)), odd_re = B::add(ai, bi), odd_im = B::sub(br, ar);
        const V rotated_re = B::fms(B::mul(odd_re, wr), odd_im, wi), rotated_im = B::fma(B::mul(odd_re, wi), odd_im, wr);
        B::write(spectrum + k, count, B::add(even_re, rotated_re), B::add(even_im, rotated_im));
        B::write_back(spectrum + m - k, count, B::sub(even_re, rotated_re), B::sub(rotated_im, even_im));
    });
    spectrum[0] = {Real(first.re + first.im), 0};
    spectrum[m] = {Real(first.re - first.im), 0};
}

void pair_samples(const Real* x, const Real* y, Cpx* z, i64 n)
{
    B::each(0, n - 1, [&](i64 j, i64 count) INLINED { B::write(z + j, count, B::read(x + j, count), B::read(y + j, count)); });
}

void part_samples(const Cpx* z, Real* x, Real* y, i64 n)
{
    B::each(0, n - 1, [&](i64 j, i64 count) INLINED {
        V re, im;
        B::read(z + j, count, re, im);
        B::write(x + j, count, re);
        B::write(y + j, count, im);
    });
}

// z[k] = X[k] + i Y[k]
void pair_bins(const Cpx* x, const Cpx* y, Cpx* z, i64 n)
{
    z[0] = {x[0].re, y[0].re};
    B::each(1, n / 2, [&](i64 k, i64 count) INLINED {
        V xr, xi, yr, yi;
        B::read(x + k, count, xr, xi);
        B::read(y + k, count, yr, yi);
        B::write(z + k, count, B::sub(xr, yi), B::add(xi, yr));
        B::write_back(z + n - k, count, B::add(xr, yi), B::sub(yr, xi));
    });
}

// X[k] = (z[k] + conj z[n-k]) / 2 and Y[k] = (z[k] - conj z[n-k]) / 2i
void part_bins(const Cpx* z, Cpx* x, Cpx* y, i64 n)
{
    x[0] = {z[0].re, 0}, y[0] = {z[0].im, 0};
    B::each(1, n / 2, [&](i64 k, i64 count) INLINED {
        V ar, ai, br, bi;
        B::read(z + k, count, ar, ai);
        B::read_back(z + n - k, count, br, bi);
        B::write(x + k, count, B::half(B::add(ar, br)), B::half(B::sub(ai, bi)));
        B::write(y + k, count, B::half(B::add(ai, bi)), B::half(B::sub(br, ar)));
    });
}

// Columns go from top to bottom a vector at a time, whose predicate then is the same for all bins.
void pair_columns(const Cpx* spectra, Cpx* z, i64 n, i64 pairs, i64 stride)
{
    B::each(0, pairs - 1, [&](i64 t, i64 count) INLINED {
        const Cpx* from = spectra + 2 * t;
        Cpx *first = z + t, *last = z + n * pairs + t;
        V xr, xi, yr, yi;
        const auto pair_real_bin = [&](const Cpx* bin, Cpx* to) INLINED {
            B::read_pairs(bin, count, xr, xi, yr, yi);
            B::write(to, count, xr, yr);
        };
        pair_real_bin(from, first);
        if (n % 2 == 0) pair_real_bin(from + n / 2 * stride, first + n / 2 * pairs);
        for (i64 k = 1; k <= (n - 1) / 2; ++k) {
            B::read_pairs(from += stride, count, xr, xi, yr, yi);
            B::write(first += pairs, count, B::sub(xr, yi), B::add(xi, yr));
            B::write(last -= pairs, count, B::add(xr, yi), B::sub(yr, xi));
        }
    });
}

void part_columns(const Cpx* z, Cpx* spectra, i64 n, i64 pairs, i64 stride)
{
    B::each(0, pairs - 1, [&](i64 t, i64 count) INLINED {
        const Cpx *first = z + t, *last = z + n * pairs + t;
        Cpx* to = spectra + 2 * t;
        V ar, ai, br, bi;
        const auto part_real_bin = [&](const Cpx* from, Cpx* bin) INLINED {
            B::read(from, count, ar, ai);
            B::write_pairs(bin, count, ar, Sve<Real>::zero(), ai, Sve<Real>::zero());
        };
        part_real_bin(first, to);
        if (n % 2 == 0) part_real_bin(first + n / 2 * pairs, to + n / 2 * stride);
        for (i64 k = 1; k <= (n - 1) / 2; ++k) {
            B::read(first += pairs, count, ar, ai);
            B::read(last -= pairs, count, br, bi);
            B::write_pairs(
                to += stride, count, B::half(B::add(ar, br)), B::half(B::sub(ai, bi)), B::half(B::add(ai, bi)), B::half(B::sub(br, ar)));
        }
    });
}

}  // namespace VFFT

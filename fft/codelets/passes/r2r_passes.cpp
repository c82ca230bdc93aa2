/*
 * These passes reorder, fold and rotate data on its way between real arrays and half spectra,
 * before or after the transform that does the real work. Each body is written once against a
 * `way`, which decides whether it walks one dense transform or several neighbours side by side,
 * and a Pass holds both instances as plain functions. Passes keep no state between calls: lengths,
 * roots and strides come from Members, and spectra travel as pairs of reals. Those that belong
 * together agree on a layout, so part_samples_of_type_1 goes before join_halves_of_type_1,
 * sort_samples before rotate_out, and rotate_in before unsort_samples.
 */
#include "fft/codelets/passes/r2r_passes.hpp"

#include "fft/codelets/passes/members.hpp"

namespace VFFT {
namespace {

// Makes a pass of body(way, members, in, out), which the compiler works through once for each way.
template <class Lane, class Body> constexpr Pass make_pass(Body)
{
    // The argument only supplies its type. The body is built anew inside each function, so a body
    // has to be a lambda without captures, and these two lambdas can become plain function
    // pointers.
    return {[](const Members& members, const Real* in, Real* out) { Body()(Alone<Lane>(), members, in, out); },
        [](const Members& members, const Real* in, Real* out) {
            Body()(Together<Lane>{members.together, members.in_row, members.out_row}, members, in, out);
        }};
}

// The same of body(way, sine, members, in, out), where `sine` is a constant.
template <class Lane, class Body> constexpr Pass make_wave_pass(Body)
{
    // The wave is tested once per call, outside the loops. In the body `sine` also counts as 0 or
    // 1 in index arithmetic such as k - sine.
    return make_pass<Lane>([](auto way, const Members& members, const Real* in, Real* out) INLINED {
        if (members.wave == Wave::sine) Body()(way, std::true_type(), members, in, out);
        else Body()(way, std::false_type(), members, in, out);
    });
}

// (re + i im) (c - i s), or the conjugate of that, which is its own inverse.
template <bool conjugate = true, class At, class V> INLINE void rotate(At at, V& re, V& im, V c, V s)
{
    // The new real part waits in `rotated` because the imaginary part still needs the old one.
    // With c = 0.6 and s = 0.8, (1, 2) becomes (2.2, -0.4), and the same step again gives (1, 2).
    // Doubled roots double the result as well.
    const V rotated = at.fma(at.mul(re, c), im, s);
    if constexpr (conjugate) im = at.fms(at.mul(re, s), im, c);
    else im = at.fms(at.mul(im, c), re, s);
    re = rotated;
}

const Cpx* bins(const Real* p) { return reinterpret_cast<const Cpx*>(p); }
Cpx* bins(Real* p) { return reinterpret_cast<Cpx*>(p); }

// Bins 0 and n/2 are real.
template <class Way, class Step> INLINE void each_real_bin(Way way, i64 n, Step step)
{
    // The loops over pairs run from 1 to (n-1)/2 and leave these bins out. For n = 8 that is 1 to
    // 3 with 0 and 4 handled here; for n = 7 it is 1 to 3 with only 0 here.
    way.one(0, step);
    if (n % 2 == 0) way.one(n / 2, step);
}
template <class At> INLINE auto read_real_bin(At at, const Cpx* spectrum, i64 k)
{
    typename At::V re, im;
    at.read(spectrum, k, re, im);
    return re;
}

template <class Way> INLINE void copy_real_bins(Way way, const Cpx* spectrum, Real* out, i64 n)
{
    each_real_bin(way, n, [&](auto at, i64 k) INLINED { at.write(out, k, read_real_bin(at, spectrum, k)); });
}
template <class Way> INLINE void write_real_bins(Way way, const Real* in, Cpx* spectrum, i64 n)
{
    // The zero imaginary parts have to be stored, as the input has no place for them.
    each_real_bin(way, n, [&](auto at, i64 k) INLINED { at.write(spectrum, k, at.read(in, k), at.dup(0)); });
}

}  // namespace

// The header declares the passes extern, which gives these constants external linkage; a const at
// namespace scope would otherwise be local to its source file.
const Pass copy_samples = make_pass<Real>([](auto way, const Members& members, const Real* in, Real* out) INLINED {
    way.each(0, members.n - 1, [&](auto at, i64 j) INLINED { at.write(out, j, at.read(in, j)); });
});

const Pass spectrum_to_halfcomplex = make_pass<Real>([](auto way, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    copy_real_bins(way, bins(in), out, n);
    // For n = 5 the order becomes re 0, re 1, re 2, im 2, im 1.
    way.each(1, (n - 1) / 2, [&](auto at, i64 k) INLINED {
        typename decltype(at)::V re, im;
        at.read(bins(in), k, re, im);
        at.write(out, k, re);
        at.write(out, Back{n - k}, im);
    });
});

const Pass spectrum_to_hartley = make_pass<Real>([](auto way, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    copy_real_bins(way, bins(in), out, n);
    // Bin n-k is the conjugate of bin k, so its re - im is re + im of the stored one.
    way.each(1, (n - 1) / 2, [&](auto at, i64 k) INLINED {
        typename decltype(at)::V re, im;
        at.read(bins(in), k, re, im);
        at.write(out, k, at.sub(re, im));
        at.write(out, Back{n - k}, at.add(re, im));
    });
});

const Pass hartley_to_spectrum = make_pass<Real>([](auto way, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    write_real_bins(way, in, bins(out), n);
    way.each(1, (n - 1) / 2, [&](auto at, i64 k) INLINED {
        // The reverse of re - im and re + im: from 2 and 4 come (4 + 2) / 2 = 3 as real and (4 -
        // 2) / 2 = 1 as imaginary part.
        const auto up = at.read(in, k), down = at.read(in, Back{n - k});
        at.write(bins(out), k, at.half(at.add(down, up)), at.half(at.sub(down, up)));
    });
});

const Pass halfcomplex_to_spectrum = make_pass<Real>([](auto way, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    write_real_bins(way, in, bins(out), n);
    way.each(1, (n - 1) / 2, [&](auto at, i64 k) INLINED { at.write(bins(out), k, at.read(in, k), at.read(in, Back{n - k})); });
});

const Pass mirror_samples = make_wave_pass<Real>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    const i64 half = sine ? n + 1 : n - 1;  // of the length with the mirror image
    // The two points the mirror maps onto themselves. Sine waves vanish there, and the input holds
    // no such samples.
    way.one(0, [&](auto at, i64 first) INLINED {
        at.write(out, first, sine ? at.dup(0) : at.read(in, first));
        at.write(out, half, sine ? at.dup(0) : at.read(in, half));
    });
    // Four cosine samples a b c d become a b c d c b, and three sine samples a b c become 0 a b c
    // 0 -c -b -a.
    way.each(1, half - 1, [&](auto at, i64 j) INLINED {
        const auto v = at.read(in, j - sine);
        at.write(out, j, v);
        at.write(out, Back{2 * half - j}, sine ? at.negative(v) : v);
    });
});

const Pass take_real_or_imaginary =
    make_wave_pass<Real>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
        const i64 n = members.n;
        // Bin 0 of an odd sequence is zero, so sine results start at bin 1. The forward exponent
        // has a negative sign, hence the negated imaginary part.
        way.each(0, n - 1, [&](auto at, i64 k) INLINED {
            typename decltype(at)::V re, im;
            at.read(bins(in), k + sine, re, im);
            at.write(out, k, sine ? at.negative(im) : re);
        });
    });

// The samples come in fours, of which two go to either transform.
const Pass part_samples_of_type_1 =
    make_wave_pass<Real>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
        const i64 n = members.n;
        const i64 m = sine ? (n + 1) / 2 : n / 2;
        // The second group starts m elements on, each as wide as there are neighbours, or one real
        // when alone.
        Real* const others = out + m * std::max<i64>(members.together, 1);
        // For nine cosine samples m is 4, and out receives samples 1 5 7 3, then 0 2 4 6 8. For
        // seven sine samples it receives 0 4 -6 -2, then 1 3 5.
        way.each(0, n / 4 - 1, [&](auto at, i64 j) INLINED {
            typename decltype(at)::V a, b, c, d;
            at.read_quad(in, j, a, b, c, d);
            at.write(out, j, sine ? a : b);
            at.write(out, Back{m - 1 - j}, sine ? at.negative(c) : d);
            at.write_pair(others, j, sine ? b : a, sine ? d : c);
        });
        // Up to three samples remain after the fours and are placed one by one by the same rule.
        for (i64 j = n / 4 * 4; j < n; ++j)
            way.one(j, [&](auto at, i64 j) INLINED {
                const auto v = at.read(in, j);
                const i64 half = j / 2;  // its place among those of its transform
                if (j % 2 != (sine ? 0 : 1)) at.write(others, half, v);
                else if (half % 2 == 0) at.write(out, half / 2, v);
                else at.write(out, m - 1 - half / 2, sine ? at.negative(v) : v);
            });
    });

// With C[k] the result of type II and E[k] that of type I, k counted from 1 for sines, the result is E[k] + C[k] and in place 2m-k
// E[k] - C[k], for sines C[k] - E[k].
const Pass join_halves_of_type_1 = make_wave_pass<Real>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    const Cpx* const roots = members.doubled_roots;
    const i64 m = sine ? (n + 1) / 2 : n / 2;
    // Skips the m/2 + 1 bins of the type II half, two reals each.
    const Real* const others = in + 2 * (m / 2 + 1) * std::max<i64>(members.together, 1);
    // Going from k to 2m-k flips the sign of every second sample's wave. For cosines those are the
    // samples behind C, for sines the ones behind E.
    const auto difference = [&](auto at, auto e, auto c) INLINED { return sine ? at.sub(c, e) : at.sub(e, c); };
    way.one(0, [&](auto at, i64 k) INLINED {
        const auto re = read_real_bin(at, bins(in), k), c = at.add(re, re);
        // In the middle, one half contributes nothing: C[m] is zero for cosines and E[m] for
        // sines.
        at.write(out, m - sine, sine ? c : at.read(others, m));
        // Sine results run from 1 to 2m-1, so there is no result 0 or 2m, and place 2m would lie
        // past the end.
        if (sine) return;
        const auto e = at.read(others, k);
        at.write(out, k, at.add(e, c));
        at.write(out, 2 * m, at.sub(e, c));
    });
    // For even m, bin m/2 is its own partner and fills two places instead of four.
    if (m % 2 == 0)
        way.one(m / 2, [&](auto at, i64 k) INLINED {
            const auto c = at.mul(read_real_bin(at, bins(in), k), at.dup(roots[k].re)), e = at.read(others, k - sine);
            at.write(out, k - sine, at.add(e, c));
            at.write(out, 2 * m - k - sine, difference(at, e, c));
        });
    // Each step fills four results: k, 2m-k, m-k and m+k. For m = 4 the single step gives 1, 7, 3
    // and 5, while the lines above gave 0, 4, 8 and 2, 6.
    way.each(1, (m - 1) / 2, roots, [&](auto at, i64 k, auto c, auto s) INLINED {
        typename decltype(at)::V re, im;
        at.read(bins(in), k, re, im);
        rotate(at, re, im, c, s);
        // One rotated bin holds C[k] and C[m-k]; in the reversed order of sines they change
        // places.
        const auto near = sine ? im : re, far = sine ? re : im;
        const auto e = at.read(others, k - sine), f = at.read(others, Back{m - k - sine});
        at.write(out, k - sine, at.add(e, near));
        at.write(out, Back{2 * m - k - sine}, difference(at, e, near));
        at.write(out, Back{m - k - sine}, at.add(f, far));
        at.write(out, m + k - sine, difference(at, f, far));
    });
});

const Pass sort_samples = make_wave_pass<Real>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    // Five samples go to the order 0 2 4 3 1. The last one of an odd length has no partner and
    // lands in the middle, below.
    way.each(0, n / 2 - 1, [&](auto at, i64 j) INLINED {
        typename decltype(at)::V even, odd;
        at.read_pair(in, j, even, odd);
        at.write(out, j, even);
        at.write(out, Back{n - 1 - j}, sine ? at.negative(odd) : odd);
    });
    if (n % 2) way.one(n / 2, [&](auto at, i64 j) INLINED { at.write(out, j, at.read(in, n - 1)); });
});

const Pass unsort_samples = make_wave_pass<Real>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    way.each(0, n / 2 - 1, [&](auto at, i64 j) INLINED {
        // Undoes sort_samples, place for place. For sines the sign now belongs to the odd results.
        const auto even = at.read(in, j), odd = at.read(in, Back{n - 1 - j});
        at.write_pair(out, j, even, sine ? at.negative(odd) : odd);
    });
    if (n % 2) way.one(n / 2, [&](auto at, i64 j) INLINED { at.write(out, n - 1, at.read(in, j)); });
});

// Reversed, a result keeps its pairs k and n-k: they change places and lie one place further down.
const Pass rotate_out = make_wave_pass<Wide>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    const Cpx* const roots = members.doubled_roots;
    // The doubled root makes the factor 2 at bin 0 and the square root of 2 at bin n/2.
    each_real_bin(way, n,
        [&](auto at, i64 k) INLINED { at.write(out, sine ? n - 1 - k : k, at.mul(read_real_bin(at, bins(in), k), at.dup(roots[k].re))); });
    way.each(1, (n - 1) / 2, roots, [&](auto at, i64 k, auto c, auto s) INLINED {
        typename decltype(at)::V re, im;
        at.read(bins(in), k, re, im);
        rotate(at, re, im, c, s);
        // For n = 8 and k = 1, cosines fill places 1 and 7, and sines fill 0 and 6.
        at.write(out, k - sine, sine ? im : re);
        at.write(out, Back{n - k - sine}, sine ? re : im);
    });
});

const Pass rotate_in = make_wave_pass<Wide>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
    const i64 n = members.n;
    const Cpx* const roots = members.roots;
    each_real_bin(way, n, [&](auto at, i64 k) INLINED {
        // At n/2 both members of a pair are the same number x, so x c + x s is 2 x c, as c equals
        // s there. At 0 the root is 1 and there is no partner.
        const auto factor = at.dup(k == 0 ? Wide(1) : 2 * Wide(roots[k].re));
        at.write(bins(out), k, at.mul(at.read(in, sine ? n - 1 - k : k), factor), at.dup(0));
    });
    way.each(1, (n - 1) / 2, roots, [&](auto at, i64 k, auto c, auto s) INLINED {
        const auto first = at.read(in, k - sine), last = at.read(in, Back{n - k - sine});
        auto re = sine ? last : first, im = sine ? first : last;
        // As the rotation is its own inverse, this is the step of rotate_out again, with roots
        // that are not doubled.
        rotate(at, re, im, c, s);
        at.write(bins(out), k, re, im);
    });
});

// Type IV of even length: number j lies in the reals 2j and n-1-2j, so numbers j and n/2-1-j fill a pair of neighbours at either
// end. Backwards, as sine transforms take the samples, real and imaginary parts change places.
const Pass pair_ends_in = make_wave_pass<Wide>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
    const i64 last = members.n / 2 - 1;
    const Cpx* const roots = members.roots;
    // If n/2 is odd, the middle j meets itself, and both writes store the same number.
    way.each(0, last / 2, roots, [&](auto at, i64 j, auto c, auto s) INLINED {
        const Back mirrored = {last - j};
        typename decltype(at)::V a_even, a_odd, b_even, b_odd, bc, bs;
        at.read_pair(in, j, a_even, a_odd);
        at.read_pair(in, mirrored, b_even, b_odd);
        at.read_root(roots, mirrored, bc, bs);
        // For n = 8 and j = 0, the neighbours are samples 0, 1 and 6, 7. Cosines make number 0 of
        // samples 0 and 7 and number 3 of 6 and 1; sines swap the parts of each.
        auto ar = sine ? b_odd : a_even, ai = sine ? a_even : b_odd, br = sine ? a_odd : b_even, bi = sine ? b_even : a_odd;
        rotate<false>(at, ar, ai, c, s);
        rotate<false>(at, br, bi, bc, bs);
        at.write(bins(out), j, ar, ai);
        at.write(bins(out), mirrored, br, bi);
    });
});

const Pass pair_ends_out = make_wave_pass<Wide>([](auto way, auto sine, const Members& members, const Real* in, Real* out) INLINED {
    const i64 last = members.n / 2 - 1;
    const Cpx* const roots = members.doubled_roots;
    way.each(0, last / 2, roots, [&](auto at, i64 j, auto c, auto s) INLINED {
        const Back mirrored = {last - j};
        typename decltype(at)::V ar, ai, br, bi, bc, bs;
        at.read(bins(in), j, ar, ai);
        at.read(bins(in), mirrored, br, bi);
        at.read_root(roots, mirrored, bc, bs);
        rotate(at, ar, ai, c, s);
        rotate(at, br, bi, bc, bs);
        // A rotated number holds results 2j and n-1-2j, so each pair of neighbours takes its odd
        // member from the opposite number. Only odd results change sign for sines.
        at.write_pair(out, j, ar, sine ? at.negative(bi) : bi);
        at.write_pair(out, mirrored, br, sine ? at.negative(ai) : ai);
    });
});

// With x continued as the waves are, place j takes sample (n-1)/2 + 4j. Through each quarter of a period that is a run of samples: forward,
// backward and negated, forward and negated, backward, and at last forward again up to the first one.
const Pass permute_samples = make_pass<Real>([](auto way, const Members& members, const Real* in, Real* out) INLINED {
    const auto n = members.n;
    const Wave wave = members.wave;
    // `place` counts within the current quarter, `written` over the whole output. For n = 5,
    // cosines get samples 2, -3, -0, -4, 1.
    i64 place = n / 2, written = 0;
    for (int quarter = 0; quarter < 5; ++quarter) {
        // Sine transforms take the samples reversed, which swaps the directions of all quarters
        // and leaves the signs alone.
        const bool backward = (quarter % 2 == 1) != (wave == Wave::sine), negated = quarter == 1 || quarter == 2;
        // Rounded up: the number of places at steps of four before the quarter ends. The last one
        // ends at n/2, where the first sample was taken, so none is taken twice.
        const i64 count = ((quarter < 4 ? n : n / 2) - place + 3) / 4;
        const auto copy = [&](i64 from, auto step) INLINED {
            way.by_fours(count, [&](auto at, i64 j, int) INLINED {
                const auto v = at.read(in, from + j * step);
                at.write(out, written + j, negated ? at.negative(v) : v);
            });
        };
        if (backward) copy(n - 1 - place, std::integral_constant<int, -4>());
        else copy(place, std::integral_constant<int, 4>());
        written += count;
        // Carries the step that crossed the end over into the next quarter, so the spacing of four
        // stays unbroken.
        place += 4 * count - n;
    }
});

// Result k comes from bin 2k + 1, of which the stored half has the odd ones upwards, its mirror image the others downwards, and then the
// even ones in the same way. Of real and imaginary part, one changes its sign from each result to the next.
const Pass permute_spectrum = make_pass<Wide>([](auto way, const Members& members, const Real* in, Real* out) INLINED {
    const auto n = members.n;
    const Wave wave = members.wave;
    const auto factor = [](i64 t) { return t % 4 < 2 ? Wide(1.4142135623730951) : Wide(-1.4142135623730951); };
    const auto take = [&](i64 from, i64 to, i64 bin, auto step) INLINED {  // the results from..to-1; backwards, bins are conjugated
        // The signs repeat after four results, so four factors for each part serve the whole run.
        Wide re[4], im[4];
        for (i64 i = 0; i < 4; ++i) {
            const bool negated = wave == Wave::sine && (from + i) % 2;
            // Adding 2 to the argument of `factor` flips its sign. That serves the negated odd
            // results of sines and, for the imaginary part, the conjugated bins; when both apply,
            // they cancel.
            re[i] = factor(from + i + 1 + 2 * negated), im[i] = factor(from + i + 2 * (negated != (step < 0)));
        }
        way.by_fours(to - from, [&](auto at, i64 j, int i) INLINED {
            typename decltype(at)::V x, y;
            at.read(bins(in), bin + j * step, x, y);
            at.write(out, from + j, at.fma(at.mul(x, at.dup(re[i])), y, at.dup(im[i])));
        });
    };
    constexpr std::integral_constant<int, 2> up;
    constexpr std::integral_constant<int, -2> down;
    // For n = 7 the runs split at 2, 3 and 5: results 0 to 6 come from bins 1 3, 2, 0 2, 3 1.
    // Result 2 wants bin 5, which is the conjugate of bin 2.
    const i64 middle = n / 2, odd = (middle + 1) / 2, even = middle + 1 + middle / 2;  // result `middle` is bin 0
    take(0, odd, 1, up);
    take(odd, middle, n - 1 - 2 * odd, down);
    take(middle, even, 0, up);
    take(even, n, 2 * n - 1 - 2 * even, down);
});

}  // namespace VFFT

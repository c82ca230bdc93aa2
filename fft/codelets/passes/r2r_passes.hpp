// Transforms between reals are computed as transforms between n reals and half a spectrum, n/2 + 1 bins. These are the passes before and
// after them. None works in place.
//
// A sine transform is the cosine transform of its type with another order and other signs, which the passes take on:
//   type II    odd samples negated, result reversed
//   type III   samples reversed, odd results negated
//   type IV    samples reversed, odd results negated
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

enum class Wave { cosine, sine };

// What goes through a pass: a transform alone, with both arrays dense, or neighbours.
struct Members {
    i64 n;
    Wave wave = Wave::cosine;
    const Cpx *roots = nullptr, *doubled_roots = nullptr;
    i64 together = 0;             // how many neighbours there are; 0: it is alone
    i64 in_row = 1, out_row = 1;  // from an element of the neighbours to the next one, in elements of the array
};

struct Pass {
    using Function = void(const Members& members, const Real* in, Real* out);  // spectra are reals in pairs
    Function *alone, *neighbours;

    void operator()(const Members& members, const Real* in, Real* out) const { (members.together ? neighbours : alone)(members, in, out); }
};

// Halfcomplex order: Re X[k] in place k, Im X[k] in place n-k. A Hartley transform is Re X[k] - Im X[k] for every k.
extern const Pass spectrum_to_halfcomplex, halfcomplex_to_spectrum, spectrum_to_hartley, hartley_to_spectrum;

extern const Pass copy_samples;

// Type I: the n samples with their mirror image, 2(n-1) reals for cosines and 2(n+1) for sines, and the result from the spectrum,
// which is all real or all imaginary.
extern const Pass mirror_samples, take_real_or_imaginary;

// Type I of odd length, where n-1 or n+1 is 2m: a transform of type II takes m of the samples, every second one, and one of type I the
// others, of about half the length. The sums and differences of their results are that of the whole. The first pass leaves the m samples
// as type II sorts them, and the others after them; the second one finds m/2 + 1 bins and then the result of type I. The roots are
// those of type II for length m, doubled.
extern const Pass part_samples_of_type_1, join_halves_of_type_1;

// Types II to IV are computed with Wide numbers: half precision rounds their results only when it stores them.
//
// Types II and III: the even samples, then the odd ones backwards. The spectrum is rotated by exp(-pi i k / 2n) after a type II
// transform and back before one of type III. The roots are exp(pi i k / 2n) for k <= n/2, for type II doubled.
extern const Pass sort_samples, unsort_samples, rotate_out, rotate_in;

// Type IV of even length: a complex transform of length n/2 between the reals 2j and n-1-2j as real and imaginary parts. The
// roots are exp(pi i (8j + 1) / 8n) for j < n/2, after the transform doubled.
extern const Pass pair_ends_in, pair_ends_out;

// Type IV of odd length is a real transform of the same length between another order of samples and of bins.
extern const Pass permute_samples, permute_spectrum;

}  // namespace VFFT

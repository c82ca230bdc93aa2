// What turns real-to-real transforms into transforms between n reals and half a spectrum, n/2 + 1 bins. All arrays are dense, and
// none of these passes works in place.
//
// A sine transform is the cosine transform of its type with another order and other signs, which the passes take on:
//   type II    odd samples negated, result reversed
//   type III   samples reversed, odd results negated
//   type IV    samples reversed, odd results negated
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

enum class Wave { cosine, sine };

// Halfcomplex order: Re X[k] in place k, Im X[k] in place n-k. A Hartley transform is Re X[k] - Im X[k] for every k.
void spectrum_to_halfcomplex(const Cpx* spectrum, Real* out, i64 n);
void halfcomplex_to_spectrum(const Real* in, Cpx* spectrum, i64 n);
void spectrum_to_hartley(const Cpx* spectrum, Real* out, i64 n);
void hartley_to_spectrum(const Real* in, Cpx* spectrum, i64 n);

// Type I: the n samples with their mirror image, 2(n-1) reals for cosines and 2(n+1) for sines, and the result from the spectrum,
// which is all real or all imaginary.
void mirror_samples(Wave wave, const Real* in, Real* out, i64 n);
void take_real_or_imaginary(Wave wave, const Cpx* spectrum, Real* out, i64 n);

// Types II and III: the even samples, then the odd ones backwards. The spectrum is rotated by exp(-pi i k / 2n) behind a type II
// transform and back before one of type III. The roots are exp(pi i k / 2n) for k <= n/2, for type II doubled.
void sort_samples(Wave wave, const Real* in, Real* out, i64 n);
void unsort_samples(Wave wave, const Real* in, Real* out, i64 n);
void rotate_out(Wave wave, const Cpx* spectrum, Real* out, const Cpx* doubled_roots, i64 n);
void rotate_in(Wave wave, const Real* in, Cpx* spectrum, const Cpx* roots, i64 n);

// Type IV of even length: a complex transform of length n/2 between the reals 2j and n-1-2j as real and imaginary parts. The
// roots are exp(pi i (8j + 1) / 8n) for j < n/2, behind the transform doubled.
void pair_ends_in(Wave wave, const Real* in, Cpx* z, const Cpx* roots, i64 n);
void pair_ends_out(Wave wave, const Cpx* z, Real* out, const Cpx* doubled_roots, i64 n);

// Type IV of odd length is a real transform of the same length between another order of samples and of bins.
void permute_samples(Wave wave, const Real* in, Real* out, i64 n);
void permute_spectrum(Wave wave, const Cpx* spectrum, Real* out, i64 n);

}  // namespace VFFT

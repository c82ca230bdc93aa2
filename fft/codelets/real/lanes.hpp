// Single transforms between contiguous reals and their half spectrum, for short even lengths.
//
// A vector takes neighbouring reals, so each lane gets a sequence of its own: x[lanes*j + i] is sample j of the one in lane i. One
// transform in vectors computes all their spectra, and then the sequences are joined two by two.
//
// Where E and O are the spectra of the even and of the odd samples of a sequence of length n, and w = exp(-2 pi i / n), bin k is
// E[k] + w^k O[k] and bin n/2-k the conjugate of E[k] - w^k O[k]. Backward they are split in the same way.
#pragma once
#include "simd/complex_neon.hpp"  // first: dft.hpp is written with its names

#include "fft/codelets/real/dft.hpp"

namespace VFFT {
namespace {

// Two lanes are one complex number, four are two of them. Half precision is transformed in single precision.
using Two = std::conditional_t<sizeof(Real) == 8, float64x2_t, float32x2_t>;
using Four = float32x4_t;
template <int N> using VectorFor = std::conditional_t<(sizeof(Real) == 8 || N % 4 || N < 12), Two, Four>;  // the fastest
template <class V> constexpr int lanes = std::is_same_v<V, Four> ? 4 : 2;

template <class V> INLINE V read(const Real* p)
{
    if constexpr (sizeof(Real) > 2) return load<V>(p);
    else {
        float16x4_t halves{};
        __builtin_memcpy(&halves, p, lanes<V> * sizeof(Real));
        if constexpr (lanes<V> == 4) return vcvt_f32_f16(halves);
        else return vget_low_f32(vcvt_f32_f16(halves));
    }
}
template <class V> INLINE void write(Real* p, V v)
{
    if constexpr (sizeof(Real) > 2) store(p, v);
    else {
        float16x4_t halves;
        if constexpr (lanes<V> == 4) halves = vcvt_f16_f32(v);
        else halves = vcvt_f16_f32(__builtin_shufflevector(v, v, 0, 1, -1, -1));
        __builtin_memcpy(p, &halves, lanes<V> * sizeof(Real));
    }
}

// One instruction moves two neighbours if the compiler puts nothing between them.
template <class V> INLINE void keep_together(V a, V b) { asm volatile("" : : "w"(a), "w"(b)); }

// Two neighbours, the precision of which is changed by one instruction.
template <class V> INLINE void read(const Real* p, V& a, V& b)
{
    if constexpr (sizeof(Real) == 2 && lanes<V> == 2) {
        const Four both = read<Four>(p);
        a = vget_low_f32(both), b = vget_high_f32(both);
    } else a = read<V>(p), b = read<V>(p + lanes<V>);
}
template <class V> INLINE void write(Real* p, V a, V b)
{
    if constexpr (sizeof(Real) == 2 && lanes<V> == 2) write(p, vcombine_f32(a, b));
    else {
        keep_together(a, b);
        write(p, a), write(p + lanes<V>, b);
    }
}

template <int count, class V> INLINE void read_all(const Real* in, V* x)
{
    unroll<count / 2>([&](auto i) INLINED { read(in + 2 * i * lanes<V>, x[2 * i], x[2 * i + 1]); });
    if constexpr (count % 2) x[count - 1] = read<V>(in + (count - 1) * lanes<V>);
}
template <int count, class V> INLINE void write_all(const V* x, Real* out)
{
    unroll<count / 2>([&](auto i) INLINED { write(out + 2 * i * lanes<V>, x[2 * i], x[2 * i + 1]); });
    if constexpr (count % 2) write(out + (count - 1) * lanes<V>, x[count - 1]);
}

INLINE float64x2_t conjugate(float64x2_t v) { return float64x2_t(uint64x2_t(v) ^ uint64x2_t{0, 1ull << 63}); }
INLINE float32x2_t conjugate(float32x2_t v) { return float32x2_t(uint32x2_t(v) ^ uint32x2_t{0, 1u << 31}); }
INLINE float32x4_t conjugate(float32x4_t v) { return float32x4_t(uint64x2_t(v) ^ uint64x2_t{1ull << 63, 1ull << 63}); }

// Lanes i of a and b become neighbours: those of the first half, and those of the second.
template <class V> INLINE void zip(V a, V b, V& first, V& second)
{
    if constexpr (lanes<V> == 2) first = __builtin_shufflevector(a, b, 0, 2), second = __builtin_shufflevector(a, b, 1, 3);
    else first = vzip1q_f32(a, b), second = vzip2q_f32(a, b);
}

// The real parts of a, then those of b; and the imaginary parts.
template <class V> INLINE void unzip(V a, V b, V& re, V& im)
{
    if constexpr (lanes<V> == 2) zip(a, b, re, im);
    else re = vuzp1q_f32(a, b), im = vuzp2q_f32(a, b);
}

// The lanes in the middle change places, if there are any.
template <class V> INLINE V crossed(V v)
{
    if constexpr (lanes<V> == 2) return v;
    else return __builtin_shufflevector(v, v, 0, 2, 1, 3);
}

INLINE float64x2_t pairwise_sums(float64x2_t a, float64x2_t b) { return vpaddq_f64(a, b); }
INLINE float32x2_t pairwise_sums(float32x2_t a, float32x2_t b) { return vpadd_f32(a, b); }

constexpr double tangent(int k, int n) { return sine(k, n) / cosine(k, n); }

// The constant re + i im, and after it another one if there is room.
template <class V> INLINE V constants(double re, double im, double next_re, double next_im)
{
    using T = std::conditional_t<std::is_same_v<V, float64x2_t>, double, float>;
    if constexpr (lanes<V> == 2) return V{T(re), T(im)};
    else return V{T(re), T(im), T(next_re), T(next_im)};
}

// ---- Forward ----

// Bins k of the spectra E and O become bins k and n/2-k of the whole. What follows them in the vector belongs to bin k + next.
template <int k, int n, int next = 0, class V> INLINE void join(V even, V odd, V& bin, V& mirrored)
{
    const V root = constants<V>(cosine(k, n), tangent(k, n), cosine(k + next, n), tangent(k + next, n));
    const V rotated = minus_i_im(odd, root, odd);
    bin = plus_re(even, root, rotated), mirrored = conjugate(minus_re(even, root, rotated));
}

// Bin 0 of two sequences is real. It makes bins 0 and n/2 of the whole.
template <class V> INLINE void join_reals(V both, V& first, V& last)
{
    V zero{};
    asm("" : "+w"(zero));  // else lanes would be cleared one by one
    first = pairwise_sums(both, zero), last = pairwise_sums(conjugate(both), zero);
}

// Joins the sequences in the first half of the lanes with those in the second. Their spectra x are in halfcomplex order, and of what
// they become this makes bins 1 to r-1, each a vector.
template <int r, class V> INLINE void join_lanes(const V* x, V* bins)
{
    unroll<(r - 1) / 2>([&](auto i) INLINED {
        constexpr int k = i + 1;
        V even, odd;
        zip(x[k], x[r - k], even, odd);
        join<k, 2 * r>(even, odd, bins[k], bins[r - k]);
    });
    if constexpr (r % 2 == 0) bins[r / 2] = conjugate(crossed(x[r / 2]));
}

template <int r> INLINE void store_spectrum(Two bin_0, Two* bins, Real* out)
{
    join_reals(bin_0, bins[0], bins[r]);
    write_all<r + 1>(bins, out);
}

// Two sequences are left. They are joined in two neighbouring bins at once, but for some that have no neighbour.
template <int r> INLINE void store_spectrum(Four bin_0, const Four* bins, Real* out)
{
    constexpr int n = 4 * r;
    const auto first_half = vget_low_f32(bin_0), second_half = vget_high_f32(bin_0);
    float32x2_t bin, mirrored;
    join_reals(add(first_half, second_half), bin, mirrored);
    write(out, bin), write(out + n, mirrored), write(out + n / 2, conjugate(sub(first_half, second_half)));
    unroll<(r - 1) / 2>([&](auto i) INLINED {
        constexpr int k = 2 * i + 1;
        Four two, two_mirrored;
        join<k, n, 1>(first_ones(bins[k], bins[k + 1]), second_ones(bins[k], bins[k + 1]), two, two_mirrored);
        write(out + 2 * k, two), write(out + n - 2 * (k + 1), vextq_f32(two_mirrored, two_mirrored, 2));
    });
    if constexpr (r % 2 == 0) {
        constexpr int k = r - 1;
        join<k, n>(vget_low_f32(bins[k]), vget_high_f32(bins[k]), bin, mirrored);
        write(out + 2 * k, bin), write(out + n - 2 * k, mirrored);
    }
}

template <int N> INLINE void transform_forward(const Real* in, Real* out)
{
    using V = VectorFor<N>;
    constexpr int r = N / lanes<V>;
    V samples[r], x[r], spectra[r], bins[r + 1];
    read_all<r>(in, samples);
    forward<Whole<r>, V>([&](i64 j) INLINED { return samples[j]; }, x, spectra);
    join_lanes<r>(spectra, bins);
    store_spectrum<r>(spectra[0], bins, out);
}

// ---- Backward: the same the other way round. Of the first and the last bin only the real parts are used. ----

template <int k, int n, int next = 0, class V> INLINE void split(V bin, V mirrored, V& even, V& odd)
{
    const V root = constants<V>(cosine(k, n), sine(k, n), cosine(k + next, n), sine(k + next, n));
    const V other = conjugate(mirrored);
    even = add(bin, other), odd = times(sub(bin, other), root);
}

template <class V> INLINE V split_reals(V first, V last)
{
    V both, unused;
    zip(add(first, last), sub(first, last), both, unused);
    return both;
}

template <int r> INLINE Two load_spectrum(const Real* in, Two* bins)
{
    read_all<r + 1>(in, bins);
    unroll<(r + 1) / 2>([&](auto i) INLINED { keep_together(bins[2 * i], bins[2 * i + 1]); });
    return split_reals(bins[0], bins[r]);
}

template <int r> INLINE Four load_spectrum(const Real* in, Four* bins)
{
    constexpr int n = 4 * r;
    const auto bin = [&](int k) INLINED { return read<float32x2_t>(in + 2 * k); };
    const auto ends = split_reals(bin(0), bin(2 * r)), middle = conjugate(add(bin(r), bin(r)));
    unroll<(r - 1) / 2>([&](auto i) INLINED {
        constexpr int k = 2 * i + 1;
        const Four mirrored = read<Four>(in + n - 2 * (k + 1));
        Four even, odd;
        split<k, n, 1>(read<Four>(in + 2 * k), vextq_f32(mirrored, mirrored, 2), even, odd);
        bins[k] = first_ones(even, odd), bins[k + 1] = second_ones(even, odd);
    });
    if constexpr (r % 2 == 0) {
        constexpr int k = r - 1;
        float32x2_t even, odd;
        split<k, n>(bin(k), bin(2 * r - k), even, odd);
        bins[k] = vcombine_f32(even, odd);
    }
    return vcombine_f32(add(ends, middle), sub(ends, middle));
}

template <int r, class V> INLINE void split_lanes(const V* bins, V* x)
{
    unroll<(r - 1) / 2>([&](auto i) INLINED {
        constexpr int k = i + 1;
        V even, odd;
        split<k, 2 * r>(bins[k], bins[r - k], even, odd);
        unzip(even, odd, x[k], x[r - k]);
    });
    if constexpr (r % 2 == 0) {
        const V middle = crossed(conjugate(bins[r / 2]));
        x[r / 2] = add(middle, middle);
    }
}

template <int N> INLINE void transform_backward(const Real* in, Real* out)
{
    using V = VectorFor<N>;
    constexpr int r = N / lanes<V>;
    V bins[r + 1], x[r], samples[r];
    x[0] = load_spectrum<r>(in, bins);
    split_lanes<r>(bins, x);
    backward<Whole<r>, V>(x, x, [&](i64 j, V y) INLINED { samples[j] = y; });
    write_all<r>(samples, out);
}

}  // namespace
}  // namespace VFFT

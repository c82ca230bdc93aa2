// Passes over whole arrays of reals, in blocks of as many elements as a vector holds; only the last block may have fewer.
//
// Real transforms meet their data from both ends at once: bin k together with bin n-k. So a block is read and written forwards
// from its first element or backwards from its last, and complex numbers come apart into real and imaginary parts.
#pragma once
#include <algorithm>

#include "fft/prec.hpp"
#include "simd/sve.hpp"

namespace VFFT {
namespace {

// Lane is what is computed with: the reals of the arrays, or single precision in the half build.
template <class Lane> struct Blocks {
    using V = typename Sve<Lane>::Vector;

    static INLINE i64 size() { return Sve<Lane>::lanes(); }
    static INLINE svbool_t all() { return Sve<Lane>::all(); }
    static INLINE svbool_t first(i64 count) { return Sve<Lane>::below(0, count); }

    static INLINE V reversed(V v, i64 count)
    {
        if constexpr (sizeof(Lane) == 8) return svtbl(v, svindex_u64(count - 1, -1));
        else if constexpr (sizeof(Lane) == 4) return svtbl(v, svindex_u32(count - 1, -1));
        else return svtbl(v, svindex_u16(count - 1, -1));
    }

    static INLINE V read(svbool_t active, const Real* p)
    {
        if constexpr (sizeof(Lane) == sizeof(Real)) return svld1(active, p);
        else return widened(svld1uh_u32(active, reinterpret_cast<const std::uint16_t*>(p)));
    }
    static INLINE V read(const Real* p, i64 count) { return read(first(count), p); }
    static INLINE void write(Real* p, i64 count, V v)
    {
        if constexpr (sizeof(Lane) == sizeof(Real)) svst1(first(count), p, v);
        else svst1h(first(count), reinterpret_cast<std::uint16_t*>(p), narrowed(v));
    }
    static INLINE void read(const Cpx* p, i64 count, V& re, V& im)
    {
        if constexpr (sizeof(Lane) == sizeof(Real)) {
            const auto both = svld2(first(count), &p->re);
            re = svget2(both, 0), im = svget2(both, 1);
        } else {
            const svuint32_t both = svld1(first(count), reinterpret_cast<const std::uint32_t*>(p));
            re = widened(both), im = widened(svlsr_x(all(), both, 16));
        }
    }
    static INLINE void write(svbool_t active, Lane* p, V re, V im)
    {
        if constexpr (sizeof(Lane) == 8) svst2(active, p, svcreate2_f64(re, im));
        else if constexpr (sizeof(Lane) == 4) svst2(active, p, svcreate2_f32(re, im));
        else svst2(active, p, svcreate2_f16(re, im));
    }
    static INLINE void write(Cpx* p, i64 count, V re, V im)
    {
        if constexpr (sizeof(Lane) == sizeof(Real)) write(first(count), &p->re, re, im);
        else svst1(first(count), reinterpret_cast<std::uint32_t*>(p), svorr_x(all(), narrowed(re), svlsl_x(all(), narrowed(im), 16)));
    }

    // Pairs x, y of complex numbers.
    static INLINE void read_pairs(const Cpx* p, i64 count, V& x_re, V& x_im, V& y_re, V& y_im)
    {
        const auto all = svld4(first(count), &p->re);
        x_re = svget4(all, 0), x_im = svget4(all, 1), y_re = svget4(all, 2), y_im = svget4(all, 3);
    }
    static INLINE void write_pairs(Cpx* p, i64 count, V x_re, V x_im, V y_re, V y_im)
    {
        if constexpr (sizeof(Lane) == 8) svst4(first(count), &p->re, svcreate4_f64(x_re, x_im, y_re, y_im));
        else if constexpr (sizeof(Lane) == 4) svst4(first(count), &p->re, svcreate4_f32(x_re, x_im, y_re, y_im));
        else svst4(first(count), &p->re, svcreate4_f16(x_re, x_im, y_re, y_im));
    }

    // Elements from the last one on.
    static INLINE V read_back(const Real* last, i64 count) { return reversed(read(last - (count - 1), count), count); }
    static INLINE void write_back(Real* last, i64 count, V v) { write(last - (count - 1), count, reversed(v, count)); }
    static INLINE void read_back(const Cpx* last, i64 count, V& re, V& im)
    {
        read(last - (count - 1), count, re, im);
        re = reversed(re, count), im = reversed(im, count);
    }
    static INLINE void write_back(Cpx* last, i64 count, V re, V im)
    {
        write(last - (count - 1), count, reversed(re, count), reversed(im, count));
    }

    static INLINE V dup(Lane value) { return Sve<Lane>::dup(value); }
    static INLINE V negative(V a) { return svneg_x(all(), a); }
    static INLINE V add(V a, V b) { return svadd_x(all(), a, b); }
    static INLINE V sub(V a, V b) { return svsub_x(all(), a, b); }
    static INLINE V mul(V a, V b) { return svmul_x(all(), a, b); }
    static INLINE V fma(V s, V a, V b) { return svmla_x(all(), s, a, b); }  // s + a b
    static INLINE V fms(V s, V a, V b) { return svmls_x(all(), s, a, b); }  // s - a b
    static INLINE V half(V a) { return svmul_x(all(), a, dup(Lane(0.5))); }

    // Calls step(k, count) for the blocks of elements first to last.
    template <class Step> static INLINE void each(i64 first, i64 last, Step step)
    {
        const i64 whole = size(), last_whole = last + 1 - whole;
        i64 k = first;
        for (; k <= last_whole; k += whole) step(k, whole);
        if (k <= last) step(k, last + 1 - k);
    }

private:
    static INLINE V widened(svuint32_t halves) { return svcvt_f32_x(all(), svreinterpret_f16(halves)); }
    static INLINE svuint32_t narrowed(svfloat32_t v) { return svreinterpret_u32(svcvt_f16_x(all(), v)); }
};

}  // namespace
}  // namespace VFFT

// Rows of reals as vectors with a row in each lane, and back: whole vectors of every row, and square transposes between.
//
// Where the length isn't a multiple of a square's side, the last square overlaps the one before it. So nothing outside the rows is
// read or written, and no element goes alone.
#pragma once
#include <algorithm>

#include "fft/prec.hpp"
#include "simd/complex_neon.hpp"
#include "simd/transpose_neon.hpp"

namespace VFFT {
namespace {

// Half precision is transformed in single precision.
using Lane = Wide;
using Lanes = std::conditional_t<sizeof(Real) == 8, float64x2_t, float32x4_t>;
constexpr int side = sizeof(Lanes) / sizeof(Lane);

// Two squares, which start at p and q in a row: as neighbours they are moved together. There is one if q is p.
template <class T> struct Squares {
    Lanes first[side], second[side];

    INLINE void load(int row, const T* p, const T* q) { first[row] = ::load<Lanes>(p), second[row] = ::load<Lanes>(q); }
    INLINE void store(int row, T* p, T* q)
    {
        if (q != p) asm("" : "+w"(first[row]), "+w"(second[row]));  // else one would be made only after the store of the other
        ::store(p, first[row]);
        if (q != p) ::store(q, second[row]);
    }
    INLINE void get(int j, Lanes& a, Lanes& b) const { a = first[j], b = second[j]; }
    INLINE void set(int j, Lanes a, Lanes b) { first[j] = a, second[j] = b; }
    INLINE void transpose() { ::transpose(first), ::transpose(second); }
};

template <> struct Squares<__fp16> {
    float16x8_t both[4];

    INLINE void load(int row, const __fp16* p, const __fp16* q)
    {
        if (q == p + 4) both[row] = vld1q_f16(p);
        else both[row] = vcombine_f16(vld1_f16(p), q == p ? float16x4_t{} : vld1_f16(q));
    }
    INLINE void store(int row, __fp16* p, __fp16* q) const
    {
        if (q == p + 4) return vst1q_f16(p, both[row]);
        vst1_f16(p, vget_low_f16(both[row]));
        if (q != p) vst1_f16(q, vget_high_f16(both[row]));
    }
    INLINE void get(int j, float32x4_t& a, float32x4_t& b) const  // a counts if it is also b
    {
        b = vcvt_high_f32_f16(both[j]), a = vcvt_f32_f16(vget_low_f16(both[j]));
    }
    INLINE void set(int j, float32x4_t a, float32x4_t b) { both[j] = vcvt_high_f16_f32(vcvt_f16_f32(a), b); }
    INLINE void transpose() { ::transpose(both); }
};

// Calls step(first, second) with the places of the squares in rows of N reals.
template <int N, class Step> INLINE void each_squares(Step step)
{
    constexpr int last = N - side;
    unroll<(N + 2 * side - 1) / (2 * side)>(
        [&](auto i) INLINED { step(std::min(2 * side * i, last), std::min(2 * side * i + side, last)); });
}

// Where the rows start, each address in a register.
template <class T> struct Rows {
    T* at[side];

    INLINE Rows(T* first, i64 distance)
    {
        unroll<side>([&](auto i) INLINED {
            at[i] = i == 0 ? first : at[i - 1] + distance;
            asm("" : "+r"(at[i]));
        });
    }
};

template <int N, class X> INLINE void load_rows(const Real* first_row, i64 distance, X x)
{
    const Rows<const Real> rows(first_row, distance);
    each_squares<N>([&](int first, int second) INLINED {
        Squares<Real> squares;
        unroll<side>([&](auto i) INLINED { squares.load(i, rows.at[i] + first, rows.at[i] + second); });
        squares.transpose();
        unroll<side>([&](auto j) INLINED { squares.get(j, x[first + j], x[second + j]); });
    });
}

template <int N, class X> INLINE void store_rows(Real* first_row, i64 distance, X x)
{
    const Rows<Real> rows(first_row, distance);
    each_squares<N>([&](int first, int second) INLINED {
        Squares<Real> squares;
        unroll<side>([&](auto j) INLINED { squares.set(j, x[first + j], x[second + j]); });
        squares.transpose();
        unroll<side>([&](auto i) INLINED { squares.store(i, rows.at[i] + first, rows.at[i] + second); });
    });
}

}  // namespace
}  // namespace VFFT

// NEON vectors of whole complex numbers, real parts in the even lanes: one complex double, one complex float or two.
//
// The names are those of simd/complex_sve.hpp, so that a butterfly is written once for both. Real factors, by which whole vectors
// are multiplied, share registers in pairs.
#pragma once
#include <arm_neon.h>

#include "simd/registers.hpp"

namespace {

// Factor L of the pair to which the one at p belongs.
template <int L> INLINE float64x2_t load_factor(const double* p) { return vld1q_f64(p - L); }
template <int L> INLINE float32x2_t load_factor(const float* p) { return vld1_f32(p - L); }

template <class V> INLINE V load(const void* p)
{
    if constexpr (std::is_same_v<V, float64x2_t>) return vld1q_f64(static_cast<const double*>(p));
    else if constexpr (std::is_same_v<V, float32x2_t>) return vld1_f32(static_cast<const float*>(p));
    else return vld1q_f32(static_cast<const float*>(p));
}
INLINE void store(void* p, float64x2_t v) { vst1q_f64(static_cast<double*>(p), v); }
INLINE void store(void* p, float32x2_t v) { vst1_f32(static_cast<float*>(p), v); }
INLINE void store(void* p, float32x4_t v) { vst1q_f32(static_cast<float*>(p), v); }

// Two complex floats from different places and to them, and one complex number everywhere.
INLINE float32x4_t join(const void* p, const void* q) { return vcombine_f32(load<float32x2_t>(p), load<float32x2_t>(q)); }
INLINE void store_apart(void* p, void* q, float32x4_t v) { store(p, vget_low_f32(v)), store(q, vget_high_f32(v)); }
INLINE float32x4_t first_ones(float32x4_t a, float32x4_t b) { return float32x4_t(vzip1q_f64(float64x2_t(a), float64x2_t(b))); }
INLINE float32x4_t second_ones(float32x4_t a, float32x4_t b) { return float32x4_t(vzip2q_f64(float64x2_t(a), float64x2_t(b))); }
template <class V> INLINE V repeat(const void* p)
{
    if constexpr (std::is_same_v<V, float32x4_t>) return join(p, p);
    else return load<V>(p);
}

template <class V> INLINE V add(V a, V b) { return a + b; }
template <class V> INLINE V sub(V a, V b) { return a - b; }
template <class V> INLINE V negative(V a) { return -a; }

INLINE float64x2_t add_i(float64x2_t a, float64x2_t b) { return vcaddq_rot90_f64(a, b); }  // a + i b
INLINE float32x2_t add_i(float32x2_t a, float32x2_t b) { return vcadd_rot90_f32(a, b); }
INLINE float32x4_t add_i(float32x4_t a, float32x4_t b) { return vcaddq_rot90_f32(a, b); }
INLINE float64x2_t sub_i(float64x2_t a, float64x2_t b) { return vcaddq_rot270_f64(a, b); }  // a - i b
INLINE float32x2_t sub_i(float32x2_t a, float32x2_t b) { return vcadd_rot270_f32(a, b); }
INLINE float32x4_t sub_i(float32x4_t a, float32x4_t b) { return vcaddq_rot270_f32(a, b); }

// a c[L], s + a c[L] and s - a c[L], the latter two rounded once.
template <int L> INLINE float64x2_t mul(float64x2_t a, float64x2_t c) { return vmulq_laneq_f64(a, c, L); }
template <int L> INLINE float32x2_t mul(float32x2_t a, float32x2_t c) { return vmul_lane_f32(a, c, L); }
template <int L> INLINE float32x4_t mul(float32x4_t a, float32x2_t c) { return vmulq_lane_f32(a, c, L); }
template <int L> INLINE float64x2_t fma(float64x2_t s, float64x2_t a, float64x2_t c) { return vfmaq_laneq_f64(s, a, c, L); }
template <int L> INLINE float32x2_t fma(float32x2_t s, float32x2_t a, float32x2_t c) { return vfma_lane_f32(s, a, c, L); }
template <int L> INLINE float32x4_t fma(float32x4_t s, float32x4_t a, float32x2_t c) { return vfmaq_lane_f32(s, a, c, L); }
template <int L> INLINE float64x2_t fms(float64x2_t s, float64x2_t a, float64x2_t c) { return vfmsq_laneq_f64(s, a, c, L); }
template <int L> INLINE float32x2_t fms(float32x2_t s, float32x2_t a, float32x2_t c) { return vfms_lane_f32(s, a, c, L); }
template <int L> INLINE float32x4_t fms(float32x4_t s, float32x4_t a, float32x2_t c) { return vfmsq_lane_f32(s, a, c, L); }

// The complex product x w. The order is part of the result: products with the imaginary part of x are the fused ones.
INLINE float64x2_t times(float64x2_t x, float64x2_t w) { return vcmlaq_rot90_f64(vmulq_laneq_f64(w, x, 0), x, w); }
INLINE float32x2_t times(float32x2_t x, float32x2_t w) { return vcmla_rot90_f32(vmul_lane_f32(w, x, 0), x, w); }
INLINE float32x4_t times(float32x4_t x, float32x4_t w) { return vcmlaq_rot90_f32(vcmlaq_f32(vdupq_n_f32(0), x, w), x, w); }

// s + a Re w, s - a Re w and s - i a Im w, rounded once.
INLINE float64x2_t plus_re(float64x2_t s, float64x2_t w, float64x2_t a) { return vcmlaq_f64(s, w, a); }
INLINE float32x2_t plus_re(float32x2_t s, float32x2_t w, float32x2_t a) { return vcmla_f32(s, w, a); }
INLINE float32x4_t plus_re(float32x4_t s, float32x4_t w, float32x4_t a) { return vcmlaq_f32(s, w, a); }
INLINE float64x2_t minus_re(float64x2_t s, float64x2_t w, float64x2_t a) { return vcmlaq_rot180_f64(s, w, a); }
INLINE float32x2_t minus_re(float32x2_t s, float32x2_t w, float32x2_t a) { return vcmla_rot180_f32(s, w, a); }
INLINE float32x4_t minus_re(float32x4_t s, float32x4_t w, float32x4_t a) { return vcmlaq_rot180_f32(s, w, a); }
INLINE float64x2_t minus_i_im(float64x2_t s, float64x2_t w, float64x2_t a) { return vcmlaq_rot270_f64(s, w, a); }
INLINE float32x2_t minus_i_im(float32x2_t s, float32x2_t w, float32x2_t a) { return vcmla_rot270_f32(s, w, a); }
INLINE float32x4_t minus_i_im(float32x4_t s, float32x4_t w, float32x4_t a) { return vcmlaq_rot270_f32(s, w, a); }

// N vectors in memory. What is got after forget() is read again, not kept in a register.
template <class V, class T, int N> class Saved
{
public:
    INLINE void forget() { asm("" : "+r"(base)); }
    template <int I> INLINE void set(V v) { base[I] = v; }
    template <int I> INLINE V get() const { return base[I]; }

private:
    V memory[N], *base = memory;
};

}  // namespace

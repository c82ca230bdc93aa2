// NEON vectors of whole complex numbers, real parts in the even lanes: one complex double, one complex float or two.
//
// The names are those of simd/complex_sve.hpp, so that a butterfly is written once for both. A quad is a 128-bit vector of
// real factors, which multiply whole vectors lane by lane number.
#pragma once
#include <arm_neon.h>

#include "simd/registers.hpp"

namespace {

template <class V> struct Neon;
template <> struct Neon<float64x2_t> {
    using Quad = float64x2_t;
};
template <> struct Neon<float32x2_t> {
    using Quad = float32x4_t;
};
template <> struct Neon<float32x4_t> {
    using Quad = float32x4_t;
};

template <class Quad, class T> INLINE Quad load_quad(const T* p) { return *reinterpret_cast<const Quad*>(p); }

template <class V> INLINE V add(V a, V b) { return a + b; }
template <class V> INLINE V sub(V a, V b) { return a - b; }
template <class V> INLINE V negative(V a) { return -a; }

INLINE float64x2_t add_i(float64x2_t a, float64x2_t b) { return vcaddq_rot90_f64(a, b); }  // a + i b
INLINE float32x2_t add_i(float32x2_t a, float32x2_t b) { return vcadd_rot90_f32(a, b); }
INLINE float32x4_t add_i(float32x4_t a, float32x4_t b) { return vcaddq_rot90_f32(a, b); }
INLINE float64x2_t sub_i(float64x2_t a, float64x2_t b) { return vcaddq_rot270_f64(a, b); }  // a - i b
INLINE float32x2_t sub_i(float32x2_t a, float32x2_t b) { return vcadd_rot270_f32(a, b); }
INLINE float32x4_t sub_i(float32x4_t a, float32x4_t b) { return vcaddq_rot270_f32(a, b); }

// a * c[L], s + a * c[L] and s - a * c[L], the latter two rounded once.
template <int L> INLINE float64x2_t mul(float64x2_t a, float64x2_t c) { return vmulq_laneq_f64(a, c, L); }
template <int L> INLINE float32x2_t mul(float32x2_t a, float32x4_t c) { return vmul_laneq_f32(a, c, L); }
template <int L> INLINE float32x4_t mul(float32x4_t a, float32x4_t c) { return vmulq_laneq_f32(a, c, L); }
template <int L> INLINE float64x2_t fma(float64x2_t s, float64x2_t a, float64x2_t c) { return vfmaq_laneq_f64(s, a, c, L); }
template <int L> INLINE float32x2_t fma(float32x2_t s, float32x2_t a, float32x4_t c) { return vfma_laneq_f32(s, a, c, L); }
template <int L> INLINE float32x4_t fma(float32x4_t s, float32x4_t a, float32x4_t c) { return vfmaq_laneq_f32(s, a, c, L); }
template <int L> INLINE float64x2_t fms(float64x2_t s, float64x2_t a, float64x2_t c) { return vfmsq_laneq_f64(s, a, c, L); }
template <int L> INLINE float32x2_t fms(float32x2_t s, float32x2_t a, float32x4_t c) { return vfms_laneq_f32(s, a, c, L); }
template <int L> INLINE float32x4_t fms(float32x4_t s, float32x4_t a, float32x4_t c) { return vfmsq_laneq_f32(s, a, c, L); }

// The complex product x w. The order is part of the result: products with the imaginary part of x are the fused ones.
INLINE float64x2_t times(float64x2_t x, float64x2_t w) { return vcmlaq_rot90_f64(vmulq_laneq_f64(w, x, 0), x, w); }
INLINE float32x2_t times(float32x2_t x, float32x2_t w) { return vcmla_rot90_f32(vmul_lane_f32(w, x, 0), x, w); }
INLINE float32x4_t times(float32x4_t x, float32x4_t w) { return vcmlaq_rot90_f32(vcmlaq_f32(vdupq_n_f32(0), x, w), x, w); }

}  // namespace

// NEON vectors as the rows of a square matrix, and its transpose: lane i of row j changes places with lane j of row i.
#pragma once
#include <arm_neon.h>

#include "simd/registers.hpp"

namespace {

INLINE void transpose(float64x2_t (&rows)[2])
{
    const float64x2_t first = vzip1q_f64(rows[0], rows[1]);
    rows[1] = vzip2q_f64(rows[0], rows[1]), rows[0] = first;
}

INLINE void transpose(float32x2_t (&rows)[2])
{
    const float32x2_t first = vzip1_f32(rows[0], rows[1]);
    rows[1] = vzip2_f32(rows[0], rows[1]), rows[0] = first;
}

INLINE void transpose(float32x4_t (&rows)[4])
{
    // Pairs of rows first, then pairs of these.
    float64x2_t even[] = {float64x2_t(vtrn1q_f32(rows[0], rows[1])), float64x2_t(vtrn1q_f32(rows[2], rows[3]))};
    float64x2_t odd[] = {float64x2_t(vtrn2q_f32(rows[0], rows[1])), float64x2_t(vtrn2q_f32(rows[2], rows[3]))};
    transpose(even), transpose(odd);
    rows[0] = float32x4_t(even[0]), rows[1] = float32x4_t(odd[0]), rows[2] = float32x4_t(even[1]), rows[3] = float32x4_t(odd[1]);
}

// Two squares side by side.
INLINE void transpose(float16x8_t (&rows)[4])
{
    float32x4_t even[] = {float32x4_t(vtrn1q_f16(rows[0], rows[1])), float32x4_t(vtrn1q_f16(rows[2], rows[3]))};
    float32x4_t odd[] = {float32x4_t(vtrn2q_f16(rows[0], rows[1])), float32x4_t(vtrn2q_f16(rows[2], rows[3]))};
    rows[0] = float16x8_t(vtrn1q_f32(even[0], even[1])), rows[1] = float16x8_t(vtrn1q_f32(odd[0], odd[1]));
    rows[2] = float16x8_t(vtrn2q_f32(even[0], even[1])), rows[3] = float16x8_t(vtrn2q_f32(odd[0], odd[1]));
}

}  // namespace

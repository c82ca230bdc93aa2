// SVE vectors of whole complex numbers, real parts in the even lanes, at any vector length and in three precisions.
//
// The names are those of simd/complex_neon.hpp, so that a butterfly is written once for both. A quad is a 128-bit group of
// real factors, repeated over the vector, which multiply whole vectors lane by lane number.
#pragma once
#include "simd/sve.hpp"

namespace {

INLINE svbool_t all(svfloat64_t) { return svptrue_b64(); }
INLINE svbool_t all(svfloat32_t) { return svptrue_b32(); }
INLINE svbool_t all(svfloat16_t) { return svptrue_b16(); }

template <class Quad, class T> INLINE Quad load_quad(const T* p) { return svld1rq(Sve<T>::all(), p); }

template <class V> INLINE V add(V a, V b) { return svadd_x(all(a), a, b); }
template <class V> INLINE V sub(V a, V b) { return svsub_x(all(a), a, b); }
template <class V> INLINE V negative(V a) { return svneg_x(all(a), a); }
template <class V> INLINE V add_i(V a, V b) { return svcadd_x(all(a), a, b, 90); }   // a + i b
template <class V> INLINE V sub_i(V a, V b) { return svcadd_x(all(a), a, b, 270); }  // a - i b

// a * c[L], s + a * c[L] and s - a * c[L], the latter two rounded once.
template <int L, class V> INLINE V mul(V a, V c) { return svmul_lane(a, c, L); }
template <int L, class V> INLINE V fma(V s, V a, V c) { return svmla_lane(s, a, c, L); }
template <int L, class V> INLINE V fms(V s, V a, V c) { return svmls_lane(s, a, c, L); }

// The complex product x w. The order is part of the result: products with the imaginary part of x are the fused ones.
INLINE svfloat64_t times(svfloat64_t x, svfloat64_t w) { return svcmla_x(all(x), svmul_lane(w, x, 0), x, w, 90); }
INLINE svfloat32_t times(svfloat32_t x, svfloat32_t w) { return svcmla_x(all(x), svcmla_x(all(x), svdup_f32(0), x, w, 0), x, w, 90); }
INLINE svfloat16_t times(svfloat16_t x, svfloat16_t w) { return svcmla_x(all(x), svcmla_x(all(x), svdup_f16(0), x, w, 0), x, w, 90); }

}  // namespace

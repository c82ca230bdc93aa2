// SVE by element type: the same few names for double, single and half precision and for integers, at any vector length.
//
// Predicated operations are called as the compiler names them (svadd_x, svmla_m, svld1, ...): those are overloaded by
// type already. Here is what is not: how many lanes there are, and how to make predicates and constants.
#pragma once
#include <arm_sve.h>

#include <cstdint>

#include "simd/registers.hpp"

namespace {  // a template compiled for SVE must not be merged with one compiled without

template <class T> struct Sve;

template <> struct Sve<double> {
    using Vector = svfloat64_t;
    static constexpr int quad = 2;  // elements in a 128-bit segment: the reach of a by-element multiply
    static INLINE long lanes() { return svcntd(); }
    static INLINE svbool_t all() { return svptrue_b64(); }
    static INLINE svbool_t below(long i, long n) { return svwhilelt_b64(i, n); }  // the lanes of elements i, i+1, ... that are below n
    static INLINE long count(svbool_t active) { return svcntp_b64(svptrue_b64(), active); }
    static INLINE Vector dup(double value) { return svdup_f64(value); }
    static INLINE Vector zero() { return svdup_f64(0); }
    template <class V> static INLINE Vector same_bits(V v) { return svreinterpret_f64(v); }
};

template <> struct Sve<float> {
    using Vector = svfloat32_t;
    static constexpr int quad = 4;
    static INLINE long lanes() { return svcntw(); }
    static INLINE svbool_t all() { return svptrue_b32(); }
    static INLINE svbool_t below(long i, long n) { return svwhilelt_b32(i, n); }
    static INLINE long count(svbool_t active) { return svcntp_b32(svptrue_b32(), active); }
    static INLINE Vector dup(float value) { return svdup_f32(value); }
    static INLINE Vector zero() { return svdup_f32(0); }
    template <class V> static INLINE Vector same_bits(V v) { return svreinterpret_f32(v); }
};

template <> struct Sve<__fp16> {
    using Vector = svfloat16_t;
    static constexpr int quad = 8;
    static INLINE long lanes() { return svcnth(); }
    static INLINE svbool_t all() { return svptrue_b16(); }
    static INLINE svbool_t below(long i, long n) { return svwhilelt_b16(i, n); }
    static INLINE long count(svbool_t active) { return svcntp_b16(svptrue_b16(), active); }
    static INLINE Vector dup(__fp16 value) { return svdup_f16(value); }
    static INLINE Vector zero() { return svdup_f16(0); }
    template <class V> static INLINE Vector same_bits(V v) { return svreinterpret_f16(v); }
};

// Whole numbers: indices, and the bits of other elements.
template <> struct Sve<std::uint64_t> {
    using Vector = svuint64_t;
    static INLINE Vector dup(std::uint64_t value) { return svdup_u64(value); }
    static INLINE Vector index(std::uint64_t first, std::uint64_t step) { return svindex_u64(first, step); }
    template <class V> static INLINE Vector same_bits(V v) { return svreinterpret_u64(v); }
};

template <> struct Sve<std::uint32_t> {
    using Vector = svuint32_t;
    static INLINE Vector dup(std::uint32_t value) { return svdup_u32(value); }
    static INLINE Vector index(std::uint32_t first, std::uint32_t step) { return svindex_u32(first, step); }
    template <class V> static INLINE Vector same_bits(V v) { return svreinterpret_u32(v); }
};

template <> struct Sve<std::int64_t> {
    using Vector = svint64_t;
    static INLINE long lanes() { return svcntd(); }
    static INLINE svbool_t all() { return svptrue_b64(); }
    static INLINE svbool_t below(long i, long n) { return svwhilelt_b64(i, n); }
    static INLINE Vector zero() { return svdup_s64(0); }
};

template <> struct Sve<std::int32_t> {
    using Vector = svint32_t;
    static INLINE long lanes() { return svcntw(); }
    static INLINE svbool_t all() { return svptrue_b32(); }
    static INLINE svbool_t below(long i, long n) { return svwhilelt_b32(i, n); }
    static INLINE Vector zero() { return svdup_s32(0); }
};

}  // namespace

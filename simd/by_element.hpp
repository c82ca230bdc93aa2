// Multiply-adds that keep sums in registers: SVE instructions in assembly, whose factor may be one element of each 128-bit segment.
//
// They are assembly because the compiler then keeps each sum in one register throughout an unrolled loop; of intrinsics it moves some
// sums from register to register.
#pragma once
#include "simd/sve.hpp"

namespace {

// sum += x * (element `lane` of every segment of y), or -=
template <int lane> INLINE void add_by_element(svfloat16_t& sum, svfloat16_t x, svfloat16_t y)
{
    asm("fmla %0.h, %1.h, %2.h[%3]" : "+w"(sum) : "w"(x), "y"(y), "i"(lane));
}
template <int lane> INLINE void add_by_element(svfloat32_t& sum, svfloat32_t x, svfloat32_t y)
{
    asm("fmla %0.s, %1.s, %2.s[%3]" : "+w"(sum) : "w"(x), "y"(y), "i"(lane));
}
template <int lane> INLINE void add_by_element(svfloat64_t& sum, svfloat64_t x, svfloat64_t y)
{
    asm("fmla %0.d, %1.d, %2.d[%3]" : "+w"(sum) : "w"(x), "x"(y), "i"(lane));
}
template <int lane> INLINE void subtract_by_element(svfloat32_t& sum, svfloat32_t x, svfloat32_t y)
{
    asm("fmls %0.s, %1.s, %2.s[%3]" : "+w"(sum) : "w"(x), "y"(y), "i"(lane));
}
template <int lane> INLINE void subtract_by_element(svfloat64_t& sum, svfloat64_t x, svfloat64_t y)
{
    asm("fmls %0.d, %1.d, %2.d[%3]" : "+w"(sum) : "w"(x), "x"(y), "i"(lane));
}

// The same for complex numbers, half of a product at a time: `part` 0 adds the products of the real parts of x, 1 those of the imaginary
// parts; 2 and 3 subtract them.
template <int lane, int part> INLINE void add_part_by_element(svfloat16_t& sum, svfloat16_t x, svfloat16_t y)
{
    asm("fcmla %0.h, %1.h, %2.h[%3], #%4" : "+w"(sum) : "w"(x), "y"(y), "i"(lane), "i"(part * 90));
}
template <int lane, int part> INLINE void add_part_by_element(svfloat32_t& sum, svfloat32_t x, svfloat32_t y)
{
    asm("fcmla %0.s, %1.s, %2.s[%3], #%4" : "+w"(sum) : "w"(x), "x"(y), "i"(lane), "i"(part * 90));
}
template <int lane, int part> INLINE void add_part_by_element(svfloat64_t& sum, svfloat64_t x, svfloat64_t y)
{
    static_assert(lane == 0);
    asm("fcmla %0.d, %3/m, %1.d, %2.d, #%4" : "+w"(sum) : "w"(x), "w"(y), "Upl"(svptrue_b64()), "i"(part * 90));
}

// sum += a b
INLINE void accumulate(svbool_t active, svfloat16_t& sum, svfloat16_t a, svfloat16_t b)
{
    asm("fmla %0.h, %1/m, %2.h, %3.h" : "+w"(sum) : "Upl"(active), "w"(a), "w"(b));
}
INLINE void accumulate(svbool_t active, svfloat32_t& sum, svfloat32_t a, svfloat32_t b)
{
    asm("fmla %0.s, %1/m, %2.s, %3.s" : "+w"(sum) : "Upl"(active), "w"(a), "w"(b));
}
INLINE void accumulate(svbool_t active, svfloat64_t& sum, svfloat64_t a, svfloat64_t b)
{
    asm("fmla %0.d, %1/m, %2.d, %3.d" : "+w"(sum) : "Upl"(active), "w"(a), "w"(b));
}
INLINE void subtract(svbool_t active, svfloat32_t& sum, svfloat32_t a, svfloat32_t b)
{
    asm("fmls %0.s, %1/m, %2.s, %3.s" : "+w"(sum) : "Upl"(active), "w"(a), "w"(b));
}
// The same for complex numbers, half of a product at a time.
template <int part> INLINE void accumulate_part(svbool_t active, svfloat16_t& sum, svfloat16_t a, svfloat16_t b)
{
    asm("fcmla %0.h, %1/m, %2.h, %3.h, #%4" : "+w"(sum) : "Upl"(active), "w"(a), "w"(b), "i"(part * 90));
}
template <int part> INLINE void accumulate_part(svbool_t active, svfloat32_t& sum, svfloat32_t a, svfloat32_t b)
{
    asm("fcmla %0.s, %1/m, %2.s, %3.s, #%4" : "+w"(sum) : "Upl"(active), "w"(a), "w"(b), "i"(part * 90));
}
template <int part> INLINE void accumulate_part(svbool_t active, svfloat64_t& sum, svfloat64_t a, svfloat64_t b)
{
    asm("fcmla %0.d, %1/m, %2.d, %3.d, #%4" : "+w"(sum) : "Upl"(active), "w"(a), "w"(b), "i"(part * 90));
}

// y = the elements at b + offset bytes that `active` selects, in every segment. As this may change memory as far as the compiler
// knows, it doesn't load the operands of later steps early: there are just enough registers for one step.
template <int offset> INLINE void load_quad(svbool_t active, const __fp16* b, svfloat16_t& y)
{
    asm volatile("ld1rqh %0.h, %1/z, [%2, #%3]" : "=y"(y) : "Upl"(active), "r"(b), "i"(offset) : "memory");
}
template <int offset> INLINE void load_quad(svbool_t active, const float* b, svfloat32_t& y)
{
    asm volatile("ld1rqw %0.s, %1/z, [%2, #%3]" : "=y"(y) : "Upl"(active), "r"(b), "i"(offset) : "memory");
}
template <int offset> INLINE void load_quad(svbool_t active, const double* b, svfloat64_t& y)
{
    asm volatile("ld1rqd %0.d, %1/z, [%2, #%3]" : "=x"(y) : "Upl"(active), "r"(b), "i"(offset) : "memory");
}
template <int offset> INLINE void load_quad(svbool_t active, const std::int32_t* b, svint32_t& y)
{
    asm volatile("ld1rqw %0.s, %1/z, [%2, #%3]" : "=y"(y) : "Upl"(active), "r"(b), "i"(offset) : "memory");
}
template <int offset> INLINE void load_quad(svbool_t active, const std::int64_t* b, svint64_t& y)
{
    asm volatile("ld1rqd %0.d, %1/z, [%2, #%3]" : "=w"(y) : "Upl"(active), "r"(b), "i"(offset) : "memory");
}

// The same with an offset in a register, which counts numbers.
INLINE void load_quad_at(svbool_t active, const __fp16* b, long offset, svfloat16_t& y)
{
    asm volatile("ld1rqh %0.h, %1/z, [%2, %3, lsl #1]" : "=y"(y) : "Upl"(active), "r"(b), "r"(offset) : "memory");
}
INLINE void load_quad_at(svbool_t active, const float* b, long offset, svfloat32_t& y)
{
    asm volatile("ld1rqw %0.s, %1/z, [%2, %3, lsl #2]" : "=y"(y) : "Upl"(active), "r"(b), "r"(offset) : "memory");
}
INLINE void load_quad_at(svbool_t active, const double* b, long offset, svfloat64_t& y)
{
    asm volatile("ld1rqd %0.d, %1/z, [%2, %3, lsl #3]" : "=x"(y) : "Upl"(active), "r"(b), "r"(offset) : "memory");
}

// y = the vector at b + index. The compiler would compute most such addresses beforehand, when many vectors share an index.
INLINE void load_at(svbool_t active, const __fp16* b, long index, svfloat16_t& y)
{
    asm volatile("ld1h %0.h, %1/z, [%2, %3, lsl #1]" : "=w"(y) : "Upl"(active), "r"(b), "r"(index) : "memory");
}
INLINE void load_at(svbool_t active, const float* b, long index, svfloat32_t& y)
{
    asm volatile("ld1w %0.s, %1/z, [%2, %3, lsl #2]" : "=w"(y) : "Upl"(active), "r"(b), "r"(index) : "memory");
}
INLINE void load_at(svbool_t active, const double* b, long index, svfloat64_t& y)
{
    asm volatile("ld1d %0.d, %1/z, [%2, %3, lsl #3]" : "=w"(y) : "Upl"(active), "r"(b), "r"(index) : "memory");
}

// Fetches vector `i` of the floats or doubles from x on into the first cache.
template <int i, class R> INLINE void prefetch(const R* x)
{
    asm volatile("prfd pldl1keep, %0, [%1, #%2, mul vl]" : : "Upl"(svptrue_b8()), "r"(x), "i"(i));
}

// Moves an address or a number on in one addition: the compiler would otherwise keep one for every step.
template <class Position> INLINE void advance(Position& position, long distance)
{
    position += distance;
    asm volatile("" : "+r"(position));
}

}  // namespace

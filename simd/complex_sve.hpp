// SVE vectors of whole complex numbers, real parts in the even lanes, at any vector length and in three precisions.
//
// The names are those of simd/complex_neon.hpp, so that a butterfly is written once for both. A real factor, by which whole vectors
// are multiplied, is in all lanes of its register: instructions take single lanes only from the first 8 or 16 registers.
#pragma once
#include "simd/sve.hpp"

namespace {

INLINE svbool_t all(svfloat64_t) { return svptrue_b64(); }
INLINE svbool_t all(svfloat32_t) { return svptrue_b32(); }
INLINE svbool_t all(svfloat16_t) { return svptrue_b16(); }

template <int L, class T> INLINE auto load_factor(const T* p) { return Sve<T>::dup(*p); }

template <class V> INLINE V add(V a, V b) { return svadd_x(all(a), a, b); }
template <class V> INLINE V sub(V a, V b) { return svsub_x(all(a), a, b); }
template <class V> INLINE V negative(V a) { return svneg_x(all(a), a); }
template <class V> INLINE V add_i(V a, V b) { return svcadd_x(all(a), a, b, 90); }   // a + i b
template <class V> INLINE V sub_i(V a, V b) { return svcadd_x(all(a), a, b, 270); }  // a - i b

// a c, s + a c and s - a c, the latter two rounded once.
template <int L, class V> INLINE V mul(V a, V c) { return svmul_x(all(a), a, c); }
template <int L, class V> INLINE V fma(V s, V a, V c) { return svmla_x(all(a), s, a, c); }
template <int L, class V> INLINE V fms(V s, V a, V c) { return svmls_x(all(a), s, a, c); }

// The complex product x w. The order is part of the result: products with the imaginary part of x are the fused ones.
INLINE svfloat64_t times(svfloat64_t x, svfloat64_t w) { return svcmla_x(all(x), svmul_lane(w, x, 0), x, w, 90); }
INLINE svfloat32_t times(svfloat32_t x, svfloat32_t w) { return svcmla_x(all(x), svcmla_x(all(x), svdup_f32(0), x, w, 0), x, w, 90); }
INLINE svfloat16_t times(svfloat16_t x, svfloat16_t w) { return svcmla_x(all(x), svcmla_x(all(x), svdup_f16(0), x, w, 0), x, w, 90); }

// N vectors in memory, each with an address that is part of the instruction. The compiler, which keeps on the stack what doesn't
// fit the registers, would compute most of them. What is got after forget() is read again, not kept in a register.
template <class V, class T, int N> class Saved
{
public:
    INLINE Saved()
    {
        unroll<bases>([&](auto i) INLINED { base[i] = memory + (reach * i + reach / 2) * Sve<T>::lanes(); });
        forget();
    }
    INLINE void forget()
    {
        unroll<bases>([&](auto i) INLINED { asm("" : "+r"(base[i])); });
    }
    template <int I> INLINE void set(V v) { svst1_vnum(Sve<T>::all(), base[I / reach], I % reach - reach / 2, v); }
    template <int I> INLINE V get() const { return svld1_vnum(Sve<T>::all(), base[I / reach], I % reach - reach / 2); }

private:
    static constexpr int longest = 256 / sizeof(T);                    // elements of a vector
    static constexpr int reach = 16, bases = (N + reach - 1) / reach;  // vectors around an address: -8 to 7
    alignas(16) T memory[N * longest];
    T* base[bases];
};

}  // namespace

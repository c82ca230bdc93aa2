// Makes elements of C of the finished sums of a tile, for every pair of types that a product may have.
//
// Alpha times a sum is added to C in the arithmetic of C, in one fused operation. If operands of 16 bits meet a C of another type,
// or C is bf16, that arithmetic is single precision: the sums are widened, C too, and the new elements are rounded once.
#pragma once
#include "blas/kernel/matrices/panel_copy.hpp"
#include "blas/kernel/products/panel_product.hpp"
#include "blas/kernel/products/tile.hpp"

namespace blas::kernel {
namespace {

// P is what the operands are packed as, T the type of C.
template <class P, class T> using Arithmetic = std::conditional_t<std::is_same_v<P, T>, T, Wide<T>>;
// The sums are complex, unless real operands meet a complex C.
template <class P, class T> using SumOf =
    std::conditional_t<is_complex<P> || std::is_same_v<P, InParts>, Arithmetic<P, T>, Real<Arithmetic<P, T>>>;
// How many vectors of results come from the sums of one vector of rows.
template <class P, class T> constexpr int results = sizeof(Arithmetic<P, T>) / sizeof(Real<P>) / parts<P>;

// Vector i of the real numbers of C, as they are in its arithmetic.
template <class A, class R> INLINE Vector<A> load_result(svbool_t active, const R* c, int64_t i)
{
    if constexpr (std::is_same_v<A, R>) return svld1_vnum(active, c, i);
    else return load(active, c + i * Sve<A>::lanes());
}
template <class A, class R> INLINE void store_result(svbool_t active, R* c, int64_t i, Vector<A> x)
{
    if constexpr (std::is_same_v<A, R>) svst1_vnum(active, c, i, x);
    else store(active, c + i * Sve<A>::lanes(), x);
}

// Number `part` of the vectors of results that come from vector `at` of the sums. Those in parts are sums of x y, where x has the rows
// and y was packed conjugate, with its parts exchanged, if just one of the two is.
template <class P, class T, int all, class Sums> INLINE auto result(Sums sum, int at, bool part, Conjugate conjugate)
{
    if constexpr (results<P, T> == 1) return sum[at];
    else if constexpr (std::is_same_v<P, InParts>) {
        const svbool_t crosswise = svdup_b32(conjugate.x != conjugate.y), negated = svdup_b32(conjugate.y);
        const svfloat32_t difference = svsub_x(svptrue_b32(), sum[at], sum[at + 2 * all]), mixed = sum[at + all];
        const svfloat32_t re = svsel(crosswise, mixed, difference), im = svsel(crosswise, difference, mixed);
        const svfloat32_t signed_im = svneg_m(im, negated, im);
        return part ? svzip2(re, signed_im) : svzip1(re, signed_im);
    } else {
        const auto s = sum[at], twice = part ? svzip2(s, s) : svzip1(s, s);
        if constexpr (std::is_same_v<Real<P>, Fp16>) return svcvt_f32_f16_x(svptrue_b32(), twice);
        else return twice;
    }
}

// Fetches the rows of the next tile in a column, which take as many bytes as the current ones, while those are written.
template <int bytes> INLINE void prefetch_next(const void* rows)
{
    constexpr int line = 64, word = 8;  // multiples of which an instruction can add
    unroll<(bytes + line - 1) / line>(
        [&](auto i) INLINED { __builtin_prefetch(static_cast<const char*>(rows) + 2 * bytes - word - i * line); });
}

// A vector of results in a row of C. Numbers of 16 bits pass through lanes of 32, complex halves as pairs.
template <class T> INLINE auto load_row(svbool_t active, const T* c, int64_t ldc)
{
    return svld1_gather_index(active, reals(c), places(T(), ldc));
}
template <class T> INLINE void store_row(svbool_t active, T* c, int64_t ldc, Vector<T> x)
{
    svst1_scatter_index(active, reals(c), places(T(), ldc), x);
}
INLINE auto load_row(svbool_t active, const Complex<Fp16>* c, int64_t ldc)
{
    return svreinterpret_f16(load_row(active, reinterpret_cast<const float*>(c), ldc));
}
INLINE void store_row(svbool_t active, Complex<Fp16>* c, int64_t ldc, svfloat16_t x)
{
    store_row(active, reinterpret_cast<float*>(c), ldc, svreinterpret_f32(x));
}
INLINE auto load_row(svbool_t active, const Fp16* c, int64_t ldc)
{
    const svint32_t place = places(float(), ldc);
    const svuint32_t first = svld1uh_gather_index_u32(svunpklo(active), bits(c), place),
                     second = svld1uh_gather_index_u32(svunpkhi(active), bits(c + svcntw() * ldc), place);
    return svuzp1(svreinterpret_f16(first), svreinterpret_f16(second));
}
INLINE void store_row(svbool_t active, Fp16* c, int64_t ldc, svfloat16_t x)
{
    const svint32_t place = places(float(), ldc);
    svst1h_scatter_index(svunpklo(active), bits(c), place, svunpklo(svreinterpret_u16(x)));
    svst1h_scatter_index(svunpkhi(active), bits(c + svcntw() * ldc), place, svunpkhi(svreinterpret_u16(x)));
}
template <class T>
requires std::is_same_v<Real<T>, Bf16> INLINE auto load_row(svbool_t active, const T* c, int64_t ldc)
{
    return svreinterpret_f32(svlsl_x(active, svld1uh_gather_index_u32(active, bits(reals(c)), places(Wide<T>(), ldc)), 16));
}
template <class T>
requires std::is_same_v<Real<T>, Bf16> INLINE void store_row(svbool_t active, T* c, int64_t ldc, svfloat32_t x)
{
    svst1h_scatter_index(active, bits(reals(c)), places(Wide<T>(), ldc), nearest_bf16(active, x));
}

// The active places of result number i of a column, when `last` are those of its last vector of sums, the one that may be partial.
template <class P, class T, int V> INLINE svbool_t active_in_result(int i, svbool_t last, int64_t rows)
{
    using S = Sve<Real<Arithmetic<P, T>>>;
    if (i / results<P, T> < V - 1) return S::all();
    return results<P, T> == 1 ? last : S::below(i * S::lanes(), rows * parts<T>);
}

// C += alpha times the sums of a tile, or C = alpha times them with `replace`.
template <class P, class T, int V, int N, class Sums>
INLINE void add_tile(svbool_t last, int64_t rows, Sums sum, Wide<T> alpha, T* c, int64_t ldc, bool replace, Conjugate conjugate)
{
    using A = Arithmetic<P, T>;
    constexpr int count = V * results<P, T>, bytes = count * 32 * sizeof(T) / sizeof(A);  // of 256-bit vectors
    const Vector<A> factor = repeat(narrow<A>(alpha));
    const auto active = [&](int i) INLINED { return active_in_result<P, T, V>(i, last, rows); };
    unroll<N>([&](auto j) INLINED {
        if (V > 1) prefetch_next<bytes>(c);
        registers<Vector<A>, count>([&](auto x) INLINED {
            unroll<count>([&](auto i) INLINED {
                const Vector<A> old = load_result<Real<A>>(replace ? svpfalse() : active(i), reals(c), i);
                x[i] = add_multiple<SumOf<P, T>>(
                    Sve<Real<A>>::all(), old, factor, result<P, T, V * N>(sum, j * V + i / results<P, T>, i % results<P, T>, conjugate));
            });
            asm volatile("" : "+r"(c) : : "memory");
            unroll<count>([&](auto i) INLINED { store_result<Real<A>>(active(i), reals(c), i, x[i]); });
        });
        c += ldc;
    });
}

// The same if the lanes of a tile are columns of C: a vector of results belongs to one of N rows.
template <class P, class T, int V, int N, class Sums>
INLINE void add_tile_across(svbool_t last, int64_t columns, Sums sum, Wide<T> alpha, T* c, int64_t ldc, bool replace, Conjugate conjugate)
{
    using A = Arithmetic<P, T>;
    const Vector<A> factor = repeat(narrow<A>(alpha));
    unroll<V * results<P, T>>([&](auto i) INLINED {
        const svbool_t active = active_in_result<P, T, V>(i, last, columns), read = replace ? svpfalse() : active;
        T* to = c;
        unroll<N>([&](auto j) INLINED {
            const Vector<A> sums = result<P, T, V * N>(sum, j * V + i / results<P, T>, i % results<P, T>, conjugate);
            store_row(active, to, ldc, add_multiple<SumOf<P, T>>(Sve<Real<A>>::all(), load_row(read, to, ldc), factor, sums));
            advance(to, 1);
        });
        advance(c, per_vector<A>() * ldc);
    });
}

}  // namespace
}  // namespace blas::kernel

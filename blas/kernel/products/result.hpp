// From finished sums to elements of C, for every pair of types that a product may have.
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
template <class A, class R> INLINE Vector<A> load_result(svbool_t at, const R* c, int64_t i)
{
    if constexpr (std::is_same_v<A, R>) return svld1_vnum(at, c, i);
    else return load(at, c + i * Sve<A>::lanes());
}
template <class A, class R> INLINE void store_result(svbool_t at, R* c, int64_t i, Vector<A> x)
{
    if constexpr (std::is_same_v<A, R>) svst1_vnum(at, c, i, x);
    else store(at, c + i * Sve<A>::lanes(), x);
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
    constexpr int line = 64;
    unroll<(bytes + line - 1) / line>(
        [&](auto i) INLINED { __builtin_prefetch(static_cast<const char*>(rows) + 2 * bytes - 1 - i * line); });
}

// C += alpha times the sums of a tile, or C = alpha times them with `replace`.
template <class P, class T, int V, int N, class Sums>
INLINE void add_tile(svbool_t active, int64_t rows, Sums sum, Wide<T> alpha, T* c, int64_t ldc, bool replace, Conjugate conjugate)
{
    using A = Arithmetic<P, T>;
    using S = Sve<Real<A>>;
    constexpr int count = V * results<P, T>, bytes = count * 32 * sizeof(T) / sizeof(A);  // of 256-bit vectors
    const Vector<A> factor = repeat(narrow<A>(alpha));
    const auto here = [&](int i) INLINED {
        return results<P, T> == 1 ? active : V > 1 ? S::all() : S::below(i * S::lanes(), rows * parts<T>);
    };
    unroll<N>([&](auto j) INLINED {
        if (V > 1) prefetch_next<bytes>(c);
        registers<Vector<A>, count>([&](auto x) INLINED {
            unroll<count>([&](auto i) INLINED {
                const Vector<A> old = load_result<Real<A>>(replace ? svpfalse() : here(i), reals(c), i);
                x[i] = add_multiple<SumOf<P, T>>(
                    here(i), old, factor, result<P, T, V * N>(sum, j * V + i / results<P, T>, i % results<P, T>, conjugate));
            });
            asm volatile("" : "+r"(c) : : "memory");
            unroll<count>([&](auto i) INLINED { store_result<Real<A>>(here(i), reals(c), i, x[i]); });
        });
        c += ldc;
    });
}

}  // namespace

template <class P, class T> void add_panel_product(
    int64_t m, int64_t n, int64_t steps, Wide<T> alpha, const P* a, const P* b, T* c, int64_t ldc, bool replace, Conjugate conjugate)
{
    const auto put = [&](auto V, auto N, int64_t row, int64_t column, int64_t rows, svbool_t active, auto sum)
                         INLINED { add_tile<P, T, V, N>(active, rows, sum, alpha, c + row + column * ldc, ldc, replace, conjugate); };
    for_each_tile(m, n, steps, a, b, all_steps(steps), put);
}

}  // namespace blas::kernel

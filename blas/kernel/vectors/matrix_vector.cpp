// Products of matrices and vectors, made of passes over a few neighbouring columns.
//
// While a column is in registers, a multiple of it can be added to a vector, and its product with another vector can be
// summed: that is A x and A^T x. A pass does one or both for G columns at a time, so that the vectors are read once for all of
// them. The order in which the terms of a result are added is part of the result; it is told where it is decided.
#include "blas/kernel/vectors/matrix_vector.hpp"

#include <algorithm>
#include <type_traits>

#include "blas/kernel/matrices/operand.hpp"
#include "blas/kernel/vectors/formula.hpp"
#include "simd/by_element.hpp"

namespace blas::kernel {
namespace {

template <class T> using Vector = typename Sve<Real<T>>::Vector;

// What a product takes from a matrix: nothing, the matrix itself, or its conjugate. In a real matrix the last two are one.
enum class Use { none, plain, conjugate };
template <class T> constexpr Use conjugate = is_complex<T> ? Use::conjugate : Use::plain;
constexpr int rotation(Use use) { return use == Use::conjugate ? 270 : 90; }  // of the terms with an imaginary part of the matrix

// y_rows += alpha A x_columns, and y_columns += alpha A^T x_rows.
template <class T> struct Operands {
    T alpha;
    bool conjugate_x;
    const T* x_columns;
    T* y_rows;
    const T* x_rows;
    T* y_columns;
};

// sum + alpha v, or alpha conj(v)
template <class R, class V> INLINE V add_scaled(V sum, V v, Complex<R> alpha, bool conjugate)
{
    const svbool_t all = svptrue_b8();
    const V factor = repeat(alpha), factor_of_imaginary = conjugate ? V(svneg_x(all, factor)) : factor;
    return add_multiple<Complex<R>>(all, sum, factor, factor_of_imaginary, v);
}
template <class R, class V> INLINE V scaled(V v, R alpha, bool) { return multiply(alpha, v); }
template <class R, class V> INLINE V scaled(V v, Complex<R> alpha, bool conjugate)
{
    return add_scaled(V(Sve<R>::zero()), v, alpha, conjugate);
}

// y + alpha sum, or alpha conj(sum), for a sum spread over the lanes. Complex lanes are scaled before they are added up. y is added
// to their total or, with y_first, to the first of them.
template <bool y_first, class R, class V> INLINE R add_sum(R y, V sum, R alpha, bool)
{
    return fma(alpha, R(svaddv(svptrue_b8(), sum)), y);
}
template <bool y_first, class R, class V> INLINE Complex<R> add_sum(Complex<R> y, V sum, Complex<R> alpha, bool conjugate)
{
    const V zero = Sve<R>::zero(), start = y_first ? V(svsel(Sve<R>::below(0, 2), repeat(y), zero)) : zero;
    const V terms = add_scaled(start, sum, alpha, conjugate);
    const Complex<R> total{svaddv(svptrue_b8(), svuzp1(terms, zero)), svaddv(svptrue_b8(), svuzp2(terms, zero))};
    return y_first ? total : Complex<R>{y.re + total.re, y.im + total.im};
}

// 1, 2 or 4 vectors from `first` on, added in pairs.
template <int count, class V, int N> INLINE V total(Registers<V, N> v, int first)
{
    if constexpr (count == 1) return v[first];
    else return add(total<count / 2>(v, first), total<count / 2>(v, first + count / 2));
}

// In a complex A x, the terms with imaginary parts of A follow those with real parts of a whole group of columns.
template <class T, Use down> constexpr bool by_parts = is_complex<T>&& down != Use::none;

// So many vectors are taken from a column before the next one is touched. Columns a power of two apart drive each other out of the cache,
// so that it should be whole lines.
template <class T, Use down, Use across> constexpr int at_once()
{
    if (by_parts<T, down>) return 1;
    return std::is_same_v<T, double> && down != Use::none && across != Use::none ? 2 : 4;  // there are no registers for more
}

// `count` vectors of rows of G columns. `down` says what A x_columns takes from A, `across` what A^T x_rows takes.
template <class T, int G, Use down, Use across, int count, int part, class V, int N> INLINE void step(
    svbool_t active, const int64_t* at, const T* a, int64_t lda, const Operands<T>& o, Registers<V, G> factor, Registers<V, N> sum)
{
    constexpr bool keeps = by_parts<T, down>;
    registers<V, 2 * count + (keeps ? G : 1)>([&](auto v) INLINED {  // of x, y and A
        constexpr int y = count, first = 2 * count;
        unroll<count>([&](auto i) INLINED {
            if constexpr (across != Use::none) v[i] = svld1(active, reals(o.x_rows) + at[i]);
            if constexpr (down != Use::none) v[y + i] = svld1(active, reals(o.y_rows) + at[i]);
        });
        unroll<G>([&](auto k) INLINED {
            unroll<count>([&](auto i) INLINED {
                constexpr int element = first + (keeps ? k : 0), s = k * (N / G) + (part + i) % (N / G);
                v[element] = svld1(active, reals(a + k * lda) + at[i]);
                if constexpr (is_complex<T>) {
                    if constexpr (down != Use::none) v[y + i] = svcmla_x(active, v[y + i], v[element], factor[k], 0);
                    if constexpr (across != Use::none) sum[s] = add_product<across == Use::conjugate>(active, sum[s], v[element], v[i]);
                } else {
                    if constexpr (down != Use::none) accumulate(active, v[y + i], v[element], factor[k]);
                    if constexpr (across != Use::none) accumulate(active, sum[s], v[element], v[i]);
                }
            });
            asm volatile("" : : : "memory");  // keeps the compiler from loading more columns than there are registers for
        });
        if constexpr (keeps) unroll<G>([&](auto k) INLINED { v[y] = svcmla_x(active, v[y], v[first + k], factor[k], rotation(down)); });
        if constexpr (down != Use::none) unroll<count>([&](auto i) INLINED { svst1(active, reals(o.y_rows) + at[i], v[y + i]); });
    });
}

// G columns. The sum over a column is kept in `sums` parts: vectors are added to one after the other, in whole rounds of four, and what
// is left at the end goes to the first. Only columns of packed Hermitian matrices have complex sums in parts.
template <class T, int G, Use down, Use across, int sums> INLINE void pass(int64_t m, const T* a, int64_t lda, const Operands<T>& o)
{
    using S = Sve<Real<T>>;
    const int64_t end = m * parts<T>, lanes = S::lanes();
    registers<Vector<T>, G>([&](auto factor) INLINED {
        registers<Vector<T>, G * sums>([&](auto sum) INLINED {
            if constexpr (down != Use::none)
                unroll<G>([&](auto k) INLINED { factor[k] = scaled(repeat(o.x_columns[k]), o.alpha, o.conjugate_x); });
            if constexpr (across != Use::none) unroll<G * sums>([&](auto k) INLINED { sum[k] = S::zero(); });

            const auto take = [&](auto count, auto part, svbool_t active, const int64_t* at)
                                  INLINED { step<T, G, down, across, count, part>(active, at, a, lda, o, factor, sum); };
            // Each of four steps has an index of its own, unrelated to the others as far as the compiler knows: else it would compute
            // the address of every vector.
            int64_t at[4];
            unroll<4>([&](auto k) INLINED {
                at[k] = k * lanes;
                asm("" : "+r"(at[k]));
            });
            constexpr std::integral_constant<int, at_once<T, down, across>()> count;
            while (at[0] <= end - 4 * lanes) {
                unroll<4 / count>([&](auto k) INLINED { take(count, std::integral_constant<int, k * count>(), S::all(), at + k * count); });
                unroll<4>([&](auto k) INLINED { at[k] += 4 * lanes; });
            }
            int64_t i = at[0];
            for (svbool_t active = S::below(i, end); svptest_first(S::all(), active); active = S::below(i += lanes, end))
                take(std::integral_constant<int, 1>(), std::integral_constant<int, 0>(), active, &i);

            if constexpr (across != Use::none)
                unroll<G>([&](auto k) INLINED {
                    constexpr bool packed = is_complex<T> && sums > 1;
                    o.y_columns[k] = add_sum<packed>(o.y_columns[k], total<sums>(sum, k * sums), o.alpha, o.conjugate_x);
                });
        });
    });
}

// Up to so many columns, all that are left go together. Else their number would show in the result: in a complex A x, and in double
// precision, where sums over fewer columns have more parts.
template <class T, Use down, Use across> constexpr int any_width()
{
    if (by_parts<T, down>) return 1;
    return std::is_same_v<T, double> && across != Use::none ? 3 : 7;
}

// All n columns: groups of G while they last, then narrower ones. Only double precision keeps more than one partial sum.
template <class T, int G, Use down, Use across> void by_groups(int64_t m, int64_t n, const T* a, int64_t lda, Operands<T> o)
{
    constexpr int sums = !std::is_same_v<T, double> || across == Use::none ? 1 : G >= 4 ? 2 : 4;
    for (; n >= G; n -= G, a += G * lda) {
        pass<T, G, down, across, sums>(m, a, lda, o);
        if constexpr (down != Use::none) o.x_columns += G;
        if constexpr (across != Use::none) o.y_columns += G;
    }
    constexpr int narrower = G - 1 <= any_width<T, down, across>() ? G - 1 : G / 2;
    if constexpr (narrower > 0)
        if (n > 0) by_groups<T, narrower, down, across>(m, n, a, lda, o);
}

// Of columns that compete in the cache, fewer are read at a time. That changes the order of additions in a complex A x, so the rule is
// part of the result.
template <class T, Use down, Use across> void all_columns(int64_t m, int64_t n, const T* a, int64_t lda, const Operands<T>& o)
{
    if constexpr (by_parts<T, down>) {
        constexpr int narrow = sizeof(T) == 8 ? 4 : 2;
        if (compete_in_cache(lda * int64_t(sizeof(T)))) return by_groups<T, narrow, down, across>(m, n, a, lda, o);
    }
    by_groups<T, 8, down, across>(m, n, a, lda, o);
}

}  // namespace

template <class T> void gemv(Op op, int64_t m, int64_t n, T alpha, const T* a, int64_t lda, const T* x, T* y, bool conjugate_x)
{
    if (!transposed(op)) {
        const Operands<T> o{alpha, conjugate_x, x, y, nullptr, nullptr};
        if (conjugated(op)) all_columns<T, conjugate<T>, Use::none>(m, n, a, lda, o);
        else all_columns<T, Use::plain, Use::none>(m, n, a, lda, o);
    } else {
        // A^T conj(x) is the conjugate of A^H x, and A^H conj(x) that of A^T x.
        const Operands<T> o{alpha, conjugate_x, nullptr, nullptr, x, y};
        if (conjugated(op) != conjugate_x) all_columns<T, Use::none, conjugate<T>>(m, n, a, lda, o);
        else all_columns<T, Use::none, Use::plain>(m, n, a, lda, o);
    }
}

template <class T> void gemv_mirrored(
    bool conjugate_p, int64_t m, int64_t n, T alpha, const T* p, int64_t ldp, const T* x_columns, T* y_rows, const T* x_rows, T* y_columns)
{
    const Operands<T> o{alpha, false, x_columns, y_rows, x_rows, y_columns};
    if (conjugate_p) all_columns<T, conjugate<T>, Use::plain>(m, n, p, ldp, o);
    else all_columns<T, Use::plain, conjugate<T>>(m, n, p, ldp, o);
}

template <class T>
void gemv_mirrored_column(bool conjugate_p, int64_t m, T alpha, const T* p, const T* x_column, T* y_rows, const T* x_rows, T* y_column)
{
    const Operands<T> o{alpha, false, x_column, y_rows, x_rows, y_column};
    if (conjugate_p) pass<T, 1, Use::conjugate, Use::plain, 4>(m, p, 0, o);
    else pass<T, 1, Use::plain, Use::conjugate, 4>(m, p, 0, o);
}

// One vector of rows after the other, in all columns that have some of them.
template <bool upper, class T> INLINE void complete_square(bool conjugate, int64_t n, const T* a, int64_t lda, T* square)
{
    const svbool_t in_place = negated_places<T>(conjugate), mirrored = negated_places<T>(!conjugate);
    const auto along_row = places(T(), n);
    for (int64_t i = 0; i < n; i += per_vector<T>()) {
        const auto rows_below = [&](int64_t end) INLINED { return Sve<Real<T>>::below(i * parts<T>, end * parts<T>); };
        const svbool_t all = rows_below(n);
        const int64_t first = upper ? i : 0, end = upper ? n : std::min(i + per_vector<T>(), n);
        const T* from = a + i + first * lda;
        T *to = square + i + first * n, *image = square + first + i * n;
#pragma GCC unroll 4
        for (int64_t j = first; j < end; ++j, from += lda, to += n, ++image) {
            const svbool_t active = upper ? rows_below(j + 1) : svnot_z(all, rows_below(j));
            const Vector<T> v = svld1(active, reals(from));
            svst1(active, reals(to), negate<T>(in_place, v));
            svst1_scatter_index(active, reals(image), along_row, negate<T>(mirrored, v));
        }
    }
}

template <class T> void complete_square(Triangle triangle, bool conjugate, int64_t n, const T* a, int64_t lda, T* square)
{
    if (triangle == Triangle::upper) complete_square<true>(conjugate, n, a, lda, square);
    else complete_square<false>(conjugate, n, a, lda, square);
    if constexpr (is_complex<T>)
        for (int64_t j = 0; j < n; ++j) square[j + j * n].im = 0;
}

template <int count, class T> void axpy_columns(int64_t m, const T (&alpha)[count], const T* x, T* a, int64_t lda, bool conjugate)
{
    using V = Vector<T>;
    with_factors(alpha, conjugate, [&](auto factor) INLINED {
        for_each_stretch<Real<T>>(m * parts<T>, [&](auto vectors, svbool_t active, int64_t at) INLINED {
            registers<V, vectors>([&](auto v) INLINED {
                unroll<vectors>([&](auto i) INLINED { v[i] = svld1_vnum(active, reals(x) + at, i); });
                unroll<count>([&](auto k) INLINED {
                    auto* const column = reals(a + k * lda) + at;
                    unroll<vectors>([&](auto i) INLINED {
                        const V sum = svld1_vnum(active, column, i);
                        svst1_vnum(active, column, i, add_multiple<T>(active, sum, factor[k], factor[count + k], v[i]));
                    });
                });
            });
        });
    });
}

#define INSTANTIATE(T)                                                                                     \
    template void gemv(Op, int64_t, int64_t, T, const T*, int64_t, const T*, T*, bool);                    \
    template void gemv_mirrored(bool, int64_t, int64_t, T, const T*, int64_t, const T*, T*, const T*, T*); \
    template void complete_square(Triangle, bool, int64_t, const T*, int64_t, T*);                         \
    template void axpy_columns(int64_t, const T(&)[2], const T*, T*, int64_t, bool);                       \
    template void axpy_columns(int64_t, const T(&)[3], const T*, T*, int64_t, bool);                       \
    template void axpy_columns(int64_t, const T(&)[4], const T*, T*, int64_t, bool);
#define INSTANTIATE_COMPLEX(T) \
    INSTANTIATE(T)             \
    template void gemv_mirrored_column(bool, int64_t, T, const T*, const T*, T*, const T*, T*);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE_COMPLEX(Complex<float>)
INSTANTIATE_COMPLEX(Complex<double>)

}  // namespace blas::kernel

// Sweeps take a few columns at a time. The small triangle on their diagonal is computed number by number, the rows beside it with
// vectors for all of these columns at once, so that the rest of x is read and written only once. Every element of x is a chain of fused
// operations in the order of the columns.
#include "blas/kernel/vectors/column_sweep.hpp"

#include "blas/kernel/vectors/multiples.hpp"
#include "blas/kernel/vectors/reciprocal.hpp"

namespace blas::kernel {
namespace {

template <class R> INLINE R add_term(R sum, R a, R x) { return fma(a, x, sum); }
template <class R> INLINE Complex<R> add_term(Complex<R> sum, Complex<R> a, Complex<R> x) { return add_product(sum, a, x); }

// Real columns whose element of x is zero are left out.
template <class R> INLINE bool is_left_out(R x) { return x == 0; }
template <class R> INLINE bool is_left_out(Complex<R>) { return false; }
template <int count, class T> INLINE bool has_zero(const T (&x)[count])
{
    bool any = false;
    unroll<count>([&](auto k) INLINED { any = any || is_left_out(x[k]); });
    return any;
}

// Where a sweep is: at the first of the next columns. Rows and columns are counted from there in its order, which goes forward or, for
// a `row` of -1, backward in memory.
template <class T, int row> class Place
{
    const T* diagonal;
    int64_t column, bend;
    T* x;
    bool conjugate;

    template <int count> INLINE void add_columns(int64_t i, int64_t end, const T* (&first)[count], const T (&factor)[count]) const
    {
        const int64_t lowest = row > 0 ? i : 1 - end;
        unroll<count>([&](auto k) INLINED { first[k] += lowest; });
        add_multiples(end - i, first, factor, conjugate, x + lowest);
    }

public:
    INLINE explicit Place(const ColumnSweep<T>& a) : diagonal(a.diagonal), column(row * a.lda), bend(a.bend), x(a.x), conjugate(a.conjugate)
    {
    }
    INLINE int64_t to_column(int64_t j) const { return j * column + j * (j - 1) / 2 * bend; }
    INLINE T at(int64_t i, int64_t j) const { return conjugate_if(conjugate, diagonal[i * row + to_column(j)]); }
    INLINE T& unknown(int64_t i) const { return x[i * row]; }
    INLINE void advance(int64_t count)
    {
        diagonal += count * row + to_column(count);
        column += count * bend;
        x += count * row;
    }

    // Rows i to end - 1 of x += factor[0] a + factor[1] a' + ..., for columns from number j on.
    template <int count> INLINE void add_in_order(int64_t i, int64_t end, const T (&factor)[count], int64_t j = 0) const
    {
        const T* first[count];
        unroll<count>([&](auto k) INLINED { first[k] = diagonal + to_column(j + k); });
        add_columns(i, end, first, factor);
    }
    // The same in the order of memory.
    template <int count> INLINE void add_in_memory_order(int64_t i, int64_t end, const T (&factor)[count]) const
    {
        if (row > 0) return add_in_order(i, end, factor);
        const T* first[count];
        T reversed[count];
        unroll<count>([&](auto k) INLINED {
            first[k] = diagonal + to_column(count - 1 - k);
            reversed[k] = factor[count - 1 - k];
        });
        add_columns(i, end, first, reversed);
    }
    // The same without those whose element of x is zero. This element is the negative factor.
    template <int count> INLINE void add_nonzero(int64_t i, int64_t end, const T (&factor)[count]) const
    {
        if (!has_zero(factor)) return add_in_order(i, end, factor);
        for (int64_t j = 0; j < count; ++j)
            if (unknown(j) != 0) add_in_order(i, end, {-unknown(j)}, j);
    }
};

// `done` columns come before these. If there is a zero among several elements of x, each column goes alone.
template <int count, class T, int row> INLINE void multiply_next(Place<T, row> a, int64_t done, bool unit)
{
    T x[count], product[count];
    unroll<count>([&](auto k) INLINED { x[k] = a.unknown(k); });
    if (!has_zero(x)) {
        a.add_in_order(-done, 0, x);
    } else if constexpr (count > 1) {
        for (int k = 0; k < count; ++k, a.advance(1)) multiply_next<1>(a, done + k, unit);
        return;
    }
    unroll<count>([&](auto k) INLINED {
        unroll<k>([&](auto i) INLINED { product[i] = add_term(product[i], a.at(i, k), x[k]); });
        product[k] = unit ? x[k] : half_fused_product(a.at(k, k), x[k]);
    });
    unroll<count>([&](auto k) INLINED { a.unknown(k) = product[k]; });
}

// `left` columns are still to be solved, with these.
template <int count, bool skips_zeros, class T, int row> INLINE void solve_next(const Place<T, row>& a, int64_t left, bool unit)
{
    T reciprocal_of[count] = {}, factor[count];  // the diagonal elements, and -x
    if constexpr (is_complex<T>)                 // these take long, but needn't wait for x
        if (!unit) unroll<count>([&](auto k) INLINED { reciprocal_of[k] = reciprocal(a.at(k, k)); });
    unroll<count>([&](auto k) INLINED {
        T x = a.unknown(k);
        unroll<k>([&](auto i) INLINED {
            if (!skips_zeros || !is_left_out(factor[i])) x = add_term(x, a.at(k, i), factor[i]);
        });
        if constexpr (is_complex<T>) x = unit ? x : half_fused_product(reciprocal_of[k], x);
        else x = unit ? x : x / a.at(k, k);
        a.unknown(k) = x;
        factor[k] = minus(x);
    });
    if constexpr (count == 6) a.add_in_memory_order(count, left, factor);
    else if constexpr (skips_zeros) a.add_nonzero(count, left, factor);
    else a.add_in_order(count, left, factor);
}

// next(place, count, done) for `size` columns at a time, then for single ones or for the last two or three together.
template <int size, bool joins_last = false, class T, class Next> INLINE void sweep(const ColumnSweep<T>& a, Next next)
{
    const auto all = [&](auto place) INLINED {
        int64_t done = 0;
        for (; done + size <= a.n; done += size, place.advance(size)) next(place, std::integral_constant<int, size>(), done);
        if constexpr (joins_last) {
            if (a.n - done == 3) return next(place, std::integral_constant<int, 3>(), done);
            if (a.n - done == 2) return next(place, std::integral_constant<int, 2>(), done);
        }
        for (; done < a.n; ++done, place.advance(1)) next(place, std::integral_constant<int, 1>(), done);
    };
    if (a.forward) all(Place<T, 1>(a));
    else all(Place<T, -1>(a));
}

template <int size, bool skips_zeros, class T> INLINE void solve(const ColumnSweep<T>& a)
{
    sweep<size, !skips_zeros && !is_complex<T>>(
        a, [&](const auto& place, auto count, int64_t done) INLINED { solve_next<count, skips_zeros>(place, a.n - done, a.unit); });
}

// The same, and the compiler knows that it isn't packed.
template <class T> INLINE ColumnSweep<T> full(ColumnSweep<T> a)
{
    a.bend = 0;
    return a;
}

}  // namespace

template <class T> void multiply_columns(const ColumnSweep<T>& a)
{
    const auto next = [&](const auto& place, auto count, int64_t done) INLINED { multiply_next<count>(place, done, a.unit); };
    if constexpr (!is_complex<T>)
        if (a.bend == 0) return sweep<4, true>(full(a), next);
    sweep<4>(a, next);
}

template <class T> void solve_columns(const ColumnSweep<T>& a) { solve<4, !is_complex<T>>(a); }
void solve_by_fours(const ColumnSweep<double>& a) { solve<4, false>(full(a)); }
void solve_by_sixes(const ColumnSweep<double>& a) { solve<6, true>(full(a)); }

#define INSTANTIATE(T)                                     \
    template void multiply_columns(const ColumnSweep<T>&); \
    template void solve_columns(const ColumnSweep<T>&);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE(Complex<float>)
INSTANTIATE(Complex<double>)

}  // namespace blas::kernel

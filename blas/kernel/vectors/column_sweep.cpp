// Sweeps take a few columns at a time. The small triangle on their diagonal is computed number by number, the rows beside it with
// vectors for all of these columns at once, so that the rest of x is read and written only once. Every element of x is a chain of fused
// operations in the order of the columns.
#include "blas/kernel/vectors/column_sweep.hpp"

#include "blas/kernel/vectors/formula.hpp"

namespace blas::kernel {
namespace {

template <int count, class R> INLINE bool has_no_zero(const R (&x)[count])
{
    bool all = true;
    unroll<count>([&](auto k) INLINED { all = all && x[k] != 0; });
    return all;
}

// Where a sweep is: at the first of the next columns. Rows and columns are counted from there in its order, which goes forward or, for
// a `row` of -1, backward in memory.
template <class R, int row> struct Place {
    const R* diagonal;
    int64_t column;
    R* x;

    INLINE explicit Place(const ColumnSweep<R>& a) : diagonal(a.diagonal), column(row * a.lda), x(a.x) {}
    INLINE R at(int64_t i, int64_t j) const { return diagonal[i * row + j * column]; }
    INLINE R& unknown(int64_t i) const { return x[i * row]; }
    INLINE void advance(int64_t count)
    {
        diagonal += count * (row + column);
        x += count * row;
    }

    // Rows i to end - 1 of x += factor[0] a + factor[1] a' + ..., for columns from number j on.
    template <int count> INLINE void add_in_order(int64_t i, int64_t end, const R (&factor)[count], int64_t j = 0) const
    {
        add_columns(i, end, diagonal + j * column, column, factor);
    }
    // The same in the order of memory.
    template <int count> INLINE void add_in_memory_order(int64_t i, int64_t end, const R (&factor)[count]) const
    {
        if (row > 0) return add_in_order(i, end, factor);
        R reversed[count];
        unroll<count>([&](auto k) INLINED { reversed[k] = factor[count - 1 - k]; });
        add_columns(i, end, diagonal + (count - 1) * column, -column, reversed);
    }
    // The same without those whose element of x is zero. This element is the negative factor.
    template <int count> INLINE void add_nonzero(int64_t i, int64_t end, const R (&factor)[count]) const
    {
        if (has_no_zero(factor)) return add_in_order(i, end, factor);
        for (int64_t j = 0; j < count; ++j)
            if (unknown(j) != 0) add_in_order(i, end, {-unknown(j)}, j);
    }

private:
    template <int count> INLINE void add_columns(int64_t i, int64_t end, const R* first, int64_t next, const R (&factor)[count]) const
    {
        const int64_t lowest = row > 0 ? i : 1 - end;
        for_each_rest<R>(
            end - i,
            [&](svbool_t active, const R* a, R* x) INLINED {
                auto sum = load(active, x);
                unroll<count>([&](auto k) INLINED { sum = fma(factor[k], load(active, a + k * next), sum); });
                store(active, x, sum);
            },
            first + lowest, x + lowest);
    }
};

// `done` columns come before these. If there is a zero among several elements of x, each column goes alone.
template <int count, class R, int row> INLINE void multiply_next(Place<R, row> a, int64_t done, bool unit)
{
    R x[count], product[count];
    unroll<count>([&](auto k) INLINED { x[k] = a.unknown(k); });
    if (has_no_zero(x)) {
        a.add_in_order(-done, 0, x);
    } else if constexpr (count > 1) {
        for (int k = 0; k < count; ++k, a.advance(1)) multiply_next<1>(a, done + k, unit);
        return;
    }
    unroll<count>([&](auto k) INLINED {
        unroll<k>([&](auto i) INLINED { product[i] = fma(x[k], a.at(i, k), product[i]); });
        product[k] = unit ? x[k] : a.at(k, k) * x[k];
    });
    unroll<count>([&](auto k) INLINED { a.unknown(k) = product[k]; });
}

// `left` columns are still to be solved, with these.
template <int count, bool skips_zeros, class R, int row> INLINE void solve_next(const Place<R, row>& a, int64_t left, bool unit)
{
    R factor[count];  // -x
    unroll<count>([&](auto k) INLINED {
        R x = a.unknown(k);
        unroll<k>([&](auto i) INLINED {
            if (!skips_zeros || factor[i] != 0) x = fma(factor[i], a.at(k, i), x);
        });
        if (!unit) x /= a.at(k, k);
        a.unknown(k) = x;
        factor[k] = -x;
    });
    if constexpr (count == 6) a.add_in_memory_order(count, left, factor);
    else if constexpr (skips_zeros) a.add_nonzero(count, left, factor);
    else a.add_in_order(count, left, factor);
}

// next(place, count, done) for `size` columns at a time, then for single ones.
template <int size, class R, class Next> INLINE void sweep(const ColumnSweep<R>& a, Next next)
{
    const auto all = [&](auto place) INLINED {
        int64_t done = 0;
        for (; done + size <= a.n; done += size, place.advance(size)) next(place, std::integral_constant<int, size>(), done);
        for (; done < a.n; ++done, place.advance(1)) next(place, std::integral_constant<int, 1>(), done);
    };
    if (a.forward) all(Place<R, 1>(a));
    else all(Place<R, -1>(a));
}

template <int size, bool skips_zeros, class R> INLINE void solve(const ColumnSweep<R>& a)
{
    sweep<size>(a, [&](const auto& place, auto count, int64_t done) INLINED { solve_next<count, skips_zeros>(place, a.n - done, a.unit); });
}

}  // namespace

template <class R> void multiply_columns(const ColumnSweep<R>& a)
{
    sweep<4>(a, [&](const auto& place, auto count, int64_t done) INLINED { multiply_next<count>(place, done, a.unit); });
}

template <class R> void solve_columns(const ColumnSweep<R>& a) { solve<4, true>(a); }
void solve_by_fours(const ColumnSweep<double>& a) { solve<4, false>(a); }
void solve_by_sixes(const ColumnSweep<double>& a) { solve<6, true>(a); }

template void multiply_columns(const ColumnSweep<float>&);
template void multiply_columns(const ColumnSweep<double>&);
template void solve_columns(const ColumnSweep<float>&);

}  // namespace blas::kernel

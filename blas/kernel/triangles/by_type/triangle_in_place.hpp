// Products and systems with small triangles. All become X = alpha X A, or X A = alpha X solved for X, with the triangle on the right and
// the rows of X as lanes. Some columns at a time are finished in registers. What others contribute is a plain product; in the square on the
// diagonal, where each has another number of terms, what lies beyond the diagonal is left out. A product finishes a column when no
// other needs its old value; a solution finishes it before others need the new one.
//
// A solution is a product too: it starts from -alpha X, and is multiplied by the negative reciprocal in the end.
#include "blas/kernel/triangles/small_triangle.hpp"

#include <algorithm>

#include "blas/kernel/matrices/panel_copy.hpp"
#include "blas/kernel/triangles/diagonal_square.hpp"

namespace blas::kernel {
namespace {

template <class T> constexpr int widest = quad<T> == 1 ? 4 : 8;        // of the panels of columns
template <class T> constexpr int most_vectors = quad<T> == 1 ? 4 : 2;  // of lanes

template <class T> struct Unknowns {
    int64_t lanes, order;
    T* x;
    int64_t ld;
    bool solves, ahead;  // ahead: later columns contribute to a column
    T alpha;
    bool scaled = !equals(alpha, Real<T>(1));
};

// The steps at which other columns contribute to N ones: where they lie in X and in the triangle, and how far the next one is.
template <class T> struct Others {
    int64_t steps;
    const T *x, *factors;
    int64_t next, next_factors;
};

// Finishes V vectors of lanes of N columns, or as many as the rest needs.
template <int V, int N, class T>
INLINE void finish_lanes(const Unknowns<T>& c, int64_t rest, T* own, const T* square, const Others<T>& others)
{
    using S = Sve<Real<T>>;
    if constexpr (V > 1)
        if (rest <= (V - 1) * per_vector<T>()) return finish_lanes<V - 1, N>(c, rest, own, square, others);
    const svbool_t last = S::below((V - 1) * S::lanes(), rest * parts<T>);
    const int64_t ld = c.ld;
    const auto for_each_vector = [&](auto body) INLINED {
        T* column = own;
        unroll<N>([&](auto j) INLINED {
            unroll<V>([&](auto v) INLINED { body(j * V + v, reals(column), v); });
            advance(column, ld);
        });
    };
    registers<Vector<T>, V * N>([&](auto sum) INLINED {
        const Vector<T> alpha = repeat(c.alpha);
        const auto scale = [&] INLINED {
            if (c.scaled) unroll<V * N>([&](auto i) INLINED { sum[i] = fused_product<T>(sum[i], alpha); });
        };
        if (c.solves) {
            for_each_vector([&](auto i, auto* from, auto v) INLINED { sum[i] = svneg_x(S::all(), load_rows<V>(last, from, v)); });
            scale();
        } else unroll<V * N>([&](auto i) INLINED { sum[i] = S::zero(); });

        if (!c.solves && c.ahead) add_square_of_columns<V, N, true>(last, own, ld, square, sum);
        add_products(last, others.steps, StepReader<T, V, N>{others.x, others.factors, others.next, others.next_factors}, sum);
        if (c.solves && c.ahead) add_square_of_columns<V, N, true, true>(last, own, ld, square, sum);
        else if (c.solves) add_square_of_columns<V, N, false, true>(last, own, ld, square, sum);
        else {
            if (!c.ahead) add_square_of_columns<V, N, false>(last, own, ld, square, sum);
            scale();
        }
        for_each_vector([&](auto i, auto* to, auto v) INLINED { svst1_vnum(v < V - 1 ? S::all() : last, to, v, sum[i]); });
    });
}

// All lanes of the N columns from `first` on. Step s of the triangle lies at factors + s * N.
template <int N, class T> [[gnu::noinline]] void finish_columns(const Unknowns<T>& columns, int64_t first, const T* factors)
{
    const Unknowns<T> c = columns;  // a copy, which may stay in registers
    const bool backward = c.solves && c.ahead;
    const int64_t from = !c.ahead ? 0 : backward ? c.order - 1 : first + N, steps = c.ahead ? c.order - first - N : first;
    Others<T> others{steps, c.x + from * c.ld, factors + from * N, backward ? -c.ld : c.ld, backward ? -N : N};
    constexpr int vectors = most_vectors<T>;
    const int64_t height = vectors * per_vector<T>();
    T* own = c.x + first * c.ld;
    for (int64_t rest = c.lanes; rest > 0; rest -= height, own += height, others.x += height)
        finish_lanes<vectors, N>(c, rest, own, factors + first * N, others);
}

// Whole panels, and a narrower one for the last columns.
template <class T> void finish(const Unknowns<T>& c, const TriangularOperand<T>& a)
{
    T triangle[widest<T> * c.order];
    const bool backward = c.solves == a.ahead;
    for (int64_t rest = c.order, width; rest > 0; rest -= width) {
        width = backward ? (rest - 1) % widest<T> + 1 : std::min<int64_t>(rest, widest<T>);
        const int64_t first = backward ? rest - width : c.order - rest, from = a.ahead ? first : 0, to = a.ahead ? c.order : first + width;
        // Also what lies beyond the diagonal, though nobody uses it: that is faster than leaving it out.
        copy_panel(to - from, width, a.all.from(first, from), triangle + from * width);
        replace_diagonal(a.on_diagonal, width, width, triangle + first * width, c.solves);
        with_constant<widest<T>>(width, [&](auto N) INLINED { finish_columns<N>(c, first, triangle); });
    }
}

// X is B, as many rows at a time as stay in the cache meanwhile.
template <class T> void from_right(const SmallTriangle<T>& p)
{
    const int64_t most = 16384 / p.n;
    for (int64_t row = 0; row < p.m; row += most)
        finish<T>({std::min(most, p.m - row), p.n, p.b + row, p.ldb, p.solves, p.a.ahead, p.alpha}, p.a);
}

// X is a copy of B^T, some columns at a time.
template <class T> void from_left(const SmallTriangle<T>& p)
{
    constexpr int64_t most = 512 / sizeof(T);
    T x[std::min(most, p.n) * p.m];
    for (int64_t column = 0, lanes; column < p.n; column += lanes) {
        lanes = std::min(most, p.n - column);
        T* const b = p.b + column * p.ldb;
        copy_transposed(p.m, lanes, {b, p.ldb, 1, false}, x, lanes);
        finish<T>({lanes, p.m, x, lanes, p.solves, p.a.ahead, p.alpha}, p.a);
        copy_transposed(lanes, p.m, {x, lanes, 1, false}, b, p.ldb);
    }
}

}  // namespace

template <class T> void multiply_or_solve_in_place(const SmallTriangle<T>& p)
{
    if (p.side == Side::right) from_right(p);
    else if (p.ldb == 1) finish<T>({p.n, 1, p.b, 1, p.solves, p.a.ahead, p.alpha}, p.a);  // one row, whose columns are neighbours
    else from_left(p);
}

}  // namespace blas::kernel

#define INSTANTIATE(T) template void blas::kernel::multiply_or_solve_in_place(const blas::kernel::SmallTriangle<T>&);

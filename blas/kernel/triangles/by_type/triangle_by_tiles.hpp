// Products and systems with packed triangles. A product is one of packed blocks, in which every tile leaves out the steps at which the
// triangle is zero.
//
// A system is solved by the same tiles in the order of the equations. What is solved already is subtracted as a product, and the rest of
// the tile is solved in its place in the packed solution: there the unknowns of an equation lie side by side, whichever side the triangle
// is on.
#include "blas/kernel/triangles/packed_triangle.hpp"

#include <cmath>

#include "blas/kernel/matrices/panel_copy.hpp"
#include "blas/kernel/triangles/diagonal_square.hpp"

namespace blas::kernel {
namespace {

// The rows of a tile if the triangle is on the left, else its columns: `count` equations that meet the diagonal from a step on.
template <class T> struct Equations {
    const PackedTriangle<T>& a;
    int64_t first, count, diagonal;

    INLINE Equations(const PackedTriangle<T>& a, int64_t row, int64_t rows, int64_t column, int64_t columns)
        : a(a), first(a.side == Side::left ? row : column), count(a.side == Side::left ? rows : columns), diagonal(a.diagonal + first)
    {
    }
    // The steps at which the triangle isn't zero, with or without the square on the diagonal.
    INLINE Window window(bool with_square) const
    {
        const int64_t end = diagonal + count;
        return a.ahead ? Window{with_square ? diagonal : end, a.steps} : Window{0, with_square ? end : diagonal};
    }
    INLINE const T* square() const { return a.block + first * a.steps + diagonal * count; }
};
template <class T> INLINE auto windows(const PackedTriangle<T>& a, bool with_square)
{
    return [&a, with_square](auto... tile) INLINED { return Equations<T>(a, tile...).window(with_square); };
}

// The panels of a triangle on the right. Sums whose terms come in the order of the steps are the same in panels of any width.
template <class T, bool in_order> using ColumnWidths =
    std::conditional_t<in_order, typename Panels<T>::Outer, typename Panels<T>::Triangle>;

// Calls move(i, column, v) for every vector i of a tile, which is vector v of a column.
template <int V, int N, class T, class Move> INLINE void for_each_vector(T* column, int64_t ld, Move move)
{
    unroll<N>([&](auto j) INLINED {
        unroll<V>([&](int v) INLINED { move(j * V + v, reals(column), v); });
        advance(column, ld);
    });
}
// The same for a tile whose rows lie side by side: move(i, column, places).
template <int V, int N, class T, class Move> INLINE void for_each_vector_across(T* rows, Move move)
{
    auto place = places(T(), N);
    unroll<V>([&](auto v) INLINED {
        unroll<N>([&](auto j) INLINED { move(j * V + v, reals(rows + j), place); });
        place = svadd_x(svptrue_b8(), place, Sve<Real<T>>::lanes() * N);
    });
}

template <class R> INLINE auto load(svbool_t active, const R* from, int v) { return svld1_vnum(active, from, v); }
template <class R, class Places> INLINE auto load(svbool_t active, const R* from, Places p) { return svld1_gather_index(active, from, p); }
template <class R, class V> INLINE void store(svbool_t active, R* to, int v, V x) { svst1_vnum(active, to, v, x); }
template <class R, class Places, class V> INLINE void store(svbool_t active, R* to, Places p, V x)
{
    svst1_scatter_index(active, to, p, x);
}

template <int V, int N, class T, class Sums> INLINE void store_tile(svbool_t active, T* column, int64_t ld, Sums sum)
{
    for_each_vector<V, N>(column, ld, [&](int i, auto* to, int v) INLINED { store(active, to, v, sum[i]); });
}

// B neighbouring equations in the order in which they are solved, each with V vectors of unknowns. All unknowns before them and then
// their own are inserted one by one: `unknown` is the next one, `row` what it contributes to these equations.
template <class T, int V, int B, bool backward> struct Substitution {
    static constexpr int some = B < quad<T> ? B : quad<T>;
    T* unknown;
    const T* row;
    int64_t next, next_row;

    // rest -= what x contributes to the equations from number `from` on, and moves on to the next unknown.
    template <int from> INLINE void subtract(Registers<Vector<T>, V * B> rest, Registers<Vector<T>, V> x)
    {
        unroll<B / some>([&](auto q) INLINED {
            if constexpr ((q + 1) * some > from) {
                Vector<T> factors;
                load_quad<(backward ? B / some - 1 - q : q) * 16>(Sve<Real<T>>::below(0, some * parts<T>), reals(row), factors);
                unroll<parts<T> * some>([&](auto k) INLINED {
                    constexpr int i = k % some, lane = backward ? some - 1 - i : i, equation = q * some + i;
                    if constexpr (equation >= from)
                        unroll<V>([&](auto v) INLINED { multiply_add<lane, 2 + k / some>(T(), rest[equation * V + v], x[v], factors); });
                });
            }
        });
        advance(unknown, next);
        advance(row, next_row);
    }
    INLINE const T* reciprocal(int equation) const { return row + (backward ? B - 1 - equation : equation); }
};

// Solves `count` equations whose V vectors of unknowns lie `width` elements apart; the active places of the last vector. Row k of the
// square is what unknown k contributes to the equations, with a reciprocal on the diagonal.
template <class T, int V, bool backward> INLINE void solve_lanes(svbool_t last, int64_t count, int64_t width, const T* square, T* panel)
{
    const auto active = [&](int v) INLINED { return v < V - 1 ? Sve<Real<T>>::all() : last; };
    const int64_t next = backward ? -width : width, next_row = backward ? -count : count, first = backward ? count - 1 : 0;
    for_each_panel(Widths<8, 4, 2, 1>(), 1, 0, count, [&](auto B, int64_t solved, int64_t) INLINED {
        const int64_t lowest = backward ? count - solved - B : solved;
        Substitution<T, V, B, backward> substitution{panel + first * width, square + first * count + lowest, next, next_row};
        registers<Vector<T>, V * B>([&](auto rest) INLINED {
            registers<Vector<T>, V>([&](auto x) INLINED {
                for_each_vector<V, B>(substitution.unknown + solved * next, next,
                    [&](int i, auto* from, int v) INLINED { rest[i] = svld1_vnum(active(v), from, v); });
                for (; solved > 0; --solved) {
                    unroll<V>([&](auto v) INLINED { x[v] = svld1_vnum(active(v), reals(substitution.unknown), v); });
                    substitution.template subtract<0>(rest, x);
                }
                unroll<B>([&](auto i) INLINED {
                    const Vector<T> reciprocal = load_repeated(substitution.reciprocal(i));
                    unroll<V>([&](auto v) INLINED {
                        x[v] = fused_product<T>(rest[i * V + v], reciprocal);
                        svst1_vnum(active(v), reals(substitution.unknown), v, x[v]);
                    });
                    substitution.template subtract<i + 1>(rest, x);
                });
            });
        });
    });
}

template <class T, bool backward> INLINE void solve_panel(int64_t count, int64_t width, const T* square, T* panel)
{
    const int64_t vector = per_vector<T>();
    const auto from = [&](int64_t lane) INLINED { return Sve<Real<T>>::below(lane * parts<T>, width * parts<T>); };
    for (int64_t lane = 0; lane < width; lane += 2 * vector)
        if (lane + vector < width) solve_lanes<T, 2, backward>(from(lane + vector), count, width, square, panel + lane);
        else solve_lanes<T, 1, backward>(from(lane), count, width, square, panel + lane);
}

// All lanes of a part of a panel.
template <class T> [[gnu::noinline]] void solve_panel(bool backward, int64_t count, int64_t width, const T* square, T* panel)
{
    if (backward) solve_panel<T, true>(count, width, square, panel);
    else solve_panel<T, false>(count, width, square, panel);
}

// Some neighbouring registers, added in pairs: not finite if one of them isn't.
template <class T, int first, int count, class Sums> INLINE Vector<T> total(Sums sum)
{
    if constexpr (count == 1) return sum[first];
    else return add(total<T, first, count / 2>(sum), total<T, first + count / 2, count - count / 2>(sum));
}

// The triangle stands on the left, where leaving out single lanes takes longer than multiplying the zeros beyond the diagonal. False if
// one of these may have met an infinity: not all sums are finite.
template <class T> bool multiply_with_zeros(const PackedTriangle<T>& a, int64_t m, int64_t n, const T* b, T* c, int64_t ldc)
{
    using S = Sve<Real<T>>;
    Vector<T> check = S::zero();  // NaN after an infinity
    const auto put = [&](auto V, auto N, int64_t row, int64_t column, int64_t, svbool_t active, auto sum) INLINED {
        check = svmla_x(S::all(), check, total<T, 0, V * N>(sum), S::zero());
        store_tile<V, N>(active, c + row + column * ldc, ldc, sum);
    };
    for_each_tile(m, n, a.steps, a.block, b, windows(a, true), put);
    return std::isfinite(svaddv(S::all(), check));
}

// The same without these zeros, which is rare: one vector of rows at a time. The terms of a sum are added in the same order, so what meets
// no infinity keeps its bits.
template <class T> void multiply_without_zeros(const PackedTriangle<T>& a, int64_t m, int64_t n, const T* b, T* c, int64_t ldc)
{
    using S = Sve<Real<T>>;
    const int64_t vector = per_vector<T>();
    for_each_panel(typename Panels<T>::Outer(), 1, 0, n, [&](auto N, int64_t column, int64_t) INLINED {
        const T* const x = b + column * a.steps;
        for (int64_t row = 0, rows; row < m; row += rows) {
            rows = panel_width(typename Panels<T>::Inner(), vector, m - row);
            const Equations<T> own(a, row, rows, column, N);
            const Window others = own.window(false);
            for (int64_t first = 0; first < rows; first += vector)
                registers<Vector<T>, N>([&](auto sum) INLINED {
                    const auto add_square = [&] INLINED {
                        add_square_of_rows<N>(a.ahead, first, rows, own.square(), x + own.diagonal * N, sum);
                    };
                    const svbool_t active = S::below(first * parts<T>, rows * parts<T>);
                    unroll<N>([&](auto j) INLINED { sum[j] = S::zero(); });
                    if (a.ahead) add_square();
                    const T* const factors = a.block + row * a.steps + others.from * rows + first;
                    add_products(active, others.to - others.from, PanelReader<T, 1, N>(factors, x + others.from * N, rows), sum);
                    if (!a.ahead) add_square();
                    store_tile<1, N>(active, c + row + first + column * ldc, ldc, sum);
                });
        }
    });
}

// The triangle stands on the right, where leaving out the zeros takes no time.
template <bool ahead, class T> void multiply_columns(const PackedTriangle<T>& a, int64_t m, int64_t n, const T* b, T* c, int64_t ldc)
{
    const auto put = [&](auto V, auto N, int64_t row, int64_t column, int64_t rows, svbool_t active, auto sum) INLINED {
        const Equations<T> own(a, row, rows, column, N);
        add_square_of_columns<V, N, ahead>(active, b + row * a.steps + own.diagonal * rows, rows, own.square(), sum);
        store_tile<V, N>(active, c + row + column * ldc, ldc, sum);
    };
    for_each_tile<T, ColumnWidths<T, !ahead>>(m, n, a.steps, b, a.block, windows(a, false), put);
}

template <bool left, class T> void solve(const PackedTriangle<T>& a, int64_t m, int64_t n, T* x, T* c, int64_t ldc)
{
    const auto put = [&](auto V, auto N, int64_t row, int64_t column, int64_t rows, svbool_t active, auto rest) INLINED {
        const Equations<T> own(a, row, rows, column, N);
        const int64_t others = left ? N : rows;
        T *const tile = c + row + column * ldc, *const panel = x + (left ? column : row) * a.steps + own.diagonal * others;
        const auto for_each_in_panel = [&](auto move) INLINED {
            if constexpr (left) for_each_vector_across<V, N>(panel, move);
            else for_each_vector<V, N>(panel, rows, move);
        };
        for_each_vector<V, N>(
            tile, ldc, [&](int i, auto* from, int v) INLINED { rest[i] = svsub_x(active, load(active, from, v), rest[i]); });
        for_each_in_panel([&](int i, auto* to, auto place) INLINED { store(active, to, place, rest[i]); });
        solve_panel(a.ahead, own.count, others, own.square(), panel);
        for_each_in_panel([&](int i, auto* from, auto place) INLINED { rest[i] = load(active, from, place); });
        store_tile<V, N>(active, tile, ldc, rest);
    };
    const auto equations = windows(a, false);
    if constexpr (left) for_each_tile(m, n, a.steps, a.block, x, equations, put, a.ahead);
    else for_each_tile<T, ColumnWidths<T, false>>(m, n, a.steps, x, a.block, equations, put, std::false_type(), a.ahead);
}

}  // namespace

template <class T> void pack_columns(bool solves, int64_t order, const TriangularOperand<T>& a, T* block)
{
    const auto copy = [&](int, int64_t column, int64_t columns) { copy_panel(order, columns, a.from(column, 0), block + column * order); };
    if (solves || a.ahead) for_each_panel(ColumnWidths<T, false>(), 1, 0, order, copy);
    else for_each_panel(ColumnWidths<T, true>(), 1, 0, order, copy);
}

template <class T> void multiply_triangle(const PackedTriangle<T>& a, int64_t m, int64_t n, const T* b, T* c, int64_t ldc)
{
    if (a.side == Side::right) a.ahead ? multiply_columns<true>(a, m, n, b, c, ldc) : multiply_columns<false>(a, m, n, b, c, ldc);
    else if (!multiply_with_zeros(a, m, n, b, c, ldc)) multiply_without_zeros(a, m, n, b, c, ldc);
}

template <class T> void solve_triangle(const PackedTriangle<T>& a, int64_t m, int64_t n, T* x, T* c, int64_t ldc)
{
    a.side == Side::left ? solve<true>(a, m, n, x, c, ldc) : solve<false>(a, m, n, x, c, ldc);
}

}  // namespace blas::kernel

#define INSTANTIATE(T)                                                                                            \
    template void blas::kernel::pack_columns(bool, blas::int64_t, const blas::kernel::TriangularOperand<T>&, T*); \
    template void blas::kernel::multiply_triangle(                                                                \
        const blas::kernel::PackedTriangle<T>&, blas::int64_t, blas::int64_t, const T*, T*, blas::int64_t);       \
    template void blas::kernel::solve_triangle(const blas::kernel::PackedTriangle<T>&, blas::int64_t, blas::int64_t, T*, T*, blas::int64_t);

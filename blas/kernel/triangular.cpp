// A product of packed blocks, tile by tile, in which every tile leaves out the steps at which its part of the triangle is zero.
// Solving is the same walk in the order of the equations: what is solved already is subtracted as a product, and then the tile
// itself is solved in registers.
#include "blas/kernel/triangular.hpp"

#include "blas/kernel/panel.hpp"
#include "blas/kernel/panel_copy.hpp"
#include "blas/kernel/panel_product.hpp"
#include "blas/kernel/tile.hpp"

namespace blas::kernel {
namespace {

// A tile of C, with its panels of the triangle and of the other block. The diagonal crosses it from step `diagonal` on.
template <class T, class B> struct Tile {
    bool left;  // the side of the triangle
    int64_t rows, columns, diagonal;
    const T* triangle;
    B* other;
    T* c;
    int64_t ldc;

    int64_t equations() const { return left ? rows : columns; }
    int64_t others() const { return left ? columns : rows; }
    const T* square() const { return triangle + diagonal * equations(); }

    // C += alpha A B for the steps from `from` up to `to`, or C = alpha A B
    void add_product(int64_t from, int64_t to, Real<T> alpha, bool replace = false) const
    {
        const T *const a = triangle + from * equations(), *const b = other + from * others();
        add_panel_product(rows, columns, to - from, from_real<T>(alpha), left ? a : b, left ? b : a, c, ldc, replace);
    }
};

// Calls body(first, width) for every panel of a block, from the first or from the last one on.
template <class Widths, class Body> INLINE void walk_panels(Widths widths, int64_t unit, int64_t lanes, bool backward, Body body)
{
    for (int64_t rest = lanes, width; rest > 0; rest -= width) {
        width = backward ? last_panel_width(widths, unit, rest) : panel_width(widths, unit, rest);
        body(backward ? rest - width : lanes - rest, width);
    }
}

// Calls body(tile) for every tile of C, in the order in which equations with this triangle can be solved.
template <class T, class B, class Body>
INLINE void walk_tiles(const PackedTriangle<T>& a, int64_t m, int64_t n, B* b, T* c, int64_t ldc, Body body)
{
    const bool left = a.side == Side::left;
    walk_panels(typename Panels<T>::Outer(), 1, n, !left && a.ahead, [&](int64_t column, int64_t columns) INLINED {
        walk_panels(typename Panels<T>::Inner(), per_vector<T>(), m, left && a.ahead, [&](int64_t row, int64_t rows) INLINED {
            const int64_t first = left ? row : column, other = left ? column : row;
            body(Tile<T, B>{
                left, rows, columns, a.diagonal + first, a.block + first * a.steps, b + other * a.steps, c + row + column * ldc, ldc});
        });
    });
}

template <class V> INLINE V subtract_product(float, svbool_t lanes, V sum, V a, V b) { return svmls_m(lanes, sum, a, b); }
template <class V> INLINE V subtract_product(double, svbool_t lanes, V sum, V a, V b) { return svmls_m(lanes, sum, a, b); }
template <class R, class V> INLINE V subtract_product(Complex<R>, svbool_t lanes, V sum, V a, V b)
{
    return svcmla_m(lanes, svcmla_m(lanes, sum, a, b, 180), a, b, 270);
}

// a b in these lanes, a in the others
template <class T, class V> INLINE V multiply_some(svbool_t lanes, V a, V b)
{
    if constexpr (is_complex<T>) return svsel(lanes, add_product(lanes, Sve<Real<T>>::zero(), a, b), a);
    else return svmul_m(lanes, a, b);
}

// An element from memory in every place: one instruction each, while the compiler puts complex numbers together.
INLINE svfloat32_t load_repeated(const float* x) { return repeat(*x); }
INLINE svfloat64_t load_repeated(const double* x) { return repeat(*x); }
INLINE svfloat64_t load_repeated(const Complex<double>* x) { return svld1rq(svptrue_b64(), reals(x)); }
INLINE svfloat32_t load_repeated(const Complex<float>* x)
{
    double both;
    __builtin_memcpy(&both, x, sizeof both);
    return svreinterpret_f32(repeat(both));
}

// Element i of a vector in every place.
INLINE svfloat32_t spread(float, svfloat32_t x, int64_t i) { return svdup_lane(x, i); }
INLINE svfloat64_t spread(double, svfloat64_t x, int64_t i) { return svdup_lane(x, i); }
INLINE svfloat64_t spread(Complex<double>, svfloat64_t x, int64_t i) { return svdupq_lane(x, i); }
INLINE svfloat32_t spread(Complex<float>, svfloat32_t x, int64_t i) { return svreinterpret_f32(svdup_lane(svreinterpret_f64(x), i)); }

// Rows of a tile, each a place in V vectors of N columns. Column k of the square is what row k contributes to the others.
template <class T, int V, int N, bool upwards, class Columns> INLINE void solve_rows(int64_t rows, const T* square, Columns x)
{
    using S = Sve<Real<T>>;
    unroll<V>([&](auto turn) INLINED {
        constexpr int v = upwards ? V - 1 - turn : turn;
        const int64_t count = V > 1 ? per_vector<T>() : rows;
        for (int64_t k = 0; k < count; ++k) {
            const int64_t place = upwards ? count - 1 - k : k;
            const svbool_t before = S::below(0, place * parts<T>), through = S::below(0, (place + 1) * parts<T>);
            const svbool_t here = svbic_z(through, through, before), open = upwards ? before : svnot_z(S::all(), through);
            const T* const column = square + (v * per_vector<T>() + place) * rows;
            const Vector<T> reciprocal = load_repeated(column + v * per_vector<T>() + place);
            registers<Vector<T>, V>([&](auto factor) INLINED {
                unroll<V>([&](auto i) INLINED {
                    if (i == v || (i < v) == upwards) factor[i] = svld1_vnum(i == v ? open : S::all(), reals(column), i);
                });
                unroll<N>([&](auto j) INLINED {
                    Vector<T>& own = x[j * V + v];
                    own = multiply_some<T>(here, own, reciprocal);
                    const Vector<T> solved = spread(T(), own, place);
                    own = subtract_product(T(), open, own, factor[v], solved);
                    unroll<V>([&](auto i) INLINED {
                        if (i != v && (i < v) == upwards) x[j * V + i] = subtract_product(T(), S::all(), x[j * V + i], factor[i], solved);
                    });
                });
            });
        }
    });
}

// Columns of a tile, each V vectors. Row j of the square is what column j contributes to the others.
template <class T, int V, int N, bool backward, class Columns> INLINE void solve_columns(const T* square, Columns x)
{
    constexpr int columns = N < quad<T> ? N : quad<T>;
    const svbool_t all = Sve<Real<T>>::all(), some = Sve<Real<T>>::below(0, columns * parts<T>);
    unroll<N>([&](auto turn) INLINED {
        constexpr int j = backward ? N - 1 - turn : turn;
        const T* const row = square + j * N;
        registers<Vector<T>, V>([&](auto negative) INLINED {
            const Vector<T> reciprocal = load_repeated(row + j);
            unroll<V>([&](auto i) INLINED {
                x[j * V + i] = multiply_some<T>(all, x[j * V + i], reciprocal);
                negative[i] = svneg_x(all, x[j * V + i]);
            });
            unroll<N / columns>([&](auto q) INLINED {
                constexpr int first = q * columns, last = first + columns - 1;
                if constexpr (backward ? first >= j : last <= j) return;
                Vector<T> factors;
                load_quad<q * 16>(some, reals(row), factors);
                unroll<parts<T> * columns>([&](auto k) INLINED {
                    constexpr int lane = k % columns, other = first + lane;
                    if constexpr (backward ? other < j : other > j)
                        unroll<V>([&](auto i) INLINED { multiply_add<lane, k / columns>(T(), x[other * V + i], negative[i], factors); });
                });
            });
        });
    });
}

// The solution also goes to the panel of the other block: rows of C are its steps on the left side, columns on the right.
template <int V, int N, class T, class Columns> INLINE void store_solution(const Tile<T, T>& tile, svbool_t active, Columns x)
{
    T* const panel = tile.other + tile.diagonal * tile.others();
    if (!tile.left) {
        unroll<V * N>([&](auto i) INLINED { svst1_vnum(active, reals(panel + i / V * tile.rows), i % V, x[i]); });
        return;
    }
    auto place = places(T(), N);
    unroll<V>([&](auto v) INLINED {
        unroll<N>([&](auto j) INLINED { svst1_scatter_index(active, reals(panel + j), place, x[j * V + v]); });
        place = svadd_x(svptrue_b8(), place, Sve<Real<T>>::lanes() * N);
    });
}

template <int V, int N, class T> INLINE void solve_tile(const Tile<T, T>& tile, bool ahead)
{
    const svbool_t active = V > 1 ? Sve<Real<T>>::all() : Sve<Real<T>>::below(0, tile.rows * parts<T>);
    const auto column = [&](int i) INLINED { return reals(tile.c + i / V * tile.ldc); };
    registers<Vector<T>, V * N>([&](auto x) INLINED {
        unroll<V * N>([&](auto i) INLINED { x[i] = svld1_vnum(active, column(i), i % V); });
        if (tile.left && ahead) solve_rows<T, V, N, true>(tile.rows, tile.square(), x);
        else if (tile.left) solve_rows<T, V, N, false>(tile.rows, tile.square(), x);
        else if (ahead) solve_columns<T, V, N, true>(tile.square(), x);
        else solve_columns<T, V, N, false>(tile.square(), x);
        unroll<V * N>([&](auto i) INLINED { svst1_vnum(active, column(i), i % V, x[i]); });
        store_solution<V, N>(tile, active, x);
    });
}

// Not inlined: GCC 12 breaks down over what it then knows of the widths.
template <class T> [[gnu::noinline]] void solve_tile(const Tile<T, T>& tile, bool ahead)
{
    for_each_panel(typename Panels<T>::Outer(), 1, 0, tile.columns, [&](auto N, int64_t, int64_t) INLINED {
        for_each_panel(typename Panels<T>::Inner(), per_vector<T>(), 0, tile.rows,
            [&](auto V, int64_t, int64_t) INLINED { solve_tile<V, N>(tile, ahead); });
    });
}

}  // namespace

template <class T> void multiply_triangle(const PackedTriangle<T>& a, int64_t m, int64_t n, const T* b, T* c, int64_t ldc)
{
    walk_tiles(a, m, n, b, c, ldc, [&](const auto& tile) INLINED {
        tile.add_product(a.ahead ? tile.diagonal : 0, a.ahead ? a.steps : tile.diagonal + tile.equations(), 1, true);
    });
}

template <class T> void solve_triangle(const PackedTriangle<T>& a, int64_t m, int64_t n, T* x, T* c, int64_t ldc)
{
    walk_tiles(a, m, n, x, c, ldc, [&](const auto& tile) INLINED {
        const int64_t solved_from = a.ahead ? tile.diagonal + tile.equations() : 0, solved_to = a.ahead ? a.steps : tile.diagonal;
        if (solved_from < solved_to) tile.add_product(solved_from, solved_to, -1);
        solve_tile(tile, a.ahead);
    });
}

#define INSTANTIATE(T)                                                                                  \
    template void multiply_triangle(const PackedTriangle<T>&, int64_t, int64_t, const T*, T*, int64_t); \
    template void solve_triangle(const PackedTriangle<T>&, int64_t, int64_t, T*, T*, int64_t);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE(Complex<float>)
INSTANTIATE(Complex<double>)

}  // namespace blas::kernel

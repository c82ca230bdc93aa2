// The register tile: V vectors of rows by N columns of a product, summed over the steps of one inner and one outer panel.
//
// Every element of the product is one chain of fused multiply-adds in the order of the steps, so its value depends neither on
// the vector length nor on where it falls in the tiling. What becomes of the sums is up to the caller of `tile`.
#pragma once
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/vectors/formula.hpp"
#include "simd/by_element.hpp"

namespace blas::kernel {
namespace {

template <class T> constexpr int quad = 16 / sizeof(T);  // elements in a 128-bit segment, the reach of a by-element multiply
template <class T> using Vector = typename Sve<Real<T>>::Vector;

// sum += x * (element `lane` of every segment of y). A product of complex numbers has two parts: 0 with the real parts of x, 1 with
// the imaginary ones. Parts 2 and 3 are subtracted.
template <int lane, int part, class T> INLINE void multiply_add(T, Vector<T>& sum, Vector<T> x, Vector<T> y)
{
    if constexpr (is_complex<T>) add_part_by_element<lane, part>(sum, x, y);
    else if constexpr (part < 2) add_by_element<lane>(sum, x, y);
    else subtract_by_element<lane>(sum, x, y);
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

// The conjugates of finished sums. A sum of +0 stays +0, as it does if a factor was conjugated instead.
template <class T> INLINE Vector<T> conjugate_sum(svbool_t negated, Vector<T> sum)
{
    if constexpr (is_complex<T>) return svsubr_m(negated, sum, Sve<Real<T>>::zero());
    else return sum;
}

// How many neighbouring columns one multiply-add serves. They share a sum.
template <class T> constexpr int columns_at_once = 1;

// An element in parts has three sums: of the products of real parts, of those of different parts, and of those of imaginary parts. The
// first of them are `N * V` vectors, and so on.
template <class T> constexpr int sums = 1;
template <> inline constexpr int sums<InParts> = 3;
template <class T> constexpr int planes = 1;  // vectors that hold one vector of rows
template <> inline constexpr int planes<InParts> = 2;

// Adds the products of the rows x with quad number q of a step, for a tile of V vectors by N columns.
template <int V, int N, int q, class T, class Sums, class X> INLINE void add_quad(T, Sums sum, X x, Vector<T> y)
{
    constexpr int first = q * quad<T> / columns_at_once<T>, columns = N - q * quad<T> < quad<T> ? N - q * quad<T> : quad<T>;
    unroll<parts<T>>([&](auto part) INLINED {
        unroll<V*((columns + columns_at_once<T> - 1) / columns_at_once<T>)>(
            [&](auto i) INLINED { multiply_add<i / V, part>(T(), sum[first * V + i], x[i % V], y); });
    });
}
// In parts: of two products for the same sum, that of the real part of x comes first.
template <int V, int N, int q, class Sums, class X> INLINE void add_quad(InParts, Sums sum, X x, svfloat32_t y)
{
    unroll<V*(2 * N - 4 * q < 4 ? 2 : 4)>([&](auto i) INLINED {
        constexpr int place = 4 * q + i / V, at = place % N * V + i % V, first = place < N ? V * N : 0;
        add_by_element<i / V>(sum[first + at], x[V + i % V], y);
        add_by_element<i / V>(sum[first + V * N + at], x[i % V], y);
    });
}

// The same for all N columns of a step, which begins `at` quads after b.
template <class T, int V, int N, int at, class Sums, class X> INLINE void add_step(Sums sum, X x, const T* b)
{
    using S = Sve<Real<T>>;
    unroll<(N + quad<T> - 1) / quad<T>>([&](auto q) INLINED {
        constexpr int columns = N - q * quad<T>;
        Vector<T> y;
        load_quad<(at + q) * 16>(columns < quad<T> ? S::below(0, columns * parts<T> * planes<T>) : S::all(), reals(b), y);
        add_quad<V, N, q>(T(), sum, x, y);
    });
}

// One pair of panels while it is read. An instruction reaches 8 vectors or quads to both sides of an address, so the pointers
// stand that far ahead of the next step and move on only after some steps.
template <class T, int V, int N> struct PanelReader {
    using Groups = Widths<8, 4, 1>;
    static constexpr bool whole = V > 1 && !Panels<T>::Inner::have_room;
    static constexpr int quads = N / quad<T>, vectors = V * planes<T>;
    static constexpr int steps_a = vectors > 2 ? 4 : vectors == 2 ? 8 : 1, steps_b = N % quad<T> ? 1 : quads > 4 ? 2 : 4;  // in reach
    const T *a, *b;
    int64_t rows;

    INLINE PanelReader(const T* a, const T* b, int64_t rows)
        : a(a + 8 / planes<T> * per_vector<T>()), b(b + 8 * quad<T>), rows(planes<T> > 1 ? per_vector<T>() : rows)
    {
    }

    template <int steps, class Sums> INLINE void add_steps(svbool_t last, Sums sum)
    {
        unroll<steps>([&](auto step) INLINED {
            registers<Vector<T>, vectors>([&](auto x) INLINED {
                unroll<vectors>([&](auto i) INLINED {
                    x[i] = svld1_vnum(i < V - 1 ? Sve<Real<T>>::all() : last, reals(a), step % steps_a * vectors + i - 8);
                });
                add_step<T, V, N, step % steps_b * quads - 8>(sum, x, b);
            });
            constexpr int done = step + 1;
            if constexpr (done % steps_a == 0 || done == steps) advance(a, (step % steps_a + 1) * rows);
            if constexpr (done % steps_b == 0 || done == steps) advance(b, (step % steps_b + 1) * N);
        });
    }
};

// Calls add(count) for all steps, in as many at once as the widths say.
template <int count, int... fewer, class Add> INLINE void for_each_group(Widths<count, fewer...>, uint64_t steps, Add add)
{
    for (uint64_t groups = steps / count; groups > 0; --groups) add(std::integral_constant<int, count>());
    if constexpr (count > 1) for_each_group(Widths<fewer...>(), steps % count, add);
}

// Adds `steps` products to the sums. `operands` reads them: its add_steps<count>(last, sum) takes the next ones, in as many at once as
// its Groups say.
template <class Reader, class Sums> INLINE void add_products(svbool_t last, int64_t steps, Reader operands, Sums sum)
{
    for_each_group(typename Reader::Groups(), steps, [&](auto count) INLINED { operands.template add_steps<count>(last, sum); });
}

// Sums `steps` products of V vectors of rows and calls put(last, sum): sum[j * V + i] is vector i of column j, and `last` tells the
// places of the last vector that count: all of them if the reader is `whole`.
template <class T, int V, int N, class Reader, class Put> INLINE void tile(int64_t steps, int64_t rows, Reader operands, Put put)
{
    using S = Sve<Real<T>>;
    const svbool_t last = Reader::whole ? S::all() : S::below((V - 1) * S::lanes(), rows * parts<T>);
    registers<Vector<T>, V * N * sums<T>>([&](auto sum) INLINED {
        unroll<V * N * sums<T>>([&](auto i) INLINED { sum[i] = S::zero(); });
        add_products(last, steps, operands, sum);
        put(last, sum);
    });
}

// The steps that count for a tile.
struct Window {
    int64_t from, to;
};
inline auto all_steps(int64_t steps)
{
    return [=](auto...) INLINED { return Window{0, steps}; };
}

// Calls put(V, N, row, column, rows, active, sum) for every tile of a product, with the sums as tile() hands them over.
// window(row, rows, column, columns) is that of a tile. The tiles are walked from the last rows or columns on if `upwards` or
// `backward`. Outer are the widths of the panels of b.
template <class T, class Outer = typename Panels<T>::Outer, class WindowOf, class Put, class Upwards = std::false_type,
    class Backward = std::false_type>
INLINE void for_each_tile(
    int64_t m, int64_t n, int64_t steps, const T* a, const T* b, WindowOf window, Put put, Upwards upwards = {}, Backward backward = {})
{
    const auto at_columns = [&](auto N, int64_t column, int64_t columns) INLINED {
        const auto at_rows = [&](auto V, int64_t row, int64_t rows) INLINED {
            const Window w = window(row, rows, column, columns);
            const int64_t height = V > 1 ? V * per_vector<T>() : rows;  // of the panel, which may have room for more than these rows
            const PanelReader<T, V, N> panels(a + row * steps + w.from * height, b + column * steps + w.from * N, height);
            tile<T, V, N>(
                w.to - w.from, rows, panels, [&](svbool_t active, auto sum) INLINED { put(V, N, row, column, rows, active, sum); });
        };
        for_each_panel(typename Panels<T>::Inner(), per_vector<T>(), 0, m, at_rows, upwards);
    };
    for_each_panel(Outer(), 1, 0, n, at_columns, backward);
}

}  // namespace
}  // namespace blas::kernel

// Products of small matrices, by register tiles that read them where they lie. There is a tile for every number of columns, so that those
// left over are one tile too. A table has a function for each number, which walks the rows.
#include "blas/kernel/products/small_product.hpp"

#include <algorithm>

#include "blas/kernel/matrices/panel_copy.hpp"
#include "blas/kernel/products/matrix_reader.hpp"

namespace blas::kernel {
namespace {

// The largest tile: vectors of rows by columns.
template <class T> constexpr int tallest = 2;
template <> constexpr int tallest<double> = 3;
template <> constexpr int tallest<Complex<double>> = 4;
template <class T> constexpr int widest = 8;
template <> constexpr int widest<Complex<float>> = 12;
template <> constexpr int widest<Complex<double>> = 6;

// Operands that are used as they lie. As A conj(B) = conj(conj(A) B), their sums are conjugated if B is.
template <class T> using Ready = SmallProduct<Operand<T>, Operand<T>, T>;

// What becomes of the sums: C = alpha sum + beta C. C is left alone for beta = 1, and not read for 0.
template <class T> struct Result {
    const Ready<T>& p;
    const bool clear = equals(p.beta, Real<T>(0)), scaled = !clear && !equals(p.beta, Real<T>(1));

    template <int V, int N, class Sums> INLINE void put(svbool_t last, Sums sum, T* c) const
    {
        if (scaled) put<V, N, true, is_complex<T>>(last, sum, c);
        else if (is_complex<T> && p.b.conjugate) put<V, N, false, is_complex<T>>(last, sum, c);
        else put<V, N, false, false>(last, sum, c);
    }

private:
    template <int V, int N, bool scaled, bool may_conjugate, class Sums> INLINE void put(svbool_t last, Sums sum, T* c) const
    {
        using S = Sve<Real<T>>;
        const Vector<T> alpha = repeat(p.alpha), beta = repeat(p.beta);
        const svbool_t negated = negated_places<T>(p.b.conjugate), all = S::all(), none = svpfalse();
        const svbool_t read = clear ? none : all, read_last = clear ? none : last;
        const int64_t ldc = p.ldc;
        unroll<N>([&](auto j) INLINED {
            unroll<V>([&](auto v) INLINED {
                Vector<T>& s = sum[j * V + v];
                Vector<T> old = svld1_vnum(v < V - 1 ? read : read_last, reals(c), v);
                if constexpr (scaled) old = fused_product<T>(old, beta);
                if constexpr (may_conjugate) s = conjugate_sum<T>(negated, s);
                s = add_multiple<T>(all, old, alpha, s);
            });
            if constexpr (V > 1) asm volatile("" : "+r"(c) : : "memory");  // else the compiler computes the address of every vector
            unroll<V>([&](auto v) INLINED { svst1_vnum(v < V - 1 ? all : last, reals(c), v, sum[j * V + v]); });
            c += ldc;
        });
    }
};

// The next rows of N columns: V vectors, or as many as the rest needs.
template <int V, int N, bool by_steps, class T>
INLINE void multiply_rows(const Result<T>& result, int64_t rows, const T* a, const T* b, T* c)
{
    const Ready<T>& p = result.p;
    if constexpr (V > 1)
        if (rows <= (V - 1) * per_vector<T>()) return multiply_rows<V - 1, N, by_steps>(result, rows, a, b, c);
    const auto put = [&](svbool_t last, auto sum) INLINED { result.template put<V, N>(last, sum, c); };
    if constexpr (by_steps) tile<T, V, N>(p.steps, rows, StepReader<T, V, N>{a, b, p.a.step_stride, p.b.step_stride}, put);
    else tile<T, V, N>(p.steps, rows, ColumnReader<T, V, N>(a, b, p.a.step_stride, p.b.step_stride, p.b.lane_stride), put);
}

// All rows of N columns.
template <class T, int N, bool by_steps> [[gnu::noinline]] void multiply_columns(const Ready<T>& p, const T* b, T* c)
{
    const Result<T> result{p};
    const int64_t height = tallest<T> * per_vector<T>();
    const T* a = p.a.first;
    int64_t rest = p.m;
    do {
        multiply_rows<tallest<T>, N, by_steps>(result, rest, a, b, c);
        a += height, c += height, rest -= height;
    } while (rest > 0);
}

template <bool by_steps, class T, int... N> INLINE void multiply_all(const Ready<T>& p, std::integer_sequence<int, N...>)
{
    static constexpr void (*columns[])(const Ready<T>&, const T*, T*) = {multiply_columns<T, N + 1, by_steps>...};
    constexpr int64_t most = sizeof...(N);
    int64_t rest = p.n;
    const T* b = p.b.first;
    T* c = p.c;
    for (; rest > most; rest -= most, b += most * p.b.lane_stride, c += most * p.ldc) columns[most - 1](p, b, c);
    columns[rest - 1](p, b, c);
}

// Panels of A, copied one after the other.
template <class A, class T> [[gnu::noinline]] void multiply_copy(const SmallProduct<A, Operand<T>, T>& p)
{
    constexpr int64_t most = largest_copy / sizeof(T);
    int64_t height = tallest<T> * per_vector<T>();
    if (height * p.steps > most) height = most / p.steps;
    T panel[height * p.steps];
    A a = p.a;
    bool conjugate = false;
    if constexpr (std::is_same_v<A, Operand<T>>) conjugate = p.b.conjugate, a.conjugate = a.conjugate != conjugate;
    for (int64_t row = 0, rows; row < p.m; row += rows) {
        rows = std::min(height, p.m - row);
        copy_panel(p.steps, rows, a.from(row, 0), panel);
        multiply_in_place(Ready<T>{rows, p.n, p.steps, {panel, 1, rows, conjugate}, p.b, p.c + row, p.ldc, p.alpha, p.beta});
    }
}
// Panels of B.
template <class T> [[gnu::noinline]] void multiply_copy(const SmallProduct<Operand<T>, MirroredOperand<T>, T>& p)
{
    constexpr int64_t width = Panels<T>::Outer::full;
    static_assert(width * sizeof(T) * most_copied_steps <= largest_copy);
    T panel[width * p.steps];
    for (int64_t column = 0, columns; column < p.n; column += columns) {
        columns = std::min(width, p.n - column);
        copy_panel(p.steps, columns, p.b.from(column, 0), panel);
        multiply_in_place(Ready<T>{p.m, columns, p.steps, p.a, {panel, 1, columns, false}, p.c + column * p.ldc, p.ldc, p.alpha, p.beta});
    }
}

// Whether columns of A that lie apart serve many columns of C. Then they are copied, too: where they are, each has a page of its own, and
// they may compete for the same places in the cache.
template <class T> INLINE bool is_scattered(const Ready<T>& p) { return p.n > 64 && p.a.step_stride > p.m && p.steps <= most_copied_steps; }

}  // namespace

template <class A, class B, class T> void multiply_in_place(const SmallProduct<A, B, T>& p)
{
    if (!lies_ready(p.a, p.b)) return multiply_copy(p);
    if constexpr (std::is_same_v<SmallProduct<A, B, T>, Ready<T>>) {
        if (is_scattered(p)) return multiply_copy(p);
        constexpr std::make_integer_sequence<int, widest<T>> widths;
        if (quad<T> != 1 && p.b.lane_stride == 1) multiply_all<quad<T> != 1>(p, widths);
        else multiply_all<false>(p, widths);
    }
}

}  // namespace blas::kernel

#define INSTANTIATE_KINDS(T, A, B) \
    template void blas::kernel::multiply_in_place(const blas::kernel::SmallProduct<blas::kernel::A<T>, blas::kernel::B<T>, T>&);
#define INSTANTIATE(T)                     \
    INSTANTIATE_KINDS(T, Operand, Operand) \
    INSTANTIATE_KINDS(T, MirroredOperand, Operand) INSTANTIATE_KINDS(T, Operand, MirroredOperand)

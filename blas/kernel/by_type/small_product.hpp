// One register tile for every number of columns, so that what is left over is one tile too. The tiles of some columns are a function
// with a loop over the rows, found in a table.
#include "blas/kernel/small_product.hpp"

#include <algorithm>

#include "blas/kernel/matrix_reader.hpp"
#include "blas/kernel/panel_copy.hpp"

namespace blas::kernel {
namespace {

// The largest tile: vectors of rows by columns.
template <class T> constexpr int tallest = 2;
template <> constexpr int tallest<double> = 3;
template <> constexpr int tallest<Complex<double>> = 4;
template <class T> constexpr int widest = 8;
template <> constexpr int widest<Complex<float>> = 12;
template <> constexpr int widest<Complex<double>> = 6;

// A product whose operands can be read in place, and what becomes of its sums: C = alpha sum + beta C.
template <class T> struct Product {
    int64_t m, steps;
    T alpha, beta;
    int64_t ldc;
    bool conjugate;  // the sums
    const T* a = nullptr;
    int64_t next_a = 0, next_column = 0, next_b = 0;
    bool clear = equals(beta, Real<T>(0)), plain = !conjugate && (clear || equals(beta, Real<T>(1)));
};

template <class T, int V, int N, bool plain, class Sums> INLINE void put(const Product<T>& p, svbool_t last, Sums sum, T* c)
{
    using S = Sve<Real<T>>;
    const Vector<T> alpha = repeat(p.alpha), beta = repeat(p.beta);
    const svbool_t negated = negated_places<T>(p.conjugate), all = S::all(), none = svpfalse();
    const svbool_t read = p.clear ? none : all, read_last = p.clear ? none : last;
    const int64_t ldc = p.ldc;
    unroll<N>([&](auto j) INLINED {
        unroll<V>([&](auto v) INLINED {
            Vector<T>& s = sum[j * V + v];
            Vector<T> old = svld1_vnum(v < V - 1 ? read : read_last, reals(c), v);
            if constexpr (!plain) {
                old = product<T>(old, beta);
                if constexpr (is_complex<T>) s = svsubr_m(negated, s, S::zero());  // a sum of +0 keeps its sign
            }
            s = add_multiple<T>(all, old, alpha, s);
            svst1_vnum(v < V - 1 ? all : last, reals(c), v, s);
        });
        advance(c, ldc);
    });
}

template <class T, int V, int N, bool by_steps> INLINE void add_rows(const Product<T>& p, int64_t row, const T* b, T* c)
{
    const int64_t vector = per_vector<T>();
    for (; p.m - row > (V - 1) * vector; row += V * vector) {
        const auto finish = [&](svbool_t last, auto sum) INLINED {
            if (p.plain) put<T, V, N, true>(p, last, sum, c + row);
            else put<T, V, N, false>(p, last, sum, c + row);
        };
        if constexpr (by_steps) tile<T, V, N>(p.steps, p.m - row, StepReader<T, V, N>{p.a + row, b, p.next_a, p.next_b}, finish);
        else tile<T, V, N>(p.steps, p.m - row, ColumnReader<T, V, N>(p.a + row, b, p.next_a, p.next_b, p.next_column), finish);
    }
    if constexpr (V > 1)
        if (row < p.m) add_rows<T, V - 1, N, by_steps>(p, row, b, c);
}

// All rows of N columns.
template <class T, int N, bool by_steps> [[gnu::noinline]] void multiply_columns(const Product<T>& p, const T* b, T* c)
{
    add_rows<T, tallest<T>, N, by_steps>(p, 0, b, c);
}

template <class T, bool by_steps, int... N>
INLINE void multiply(std::integer_sequence<int, N...>, const Product<T>& p, int64_t n, const T* b, T* c)
{
    static constexpr void (*columns[])(const Product<T>&, const T*, T*) = {multiply_columns<T, N + 1, by_steps>...};
    for (; n > widest<T>; n -= widest<T>, b += widest<T> * p.next_column, c += widest<T> * p.ldc) columns[widest<T> - 1](p, b, c);
    columns[n - 1](p, b, c);
}
template <class T> INLINE void multiply(const Product<T>& p, int64_t n, const T* b, T* c)
{
    constexpr std::make_integer_sequence<int, widest<T>> widths;
    if constexpr (quad < T >> 1)
        if (p.next_column == 1) return multiply<T, true>(widths, p, n, b, c);
    multiply<T, false>(widths, p, n, b, c);
}

// B as it lies, or panel by panel from a copy.
template <class T> INLINE void multiply(Product<T>& p, int64_t n, const Operand<T>& b, T* c)
{
    p.next_column = b.lane_stride, p.next_b = b.step_stride;
    multiply(p, n, b.first, c);
}
template <class T> void multiply(Product<T>& p, int64_t n, const MirroredOperand<T>& b, T* c)
{
    constexpr int64_t width = Panels<T>::Outer::full;
    T panel[width * p.steps];
    for (int64_t column = 0, columns; column < n; column += columns) {
        columns = std::min(width, n - column);
        copy_panel(p.steps, columns, b.from(column, 0), panel);
        multiply(p, columns, Operand<T>{panel, 1, columns, false}, c + column * p.ldc);
    }
}

// The same for A.
template <class T, class A, class B> [[gnu::noinline]] void multiply_copy(Product<T>& p, int64_t n, const A& a, const B& b, T* c)
{
    const int64_t m = p.m, height = tallest<T> * per_vector<T>();
    T panel[height * p.steps];
    p.a = panel;
    for (int64_t row = 0; row < m; row += p.m) {
        p.next_a = p.m = std::min(height, m - row);
        copy_panel(p.steps, p.m, a.from(row, 0), panel);
        multiply(p, n, b, c + row);
    }
}

bool is_conjugate(const auto& x)
{
    if constexpr (requires { x.conjugate; }) return x.conjugate;
    else return false;
}

}  // namespace

template <template <class> class A, template <class> class B, class T>
void small_product(int64_t m, int64_t n, int64_t steps, T alpha, const A<T>& a, const B<T>& b, T beta, T* c, int64_t ldc)
{
    // A conj(B) = conj(conj(A) B)
    Product<T> p{m, steps, alpha, beta, ldc, is_conjugate(b)};
    if constexpr (std::is_same_v<A<T>, Operand<T>>) {
        if (a.lane_stride == 1 && a.conjugate == p.conjugate) {
            p.a = a.first, p.next_a = a.step_stride;
            return multiply(p, n, b, c);
        }
        multiply_copy(p, n, Operand<T>{a.first, a.lane_stride, a.step_stride, a.conjugate != p.conjugate}, b, c);
    } else multiply_copy(p, n, a, b, c);
}

}  // namespace blas::kernel

#define INSTANTIATE_KINDS(T, A, B)             \
    template void blas::kernel::small_product( \
        blas::int64_t, blas::int64_t, blas::int64_t, T, const blas::kernel::A<T>&, const blas::kernel::B<T>&, T, T*, blas::int64_t);
#define INSTANTIATE(T)                     \
    INSTANTIATE_KINDS(T, Operand, Operand) \
    INSTANTIATE_KINDS(T, MirroredOperand, Operand) INSTANTIATE_KINDS(T, Operand, MirroredOperand)

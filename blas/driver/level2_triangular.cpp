// Triangular matrices times a vector, and systems of equations with them.
//
// Both are a sweep over the columns, in the direction that finds every element of x still untouched (products) or already
// solved (systems) when it is needed. Without transposition a multiple of column j is added to the rest of x, with it the
// products of column j and the rest of x are summed. In full storage the sweeps stay inside blocks on the diagonal, and what
// lies beside the blocks goes through the matrix-vector kernel.
#include <type_traits>

#include "blas/driver/level2.hpp"
#include "blas/driver/level2_arithmetic.hpp"
#include "blas/driver/narrow_band.hpp"
#include "blas/kernel/vectors/column_sweep.hpp"
#include "blas/kernel/vectors/matrix_vector.hpp"

namespace blas::driver {
namespace {

constexpr int64_t block = 64;  // columns. The order of additions follows from it.

// So many equations in double precision are solved without blocks, each as one chain of operations. If the matrix is transposed, the
// border is where that takes as many cycles as sums over 256-bit vectors do; else it would pay for larger ones too.
constexpr int64_t few_equations = 89;

bool multiplies_forward(Op op, Triangle triangle) { return (triangle == Triangle::upper) != transposed(op); }

template <class T> void multiply_columns(Op op, Diagonal diagonal, const Columns<const T>& a, T* x)
{
    const bool forward = multiplies_forward(op, a.triangle), conjugate = conjugated(op);
    for (int64_t i = 0; i < a.n; ++i) {
        const int64_t j = forward ? i : a.n - 1 - i;
        const auto [column, first, count] = a.beside(j);
        if (!transposed(op)) add_multiple(conjugate, count, x[j], column, x + first);
        if (diagonal == Diagonal::stored) x[j] = half_fused_product(conjugate_if(conjugate, *a.diagonal(j)), x[j]);
        if (transposed(op) && count > 0) x[j] = x[j] + sum_products(conjugate, count, column, x + first);
    }
}

template <class T> void solve_columns(Op op, Diagonal diagonal, const Columns<const T>& a, T* x, bool short_columns)
{
    const bool forward = !multiplies_forward(op, a.triangle), conjugate = conjugated(op);
    for (int64_t i = 0; i < a.n; ++i) {
        const int64_t j = forward ? i : a.n - 1 - i;
        const auto [column, first, count] = a.beside(j);
        if (transposed(op) && count > 0) x[j] = x[j] - sum_products(conjugate, count, column, x + first, short_columns);
        if (diagonal == Diagonal::stored) x[j] = quotient(x[j], conjugate_if(conjugate, *a.diagonal(j)));
        if (!transposed(op)) add_multiple(conjugate, count, -x[j], column, x + first, short_columns);
    }
}

// The same for narrow bands. False: this one isn't.
template <class R> bool multiply_narrow(Op op, Diagonal diagonal, const Columns<const R>& a, R* x)
{
    if (a.storage != Storage::band || !(transposed(op) ? is_narrow<R>(a.reach, Sum::in_pairs) : a.reach <= narrow)) return false;
    const auto scale = [=](R x, const R* factor) { return diagonal == Diagonal::stored ? *factor * x : x; };
    const bool forward = multiplies_forward(op, a.triangle);
    if (transposed(op))
        for_each_column(a, forward, [=](int64_t j, const R* factor, Rows<const R> rest) INLINED {
            x[j] = scale(x[j], factor);
            if (rest.count > 0) x[j] += sum_few(rest.count, rest.elements, x + rest.first, Sum::in_pairs);
        });
    else
        for_each_column(a, forward, [=](int64_t j, const R* factor, Rows<const R> rest) INLINED {
            add_few(rest.count, x[j], rest.elements, x + rest.first);
            x[j] = scale(x[j], factor);
        });
    return true;
}
template <class R> bool solve_narrow(Op op, Diagonal diagonal, const Columns<const R>& a, R* x, Sum sum)
{
    if (a.storage != Storage::band || !(transposed(op) ? is_narrow<R>(a.reach, sum) : a.reach <= narrow)) return false;
    const auto divide = [=](R x, const R* divisor) { return diagonal == Diagonal::stored ? x / *divisor : x; };
    const bool forward = !multiplies_forward(op, a.triangle);
    if (transposed(op))
        for_each_column(a, forward, [=](int64_t j, const R* divisor, Rows<const R> rest) INLINED {
            x[j] = divide(x[j] - sum_few(rest.count, rest.elements, x + rest.first, sum), divisor);
        });
    else
        for_each_column(a, forward, [=](int64_t j, const R* divisor, Rows<const R> rest) INLINED {
            x[j] = divide(x[j], divisor);
            add_few(rest.count, -x[j], rest.elements, x + rest.first);
        });
    return true;
}

// What the kernels for columns in full and packed storage take.
template <class T> kernel::ColumnSweep<T> column_sweep(bool forward, Op op, Diagonal diagonal, const Columns<const T>& a, T* x)
{
    const int64_t first = forward ? 0 : a.n - 1, lda = a.lda() + (forward ? 0 : a.bend * (a.n - 2));
    return {a.n, forward, diagonal == Diagonal::unit, a.diagonal(first), x + first, lda, a.bend, conjugated(op)};
}

// A full triangle in blocks of `size` columns. `sweep` treats the triangle that a block has on the diagonal. The panel above or below that
// is multiplied by alpha and the block's part of x, and added to the rest of x; transposed it is multiplied by the rest, and added to the
// block's part.
template <class T, class Sweep>
void by_blocks(Op op, const Columns<const T>& a, T* x, int64_t size, bool forward, bool sweep_first, T alpha, Sweep sweep)
{
    for (int64_t done = 0; done < a.n; done += size) {
        const int64_t count = std::min(size, a.n - done), first = forward ? done : a.n - done - count;
        const Rows<const T> panel = a.panel(first, count);
        T *const inside = x + first, *const outside = x + panel.first;
        if (sweep_first) sweep(a.block(first, count), inside);
        if (panel.count > 0)
            kernel::gemv(op, panel.count, count, alpha, panel.elements, a.lda(), transposed(op) ? outside : inside,
                transposed(op) ? inside : outside);
        if (!sweep_first) sweep(a.block(first, count), inside);
    }
}

// A wide real lower band: the product is collected in `work`, with the diagonal element of a row as its last term.
template <class T> void multiply_apart(Diagonal diagonal, const Columns<const T>& a, T* x, T* work)
{
    kernel::zero(a.n, work, 1);
    for (int64_t j = 0; j < a.n; ++j) {
        if (diagonal == Diagonal::unit) work[j] = work[j] + x[j];
        const auto [column, first, count] = diagonal == Diagonal::unit ? a.beside(j) : a.all(j);
        add_multiple(false, count, x[j], column, work + first);
    }
    kernel::copy(a.n, work, 1, x, 1);
}

// Transposed equations in the order of their solution, which is that of a column sweep: the coefficients of one lie in its column.
struct Equations : kernel::ColumnSweep<double> {
    int64_t next = forward ? 1 : -1;
    double coefficient(int64_t i, int64_t j) const { return diagonal[(i * lda + j) * next]; }
};

// `count` equations from i on, when those before them are solved. Each is one chain of fused operations.
template <int count> void solve_next(const Equations& e, int64_t i, bool latest_first = false)
{
    double x[count];
#pragma GCC unroll 4
    for (int k = 0; k < count; ++k) x[k] = e.x[(i + k) * e.next];
    for (int64_t done = 0; done < i; ++done) {
        const int64_t j = latest_first ? i - 1 - done : done;
        const double solved = e.x[j * e.next];
#pragma GCC unroll 4
        for (int k = 0; k < count; ++k) x[k] = std::fma(-e.coefficient(i + k, j), solved, x[k]);
    }
#pragma GCC unroll 4
    for (int k = 0; k < count; ++k) {
#pragma GCC unroll 4
        for (int j = 0; j < k; ++j) x[k] = std::fma(-e.coefficient(i + k, i + j), x[j], x[k]);
        if (!e.unit) x[k] /= e.coefficient(i + k, i + k);
        e.x[(i + k) * e.next] = x[k];
    }
}

// Few equations in full storage.
void solve_few(Op op, Diagonal diagonal, const Columns<const double>& a, double* x)
{
    const Equations e{column_sweep(!multiplies_forward(op, a.triangle), op, diagonal, a, x)};
    if (!transposed(op)) return kernel::solve_by_fours(e);
    int64_t i = 0;
    for (; i + 4 <= e.n; i += 4) solve_next<4>(e, i);
    if (a.upper() && e.n - i == 3) return solve_next<3>(e, i);
    if (a.upper() && e.n - i == 2) return solve_next<2>(e, i);
    for (; i < e.n; ++i) solve_next<1>(e, i, !a.upper());
}

}  // namespace

template <class T> void multiply(Op op, Diagonal diagonal, const Columns<const T>& a, T* x, T* work)
{
    if constexpr (!is_complex<T>)
        if (multiply_narrow(op, diagonal, a, x)) return;
    const bool forward = multiplies_forward(op, a.triangle);
    const auto sweep = [=](const Columns<const T>& part, T* x) {
        if (!transposed(op) && part.storage != Storage::band) kernel::multiply_columns(column_sweep(forward, op, diagonal, part, x));
        else multiply_columns(op, diagonal, part, x);
    };
    if (a.storage == Storage::full && a.n > block) by_blocks(op, a, x, block, forward, transposed(op), from_real<T>(1), sweep);
    else if (multiplies_apart(op, a)) multiply_apart(diagonal, a, x, work);
    else sweep(a, x);
}

template <class T> void solve(Op op, Diagonal diagonal, const Columns<const T>& a, T* x)
{
    if constexpr (std::is_same_v<T, double>)
        if (a.storage == Storage::full && a.n <= few_equations) return solve_few(op, diagonal, a, x);
    const bool forward = !multiplies_forward(op, a.triangle);
    const bool short_columns = a.storage == Storage::band && forward && a.has_short_columns();
    if constexpr (!is_complex<T>)
        if (solve_narrow(op, diagonal, a, x, short_columns ? Sum::in_order : Sum::in_pairs)) return;
    if constexpr (std::is_same_v<T, double>)
        if (!transposed(op) && a.storage == Storage::full) return kernel::solve_by_sixes(column_sweep(forward, op, diagonal, a, x));
    const auto sweep = [=](const Columns<const T>& part, T* x) {
        if (!transposed(op) && part.storage != Storage::band) kernel::solve_columns(column_sweep(forward, op, diagonal, part, x));
        else solve_columns(op, diagonal, part, x, short_columns);
    };
    if (a.storage == Storage::full && a.n > block) by_blocks(op, a, x, block, forward, !transposed(op), from_real<T>(-1), sweep);
    else sweep(a, x);
}

#define INSTANTIATE(T)                                                     \
    template void multiply(Op, Diagonal, const Columns<const T>&, T*, T*); \
    template void solve(Op, Diagonal, const Columns<const T>&, T*);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE(Complex<float>)
INSTANTIATE(Complex<double>)

}  // namespace blas::driver

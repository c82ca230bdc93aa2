// Triangular matrices times a vector, and systems of equations with them.
//
// Both are a sweep over the columns, in the direction that finds every element of x still untouched (products) or already
// solved (systems) when it is needed. Without transposition a multiple of column j is added to the rest of x, with it the
// products of column j and the rest of x are summed. In full storage the sweeps stay inside blocks on the diagonal, and what
// lies beside the blocks goes through the matrix-vector kernel.
#include <type_traits>

#include "blas/driver/level2.hpp"
#include "blas/driver/level2_arithmetic.hpp"
#include "blas/kernel/matrix_vector.hpp"

namespace blas::driver {
namespace {

constexpr int64_t block = 64;  // columns; 6 for some systems. The order of additions follows from it.

bool multiplies_forward(Op op, Triangle triangle) { return (triangle == Triangle::upper) != transposed(op); }

template <class T> void multiply_columns(Op op, Diagonal diagonal, const Columns<const T>& a, T* x)
{
    const bool forward = multiplies_forward(op, a.triangle), conjugate = conjugated(op);
    for (int64_t i = 0; i < a.n; ++i) {
        const int64_t j = forward ? i : a.n - 1 - i;
        const auto [column, first, count] = a.beside(j);
        if (!transposed(op)) add_multiple(conjugate, count, x[j], column, x + first);
        if (diagonal == Diagonal::stored) x[j] = product(conjugate_if(conjugate, *a.diagonal(j)), x[j]);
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

// A full triangle in blocks of `size` columns. `sweep` does the block itself. The panel beside it, times alpha, carries the
// block's part of x over to the rest, or when transposed the rest over to the block.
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

// Equations in the order of their solution: equation i has the coefficients a[i * equation + j * unknown] for j <= i.
struct Equations {
    const double* a;
    int64_t equation, unknown;
    double* x;
    int64_t incx;
    bool unit;

    double coefficient(int64_t i, int64_t j) const { return a[i * equation + j * unknown]; }
};

// `count` equations from i on, when those before them are solved. Each is one chain of fused operations.
template <int count> void solve_next(const Equations& e, int64_t i, bool latest_first = false)
{
    double x[count];
#pragma GCC unroll 4
    for (int k = 0; k < count; ++k) x[k] = e.x[(i + k) * e.incx];
    for (int64_t done = 0; done < i; ++done) {
        const int64_t j = latest_first ? i - 1 - done : done;
        const double solved = e.x[j * e.incx];
#pragma GCC unroll 4
        for (int k = 0; k < count; ++k) x[k] = std::fma(-e.coefficient(i + k, j), solved, x[k]);
    }
#pragma GCC unroll 4
    for (int k = 0; k < count; ++k) {
#pragma GCC unroll 4
        for (int j = 0; j < k; ++j) x[k] = std::fma(-e.coefficient(i + k, i + j), x[j], x[k]);
        if (!e.unit) x[k] /= e.coefficient(i + k, i + k);
        e.x[(i + k) * e.incx] = x[k];
    }
}

}  // namespace

template <class T> void multiply(Op op, Diagonal diagonal, const Columns<const T>& a, T* x, T* work)
{
    const auto sweep = [=](const Columns<const T>& part, T* x) { multiply_columns(op, diagonal, part, x); };
    if (a.storage == Storage::full) by_blocks(op, a, x, block, multiplies_forward(op, a.triangle), transposed(op), from_real<T>(1), sweep);
    else if (multiplies_apart(op, a)) multiply_apart(diagonal, a, x, work);
    else sweep(a, x);
}

template <class T> void solve(Op op, Diagonal diagonal, const Columns<const T>& a, T* x)
{
    const bool forward = !multiplies_forward(op, a.triangle);
    const bool short_columns = a.storage == Storage::band && forward && a.has_short_columns();
    const auto sweep = [=](const Columns<const T>& part, T* x) { solve_columns(op, diagonal, part, x, short_columns); };
    const int64_t size = std::is_same_v<T, double> && !transposed(op) ? 6 : block;
    if (a.storage == Storage::full) by_blocks(op, a, x, size, forward, !transposed(op), from_real<T>(-1), sweep);
    else sweep(a, x);
}

void solve_small(Op op, Diagonal diagonal, const Columns<const double>& a, double* x, int64_t incx)
{
    const bool forward = !multiplies_forward(op, a.triangle);
    const int64_t first = forward ? 0 : a.n - 1, sign = forward ? 1 : -1;
    const int64_t row = sign, column = sign * a.lda();
    const Equations e{a.diagonal(first), transposed(op) ? column : row, transposed(op) ? row : column, x + first * incx, sign * incx,
        diagonal == Diagonal::unit};
    int64_t i = 0;
    for (; i + 4 <= a.n; i += 4) solve_next<4>(e, i);
    for (; i < a.n; ++i) solve_next<1>(e, i, transposed(op) && !a.upper());
}

#define INSTANTIATE(T)                                                     \
    template void multiply(Op, Diagonal, const Columns<const T>&, T*, T*); \
    template void solve(Op, Diagonal, const Columns<const T>&, T*);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE(Complex<float>)
INSTANTIATE(Complex<double>)

}  // namespace blas::driver

// Adds the products with a square on the diagonal of a triangle to the sums of a register tile. Nothing beyond the diagonal is multiplied:
// a zero there would make a NaN of an infinity in the other matrix.
#pragma once
#include "blas/kernel/products/matrix_reader.hpp"

namespace blas::kernel {
namespace {

// The triangle stands on the right. Row s of its N x N square is what step s contributes to the columns; x is that step of the other
// matrix. `ahead`: later steps contribute to a column, else earlier ones. With `solves`, the sums have the wrong sign, and negative
// reciprocals stand on the diagonal: each column is multiplied by its own when all others have contributed, and then contributes itself.
template <int V, int N, bool ahead, bool solves = false, class T, class Sums>
INLINE void add_square_of_columns(svbool_t last, const T* x, int64_t next, const T* square, Sums sum)
{
    using S = Sve<Real<T>>;
    constexpr int left = N % quad<T>;  // columns in a last quad that isn't full
    const svbool_t some = S::below(0, left * parts<T>);
    unroll<N>([&](auto done) INLINED {
        constexpr int s = solves && ahead ? N - 1 - done : done;
        constexpr int from = ahead ? 0 : s + solves, to = ahead ? s + !solves : N;  // the columns with a term
        const T* const row = square + s * N;
        registers<Vector<T>, V>([&](auto y) INLINED {
            if constexpr (solves) {
                const Vector<T> reciprocal = load_repeated(row + s);
                unroll<V>([&](auto v) INLINED { sum[s * V + v] = y[v] = fused_product<T>(sum[s * V + v], reciprocal); });
            } else {
                unroll<V>([&](auto v) INLINED { y[v] = load_rows<V>(last, reals(x), v); });
                advance(x, next);
            }
            unroll<(N + quad<T> - 1) / quad<T>>([&](auto q) INLINED {
                constexpr int first = q * quad<T>, columns = first + left == N ? left : quad<T>;
                if constexpr (first < to && first + columns > from) {
                    Vector<T> factors;
                    load_quad<q * 16>(columns < quad<T> ? some : S::all(), reals(row), factors);
                    unroll<parts<T> * columns>([&](auto k) INLINED {
                        constexpr int i = k % columns, j = first + i;
                        if constexpr (j >= from && j < to)
                            unroll<V>([&](auto v) INLINED { multiply_add<i, k / columns>(T(), sum[j * V + v], y[v], factors); });
                    });
                }
            });
        });
    });
}

// The triangle stands on the left: its rows are lanes, and those beyond the diagonal keep their sums. Both operands are packed. The sums
// are those of the vector that begins at row `first` of the square.
template <int N, class T, class Sums>
INLINE void add_square_of_rows(bool ahead, int64_t first, int64_t rows, const T* square, const T* x, Sums sum)
{
    using S = Sve<Real<T>>;
    square += first;
    for (int64_t step = 0; step < rows; ++step, square += rows, x += N) {
        const svbool_t before = S::below(first * parts<T>, (step + ahead) * parts<T>), active = ahead ? before : svnot_z(S::all(), before);
        const Vector<T> a = svld1(active, reals(square));
        unroll<N>([&](auto j) INLINED { sum[j] = add_multiple<T>(active, sum[j], load_repeated(x + j), a); });
    }
}

}  // namespace
}  // namespace blas::kernel

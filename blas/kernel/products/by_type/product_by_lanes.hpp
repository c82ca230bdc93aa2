// The register tile with one operand that isn't packed: vectors of its lanes come from the matrix, one column further with every step.
#include <algorithm>

#include "blas/kernel/matrices/panel_copy.hpp"
#include "blas/kernel/products/matrix_reader.hpp"
#include "blas/kernel/products/short_product.hpp"

namespace blas::kernel {
namespace {

template <class T> constexpr int widest = Panels<T>::Outer::full;

// Few columns leave registers for tall tiles, which read more of each column in one go.
constexpr int height(int columns) { return std::min({8, 24 / columns, 31 / (columns + 1)}); }

// Adds the tile that starts at c, column by column or row by row: a vector of sums belongs to one row if the lanes are the columns of C.
template <class T, int V, int N, class Sums> INLINE void add_to_columns(const ShortResult<T>& r, svbool_t last, Sums sum, T* c)
{
    const Vector<T> alpha = repeat(r.alpha);
    const svbool_t all = Sve<Real<T>>::all(), kept = r.replace ? svpfalse() : all, kept_last = r.replace ? svpfalse() : last;
    const int64_t ldc = r.ldc;
    unroll<N>([&](auto j) INLINED {
        unroll<V>([&](auto v) INLINED {
            const Vector<T> old = svld1_vnum(v < V - 1 ? kept : kept_last, reals(c), v);
            svst1_vnum(v < V - 1 ? all : last, reals(c), v, add_multiple<T>(all, old, alpha, sum[j * V + v]));
        });
        advance(c, ldc);
    });
}
template <class T, int V, int N, class Sums> INLINE void add_to_rows(const ShortResult<T>& r, svbool_t last, Sums sum, T* c)
{
    const Vector<T> alpha = repeat(r.alpha);
    const svbool_t all = Sve<Real<T>>::all(), kept = r.replace ? svpfalse() : all, kept_last = r.replace ? svpfalse() : last;
    const auto along_row = places(T(), r.ldc);
    const int64_t next = per_vector<T>() * r.ldc;
    unroll<V>([&](auto v) INLINED {
        T* to = c;
        unroll<N>([&](auto j) INLINED {
            const Vector<T> old = svld1_gather_index(v < V - 1 ? kept : kept_last, reals(to), along_row);
            svst1_scatter_index(v < V - 1 ? all : last, reals(to), along_row, add_multiple<T>(all, old, alpha, sum[j * V + v]));
            advance(to, 1);
        });
        advance(c, next);
    });
}

template <class T, int N> [[gnu::noinline]] void add_columns(
    int64_t steps, int64_t many, const T* x, int64_t next, const T* panel, const ShortResult<T>& result, T* c)
{
    const int64_t vector = per_vector<T>(), next_vector = vector * (result.across ? result.ldc : 1);
    const svbool_t negated = negated_places<T>(result.conjugate);
    for_each_panel(TallTiles<height(N)>(), 1, 0, (many + vector - 1) / vector, [&](auto V, int64_t, int64_t) INLINED {
        tile<T, V, N>(steps, many, LongReader<T, V, N>(x, panel, next), [&](svbool_t last, auto sum) INLINED {
            unroll<V * N>([&](auto i) INLINED { sum[i] = conjugate_sum<T>(negated, sum[i]); });
            if (result.across) add_to_rows<T, V, N>(result, last, sum, c);
            else add_to_columns<T, V, N>(result, last, sum, c);
        });
        x += V * vector;
        c += V * next_vector;
        many -= V * vector;
    });
}

}  // namespace

template <class T> void pack_short(int64_t steps, int64_t few, const Operand<T>& y, T* panels)
{
    for_each_even_panel<widest<T>>(
        few, quad<T>, [&](auto N, int64_t lane) { copy_panel(steps, N, y.from(lane, 0), panels + lane * steps); });
}

template <class T>
void add_product_by_lanes(int64_t steps, int64_t many, int64_t few, const Operand<T>& x, const T* panels, const ShortResult<T>& result)
{
    for_each_even_panel<widest<T>>(few, quad<T>, [&](auto N, int64_t lane) {
        add_columns<T, N>(steps, many, x.first, x.step_stride, panels + lane * steps, result, result.at(0, lane));
    });
}

}  // namespace blas::kernel

#define INSTANTIATE(T)                                                                                                 \
    namespace blas::kernel {                                                                                           \
    template void pack_short(int64_t, int64_t, const Operand<T>&, T*);                                                 \
    template void add_product_by_lanes(int64_t, int64_t, int64_t, const Operand<T>&, const T*, const ShortResult<T>&); \
    }

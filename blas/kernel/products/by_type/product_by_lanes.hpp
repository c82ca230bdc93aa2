// Products with few rows or columns, whose long operand isn't packed: its lanes are neighbours, so the register tile loads vectors of
// them from the matrix, one column further with every step. Only this load knows the type of the operand, and only the end that of C.
#include <algorithm>

#include "blas/kernel/products/matrix_reader.hpp"
#include "blas/kernel/products/result.hpp"
#include "blas/kernel/products/short_product.hpp"

namespace blas::kernel {
namespace {

template <class P> constexpr int widest = Panels<P>::Outer::full;

// Few columns leave registers for tall tiles, which read more of each column in one go.
template <class P> constexpr int height(int columns)
{
    const int vectors = columns * sums<P>;
    return std::max(1, std::min({8, 24 / vectors, 31 / (vectors + planes<P>)}));
}

// Two columns take as long as their steps wait for each other, however tall the tile is: one more for the rest would take that time again.
template <class P, int N> using Heights =
    std::conditional_t<N == 2 && height<P>(N) == 8, Widths<8, 7, 6, 5, 4, 3, 2, 1>, TallTiles<height<P>(N)>>;

template <class X, class T, int N> [[gnu::noinline]] void add_columns(
    int64_t steps, int64_t many, const X* x, int64_t next, const Packed<X>* panel, const ShortResult<T>& result, T* c)
{
    using P = Packed<X>;
    const int64_t vector = per_vector<P>(), next_vector = vector * (result.across ? result.ldc : 1);
    const svbool_t negated = negated_places<P>(result.conjugate.x);
    for_each_panel(Heights<P, N>(), 1, 0, (many + vector - 1) / vector, [&](auto V, int64_t, int64_t) INLINED {
        tile<P, V, N>(steps, many, LongReader<X, V, N>(x, panel, next), [&](svbool_t last, auto sum) INLINED {
            if (is_complex<P> && result.conjugate.x) unroll<V * N>([&](auto i) INLINED { sum[i] = conjugate_sum<P>(negated, sum[i]); });
            if (result.across) add_tile_across<P, T, V, N>(last, many, sum, result.alpha, c, result.ldc, result.replace, result.conjugate);
            else add_tile<P, T, V, N>(last, many, sum, result.alpha, c, result.ldc, result.replace, result.conjugate);
        });
        x += V * vector;
        c += V * next_vector;
        many -= V * vector;
    });
}

}  // namespace

template <class X> void pack_short(int64_t steps, int64_t few, const Operand<X>& y, Packed<X>* panels)
{
    using P = Packed<X>;
    for_each_even_panel<widest<P>>(few, quad<P>, [&](auto N, int64_t lane) {
        if constexpr (std::is_same_v<P, InParts>) copy_panel(steps, N, y.from(lane, 0), panels + lane * steps, N);
        else copy_panel(steps, N, y.from(lane, 0), panels + lane * steps);
    });
}

template <class X, class T> void add_product_by_lanes(
    int64_t steps, int64_t many, int64_t few, const Operand<X>& x, const Packed<X>* panels, const ShortResult<T>& result)
{
    using P = Packed<X>;
    for_each_even_panel<widest<P>>(few, quad<P>, [&](auto N, int64_t lane) {
        add_columns<X, T, N>(steps, many, x.first, x.step_stride, panels + lane * steps, result, result.at(0, lane));
    });
}

}  // namespace blas::kernel

// X is the type of the operands, T that of C.
#define INSTANTIATE_RESULT(X, T) \
    template void blas::kernel::add_product_by_lanes(int64_t, int64_t, int64_t, const Operand<X>&, const Packed<X>*, const ShortResult<T>&);
#define INSTANTIATE(X)                                                                       \
    template void blas::kernel::pack_short(int64_t, int64_t, const Operand<X>&, Packed<X>*); \
    INSTANTIATE_RESULT(X, Wide<X>)

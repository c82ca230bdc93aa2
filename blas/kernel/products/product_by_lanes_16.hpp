// The register tile for a long operand of 16-bit numbers that isn't packed, and a C with few columns. Only the load of the operand knows
// how it is stored, and only the end what C consists of.
#include <algorithm>

#include "blas/kernel/products/matrix_reader.hpp"
#include "blas/kernel/products/result.hpp"
#include "blas/kernel/products/short_product.hpp"

namespace blas::kernel {
namespace {

// As many sums and rows as fit the registers.
template <class P> constexpr int height(int columns)
{
    return std::max(1, std::min({8, 24 / (columns * sums<P>), 31 / (columns * sums<P> + planes<P>)}));
}

template <class X, class T, int N> [[gnu::noinline]] void add_columns(
    int64_t steps, int64_t many, const Operand<X>& x, const Packed<X>* panel, Wide<T> alpha, Conjugate conjugate, T* c, int64_t ldc)
{
    using P = Packed<X>;
    const svbool_t negated = negated_places<P>(conjugate.x);
    for_each_panel(TallTiles<height<P>(N)>(), per_vector<P>(), 0, many, [&](auto V, int64_t lane, int64_t lanes) INLINED {
        tile<P, V, N>(steps, lanes, LongReader<X, V, N>(x.first + lane, panel, x.step_stride), [&](svbool_t active, auto sum) INLINED {
            if constexpr (is_complex<P>) unroll<V * N>([&](auto i) INLINED { sum[i] = conjugate_sum<P>(negated, sum[i]); });
            add_tile<P, T, V, N>(active, lanes, sum, alpha, c + lane, ldc, false, conjugate);
        });
    });
}

}  // namespace

template <class X> void pack_columns(int64_t steps, int64_t few, const Operand<X>& y, Packed<X>* panels)
{
    using P = Packed<X>;
    for_each_even_panel<Panels<P>::Outer::full>(few, quad<P>, [&](auto N, int64_t lane) {
        if constexpr (std::is_same_v<P, InParts>) copy_panel(steps, N, y.from(lane, 0), panels + lane * steps, N);
        else copy_panel(steps, N, y.from(lane, 0), panels + lane * steps);
    });
}

template <class X, class T> void add_columns_by_lanes(int64_t steps, int64_t many, int64_t few, const Operand<X>& x,
    const Packed<X>* panels, Wide<T> alpha, Conjugate conjugate, T* c, int64_t ldc)
{
    using P = Packed<X>;
    for_each_even_panel<Panels<P>::Outer::full>(few, quad<P>,
        [&](auto N, int64_t lane) { add_columns<X, T, N>(steps, many, x, panels + lane * steps, alpha, conjugate, c + lane * ldc, ldc); });
}

}  // namespace blas::kernel

#define MULTIPLY(X, T) \
    template void add_columns_by_lanes(int64_t, int64_t, int64_t, const Operand<X>&, const Packed<X>*, Wide<T>, Conjugate, T*, int64_t);
#define INSTANTIATE(X)                                                           \
    namespace blas::kernel {                                                     \
    template void pack_columns(int64_t, int64_t, const Operand<X>&, Packed<X>*); \
    MULTIPLY(X, X)                                                               \
    MULTIPLY(X, Wide<X>)                                                         \
    }

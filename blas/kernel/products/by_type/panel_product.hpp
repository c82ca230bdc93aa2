// Products of packed blocks, and updates of one triangle of C by such a product or by a finished square.
#include "blas/kernel/products/panel_product.hpp"

#include <algorithm>

#include "blas/kernel/products/result.hpp"

namespace blas::kernel {
namespace {

// c += alpha sum, rounded before it is added, for the part of a tile in one triangle. Its first element lies `below` rows below the
// diagonal.
template <class T, int V, int N, class Sums>
INLINE void add_to_triangle(bool upper, int64_t below, svbool_t active, Vector<T> alpha, Sums sum, T* c, int64_t ldc)
{
    using S = Sve<Real<T>>;
    below *= parts<T>;
    unroll<N>([&](auto j) INLINED {
        unroll<V>([&](auto i) INLINED {
            const int64_t first = below + i * S::lanes();
            const svbool_t in_triangle = upper ? S::below(first, parts<T>) : svnot_z(active, S::below(first, 0));
            const Vector<T> rounded = fused_product<T>(sum[j * V + i], alpha);
            svst1_vnum(in_triangle, reals(c), i, add(svld1_vnum(in_triangle, reals(c), i), rounded));
        });
        advance(c, ldc);
        advance(below, -parts<T>);
    });
}

}  // namespace

template <class P, class T> void add_panel_product(
    int64_t m, int64_t n, int64_t steps, Wide<T> alpha, const P* a, const P* b, T* c, int64_t ldc, bool replace, Conjugate conjugate)
{
    const auto put = [&](auto V, auto N, int64_t row, int64_t column, int64_t rows, svbool_t active, auto sum)
                         INLINED { add_tile<P, T, V, N>(active, rows, sum, alpha, c + row + column * ldc, ldc, replace, conjugate); };
    for_each_tile(m, n, steps, a, b, all_steps(steps), put);
}

template <class T> void add_triangle_product(
    Triangle triangle, bool hermitian, int64_t size, int64_t steps, T alpha, const T* a, const T* b, T* c, int64_t ldc)
{
    constexpr typename Panels<T>::Inner heights;
    const bool upper = triangle == Triangle::upper;
    const int64_t vector = per_vector<T>();
    for_each_panel(typename Panels<T>::Outer(), 1, 0, size, [&](auto N, int64_t column, int64_t) INLINED {
        const int64_t first = upper ? 0 : column / vector * vector, end = upper ? column + N : size;
        for (int64_t panel = 0, height; panel < size; panel += height) {
            height = panel_width(heights, vector, size - panel);
            const auto add_tile = [&](auto V, int64_t row) INLINED {
                const auto put = [&](svbool_t active, auto sum) INLINED {
                    add_to_triangle<T, V, N>(upper, row - column, active, repeat(alpha), sum, c + row + column * ldc, ldc);
                };
                tile<T, V, N>(steps, height, PanelReader<T, V, N>(a + panel * steps + row - panel, b + column * steps, height), put);
            };
            const int64_t from = std::max(first, panel), to = std::min(end, panel + height);
            if (to - from > (heights.full - 1) * vector) add_tile(std::integral_constant<int, heights.full>(), panel);
            else  // one vector at a time, from where the triangle begins
                for (int64_t row = from; row < to; row += vector) add_tile(std::integral_constant<int, 1>(), row);
        }
    });
    if constexpr (is_complex<T>)
        for (int64_t j = 0; hermitian && j < size; ++j) c[j + j * ldc].im = 0;
}

template <class T> void add_square(Triangle triangle, bool hermitian, bool with_image, int64_t size, const T* square, T* c, int64_t ldc)
{
    const svbool_t negated = negated_places<T>(hermitian);
    const auto along_row = places(T(), size);
    for (int64_t j = 0; j < size; ++j, c += ldc) {
        const int64_t from = triangle == Triangle::upper ? 0 : j, to = triangle == Triangle::upper ? j + 1 : size;
        for (int64_t i = from; i < to; i += per_vector<T>()) {
            const svbool_t active = Sve<Real<T>>::below(i * parts<T>, to * parts<T>);
            Vector<T> sum = svld1(active, reals(square + i + j * size));
            if (with_image) sum = add(sum, negate<T>(negated, svld1_gather_index(active, reals(square + j + i * size), along_row)));
            svst1(active, reals(c + i), add(svld1(active, reals(c + i)), sum));
        }
        if constexpr (is_complex<T>)
            if (hermitian) c[j].im = 0;
    }
}

}  // namespace blas::kernel

// P is what the operands are packed as, T the type of C.
#define INSTANTIATE_PRODUCT(P, T) \
    template void blas::kernel::add_panel_product(int64_t, int64_t, int64_t, Wide<T>, const P*, const P*, T*, int64_t, bool, Conjugate);
#define INSTANTIATE(T)                                                                                                      \
    INSTANTIATE_PRODUCT(T, T)                                                                                               \
    template void blas::kernel::add_triangle_product(Triangle, bool, int64_t, int64_t, T, const T*, const T*, T*, int64_t); \
    template void blas::kernel::add_square(Triangle, bool, bool, int64_t, const T*, T*, int64_t);

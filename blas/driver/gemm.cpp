#include "blas/driver/gemm.hpp"

#include "blas/driver/level3.hpp"
#include "blas/kernel/panel.hpp"
#include "blas/kernel/panel_product.hpp"
#include "blas/kernel/vector.hpp"

namespace blas::driver {

template <class T> void scale(T beta, const Block<T>& c)
{
    if (equals(beta, Real<T>(1))) return;
    const bool clear = equals(beta, Real<T>(0));
    for (int64_t j = 0; j < c.n; ++j)
        if (clear) kernel::zero(c.m, c.first + j * c.ld, 1);
        else kernel::scal(c.m, beta, c.first + j * c.ld, 1);
}

template <class T> bool gemm(int64_t k, T alpha, const kernel::Operand<T>& a, const kernel::Operand<T>& b, T beta, const Block<T>& c)
{
    constexpr int64_t unit = half_unit<T>, panel = kernel::Panels<T>::Outer::full;
    const GemmBlocking size = blocking<T>();
    const PackedBlocks<T> packed(size);
    if (!packed) return false;
    scale(beta, c);
    for (int64_t column = 0, width; column < c.n; column += width) {
        width = std::min(size.r, c.n - column);
        for (int64_t step = 0, depth; step < k; step += depth) {
            depth = balanced(k - step, size.q, unit);
            const int64_t later = depth <= 32 && size.q > 66 ? 2 * size.p : size.p;  // thin blocks of A may be taller
            for_each_block_product(
                {{0, c.m}}, {column, column + width},
                [&](int64_t rest, bool first) { return balanced(rest, first ? size.p : later, unit); },
                [&](int64_t rest) { return few_panels(rest, panel); },
                [&](Span rows) { kernel::pack_inner(depth, rows.size(), a.from(rows.from, step), packed.a()); },
                [&](Span columns) {
                    kernel::pack_outer(depth, columns.size(), b.from(columns.from, step), packed.b() + (columns.from - column) * depth);
                },
                [&](Span rows, Span columns) {
                    kernel::add_panel_product(rows.size(), columns.size(), depth, alpha, packed.a(),
                        packed.b() + (columns.from - column) * depth, c.first + rows.from + columns.from * c.ld, c.ld);
                });
        }
    }
    return true;
}

#define FOR_TYPE(T)                          \
    template void scale(T, const Block<T>&); \
    template bool gemm(int64_t, T, const kernel::Operand<T>&, const kernel::Operand<T>&, T, const Block<T>&);
FOR_TYPE(float)
FOR_TYPE(double)
FOR_TYPE(Complex<float>)
FOR_TYPE(Complex<double>)

}  // namespace blas::driver

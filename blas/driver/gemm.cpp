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

template <template <class> class A, template <class> class B, class T>
bool gemm(int64_t k, T alpha, const A<T>& a, const B<T>& b, T beta, const Block<T>& c)
{
    constexpr int64_t unit = half_unit<T>, panel = kernel::Panels<T>::Outer::full;
    const GemmBlocking size = blocking<T>();
    const PackedBlocks<T> packed(size);
    if (!packed) return false;
    scale(beta, c);
    const auto depth = [&](int64_t rest) { return balanced(rest, size.q, unit); };
    for_each_column_block(c.n, size.r, k, depth, [&](const Span& columns, const Span& steps) {
        const int64_t later = steps.size() <= 32 && size.q > 66 ? 2 * size.p : size.p;  // thin blocks of A may be taller
        for_each_packed_product(
            packed, a, b, {{0, c.m}}, columns, steps,
            [&](int64_t rest, bool first) { return balanced(rest, first ? size.p : later, unit); },
            [&](int64_t rest) { return few_panels(rest, panel); },
            [&](const Span& rows, const Span& part, const T* a, const T* b) {
                kernel::add_panel_product(rows.size(), part.size(), steps.size(), alpha, a, b, c.at(rows.from, part.from), c.ld);
            });
    });
    return true;
}

#define FOR_KINDS(T, A, B) template bool gemm(int64_t, T, const kernel::A<T>&, const kernel::B<T>&, T, const Block<T>&);
#define FOR_TYPE(T)                          \
    template void scale(T, const Block<T>&); \
    FOR_KINDS(T, Operand, Operand)           \
    FOR_KINDS(T, MirroredOperand, Operand)   \
    FOR_KINDS(T, Operand, MirroredOperand)
FOR_TYPE(float)
FOR_TYPE(double)
FOR_TYPE(Complex<float>)
FOR_TYPE(Complex<double>)

}  // namespace blas::driver

#include "blas/driver/gemm.hpp"

#include "blas/driver/level3.hpp"
#include "blas/kernel/panel.hpp"
#include "blas/kernel/panel_product.hpp"
#include "blas/kernel/small_product.hpp"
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

template <template <class> class A, template <class> class B, class T> Way way(int64_t k, const A<T>& a, const B<T>& b, const Block<T>& c)
{
    if (is_small(k, a, b, c)) return Way::in_place;
    // A few rows with long sums
    if (!is_complex<T> && kernel::lies_ready(a, b) && c.m <= 19 && c.m * c.n <= 891 && k >= 169) return Way::in_place;
    return Way::blocked;
}

namespace {

template <class T> int64_t depth(int64_t rest) { return balanced(rest, blocking<T>().q, half_unit<T>); }

// Long sums are cut as those of packed blocks are.
template <class A, class B, class T> void multiply_in_parts(int64_t k, T alpha, const A& a, const B& b, T beta, const Block<T>& c)
{
    for_each_block({0, k}, depth<T>, [&](const Span& steps) {
        const T add = steps.from == 0 ? beta : from_real<T>(1);
        kernel::multiply_in_place<A, B, T>(
            {c.m, c.n, steps.size(), a.from(0, steps.from), b.from(0, steps.from), c.first, c.ld, alpha, add});
    });
}

template <class A, class B, class T> bool multiply_blocks(int64_t k, T alpha, const A& a, const B& b, T beta, const Block<T>& c)
{
    constexpr int64_t unit = half_unit<T>, panel = kernel::Panels<T>::Outer::full;
    const GemmBlocking size = blocking<T>();
    const PackedBlocks<T> packed(size);
    if (!packed) return false;
    scale(beta, c);
    for_each_column_block(c.n, size.r, k, depth<T>, [&](const Span& columns, const Span& steps) {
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

}  // namespace

template <template <class> class A, template <class> class B, class T>
bool multiply_large(int64_t k, T alpha, const A<T>& a, const B<T>& b, T beta, const Block<T>& c)
{
    if (way(k, a, b, c) == Way::blocked) return multiply_blocks(k, alpha, a, b, beta, c);
    multiply_in_parts(k, alpha, a, b, beta, c);
    return true;
}

#define FOR_KINDS(T, A, B)                                                                \
    template Way way(int64_t, const kernel::A<T>&, const kernel::B<T>&, const Block<T>&); \
    template bool multiply_large(int64_t, T, const kernel::A<T>&, const kernel::B<T>&, T, const Block<T>&);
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

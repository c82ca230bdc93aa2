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

// Small matrices are multiplied where they lie, larger ones the sooner the more of them must be copied even so. They fit one block, so
// their sums aren't cut. So are a few rows with long sums.
template <template <class> class A, template <class> class B, class T> Way way(int64_t k, const A<T>& a, const B<T>& b, const Block<T>& c)
{
    const bool ready = kernel::lies_ready(a, b);
    const GemmBlocking& size = blocking<T>();
    const int64_t longest = ready ? 64 : 32;
    if (std::max({c.m, c.n, k}) <= longest && c.m <= size.p && k <= size.q && c.n <= size.r) return Way::in_place;
    if (!is_complex<T> && ready && c.m <= 19 && c.m * c.n <= 891 && k >= 169) return Way::in_place;
    return Way::blocked;
}

namespace {

template <class T> int64_t depth(int64_t rest) { return balanced(rest, blocking<T>().q, half_unit<T>); }

template <class A, class B, class T> INLINE void multiply_in_place(int64_t k, T alpha, const A& a, const B& b, T beta, const Block<T>& c)
{
    for_each_block({0, k}, depth<T>, [&](const Span& steps) INLINED {
        const T add = steps.from == 0 ? beta : from_real<T>(1);
        kernel::small_product(c.m, c.n, steps.size(), alpha, a.from(0, steps.from), b.from(0, steps.from), add, c.first, c.ld);
    });
}

template <class A, class B, class T>
[[gnu::noinline]] bool multiply_blocks(int64_t k, T alpha, const A& a, const B& b, T beta, const Block<T>& c)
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
bool gemm(int64_t k, T alpha, const A<T>& a, const B<T>& b, T beta, const Block<T>& c)
{
    if (way(k, a, b, c) == Way::blocked) return multiply_blocks(k, alpha, a, b, beta, c);
    multiply_in_place(k, alpha, a, b, beta, c);
    return true;
}

#define FOR_KINDS(T, A, B)                                                                \
    template Way way(int64_t, const kernel::A<T>&, const kernel::B<T>&, const Block<T>&); \
    template bool gemm(int64_t, T, const kernel::A<T>&, const kernel::B<T>&, T, const Block<T>&);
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

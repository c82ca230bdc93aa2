// Products go the way that suits their shape (way.hpp). Most are cut into blocks, which are packed and added to C one after the other.
#include "blas/driver/gemm.hpp"

#include <cstring>

#include "blas/driver/level3.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/products/panel_product.hpp"
#include "blas/kernel/products/small_product.hpp"
#include "blas/kernel/vectors/vector.hpp"

namespace blas::driver {

template <class T> void scale(Wide<T> beta, const Block<T>& c)
{
    constexpr bool rounded = !std::is_same_v<T, Wide<T>>;
    if (equals(beta, 1)) return;
    const bool clear = equals(beta, 0);
    for (int64_t j = 0; j < c.n; ++j) {
        T* const column = c.first + j * c.ld;
        if constexpr (rounded) {
            if (clear) std::memset(column, 0, c.m * sizeof(T));
            else kernel::scal(c.m, beta, column);
        } else if (clear) kernel::zero(c.m, column, 1);
        else kernel::scal(c.m, beta, column, 1);
    }
}

namespace {

template <class X> int64_t depth(int64_t rest) { return balanced(rest, blocking<X>().q, half_unit<X>); }

// Long sums are cut as those of packed blocks are. Some columns are finished at a time: their share of B stays in the second cache while
// panels of A are copied, one after the other.
template <class A, class B, class T> void multiply_in_parts(int64_t k, T alpha, const A& a, const B& b, T beta, const Block<T>& c)
{
    constexpr int64_t most_columns = 256;
    for_each_column_block(c.n, most_columns, k, depth<T>, [&](const Span& columns, const Span& steps) {
        const T add = steps.from == 0 ? beta : from_real<T>(1);
        kernel::multiply_in_place<A, B, T>({c.m, columns.size(), steps.size(), a.from(0, steps.from), b.from(columns.from, steps.from),
            c.at(0, columns.from), c.ld, alpha, add});
    });
}

template <template <class> class A, template <class> class B, class X, class T> bool multiply_blocks(
    int64_t k, Wide<T> alpha, const A<X>& a, const B<X>& b, Wide<T> beta, const Block<T>& c, kernel::Conjugate conjugate = {})
{
    using P = kernel::Packed<X>;
    constexpr int64_t unit = half_unit<X>, panel = kernel::Panels<P>::Outer::full;
    const GemmBlocking size = blocking<X>();
    const int64_t room = kernel::Panels<P>::Inner::have_room ? size.p / 2 : 0;  // for rows that the last panel doesn't have
    const PackedBlocks<P> packed({size.p + room, size.q, size.r});
    if (!packed) return false;
    scale(beta, c);
    for_each_column_block(c.n, size.r, k, depth<X>, [&](const Span& columns, const Span& steps) {
        const bool thin = steps.size() <= 32 && size.q >= 2 * 32;  // so twice as many rows of A fit the memory of a block
        const int64_t later = thin ? 2 * size.p : size.p;
        for_each_packed_product(
            packed, a, b, {{0, c.m}}, columns, steps,
            [&](int64_t rest, bool first) { return balanced(rest, first ? size.p : later, unit); },
            [&](int64_t rest) { return few_panels(rest, panel); },
            [&](const Span& rows, const Span& part, const P* a, const P* b) {
                kernel::add_panel_product(
                    rows.size(), part.size(), steps.size(), alpha, a, b, c.at(rows.from, part.from), c.ld, false, conjugate);
            });
    });
    return true;
}

}  // namespace

template <template <class> class A, template <class> class B, class X, class T>
bool multiply_large(int64_t k, Wide<T> alpha, const A<X>& a, const B<X>& b, Wide<T> beta, const Block<T>& c)
{
    const Way chosen = way<T>(c.m, c.n, k, a, b, c.ld);
    if constexpr (readable<X, T>)
        if (chosen == Way::in_place) {
            multiply_in_parts(k, narrow<T>(alpha), a, b, narrow<T>(beta), c);
            return true;
        }
    if constexpr (std::is_same_v<A<X>, B<X>>)
        if (chosen != Way::blocked) return short_gemm(chosen, k, alpha, a, b, beta, c);
    if constexpr (std::is_same_v<X, Complex<Bf16>>) {  // conj(A) B = conj(A conj(B)): only B is packed conjugate
        A<X> x = a;
        B<X> y = b;
        x.conjugate = false, y.conjugate = a.conjugate != b.conjugate;
        return multiply_blocks(k, alpha, x, y, beta, c, {a.conjugate, b.conjugate});
    } else return multiply_blocks(k, alpha, a, b, beta, c);
}

#define FOR_KINDS(T, A, B) template bool multiply_large(int64_t, T, const kernel::A<T>&, const kernel::B<T>&, T, const Block<T>&);
#define FOR_TYPE(T)                          \
    template void scale(T, const Block<T>&); \
    FOR_KINDS(T, Operand, Operand)           \
    FOR_KINDS(T, MirroredOperand, Operand)   \
    FOR_KINDS(T, Operand, MirroredOperand)
FOR_TYPE(float)
FOR_TYPE(double)
FOR_TYPE(Complex<float>)
FOR_TYPE(Complex<double>)

#define FOR_PAIR(X, T) \
    template bool multiply_large(int64_t, Wide<T>, const kernel::Operand<X>&, const kernel::Operand<X>&, Wide<T>, const Block<T>&);
#define FOR_16_BITS(X)                             \
    template void scale(Wide<X>, const Block<X>&); \
    FOR_PAIR(X, X)                                 \
    FOR_PAIR(X, Wide<X>)
FOR_16_BITS(Fp16)
FOR_16_BITS(Bf16)
FOR_16_BITS(Complex<Fp16>)
FOR_16_BITS(Complex<Bf16>)

}  // namespace blas::driver

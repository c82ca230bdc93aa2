#include "blas/driver/gemm.hpp"

#include <cstring>

#include "blas/driver/level3.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/products/panel_product.hpp"
#include "blas/kernel/products/short_product.hpp"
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

// For a C with few rows or few columns. By lanes is faster wherever the long operand can be read so, up to where packing is shared by 32
// lanes; by steps, sums have to be long enough to make up for the additions in the end.
template <class X, class T> Way short_way(int64_t k, const kernel::Operand<X>& a, const kernel::Operand<X>& b, const Block<T>& c)
{
    // Of 16-bit numbers only an A with its rows side by side is read so.
    if (!std::is_same_v<X, Wide<X>>) return a.lane_stride == 1 && c.n <= 8 && c.m > 8 * c.n ? Way::by_lanes : Way::blocked;
    const bool across = c.m < c.n;
    const kernel::Operand<X>& x = across ? b : a;
    const int64_t few = std::min(c.m, c.n), size = sizeof(T);
    if (x.lane_stride != 1) return few <= 8 && k * size >= 256 * few ? Way::by_steps : Way::blocked;
    const bool read_again = few > kernel::Panels<kernel::Packed<T>>::Outer::full;  // for another panel of the short operand
    if (few >= 32 || (read_again && kernel::compete_in_cache(x.step_stride * size))) return Way::blocked;
    return across && c.ld > kernel::longest_row_step ? Way::blocked : Way::by_lanes;
}
template <class A, class B, class C> Way short_way(int64_t, const A&, const B&, const C&) { return Way::blocked; }

}  // namespace

template <template <class> class A, template <class> class B, class X, class T>
Way way(int64_t k, const A<X>& a, const B<X>& b, const Block<T>& c)
{
    if (!readable<X, T>) return short_way(k, a, b, c);
    if (is_small(k, a, b, c)) return Way::in_place;
    // A few rows with long sums, unless there are so few of them that it is faster by steps.
    const bool flat = !is_complex<X> && kernel::lies_ready(a, b) && c.m <= 19 && c.m * c.n <= 891 && k >= 169;
    return flat && (c.m > 6 || c.n < 4 * c.m) ? Way::in_place : short_way(k, a, b, c);
}

namespace {

template <class X> int64_t depth(int64_t rest) { return balanced(rest, blocking<X>().q, half_unit<X>); }

// Long sums are cut as those of packed blocks are.
template <class A, class B, class T> void multiply_in_parts(int64_t k, T alpha, const A& a, const B& b, T beta, const Block<T>& c)
{
    for_each_block({0, k}, depth<T>, [&](const Span& steps) {
        const T add = steps.from == 0 ? beta : from_real<T>(1);
        kernel::multiply_in_place<A, B, T>(
            {c.m, c.n, steps.size(), a.from(0, steps.from), b.from(0, steps.from), c.first, c.ld, alpha, add});
    });
}

template <template <class> class A, template <class> class B, class X, class T> bool multiply_blocks(
    int64_t k, Wide<T> alpha, const A<X>& a, const B<X>& b, Wide<T> beta, const Block<T>& c, kernel::Conjugate conjugate = {})
{
    using P = kernel::Packed<X>;
    constexpr int64_t unit = half_unit<X>, panel = kernel::Panels<P>::Outer::full;
    const GemmBlocking size = blocking<X>();
    const PackedBlocks<P> packed(size);
    if (!packed) return false;
    scale(beta, c);
    for_each_column_block(c.n, size.r, k, depth<X>, [&](const Span& columns, const Span& steps) {
        const int64_t later = steps.size() <= 32 && size.q > 66 ? 2 * size.p : size.p;  // thin blocks of A may be taller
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
    const Way chosen = way(k, a, b, c);
    if constexpr (readable<X, T>)
        if (chosen == Way::in_place) {
            multiply_in_parts(k, narrow<T>(alpha), a, b, narrow<T>(beta), c);
            return true;
        }
    if constexpr (!std::is_same_v<X, Wide<X>>) {
        if (chosen == Way::by_lanes) return short_gemm(k, alpha, a, b, beta, c);
    } else if constexpr (std::is_same_v<A<X>, B<X>>)
        if (chosen != Way::blocked) return short_gemm(chosen, k, alpha, a, b, beta, c);
    if constexpr (std::is_same_v<X, Complex<Bf16>>) {  // conj(A) B = conj(A conj(B)): only B is packed conjugate
        A<X> x = a;
        B<X> y = b;
        x.conjugate = false, y.conjugate = a.conjugate != b.conjugate;
        return multiply_blocks(k, alpha, x, y, beta, c, {a.conjugate, b.conjugate});
    } else return multiply_blocks(k, alpha, a, b, beta, c);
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

#define FOR_PAIR(X, T)                                                                                \
    template Way way(int64_t, const kernel::Operand<X>&, const kernel::Operand<X>&, const Block<T>&); \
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

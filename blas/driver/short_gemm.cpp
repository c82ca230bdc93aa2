// C = alpha A B + beta C with few rows or few columns. A number of the long operand X serves a few multiply-adds only, so that copying it
// would cost more than multiplying: it is read where it lies. What is copied is the short operand Y.
#include <algorithm>

#include "blas/driver/gemm.hpp"
#include "blas/driver/level3.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/products/short_product.hpp"

namespace blas::driver {
namespace {

using kernel::Operand;
using kernel::ShortResult;

// If Y has several panels, some lanes of X at a time are multiplied by all of them: the later ones find them in the cache.
template <class T>
void add_by_lanes(int64_t steps, int64_t many, int64_t few, const Operand<T>& x, const Operand<T>& y, T* panels, ShortResult<T> result)
{
    kernel::pack_short(steps, few, y, panels);
    T* const c = result.c;
    for_each_block({0, many}, up_to(few > kernel::Panels<T>::Outer::full ? blocking<T>().p : many), [&](const Span& lanes) {
        result.c = c + lanes.from * (result.across ? result.ldc : 1);
        kernel::add_product_by_lanes(steps, lanes.size(), few, x.from(lanes.from, 0), panels, result);
    });
}

// Y is copied, to the stack, if its steps aren't neighbours as they are.
template <class T>
void add_by_steps(int64_t steps, int64_t many, int64_t few, const Operand<T>& x, const Operand<T>& y, const ShortResult<T>& result)
{
    if (y.step_stride == 1 && !y.conjugate) return kernel::add_product_by_steps(steps, many, few, x, y, result);
    T copy[few * steps];
    kernel::copy_lanes(steps, few, y, copy);
    kernel::add_product_by_steps(steps, many, few, x, Operand<T>{copy, steps, 1, false}, result);
}

}  // namespace

template <class T> bool short_gemm(Way way, int64_t k, T alpha, const Operand<T>& a, const Operand<T>& b, T beta, const Block<T>& c)
{
    const bool across = c.m < c.n, clear = equals(beta, Real<T>(0));
    const int64_t few = std::min(c.m, c.n), many = std::max(c.m, c.n);
    const Operand<T>& x = across ? b : a;
    Operand<T> y = across ? a : b;
    y.conjugate = is_complex<T> && a.conjugate != b.conjugate;  // conj(X) Y = conj(X conj(Y))

    const auto for_each_depth = [&](int64_t most, auto add) {
        if (!clear) scale(beta, c);
        const auto depth = [&](int64_t rest) { return balanced(rest, most, half_unit<T>); };
        for_each_block({0, k}, depth, [&](const Span& steps) {
            const ShortResult<T> result{alpha, x.conjugate, across, clear && steps.from == 0, c.first, c.ld};
            add(steps.size(), x.from(0, steps.from), y.from(0, steps.from), result);
        });
    };
    if (way == Way::by_steps) {
        constexpr int64_t most = 4096 / sizeof(T);  // the columns of a tile stay in the first cache
        for_each_depth(
            most, [&](int64_t steps, const auto& x, const auto& y, const auto& result) { add_by_steps(steps, many, few, x, y, result); });
        return true;
    }
    const int64_t most = blocking<T>().q;
    const WorkBlock panels(few * std::min(k, round_up(most, half_unit<T>)) * sizeof(T));
    if (!panels) return false;
    for_each_depth(most, [&](int64_t steps, const auto& x, const auto& y, const auto& result) {
        add_by_lanes(steps, many, few, x, y, panels.template as<T>(), result);
    });
    return true;
}

template <class X, class T>
bool short_gemm(int64_t k, Wide<T> alpha, const Operand<X>& a, const Operand<X>& b, Wide<T> beta, const Block<T>& c)
{
    using P = kernel::Packed<X>;
    const kernel::Conjugate conjugate{a.conjugate, b.conjugate};
    Operand<X> y = b;
    y.conjugate = is_complex<X> && a.conjugate != b.conjugate;
    const int64_t most = blocking<X>().q;
    const WorkBlock panels(c.n * std::min(k, round_up(most, half_unit<X>)) * sizeof(P));
    if (!panels) return false;
    scale(beta, c);
    const auto depth = [&](int64_t rest) { return balanced(rest, most, half_unit<X>); };
    for_each_block({0, k}, depth, [&](const Span& steps) {
        kernel::pack_columns(steps.size(), c.n, y.from(0, steps.from), panels.template as<P>());
        kernel::add_columns_by_lanes(
            steps.size(), c.m, c.n, a.from(0, steps.from), panels.template as<P>(), alpha, conjugate, c.first, c.ld);
    });
    return true;
}

#define INSTANTIATE(T) template bool short_gemm(Way, int64_t, T, const Operand<T>&, const Operand<T>&, T, const Block<T>&);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE(Complex<float>)
INSTANTIATE(Complex<double>)

#define FOR_PAIR(X, T) template bool short_gemm(int64_t, Wide<T>, const Operand<X>&, const Operand<X>&, Wide<T>, const Block<T>&);
#define FOR_16_BITS(X) FOR_PAIR(X, X) FOR_PAIR(X, Wide<X>)
FOR_16_BITS(Fp16)
FOR_16_BITS(Bf16)
FOR_16_BITS(Complex<Fp16>)
FOR_16_BITS(Complex<Bf16>)

}  // namespace blas::driver

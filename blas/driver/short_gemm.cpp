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
using kernel::Packed;
using kernel::ShortResult;

// If Y has several panels, some lanes of X at a time are multiplied by all of them: the later ones find them in the cache.
template <class X, class T> void add_by_lanes(
    int64_t steps, int64_t many, int64_t few, const Operand<X>& x, const Operand<X>& y, Packed<X>* panels, ShortResult<T> result)
{
    kernel::pack_short(steps, few, y, panels);
    T* const c = result.c;
    for_each_span({0, many}, up_to(few > kernel::Panels<Packed<X>>::Outer::full ? blocking<X>().p : many), [&](const Span& lanes) {
        result.c = c + lanes.from * (result.across ? result.ldc : 1);
        kernel::add_product_by_lanes(steps, lanes.size(), few, x.from(lanes.from, 0), panels, result);
    });
}

// Y is copied, to the stack, if its steps aren't neighbours as they are.
template <class X, class T>
void add_by_steps(int64_t steps, int64_t many, int64_t few, const Operand<X>& x, const Operand<X>& y, const ShortResult<T>& result)
{
    if (y.step_stride == 1 && !y.conjugate) return kernel::add_product_by_steps(steps, many, few, x, y, result);
    X copy[few * steps];
    kernel::copy_lanes(steps, few, y, copy);
    kernel::add_product_by_steps(steps, many, few, x, Operand<X>{copy, steps, 1, false}, result);
}

}  // namespace

template <class X, class T>
bool short_gemm(Way way, int64_t k, Wide<T> alpha, const Operand<X>& a, const Operand<X>& b, Wide<T> beta, const Block<T>& c)
{
    const bool across = c.m < c.n, clear = equals(beta, 0);
    const int64_t few = std::min(c.m, c.n), many = std::max(c.m, c.n);
    const Operand<X>& x = across ? b : a;
    Operand<X> y = across ? a : b;
    const kernel::Conjugate conjugate{x.conjugate, y.conjugate};
    y.conjugate = is_complex<X> && x.conjugate != y.conjugate;  // conj(X) Y = conj(X conj(Y))

    const auto for_each_depth = [&](int64_t most, auto add) {
        if (!clear) scale(beta, c);
        const auto depth = [&](int64_t rest) { return balanced(rest, most, half_unit<X>); };
        for_each_span({0, k}, depth, [&](const Span& steps) {
            const ShortResult<T> result{alpha, conjugate, across, clear && steps.from == 0, c.first, c.ld};
            add(steps.size(), x.from(0, steps.from), y.from(0, steps.from), result);
        });
    };
    if (way == Way::by_steps) {
        constexpr int64_t most = 4096 / sizeof(X);  // the columns of a tile stay in the first cache
        for_each_depth(
            most, [&](int64_t steps, const auto& x, const auto& y, const auto& result) { add_by_steps(steps, many, few, x, y, result); });
        return true;
    }
    const int64_t most = blocking<X>().q;
    const WorkBlock panels(few * std::min(k, round_up(most, half_unit<X>)) * sizeof(Packed<X>));
    if (!panels) return false;
    for_each_depth(most, [&](int64_t steps, const auto& x, const auto& y, const auto& result) {
        add_by_lanes(steps, many, few, x, y, panels.template as<Packed<X>>(), result);
    });
    return true;
}

#define INSTANTIATE(X, T) template bool short_gemm(Way, int64_t, Wide<T>, const Operand<X>&, const Operand<X>&, Wide<T>, const Block<T>&);
INSTANTIATE(float, float)
INSTANTIATE(double, double)
INSTANTIATE(Complex<float>, Complex<float>)
INSTANTIATE(Complex<double>, Complex<double>)
#define FOR_16_BITS(X) INSTANTIATE(X, X) INSTANTIATE(X, Wide<X>)
FOR_16_BITS(Fp16)
FOR_16_BITS(Bf16)
FOR_16_BITS(Complex<Fp16>)
FOR_16_BITS(Complex<Bf16>)

}  // namespace blas::driver

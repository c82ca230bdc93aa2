// C = alpha A B + beta C for complex matrices from three products of real ones.
//
// a b = i (Re a + Im a) (Re b + Im b) + (1 - i) Re a Re b - (1 + i) Im a Im b. If just one of a and b is conjugated, Re a meets Im b
// and Im a meets Re b. Alpha is part of b.
#include "blas/driver/gemm.hpp"
#include "blas/driver/level3.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/products/panel_product.hpp"

namespace blas::driver {
namespace {

template <class R> constexpr GemmBlocking real_blocking{192, 576, 4080};
template <> constexpr GemmBlocking real_blocking<double>{312, 216, 2040};

// What the three real products are multiplied by, for factors that are conjugated or not.
template <class T> constexpr T multipliers[2][2][3] = {
    {{{0, 1}, {1, -1}, {-1, -1}}, {{1, 0}, {-1, -1}, {-1, 1}}},
    {{{1, 0}, {-1, 1}, {-1, -1}}, {{0, -1}, {1, 1}, {-1, 1}}},
};

}  // namespace

template <class T> bool gemm3m(int64_t k, T alpha, const kernel::Operand<T>& a, const kernel::Operand<T>& b, T beta, const Block<T>& c)
{
    using R = Real<T>;
    using Parts = kernel::PartsOperand<R>;
    const T w = conjugate_if(b.conjugate, alpha);  // what is packed isn't conjugated yet
    const Parts re_b{b, w.re, -w.im}, im_b{b, w.im, w.re};
    const bool crosswise = a.conjugate != b.conjugate;
    const Parts factors[3][2] = {
        {{a, 1, 1}, {b, w.re + w.im, w.re - w.im}}, {{a, 1, 0}, crosswise ? im_b : re_b}, {{a, 0, 1}, crosswise ? re_b : im_b}};

    constexpr GemmBlocking size = real_blocking<R>;
    const PackedBlocks<R> packed(size);
    if (!packed) return false;
    scale(beta, c);
    const auto depth = [](int64_t rest) { return balanced(rest, size.q); };
    for_each_column_block(c.n, size.r, k, depth, [&](const Span& columns, const Span& steps) {
        for (int i = 0; i < 3; ++i)
            for_each_packed_product(
                packed, factors[i][0], factors[i][1], {{0, c.m}}, columns, steps,
                [](int64_t rest, bool) { return balanced(rest, size.p, half_unit<R>); }, up_to(kernel::Panels<R>::Outer::full),
                [&](const Span& rows, const Span& part, const R* x, const R* y) {
                    kernel::add_panel_product(rows.size(), part.size(), steps.size(), multipliers<T>[a.conjugate][b.conjugate][i], x, y,
                        c.at(rows.from, part.from), c.ld);
                });
    });
    return true;
}

#define FOR_TYPE(T) template bool gemm3m(int64_t, T, const kernel::Operand<T>&, const kernel::Operand<T>&, T, const Block<T>&);
FOR_TYPE(Complex<float>)
FOR_TYPE(Complex<double>)

}  // namespace blas::driver

// Products of operands that were packed whole.
//
// The depth isn't cut, so that every element of the product is one chain of sums. A block of rows is as tall as fits the cache with
// all its steps: A comes from memory once, not once for every few columns of B. Packed bf16 numbers become floats block by block.
#include <algorithm>

#include "blas/driver/gemm.hpp"
#include "blas/driver/level3.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/products/panel_product.hpp"
#include "blas/runtime/settings.hpp"

namespace blas::driver {

namespace {

// How many lanes a block takes: all, or if not so many are `fitting`, whole panels as they were packed.
int64_t block_size(int64_t lanes, int64_t fitting, int64_t panel)
{
    return lanes <= fitting ? lanes : std::max<int64_t>(fitting / panel, 1) * panel;
}

}  // namespace

template <class T> void gemm_packed(int64_t k, T alpha, const T* a, const T* b, T beta, const Block<T>& c)
{
    scale(beta, c);
    if (k == 0) return;
    const int64_t rows = block_size(c.m, blocking<T>().p * blocking<T>().q / k, kernel::inner_panel_lanes<T>());
    for (int64_t i = 0; i < c.m; i += rows)
        kernel::add_panel_product(std::min(rows, c.m - i), c.n, k, alpha, a + i * k, b, c.at(i, 0), c.ld);
}

template <class T> bool gemm_packed(int64_t k, float alpha, const Bf16* a, const Bf16* b, float beta, const Block<T>& c)
{
    if (k == 0) return scale(beta, c), true;
    const GemmBlocking size = blocking<Bf16>();
    constexpr int64_t panel = kernel::Panels<float>::Outer::full;
    const int64_t height = block_size(c.m, size.p * size.q / k, kernel::inner_panel_lanes<float>()),
                  width = block_size(c.n, size.q * size.r / k, panel);
    const PackedBlocks<float> floats({height, k, width});
    if (!floats) return false;
    scale(beta, c);
    for_each_span({0, c.n}, up_to(width), [&](const Span& columns) {
        const auto block_of_b = [&](const Span& part) { return floats.b() + (part.from - columns.from) * k; };
        for_each_block_product(
            {{0, c.m}}, columns, [&](int64_t rest, bool) { return std::min(rest, height); },
            [&](int64_t rest) { return few_panels(rest, panel); },
            [&](const Span& rows) { kernel::widen(rows.size() * k, a + rows.from * k, floats.a()); },
            [&](const Span& part) { kernel::widen(part.size() * k, b + part.from * k, block_of_b(part)); },
            [&](const Span& rows, const Span& part) {
                kernel::add_panel_product(
                    rows.size(), part.size(), k, alpha, floats.a(), block_of_b(part), c.at(rows.from, part.from), c.ld);
            });
    });
    return true;
}

template bool gemm_packed(int64_t, float, const Bf16*, const Bf16*, float, const Block<Bf16>&);
template bool gemm_packed(int64_t, float, const Bf16*, const Bf16*, float, const Block<float>&);
template void gemm_packed(int64_t, float, const float*, const float*, float, const Block<float>&);
template void gemm_packed(int64_t, double, const double*, const double*, double, const Block<double>&);
template void gemm_packed(
    int64_t, Complex<float>, const Complex<float>*, const Complex<float>*, Complex<float>, const Block<Complex<float>>&);
template void gemm_packed(
    int64_t, Complex<double>, const Complex<double>*, const Complex<double>*, Complex<double>, const Block<Complex<double>>&);

}  // namespace blas::driver

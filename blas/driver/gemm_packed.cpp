// Products of operands that were packed whole.
//
// The depth isn't cut, so that every element of the product is one chain of sums. A block of rows is as tall as fits the cache with
// all its steps: A comes from memory once, not once for every few columns of B.
#include <algorithm>

#include "blas/driver/gemm.hpp"
#include "blas/kernel/panel_product.hpp"
#include "blas/runtime/settings.hpp"

namespace blas::driver {

template <class T> void gemm_packed(int64_t k, T alpha, const T* a, const T* b, T beta, const Block<T>& c)
{
    scale(beta, c);
    if (k == 0) return;
    const int64_t fitting = blocking<T>().p * blocking<T>().q / k;
    int64_t rows = c.m;
    if (rows > fitting) {  // whole panels, as they were packed
        const int64_t panel = kernel::inner_panel_lanes<T>();
        rows = std::max<int64_t>(fitting / panel, 1) * panel;
    }
    for (int64_t i = 0; i < c.m; i += rows)
        kernel::add_panel_product(std::min(rows, c.m - i), c.n, k, alpha, a + i * k, b, c.at(i, 0), c.ld);
}

template void gemm_packed(int64_t, float, const float*, const float*, float, const Block<float>&);
template void gemm_packed(int64_t, double, const double*, const double*, double, const Block<double>&);
template void gemm_packed(
    int64_t, Complex<float>, const Complex<float>*, const Complex<float>*, Complex<float>, const Block<Complex<float>>&);
template void gemm_packed(
    int64_t, Complex<double>, const Complex<double>*, const Complex<double>*, Complex<double>, const Block<Complex<double>>&);

}  // namespace blas::driver

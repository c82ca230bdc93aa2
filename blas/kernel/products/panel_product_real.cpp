// Products of packed real numbers that go to a complex C.
#include "blas/kernel/products/by_type/panel_product.hpp"

INSTANTIATE_PRODUCT(float, Complex<float>)
INSTANTIATE_PRODUCT(double, Complex<double>)

// Products of packed bf16 numbers, which are floats by then.
#include "blas/kernel/products/by_type/panel_product.hpp"

INSTANTIATE_PRODUCT(float, Bf16)
INSTANTIATE_PRODUCT(InParts, Complex<Bf16>)
INSTANTIATE_PRODUCT(InParts, Complex<float>)

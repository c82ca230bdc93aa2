// Products of packed halves.
#include "blas/kernel/products/by_type/panel_product.hpp"

INSTANTIATE_PRODUCT(Fp16, Fp16)
INSTANTIATE_PRODUCT(Fp16, float)
INSTANTIATE_PRODUCT(Complex<Fp16>, Complex<Fp16>)
INSTANTIATE_PRODUCT(Complex<Fp16>, Complex<float>)

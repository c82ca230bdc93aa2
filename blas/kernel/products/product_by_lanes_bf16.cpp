// Few columns of bf16 numbers.
#include "blas/kernel/products/product_by_lanes_16.hpp"

INSTANTIATE(Bf16)
INSTANTIATE(Complex<Bf16>)

// Few columns of halves.
#include "blas/kernel/products/product_by_lanes_16.hpp"

INSTANTIATE(Fp16)
INSTANTIATE(Complex<Fp16>)

// Small products in half precision.
#include "blas/kernel/products/by_type/product_in_place.hpp"

INSTANTIATE_KINDS(Fp16, Operand, Operand)

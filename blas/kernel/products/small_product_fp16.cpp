// Small products in half precision.
#include "blas/kernel/products/by_type/small_product.hpp"

INSTANTIATE_KINDS(Fp16, Operand, Operand)

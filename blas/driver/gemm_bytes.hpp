// C = alpha A B + beta C + offset for 8-bit integers.
#pragma once
#include "blas/driver/gemm.hpp"
#include "blas/kernel/bytes/bytes.hpp"

namespace blas::driver {

struct ByteGemm {
    kernel::Signs signs;
    int64_t k;
    kernel::Rounding rounding;  // unless alpha is one and beta one or zero: then the result is exact, modulo 2^32
    kernel::Offset offset;
    Block<int32_t> c;
};

// False if there is no memory for it; C is unchanged then.
bool gemm(const ByteGemm& g, const kernel::ByteLines& a, const kernel::ByteLines& b);

// The same for operands that are packed already, each as one block.
bool gemm(const ByteGemm& g, const void* a, const void* b);

}  // namespace blas::driver

// Products of packed bf16 numbers, which are floats by then.
#include "blas/kernel/products/result.hpp"

namespace blas::kernel {

#define INSTANTIATE(P, T) \
    template void add_panel_product(int64_t, int64_t, int64_t, Wide<T>, const P*, const P*, T*, int64_t, bool, Conjugate);
INSTANTIATE(float, Bf16)
INSTANTIATE(InParts, Complex<Bf16>)
INSTANTIATE(InParts, Complex<float>)

}  // namespace blas::kernel

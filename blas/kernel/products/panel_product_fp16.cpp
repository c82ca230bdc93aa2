// Products of packed halves.
#include "blas/kernel/products/result.hpp"

namespace blas::kernel {

#define INSTANTIATE(P, T) \
    template void add_panel_product(int64_t, int64_t, int64_t, Wide<T>, const P*, const P*, T*, int64_t, bool, Conjugate);
INSTANTIATE(Fp16, Fp16)
INSTANTIATE(Fp16, float)
INSTANTIATE(Complex<Fp16>, Complex<Fp16>)
INSTANTIATE(Complex<Fp16>, Complex<float>)

}  // namespace blas::kernel

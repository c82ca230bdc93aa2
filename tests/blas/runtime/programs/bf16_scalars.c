/* 1 x 1 + 1 with the scalars from a volatile variable, as vblas.h advises: where a processor has half precision, GCC 12 passes a constant
 * as a number of that kind. */
#include <string.h>

#include "vblas.h"

int main(void)
{
    const uint16_t one = 0x3f80, two = 0x4000;
    uint16_t c = one;
    volatile __bf16 scalar;
    memcpy((void*)&scalar, &one, sizeof one);
    cblas_bgemm(CblasColMajor, CblasNoTrans, CblasNoTrans, 1, 1, 1, scalar, &one, 1, &one, 1, scalar, &c, 1);
    return c != two;
}

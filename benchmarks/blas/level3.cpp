#include "benchmarks/blas/operands.hpp"

#define PLAIN CblasColMajor, CblasNoTrans, CblasNoTrans

MATRICES(sgemm, float, (n * n * n), cblas_sgemm(PLAIN, n, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(dgemm, double, (n * n * n), cblas_dgemm(PLAIN, n, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(cgemm, ComplexFloat, (n * n * n), cblas_cgemm(PLAIN, n, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(zgemm, Complex, (n * n * n), cblas_zgemm(PLAIN, n, n, n, &one, a, n, b, n, &one, c, n))
#define TRANSPOSED CblasColMajor, CblasTrans, CblasNoTrans
MATRICES(sgemm_tn, float, (n * n * n), cblas_sgemm(TRANSPOSED, n, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(dgemm_tn, double, (n * n * n), cblas_dgemm(TRANSPOSED, n, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(cgemm_tn, ComplexFloat, (n * n * n), cblas_cgemm(TRANSPOSED, n, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(zgemm_tn, Complex, (n * n * n), cblas_zgemm(TRANSPOSED, n, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(cgemm3m, ComplexFloat, (n * n * n), cblas_cgemm3m(PLAIN, n, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(zgemm3m, Complex, (n * n * n), cblas_zgemm3m(PLAIN, n, n, n, &one, a, n, b, n, &one, c, n))

// Panels have no gaps: any matrix can pass for a packed one.
MATRICES(sgemm_compute, float, (n * n * n), cblas_sgemm_compute(PLAIN, n, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(dgemm_compute, double, (n * n * n), cblas_dgemm_compute(PLAIN, n, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(cgemm_compute, ComplexFloat, (n * n * n), cblas_cgemm_compute(PLAIN, n, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(zgemm_compute, Complex, (n * n * n), cblas_zgemm_compute(PLAIN, n, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(sbgemm_compute, float, (n * n * n), cblas_sbgemm_compute(PLAIN, n, n, n, 1, a, n, b, n, 1, c, n))
// 8-bit integers, to which the memory of other numbers serves as well: sums as they are, and rounded ones.
#define BYTES(alpha) \
    PLAIN, CblasOffsetFixed, n, n, n, alpha, a, n, 0, b, n, 0, 1, reinterpret_cast<int32_t*>(c), n, reinterpret_cast<const int32_t*>(a + 1)
MATRICES(gemm_s8s8s32, float, (n * n * n), cblas_gemm_s8s8s32(BYTES(1)))
MATRICES(gemm_s8u8s32, float, (n * n * n), cblas_gemm_s8u8s32(BYTES(0.5f)))
// A matrix of them times a vector.
#define BYTES_TIMES_VECTOR(name, op)                \
    ROUTINE(name, float, (n * n), ({100, 1000}), 2, \
        cblas_gemm_s8s8s32(                         \
            CblasColMajor, op, CblasNoTrans, CblasOffsetFixed, n, 1, n, 1, a, n, 0, b, n, 0, 1, (int32_t*)c, n, (const int32_t*)c))
BYTES_TIMES_VECTOR(gemm_s8s8s32_1, CblasNoTrans)
BYTES_TIMES_VECTOR(gemm_s8s8s32_1_transposed, CblasTrans)

// Numbers of 16 bits. Where C has others, the operands are whatever its ones are if read as such.
static const __fp16 half_one[] = {1, 0};
static const uint16_t bf16_one[] = {0x3f80, 0};
#define OF_16_BITS(routine, T, one) \
    MATRICES(routine, T, (n * n * n), cblas_##routine(PLAIN, n, n, n, one, (const __fp16*)a, n, (const __fp16*)b, n, one, c, n))
OF_16_BITS(hgemm, __fp16, 1)
OF_16_BITS(shgemm, float, 1)
OF_16_BITS(sbgemm, float, 1)
OF_16_BITS(chgemm, float, half_one)
OF_16_BITS(cshgemm, ComplexFloat, &one)
OF_16_BITS(cbgemm, float, bf16_one)
OF_16_BITS(csbgemm, ComplexFloat, &one)
MATRICES(bgemm, __fp16, (n * n * n), bgemm_("N", "N", &n, &n, &n, bf16_one, a, &n, b, &n, bf16_one, c, &n))

// Few columns, for which A is read where it lies: the time goes into that, so half the bytes are half of it.
#define FEW_COLUMNS(name, routine, X, T, op, columns)          \
    ROUTINE(name, T, (n * n * columns), ({100, 480, 1000}), 2, \
        cblas_##routine(CblasColMajor, op, CblasNoTrans, n, columns, n, 1, (const X*)a, n, (const X*)b, n, 1, c, n))
FEW_COLUMNS(dgemm_4, dgemm, double, double, CblasNoTrans, 4)
FEW_COLUMNS(dgemm_12, dgemm, double, double, CblasNoTrans, 12)
FEW_COLUMNS(dgemm_4_transposed, dgemm, double, double, CblasTrans, 4)
FEW_COLUMNS(dgemm_12_transposed, dgemm, double, double, CblasTrans, 12)
FEW_COLUMNS(sgemm_1, sgemm, float, float, CblasNoTrans, 1)
FEW_COLUMNS(sgemm_8, sgemm, float, float, CblasNoTrans, 8)
FEW_COLUMNS(sbgemm_1, sbgemm, __fp16, float, CblasNoTrans, 1)
FEW_COLUMNS(sbgemm_8, sbgemm, __fp16, float, CblasNoTrans, 8)

#define STORED CblasColMajor, CblasLeft, CblasUpper
MATRICES(ssymm, float, (n * n * n), cblas_ssymm(STORED, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(dsymm, double, (n * n * n), cblas_dsymm(STORED, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(csymm, ComplexFloat, (n * n * n), cblas_csymm(STORED, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(zsymm, Complex, (n * n * n), cblas_zsymm(STORED, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(chemm, ComplexFloat, (n * n * n), cblas_chemm(STORED, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(zhemm, Complex, (n * n * n), cblas_zhemm(STORED, n, n, &one, a, n, b, n, &one, c, n))

#define UPDATED CblasColMajor, CblasUpper, CblasNoTrans
MATRICES(ssyrk, float, (n * n * n / 2), cblas_ssyrk(UPDATED, n, n, 1, a, n, 1, c, n))
MATRICES(dsyrk, double, (n * n * n / 2), cblas_dsyrk(UPDATED, n, n, 1, a, n, 1, c, n))
MATRICES(csyrk, ComplexFloat, (n * n * n / 2), cblas_csyrk(UPDATED, n, n, &one, a, n, &one, c, n))
MATRICES(zsyrk, Complex, (n * n * n / 2), cblas_zsyrk(UPDATED, n, n, &one, a, n, &one, c, n))
MATRICES(cherk, ComplexFloat, (n * n * n / 2), cblas_cherk(UPDATED, n, n, 1, a, n, 1, c, n))
MATRICES(zherk, Complex, (n * n * n / 2), cblas_zherk(UPDATED, n, n, 1, a, n, 1, c, n))
MATRICES(ssyr2k, float, (n * n * n), cblas_ssyr2k(UPDATED, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(dsyr2k, double, (n * n * n), cblas_dsyr2k(UPDATED, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(csyr2k, ComplexFloat, (n * n * n), cblas_csyr2k(UPDATED, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(zsyr2k, Complex, (n * n * n), cblas_zsyr2k(UPDATED, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(cher2k, ComplexFloat, (n * n * n), cblas_cher2k(UPDATED, n, n, &one, a, n, b, n, 1, c, n))
MATRICES(zher2k, Complex, (n * n * n), cblas_zher2k(UPDATED, n, n, &one, a, n, b, n, 1, c, n))

// The triangular matrix is the identity, so a call can be repeated.
#define TRIANGLE CblasColMajor, CblasLeft, CblasUpper, CblasNoTrans, CblasNonUnit
MATRICES(strmm, float, (n * n * n / 2), cblas_strmm(TRIANGLE, n, n, 1, a, n, b, n))
MATRICES(dtrmm, double, (n * n * n / 2), cblas_dtrmm(TRIANGLE, n, n, 1, a, n, b, n))
MATRICES(ctrmm, ComplexFloat, (n * n * n / 2), cblas_ctrmm(TRIANGLE, n, n, &one, a, n, b, n))
MATRICES(ztrmm, Complex, (n * n * n / 2), cblas_ztrmm(TRIANGLE, n, n, &one, a, n, b, n))
MATRICES(strsm, float, (n * n * n / 2), cblas_strsm(TRIANGLE, n, n, 1, a, n, b, n))
MATRICES(dtrsm, double, (n * n * n / 2), cblas_dtrsm(TRIANGLE, n, n, 1, a, n, b, n))
MATRICES(ctrsm, ComplexFloat, (n * n * n / 2), cblas_ctrsm(TRIANGLE, n, n, &one, a, n, b, n))
MATRICES(ztrsm, Complex, (n * n * n / 2), cblas_ztrsm(TRIANGLE, n, n, &one, a, n, b, n))
#define ON_THE_RIGHT CblasColMajor, CblasRight, CblasUpper, CblasNoTrans, CblasNonUnit
MATRICES(dtrmm_right, double, (n * n * n / 2), cblas_dtrmm(ON_THE_RIGHT, n, n, 1, a, n, b, n))
MATRICES(strsm_right, float, (n * n * n / 2), cblas_strsm(ON_THE_RIGHT, n, n, 1, a, n, b, n))
MATRICES(dtrsm_right, double, (n * n * n / 2), cblas_dtrsm(ON_THE_RIGHT, n, n, 1, a, n, b, n))

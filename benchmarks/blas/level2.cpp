#include "benchmarks/blas/operands.hpp"

constexpr auto columns = CblasColMajor;

MATRICES(sgemv_n, float, (n * n), cblas_sgemv(columns, CblasNoTrans, n, n, 1, a, n, x, 1, 0, y, 1))
MATRICES(sgemv_t, float, (n * n), cblas_sgemv(columns, CblasTrans, n, n, 1, a, n, x, 1, 0, y, 1))
MATRICES(dgemv_n, double, (n * n), cblas_dgemv(columns, CblasNoTrans, n, n, 1, a, n, x, 1, 0, y, 1))
MATRICES(dgemv_t, double, (n * n), cblas_dgemv(columns, CblasTrans, n, n, 1, a, n, x, 1, 0, y, 1))
MATRICES(cgemv_n, ComplexFloat, (n * n), cblas_cgemv(columns, CblasNoTrans, n, n, &one, a, n, x, 1, &one, y, 1))
MATRICES(cgemv_t, ComplexFloat, (n * n), cblas_cgemv(columns, CblasTrans, n, n, &one, a, n, x, 1, &one, y, 1))
MATRICES(zgemv_n, Complex, (n * n), cblas_zgemv(columns, CblasNoTrans, n, n, &one, a, n, x, 1, &one, y, 1))
MATRICES(zgemv_t, Complex, (n * n), cblas_zgemv(columns, CblasTrans, n, n, &one, a, n, x, 1, &one, y, 1))
MATRICES(dger, double, (n * n), cblas_dger(columns, n, n, 1, x, 1, y, 1, b, n))
// Steps of the others: elements of the triangle.
MATRICES(ssymv, float, (n * (n + 1) / 2), cblas_ssymv(columns, CblasUpper, n, 1, a, n, x, 1, 0, y, 1))
MATRICES(dsymv, double, (n * (n + 1) / 2), cblas_dsymv(columns, CblasUpper, n, 1, a, n, x, 1, 0, y, 1))
MATRICES(zhemv, Complex, (n * (n + 1) / 2), cblas_zhemv(columns, CblasUpper, n, &one, a, n, x, 1, &one, y, 1))
MATRICES(strmv, float, (n * (n + 1) / 2), cblas_strmv(columns, CblasUpper, CblasNoTrans, CblasNonUnit, n, a, n, x, 1))
MATRICES(dtrmv, double, (n * (n + 1) / 2), cblas_dtrmv(columns, CblasUpper, CblasNoTrans, CblasNonUnit, n, a, n, x, 1))
MATRICES(strsv, float, (n * (n + 1) / 2), cblas_strsv(columns, CblasUpper, CblasNoTrans, CblasNonUnit, n, a, n, x, 1))
MATRICES(dtrsv, double, (n * (n + 1) / 2), cblas_dtrsv(columns, CblasUpper, CblasNoTrans, CblasNonUnit, n, a, n, x, 1))
MATRICES(dtpsv, double, (n * (n + 1) / 2), cblas_dtpsv(columns, CblasUpper, CblasNoTrans, CblasUnit, n, a, x, 1))
MATRICES(dsyr2, double, (n * (n + 1) / 2), cblas_dsyr2(columns, CblasUpper, n, 1, x, 1, y, 1, b, n))
// Narrow bands, with one diagonal beside the main one and with eight. Steps are columns.
#define BANDS(k)                                                                                                  \
    MATRICES(dsbmv_##k, double, n, cblas_dsbmv(columns, CblasUpper, n, k, 1, a, n, x, 1, 0, y, 1))                \
    MATRICES(dgbmv_n_##k, double, n, cblas_dgbmv(columns, CblasNoTrans, n, n, k, 0, 1, a, n, x, 1, 0, y, 1))      \
    MATRICES(dgbmv_t_##k, double, n, cblas_dgbmv(columns, CblasTrans, n, n, k, 0, 1, a, n, x, 1, 0, y, 1))        \
    MATRICES(dtbmv_n_##k, double, n, cblas_dtbmv(columns, CblasUpper, CblasNoTrans, CblasUnit, n, k, a, n, x, 1)) \
    MATRICES(dtbsv_n_##k, double, n, cblas_dtbsv(columns, CblasUpper, CblasNoTrans, CblasUnit, n, k, a, n, x, 1)) \
    MATRICES(dtbsv_t_##k, double, n, cblas_dtbsv(columns, CblasUpper, CblasTrans, CblasUnit, n, k, a, n, x, 1))
BANDS(1)
BANDS(8)

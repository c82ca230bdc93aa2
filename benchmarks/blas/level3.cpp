#include "benchmarks/blas/operands.hpp"

#define PLAIN CblasColMajor, CblasNoTrans, CblasNoTrans

MATRICES(sgemm, float, (n * n * n), cblas_sgemm(PLAIN, n, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(dgemm, double, (n * n * n), cblas_dgemm(PLAIN, n, n, n, 1, a, n, b, n, 1, c, n))
MATRICES(cgemm, ComplexFloat, (n * n * n), cblas_cgemm(PLAIN, n, n, n, &one, a, n, b, n, &one, c, n))
MATRICES(zgemm, Complex, (n * n * n), cblas_zgemm(PLAIN, n, n, n, &one, a, n, b, n, &one, c, n))

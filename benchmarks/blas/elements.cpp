#include "benchmarks/blas/operands.hpp"

constexpr auto columns = CblasColMajor;
constexpr auto N = CblasNoTrans, T = CblasTrans;

MATRICES(somatcopy_n, float, (n * n), cblas_somatcopy(columns, N, n, n, 1, b, n, c, n))
MATRICES(somatcopy_t, float, (n * n), cblas_somatcopy(columns, T, n, n, 1, b, n, c, n))
MATRICES(domatcopy_t, double, (n * n), cblas_domatcopy(columns, T, n, n, 1, b, n, c, n))
MATRICES(zomatcopy_c, Complex, (n * n), cblas_zomatcopy(columns, CblasConjTrans, n, n, &one, b, n, c, n))
MATRICES(simatcopy_t, float, (n * n), cblas_simatcopy(columns, T, n, n, 1, b, n, n))
MATRICES(somatadd_nn, float, (n * n), cblas_somatadd(columns, N, N, n, n, 2, a, n, 3, b, n, c, n))
MATRICES(domatadd_nt, double, (n * n), cblas_domatadd(columns, N, T, n, n, 2, a, n, 3, b, n, c, n))
MATRICES(zomatadd_nn, Complex, (n * n), cblas_zomatadd(columns, N, N, n, n, &minus_one, a, n, &minus_one, b, n, c, n))
MATRICES(domatmul_nn, double, (n * n), cblas_domatmul(columns, N, N, n, n, 2, a, n, b, n, c, n))
MATRICES(zomatdiv_nn, Complex, (n * n), cblas_zomatdiv(columns, N, N, n, n, &minus_one, a, n, b, n, c, n))

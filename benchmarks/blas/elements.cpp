#include "benchmarks/blas/operands.hpp"

constexpr auto columns = CblasColMajor;
constexpr auto N = CblasNoTrans, T = CblasTrans;

MATRICES(somatcopy_n, float, (n * n), cblas_somatcopy(columns, N, n, n, 1, b, n, c, n))
MATRICES(somatcopy_t, float, (n * n), cblas_somatcopy(columns, T, n, n, 1, b, n, c, n))
MATRICES(domatcopy_t, double, (n * n), cblas_domatcopy(columns, T, n, n, 1, b, n, c, n))
MATRICES(zomatcopy_c, Complex, (n * n), cblas_zomatcopy(columns, CblasConjTrans, n, n, &one, b, n, c, n))
MATRICES(simatcopy_t, float, (n * n), cblas_simatcopy(columns, T, n, n, 1, b, n, n))
MATRICES(dimatcopy_t, double, (n * n), cblas_dimatcopy(columns, T, n, n, 1, b, n, n))
MATRICES(cimatcopy_c, ComplexFloat, (n * n), cblas_cimatcopy(columns, CblasConjTrans, n, n, &one, b, n, n))
MATRICES(zimatcopy_c, Complex, (n * n), cblas_zimatcopy(columns, CblasConjTrans, n, n, &one, b, n, n))
MATRICES(somatadd_nn, float, (n * n), cblas_somatadd(columns, N, N, n, n, 2, a, n, 3, b, n, c, n))
MATRICES(domatadd_nt, double, (n * n), cblas_domatadd(columns, N, T, n, n, 2, a, n, 3, b, n, c, n))
MATRICES(zomatadd_nn, Complex, (n * n), cblas_zomatadd(columns, N, N, n, n, &minus_one, a, n, &minus_one, b, n, c, n))
MATRICES(domatmul_nn, double, (n * n), cblas_domatmul(columns, N, N, n, n, 2, a, n, b, n, c, n))
MATRICES(zomatdiv_nn, Complex, (n * n), cblas_zomatdiv(columns, N, N, n, n, &minus_one, a, n, b, n, c, n))

// Of n elements in three columns, or in three rows.
#define THIN(name, T, call) ROUTINE(name, T, n, ({300, 12000}), 1, call)
THIN(somatcopy_t_high, float, cblas_somatcopy(columns, T, n / 3, 3, 1, x, n / 3, y, 3))
THIN(somatcopy_t_wide, float, cblas_somatcopy(columns, T, 3, n / 3, 1, x, 3, y, n / 3))
THIN(domatcopy_t_high, double, cblas_domatcopy(columns, T, n / 3, 3, 1, x, n / 3, y, 3))
THIN(domatcopy_t_wide, double, cblas_domatcopy(columns, T, 3, n / 3, 1, x, 3, y, n / 3))

/* A program may include another library's cblas.h too, of which this is a part. */
#ifndef CBLAS_H
#define CBLAS_H
#include <stddef.h>
typedef enum CBLAS_LAYOUT { CblasRowMajor = 101, CblasColMajor = 102 } CBLAS_LAYOUT;
typedef enum CBLAS_TRANSPOSE { CblasNoTrans = 111, CblasTrans = 112, CblasConjTrans = 113 } CBLAS_TRANSPOSE;
typedef enum CBLAS_UPLO { CblasUpper = 121, CblasLower = 122 } CBLAS_UPLO;
typedef enum CBLAS_DIAG { CblasNonUnit = 131, CblasUnit = 132 } CBLAS_DIAG;
typedef enum CBLAS_SIDE { CblasLeft = 141, CblasRight = 142 } CBLAS_SIDE;
#define CBLAS_ORDER CBLAS_LAYOUT
size_t cblas_idamax(const int n, const double *x, const int incx);
void cblas_dgemv(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE trans, const int m, const int n, const double alpha, const double *a, const int lda,
    const double *x, const int incx, const double beta, double *y, const int incy);
#endif

#include "vblas.h"

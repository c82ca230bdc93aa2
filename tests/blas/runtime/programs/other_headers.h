/* What other libraries' headers declare beside ours, each in its own way. */
#include <stddef.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Of another cblas.h, which must come first. Some have no short names. */
#if defined OLD_FIRST
#define __GSL_CBLAS_H__
enum CBLAS_ORDER { CblasRowMajor = 101, CblasColMajor = 102 };
enum CBLAS_TRANSPOSE { CblasNoTrans = 111, CblasTrans = 112, CblasConjTrans = 113 };
enum CBLAS_UPLO { CblasUpper = 121, CblasLower = 122 };
enum CBLAS_DIAG { CblasNonUnit = 131, CblasUnit = 132 };
enum CBLAS_SIDE { CblasLeft = 141, CblasRight = 142 };
#elif !defined VBLAS_H
#define CBLAS_H
typedef enum CBLAS_LAYOUT { CblasRowMajor = 101, CblasColMajor = 102 } CBLAS_LAYOUT;
typedef enum CBLAS_TRANSPOSE { CblasNoTrans = 111, CblasTrans = 112, CblasConjTrans = 113 } CBLAS_TRANSPOSE;
typedef enum CBLAS_UPLO { CblasUpper = 121, CblasLower = 122 } CBLAS_UPLO;
typedef enum CBLAS_DIAG { CblasNonUnit = 131, CblasUnit = 132 } CBLAS_DIAG;
typedef enum CBLAS_SIDE { CblasLeft = 141, CblasRight = 142 } CBLAS_SIDE;
#define CBLAS_ORDER CBLAS_LAYOUT
#endif
size_t cblas_idamax(const int n, const double* x, const int incx);
void cblas_dgemv(enum CBLAS_ORDER layout, enum CBLAS_TRANSPOSE trans, const int m, const int n, const double alpha, const double* a,
    const int lda, const double* x, const int incx, const double beta, double* y, const int incy);

/* Of LAPACK, which has this routine as well. */
int lsame_(char* a, char* b, int length_a, int length_b);

/* Of libraries that call BLAS by its Fortran names. */
#ifdef VBLAS_NO_FORTRAN
int xerbla_(char* routine, int* parameter, int length);
float scabs1_(float* value);
double ddot_(int* n, double* x, int* incx, double* y, int* incy);
int dgemm_(char* transa, char* transb, int* m, int* n, int* k, double* alpha, double* a, int* lda, double* b, int* ldb, double* beta,
    double* c, int* ldc);
#endif

#ifdef __cplusplus
}
#endif

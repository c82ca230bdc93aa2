/* Dense BLAS for 64-bit Arm: link with -lvblas.
 *
 * Every routine exists as a C entry (cblas_dgemm: arguments by value, complex scalars by pointer) and as a Fortran entry
 * (dgemm_: everything by reference). Matrices are column-major or, in the C entries, row-major. */
#ifndef VBLAS_H
#define VBLAS_H

#include <stddef.h>
#include <stdint.h>

#include "version_record.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef enum CBLAS_LAYOUT { CblasRowMajor = 101, CblasColMajor = 102 } CBLAS_LAYOUT;
typedef enum CBLAS_TRANSPOSE { CblasNoTrans = 111, CblasTrans = 112, CblasConjTrans = 113, CblasConjNoTrans = 114 } CBLAS_TRANSPOSE;
typedef enum CBLAS_UPLO { CblasUpper = 121, CblasLower = 122 } CBLAS_UPLO;
typedef enum CBLAS_DIAG { CblasNonUnit = 131, CblasUnit = 132 } CBLAS_DIAG;
typedef enum CBLAS_SIDE { CblasLeft = 141, CblasRight = 142 } CBLAS_SIDE;
#define CBLAS_ORDER CBLAS_LAYOUT

/* Complex results by value: the C99 types. Complex arguments are pointers to a real and an imaginary part. */
__extension__ typedef float _Complex vblas_complex_float;
__extension__ typedef double _Complex vblas_complex_double;

/* ---- Services ---- */

/* Reports an illegal argument; returns. A program's own xerbla_ takes its place. */
int xerbla_(const char *routine, const int *parameter, size_t routine_length);

/* Writes "Parameter ... to routine ... was incorrect" (unless parameter is 0) and a formatted text to standard error. */
void cblas_xerbla(int parameter, const char *routine, const char *format, ...);

/* 1 if two letters are the same but for their case. */
int lsame_(const char *a, const char *b);

/* |re| + |im| */
float scabs1_(const void *value);
double dcabs1_(const void *value);

/* The library computes on the calling thread: one thread always, and the setters change nothing. */
int BlasGetNumThreads(void);
int BlasGetNumThreadsLocal(void);
int BlasGetNumProcs(void);
int BlasGetParallel(void);
void BlasSetNumThreads(int count);
void BlasSetNumThreadsLocal(int count);
void BlasSetNumThreads_(const int *count);
void BlasSetNumThreadsLocal_(const int *count);

/* Fills the record and returns 1; 0 for a null pointer. */
int VBLASGetVersion(VersionRecord *record);

/* ---- Level 1: vectors ---- */

/* ---- Level 2: matrices and vectors ---- */

/* ---- Level 3: matrices ---- */

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif

/* Dense BLAS for 64-bit Arm: link with -lvblas.
 *
 * Every routine exists as a C entry (cblas_dgemm: arguments by value, complex scalars by pointer) and as a Fortran entry
 * (dgemm_: everything by reference). Matrices are column-major or, in the C entries, row-major.
 *
 * A call with an illegal argument says so on standard output and changes nothing. The number that it names is the argument's place in the
 * Fortran entry; row-major, it is that of the same product with A and B, m and n exchanged. A null matrix changes nothing, in silence.
 *
 * Define VBLAS_NO_FORTRAN before this header to leave the Fortran entries out, if the program or another header declares them too. */
#ifndef VBLAS_H
#define VBLAS_H

#include <stddef.h>
#include <stdint.h>

#include "version_record.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Another library's cblas.h has these too, and GSL's without the short names. Such a header comes before this one. */
#if defined(__GSL_CBLAS_H__)
typedef enum CBLAS_ORDER CBLAS_LAYOUT;
typedef enum CBLAS_TRANSPOSE CBLAS_TRANSPOSE;
typedef enum CBLAS_UPLO CBLAS_UPLO;
typedef enum CBLAS_DIAG CBLAS_DIAG;
typedef enum CBLAS_SIDE CBLAS_SIDE;
#elif !defined(CBLAS_ENUM_DEFINED_H) && !defined(CBLAS_H)
#define CBLAS_ENUM_DEFINED_H
typedef enum CBLAS_LAYOUT { CblasRowMajor = 101, CblasColMajor = 102 } CBLAS_LAYOUT;
typedef enum CBLAS_TRANSPOSE { CblasNoTrans = 111, CblasTrans = 112, CblasConjTrans = 113, CblasConjNoTrans = 114 } CBLAS_TRANSPOSE;
typedef enum CBLAS_UPLO { CblasUpper = 121, CblasLower = 122 } CBLAS_UPLO;
typedef enum CBLAS_DIAG { CblasNonUnit = 131, CblasUnit = 132 } CBLAS_DIAG;
typedef enum CBLAS_SIDE { CblasLeft = 141, CblasRight = 142 } CBLAS_SIDE;
#define CBLAS_ORDER CBLAS_LAYOUT
#endif
typedef enum CBLAS_IDENTIFIER { CblasAMatrix = 151, CblasBMatrix = 152 } CBLAS_IDENTIFIER;
/* What is added to an integer product: one number for each column of C, one for each row, or the same for all ('R', 'C', 'F'). */
typedef enum CBLAS_OFFSET { CblasOffsetPerColumn = 171, CblasOffsetPerRow = 172, CblasOffsetFixed = 173 } CBLAS_OFFSET;

/* Complex results by value: the C99 types. Complex arguments are pointers to a real and an imaginary part. */
__extension__ typedef float _Complex vblas_complex_float;
__extension__ typedef double _Complex vblas_complex_double;

/* ---- Services ---- */

/* Writes "Parameter ... to routine ... was incorrect" (unless parameter is 0) and a formatted text to standard error. */
void cblas_xerbla(int parameter, const char *routine, const char *format, ...);

/* The library computes on the calling thread: one thread always, and the setters change nothing. */
int BlasGetNumThreads(void);
int BlasGetNumThreadsLocal(void);
int BlasGetNumProcs(void);
int BlasGetParallel(void);
void BlasSetNumThreads(int count);
void BlasSetNumThreadsLocal(int count);

/* Fills the record and returns 1; 0 for a null pointer. */
int VBLASGetVersion(VersionRecord *record);

/* ---- Advice on the blocking of a GEMM with one short dimension ----
 *
 * The library itself uses the blocking that the environment sets; these are for applications. Start at node 0; while a node
 * has children, go left if the dimension that it names (0: M, 1: N, 2: K) is at most its threshold. The value of the leaf is
 * the id of an entry of the table beside the tree, or 0: leave the blocking as it is. So does a p, q or r of 0. */
typedef struct GemmPqrEntry {
    int32_t id, reserved;
    int64_t p, q, r;
} GemmPqrEntry;
typedef struct GemmTreeNode {
    int32_t feature, threshold, value, left, right;
} GemmTreeNode;
extern GemmPqrEntry dgemmNNPqrSmallK[5], dgemmNNPqrSmallM[4], dgemmNNPqrSmallN[7];
extern GemmPqrEntry dgemmNTPqrSmallK[5], dgemmNTPqrSmallM[8], dgemmNTPqrSmallN[3];
extern GemmPqrEntry zgemmNNPqrSmallK[8], zgemmNNPqrSmallM[4], zgemmNNPqrSmallN[7];
extern GemmTreeNode dgemmNNTreeSmallK[29], dgemmNNTreeSmallM[39], dgemmNNTreeSmallN[85];
extern GemmTreeNode dgemmNTTreeSmallK[31], dgemmNTTreeSmallM[51], dgemmNTTreeSmallN[63];
extern GemmTreeNode zgemmNNTreeSmallK[133], zgemmNNTreeSmallM[53], zgemmNNTreeSmallN[37];

/* ---- Level 1: vectors ----
 *
 * Element i of n is x[i * incx]. With a negative increment the vector is walked backwards, from its last element in memory;
 * with an increment of 0 it is one element n times. Only scal, asum, i?amax and i?amin want a positive one: without it they do nothing
 * and return 0. */

/* y = x */
void cblas_scopy(int n, const float *x, int incx, float *y, int incy);
void cblas_dcopy(int n, const double *x, int incx, double *y, int incy);
void cblas_ccopy(int n, const void *x, int incx, void *y, int incy);
void cblas_zcopy(int n, const void *x, int incx, void *y, int incy);

/* Exchange x and y. */
void cblas_sswap(int n, float *x, int incx, float *y, int incy);
void cblas_dswap(int n, double *x, int incx, double *y, int incy);
void cblas_cswap(int n, void *x, int incx, void *y, int incy);
void cblas_zswap(int n, void *x, int incx, void *y, int incy);

/* x *= alpha; csscal and zdscal have a real alpha. */
void cblas_sscal(int n, float alpha, float *x, int incx);
void cblas_dscal(int n, double alpha, double *x, int incx);
void cblas_csscal(int n, float alpha, void *x, int incx);
void cblas_zdscal(int n, double alpha, void *x, int incx);
void cblas_cscal(int n, const void *alpha, void *x, int incx);
void cblas_zscal(int n, const void *alpha, void *x, int incx);

/* y += alpha x. caxpyc and zaxpyc: y += alpha conj(x), which spares a conjugate copy. */
void cblas_saxpy(int n, float alpha, const float *x, int incx, float *y, int incy);
void cblas_daxpy(int n, double alpha, const double *x, int incx, double *y, int incy);
void cblas_caxpy(int n, const void *alpha, const void *x, int incx, void *y, int incy);
void cblas_zaxpy(int n, const void *alpha, const void *x, int incx, void *y, int incy);
void cblas_caxpyc(int n, const void *alpha, const void *x, int incx, void *y, int incy);
void cblas_zaxpyc(int n, const void *alpha, const void *x, int incx, void *y, int incy);

/* y = alpha x + beta y: scal and axpy in one pass over y. */
void cblas_saxpby(int n, float alpha, const float *x, int incx, float beta, float *y, int incy);
void cblas_daxpby(int n, double alpha, const double *x, int incx, double beta, double *y, int incy);
void cblas_caxpby(int n, const void *alpha, const void *x, int incx, const void *beta, void *y, int incy);
void cblas_zaxpby(int n, const void *alpha, const void *x, int incx, const void *beta, void *y, int incy);

/* The sum of x y. dsdot sums in double, which takes several times as long: for long sums, and those in which much cancels. sdsdot does
 * the same, adds alpha and rounds once. */
float cblas_sdot(int n, const float *x, int incx, const float *y, int incy);
double cblas_ddot(int n, const double *x, int incx, const double *y, int incy);
double cblas_dsdot(int n, const float *x, int incx, const float *y, int incy);
float cblas_sdsdot(int n, float alpha, const float *x, int incx, const float *y, int incy);

/* The sum of x y (dotu) or of conj(x) y (dotc), as a result or stored. */
vblas_complex_float cblas_cdotu(int n, const void *x, int incx, const void *y, int incy);
vblas_complex_double cblas_zdotu(int n, const void *x, int incx, const void *y, int incy);
vblas_complex_float cblas_cdotc(int n, const void *x, int incx, const void *y, int incy);
vblas_complex_double cblas_zdotc(int n, const void *x, int incx, const void *y, int incy);
void cblas_cdotu_sub(int n, const void *x, int incx, const void *y, int incy, void *result);
void cblas_zdotu_sub(int n, const void *x, int incx, const void *y, int incy, void *result);
void cblas_cdotc_sub(int n, const void *x, int incx, const void *y, int incy, void *result);
void cblas_zdotc_sub(int n, const void *x, int incx, const void *y, int incy, void *result);

/* The sum of |Re x| + |Im x|. */
float cblas_sasum(int n, const float *x, int incx);
double cblas_dasum(int n, const double *x, int incx);
float cblas_scasum(int n, const void *x, int incx);
double cblas_dzasum(int n, const void *x, int incx);

/* The Euclidean norm of numbers of any size. Where their squares can't overflow, the root of dot(x, x) takes much less time. */
float cblas_snrm2(int n, const float *x, int incx);
double cblas_dnrm2(int n, const double *x, int incx);
float cblas_scnrm2(int n, const void *x, int incx);
double cblas_dznrm2(int n, const void *x, int incx);

/* The first element of largest or smallest |Re x| + |Im x|: counted from 0 in C, from 1 in Fortran, 0 if there is none. */
size_t cblas_isamax(int n, const float *x, int incx);
size_t cblas_idamax(int n, const double *x, int incx);
size_t cblas_icamax(int n, const void *x, int incx);
size_t cblas_izamax(int n, const void *x, int incx);
size_t cblas_isamin(int n, const float *x, int incx);
size_t cblas_idamin(int n, const double *x, int incx);
size_t cblas_icamin(int n, const void *x, int incx);
size_t cblas_izamin(int n, const void *x, int incx);

/* (x, y) = (c x + s y, c y - s x) */
void cblas_srot(int n, float *x, int incx, float *y, int incy, float c, float s);
void cblas_drot(int n, double *x, int incx, double *y, int incy, double c, double s);
void cblas_csrot(int n, void *x, int incx, void *y, int incy, float c, float s);
void cblas_zdrot(int n, void *x, int incx, void *y, int incy, double c, double s);

/* The rotation that turns (a, b) into (r, 0): r replaces a, and b holds what c and s can be rebuilt from. */
void cblas_srotg(float *a, float *b, float *c, float *s);
void cblas_drotg(double *a, double *b, double *c, double *s);

/* Modified rotations, which need fewer multiplications: rotm applies a matrix H to the pairs (x, y), rotmg finds the H that turns (x1, y1)
 * with the weights d1 and d2 into (x1, 0). param holds a flag for its form, then h11, h21, h12, h22. */
void cblas_srotm(int n, float *x, int incx, float *y, int incy, const float *param);
void cblas_drotm(int n, double *x, int incx, double *y, int incy, const double *param);
void cblas_srotmg(float *d1, float *d2, float *x1, float y1, float *param);
void cblas_drotmg(double *d1, double *d2, double *x1, double y1, double *param);

/* ---- Level 2: matrices and vectors ----
 *
 * op(A) is A, A^T, A^H or conj(A). Column-major, element (i, j) of a full matrix is a[i + j * lda], and of a band matrix with ku
 * diagonals above the main one a[ku + i - j + j * lda]. A packed triangle holds its columns without gaps: it takes half the
 * memory of a full one, and about as much time, but in products with symmetric and Hermitian matrices up to twice as much. Elements
 * outside of a band or a triangle are neither read nor written, nor is a unit diagonal. */

/* y = alpha op(A) x + beta y for an m x n matrix A. The Fortran letters O, U, S and D are N, T, R and C with conj(x) for x. */
void cblas_sgemv(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE trans, int m, int n, float alpha, const float *a, int lda, const float *x, int incx,
    float beta, float *y, int incy);
void cblas_dgemv(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE trans, int m, int n, double alpha, const double *a, int lda, const double *x,
    int incx, double beta, double *y, int incy);
void cblas_cgemv(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE trans, int m, int n, const void *alpha, const void *a, int lda, const void *x,
    int incx, const void *beta, void *y, int incy);
void cblas_zgemv(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE trans, int m, int n, const void *alpha, const void *a, int lda, const void *x,
    int incx, const void *beta, void *y, int incy);

/* The same for a band matrix with kl diagonals below and ku above the main one. */
void cblas_sgbmv(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE trans, int m, int n, int kl, int ku, float alpha, const float *a, int lda,
    const float *x, int incx, float beta, float *y, int incy);
void cblas_dgbmv(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE trans, int m, int n, int kl, int ku, double alpha, const double *a, int lda,
    const double *x, int incx, double beta, double *y, int incy);
void cblas_cgbmv(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE trans, int m, int n, int kl, int ku, const void *alpha, const void *a, int lda,
    const void *x, int incx, const void *beta, void *y, int incy);
void cblas_zgbmv(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE trans, int m, int n, int kl, int ku, const void *alpha, const void *a, int lda,
    const void *x, int incx, const void *beta, void *y, int incy);

/* A += alpha x y^T; gerc: alpha x y^H. */
void cblas_sger(CBLAS_LAYOUT layout, int m, int n, float alpha, const float *x, int incx, const float *y, int incy, float *a, int lda);
void cblas_dger(CBLAS_LAYOUT layout, int m, int n, double alpha, const double *x, int incx, const double *y, int incy, double *a, int lda);
void cblas_cgeru(CBLAS_LAYOUT layout, int m, int n, const void *alpha, const void *x, int incx, const void *y, int incy, void *a, int lda);
void cblas_zgeru(CBLAS_LAYOUT layout, int m, int n, const void *alpha, const void *x, int incx, const void *y, int incy, void *a, int lda);
void cblas_cgerc(CBLAS_LAYOUT layout, int m, int n, const void *alpha, const void *x, int incx, const void *y, int incy, void *a, int lda);
void cblas_zgerc(CBLAS_LAYOUT layout, int m, int n, const void *alpha, const void *x, int incx, const void *y, int incy, void *a, int lda);

/* y = alpha A x + beta y for a symmetric or Hermitian matrix, of which one triangle is read. */
void cblas_ssymv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, float alpha, const float *a, int lda, const float *x, int incx, float beta,
    float *y, int incy);
void cblas_dsymv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, double alpha, const double *a, int lda, const double *x, int incx,
    double beta, double *y, int incy);
void cblas_chemv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, const void *alpha, const void *a, int lda, const void *x, int incx,
    const void *beta, void *y, int incy);
void cblas_zhemv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, const void *alpha, const void *a, int lda, const void *x, int incx,
    const void *beta, void *y, int incy);

/* The same for a band matrix with k diagonals on either side of the main one. */
void cblas_ssbmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, int k, float alpha, const float *a, int lda, const float *x, int incx,
    float beta, float *y, int incy);
void cblas_dsbmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, int k, double alpha, const double *a, int lda, const double *x, int incx,
    double beta, double *y, int incy);
void cblas_chbmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, int k, const void *alpha, const void *a, int lda, const void *x, int incx,
    const void *beta, void *y, int incy);
void cblas_zhbmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, int k, const void *alpha, const void *a, int lda, const void *x, int incx,
    const void *beta, void *y, int incy);

/* The same for a packed triangle. */
void cblas_sspmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, float alpha, const float *ap, const float *x, int incx, float beta, float *y,
    int incy);
void cblas_dspmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, double alpha, const double *ap, const double *x, int incx, double beta,
    double *y, int incy);
void cblas_chpmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, const void *alpha, const void *ap, const void *x, int incx, const void *beta,
    void *y, int incy);
void cblas_zhpmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, const void *alpha, const void *ap, const void *x, int incx, const void *beta,
    void *y, int incy);

/* A += alpha x x^T or alpha x x^H with a real alpha, in one triangle. */
void cblas_ssyr(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, float alpha, const float *x, int incx, float *a, int lda);
void cblas_dsyr(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, double alpha, const double *x, int incx, double *a, int lda);
void cblas_cher(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, float alpha, const void *x, int incx, void *a, int lda);
void cblas_zher(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, double alpha, const void *x, int incx, void *a, int lda);

/* The same for a packed triangle. */
void cblas_sspr(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, float alpha, const float *x, int incx, float *ap);
void cblas_dspr(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, double alpha, const double *x, int incx, double *ap);
void cblas_chpr(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, float alpha, const void *x, int incx, void *ap);
void cblas_zhpr(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, double alpha, const void *x, int incx, void *ap);

/* A += alpha x y^T + alpha y x^T or alpha x y^H + conj(alpha) y x^H, in one triangle. */
void cblas_ssyr2(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, float alpha, const float *x, int incx, const float *y, int incy, float *a,
    int lda);
void cblas_dsyr2(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, double alpha, const double *x, int incx, const double *y, int incy,
    double *a, int lda);
void cblas_cher2(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, const void *alpha, const void *x, int incx, const void *y, int incy, void *a,
    int lda);
void cblas_zher2(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, const void *alpha, const void *x, int incx, const void *y, int incy, void *a,
    int lda);

/* The same for a packed triangle. */
void cblas_sspr2(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, float alpha, const float *x, int incx, const float *y, int incy, float *ap);
void cblas_dspr2(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, double alpha, const double *x, int incx, const double *y, int incy,
    double *ap);
void cblas_chpr2(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, const void *alpha, const void *x, int incx, const void *y, int incy,
    void *ap);
void cblas_zhpr2(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, const void *alpha, const void *x, int incx, const void *y, int incy,
    void *ap);

/* x = op(A) x for a triangular matrix, in full, band (k diagonals beside the main one) and packed storage. */
void cblas_strmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const float *a, int lda, float *x,
    int incx);
void cblas_dtrmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const double *a, int lda, double *x,
    int incx);
void cblas_ctrmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const void *a, int lda, void *x,
    int incx);
void cblas_ztrmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const void *a, int lda, void *x,
    int incx);
void cblas_stbmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, int k, const float *a, int lda,
    float *x, int incx);
void cblas_dtbmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, int k, const double *a, int lda,
    double *x, int incx);
void cblas_ctbmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, int k, const void *a, int lda,
    void *x, int incx);
void cblas_ztbmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, int k, const void *a, int lda,
    void *x, int incx);
void cblas_stpmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const float *ap, float *x, int incx);
void cblas_dtpmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const double *ap, double *x,
    int incx);
void cblas_ctpmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const void *ap, void *x, int incx);
void cblas_ztpmv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const void *ap, void *x, int incx);

/* x = op(A)^-1 x. Nothing tests whether A is singular. */
void cblas_strsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const float *a, int lda, float *x,
    int incx);
void cblas_dtrsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const double *a, int lda, double *x,
    int incx);
void cblas_ctrsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const void *a, int lda, void *x,
    int incx);
void cblas_ztrsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const void *a, int lda, void *x,
    int incx);
void cblas_stbsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, int k, const float *a, int lda,
    float *x, int incx);
void cblas_dtbsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, int k, const double *a, int lda,
    double *x, int incx);
void cblas_ctbsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, int k, const void *a, int lda,
    void *x, int incx);
void cblas_ztbsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, int k, const void *a, int lda,
    void *x, int incx);
void cblas_stpsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const float *ap, float *x, int incx);
void cblas_dtpsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const double *ap, double *x,
    int incx);
void cblas_ctpsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const void *ap, void *x, int incx);
void cblas_ztpsv(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, CBLAS_DIAG diag, int n, const void *ap, void *x, int incx);

/* ---- Level 3: matrices ----
 *
 * Many vectors are the columns of a matrix: one call here takes less time than a call of level 2 for each. */

/* C = alpha op(A) op(B) + beta C: op(A) is m x k, op(B) is k x n. */
void cblas_sgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    float alpha, const float *a, int lda, const float *b, int ldb, float beta, float *c, int ldc);
void cblas_dgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    double alpha, const double *a, int lda, const double *b, int ldb, double beta, double *c, int ldc);
void cblas_cgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    const void *alpha, const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_zgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    const void *alpha, const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);

/* The same for complex matrices with a quarter less arithmetic: up to a fifth faster, if they are larger than 64 x 64. A real or imaginary
 * part that is much smaller than the other loses digits. */
void cblas_cgemm3m(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    const void *alpha, const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_zgemm3m(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    const void *alpha, const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);

/* The same for matrices A and B of 16-bit numbers, which take half the memory and half the time to read. C and the scalars are of the
 * same type, or floats after an s in the name; after a c, all are complex.
 *
 *     hgemm, shgemm, chgemm, cshgemm   half precision (__fp16): 11 bits, numbers up to 65504. Twice as fast as sgemm and cgemm.
 *     bgemm, sbgemm, cbgemm, csbgemm   bf16, the upper half of a float: 8 bits, the range of floats. As fast as sgemm and cgemm.
 *
 * These speeds are those of products with about 64 rows and columns or more. A pointer to _Float16 needs a cast.
 *
 * Products of halves are summed in half precision, up to 1024 of them, before they are added to C, also to a C of floats: beside a sum
 * of 2048 a 1 is lost, and a sum beyond 65504 is infinite. Those of bf16 numbers are summed in single precision. A bf16 C is rounded
 * after each 1024 of them. So take sbgemm where the range matters or sums are long, shgemm for speed with numbers of similar size. */
void cblas_hgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    __fp16 alpha, const __fp16 *a, int lda, const __fp16 *b, int ldb, __fp16 beta, __fp16 *c, int ldc);
void cblas_shgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    float alpha, const __fp16 *a, int lda, const __fp16 *b, int ldb, float beta, float *c, int ldc);
void cblas_chgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    const void *alpha, const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_cshgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    const void *alpha, const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_sbgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    float alpha, const void *a, int lda, const void *b, int ldb, float beta, float *c, int ldc);
void cblas_cbgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    const void *alpha, const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_csbgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    const void *alpha, const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
/* Some compilers know bf16 numbers only if they are told that the processor does (-march=armv8.2-a+bf16). And GCC 12 passes a constant 1
 * as 1/128 if the processor has half precision (-mcpu=neoverse-v1): there let the scalars of this routine and of cblas_bgemm_compute come
 * from a volatile variable, or call bgemm_. */
#if !defined __clang__ || defined __ARM_FEATURE_BF16
void cblas_bgemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,
    __bf16 alpha, const void *a, int lda, const void *b, int ldb, __bf16 beta, void *c, int ldc);
#endif

/* Products of operands that are packed once and used any number of times, also by several threads, as C programs only:
 *
 *     float *packed = malloc(cblas_sgemm_pack_get_size(CblasAMatrix, m, n, k));
 *     cblas_sgemm_pack(layout, CblasAMatrix, transa, m, n, k, 1, a, lda, packed);
 *
 * and the same for B; then cblas_sgemm_compute takes both in place of A and B. Pass the layout, sizes, options and leading dimensions
 * of the packing again: nothing in a packed operand tells them. But a packed A serves any n, and a packed B any m. How it is packed
 * depends on the processor, so don't write it to a file. Operations are CblasNoTrans and CblasTrans, and the alpha of the packing has no
 * effect.
 *
 * Packing pays from the second or third product on, for 16 x 16 matrices from the tenth. It saves up to a tenth of each, but nothing
 * beside fewer than five columns, and next to nothing for bf16 numbers. */
size_t cblas_sgemm_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k);
size_t cblas_dgemm_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k);
size_t cblas_cgemm_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k);
size_t cblas_zgemm_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k);
size_t cblas_bgemm_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k);
size_t cblas_sbgemm_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k);
void cblas_sgemm_pack(CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k, float alpha,
    const float *src, int ld, float *dest);
void cblas_dgemm_pack(CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k, double alpha,
    const double *src, int ld, double *dest);
void cblas_cgemm_pack(CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k,
    vblas_complex_float alpha, const void *src, int ld, void *dest);
void cblas_zgemm_pack(CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k,
    vblas_complex_double alpha, const void *src, int ld, void *dest);
void cblas_sbgemm_pack(CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k, float alpha,
    const void *src, int ld, void *dest);
void cblas_sgemm_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k, float alpha,
    const float *a, int lda, const float *b, int ldb, float beta, float *c, int ldc);
void cblas_dgemm_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k, double alpha,
    const double *a, int lda, const double *b, int ldb, double beta, double *c, int ldc);
void cblas_cgemm_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k, const void *alpha,
    const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_zgemm_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k, const void *alpha,
    const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_sbgemm_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k, float alpha,
    const void *a, int lda, const void *b, int ldb, float beta, float *c, int ldc);
#if !defined __clang__ || defined __ARM_FEATURE_BF16
void cblas_bgemm_pack(CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k, __bf16 alpha,
    const void *src, int ld, void *dest);
void cblas_bgemm_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k, __bf16 alpha,
    const void *a, int lda, const void *b, int ldb, __bf16 beta, void *c, int ldc);
#endif

/* C = alpha A B + beta C, or alpha B A + beta C with A on the right, for a symmetric or Hermitian A, of which one triangle is read. */
void cblas_ssymm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, int m, int n, float alpha, const float *a,
    int lda, const float *b, int ldb, float beta, float *c, int ldc);
void cblas_dsymm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, int m, int n, double alpha, const double *a,
    int lda, const double *b, int ldb, double beta, double *c, int ldc);
void cblas_csymm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, int m, int n, const void *alpha, const void *a,
    int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_zsymm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, int m, int n, const void *alpha, const void *a,
    int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_chemm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, int m, int n, const void *alpha, const void *a,
    int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_zhemm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, int m, int n, const void *alpha, const void *a,
    int lda, const void *b, int ldb, const void *beta, void *c, int ldc);

/* C = alpha A A^T + beta C, or alpha A^T A + beta C, in the triangle of C that is named: half the work of gemm. For a Hermitian C
 * with conjugate transposes and real factors; its diagonal becomes real. */
void cblas_ssyrk(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, float alpha,
    const float *a, int lda, float beta, float *c, int ldc);
void cblas_dsyrk(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, double alpha,
    const double *a, int lda, double beta, double *c, int ldc);
void cblas_csyrk(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, const void *alpha,
    const void *a, int lda, const void *beta, void *c, int ldc);
void cblas_zsyrk(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, const void *alpha,
    const void *a, int lda, const void *beta, void *c, int ldc);
void cblas_cherk(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, float alpha, const void *a,
    int lda, float beta, void *c, int ldc);
void cblas_zherk(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, double alpha,
    const void *a, int lda, double beta, void *c, int ldc);

/* The same with two factors: C = alpha A B^T + alpha B A^T + beta C, or alpha A^T B + alpha B^T A + beta C. For a Hermitian C with
 * conjugate transposes, conj(alpha) before the second product and a real beta. */
void cblas_ssyr2k(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, float alpha,
    const float *a, int lda, const float *b, int ldb, float beta, float *c, int ldc);
void cblas_dsyr2k(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, double alpha,
    const double *a, int lda, const double *b, int ldb, double beta, double *c, int ldc);
void cblas_csyr2k(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, const void *alpha,
    const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_zsyr2k(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, const void *alpha,
    const void *a, int lda, const void *b, int ldb, const void *beta, void *c, int ldc);
void cblas_cher2k(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, const void *alpha,
    const void *a, int lda, const void *b, int ldb, float beta, void *c, int ldc);
void cblas_zher2k(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, const void *alpha,
    const void *a, int lda, const void *b, int ldb, double beta, void *c, int ldc);

/* B = alpha op(A) B (left) or alpha B op(A) (right) for a triangular matrix A, with half the work of gemm. trsm: the
 * same with the inverse of op(A), which solves a system for each column or row of B. Nothing tests whether A is singular. */
void cblas_strmm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, CBLAS_TRANSPOSE transa, CBLAS_DIAG diag,
    int m, int n, float alpha, const float *a, int lda, float *b, int ldb);
void cblas_dtrmm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, CBLAS_TRANSPOSE transa, CBLAS_DIAG diag,
    int m, int n, double alpha, const double *a, int lda, double *b, int ldb);
void cblas_ctrmm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, CBLAS_TRANSPOSE transa, CBLAS_DIAG diag,
    int m, int n, const void *alpha, const void *a, int lda, void *b, int ldb);
void cblas_ztrmm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, CBLAS_TRANSPOSE transa, CBLAS_DIAG diag,
    int m, int n, const void *alpha, const void *a, int lda, void *b, int ldb);
void cblas_strsm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, CBLAS_TRANSPOSE transa, CBLAS_DIAG diag,
    int m, int n, float alpha, const float *a, int lda, float *b, int ldb);
void cblas_dtrsm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, CBLAS_TRANSPOSE transa, CBLAS_DIAG diag,
    int m, int n, double alpha, const double *a, int lda, double *b, int ldb);
void cblas_ctrsm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, CBLAS_TRANSPOSE transa, CBLAS_DIAG diag,
    int m, int n, const void *alpha, const void *a, int lda, void *b, int ldb);
void cblas_ztrsm(CBLAS_LAYOUT layout, CBLAS_SIDE side, CBLAS_UPLO uplo, CBLAS_TRANSPOSE transa, CBLAS_DIAG diag,
    int m, int n, const void *alpha, const void *a, int lda, void *b, int ldb);

/* ---- Products of 8-bit integers ----
 *
 * C = alpha (op(A) + ao) (op(B) + bo) + beta C + co for signed (s8) or unsigned (u8) A and B and a 32-bit C. co must not be null: for no
 * offset, pass the address of a 0 and CblasOffsetFixed.
 *
 * ao and bo are added modulo 256, so an ao of -z doesn't take a zero point z off A: differences below 0 would wrap. Leave ao and bo 0,
 * let co hold -z times the sum of each column of op(B), and pass CblasOffsetPerColumn.
 *
 * The sums are exact modulo 2^32, and so is all of C with an alpha of 1 and a beta of 0 or 1. Otherwise beta C + co passes through
 * single precision, which holds integers up to 2^24, and the result is rounded to the nearest integer and saturates. In products of fewer
 * than 262144 multiplications only beta C does, and each term is rounded by itself, towards zero. Large products take a fifth of the time
 * of sgemm.
 *
 * Reports name the argument's place in the C entry, and null pointers are reported, too. */
void cblas_gemm_s8s8s32(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, CBLAS_OFFSET offsetc,
    int m, int n, int k, float alpha, const void *a, int lda, int8_t ao, const void *b, int ldb, int8_t bo, float beta,
    int32_t *c, int ldc, const int32_t *co);
void cblas_gemm_s8u8s32(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, CBLAS_OFFSET offsetc,
    int m, int n, int k, float alpha, const void *a, int lda, int8_t ao, const void *b, int ldb, int8_t bo, float beta,
    int32_t *c, int ldc, const int32_t *co);
void cblas_gemm_u8s8s32(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, CBLAS_OFFSET offsetc,
    int m, int n, int k, float alpha, const void *a, int lda, int8_t ao, const void *b, int ldb, int8_t bo, float beta,
    int32_t *c, int ldc, const int32_t *co);
void cblas_gemm_u8u8s32(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, CBLAS_OFFSET offsetc,
    int m, int n, int k, float alpha, const void *a, int lda, int8_t ao, const void *b, int ldb, int8_t bo, float beta,
    int32_t *c, int ldc, const int32_t *co);

/* The same for operands that are packed once, as for cblas_sgemm_compute. One packing serves all four forms. It knows no offset:
 * transa, transb, lda, ldb, ao and bo have no effect on a product of packed operands, and no argument is checked. It pays from the second
 * product on. */
size_t cblas_gemm_s8u8s32_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k);
void cblas_gemm_s8u8s32_pack(CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k,
    const void *src, int ld, void *dest);
size_t gemm_s8u8s32_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k);
void gemm_s8u8s32_pack(CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k,
    const void *src, int ld, void *dest);
void cblas_gemm_s8s8s32_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, CBLAS_OFFSET offsetc,
    int m, int n, int k, float alpha, const void *a, int lda, int8_t ao, const void *b, int ldb, int8_t bo, float beta,
    int32_t *c, int ldc, const int32_t *co);
void cblas_gemm_s8u8s32_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, CBLAS_OFFSET offsetc,
    int m, int n, int k, float alpha, const void *a, int lda, int8_t ao, const void *b, int ldb, int8_t bo, float beta,
    int32_t *c, int ldc, const int32_t *co);
void cblas_gemm_u8s8s32_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, CBLAS_OFFSET offsetc,
    int m, int n, int k, float alpha, const void *a, int lda, int8_t ao, const void *b, int ldb, int8_t bo, float beta,
    int32_t *c, int ldc, const int32_t *co);
void cblas_gemm_u8u8s32_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, CBLAS_OFFSET offsetc,
    int m, int n, int k, float alpha, const void *a, int lda, int8_t ao, const void *b, int ldb, int8_t bo, float beta,
    int32_t *c, int ldc, const int32_t *co);

/* ---- Elements of matrices ----
 *
 * Copies, sums, products and quotients of whole matrices, element by element. C is rows x columns, and so are op(A) and op(B). C may be
 * an operand that isn't transposed, with the same leading dimension; no transposed operand may share its memory. At least one row and one
 * column are asked for: 0 is reported as illegal. The Fortran entries say by a letter, R or C, whether matrices are stored by rows or by
 * columns. */

/* B = alpha op(A). Rows and columns are those of A. */
void cblas_somatcopy(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, float alpha, const float *a, int lda, float *b,
    int ldb);
void cblas_domatcopy(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, double alpha, const double *a, int lda, double *b,
    int ldb);
void cblas_comatcopy(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);
void cblas_zomatcopy(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);

/* The same in place: A = alpha op(A) with its new leading dimension ldb. */
void cblas_simatcopy(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, float alpha, float *a, int lda, int ldb);
void cblas_dimatcopy(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, double alpha, double *a, int lda, int ldb);
void cblas_cimatcopy(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, void *a, int lda, int ldb);
void cblas_zimatcopy(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, void *a, int lda, int ldb);

/* C = alpha op(A) + beta op(B) */
void cblas_somatadd(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, float alpha, const float *a,
    int lda, float beta, const float *b, int ldb, float *c, int ldc);
void cblas_domatadd(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, double alpha, const double *a,
    int lda, double beta, const double *b, int ldb, double *c, int ldc);
void cblas_comatadd(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, const void *alpha,
    const void *a, int lda, const void *beta, const void *b, int ldb, void *c, int ldc);
void cblas_zomatadd(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, const void *alpha,
    const void *a, int lda, const void *beta, const void *b, int ldb, void *c, int ldc);

/* C = alpha op(A) - beta op(B) */
void cblas_somatsub(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, float alpha, const float *a,
    int lda, float beta, const float *b, int ldb, float *c, int ldc);
void cblas_domatsub(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, double alpha, const double *a,
    int lda, double beta, const double *b, int ldb, double *c, int ldc);
void cblas_comatsub(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, const void *alpha,
    const void *a, int lda, const void *beta, const void *b, int ldb, void *c, int ldc);
void cblas_zomatsub(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, const void *alpha,
    const void *a, int lda, const void *beta, const void *b, int ldb, void *c, int ldc);

/* B = B + alpha op(A) */
void cblas_simatadd(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, float alpha, const float *a, int lda, float *b, int ldb);
void cblas_dimatadd(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, double alpha, const double *a, int lda, double *b,
    int ldb);
void cblas_cimatadd(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);
void cblas_zimatadd(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);

/* B = B - alpha op(A) */
void cblas_simatsub(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, float alpha, const float *a, int lda, float *b, int ldb);
void cblas_dimatsub(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, double alpha, const double *a, int lda, double *b,
    int ldb);
void cblas_cimatsub(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);
void cblas_zimatsub(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);

/* C = alpha op(A) op(B), each element by the one in its place */
void cblas_somatmul(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, float alpha, const float *a,
    int lda, const float *b, int ldb, float *c, int ldc);
void cblas_domatmul(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, double alpha, const double *a,
    int lda, const double *b, int ldb, double *c, int ldc);
void cblas_comatmul(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, const void *alpha,
    const void *a, int lda, const void *b, int ldb, void *c, int ldc);
void cblas_zomatmul(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, const void *alpha,
    const void *a, int lda, const void *b, int ldb, void *c, int ldc);
/* The same for complex numbers in half precision: pairs of 16-bit numbers. */
void cblas_chomatmul(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, const void *alpha,
    const void *a, int lda, const void *b, int ldb, void *c, int ldc);

/* C = alpha op(A) / op(B) */
void cblas_somatdiv(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, float alpha, const float *a,
    int lda, const float *b, int ldb, float *c, int ldc);
void cblas_domatdiv(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, double alpha, const double *a,
    int lda, const double *b, int ldb, double *c, int ldc);
void cblas_comatdiv(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, const void *alpha,
    const void *a, int lda, const void *b, int ldb, void *c, int ldc);
void cblas_zomatdiv(CBLAS_LAYOUT order, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int rows, int cols, const void *alpha,
    const void *a, int lda, const void *b, int ldb, void *c, int ldc);

/* B = alpha B op(A) */
void cblas_simatmul(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, float alpha, const float *a, int lda, float *b, int ldb);
void cblas_dimatmul(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, double alpha, const double *a, int lda, double *b,
    int ldb);
void cblas_cimatmul(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);
void cblas_zimatmul(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);

/* B = alpha B / op(A) */
void cblas_simatdiv(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, float alpha, const float *a, int lda, float *b, int ldb);
void cblas_dimatdiv(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, double alpha, const double *a, int lda, double *b,
    int ldb);
void cblas_cimatdiv(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);
void cblas_zimatdiv(CBLAS_LAYOUT order, CBLAS_TRANSPOSE trans, int rows, int cols, const void *alpha, const void *a, int lda, void *b,
    int ldb);

#ifndef VBLAS_NO_FORTRAN
/* ---- Fortran entries ----
 *
 * Each does what the C entry of the same name does, with all arguments by reference and options by their letters. crotg_ and
 * zrotg_ have no C entry: they are srotg_ for complex numbers. */

/* Reports an illegal argument; returns. A program's own xerbla_ takes its place. */
int xerbla_(const char *routine, const int *parameter, size_t routine_length);

/* |re| + |im| */
float scabs1_(const void *value);
double dcabs1_(const void *value);

void BlasSetNumThreads_(const int *count);
void BlasSetNumThreadsLocal_(const int *count);

/* Level 1: vectors */
void scopy_(const int *n, const float *x, const int *incx, float *y, const int *incy);
void dcopy_(const int *n, const double *x, const int *incx, double *y, const int *incy);
void ccopy_(const int *n, const void *x, const int *incx, void *y, const int *incy);
void zcopy_(const int *n, const void *x, const int *incx, void *y, const int *incy);
void sswap_(const int *n, float *x, const int *incx, float *y, const int *incy);
void dswap_(const int *n, double *x, const int *incx, double *y, const int *incy);
void cswap_(const int *n, void *x, const int *incx, void *y, const int *incy);
void zswap_(const int *n, void *x, const int *incx, void *y, const int *incy);
void sscal_(const int *n, const float *alpha, float *x, const int *incx);
void dscal_(const int *n, const double *alpha, double *x, const int *incx);
void csscal_(const int *n, const float *alpha, void *x, const int *incx);
void zdscal_(const int *n, const double *alpha, void *x, const int *incx);
void cscal_(const int *n, const void *alpha, void *x, const int *incx);
void zscal_(const int *n, const void *alpha, void *x, const int *incx);
void saxpy_(const int *n, const float *alpha, const float *x, const int *incx, float *y, const int *incy);
void daxpy_(const int *n, const double *alpha, const double *x, const int *incx, double *y, const int *incy);
void caxpy_(const int *n, const void *alpha, const void *x, const int *incx, void *y, const int *incy);
void zaxpy_(const int *n, const void *alpha, const void *x, const int *incx, void *y, const int *incy);
void caxpyc_(const int *n, const void *alpha, const void *x, const int *incx, void *y, const int *incy);
void zaxpyc_(const int *n, const void *alpha, const void *x, const int *incx, void *y, const int *incy);
void saxpby_(const int *n, const float *alpha, const float *x, const int *incx, const float *beta, float *y, const int *incy);
void daxpby_(const int *n, const double *alpha, const double *x, const int *incx, const double *beta, double *y, const int *incy);
void caxpby_(const int *n, const void *alpha, const void *x, const int *incx, const void *beta, void *y, const int *incy);
void zaxpby_(const int *n, const void *alpha, const void *x, const int *incx, const void *beta, void *y, const int *incy);
float sdot_(const int *n, const float *x, const int *incx, const float *y, const int *incy);
double ddot_(const int *n, const double *x, const int *incx, const double *y, const int *incy);
double dsdot_(const int *n, const float *x, const int *incx, const float *y, const int *incy);
float sdsdot_(const int *n, const float *alpha, const float *x, const int *incx, const float *y, const int *incy);
vblas_complex_float cdotu_(const int *n, const void *x, const int *incx, const void *y, const int *incy);
vblas_complex_double zdotu_(const int *n, const void *x, const int *incx, const void *y, const int *incy);
vblas_complex_float cdotc_(const int *n, const void *x, const int *incx, const void *y, const int *incy);
vblas_complex_double zdotc_(const int *n, const void *x, const int *incx, const void *y, const int *incy);
float sasum_(const int *n, const float *x, const int *incx);
double dasum_(const int *n, const double *x, const int *incx);
float scasum_(const int *n, const void *x, const int *incx);
double dzasum_(const int *n, const void *x, const int *incx);
float snrm2_(const int *n, const float *x, const int *incx);
double dnrm2_(const int *n, const double *x, const int *incx);
float scnrm2_(const int *n, const void *x, const int *incx);
double dznrm2_(const int *n, const void *x, const int *incx);
int isamax_(const int *n, const float *x, const int *incx);
int idamax_(const int *n, const double *x, const int *incx);
int icamax_(const int *n, const void *x, const int *incx);
int izamax_(const int *n, const void *x, const int *incx);
int isamin_(const int *n, const float *x, const int *incx);
int idamin_(const int *n, const double *x, const int *incx);
int icamin_(const int *n, const void *x, const int *incx);
int izamin_(const int *n, const void *x, const int *incx);
void srot_(const int *n, float *x, const int *incx, float *y, const int *incy, const float *c, const float *s);
void drot_(const int *n, double *x, const int *incx, double *y, const int *incy, const double *c, const double *s);
void csrot_(const int *n, void *x, const int *incx, void *y, const int *incy, const float *c, const float *s);
void zdrot_(const int *n, void *x, const int *incx, void *y, const int *incy, const double *c, const double *s);
void srotg_(float *a, float *b, float *c, float *s);
void drotg_(double *a, double *b, double *c, double *s);
void crotg_(void *a, const void *b, float *c, void *s);
void zrotg_(void *a, const void *b, double *c, void *s);
void srotm_(const int *n, float *x, const int *incx, float *y, const int *incy, const float *param);
void drotm_(const int *n, double *x, const int *incx, double *y, const int *incy, const double *param);
void srotmg_(float *d1, float *d2, float *x1, const float *y1, float *param);
void drotmg_(double *d1, double *d2, double *x1, const double *y1, double *param);

/* Level 2: matrices and vectors */
void sgemv_(const char *trans, const int *m, const int *n, const float *alpha, const float *a, const int *lda, const float *x,
    const int *incx, const float *beta, float *y, const int *incy);
void dgemv_(const char *trans, const int *m, const int *n, const double *alpha, const double *a, const int *lda, const double *x,
    const int *incx, const double *beta, double *y, const int *incy);
void cgemv_(const char *trans, const int *m, const int *n, const void *alpha, const void *a, const int *lda, const void *x,
    const int *incx, const void *beta, void *y, const int *incy);
void zgemv_(const char *trans, const int *m, const int *n, const void *alpha, const void *a, const int *lda, const void *x,
    const int *incx, const void *beta, void *y, const int *incy);
void sgbmv_(const char *trans, const int *m, const int *n, const int *kl, const int *ku, const float *alpha, const float *a,
    const int *lda, const float *x, const int *incx, const float *beta, float *y, const int *incy);
void dgbmv_(const char *trans, const int *m, const int *n, const int *kl, const int *ku, const double *alpha, const double *a,
    const int *lda, const double *x, const int *incx, const double *beta, double *y, const int *incy);
void cgbmv_(const char *trans, const int *m, const int *n, const int *kl, const int *ku, const void *alpha, const void *a, const int *lda,
    const void *x, const int *incx, const void *beta, void *y, const int *incy);
void zgbmv_(const char *trans, const int *m, const int *n, const int *kl, const int *ku, const void *alpha, const void *a, const int *lda,
    const void *x, const int *incx, const void *beta, void *y, const int *incy);
void sger_(const int *m, const int *n, const float *alpha, const float *x, const int *incx, const float *y, const int *incy, float *a,
    const int *lda);
void dger_(const int *m, const int *n, const double *alpha, const double *x, const int *incx, const double *y, const int *incy, double *a,
    const int *lda);
void cgeru_(const int *m, const int *n, const void *alpha, const void *x, const int *incx, const void *y, const int *incy, void *a,
    const int *lda);
void zgeru_(const int *m, const int *n, const void *alpha, const void *x, const int *incx, const void *y, const int *incy, void *a,
    const int *lda);
void cgerc_(const int *m, const int *n, const void *alpha, const void *x, const int *incx, const void *y, const int *incy, void *a,
    const int *lda);
void zgerc_(const int *m, const int *n, const void *alpha, const void *x, const int *incx, const void *y, const int *incy, void *a,
    const int *lda);
void ssymv_(const char *uplo, const int *n, const float *alpha, const float *a, const int *lda, const float *x, const int *incx,
    const float *beta, float *y, const int *incy);
void dsymv_(const char *uplo, const int *n, const double *alpha, const double *a, const int *lda, const double *x, const int *incx,
    const double *beta, double *y, const int *incy);
void chemv_(const char *uplo, const int *n, const void *alpha, const void *a, const int *lda, const void *x, const int *incx,
    const void *beta, void *y, const int *incy);
void zhemv_(const char *uplo, const int *n, const void *alpha, const void *a, const int *lda, const void *x, const int *incx,
    const void *beta, void *y, const int *incy);
void ssbmv_(const char *uplo, const int *n, const int *k, const float *alpha, const float *a, const int *lda, const float *x,
    const int *incx, const float *beta, float *y, const int *incy);
void dsbmv_(const char *uplo, const int *n, const int *k, const double *alpha, const double *a, const int *lda, const double *x,
    const int *incx, const double *beta, double *y, const int *incy);
void chbmv_(const char *uplo, const int *n, const int *k, const void *alpha, const void *a, const int *lda, const void *x, const int *incx,
    const void *beta, void *y, const int *incy);
void zhbmv_(const char *uplo, const int *n, const int *k, const void *alpha, const void *a, const int *lda, const void *x, const int *incx,
    const void *beta, void *y, const int *incy);
void sspmv_(const char *uplo, const int *n, const float *alpha, const float *ap, const float *x, const int *incx, const float *beta,
    float *y, const int *incy);
void dspmv_(const char *uplo, const int *n, const double *alpha, const double *ap, const double *x, const int *incx, const double *beta,
    double *y, const int *incy);
void chpmv_(const char *uplo, const int *n, const void *alpha, const void *ap, const void *x, const int *incx, const void *beta, void *y,
    const int *incy);
void zhpmv_(const char *uplo, const int *n, const void *alpha, const void *ap, const void *x, const int *incx, const void *beta, void *y,
    const int *incy);
void ssyr_(const char *uplo, const int *n, const float *alpha, const float *x, const int *incx, float *a, const int *lda);
void dsyr_(const char *uplo, const int *n, const double *alpha, const double *x, const int *incx, double *a, const int *lda);
void cher_(const char *uplo, const int *n, const float *alpha, const void *x, const int *incx, void *a, const int *lda);
void zher_(const char *uplo, const int *n, const double *alpha, const void *x, const int *incx, void *a, const int *lda);
void sspr_(const char *uplo, const int *n, const float *alpha, const float *x, const int *incx, float *ap);
void dspr_(const char *uplo, const int *n, const double *alpha, const double *x, const int *incx, double *ap);
void chpr_(const char *uplo, const int *n, const float *alpha, const void *x, const int *incx, void *ap);
void zhpr_(const char *uplo, const int *n, const double *alpha, const void *x, const int *incx, void *ap);
void ssyr2_(const char *uplo, const int *n, const float *alpha, const float *x, const int *incx, const float *y, const int *incy, float *a,
    const int *lda);
void dsyr2_(const char *uplo, const int *n, const double *alpha, const double *x, const int *incx, const double *y, const int *incy,
    double *a, const int *lda);
void cher2_(const char *uplo, const int *n, const void *alpha, const void *x, const int *incx, const void *y, const int *incy, void *a,
    const int *lda);
void zher2_(const char *uplo, const int *n, const void *alpha, const void *x, const int *incx, const void *y, const int *incy, void *a,
    const int *lda);
void sspr2_(const char *uplo, const int *n, const float *alpha, const float *x, const int *incx, const float *y, const int *incy,
    float *ap);
void dspr2_(const char *uplo, const int *n, const double *alpha, const double *x, const int *incx, const double *y, const int *incy,
    double *ap);
void chpr2_(const char *uplo, const int *n, const void *alpha, const void *x, const int *incx, const void *y, const int *incy, void *ap);
void zhpr2_(const char *uplo, const int *n, const void *alpha, const void *x, const int *incx, const void *y, const int *incy, void *ap);
void strmv_(const char *uplo, const char *trans, const char *diag, const int *n, const float *a, const int *lda, float *x, const int *incx);
void dtrmv_(const char *uplo, const char *trans, const char *diag, const int *n, const double *a, const int *lda, double *x,
    const int *incx);
void ctrmv_(const char *uplo, const char *trans, const char *diag, const int *n, const void *a, const int *lda, void *x, const int *incx);
void ztrmv_(const char *uplo, const char *trans, const char *diag, const int *n, const void *a, const int *lda, void *x, const int *incx);
void stbmv_(const char *uplo, const char *trans, const char *diag, const int *n, const int *k, const float *a, const int *lda, float *x,
    const int *incx);
void dtbmv_(const char *uplo, const char *trans, const char *diag, const int *n, const int *k, const double *a, const int *lda, double *x,
    const int *incx);
void ctbmv_(const char *uplo, const char *trans, const char *diag, const int *n, const int *k, const void *a, const int *lda, void *x,
    const int *incx);
void ztbmv_(const char *uplo, const char *trans, const char *diag, const int *n, const int *k, const void *a, const int *lda, void *x,
    const int *incx);
void stpmv_(const char *uplo, const char *trans, const char *diag, const int *n, const float *ap, float *x, const int *incx);
void dtpmv_(const char *uplo, const char *trans, const char *diag, const int *n, const double *ap, double *x, const int *incx);
void ctpmv_(const char *uplo, const char *trans, const char *diag, const int *n, const void *ap, void *x, const int *incx);
void ztpmv_(const char *uplo, const char *trans, const char *diag, const int *n, const void *ap, void *x, const int *incx);
void strsv_(const char *uplo, const char *trans, const char *diag, const int *n, const float *a, const int *lda, float *x, const int *incx);
void dtrsv_(const char *uplo, const char *trans, const char *diag, const int *n, const double *a, const int *lda, double *x,
    const int *incx);
void ctrsv_(const char *uplo, const char *trans, const char *diag, const int *n, const void *a, const int *lda, void *x, const int *incx);
void ztrsv_(const char *uplo, const char *trans, const char *diag, const int *n, const void *a, const int *lda, void *x, const int *incx);
void stbsv_(const char *uplo, const char *trans, const char *diag, const int *n, const int *k, const float *a, const int *lda, float *x,
    const int *incx);
void dtbsv_(const char *uplo, const char *trans, const char *diag, const int *n, const int *k, const double *a, const int *lda, double *x,
    const int *incx);
void ctbsv_(const char *uplo, const char *trans, const char *diag, const int *n, const int *k, const void *a, const int *lda, void *x,
    const int *incx);
void ztbsv_(const char *uplo, const char *trans, const char *diag, const int *n, const int *k, const void *a, const int *lda, void *x,
    const int *incx);
void stpsv_(const char *uplo, const char *trans, const char *diag, const int *n, const float *ap, float *x, const int *incx);
void dtpsv_(const char *uplo, const char *trans, const char *diag, const int *n, const double *ap, double *x, const int *incx);
void ctpsv_(const char *uplo, const char *trans, const char *diag, const int *n, const void *ap, void *x, const int *incx);
void ztpsv_(const char *uplo, const char *trans, const char *diag, const int *n, const void *ap, void *x, const int *incx);

/* Level 3: matrices */
void sgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const float *alpha,
    const float *a, const int *lda, const float *b, const int *ldb, const float *beta, float *c, const int *ldc);
void dgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const double *alpha,
    const double *a, const int *lda, const double *b, const int *ldb, const double *beta, double *c, const int *ldc);
void cgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void zgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void cgemm3m_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void zgemm3m_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void hgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const __fp16 *alpha,
    const __fp16 *a, const int *lda, const __fp16 *b, const int *ldb, const __fp16 *beta, __fp16 *c, const int *ldc);
void shgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const float *alpha,
    const __fp16 *a, const int *lda, const __fp16 *b, const int *ldb, const float *beta, float *c, const int *ldc);
void chgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void cshgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void bgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void sbgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const float *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const float *beta, float *c, const int *ldc);
void cbgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void csbgemm_(const char *transa, const char *transb, const int *m, const int *n, const int *k, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void ssymm_(const char *side, const char *uplo, const int *m, const int *n, const float *alpha, const float *a,
    const int *lda, const float *b, const int *ldb, const float *beta, float *c, const int *ldc);
void dsymm_(const char *side, const char *uplo, const int *m, const int *n, const double *alpha, const double *a,
    const int *lda, const double *b, const int *ldb, const double *beta, double *c, const int *ldc);
void csymm_(const char *side, const char *uplo, const int *m, const int *n, const void *alpha, const void *a,
    const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void zsymm_(const char *side, const char *uplo, const int *m, const int *n, const void *alpha, const void *a,
    const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void chemm_(const char *side, const char *uplo, const int *m, const int *n, const void *alpha, const void *a,
    const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void zhemm_(const char *side, const char *uplo, const int *m, const int *n, const void *alpha, const void *a,
    const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void ssyrk_(const char *uplo, const char *trans, const int *n, const int *k, const float *alpha, const float *a,
    const int *lda, const float *beta, float *c, const int *ldc);
void dsyrk_(const char *uplo, const char *trans, const int *n, const int *k, const double *alpha, const double *a,
    const int *lda, const double *beta, double *c, const int *ldc);
void csyrk_(const char *uplo, const char *trans, const int *n, const int *k, const void *alpha, const void *a,
    const int *lda, const void *beta, void *c, const int *ldc);
void zsyrk_(const char *uplo, const char *trans, const int *n, const int *k, const void *alpha, const void *a,
    const int *lda, const void *beta, void *c, const int *ldc);
void cherk_(const char *uplo, const char *trans, const int *n, const int *k, const float *alpha, const void *a,
    const int *lda, const float *beta, void *c, const int *ldc);
void zherk_(const char *uplo, const char *trans, const int *n, const int *k, const double *alpha, const void *a,
    const int *lda, const double *beta, void *c, const int *ldc);
void ssyr2k_(const char *uplo, const char *trans, const int *n, const int *k, const float *alpha, const float *a,
    const int *lda, const float *b, const int *ldb, const float *beta, float *c, const int *ldc);
void dsyr2k_(const char *uplo, const char *trans, const int *n, const int *k, const double *alpha, const double *a,
    const int *lda, const double *b, const int *ldb, const double *beta, double *c, const int *ldc);
void csyr2k_(const char *uplo, const char *trans, const int *n, const int *k, const void *alpha, const void *a,
    const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void zsyr2k_(const char *uplo, const char *trans, const int *n, const int *k, const void *alpha, const void *a,
    const int *lda, const void *b, const int *ldb, const void *beta, void *c, const int *ldc);
void cher2k_(const char *uplo, const char *trans, const int *n, const int *k, const void *alpha, const void *a,
    const int *lda, const void *b, const int *ldb, const float *beta, void *c, const int *ldc);
void zher2k_(const char *uplo, const char *trans, const int *n, const int *k, const void *alpha, const void *a,
    const int *lda, const void *b, const int *ldb, const double *beta, void *c, const int *ldc);
void strmm_(const char *side, const char *uplo, const char *transa, const char *diag, const int *m, const int *n,
    const float *alpha, const float *a, const int *lda, float *b, const int *ldb);
void dtrmm_(const char *side, const char *uplo, const char *transa, const char *diag, const int *m, const int *n,
    const double *alpha, const double *a, const int *lda, double *b, const int *ldb);
void ctrmm_(const char *side, const char *uplo, const char *transa, const char *diag, const int *m, const int *n,
    const void *alpha, const void *a, const int *lda, void *b, const int *ldb);
void ztrmm_(const char *side, const char *uplo, const char *transa, const char *diag, const int *m, const int *n,
    const void *alpha, const void *a, const int *lda, void *b, const int *ldb);
void strsm_(const char *side, const char *uplo, const char *transa, const char *diag, const int *m, const int *n,
    const float *alpha, const float *a, const int *lda, float *b, const int *ldb);
void dtrsm_(const char *side, const char *uplo, const char *transa, const char *diag, const int *m, const int *n,
    const double *alpha, const double *a, const int *lda, double *b, const int *ldb);
void ctrsm_(const char *side, const char *uplo, const char *transa, const char *diag, const int *m, const int *n,
    const void *alpha, const void *a, const int *lda, void *b, const int *ldb);
void ztrsm_(const char *side, const char *uplo, const char *transa, const char *diag, const int *m, const int *n,
    const void *alpha, const void *a, const int *lda, void *b, const int *ldb);

/* Products of 8-bit integers */
void gemm_s8s8s32_(const char *transa, const char *transb, const char *offsetc, const int *m, const int *n,
    const int *k, const float *alpha, const void *a, const int *lda, const int8_t *ao, const void *b, const int *ldb,
    const int8_t *bo, const float *beta, int32_t *c, const int *ldc, const int32_t *co);
void gemm_s8u8s32_(const char *transa, const char *transb, const char *offsetc, const int *m, const int *n,
    const int *k, const float *alpha, const void *a, const int *lda, const int8_t *ao, const void *b, const int *ldb,
    const int8_t *bo, const float *beta, int32_t *c, const int *ldc, const int32_t *co);
void gemm_u8s8s32_(const char *transa, const char *transb, const char *offsetc, const int *m, const int *n,
    const int *k, const float *alpha, const void *a, const int *lda, const int8_t *ao, const void *b, const int *ldb,
    const int8_t *bo, const float *beta, int32_t *c, const int *ldc, const int32_t *co);
void gemm_u8u8s32_(const char *transa, const char *transb, const char *offsetc, const int *m, const int *n,
    const int *k, const float *alpha, const void *a, const int *lda, const int8_t *ao, const void *b, const int *ldb,
    const int8_t *bo, const float *beta, int32_t *c, const int *ldc, const int32_t *co);
void gemm_s8s8s32_compute_(const char *transa, const char *transb, const char *offsetc, const int *m, const int *n,
    const int *k, const float *alpha, const void *a, const int *lda, const int8_t *ao, const void *b, const int *ldb,
    const int8_t *bo, const float *beta, int32_t *c, const int *ldc, const int32_t *co);
void gemm_s8u8s32_compute_(const char *transa, const char *transb, const char *offsetc, const int *m, const int *n,
    const int *k, const float *alpha, const void *a, const int *lda, const int8_t *ao, const void *b, const int *ldb,
    const int8_t *bo, const float *beta, int32_t *c, const int *ldc, const int32_t *co);
void gemm_u8s8s32_compute_(const char *transa, const char *transb, const char *offsetc, const int *m, const int *n,
    const int *k, const float *alpha, const void *a, const int *lda, const int8_t *ao, const void *b, const int *ldb,
    const int8_t *bo, const float *beta, int32_t *c, const int *ldc, const int32_t *co);
void gemm_u8u8s32_compute_(const char *transa, const char *transb, const char *offsetc, const int *m, const int *n,
    const int *k, const float *alpha, const void *a, const int *lda, const int8_t *ao, const void *b, const int *ldb,
    const int8_t *bo, const float *beta, int32_t *c, const int *ldc, const int32_t *co);

/* Elements of matrices */
void somatcopy_(const char *order, const char *trans, const int *rows, const int *cols, const float *alpha, const float *a,
    const int *lda, float *b, const int *ldb);
void domatcopy_(const char *order, const char *trans, const int *rows, const int *cols, const double *alpha, const double *a,
    const int *lda, double *b, const int *ldb);
void comatcopy_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
void zomatcopy_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
void simatcopy_(const char *order, const char *trans, const int *rows, const int *cols, const float *alpha, float *a, const int *lda,
    const int *ldb);
void dimatcopy_(const char *order, const char *trans, const int *rows, const int *cols, const double *alpha, double *a, const int *lda,
    const int *ldb);
void cimatcopy_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, void *a, const int *lda,
    const int *ldb);
void zimatcopy_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, void *a, const int *lda,
    const int *ldb);
void somatadd_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const float *alpha,
    const float *a, const int *lda, const float *beta, const float *b, const int *ldb, float *c, const int *ldc);
void domatadd_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const double *alpha,
    const double *a, const int *lda, const double *beta, const double *b, const int *ldb, double *c, const int *ldc);
void comatadd_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const void *alpha,
    const void *a, const int *lda, const void *beta, const void *b, const int *ldb, void *c, const int *ldc);
void zomatadd_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const void *alpha,
    const void *a, const int *lda, const void *beta, const void *b, const int *ldb, void *c, const int *ldc);
void somatsub_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const float *alpha,
    const float *a, const int *lda, const float *beta, const float *b, const int *ldb, float *c, const int *ldc);
void domatsub_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const double *alpha,
    const double *a, const int *lda, const double *beta, const double *b, const int *ldb, double *c, const int *ldc);
void comatsub_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const void *alpha,
    const void *a, const int *lda, const void *beta, const void *b, const int *ldb, void *c, const int *ldc);
void zomatsub_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const void *alpha,
    const void *a, const int *lda, const void *beta, const void *b, const int *ldb, void *c, const int *ldc);
void simatadd_(const char *order, const char *trans, const int *rows, const int *cols, const float *alpha, const float *a, const int *lda,
    float *b, const int *ldb);
void dimatadd_(const char *order, const char *trans, const int *rows, const int *cols, const double *alpha, const double *a,
    const int *lda, double *b, const int *ldb);
void cimatadd_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
void zimatadd_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
void simatsub_(const char *order, const char *trans, const int *rows, const int *cols, const float *alpha, const float *a, const int *lda,
    float *b, const int *ldb);
void dimatsub_(const char *order, const char *trans, const int *rows, const int *cols, const double *alpha, const double *a,
    const int *lda, double *b, const int *ldb);
void cimatsub_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
void zimatsub_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
void somatmul_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const float *alpha,
    const float *a, const int *lda, const float *b, const int *ldb, float *c, const int *ldc);
void domatmul_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const double *alpha,
    const double *a, const int *lda, const double *b, const int *ldb, double *c, const int *ldc);
void comatmul_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, void *c, const int *ldc);
void zomatmul_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, void *c, const int *ldc);
void chomatmul_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, void *c, const int *ldc);
void somatdiv_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const float *alpha,
    const float *a, const int *lda, const float *b, const int *ldb, float *c, const int *ldc);
void domatdiv_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const double *alpha,
    const double *a, const int *lda, const double *b, const int *ldb, double *c, const int *ldc);
void comatdiv_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, void *c, const int *ldc);
void zomatdiv_(const char *order, const char *transa, const char *transb, const int *rows, const int *cols, const void *alpha,
    const void *a, const int *lda, const void *b, const int *ldb, void *c, const int *ldc);
void simatmul_(const char *order, const char *trans, const int *rows, const int *cols, const float *alpha, const float *a, const int *lda,
    float *b, const int *ldb);
void dimatmul_(const char *order, const char *trans, const int *rows, const int *cols, const double *alpha, const double *a,
    const int *lda, double *b, const int *ldb);
void cimatmul_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
void zimatmul_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
void simatdiv_(const char *order, const char *trans, const int *rows, const int *cols, const float *alpha, const float *a, const int *lda,
    float *b, const int *ldb);
void dimatdiv_(const char *order, const char *trans, const int *rows, const int *cols, const double *alpha, const double *a,
    const int *lda, double *b, const int *ldb);
void cimatdiv_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
void zimatdiv_(const char *order, const char *trans, const int *rows, const int *cols, const void *alpha, const void *a, const int *lda,
    void *b, const int *ldb);
#endif

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif

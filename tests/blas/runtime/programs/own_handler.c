/* A program with an error handler of its own, which never returns. It is called more often than the library has blocks of
 * work memory, so one that was held meanwhile would be missed. */
#include <setjmp.h>
#include <stdio.h>

#include "vblas.h"

static jmp_buf after_the_call;
static int reports;

int xerbla_(const char* routine, const int* parameter, size_t length)
{
    if (!reports++) printf("%s, %d, %d\n", routine, *parameter, (int)length);
    longjmp(after_the_call, 1);
}

int main(void)
{
    static double a[1000 * 1000], x[2000];
    while (reports < 600)
        if (!setjmp(after_the_call)) cblas_dgemv(CblasColMajor, CblasNoTrans, 1000, 1000, 1, a, 999, x, 2, 0, x, 2);
    x[1998] = a[0] = 1;
    cblas_dtrmv(CblasColMajor, CblasUpper, CblasNoTrans, CblasUnit, 1000, a, 1000, x, 2);
    printf("%g\n", x[1998]);
    return 0;
}

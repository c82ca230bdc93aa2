/* A program as a user writes it. What it prints must not depend on whether it is linked with the entry library or with the
 * libraries themselves. */
#include <stdio.h>

#include "arx_rt.h"
#include "vblas.h"
#include "vfft.h"

int lsame_(const char* a, const char* b);

#ifdef OWN_XERBLA
int xerbla_(const char* routine, const int* parameter, size_t length)
{
    printf("my own report: %.*s %d\n", (int)length, routine, *parameter);
    return 0;
}
#endif

/* Names that the entry library uses itself. */
int NOARCH = 1;
int dfs(void) { return printf("called from outside\n"); }

static void transform(void)
{
    double in[64];
    arx_fft_complex out[33] = {{0}};
    for (int i = 0; i < 64; ++i) in[i] = i;
    const arx_fft_plan plan = arx_fft_plan_dft_r2c_1d(64, in, out, 0);
    arx_fft_execute(plan);
    for (int i = 0; i < 33; ++i) printf("%.17g%+.17gi\n", out[i][0], out[i][1]);
    arx_fft_destroy_plan(plan);
}

int main(void)
{
    VersionRecord version;
    printf("%d %s\n", VBLASGetVersion(&version), version.libraryVersion);

    double x[] = {1, 2, 3, 4};
    const double factor = 2;
    const int n = 4, step = 1;
    dscal_(&n, &factor, x, &step);
    const vblas_complex_double product = cblas_zdotu(2, x, 1, x, 1);
    printf("%g %g%+gi\n", cblas_ddot(4, x, 1, x, 1), __real__ product, __imag__ product);
    printf("%d %g %d\n", (int)cblas_idamax(4, x, 1), dcabs1_(x), lsame_("n", "N"));

    double c[4] = {1, 1, 1, 1};
    cblas_dgemm(CblasRowMajor, CblasNoTrans, CblasTrans, 2, 2, 2, 1, x, 2, x, 2, 1, c, 2);
    printf("%g %g %g %g\n", c[0], c[1], c[2], c[3]);
    cblas_dgemm(CblasRowMajor, CblasNoTrans, CblasNoTrans, 2, 2, -1, 1, x, 2, x, 2, 1, c, 2); /* reported by xerbla_ */
    transform();
    return 0;
}

/* A program as a user writes it. What it prints must not depend on whether it is linked with the entry library or with the
 * libraries themselves. */
#include <stdio.h>

#include "vblas.h"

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

    const int parameter = 3;
    xerbla_("DGEMM ", &parameter, 6);
    return 0;
}

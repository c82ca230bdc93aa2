/* A first look at the package. With the library installed below PREFIX:
 *
 *     export PKG_CONFIG_PATH=PREFIX/lib/pkgconfig
 *     cc tour.c $(pkg-config --cflags --libs vblas) -lm */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <time.h>

#include <vblas.h>

static double milliseconds(void)
{
    struct timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * 1e3 + now.tv_nsec * 1e-6;
}

static void sum_squares(void)
{
    const int n = 1000000;
    double *x = malloc(n * sizeof *x);
    if (!x) exit(1);
    for (int i = 0; i < n; ++i) x[i] = 1. / (i + 1);

    const double start = milliseconds();
    const double sum = cblas_ddot(n, x, 1, x, 1);
    printf("1 + 1/4 + 1/9 + ... is %.6f after a million terms, pi^2/6 is %.6f: %.2f ms\n", sum, acos(-1) * acos(-1) / 6,
           milliseconds() - start);
    free(x);
}

int main(void)
{
    VersionRecord version;
    VBLASGetVersion(&version);
    printf("%s %s\n", version.productName, version.productVersion);
    sum_squares();
    return 0;
}

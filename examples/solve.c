/* A linear system, solved by the library's products and triangular solves: which height has a place between some stations?
 *
 *     cc solve.c $(pkg-config --cflags --libs vblas) -lm */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <vblas.h>

enum { side = 20, n = side * side }; /* stations, one in each square kilometre */

static double height(double east, double north) { return 500 + 80 * sin(east / 3) * cos(north / 4); }

/* How much the heights of a station and a place have in common, the less the farther they are apart. */
static double likeness(int station, double east, double north)
{
    const double distance = hypot(station % side - east, station / side - north) / 5;
    return (1 + distance) * exp(-distance);
}

/* Finds the L of A = L L^T, one half of its columns after the other, and writes it over the lower triangle of A. 0 if A isn't
 * positive definite. */
static int factorise(int n, double* a, int lda)
{
    if (n == 1) {
        *a = sqrt(*a);
        return *a > 0;
    }
    const int half = n / 2;
    double *const below = a + half, *const rest = below + (size_t)half * lda;
    if (!factorise(half, a, lda)) return 0;
    cblas_dtrsm(CblasColMajor, CblasRight, CblasLower, CblasTrans, CblasNonUnit, n - half, half, 1, a, lda, below, lda);
    cblas_dsyrk(CblasColMajor, CblasLower, CblasNoTrans, n - half, half, -1, below, lda, 1, rest, lda);
    return factorise(n - half, rest, lda);
}

int main(void)
{
    static double a[n * n], l[n * n], heights[n], weights[n], residual[n], here[n];
    const double east = 7.5, north = 11.5;
    for (int j = 0; j < n; ++j) {
        for (int i = 0; i < n; ++i) a[i + j * n] = likeness(i, j % side, j / side);
        heights[j] = height(j % side, j / side);
        here[j] = likeness(j, east, north);
    }

    /* A weights = heights. For many right-hand sides at once there is cblas_dtrsm. */
    memcpy(l, a, sizeof l);
    memcpy(weights, heights, sizeof weights);
    if (!factorise(n, l, n)) return EXIT_FAILURE;
    cblas_dtrsv(CblasColMajor, CblasLower, CblasNoTrans, CblasNonUnit, n, l, n, weights, 1);
    cblas_dtrsv(CblasColMajor, CblasLower, CblasTrans, CblasNonUnit, n, l, n, weights, 1);

    memcpy(residual, heights, sizeof residual);
    cblas_dsymv(CblasColMajor, CblasLower, n, -1, a, n, weights, 1, 1, residual, 1);
    printf("%d equations, solved with a residual of %.0e: between the stations it is %.1f m high, in truth %.1f m\n", n,
        cblas_dnrm2(n, residual, 1) / cblas_dnrm2(n, heights, 1), cblas_ddot(n, here, 1, weights, 1), height(east, north));
    return 0;
}

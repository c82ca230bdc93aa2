/* A product of bf16 matrices: half the memory of floats, the same range, and sums in single precision.
 *
 *     cc bf16.c $(pkg-config --cflags --libs vblas) -lm */
#include <math.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <vblas.h>

/* The upper half of a float, which becomes the nearest such number. */
static uint16_t to_bf16(float x)
{
    uint32_t bits;
    memcpy(&bits, &x, sizeof bits);
    return (bits + 0x7fff + (bits >> 16 & 1)) >> 16;
}

int main(void)
{
    enum { n = 200 };
    uint16_t* const a = malloc(n * n * sizeof *a);
    float* const c = malloc(n * n * sizeof *c);
    if (!a || !c) return 1;

    /* A reflection is its own inverse. */
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < n; ++i) a[i + j * n] = to_bf16((i == j) - 2.f / n);
    cblas_sbgemm(CblasColMajor, CblasNoTrans, CblasNoTrans, n, n, n, 1, a, n, a, n, 0, c, n);

    float error = 0;
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < n; ++i) error = fmaxf(error, fabsf(c[i + j * n] - (i == j)));
    printf("A reflection in %d dimensions, twice: within %.3f of where it began\n", n, error);

    free(a);
    free(c);
    return 0;
}

/* A first look at the package: a matrix product and a Fourier transform. With the libraries installed below PREFIX:
 *
 *     export PKG_CONFIG_PATH=PREFIX/lib/pkgconfig LD_LIBRARY_PATH=PREFIX/lib
 *     cc tour.c $(pkg-config --cflags --libs vblas vfft_mpi) -lm */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <time.h>

#include <vblas.h>
#include <vfft.h>

static double milliseconds(void)
{
    struct timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * 1e3 + now.tv_nsec * 1e-6;
}

static void* zeros(size_t count, size_t size)
{
    void* array = calloc(count, size);
    if (!array) exit(EXIT_FAILURE);
    return array;
}

/* a(i, j) = min(i, j), counted from 1, has a simple inverse: 2 on the diagonal, but 1 at its end, and -1 beside it. */
static void multiply_matrices(int n)
{
    double *a = zeros(n * n, sizeof *a), *inverse = zeros(n * n, sizeof *a), *c = zeros(n * n, sizeof *a);
    for (int j = 0; j < n; ++j) {
        for (int i = 0; i < n; ++i) a[i + j * n] = fmin(i, j) + 1;
        inverse[j + j * n] = j < n - 1 ? 2 : 1;
        if (j > 0) inverse[j - 1 + j * n] = inverse[j + (j - 1) * n] = -1;
    }

    const double start = milliseconds();
    cblas_dgemm(CblasColMajor, CblasNoTrans, CblasNoTrans, n, n, n, 1, a, n, inverse, n, 0, c, n);
    const double time = milliseconds() - start;

    for (int i = 0; i < n; ++i) c[i + i * n] -= 1;
    printf("A %d x %d matrix times its inverse is the identity, with an error of %g: %.3f ms, %.1f GFLOP/s\n", n, n,
        fabs(c[cblas_idamax(n * n, c, 1)]), time, 2e-6 * n * n * n / time);
    free(a), free(inverse), free(c);
}

/* A tone of 440 periods among n samples is one peak of height n / 2 in the spectrum. */
static void transform_tone(int n)
{
    double* samples = zeros(n, sizeof *samples);
    arx_fft_complex* spectrum = zeros(n / 2 + 1, sizeof *spectrum);
    arx_fft_plan plan = arx_fft_plan_dft_r2c_1d(n, samples, spectrum, 0);
    if (!plan) exit(EXIT_FAILURE);
    for (int i = 0; i < n; ++i) samples[i] = cos(2 * acos(-1) * 440 * i / n);

    const double start = milliseconds();
    arx_fft_execute(plan);
    const double time = milliseconds() - start;

    const int peak = cblas_izamax(n / 2 + 1, spectrum, 1);
    printf("A tone of 440 periods in %d samples has its peak at frequency %d, of height %g: %.3f ms\n", n, peak, spectrum[peak][0], time);
    arx_fft_destroy_plan(plan);
    free(samples), free(spectrum);
}

int main(void)
{
    multiply_matrices(500);
    transform_tone(100000);
    return 0;
}

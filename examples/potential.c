/* The potential of electric charges in a periodic box. Real data that are divided over the processes of an MPI program go to their
 * spectrum and back:
 *
 *     mpicc potential.c $(pkg-config --cflags --libs vfft_mpi) -lm && mpirun -n 4 ./a.out */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <vfft_mpi.h>

enum { n0 = 48, n1 = 40, n2 = 36 };

/* A potential that is known. Its charges are 3^2 + 2^2 + 1^2 times as strong. */
static const double ratio = 14;
static double potential(ptrdiff_t i, ptrdiff_t j, ptrdiff_t k)
{
    const double circle = 2 * acos(-1);
    return sin(3 * circle * i / n0) * cos(2 * circle * j / n1) * cos(circle * k / n2);
}

/* The second half of a whole axis of the spectrum holds the negative wave numbers. */
static double wave_number(ptrdiff_t i, ptrdiff_t n) { return i <= n / 2 ? i : i - n; }

int main(int argc, char** argv)
{
    const FftMpiExtOptions pencils = {0, 1};
    const int order[3] = {2, 0, 1}; /* leaves the spectrum where it is computed */
    int threads, me;
    MPI_Init_thread(&argc, &argv, MPI_THREAD_MULTIPLE, &threads);
    MPI_Comm_rank(MPI_COMM_WORLD, &me);

    /* Every process holds a box of the charges, in which axis 0 is contiguous, and one of their spectrum, whose axis 0 is halved. */
    ptrdiff_t lo[3], hi[3], first[3], last[3];
    const ptrdiff_t points = arx_fft_mpi_local_size_3d_ext(n0, n1, n2, MPI_COMM_WORLD, 1, lo, hi);
    const ptrdiff_t waves = arx_fft_mpi_local_size_3d_transposed_ext(n0 / 2 + 1, n1, n2, MPI_COMM_WORLD, 1, order, first, last);
    double *const data = calloc(points + 1, sizeof *data), *const spectrum = calloc(2 * waves + 1, sizeof *spectrum);
    arx_fft_mpi_ext_plan there = arx_fft_mpi_plan_dft_r2c_3d_ext(n0, n1, n2, NULL, order, MPI_COMM_WORLD, pencils);
    arx_fft_mpi_ext_plan back = arx_fft_mpi_plan_dft_c2r_3d_ext(n0, n1, n2, order, NULL, MPI_COMM_WORLD, pencils);
    if (!data || !spectrum || !there || !back) MPI_Abort(MPI_COMM_WORLD, 1);

    double* point = data;
    for (ptrdiff_t k = lo[2]; k <= hi[2]; ++k)
        for (ptrdiff_t j = lo[1]; j <= hi[1]; ++j)
            for (ptrdiff_t i = lo[0]; i <= hi[0]; ++i) *point++ = ratio * potential(i, j, k);

    arx_fft_mpi_execute_dft_r2c_ext(there, data, spectrum, 0);
    double* wave = spectrum;
    for (ptrdiff_t j = first[1]; j <= last[1]; ++j)
        for (ptrdiff_t i = first[0]; i <= last[0]; ++i)
            for (ptrdiff_t k = first[2]; k <= last[2]; ++k, wave += 2) {
                const double squares = pow(i, 2) + pow(wave_number(j, n1), 2) + pow(wave_number(k, n2), 2);
                wave[0] /= fmax(squares, 1), wave[1] /= fmax(squares, 1);
            }
    arx_fft_mpi_execute_dft_c2r_ext(back, spectrum, data, 1); /* 1: divided by the number of points */

    double error = 0, largest;
    point = data;
    for (ptrdiff_t k = lo[2]; k <= hi[2]; ++k)
        for (ptrdiff_t j = lo[1]; j <= hi[1]; ++j)
            for (ptrdiff_t i = lo[0]; i <= hi[0]; ++i) error = fmax(error, fabs(*point++ - potential(i, j, k)));
    MPI_Reduce(&error, &largest, 1, MPI_DOUBLE, MPI_MAX, 0, MPI_COMM_WORLD);
    if (me == 0) printf("The potential at %d x %d x %d points is right to within %.1e\n", n0, n1, n2, largest);

    arx_fft_destroy_plan_ext(there);
    arx_fft_destroy_plan_ext(back);
    free(data), free(spectrum);
    MPI_Finalize();
    return 0;
}

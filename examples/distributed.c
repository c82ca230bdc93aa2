/* A three-dimensional transform of data that is divided over the processes of an MPI program:
 *
 *     mpicc distributed.c $(pkg-config --cflags --libs vfft_mpi) -lm && mpirun -n 4 ./a.out */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <vfft_mpi.h>

int main(int argc, char** argv)
{
    const ptrdiff_t n0 = 48, n1 = 40, n2 = 36;
    const int wave[3] = {5, 7, 11};
    MPI_Init(&argc, &argv);

    /* Every process holds some planes of the array, and allocates what the exchanges need. */
    ptrdiff_t planes, first;
    const ptrdiff_t size = arx_fft_mpi_local_size_3d(n0, n1, n2, MPI_COMM_WORLD, &planes, &first);
    arx_fft_complex* const data = calloc(size, sizeof *data);
    arx_fft_plan plan = data ? arx_fft_mpi_plan_dft_3d(n0, n1, n2, data, data, MPI_COMM_WORLD, ARX_FFT_FORWARD, 0) : NULL;
    if (!plan) MPI_Abort(MPI_COMM_WORLD, 1);

    for (ptrdiff_t i = 0; i < planes; ++i)
        for (ptrdiff_t j = 0; j < n1; ++j)
            for (ptrdiff_t k = 0; k < n2; ++k) {
                const double turns = (double)(first + i) * wave[0] / n0 + (double)j * wave[1] / n1 + (double)k * wave[2] / n2;
                data[(i * n1 + j) * n2 + k][0] = cos(2 * acos(-1) * turns);
                data[(i * n1 + j) * n2 + k][1] = sin(2 * acos(-1) * turns);
            }

    MPI_Barrier(MPI_COMM_WORLD);
    const double start = MPI_Wtime();
    arx_fft_mpi_execute_dft(plan, data, data);
    const double time = MPI_Wtime() - start;

    /* The spectrum of a wave is a single peak, which one of the processes has. */
    for (ptrdiff_t at = 0; at < planes * n1 * n2; ++at)
        if (hypot(data[at][0], data[at][1]) > 1)
            printf("The wave (%d, %d, %d) in %td x %td x %td points has its peak at (%td, %td, %td), of height %.0f: %.3f ms\n", wave[0],
                wave[1], wave[2], n0, n1, n2, first + at / n2 / n1, at / n2 % n1, at % n2, data[at][0], time * 1e3);

    arx_fft_destroy_plan(plan);
    free(data);
    MPI_Finalize();
    return 0;
}

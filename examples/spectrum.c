/* Which notes does a melody have? One plan transforms all pieces of a recording, in single precision.
 *
 *     cc spectrum.c $(pkg-config --cflags --libs vblas vfftf_mpi) -lm */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <vblas.h>
#include <vfft.h>

int main(void)
{
    enum { rate = 8000, pieces = 4, length = rate / 4, bins = length / 2 + 1 }; /* of a quarter second each */
    const double notes[pieces] = {440, 523.25, 659.26, 880};
    static float sound[pieces][length];
    static arx_fftf_complex spectra[pieces][bins];

    const int n = length;
    arx_fftf_plan plan = arx_fftf_plan_many_dft_r2c(1, &n, pieces, sound[0], NULL, 1, length, spectra[0], NULL, 1, bins, 0);
    if (!plan) return EXIT_FAILURE;
    for (int piece = 0; piece < pieces; ++piece)
        for (int i = 0; i < length; ++i) sound[piece][i] = sin(2 * acos(-1) * notes[piece] * i / rate);
    arx_fftf_execute(plan);

    /* Bin k has the waves that fit k times into a piece. */
    printf("The melody, to the nearest 4 Hz:");
    for (int piece = 0; piece < pieces; ++piece) printf(" %zu", cblas_icamax(bins, spectra[piece], 1) * rate / length);
    printf(" Hz\n");
    arx_fftf_destroy_plan(plan);
    return 0;
}

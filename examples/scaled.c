/* A sensor delivers numbers of half precision, which end at 65504. Their sums don't fit that range, but a scaled transform copes
 * with the loudest signals and with the quietest, and its spectrum is in single precision.
 *
 *     cc scaled.c $(pkg-config --cflags --libs vffth_mpi) -lm */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <vfft.h>

int main(void)
{
    enum { n = 4096, periods = 50 };
    const double volts[] = {20000, 0.002};
    static __fp16 samples[n];
    static arx_fftf_complex spectrum[n / 2 + 1];
    arx_ffth_plan plan = arx_ffth_plan_dft_scale_r2c_1d(n, samples, spectrum, 0);
    if (!plan) return EXIT_FAILURE;

    for (int i = 0; i < 2; ++i) {
        for (int at = 0; at < n; ++at) samples[at] = volts[i] * cos(2 * acos(-1) * periods * at / n);
        arx_ffth_execute(plan);
        const double peak = spectrum[periods][0], expected = volts[i] * n / 2;
        printf("A wave of %g volts has a peak of %.1e, right to within %.1f %%\n", volts[i], peak, 100 * fabs(peak / expected - 1));
    }
    arx_ffth_destroy_plan(plan);
    return 0;
}

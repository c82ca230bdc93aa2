/* plugin LIBRARY: loads it, transforms on several threads and unloads it, three times. */
#include <dlfcn.h>
#include <stdio.h>

#include "vfft.h"

#define FIND(name) __typeof__(&name) const name##_ = (__typeof__(&name))dlsym(library, #name)

static double transform(void* library)
{
    enum { n = 64, howmany = 100 };
    static arx_fft_complex x[n * howmany];
    const int length = n;
    FIND(arx_fft_plan_with_nthreads);
    FIND(arx_fft_plan_many_dft);
    FIND(arx_fft_execute);
    FIND(arx_fft_destroy_plan);
    for (int i = 0; i < n * howmany; ++i) x[i][0] = 1, x[i][1] = 0;
    arx_fft_plan_with_nthreads_(4);
    const arx_fft_plan plan = arx_fft_plan_many_dft_(1, &length, howmany, x, NULL, 1, n, x, NULL, 1, n, ARX_FFT_FORWARD, 0);
    arx_fft_execute_(plan);
    arx_fft_destroy_plan_(plan);
    return x[n * (howmany - 1)][0];
}

int main(int argc, char** argv)
{
    for (int i = 0; i < 3; ++i) {
        void* const library = argc == 2 ? dlopen(argv[1], RTLD_NOW) : NULL;
        if (!library) return puts(dlerror()), 1;
        printf("%g\n", transform(library));
        dlclose(library);
    }
    return 0;
}

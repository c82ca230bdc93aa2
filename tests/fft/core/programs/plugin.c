/* plugin LIBRARY 0|1: loads it, transforms on several threads and unloads it, three times, in turn on the program's first thread (0) and on
 * another one (1). */
#include <dlfcn.h>
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>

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

static void* use(void* path)
{
    void* const library = dlopen(path, RTLD_NOW);
    if (!library) return puts(dlerror()), NULL;
    printf("%g\n", transform(library));
    dlclose(library);
    return NULL;
}

int main(int argc, char** argv)
{
    if (argc != 3) return 2;
    for (int i = atoi(argv[2]), end = i + 3; i < end; ++i) {
        pthread_t other;
        if (i % 2) pthread_create(&other, NULL, use, argv[1]), pthread_join(other, NULL);
        else use(argv[1]);
    }
    return 0;
}

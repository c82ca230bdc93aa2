/* reload LIBRARY: loads it 100 times, adds two numbers with it and unloads it. Prints the sum, and how many mappings that leaves behind,
 * apart from those of the first time: a compiler may link the C++ library, which never unloads. A fork and the end of the thread would call
 * what else is left. */
#include <dlfcn.h>
#include <pthread.h>
#include <stdio.h>
#include <sys/wait.h>
#include <unistd.h>

#include "vblas.h"

static int mappings(void)
{
    FILE* maps = fopen("/proc/self/maps", "r");
    int lines = 0;
    for (int c; (c = getc(maps)) != EOF;) lines += c == '\n';
    fclose(maps);
    return lines;
}

int main(int argc, char** argv)
{
    enum { n = 300 }; /* so many that the call takes work memory */
    static double a[n * n], x[2 * n] = {0, 0, 1};
    (void)argc;
    a[n] = 1;
    int before = 0, status;
    for (int i = 0; i < 100; ++i) {
        void* library = dlopen(argv[1], RTLD_NOW);
        if (!library) return puts(dlerror()), 1;
        ((__typeof__(&cblas_dtrmv))dlsym(library, "cblas_dtrmv"))(CblasColMajor, CblasUpper, CblasNoTrans, CblasUnit, n, a, n, x, 2);
        dlclose(library);
        if (i == 0) before = mappings();
    }
    if (fork() == 0) _exit(0);
    wait(&status);
    printf("%g %d %d\n", x[0], mappings() - before, status);
    pthread_exit(NULL);
}

// The default error handler and the small services beside it.
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <initializer_list>

#include "common/version_record.hpp"
#include "include/vblas.h"

// Weak, and called through its dynamic symbol: the one a program defines wins.
__attribute__((weak)) int xerbla_(const char* routine, const int* parameter, size_t length)
{
    if (length == 0 || length > 1023) {
        std::puts("** On entry to xerbla parameter number 3 had an illegal value");
        return -1;
    }
    const int shown = int(strnlen(routine, length));
    std::printf(" ** On entry to %6.*s parameter number %2d had an illegal value\n", shown, routine, *parameter);
    return 0;
}

void cblas_xerbla(int parameter, const char* routine, const char* format, ...)
{
    for (const char* text : {routine, format})
        if (!text || !*text || std::strlen(text) > 128) return;
    if (parameter) std::fprintf(stderr, "Parameter %d to routine %s was incorrect\n", parameter, routine);
    va_list values;
    va_start(values, format);
    std::vfprintf(stderr, format, values);
    va_end(values);
}

// 1 if two letters are the same but for their case. Headers of LAPACK declare it too, each in its own way: ours doesn't.
extern "C" __attribute__((visibility("default"))) int lsame_(const char* a, const char* b)
{
    const auto fold = [](unsigned char letter) { return letter > 0x60 ? letter - 0x20 : letter; };
    return fold(*a) == fold(*b);
}

float scabs1_(const void* value)
{
    const float* const part = static_cast<const float*>(value);
    return std::fabs(part[0]) + std::fabs(part[1]);
}

double dcabs1_(const void* value)
{
    const double* const part = static_cast<const double*>(value);
    return std::fabs(part[0]) + std::fabs(part[1]);
}

// The library computes on the caller's thread and creates none.
void BlasSetNumThreads(int) {}
void BlasSetNumThreads_(const int*) {}
void BlasSetNumThreadsLocal(int) {}
void BlasSetNumThreadsLocal_(const int*) {}
int BlasGetNumThreads(void) { return 1; }
int BlasGetNumThreadsLocal(void) { return 1; }
int BlasGetNumProcs(void) { return 1; }
int BlasGetParallel(void) { return 0; }

int VBLASGetVersion(VersionRecord* record) { return fill_version_record(record, "lumenar-arx-blas"); }

// The default error handler and the small services beside it.
#include "blas/runtime/report.hpp"

#include <cstdio>
#include <cstring>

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

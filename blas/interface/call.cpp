#include "blas/interface/call.hpp"

#include <cstring>

#include "blas/runtime/report.hpp"

// "cblas_sgemv" and "sgemv_" are both "SGEMV ".
void blas::report(const char* entry, int parameter, std::size_t length)
{
    char name[] = "      ";
    if (!std::strncmp(entry, "cblas_", 6)) entry += 6;
    for (int i = 0; i < 6 && entry[i] && entry[i] != '_'; ++i) name[i] = entry[i] >= 'a' ? entry[i] - 0x20 : entry[i];
    xerbla_(name, &parameter, length);
}

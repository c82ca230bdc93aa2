#include "blas/interface/call.hpp"

#include <cstring>

#include "blas/runtime/report.hpp"

// "cblas_sgemv" and "sgemv_" are both "SGEMV ".
void blas::report(const char* entry, int parameter, bool count_zero)
{
    char name[17];
    std::size_t length = 0;
    if (!std::strncmp(entry, "cblas_", 6)) entry += 6;
    for (; length < 16 && *entry && *entry != '_'; ++entry) name[length++] = *entry >= 'a' ? *entry - 0x20 : *entry;
    while (length < 6 || length % 2) name[length++] = ' ';
    name[length] = 0;
    xerbla_(name, &parameter, length + count_zero);
}

// Reports of illegal arguments to the handler, under the names that it expects.
#include "blas/interface/call.hpp"

#include <cstring>

#include "include/vblas.h"

namespace blas {
namespace {

// The name of an entry in capitals: "cblas_sgemm_pack" is "SGEMMPACK", "sgemv_" is "SGEMV".
struct Name {
    char text[18];
    std::size_t length = 0;

    explicit Name(const char* entry)
    {
        if (!std::strncmp(entry, "cblas_", 6)) entry += 6;
        for (; length < 16 && *entry; ++entry)
            if (*entry != '_') append(*entry >= 'a' ? *entry - 0x20 : *entry);
    }
    void append(int character) { text[length++] = char(character); }
    void pass_on(int parameter)
    {
        text[length] = 0;  // for handlers in C; those in Fortran compare the whole length
        xerbla_(text, &parameter, length);
    }
};

}  // namespace

void report(const char* entry, int parameter)
{
    Name name(entry);
    while (name.length < 6 || name.length % 2) name.append(' ');
    name.pass_on(parameter);
}

void report_extension(const char* entry, int parameter, bool blank)
{
    Name name(entry);
    if (blank) name.append(' ');
    name.pass_on(parameter);
}

}  // namespace blas

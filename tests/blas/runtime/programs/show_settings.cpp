// Prints what the library read from the environment.
#include "blas/runtime/settings.hpp"

#include <cstdio>
#include <initializer_list>

int main()
{
    const auto& [verbose, byte_squares, s, d, c, z] = blas::settings;
    std::printf("%d", verbose);
    for (const auto& [p, q, r] : {s, d, c, z}) std::printf(" %ldx%ldx%ld", long(p), long(q), long(r));
}

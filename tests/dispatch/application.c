/* A program as a user writes it. What it prints must not depend on whether it is linked with the entry library or with the
 * libraries themselves. */
#include <stdio.h>

#include "vblas.h"

#ifdef OWN_XERBLA
int xerbla_(const char* routine, const int* parameter, size_t length)
{
    printf("my own report: %.*s %d\n", (int)length, routine, *parameter);
    return 0;
}
#endif

int main(void)
{
    VersionRecord version;
    printf("%d %s\n", VBLASGetVersion(&version), version.libraryVersion);

    const double z[] = {3, -4};
    printf("%g %d\n", dcabs1_(z), lsame_("n", "N"));

    const int parameter = 3;
    xerbla_("DGEMM ", &parameter, 6);
    return 0;
}

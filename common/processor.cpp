// Writes a warning when a library is loaded on a processor without scalable vectors: otherwise the first call would end the program with
// nothing but "Illegal instruction". The program goes on, for it may need other libraries only.
#include <asm/hwcap.h>
#include <dlfcn.h>
#include <sys/auxv.h>

#include <cstdio>

__attribute__((constructor)) static void check_processor()
{
    Dl_info self;
    if (getauxval(AT_HWCAP) & HWCAP_SVE || !dladdr(reinterpret_cast<void*>(check_processor), &self)) return;
    std::fprintf(stderr, "%s can't compute here: this processor has no scalable vectors (SVE)\n", self.dli_fname);
}

// Loading and unloading: the environment is read once, the pool gets its first chunk, and gives all of them back at the end.
#include "blas/runtime/settings.hpp"

#include <pthread.h>
#include <sys/auxv.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "blas/runtime/memory.hpp"

namespace blas {

constinit BlasEnvSettings settings;

namespace {

// Unset, without digits and ten characters or more all count as 0.
int read_env_int(const char* name)
{
    const char* const text = std::getenv(name);
    return text && std::strlen(text) < 10 ? int(std::strtol(text, nullptr, 10)) : 0;
}

void read_block_size(std::int64_t& size, const char* type, const char* letter, int multiple)
{
    char name[] = "?GEMM_?";
    name[0] = *type;
    name[6] = *letter;
    const int value = read_env_int(name);
    if (value <= 0) return;
    if (value % multiple == 0) size = value;
    else std::printf("The entered %s value is not a multiple of %d ! The default %s value is used. \n", name, multiple, name);
}

// Each packed block may take half of a chunk. Divided, not multiplied: the product of two sizes may not fit in 64 bits.
bool fits(std::int64_t a, std::int64_t b, int element_bytes) { return a <= std::int64_t(chunk_bytes) / (2 * element_bytes) / b; }

void read_blocking(GemmBlocking& blocking, const char* type, int multiple, int element_bytes)
{
    const GemmBlocking standard = blocking;
    auto& [p, q, r] = blocking;
    read_block_size(p, type, "P", multiple);
    read_block_size(q, type, "Q", multiple);
    read_block_size(r, type, "R", multiple);
    if (fits(p, q, element_bytes) && fits(p, r, element_bytes) && fits(q, r, element_bytes)) return;
    std::printf(
        "%sGEMM P*Q*2*sizeof(%s) or Q*R*2*sizeof(%s) or P*R*2*sizeof(%s) byte size is greater than %d"
        " which means the crash when in large scale ! \nUse the default %sGEMM PQR value. \n",
        type, type, type, type, int(chunk_bytes), type);
    blocking = standard;
}

void read_blas_environment()
{
    settings.verbose = read_env_int("BLAS_VERBOSE");
    constexpr unsigned long has_byte_squares = 1 << 9;  // HWCAP2_SVEI8MM, which older headers lack
    settings.byte_squares = getauxval(AT_HWCAP2) & has_byte_squares;
    read_blocking(settings.s, "S", 48, 4);
    read_blocking(settings.d, "D", 24, 8);
    read_blocking(settings.c, "C", 8, 8);
    read_blocking(settings.z, "Z", 8, 16);
}

__attribute__((constructor)) void blas_library_init()
{
    read_blas_environment();
    pthread_atfork(nullptr, nullptr, take_back_from_lost_threads);
    const WorkBlock first_chunk(settings.s.q * settings.s.r * sizeof(float));
}

__attribute__((destructor)) void blas_library_quit() { unmap_idle_chunks(); }

}  // namespace
}  // namespace blas

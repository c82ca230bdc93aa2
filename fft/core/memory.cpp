#include "fft/core/memory.hpp"

#ifdef HAS_MEMKIND
#include <memkind.h>
#endif
#include <pthread.h>
#include <unistd.h>

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace VFFT {
namespace {

// The number that a variable of the environment holds; 0 if it isn't there or far too long.
long setting(const char* name)
{
    const char* const value = std::getenv(name);
    return value && std::strlen(value) < 10 ? std::strtol(value, nullptr, 10) : 0;
}

// High-bandwidth memory is memkind's, which not every distribution has.
#ifdef HAS_MEMKIND
bool has_high_bandwidth() { return memkind_check_available(MEMKIND_HBW_PREFERRED) == 0; }  // else memkind ends the program
void* allocate_high_bandwidth(u64 bytes, bool cleared)
{
    void* block;
    if (memkind_posix_memalign(MEMKIND_HBW_PREFERRED, &block, 64, bytes) != 0) return nullptr;
    return cleared ? std::memset(block, 0, bytes) : block;
}
void release_high_bandwidth(void* block) { memkind_free(MEMKIND_HBW_PREFERRED, block); }
#else
bool has_high_bandwidth()
{
    std::fputs("ARX_FFT_USE_HBM has no effect: this library was built without memkind\n", stderr);
    return false;
}
void* allocate_high_bandwidth(u64, bool) { return nullptr; }
void release_high_bandwidth(void*) {}
#endif

// Whether all blocks come from high-bandwidth memory. That is decided once, when the library is loaded, so that a block goes
// back to where it came from.
constexpr bool has_setting = by_precision(false, true, true);
const bool high_bandwidth = [] {
    if constexpr (has_setting) {
        if (setting("ARX_FFT_NOT_USE_HBM") == 1)
            std::puts("'ARX_FFT_NOT_USE_HBM' has been deprecated, please use 'ARX_FFT_USE_HBM' instead.");
        return setting("ARX_FFT_USE_HBM") != 0 && has_high_bandwidth();
    }
    return false;
}();

void* allocate(u64 bytes, bool cleared)
{
    if constexpr (has_setting)
        if (high_bandwidth) return allocate_high_bandwidth(bytes, cleared);
    return cleared ? std::calloc(bytes, 1) : std::malloc(bytes);
}

void release(void* block)
{
    if constexpr (has_setting)
        if (high_bandwidth) return release_high_bandwidth(block);
    std::free(block);
}

constexpr u64 alignment = 64;
constexpr u64 overhead = alignment + sizeof(void*);  // room to move the block's start and to note where it was allocated

// Ends what a thread keeps. There may be too many keys: this one then stays as it is, and no thread keeps anything.
constinit pthread_key_t at_the_end = PTHREAD_KEYS_MAX;
const int made = pthread_key_create(&at_the_end, [](void* kept) {
    fft_internal_free(kept);
    ThreadMemory::own = {};
});

}  // namespace

void* fft_internal_malloc(u64 bytes, bool cleared)
{
    if (bytes > SIZE_MAX - overhead) return nullptr;
    void* const allocated = allocate(bytes + overhead, cleared);
    if (!allocated) return nullptr;
    const auto block = reinterpret_cast<void**>((reinterpret_cast<u64>(allocated) + overhead) & -alignment);
    block[-1] = allocated;
    return block;
}

void fft_internal_free(void* block)
{
    if (!block) return;
    void* const allocated = static_cast<void**>(block)[-1];
    const u64 distance = reinterpret_cast<u64>(block) - reinterpret_cast<u64>(allocated);
    if (distance >= sizeof(void*) && distance <= overhead) release(allocated);
}

bool fft_has_memory(u64 bytes)
{
    static const u64 all = u64(sysconf(_SC_PHYS_PAGES)) * u64(sysconf(_SC_PAGESIZE));
    return bytes <= all;
}

constinit thread_local ThreadMemory ThreadMemory::own;

void* ThreadMemory::take_first(u64 bytes)
{
    if (end) return nullptr;
    constexpr u64 kept = 1 << 20;
    const auto block = static_cast<char*>(fft_internal_malloc(kept, false));
    if (!block || pthread_setspecific(at_the_end, block) != 0) return fft_internal_free(block), nullptr;
    free = block, end = block + kept;
    return take(bytes);
}

}  // namespace VFFT

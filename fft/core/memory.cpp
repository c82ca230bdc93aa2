#include "fft/core/memory.hpp"

#include <cstdlib>

namespace VFFT {
namespace {

constexpr u64 alignment = 64;
constexpr u64 overhead = alignment + sizeof(void*);  // room to move the block's start and to note where it was allocated

}  // namespace

void* fft_internal_malloc(u64 bytes)
{
    if (bytes > SIZE_MAX - overhead) return nullptr;
    void* const allocated = std::calloc(bytes + overhead, 1);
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
    if (distance >= sizeof(void*) && distance <= overhead) std::free(allocated);
}

}  // namespace VFFT

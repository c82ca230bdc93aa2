// Aligned memory for plans, their tables and their work buffers, and for the arrays of callers.
#pragma once
#include <utility>

#include "fft/prec.hpp"

namespace VFFT {

// A block that starts at a multiple of 64 bytes, zero-filled unless told otherwise, or null.
void* fft_internal_malloc(u64 bytes, bool cleared = true);

// Releases such a block. Null and pointers from elsewhere are ignored.
void fft_internal_free(void* block);

// Whether the machine has so much memory at all. A system may promise more than that, and end the program that uses it.
bool fft_has_memory(u64 bytes);

// Work memory that a thread keeps until it ends. Its executions take some and give it back like a stack. Threads that run one plan thus
// write nothing that the others read: to wait for each other's cache lines takes longer than a transform of 200 points.
class ThreadMemory
{
public:
    static constinit thread_local ThreadMemory own;

    // Memory that starts at a multiple of 64 bytes and isn't cleared. Null: it is more than half of what is left, which stays for
    // executions within this one.
    void* take(u64 bytes)
    {
        if (bytes > u64(end - free) / 2) return take_first(bytes);
        return std::exchange(free, free + (bytes + 63) / 64 * 64);
    }
    void give_back(void* taken) { free = static_cast<char*>(taken); }

private:
    void* take_first(u64 bytes);  // null, unless nothing was taken before

    char *free = nullptr, *end = nullptr;
};

}  // namespace VFFT

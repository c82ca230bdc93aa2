// Aligned memory for plans, their tables and their work buffers, and for the arrays of callers.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

// A zero-filled block that starts at a multiple of 64 bytes, or null.
void* fft_internal_malloc(u64 bytes);

// Releases such a block. Null and pointers from elsewhere are ignored.
void fft_internal_free(void* block);

// Whether the machine has so much memory at all. A system may promise more than that, and end the program that uses it.
bool fft_has_memory(u64 bytes);

}  // namespace VFFT

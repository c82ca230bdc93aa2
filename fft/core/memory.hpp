// Aligned memory for plans, their tables and their work buffers, and for the arrays of callers.
#pragma once
#include "fft/core/prec.hpp"

namespace VFFT {

// A zero-filled block that starts at a multiple of 64 bytes, or null.
void* fft_internal_malloc(u64 bytes);

// Releases such a block. Null and pointers from elsewhere are ignored.
void fft_internal_free(void* block);

}  // namespace VFFT

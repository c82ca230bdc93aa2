// What the interface offers beside transforms: versions, and memory that is aligned for them.
#include "common/version_record.hpp"
#include "fft/core/memory.hpp"
#include "include/vfft.h"

using namespace VFFT;

int VFFTGetVersion(VersionRecord* record) { return fill_version_record(record, "lumenar-arx-fft"); }

const char VFFT_EXPORT(version)[50] = "fft version: 2.0.2.B001";

void* VFFT_EXPORT(malloc)(size_t bytes) { return fft_internal_malloc(bytes); }
void VFFT_EXPORT(free)(void* block) { fft_internal_free(block); }
void VFFT_EXPORT(cleanup)(void) {}

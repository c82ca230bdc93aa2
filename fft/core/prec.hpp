// The three precisions: this file alone knows which one is being compiled. VFFT_BITS is 64, 32 or 16.
//
// Everything internal lives in namespace VFFT, which is another one in each precision, so that a program can hold all three.
#pragma once
#include <cstdint>

#if VFFT_BITS == 64
#define VFFT vfft64
#define VFFT_EXPORT(name) arx_fft_##name
#elif VFFT_BITS == 32
#define VFFT vfft32
#define VFFT_EXPORT(name) arx_fftf_##name
#elif VFFT_BITS == 16
#define VFFT vfft16
#define VFFT_EXPORT(name) arx_ffth_##name
#else
#error "VFFT_BITS must be 64, 32 or 16"
#endif

namespace VFFT {

using i64 = std::int64_t;
using u64 = std::uint64_t;
using u32 = std::uint32_t;

#if VFFT_BITS == 64
using Real = double;
constexpr int group = 2;  // neighbouring transforms that the batched codelets do at once, whatever the vector length
constexpr bool has_neon_codelets = true;
#elif VFFT_BITS == 32
using Real = float;
constexpr int group = 8;
constexpr bool has_neon_codelets = true;
#else
using Real = __fp16;
constexpr int group = 16;
constexpr bool has_neon_codelets = false;
#endif

struct Cpx {
    Real re, im;
};

}  // namespace VFFT

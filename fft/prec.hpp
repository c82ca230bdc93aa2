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
using Wide = double;
#elif VFFT_BITS == 32
using Real = float;
using Wide = float;
#else
using Real = __fp16;
using Wide = float;  // where a result shall be rounded to half precision only once, or would leave its range on the way
#endif

template <class T> constexpr T by_precision(T in_double, T in_single, T in_half)
{
    return VFFT_BITS == 64 ? in_double : VFFT_BITS == 32 ? in_single : in_half;
}

constexpr int group = by_precision(2, 8, 16);    // neighbouring transforms that batched codelets do at once, whatever the vector length
constexpr int max_rank = by_precision(4, 3, 3);  // of a transform, and of the loops around it
constexpr bool has_neon_codelets = by_precision(true, true, false);
constexpr bool has_scaled_codelets = by_precision(false, false, true);

struct Cpx {
    Real re, im;
};

}  // namespace VFFT

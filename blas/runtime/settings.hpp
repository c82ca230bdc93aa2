// What the environment and the processor set when the library is loaded; only read afterwards.
#pragma once
#include <cstdint>

#include "blas/types.hpp"

namespace blas {

// How a level-3 product is cut: P rows of op(A), a depth of Q, R columns of op(B). The packed blocks P x Q and Q x R may each
// have half of chunk_bytes, and so a little more than usable_bytes together: ask for the size that they really need.
struct GemmBlocking {
    std::int64_t p, q, r;
};

struct BlasEnvSettings {
    std::int32_t verbose = 0;   // BLAS_VERBOSE: 1 names every call, 2 and more also shows its sizes and its time
    bool byte_squares = false;  // the processor multiplies squares of bytes
    GemmBlocking s{192, 576, 8160}, d{312, 216, 4104}, c{128, 512, 4096}, z{144, 208, 4096};
};
extern __attribute__((visibility("hidden"))) BlasEnvSettings settings;  // hidden: read without a look-up

inline std::int32_t blas_verbose_level() { return settings.verbose; }

template <class T> const GemmBlocking& blocking();  // of an element type
template <> inline const GemmBlocking& blocking<float>() { return settings.s; }
template <> inline const GemmBlocking& blocking<double>() { return settings.d; }
template <> inline const GemmBlocking& blocking<Complex<float>>() { return settings.c; }
template <> inline const GemmBlocking& blocking<Complex<double>>() { return settings.z; }

// Those of halves and bf16 numbers are fixed, by the bytes that an element takes in a packed block.
inline constexpr GemmBlocking two_bytes{192, 1024, 4128}, four_bytes{96, 1024, 4128}, eight_bytes{64, 1024, 2048};
template <> inline const GemmBlocking& blocking<Fp16>() { return two_bytes; }
template <> inline const GemmBlocking& blocking<Bf16>() { return four_bytes; }
template <> inline const GemmBlocking& blocking<Complex<Fp16>>() { return four_bytes; }
template <> inline const GemmBlocking& blocking<Complex<Bf16>>() { return eight_bytes; }

}  // namespace blas

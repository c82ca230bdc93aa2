// What is asked about whole numbers: whether a product is the size of an array, their prime factors, and powers modulo a prime.
#pragma once
#include <span>

#include "fft/prec.hpp"

namespace VFFT {

// Lengths, strides and offsets are products of what callers give. This product is cut at a bound that no array reaches, so that
// sums of a few products don't overflow.
constexpr i64 too_far = i64(1) << 56;
inline i64 multiply(i64 a, i64 b) { return __int128(a) * b < too_far ? a * b : too_far; }

constexpr std::uint8_t primes_with_codelets[] = {2, 3, 5, 7, 11, 13, 17, 19, 23, 29, 31, 37};

// What is left of n after all divisions by these radices.
u64 fft_strip_factors(u64 n, std::span<const std::uint8_t> radices);

bool fft_has_large_prime_factor(u64 n);  // one above 37: there are no codelets for it
bool fft_is_prime(u64 n);                // 0 and 1 count as prime
constexpr bool fft_is_power_of_two(u64 n) { return (n & (n - 1)) == 0; }

// The smallest number whose powers modulo a prime p are all numbers from 1 to p-1, and products modulo p.
i64 fft_find_root(i64 p);
inline i64 multiply_modulo(i64 a, i64 b, i64 p) { return p <= u32(-1) ? u64(a) * u64(b) % u64(p) : i64(__int128(a) * b % p); }

}  // namespace VFFT

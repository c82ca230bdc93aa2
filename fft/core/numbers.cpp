#include "fft/core/numbers.hpp"

namespace VFFT {

u64 fft_strip_factors(u64 n, std::span<const std::uint8_t> radices)
{
    for (u64 before = 0; n != before && n;) {
        before = n;
        for (const u64 radix : radices)
            if (n % radix == 0) n /= radix;
    }
    return n;
}

bool fft_has_large_prime_factor(u64 n) { return fft_strip_factors(n, primes_with_codelets) > 1; }

bool fft_is_prime(u64 n)
{
    if (n > 3 && n % 2 == 0) return false;
    for (u64 divisor = 3; divisor <= n / divisor; divisor += 2)
        if (n % divisor == 0) return false;
    return true;
}

i64 fft_find_root(i64 p)
{
    const auto power = [=](i64 a, i64 exponent) {
        i64 result = 1;
        for (; exponent; exponent /= 2, a = multiply_modulo(a, a, p))
            if (exponent % 2) result = multiply_modulo(result, a, p);
        return result;
    };
    // A number has p-1 different powers if none of those is 1 whose exponent is p-1 over one of its prime factors.
    const auto generates = [&](i64 a) {
        i64 rest = p - 1;
        for (i64 factor = 2; rest > 1; ++factor) {
            if (factor > rest / factor) factor = rest;
            if (rest % factor) continue;
            if (power(a, (p - 1) / factor) == 1) return false;
            while (rest % factor == 0) rest /= factor;
        }
        return true;
    };
    i64 root = 2;
    while (!generates(root)) ++root;
    return root;
}

}  // namespace VFFT

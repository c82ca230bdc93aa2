// The codelets of single contiguous real transforms, and where they are worth while.
#include <arm_sve.h>

#include "fft/codelets/real/lanes.hpp"
#include "fft/codelets/real/real_codelets.hpp"

namespace VFFT {
namespace {

template <int N> void forward_codelet(const FftPlan&, const void* in, void* out)
{
    transform_forward<N>(static_cast<const Real*>(in), static_cast<Real*>(out));
}
template <int N> void backward_codelet(const FftPlan&, const void* in, void* out)
{
    transform_backward<N>(static_cast<const Real*>(in), static_cast<Real*>(out));
}

// The longest transforms that are faster here than as chains of stages, by cycles. Chains gain more from long vectors: there is a length
// for those of 128, of 256 and of at least 512 bits. Processors with 256 bits do twice as many vectors of 128 bits at once.
struct Longest {
    int by_vector[3];
};
constexpr Longest with_all_lanes = by_precision<Longest>({{64, 64, 40}}, {{128, 128, 52}}, {{44, 44, 44}});
constexpr Longest with_half_the_lanes = by_precision<Longest>({{64, 64, 40}}, {{62, 40, 26}}, {{26, 26, 26}});
constexpr Longest twice_a_large_prime = {{74, 74, 46}};

constexpr bool is_twice_a_large_prime(int n)
{
    for (const int prime : {17, 19, 23, 29, 31, 37})
        if (n == 2 * prime) return true;
    return false;
}

// Sequences of 25 or 27 samples have no butterfly.
constexpr bool is_worth_while(int n, int vector)
{
    const Longest& longest = is_twice_a_large_prime(n) ? twice_a_large_prime : n % 4 ? with_half_the_lanes : with_all_lanes;
    return n <= longest.by_vector[vector] && n % 25 && n % 27;
}

struct Codelets {
    SingleRealCodelet forward[65] = {}, backward[65] = {};  // by half the length
};
template <int Half> constexpr void add(Codelets& codelets)
{
    if constexpr (is_worth_while(2 * Half, 0))
        codelets.forward[Half] = forward_codelet<2 * Half>, codelets.backward[Half] = backward_codelet<2 * Half>;
}
template <int... I> constexpr Codelets table(std::integer_sequence<int, I...>)
{
    Codelets codelets;
    (add<I + 1>(codelets), ...);
    return codelets;
}
constexpr Codelets codelets = table(std::make_integer_sequence<int, 64>());

}  // namespace

SingleRealCodelet find_single_real_codelet(i64 n, i64 sign)
{
    const int vector = svcntb() <= 16 ? 0 : svcntb() <= 32 ? 1 : 2;
    if (n < 2 || n > 128 || n % 2 || !is_worth_while(n, vector)) return nullptr;
    return (sign == -1 ? codelets.forward : codelets.backward)[n / 2];
}

bool pays_to_interleave(i64 n, i64 sign)
{
    const i64 longest_odd_by_128_bits = by_precision<i64>(sign > 0 ? 45 : 0, 37, 190);
    const i64 longest_by_128_bits = n % 2 ? longest_odd_by_128_bits : by_precision(0, 37, 100);
    constexpr bool halves = sizeof(Real) == 2;  // whose codelets use a part of the lanes only
    const u64 bytes = svcntb();
    if (!halves && bytes <= 32 && find_single_real_codelet(n, -1)) return false;
    return n <= (bytes <= 16 ? longest_by_128_bits : longest_interleaved);
}

}  // namespace VFFT

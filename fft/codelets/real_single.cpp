// The codelets of single contiguous real transforms, and where they are worth while.
#include <arm_sve.h>

#include "fft/codelets/real_codelets.hpp"
#include "fft/codelets/real_lanes.hpp"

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

// Longer transforms are faster as chains of stages, which gain more from long vectors; so are those that fill only half of the lanes
// here. The lengths are those for vectors of 128, 256 and at least 512 bits.
struct Longest {
    int by_vector[3];
};
constexpr Longest with_all_lanes = by_precision<Longest>({64, 48, 40}, {128, 64, 52}, {44, 44, 44});
constexpr Longest with_half_the_lanes = by_precision<Longest>(with_all_lanes, {62, 26, 26}, {26, 26, 26});
constexpr int longest(int n, int vector) { return (n % 4 ? with_half_the_lanes : with_all_lanes).by_vector[vector]; }

// These primes cost chains more.
constexpr bool has_large_factor(int n) { return n % 17 == 0 || n % 19 == 0 || n % 23 == 0 || n % 29 == 0 || n % 31 == 0 || n % 37 == 0; }

struct Codelets {
    SingleRealCodelet forward[65] = {}, backward[65] = {};  // by half the length
};
template <int Half> constexpr void add(Codelets& codelets)
{
    constexpr int n = 2 * Half, most = n % 4 ? 74 : by_precision(64, 128, 128);
    if constexpr ((n <= longest(n, 0) && n % 25 && n % 27) || (n <= most && has_large_factor(n)))
        codelets.forward[Half] = forward_codelet<n>, codelets.backward[Half] = backward_codelet<n>;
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
    if (n < 2 || n > 128 || n % 2 || (n > longest(n, vector) && !has_large_factor(n))) return nullptr;
    return (sign == -1 ? codelets.forward : codelets.backward)[n / 2];
}

}  // namespace VFFT

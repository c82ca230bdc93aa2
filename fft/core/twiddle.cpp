#include "fft/core/twiddle.hpp"

#include <bit>
#include <cmath>

namespace VFFT {
namespace {

// The root after index/4n of a turn.
Cpx compute_root(i64 index, i64 n)
{
    constexpr double two_pi = 6.283185307179586;
    const double angle = Real(double(index) * two_pi / double(4 * n));  // rounded to the precision of the transform
    return {Real(std::cos(angle)), Real(std::sin(angle))};
}

}  // namespace

Cpx fft_twiddle_exact(i64 k, u64 n)
{
    return Roots::by_symmetry(k % i64(n), n, [n](i64 index) { return compute_root(index, n); });
}

Roots::Roots(u64 n) : n(n), shift(std::countr_zero(n | 4)), eighth(nullptr)
{
    const i64 last = this->n / 2 >> shift;
    eighth = static_cast<Cpx*>(fft_internal_malloc((last + 1) * sizeof(Cpx)));
    for (i64 i = 0; eighth && i <= last; ++i) eighth[i] = compute_root(i << shift, this->n);
}

void twiddles(Cpx* table, const Roots& roots, u64 radix, u64 l, u64 m, i64 sign, u64 width)
{
    if (width == 0) width = l;
    const u64 legs = radix - 1, in_blocks = l / width * width;
    for (u64 j = 0; j < l; ++j) {
        const u64 first = j < in_blocks ? j / width * width * legs + j % width : j * legs, distance = j < in_blocks ? width : 1;
        for (u64 p = 0; p < legs; ++p) table[first + p * distance] = roots(sign * i64((p + 1) * j * m));
    }
}

void fft_twiddles_real_half(Cpx* table, u64 n)
{
    const Roots roots(2 * n);
    u64 t = 0;
    do {
        ++t;
        table[t - 1] = roots(-i64(t));
    } while (2 * t < n);
}

}  // namespace VFFT

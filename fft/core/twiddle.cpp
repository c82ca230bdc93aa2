#include "fft/core/twiddle.hpp"

#include <bit>
#include <cmath>
#include <cstdlib>
#include <new>

#include "simd/registers.hpp"

namespace VFFT {
namespace {

// The root after index/4n of a turn.
Cpx compute_root(i64 index, i64 n)
{
    constexpr double two_pi = 6.283185307179586;
    const double angle = Real(double(index) * two_pi / double(4 * n));  // rounded to the precision of the transform
    return {Real(std::cos(angle)), Real(std::sin(angle))};
}

// The root in the first octant gives one in each of the four of the first half turn: after or before this many quarters.
Cpx turned(Cpx root, int octant)
{
    const auto [re, im] = root;
    return octant == 0 ? root : octant == 1 ? Cpx{im, re} : octant == 2 ? Cpx{Real(-im), re} : Cpx{Real(-re), im};
}
constexpr int quarters(int octant) { return (octant + 1) / 2; }

}  // namespace

// The index is reduced while it is a whole number: to the first half turn and to the first octant, where sine and cosine are most
// accurate.
Cpx fft_twiddle_exact(i64 k, u64 turn)
{
    const i64 n = turn;
    i64 index = 4 * (k % n);
    if (index < 0) index += 4 * n;
    const bool mirrored = index > 2 * n;
    if (mirrored) index = 4 * n - index;
    const int octant = 2 * index > 3 * n ? 3 : index > n ? 2 : 2 * index > n ? 1 : 0;
    const i64 distance = index - quarters(octant) * n;
    const Cpx root = turned(compute_root(std::abs(distance), n), octant);
    return {root.re, mirrored ? Real(-root.im) : root.im};
}

// The first octant lies after the whole turn, which is filled from both ends.
Roots::Roots(u64 turn) : n(turn)
{
    const int shift = std::countr_zero(turn | 4);  // indices are multiples of 1, 2 or 4
    const u64 in_octant = (turn / 2 >> shift) + 1;
    root.reset(new (std::nothrow) Cpx[turn + 1 + in_octant]);
    if (!root) return;
    Cpx *const all = root.get(), *const first = all + turn + 1;
    for (u64 i = 0; i < in_octant; ++i) first[i] = compute_root(i << shift, n);
    Cpx *up = all, *down = all + turn;
    unroll<4>([&](auto octant) INLINED {
        const i64 distance = 4 * (up - all) - quarters(octant) * n, step = octant % 2 ? -4 : 4;
        const Cpx* const last = all + (octant + 1) * turn / 8;
        for (i64 i = std::abs(distance) >> shift; up <= last; i += step >> shift) {
            const Cpx root = turned(first[i], octant);
            *down-- = {root.re, Real(-root.im)};
            *up++ = root;
        }
    });
    all[turn] = all[0];
}

void Roots::copy(i64 step, u64 count, Cpx* to, u64 distance) const
{
    if (!root)
        for (u64 k = 1; k <= count; ++k, to += distance) *to = fft_twiddle_exact(i64(k) * step, n);
    else
        for (const Cpx* from = root.get() + (step < 0 ? n : 0); count > 0; --count, to += distance) *to = *(from += step);
}

void twiddles(Cpx* table, const Roots& roots, u64 radix, u64 l, u64 m, i64 sign, u64 width)
{
    if (width == 0) width = l;
    const u64 legs = radix - 1, in_blocks = l / width * width;
    for (u64 j = 0; j < l; ++j) {
        const u64 first = j < in_blocks ? j / width * width * legs + j % width : j * legs, distance = j < in_blocks ? width : 1;
        roots.copy(sign * i64(j * m), legs, table + first, distance);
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

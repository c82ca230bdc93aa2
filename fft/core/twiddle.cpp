#include "fft/core/twiddle.hpp"

#include <cmath>
#include <utility>

namespace VFFT {

// The index is reduced while it is a whole number: to the first half turn, then to the first quarter and at last to the first
// octant, where sine and cosine are most accurate.
Cpx fft_twiddle_exact(i64 k, u64 n)
{
    const i64 turn = 4 * i64(n);
    i64 index = 4 * (k % i64(n));
    if (index < 0) index += turn;
    const bool mirrored = turn - index < index;
    if (mirrored) index = turn - index;
    const bool rotated = index > i64(n);
    if (rotated) index -= i64(n);
    const bool complement = i64(n) - index < index;
    if (complement) index = i64(n) - index;

    constexpr double two_pi = 6.283185307179586;
    const double angle = Real(double(index) * two_pi / double(turn));  // rounded to the precision of the transform
    double re = std::cos(angle), im = std::sin(angle);
    if (complement) std::swap(re, im);
    if (rotated) re = -std::exchange(im, re);
    if (mirrored) im = -im;
    return {Real(re), Real(im)};
}

void twiddles(Cpx* table, u64 n, u64 radix, u64 l, u64 m, i64 sign, u64 width)
{
    if (width == 0) width = l;
    const u64 legs = radix - 1, in_blocks = l / width * width;
    for (u64 j = 0; j < l; ++j)
        for (u64 p = 0; p < legs; ++p) {
            const u64 place = j < in_blocks ? j / width * width * legs + p * width + j % width : j * legs + p;
            table[place] = fft_twiddle_exact(sign * i64((p + 1) * j * m), n);
        }
}

void fft_twiddles_real_half(Cpx* table, u64 n)
{
    u64 t = 0;
    do {
        ++t;
        table[t - 1] = fft_twiddle_exact(-i64(t), 2 * n);
    } while (2 * t < n);
}

}  // namespace VFFT

// Twiddle factors: the roots of unity that stages multiply by. All are made at planning; executors call no sine.
#pragma once
#include <utility>

#include "fft/core/memory.hpp"

namespace VFFT {

// exp(2 pi i k / n), exact by symmetry: factors that mirror each other are equal but for signs.
Cpx fft_twiddle_exact(i64 k, u64 n);

// The same for many k, each less than a turn: sines and cosines are computed once, for an eighth of a turn.
class Roots
{
public:
    explicit Roots(u64 n);
    ~Roots() { fft_internal_free(eighth); }
    Roots(const Roots&) = delete;

    Cpx operator()(i64 k) const
    {
        if (!eighth) return fft_twiddle_exact(k, n);  // there was no memory
        return by_symmetry(k, n, [this](i64 index) { return eighth[index >> shift]; });
    }

    // The index is reduced while it is a whole number: to the first half turn, then to the first quarter and at last to the first
    // octant, where sine and cosine are most accurate. There first(index) is the root after so many parts of 4n.
    template <class First> static Cpx by_symmetry(i64 k, i64 n, First first)
    {
        const i64 turn = 4 * n;
        i64 index = 4 * k;
        if (index < 0) index += turn;
        const bool mirrored = turn - index < index;
        if (mirrored) index = turn - index;
        const bool rotated = index > n;
        if (rotated) index -= n;
        const bool complement = n - index < index;
        if (complement) index = n - index;

        auto [re, im] = first(index);
        if (complement) std::swap(re, im);
        if (rotated) re = -std::exchange(im, re);
        if (mirrored) im = -im;
        return {re, im};
    }

private:
    const i64 n;
    int shift;  // indices are multiples of 1, 2 or 4
    Cpx* eighth;
};

// The factors t(j, p) = exp(sign * 2 pi i * p*j*m / n) of a stage, for columns j < l and inputs 0 < p < radix; n = radix*l*m.
// Columns lie in blocks of `width`, leg by leg inside a block, and those behind the last whole block one by one. A width of
// 0 makes one block of all columns.
void twiddles(Cpx* table, const Roots& roots, u64 radix, u64 l, u64 m, i64 sign, u64 width);

// For a real transform of length 2n: exp(-pi i t / n) for t = 1 to ceil(n/2), at least one.
void fft_twiddles_real_half(Cpx* table, u64 n);

}  // namespace VFFT

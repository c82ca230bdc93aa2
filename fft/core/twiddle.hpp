// Twiddle factors: the roots of unity that stages multiply by. All are made at planning; executors call no sine.
#pragma once
#include <memory>

#include "fft/core/memory.hpp"

namespace VFFT {

// exp(2 pi i k / n), exact by symmetry: factors that mirror each other are equal but for signs.
Cpx fft_twiddle_exact(i64 k, u64 n);

// The same for many k, each less than a turn: sines and cosines are computed once, for an eighth of a turn.
class Roots
{
public:
    explicit Roots(u64 n);

    Cpx operator()(i64 k) const
    {
        if (!root) return fft_twiddle_exact(k, n);  // there was no memory
        return root[k < 0 ? k + n : k];
    }

    // Those for k = step, 2*step, ..., count*step, with some distance between them.
    void copy(i64 step, u64 count, Cpx* to, u64 distance) const;

private:
    const i64 n;
    std::unique_ptr<Cpx[]> root;
};

// The factors t(j, p) = exp(sign * 2 pi i * p*j*m / n) of a stage, for columns j < l and inputs 0 < p < radix; n = radix*l*m.
// Columns lie in blocks of `width`, leg by leg inside a block, and those after the last whole block one by one. A width of
// 0 makes one block of all columns.
void twiddles(Cpx* table, const Roots& roots, u64 radix, u64 l, u64 m, i64 sign, u64 width);

// For a real transform of length 2n: exp(-pi i t / n) for t = 1 to ceil(n/2), at least one.
void fft_twiddles_real_half(Cpx* table, u64 n);

}  // namespace VFFT

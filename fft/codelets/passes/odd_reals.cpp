#include "fft/codelets/passes/odd_reals.hpp"

#include "fft/codelets/passes/blocks.hpp"

namespace VFFT {
namespace {

using B = Blocks<Wide>;
using V = B::V;

// What is multiplied by the cosines and by the sines of each j, and zeros after them.
struct Parts {
    static constexpr i64 room = OddReals::longest / 2 + OddReals::beyond;
    alignas(64) Wide even[room], odd[room];
};

// Sums for N vectors of numbers from k on, `first` among those of cosines. Each has two chains, which wait for one another less.
template <int N, class Put> INLINE void add_up(const OddReals& reals, i64 k, Wide first, const Parts& parts, Put put)
{
    constexpr int quad = Sve<Wide>::quad;
    const i64 row = reals.row();
    registers<V, 4 * N>([&](auto sums) INLINED {
        unroll<4 * N>([&](auto i) INLINED { sums[i] = B::dup(i < N ? first : 0); });
        const Wide* factors = reals.factors + k;
        for (i64 j = 0; j < reals.half; j += quad) {
            const V even = svld1rq(B::all(), parts.even + j), odd = svld1rq(B::all(), parts.odd + j);
            unroll<quad>([&](auto i) INLINED {
                const auto cosines = sums.template part<i % 2 * 2 * N, N>(), sines = sums.template part<i % 2 * 2 * N + N, N>();
                unroll<N>([&](auto v) INLINED { cosines[v] = svmla_lane(cosines[v], svld1_vnum(B::all(), factors, v), even, i); });
                unroll<N>([&](auto v) INLINED { sines[v] = svmla_lane(sines[v], svld1_vnum(B::all(), factors + row, v), odd, i); });
                factors += 2 * row;
            });
        }
        unroll<N>([&](auto v) INLINED {
            const i64 at = k + v * B::size();
            put(at, std::min(reals.half - at, B::size()), B::add(sums[v], sums[2 * N + v]), B::add(sums[N + v], sums[3 * N + v]));
        });
    });
}

// The same for all numbers: put(k, count, sums of cosines, sums of sines) gets those from 1 + k on.
template <class Put> INLINE void add_up_all(const OddReals& reals, Wide first, const Parts& parts, Put put)
{
    constexpr int most = 4;  // vectors whose chains fit the registers
    i64 k = 0, vectors = (reals.half + B::size() - 1) / B::size();
    for (; vectors > most; vectors -= most, k += most * B::size()) add_up<most>(reals, k, first, parts, put);
    unroll<most>([&](auto v) INLINED {
        if (vectors == v + 1) add_up<v + 1>(reals, k, first, parts, put);
    });
}

}  // namespace

void OddReals::to_spectrum(const Real* x, Cpx* spectrum) const
{
    const Real* const last = x + 2 * half;
    Parts parts;
    V total = B::dup(0);
    B::each(0, half - 1, [&](i64 j, i64 count) INLINED {
        const V a = B::read(x + 1 + j, count), b = B::read_back(last - j, count), even = B::add(a, b);
        svst1(B::all(), parts.even + j, even);
        svst1(B::all(), parts.odd + j, B::sub(b, a));
        total = B::add(total, even);
    });
    const Wide first = x[0];
    add_up_all(*this, first, parts, [&](i64 k, i64 count, V re, V im) INLINED { B::write(spectrum + 1 + k, count, re, im); });
    spectrum[0] = {Real(first + svaddv(B::all(), total)), 0};
}

void OddReals::from_spectrum(const Cpx* spectrum, Real* x) const
{
    Real* const last = x + 2 * half;
    Parts parts;
    V total = B::dup(0);
    B::each(0, half - 1, [&](i64 k, i64 count) INLINED {
        V re, im;
        B::read(spectrum + 1 + k, count, re, im);
        re = B::add(re, re);
        svst1(B::all(), parts.even + k, re);
        svst1(B::all(), parts.odd + k, B::add(im, im));
        total = B::add(total, re);
    });
    const Wide first = spectrum[0].re;
    add_up_all(*this, first, parts, [&](i64 j, i64 count, V even, V odd) INLINED {
        B::write(x + 1 + j, count, B::sub(even, odd)), B::write_back(last - j, count, B::add(even, odd));
    });
    x[0] = Real(first + svaddv(B::all(), total));
}

}  // namespace VFFT

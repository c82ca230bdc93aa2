#include "fft/codelets/passes/odd_length.hpp"

#include "fft/codelets/passes/places.hpp"

namespace VFFT {
namespace {

// Adds the products of a group of numbers x with their rows of factors to N vectors of real and of imaginary parts.
template <int N, class Parts> INLINE void add_rows(const Cpx* x, const Real*& factors, i64 row, Parts re, Parts im)
{
    constexpr int quad = Sve<Real>::quad, in_quad = quad / 2;  // parts and numbers that one register repeats
    unroll<OddLength::group / in_quad>([&](auto q) INLINED {
        const Vector numbers = svld1rq(Sve<Real>::all(), &x->re + q * quad);
        unroll<in_quad>([&](auto i) INLINED {
            unroll<N>([&](auto k) INLINED {
                const Vector factor = svld1_vnum(Sve<Real>::all(), factors, k);
                re[k] = svmla_lane(re[k], factor, numbers, 2 * i);
                im[k] = svmla_lane(im[k], factor, numbers, 2 * i + 1);
            });
            factors += row;
        });
    });
}

// Elements k and n-k of the result, for N vectors of numbers k from `first` on. Halves lose digits where many are added to one sum: there
// the chains begin anew after some rows, and `before` takes what they had.
template <int N> void transform_some(const OddLength& odd, i64 first, const Cpx* sums, const Cpx* differences, Cpx element0, Cpx* out)
{
    const svbool_t all = Sve<Real>::all();
    const i64 lanes = Sve<Real>::lanes(), row = odd.half + 1;
    constexpr i64 longest_chain = 16;
    constexpr int kept = by_precision(0, 0, 4 * N);
    registers<Vector, 4 * N + kept>([&](auto chains) INLINED {
        const auto re = chains.template part<0, N>(), im = chains.template part<N, N>();
        const auto sine_re = chains.template part<2 * N, N>(), sine_im = chains.template part<3 * N, N>();
        const auto before = chains.template part<4 * N, kept>();
        unroll<N>([&](auto k) INLINED {
            re[k] = Sve<Real>::dup(element0.re), im[k] = Sve<Real>::dup(element0.im);
            sine_re[k] = sine_im[k] = Sve<Real>::zero();
        });
        unroll<kept>([&](auto k) INLINED { before[k] = Sve<Real>::zero(); });
        const Real* factors = odd.factors + first;
        for (i64 j = 0; j < odd.half; j += OddLength::group) {
            if (kept && j && j % longest_chain == 0)
                unroll<kept>([&](auto k) INLINED { before[k] = svadd_x(all, before[k], chains[k]), chains[k] = Sve<Real>::zero(); });
            add_rows<N>(sums + j, factors, row, re, im);
            add_rows<N>(differences + j, factors, row, sine_re, sine_im);
        }
        unroll<kept>([&](auto k) INLINED { chains[k] = svadd_x(all, before[k], chains[k]); });
        unroll<N>([&](auto k) INLINED {
            const i64 t = 2 * (first + k * lanes);
            const auto put = [&](const Place* places, Vector x, Vector y) INLINED {
                const svbool_t low = Sve<Real>::below(t, 2 * row), high = Sve<Real>::below(t + lanes, 2 * row);
                scatter(low, out, load_places(low, places, t), svzip1(x, y));
                scatter(high, out, load_places(high, places, t + lanes), svzip2(x, y));
            };
            put(odd.places, svsub_x(all, re[k], sine_im[k]), svadd_x(all, im[k], sine_re[k]));
            put(odd.mirrored, svadd_x(all, re[k], sine_im[k]), svsub_x(all, im[k], sine_re[k]));
        });
    });
}

}  // namespace

void OddLength::transform(const Cpx* in, Cpx* out, Cpx* work) const
{
    const i64 lanes = Sve<Real>::lanes();
    const Cpx element0 = in[0];
    Cpx *const sums = work, *const differences = work + rows();
    for (i64 t = 0; t < 2 * rows(); t += lanes) {
        const svbool_t active = Sve<Real>::below(t, 2 * half), filled = Sve<Real>::below(t, 2 * rows());
        const Vector x = gather(active, in, load_places(active, places + 1, t)),
                     y = gather(active, in, load_places(active, mirrored + 1, t));
        svst1(filled, &sums->re + t, svadd_x(filled, x, y));
        svst1(filled, &differences->re + t, svsub_x(filled, x, y));
    }
    constexpr int most = 6;  // vectors whose chains fit the registers
    i64 first = 0, vectors = (half + lanes) / lanes;
    for (; vectors > most; vectors -= most, first += most * lanes) transform_some<most>(*this, first, sums, differences, element0, out);
    unroll<most>([&](auto k) {
        if (vectors == k + 1) transform_some<k + 1>(*this, first, sums, differences, element0, out);
    });
}

}  // namespace VFFT

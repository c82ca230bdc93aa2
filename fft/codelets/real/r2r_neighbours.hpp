// Transforms between reals side by side: a vector holds one element of as many neighbours as it has lanes, at any vector length.
#include "simd/complex_sve.hpp"  // first: the transforms are written with its names

#include "fft/codelets/passes/blocks.hpp"
#include "fft/codelets/real/r2r_transforms.hpp"

namespace VFFT {
namespace {

using Neighbours = Blocks<Wide>;

// The sums are those of rows: a transform has the same result wherever it lies.
template <> constexpr bool few_constants<Neighbours::V> = false;

template <R2rKind kind, int N> void neighbours(const Real* in, i64 in_row, Real* out, i64 out_row, i64 count, bool derived)
{
    using V = Neighbours::V;
    for (; count > 0; count -= Neighbours::size(), in += Neighbours::size(), out += Neighbours::size())
        registers<V, N>([&](auto x) INLINED {
            each_element<N>(in, in_row, [&](auto j, const Real* p) INLINED { x[j] = Neighbours::read(p, count); });
            registers<V, N>([&](auto y) INLINED {
                transform<kind, N, V>(x, y, derived);
                each_element<N>(out, out_row, [&](auto k, Real* p) INLINED { Neighbours::write(p, count, y[k]); });
            });
        });
}

}  // namespace
}  // namespace VFFT

#define COMPILE_CODELETS(kind)                                                                                        \
    template <> VFFT::R2rRows VFFT::find_r2r_neighbours<VFFT::R2rKind::kind>(i64 n)                                   \
    {                                                                                                                 \
        static constexpr R2rTable<R2rKind::kind, R2rRows> table([](auto n) { return neighbours<R2rKind::kind, n>; }); \
        return table.find(n);                                                                                         \
    }

// Transforms between reals, of rows, with one in each lane of a vector, and of a single sequence with any stride, in the first lane.
#include "simd/complex_neon.hpp"  // first: the transforms are written with its names

#include "fft/codelets/real/r2r_transforms.hpp"
#include "fft/codelets/real/rows.hpp"

namespace VFFT {
namespace {

template <R2rKind kind, int N> void rows(const Real* in, i64 in_row, Real* out, i64 out_row, i64 count, bool derived)
{
    for (; count > 0; count -= side, in += side * in_row, out += side * out_row)
        registers<Lanes, N>([&](auto x) INLINED {
            load_rows<N>(in, in_row, x);
            registers<Lanes, N>([&](auto y) INLINED {
                transform<kind, N, Lanes>(x, y, derived);
                store_rows<N>(out, out_row, y);
            });
        });
}

// The number in the first lane, and zeros.
INLINE Lanes load_alone(const Real* p)
{
    Lanes v;
    if constexpr (sizeof(Real) == 8) asm("ldr %d0, %1" : "=w"(v) : "m"(*p));
    else if constexpr (sizeof(Real) == 4) asm("ldr %s0, %1" : "=w"(v) : "m"(*p));
    else asm("ldr %h0, %1\n\tfcvt %s0, %h0" : "=w"(v) : "m"(*p));
    return v;
}

template <R2rKind kind, int N> void alone(const Real* in, i64 in_stride, Real* out, i64 out_stride, bool derived)
{
    registers<Lanes, N>([&](auto x) INLINED {
        each_element<N>(in, in_stride, [&](auto j, const Real* p) INLINED { x[j] = load_alone(p); });
        registers<Lanes, N>([&](auto y) INLINED {
            transform<kind, N, Lanes>(x, y, derived);
            each_element<N>(out, out_stride, [&](auto k, Real* p) INLINED { *p = Real(y[k][0]); });
        });
    });
}

// A longer one is faster with its own elements in the lanes.
template <R2rKind kind> constexpr int longest_alone()
{
    using enum R2rKind;
    return kind == r2hc || kind == hc2r ? by_precision(24, 24, 16) : kind == redft00 ? 17 : kind == redft11 ? 15 : 16;
}

template <R2rKind kind, int N> constexpr R2rCodelets codelets()
{
    R2rCodelets all = {};
    if constexpr (N >= side) all.rows = rows<kind, N>;
    if constexpr (N <= longest_alone<kind>()) all.alone = alone<kind, N>;
    return all;
}

}  // namespace
}  // namespace VFFT

#define COMPILE_CODELETS(kind)                                                                                            \
    template <> VFFT::R2rCodelets VFFT::find_r2r_rows<VFFT::R2rKind::kind>(i64 n)                                         \
    {                                                                                                                     \
        static constexpr R2rTable<R2rKind::kind, R2rCodelets> table([](auto n) { return codelets<R2rKind::kind, n>(); }); \
        return table.find(n);                                                                                             \
    }

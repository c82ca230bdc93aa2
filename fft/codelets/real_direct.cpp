// The direct codelets of real transforms: the straight-line code of real_dft.hpp between loads and stores. Where a batch has
// members enough, they are transformed side by side in the lanes of a vector.
#include "fft/codelets/real_codelets.hpp"
#include "fft/codelets/real_dft.hpp"

namespace VFFT {
namespace {

// The usual layout, known while compiling: addresses then are part of the instructions.
struct Contiguous {
    static constexpr i64 sample = 1, re = 2, imaginary = 1, im = 2;
    explicit Contiguous(const RealLayout&) {}
};

// Any other layout. Its strides look new for every transform: the compiler would otherwise keep all their multiples during a
// batch, far more than there are registers.
struct Strided : RealLayout {
    explicit Strided(const RealLayout& layout) : RealLayout(layout) { asm volatile("" : "+r"(sample), "+r"(re), "+r"(im)); }
};

// Half precision is transformed in single precision.
using Lane = std::conditional_t<sizeof(Real) == 8, double, float>;
using Lanes = std::conditional_t<sizeof(Real) == 8, float64x2_t, float32x4_t>;
template <class V> constexpr int lanes = sizeof(V) / sizeof(Lane);

// An element of the transforms in the lanes, which lie `distance` apart.
template <class V> struct Element {
    Real* at;
    i64 distance;

    INLINE operator V() const
    {
        V v;
        if constexpr (lanes<V> == 1) v = *at;
        else unroll<lanes<V>>([&](auto lane) INLINED { v[int(lane)] = at[lane * distance]; });
        return v;
    }
    INLINE void operator=(V v) const
    {
        if constexpr (lanes<V> == 1) *at = v;
        else unroll<lanes<V>>([&](auto lane) INLINED { at[lane * distance] = v[int(lane)]; });
    }
};

// The spectrum by place in halfcomplex order.
template <class V, int N, class Layout> struct Spectrum {
    Real* base;
    Layout layout;
    i64 distance;

    INLINE Element<V> operator[](int place) const
    {
        const int k = N - place;
        return {base + (2 * place <= N ? place * layout.re : layout.imaginary + k * layout.im), distance};
    }
};

template <int N, class V, class Layout>
INLINE void transform_forward(const Real* in, Real* out, const RealLayout& where, i64 in_distance, i64 out_distance)
{
    const Layout layout(where);
    V x[N];
    const auto sample = [&](i64 j) INLINED { return Element<V>{const_cast<Real*>(in) + j * layout.sample, in_distance}; };
    forward<Whole<N>, V>(sample, x, Spectrum<V, N, Layout>{out, layout, out_distance});
}

template <int N, class V, class Layout>
INLINE void transform_backward(const Real* in, Real* out, const RealLayout& where, i64 in_distance, i64 out_distance)
{
    const Layout layout(where);
    V x[N];
    const Spectrum<V, N, Layout> spectrum{const_cast<Real*>(in), layout, in_distance};
    backward<Whole<N>, V>(spectrum, x, [&](i64 j, V y) INLINED { Element<V>{out + j * layout.sample, out_distance} = y; });
}

template <int N, int Sign, class Layout>
void codelet(const Real* in, Real* out, const RealLayout& where, i64 count, i64 in_distance, i64 out_distance)
{
    const auto transform = [&](auto v, i64 t) INLINED {
        if constexpr (Sign < 0)
            transform_forward<N, decltype(v), Layout>(in + t * in_distance, out + t * out_distance, where, in_distance, out_distance);
        else transform_backward<N, decltype(v), Layout>(in + t * in_distance, out + t * out_distance, where, in_distance, out_distance);
    };
    constexpr int together = N <= 32 ? lanes<Lanes> : 1;  // longer ones don't fit the registers
    i64 t = 0;
    if constexpr (together > 1)
        for (; t + together <= count; t += together) transform(Lanes(), t);
    for (; t < count; ++t) transform(Lane(), t);
}

struct Codelets128 {
    RealCodelet by_length[129] = {};
};
template <int Sign, class Layout, int... N> constexpr Codelets128 table(std::integer_sequence<int, N...>)
{
    Codelets128 codelets;
    ((codelets.by_length[N] = codelet<N, Sign, Layout>), ...);
    return codelets;
}
using Lengths = std::integer_sequence<int, 2, 3, 4, 5, 7, 8, 16, 32, 64, 128>;
constexpr Codelets128 forward_codelets[] = {table<-1, Strided>(Lengths()), table<-1, Contiguous>(Lengths())};
constexpr Codelets128 backward_codelets[] = {table<1, Strided>(Lengths()), table<1, Contiguous>(Lengths())};

}  // namespace

RealCodelet find_real_codelet(i64 n, i64 sign, const RealLayout& layout)
{
    if (n < 1 || n > 128) return nullptr;
    return (sign == -1 ? forward_codelets : backward_codelets)[layout.is_contiguous()].by_length[n];
}

}  // namespace VFFT

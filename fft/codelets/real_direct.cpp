// The direct codelets of real transforms: the straight-line code of real_dft.hpp between loads and stores. Where a batch has
// members enough, they are transformed side by side in the lanes of a vector.
#include "simd/complex_neon.hpp"  // first: real_dft.hpp is written with its names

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

// What a codelet does with the transforms in the lanes of V.
struct Forward {
    template <int N, class V, class Layout>
    static INLINE void run(const Real* in, Real* out, Layout layout, i64 in_distance, i64 out_distance)
    {
        V x[N];
        const auto sample = [&](i64 j) INLINED { return Element<V>{const_cast<Real*>(in) + j * layout.sample, in_distance}; };
        forward<Whole<N>, V>(sample, x, Spectrum<V, N, Layout>{out, layout, out_distance});
        if (layout.im < 0) return;  // halfcomplex order has no place for what is 0
        Element<V>{out + layout.imaginary, out_distance} = V{};
        if constexpr (N % 2 == 0) Element<V>{out + layout.imaginary + N / 2 * layout.im, out_distance} = V{};
    }
};

struct Backward {
    template <int N, class V, class Layout>
    static INLINE void run(const Real* in, Real* out, Layout layout, i64 in_distance, i64 out_distance)
    {
        V x[N];
        const Spectrum<V, N, Layout> spectrum{const_cast<Real*>(in), layout, in_distance};
        backward<Whole<N>, V>(spectrum, x, [&](i64 j, V y) INLINED { Element<V>{out + j * layout.sample, out_distance} = y; });
    }
};

// The cosine transform of type I is the real part of the transform of the samples with their mirror image. What belongs to the
// imaginary part the compiler leaves out.
struct Cosine {
    template <int N, class V, class Layout>
    static INLINE void run(const Real* in, Real* out, Layout layout, i64 in_distance, i64 out_distance)
    {
        constexpr int n = 2 * (N - 1);
        V x[n], spectrum[n];
        const auto sample = [&](i64 j) INLINED {
            return Element<V>{const_cast<Real*>(in) + (j < N ? j : n - j) * layout.sample, in_distance};
        };
        forward<Whole<n>, V>(sample, x, spectrum);
        unroll<N>([&](auto k) INLINED { Element<V>{out + k * layout.re, out_distance} = spectrum[k]; });
    }
};

template <class Transform, int N, class Layout>
void codelet(const Real* in, Real* out, const RealLayout& layout, i64 count, i64 in_distance, i64 out_distance)
{
    constexpr int together = N <= 32 ? lanes<Lanes> : 1;  // longer ones don't fit the registers
    i64 t = 0;
    if constexpr (together > 1)
        for (; t + together <= count; t += together)
            Transform::template run<N, Lanes>(in + t * in_distance, out + t * out_distance, Layout(layout), in_distance, out_distance);
    for (; t < count; ++t)
        Transform::template run<N, Lane>(in + t * in_distance, out + t * out_distance, Layout(layout), in_distance, out_distance);
}

struct Codelets128 {
    RealCodelet by_length[129] = {};
};
template <class Transform, class Layout, int... N> constexpr Codelets128 table(std::integer_sequence<int, N...>)
{
    Codelets128 codelets;
    ((codelets.by_length[N] = codelet<Transform, N, Layout>), ...);
    return codelets;
}
using Lengths = std::integer_sequence<int, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 18, 20, 22, 24, 28, 30, 32, 64, 128>;
constexpr Codelets128 forward_codelets[] = {table<Forward, Strided>(Lengths()), table<Forward, Contiguous>(Lengths())};
constexpr Codelets128 backward_codelets[] = {table<Backward, Strided>(Lengths()), table<Backward, Contiguous>(Lengths())};
constexpr Codelets128 cosine_codelets = table<Cosine, Strided>(std::integer_sequence<int, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 13, 17>());

}  // namespace

RealCodelet find_real_codelet(i64 n, i64 sign, const RealLayout& layout)
{
    if (n < 1 || n > 128) return nullptr;
    return (sign == -1 ? forward_codelets : backward_codelets)[layout.is_contiguous()].by_length[n];
}

RealCodelet find_redft00_codelet(i64 n) { return n < 1 || n > 128 ? nullptr : cosine_codelets.by_length[n]; }

}  // namespace VFFT

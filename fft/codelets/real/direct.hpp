// The direct codelets of real transforms: the straight-line code of dft.hpp between loads and stores. Where a batch has
// members enough, they are transformed side by side in the lanes of a vector. Each direction is compiled in a file of its own, which the
// build writes.
#pragma once
#include "simd/complex_neon.hpp"  // first: dft.hpp is written with its names

#include "fft/codelets/complex/radix.hpp"
#include "fft/codelets/real/dft.hpp"
#include "fft/codelets/real/lanes.hpp"
#include "fft/codelets/real/real_codelets.hpp"
#include "fft/codelets/real/rows.hpp"

namespace VFFT {
namespace {

// The usual layout, known while compiling: addresses then are part of the instructions.
struct Contiguous {
    static constexpr i64 sample = 1, bin = 2;  // in reals
    explicit Contiguous(const RealLayout&) {}
};

// Any other layout. Its strides look new for every transform: the compiler would otherwise keep all their multiples during a
// batch, far more than there are registers.
struct Strided {
    i64 sample, bin;
    explicit Strided(const RealLayout& layout) : sample(layout.sample), bin(2 * layout.bin) { asm volatile("" : "+r"(sample), "+r"(bin)); }
};

// An element of the transforms in the lanes of V, which lie `distance` apart.
template <class V> INLINE V load_element(const Real* p, i64 distance)
{
    if constexpr (std::is_same_v<V, Lane>) return *p;
    else {
        V v;
        unroll<side>([&](auto lane) INLINED { v[int(lane)] = p[lane * distance]; });
        return v;
    }
}
template <class V> INLINE void store_element(Real* p, i64 distance, V v)
{
    if constexpr (std::is_same_v<V, Lane>) *p = v;
    else unroll<side>([&](auto lane) INLINED { p[lane * distance] = v[int(lane)]; });
}

// Where a real of the spectrum lies that has place k in halfcomplex order.
template <int N, class Layout> INLINE i64 place_of_bin(const Layout& layout, int k)
{
    return 2 * k <= N ? k * layout.bin : (N - k) * layout.bin + 1;
}

// Contiguous transforms are rows, which load_rows() and store_rows() move together if they are as long as a square.
template <int N, class V, class Layout> constexpr bool are_rows = std::is_same_v<V, Lanes>&& std::is_same_v<Layout, Contiguous>&& N >= side;
template <int N> constexpr int reals_in_spectrum = N / 2 * 2 + 2;

template <int N, class V, class Layout> INLINE void load_samples(const Real* in, const Layout& layout, i64 distance, V* x)
{
    if constexpr (are_rows<N, V, Layout>) load_rows<N>(in, distance, x);
    else unroll<N>([&](auto j) INLINED { x[j] = load_element<V>(in + j * layout.sample, distance); });
}

template <int N, class V, class Layout> INLINE void store_samples(Real* out, const Layout& layout, i64 distance, const V* x)
{
    if constexpr (are_rows<N, V, Layout>) store_rows<N>(out, distance, x);
    else unroll<N>([&](auto j) INLINED { store_element(out + j * layout.sample, distance, x[j]); });
}

template <int N, class V, class Layout> INLINE void load_bins(const Real* in, const Layout& layout, i64 distance, V* x)
{
    if constexpr (are_rows<N, V, Layout>) {
        V row[reals_in_spectrum<N>];
        load_rows<reals_in_spectrum<N>>(in, distance, row);
        unroll<N>([&](auto k) INLINED { x[k] = row[place_of_bin<N>(layout, k)]; });
    } else unroll<N>([&](auto k) INLINED { x[k] = load_element<V>(in + place_of_bin<N>(layout, k), distance); });
}

// The imaginary parts of X[0] and X[N/2] are 0.
template <int N, class V, class Layout> INLINE void store_bins(Real* out, const Layout& layout, i64 distance, const V* x)
{
    if constexpr (are_rows<N, V, Layout>) {
        V row[reals_in_spectrum<N>] = {};
        unroll<N>([&](auto k) INLINED { row[place_of_bin<N>(layout, k)] = x[k]; });
        store_rows<reals_in_spectrum<N>>(out, distance, row);
    } else {
        unroll<N>([&](auto k) INLINED { store_element(out + place_of_bin<N>(layout, k), distance, x[k]); });
        store_element(out + 1, distance, V{});
        if constexpr (N % 2 == 0) store_element(out + N / 2 * layout.bin + 1, distance, V{});
    }
}

// What a codelet does with the transforms in the lanes of V, and with a contiguous one alone.
struct Forward {
    template <int N> static INLINE void run_alone(const Real* in, Real* out) { transform_forward<N>(in, out); }

    template <int N, class V, class Layout>
    static INLINE void run(const Real* in, Real* out, Layout layout, i64 in_distance, i64 out_distance)
    {
        V samples[N], x[N], bins[N];
        load_samples<N>(in, layout, in_distance, samples);
        forward<Whole<N>, V>([&](i64 j) INLINED { return samples[j]; }, x, bins);
        store_bins<N>(out, layout, out_distance, bins);
    }
};

struct Backward {
    template <int N> static INLINE void run_alone(const Real* in, Real* out) { transform_backward<N>(in, out); }

    template <int N, class V, class Layout>
    static INLINE void run(const Real* in, Real* out, Layout layout, i64 in_distance, i64 out_distance)
    {
        V bins[N], samples[N];
        load_bins<N>(in, layout, in_distance, bins);
        backward<Whole<N>, V>(bins, bins, [&](i64 j, V y) INLINED { samples[j] = y; });
        store_samples<N>(out, layout, out_distance, samples);
    }
};

template <class Transform, int N, class Layout>
void codelet(const Real* in, Real* out, const RealLayout& layout, i64 count, i64 in_distance, i64 out_distance)
{
    const auto run = [&]<class V>(V, i64 t) INLINED {
        Transform::template run<N, V>(in + t * in_distance, out + t * out_distance, Layout(layout), in_distance, out_distance);
    };
    i64 t = 0;
    if constexpr (N <= 32)  // longer ones don't fit the registers
        for (; t + side <= count; t += side) run(Lanes(), t);
    for (; t < count; ++t) {
        if constexpr (std::is_same_v<Layout, Contiguous> && N % 2 == 0 && N <= 32)
            Transform::template run_alone<N>(in + t * in_distance, out + t * out_distance);
        else run(Lane(), t);
    }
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
using Lengths = std::integer_sequence<int, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27,
    28, 30, 32, 64, 128>;

template <Direction D> RealCodelet find(i64 n, const RealLayout& layout)
{
    using Transform = std::conditional_t<D == Direction::forward, Forward, Backward>;
    static constexpr Codelets128 codelets[] = {table<Transform, Strided>(Lengths()), table<Transform, Contiguous>(Lengths())};
    return n < 1 || n > 128 ? nullptr : codelets[layout.is_contiguous()].by_length[n];
}

}  // namespace
}  // namespace VFFT

#define COMPILE_CODELETS(direction) \
    VFFT::RealCodelet VFFT::find_##direction##_codelet(i64 n, const RealLayout& layout) { return find<Direction::direction>(n, layout); }

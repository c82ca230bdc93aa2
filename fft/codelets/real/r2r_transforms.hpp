// Transforms between reals of fixed small lengths in straight-line code: samples x become results y, in registers.
//
// Every kind is the transform of dft.hpp between samples and half a spectrum, with the samples in another order and the spectrum rotated
// by constants. V is a vector with a transform in each lane; its vector layer is included first.
#pragma once
#include "fft/codelets/real/dft.hpp"
#include "fft/codelets/real/r2r_codelets.hpp"

namespace VFFT {
namespace {

// The butterfly of 15 has twice the error of plain sums, which take as long. In the half build, long vectors have no butterflies in single
// precision.
template <class V, int n, int Shortest>
requires(n == 15 || sizeof(Real) == 2) constexpr bool has_butterfly<V, n, Shortest> = false;

// Rotations by k * Step + First parts of a turn, of which it has Parts. They also multiply by Factor.
template <int Parts, int Step, int First, int Factor> struct Roots {
    static constexpr int count = (Parts / 4 + Step - 1) / Step;
    Wide at[2 * count];

    constexpr Roots() : at()
    {
        for (int k = 0; k < count; ++k)
            at[2 * k] = Factor * cosine(k * Step + First, Parts), at[2 * k + 1] = Factor * sine(k * Step + First, Parts);
    }
};
template <int Parts, int Step, int First, int Factor> constexpr Roots<Parts, Step, First, Factor> roots_of_rotations;

template <class V, int Parts, int Step, int First, int Factor> class Rotations
{
public:
    // The compiler doesn't see the values: it would make every use a load of its own.
    INLINE Rotations() { asm("" : "+r"(roots)); }

    // (re + i im) (c - i s), or the conjugate of that, which is its own inverse.
    template <bool conjugate = true> INLINE void rotate(int k, V& re, V& im) const
    {
        const auto c = load_factor<0>(roots + 2 * k), s = load_factor<1>(roots + 2 * k + 1);
        const V rotated = fma<1>(mul<0>(re, c), im, s);
        if constexpr (conjugate) im = fms<0>(mul<1>(re, s), im, c);
        else im = fms<1>(mul<0>(im, c), re, s);
        re = rotated;
    }

private:
    const Wide* roots = roots_of_rotations<Parts, Step, First, Factor>.at;
};

template <int N, class X> INLINE void negate_odd(X x)
{
    unroll<N / 2>([&](auto j) INLINED { x[2 * j + 1] = negative(x[2 * j + 1]); });
}

constexpr double root_of_2 = 2 * cosine(1, 8);

// The place of sample j for types II and III: the even ones, then the odd ones backwards.
template <int N> constexpr int sorted(int j) { return 2 * j < N ? 2 * j : 2 * (N - j) - 1; }

// Type I is the real part of the spectrum of the samples with their mirror image. What belongs to the imaginary part the compiler leaves
// out.
template <int N, class V, class X> INLINE void cosine_1(X x, X y)
{
    constexpr int n = 2 * (N - 1);
    registers<V, n>([&](auto bins) INLINED {
        forward<Whole<n>, V>([&](i64 j) INLINED { return x[j < N ? j : n - j]; }, bins, bins);
        unroll<N>([&](auto k) INLINED { y[k] = bins[k]; });
    });
}

template <int N, class V, class X> INLINE void cosine_2(X x, X y)
{
    forward<Whole<N>, V>([&](i64 j) INLINED { return x[sorted<N>(j)]; }, y, y);
    y[0] = add(y[0], y[0]);
    if constexpr (N % 2 == 0) y[N / 2] = product(y[N / 2], root_of_2);
    const Rotations<V, 4 * N, 1, 0, 2> rotations;
    unroll<(N - 1) / 2>([&](auto i) INLINED { rotations.rotate(i + 1, y[i + 1], y[N - 1 - i]); });
}

template <int N, class V, class X> INLINE void cosine_3(X x, X y)
{
    if constexpr (N % 2 == 0) x[N / 2] = product(x[N / 2], root_of_2);
    const Rotations<V, 4 * N, 1, 0, 1> rotations;
    unroll<(N - 1) / 2>([&](auto i) INLINED { rotations.rotate(i + 1, x[i + 1], x[N - 1 - i]); });
    backward<Whole<N>, V>(x, x, [&](i64 j, V v) INLINED { y[sorted<N>(j)] = v; });
}

// Type I of sines, of an even length N: with m = N+1 odd, results 2k and m-2k share the sines of 2 pi 2j k / m, in sums of samples 2j and
// m-2j. Results and samples are counted from 1 here.
template <int N, class V, class X> INLINE void even_sine_1(X x, X y)
{
    constexpr int h = N / 2, m = N + 1;
    registers<V, N>([&](auto parts) INLINED {
        const auto differences = parts.template part<0, h>(), sums = parts.template part<h, h>();
        unroll<h>([&](auto i) INLINED {
            const V even = x[2 * i + 1], odd = x[m - 2 * i - 3];
            differences[i] = sub(even, odd), sums[i] = add(even, odd);
        });
        unroll<h>([&](auto i) INLINED {
            constexpr int k = i + 1;
            V from_differences = product(differences[0], 2 * sine(2 * k, m)), from_sums = product(sums[0], -2 * sine(2 * k, m));
            unroll<h - 1>([&](auto i) INLINED {
                constexpr int turns = 2 * (i + 2) * k % m;
                if constexpr (turns) {
                    from_differences = plus<2 * sine(turns, m)>(from_differences, V(differences[i + 1]));
                    from_sums = plus<-2 * sine(turns, m)>(from_sums, V(sums[i + 1]));
                }
            });
            y[2 * k - 1] = from_differences, y[m - 2 * k - 1] = from_sums;
        });
    });
}

template <int First, class V, int N, int... I>
INLINE Registers<V, sizeof...(I)> every_second(const Registers<V, N>& y, std::integer_sequence<int, I...>)
{
    return {{y.at[First + 2 * I]...}};
}

// An odd length comes apart: results 1, 3, ... are a sine transform of type I of differences, and those between them one of type III of
// sums.
template <int N, class V, class X> INLINE void sine_1(X x, X y)
{
    if constexpr (N == 1) y[0] = add(x[0], x[0]);
    else if constexpr (N == 3) {  // with a rounding less
        const V sum = add(x[0], x[2]), difference = sub(x[0], x[2]), middle = add(x[1], x[1]);
        y[0] = plus<root_of_2>(middle, sum), y[1] = add(difference, difference), y[2] = plus<root_of_2>(negative(middle), sum);
    } else if constexpr (N % 2 == 0) even_sine_1<N, V>(x, y);
    else {
        constexpr int h = N / 2;
        registers<V, N>([&](auto parts) INLINED {
            const auto sums = parts.template part<0, h + 1>();
            const auto differences = parts.template part<h + 1, h>();
            sums[0] = add(x[h], x[h]);
            unroll<h>([&](auto j) INLINED { sums[h - j] = add(x[j], x[N - 1 - j]), differences[j] = sub(x[j], x[N - 1 - j]); });
            const auto even = every_second<0>(y, std::make_integer_sequence<int, h + 1>());
            cosine_3<h + 1, V>(sums, even);
            negate_odd<h + 1>(even);
            sine_1<h, V>(differences, every_second<1>(y, std::make_integer_sequence<int, h>()));
        });
    }
}

// Of even length: a complex transform of half the length between samples 2j and N-1-2j as real and imaginary parts. It is made of the
// spectra of both.
template <int N, class V, class X> INLINE void even_cosine_4(X x, X y)
{
    constexpr int h = N / 2;
    const Rotations<V, 16 * N, 8, 1, 1> rotations;
    unroll<h>([&](auto j) INLINED { rotations.template rotate<false>(j, x[2 * j], x[N - 1 - 2 * j]); });
    registers<V, N>([&](auto bins) INLINED {
        const auto re = bins.template part<0, h>(), im = bins.template part<h, h>();
        forward<Whole<h>, V>([&](i64 j) INLINED { return x[2 * j]; }, re, re);
        forward<Whole<h>, V>([&](i64 j) INLINED { return x[N - 1 - 2 * j]; }, im, im);
        const Rotations<V, 16 * N, 8, 1, 2> rotations_back;
        const auto put = [&](int k, V a, V b) INLINED {
            rotations_back.rotate(k, a, b);
            y[2 * k] = a, y[N - 1 - 2 * k] = b;
        };
        put(0, re[0], im[0]);
        if constexpr (h % 2 == 0) put(h / 2, re[h / 2], im[h / 2]);
        unroll<(h - 1) / 2>([&](auto i) INLINED {
            constexpr int k = i + 1;
            put(k, sub(re[k], im[h - k]), add(re[h - k], im[k]));
            put(h - k, add(re[k], im[h - k]), sub(im[k], re[h - k]));
        });
    });
}

// Of odd length: a real transform of the same length. With x continued as the waves are, place j takes sample (N-1)/2 + 4j, and result k
// comes from bin 2k + 1.
template <int N, class V, class X> INLINE void odd_cosine_4(X x, X y)
{
    registers<V, N>([&](auto bins) INLINED {
        const auto sample = [&](auto j) INLINED {
            constexpr int place = N / 2 + 4 * j, quarter = place / N, from = quarter % 2 ? N - 1 - place % N : place % N;
            if constexpr (quarter == 1 || quarter == 2) return negative(x[from]);
            else return x[from];
        };
        forward<Whole<N>, V>(sample, bins, bins);
        unroll<N>([&](auto k) INLINED {
            constexpr int bin = (2 * k + 1) % N, near = 2 * bin < N ? bin : N - bin;
            constexpr double re = (k + 1) % 4 < 2 ? root_of_2 : -root_of_2,
                             im = (k + (bin == near ? 0 : 2)) % 4 < 2 ? root_of_2 : -root_of_2;
            y[k] = product(bins[near], re);
            if constexpr (near > 0) y[k] = plus<im>(V(y[k]), V(bins[N - near]));
        });
    });
}

template <int N, class X> INLINE void reverse(X x)
{
    unroll<N / 2>([&](auto j) INLINED {
        const auto first = x[j];
        x[j] = x[N - 1 - j], x[N - 1 - j] = first;
    });
}

// A sine transform is the cosine transform of its type, with odd samples negated and the result reversed (type II), or with the samples
// reversed and odd results negated (types III and IV). A Hartley transform is Re X[k] - Im X[k] for every k.
template <R2rKind kind, int N, class X> INLINE void derive_samples(X x)
{
    if constexpr (kind == R2rKind::redft10) negate_odd<N>(x);
    else if constexpr (kind == R2rKind::redft01 || kind == R2rKind::redft11) reverse<N>(x);
}
template <R2rKind kind, int N, class X> INLINE void derive_results(X y)
{
    if constexpr (kind == R2rKind::redft10) reverse<N>(y);
    else if constexpr (kind == R2rKind::redft01 || kind == R2rKind::redft11) negate_odd<N>(y);
    else if constexpr (kind == R2rKind::r2hc)
        unroll<(N - 1) / 2>([&](auto i) INLINED {
            const auto re = y[i + 1], im = y[N - 1 - i];
            y[i + 1] = sub(re, im), y[N - 1 - i] = add(re, im);
        });
}

template <R2rKind kind, int N, class V, class X> INLINE void transform(X x, X y, bool derived)
{
    using enum R2rKind;
    if (derived) [[unlikely]]
        derive_samples<kind, N>(x);
    if constexpr (kind == r2hc) forward<Whole<N>, V>([&](i64 j) INLINED { return x[j]; }, y, y);
    else if constexpr (kind == hc2r) backward<Whole<N>, V>(x, x, [&](i64 j, V v) INLINED { y[j] = v; });
    else if constexpr (kind == redft00) cosine_1<N, V>(x, y);
    else if constexpr (kind == rodft00) sine_1<N, V>(x, y);
    else if constexpr (kind == redft10) cosine_2<N, V>(x, y);
    else if constexpr (kind == redft01) cosine_3<N, V>(x, y);
    else if constexpr (N % 2) odd_cosine_4<N, V>(x, y);
    else even_cosine_4<N, V>(x, y);
    if (derived) [[unlikely]]
        derive_results<kind, N>(y);
}

// Calls step(j, p) with the address of element j of N: four of them have their distances to one address in registers.
template <int N, class T, class Step> INLINE void each_element(T* p, i64 stride, Step step)
{
    unroll<N>([&](auto j) INLINED {
        if constexpr (j > 0 && j % 4 == 0) {
            p += 4 * stride;
            asm("" : "+r"(p));  // else the compiler keeps all multiples of the stride, more than there are registers
        }
        step(j, p + j % 4 * stride);
    });
}

// Up to 28 every length has codelets, and then the even ones. Of type I, cosine transforms have them where their mirrored samples are no
// longer than the others, and sine transforms up to 16 and for the odd lengths after it, which come apart.
template <R2rKind kind> constexpr bool has_r2r_codelets(int n)
{
    if (kind == R2rKind::rodft00) return n >= 2 && n <= longest_r2r && (n <= 16 || (n % 2 && n <= 29));
    return kind == R2rKind::redft00 ? n >= 2 && 2 * (n - 1) <= longest_r2r : n >= 2 && n <= longest_r2r && (n <= 28 || n % 2 == 0);
}

// What pick() returns for each length.
template <R2rKind kind, class Codelet> struct R2rTable {
    Codelet by_length[longest_r2r + 1] = {};

    template <class Pick> constexpr explicit R2rTable(Pick pick) : R2rTable(pick, std::make_integer_sequence<int, longest_r2r + 1>()) {}
    template <class Pick, int... n> constexpr R2rTable(Pick pick, std::integer_sequence<int, n...>) : by_length{entry<n>(pick)...} {}
    template <int n, class Pick> static constexpr Codelet entry(Pick pick)
    {
        if constexpr (has_r2r_codelets<kind>(n)) return pick(Constant<n>());
        else return {};
    }
    Codelet find(i64 n) const { return n >= 0 && n <= longest_r2r ? by_length[n] : Codelet(); }
};

}  // namespace
}  // namespace VFFT

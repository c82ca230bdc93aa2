// Operands of a register tile that are read where they lie, with a distance between steps for each.
//
// A has its rows side by side, the last vector of them may be partial. B is read as it lies: where the columns of a step are neighbours,
// a step is a few quads of 128 bits, as in a panel. Where the steps of a column are, one quad serves as many steps as it has elements.
#pragma once
#include <algorithm>

#include "blas/kernel/products/tile.hpp"

namespace blas::kernel {
namespace {

// The vector v of V, of which the last one may be partial.
template <int V, class R> INLINE auto load_rows(svbool_t last, const R* rows, int v)
{
    return svld1_vnum(v < V - 1 ? Sve<R>::all() : last, rows, v);
}

// The columns of a step are neighbours.
template <class T, int V, int N> struct StepReader {
    using Groups = Widths<4, 1>;
    static constexpr bool whole = false;
    const T *a, *b;
    int64_t next_a, next_b;  // to the next step

    template <int steps, class Sums> INLINE void add_steps(svbool_t last, Sums sum)
    {
        unroll<steps>([&](auto) INLINED {
            registers<Vector<T>, V>([&](auto x) INLINED {
                unroll<V>([&](auto v) INLINED { x[v] = load_rows<V>(last, reals(a), v); });
                add_step<T, V, N, 0>(sum, x, b);
            });
            advance(a, next_a);
            advance(b, next_b);
        });
    }
};

// V vectors of rows as the numbers that panels hold: bf16 ones become floats, complex ones imaginary and then real parts.
template <int V, class T, class Vectors> INLINE void load_as_packed(svbool_t last, const T* rows, Vectors x)
{
    unroll<V>([&](auto v) INLINED { x[v] = load_rows<V>(last, reals(rows), v); });
}
template <int V, class Vectors> INLINE void load_as_packed(svbool_t last, const Bf16* rows, Vectors x)
{
    unroll<V>([&](auto v) INLINED {
        const svbool_t active = v < V - 1 ? svptrue_b32() : last;
        x[v] = svreinterpret_f32(svlsl_x(svptrue_b32(), svld1uh_vnum_u32(active, bits(rows), v), 16));
    });
}
template <int V, class Vectors> INLINE void load_as_packed(svbool_t last, const Complex<Bf16>* rows, Vectors x)
{
    unroll<V>([&](auto v) INLINED {
        svuint32_t pairs = svld1_vnum(v < V - 1 ? svptrue_b32() : last, reinterpret_cast<const uint32_t*>(rows), v);
        const svuint32_t real = svlsl_x(svptrue_b32(), pairs, 16);
        // Once these are made, the imaginary parts can stay where the pairs were: the compiler would move them.
        asm("and %0.s, %0.s, #0xffff0000" : "+w"(pairs) : "w"(real));
        x[v] = svreinterpret_f32(pairs);
        x[V + v] = svreinterpret_f32(real);
    });
}

// How many vectors of rows tiles have that fill the registers: whole ones, then fewer for the rest.
template <int most> using TallTiles =
    std::conditional_t<(most > 4), Widths<most, (most + 1) / 2, 2, 1>, std::conditional_t<(most > 2), Widths<most, 2, 1>, Widths<most, 1>>>;

// A long A, and a panel of B. A is too large for the caches, and every step reads another of its columns: the rows of the next tile
// are fetched there meanwhile, a line of 64 bytes at a time, which is two vectors of 256 bits.
template <class X, int V, int N> struct LongReader {
    using T = Packed<X>;
    using Groups = Widths<N == 1 ? 8 : 4, 1>;
    static constexpr bool whole = false;
    static constexpr int quads = N / quad<T>, steps_b = N % quad<T> ? 1 : 4;
    const X* a;
    const T* b;
    int64_t next_a;

    INLINE LongReader(const X* a, const T* b, int64_t next_a) : a(a), b(b + 8 * quad<T>), next_a(next_a) {}

    template <int steps, class Sums> INLINE void add_steps(svbool_t last, Sums sum)
    {
        unroll<steps>([&](auto step) INLINED {
            registers<Vector<T>, V * planes<T>>([&](auto x) INLINED {
                load_as_packed<V>(last, a, x);
                unroll<(V + 1) / 2>([&](auto line) INLINED { prefetch<2 * (V - line) - 1>(a); });
                add_step<T, V, N, step % steps_b * quads - 8>(sum, x, b);
            });
            advance(a, next_a);
            constexpr int done = step + 1;
            if constexpr (done % steps_b == 0 || done == steps) advance(b, (step % steps_b + 1) * N);
        });
    }
};

// The steps of a column are neighbours, or a quad has one element only. For halves it takes 4 steps, not 8: the registers
// hold the rows of no more.
template <class T, int V, int N> struct ColumnReader {
    using Groups = std::conditional_t<quad<T> != 1, Widths<std::min(quad<T>, 4), 1>, Widths<1>>;
    static constexpr bool whole = false;
    const T *a, *b;
    int64_t next_a, next_b;
    int64_t column[N];  // where they begin, in real numbers

    INLINE ColumnReader(const T* a, const T* b, int64_t next_a, int64_t next_b, int64_t next_column)
        : a(a), b(b), next_a(next_a), next_b(next_b)
    {
        unroll<N>([&](auto j) INLINED { column[j] = j * next_column * parts<T>; });
    }

    // The vectors of A for all steps stay in registers, a quad of B lives for one column only: by-element multiplies reach few registers.
    template <int steps, class Sums> INLINE void add_steps(svbool_t last, Sums sum)
    {
        using S = Sve<Real<T>>;
        const svbool_t some = steps == quad<T> ? S::all() : S::below(0, steps * parts<T>);
        registers<Vector<T>, V * steps>([&](auto x) INLINED {
            unroll<steps>([&](auto s) INLINED {
                unroll<V>([&](auto v) INLINED { x[s * V + v] = load_rows<V>(last, reals(a), v); });
                advance(a, next_a);
            });
            unroll<N>([&](auto j) INLINED {
                Vector<T> y;
                if constexpr (j == 0) load_quad<0>(some, reals(b), y);
                else load_quad_at(some, reals(b), column[j], y);
                unroll<steps * parts<T>>([&](auto t) INLINED {
                    constexpr int s = t / parts<T>, part = t % parts<T>;
                    unroll<V>([&](auto v) INLINED { multiply_add<s, part>(T(), sum[j * V + v], x[s * V + v], y); });
                });
            });
        });
        advance(b, quad<T> == 1 ? next_b : steps);
    }
};

}  // namespace
}  // namespace blas::kernel

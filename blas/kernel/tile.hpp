// The register tile: V vectors of rows by N columns of a product, summed over the steps of one inner and one outer panel.
//
// Every element of the product is one chain of fused multiply-adds in the order of the steps, so its value depends neither on
// the vector length nor on where it falls in the tiling. What becomes of the sums is up to the caller of `tile`.
#pragma once
#include "blas/kernel/vector_elements.hpp"

namespace blas::kernel {
namespace {

template <class T> constexpr int quad = 16 / sizeof(T);  // elements in a 128-bit segment, the reach of a by-element multiply
template <class T> using Vector = typename Sve<Real<T>>::Vector;

// sum += x * (element `lane` of every segment of y): `turn` 0 adds the products of the real parts of x, 1 those of the
// imaginary parts. These are assembly because the compiler then keeps each sum in one register throughout an unrolled loop;
// of intrinsics it moves some sums from register to register.
template <int lane, int turn> INLINE void multiply_add(float, svfloat32_t& sum, svfloat32_t x, svfloat32_t y)
{
    asm("fmla %0.s, %1.s, %2.s[%3]" : "+w"(sum) : "w"(x), "y"(y), "i"(lane));
}
template <int lane, int turn> INLINE void multiply_add(double, svfloat64_t& sum, svfloat64_t x, svfloat64_t y)
{
    asm("fmla %0.d, %1.d, %2.d[%3]" : "+w"(sum) : "w"(x), "x"(y), "i"(lane));
}
template <int lane, int turn> INLINE void multiply_add(Complex<float>, svfloat32_t& sum, svfloat32_t x, svfloat32_t y)
{
    asm("fcmla %0.s, %1.s, %2.s[%3], #%4" : "+w"(sum) : "w"(x), "x"(y), "i"(lane), "i"(turn * 90));
}
template <int lane, int turn> INLINE void multiply_add(Complex<double>, svfloat64_t& sum, svfloat64_t x, svfloat64_t y)
{
    asm("fcmla %0.d, %3/m, %1.d, %2.d, #%4" : "+w"(sum) : "w"(x), "w"(y), "Upl"(svptrue_b64()), "i"(turn * 90));
}

// y = the elements at b + offset that `places` selects, in every segment. As this may change memory as far as the compiler knows,
// it doesn't load the operands of later steps early: there are just enough registers for one step.
template <int offset> INLINE void load_quad(svbool_t places, const float* b, svfloat32_t& y)
{
    asm volatile("ld1rqw %0.s, %1/z, [%2, #%3]" : "=y"(y) : "Upl"(places), "r"(b), "i"(offset) : "memory");
}
template <int offset> INLINE void load_quad(svbool_t places, const double* b, svfloat64_t& y)
{
    asm volatile("ld1rqd %0.d, %1/z, [%2, #%3]" : "=x"(y) : "Upl"(places), "r"(b), "i"(offset) : "memory");
}

// One pair of panels while it is read. An instruction reaches 8 vectors or quads to both sides of an address, so the pointers
// stand that far ahead of the next step and move on only after some steps.
template <class T, int V, int N> struct PanelReader {
    static constexpr int columns = N < quad<T> ? N : quad<T>, quads = N / columns;
    static constexpr int steps_a = V > 2 ? 4 : V == 2 ? 8 : 1, steps_b = columns == quad<T> ? 4 : 1;  // steps in reach
    const T *a, *b;
    int64_t rows;

    INLINE PanelReader(const T* a, const T* b, int64_t rows) : a(a + 8 * per_vector<T>()), b(b + 8 * quad<T>), rows(rows) {}

    // Moves `pointer` on over `steps` steps, in one addition: the compiler would otherwise keep several pointers.
    static INLINE void move(const T*& pointer, int64_t elements)
    {
        pointer += elements;
        asm volatile("" : "+r"(pointer));
    }

    template <int steps, class Sums> INLINE void add_steps(svbool_t active, Sums sum)
    {
        const svbool_t some = Sve<Real<T>>::below(0, columns * parts<T>);
        unroll<steps>([&](auto step) INLINED {
            registers<Vector<T>, V>([&](auto x) INLINED {
                unroll<V>([&](auto i) INLINED { x[i] = svld1_vnum(active, reals(a), step % steps_a * V + i - 8); });
                unroll<quads>([&](auto q) INLINED {
                    Vector<T> y;
                    load_quad<(step % steps_b * quads + q - 8) * 16>(columns == quad<T> ? Sve<Real<T>>::all() : some, reals(b), y);
                    unroll<parts<T>>([&](auto turn) INLINED {
                        unroll<V * columns>([&](auto i) INLINED { multiply_add<i / V, turn>(T(), sum[q * columns * V + i], x[i % V], y); });
                    });
                });
            });
            constexpr int done = step + 1;
            if constexpr (done % steps_a == 0 || done == steps) move(a, (step % steps_a + 1) * rows);
            if constexpr (done % steps_b == 0 || done == steps) move(b, (step % steps_b + 1) * N);
        });
    }
};

// Sums `steps` products of the rows of a with the columns of b and calls put(active, sum): sum[j * V + i] is vector i of
// column j. There are V whole vectors of rows, or if V is 1 at most one, of which `active` tells the places that count.
template <class T, int V, int N, class Put> INLINE void tile(int64_t steps, int64_t rows, const T* a, const T* b, Put put)
{
    using S = Sve<Real<T>>;
    const svbool_t active = V > 1 ? S::all() : S::below(0, rows * parts<T>);
    registers<Vector<T>, V * N>([&](auto sum) INLINED {
        unroll<V * N>([&](auto i) INLINED { sum[i] = S::zero(); });
        PanelReader<T, V, N> panels(a, b, rows);
        for (int64_t groups = steps >> 3; groups > 0; --groups) panels.template add_steps<8>(active, sum);
        if (steps & 4) panels.template add_steps<4>(active, sum);
        for (steps &= 3; steps > 0; --steps) panels.template add_steps<1>(active, sum);
        put(active, sum);
    });
}

}  // namespace
}  // namespace blas::kernel

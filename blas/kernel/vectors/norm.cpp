// Sums of magnitudes and Euclidean norms: those of complex numbers are those of twice as many real ones.
#include "blas/kernel/vectors/formula.hpp"
#include "blas/kernel/vectors/vector.hpp"

namespace blas::kernel {
namespace {

// f(v) for the real numbers of n elements, in order.
template <class T, class F> INLINE void for_each_part(int64_t n, const T* x, int64_t incx, F f)
{
    for_each_single(
        n, [&](Single, const T* x) INLINED { unroll<parts<T>>([&](auto part) INLINED { f(reals(x)[part]); }); }, Steps{x, incx});
}

// A sum of squares as scale^2 * sum, where scale is the largest magnitude so far: nothing overflows on the way.
struct ScaledSquares {
    using R = double;
    using S = Sve<R>;
    R scale = 0, sum = 1;
    R reciprocal = 0, limit = 0;  // of the scale, which is the limit too; 0 near the ends of the range, where products lose bits

    // Makes room for a magnitude. A NaN takes the place of every scale.
    INLINE void raise(R largest)
    {
        if (scale >= largest) return;
        const R ratio = scale / largest;
        sum = sum * (ratio * ratio);
        scale = largest;
        limit = scale >= 0x1p-500 && scale <= 0x1p1000 ? scale : 0;
        reciprocal = limit ? 1 / limit : 0;
    }
    // Four vectors without a division, which takes as long as ten products: a quotient is the product with the rounded reciprocal, made
    // exact to the last bit by its remainder. False: there is a magnitude beyond the limit, and nothing is done.
    INLINE bool add_below_limit(const R* x)
    {
        const svbool_t all = S::all();
        svbool_t below = all;
        R more = 0;
        registers<typename S::Vector, 4>([&](auto a) INLINED {
            unroll<4>([&](auto k) INLINED {
                a[k] = svld1_vnum(all, x, k);
                below = svacle(below, a[k], limit);
                const auto quotient = svmul_x(all, a[k], reciprocal);
                a[k] = svmla_x(all, quotient, svmls_x(all, a[k], quotient, limit), reciprocal);
                a[k] = svmul_x(all, a[k], a[k]);
            });
            more = svaddv(all, add(add(a[0], a[1]), add(a[2], a[3])));
        });
        const bool fits = !svptest_any(all, svnot_z(all, below));
        sum += fits ? more : 0;
        return fits;
    }
    template <int count> INLINE void add_vectors(svbool_t active, const R* x)
    {
        const svbool_t all = S::all();
        registers<typename S::Vector, count>([&](auto a) INLINED {
            unroll<count>([&](auto k) INLINED { a[k] = svabs_x(all, svld1_vnum(active, x, k)); });
            const auto join = [&](auto f) INLINED {
                if constexpr (count == 1) return a[0];
                else return f(f(a[0], a[1]), f(a[2], a[3]));
            };
            const R largest = svmaxv(all, join([&](auto a, auto b) INLINED { return svmax_x(all, a, b); }));
            if (largest == 0) return;
            raise(largest);
            // What equals the scale counts as 1, also when both are infinite.
            unroll<count>([&](auto k) INLINED {
                const auto ratio = svsel(svcmpeq(all, a[k], scale), S::dup(1), svdiv_x(all, a[k], scale));
                a[k] = svmul_x(all, ratio, ratio);
            });
            sum += svaddv(all, join([](auto a, auto b) INLINED { return add(a, b); }));
        });
    }
    INLINE void add_neighbours(int64_t n, const R* x)
    {
        for_each_block<4, R>(
            n,
            [&](const R* x) INLINED {
                if (!add_below_limit(x)) add_vectors<4>(S::all(), x);
            },
            x);
        for_each_rest<R>(
            n, [&](svbool_t active, const R* x) INLINED { add_vectors<1>(active, x); }, x);
    }
    INLINE void add_number(R v)
    {
        const R a = magnitude(v);
        if (a == 0) return;
        if (scale >= a) {
            const R ratio = a == scale ? 1 : a / scale;
            sum = fma(ratio, ratio, sum);
        } else {
            raise(a);
            sum = 1 + sum;
        }
    }
    R norm() const { return scale * __builtin_sqrt(sum); }
};

}  // namespace

template <class T> Real<T> asum(int64_t n, const T* x, int64_t incx)
{
    using R = Real<T>;
    using S = Sve<R>;
    if (incx != 1) {
        R sum = 0;
        for_each_part(n, x, incx, [&](R v) INLINED { sum += magnitude(v); });
        return sum;
    }
    typename S::Vector sum = S::zero();
    const auto magnitudes = [](svbool_t active, const R* x) INLINED { return svabs_x(S::all(), svld1(active, x)); };
    const auto add_two = [&](const R* x) INLINED { sum = add(sum, add(magnitudes(S::all(), x), magnitudes(S::all(), x + S::lanes()))); };
    const R* rest = reals(x);
    n *= parts<T>;
    for_each_block<4, R>(
        n,
        [&](const R* x) INLINED {
            add_two(x);
            add_two(x + 2 * S::lanes());
        },
        rest);
    for_each_block<2, R>(n, add_two, rest);
    for_each_rest<R>(
        n, [&](svbool_t active, const R* x) INLINED { sum = add(sum, magnitudes(active, x)); }, rest);
    return svaddv(S::all(), sum);
}

template <class T> Real<T> nrm2(int64_t n, const T* x, int64_t incx)
{
    if constexpr (sizeof(Real<T>) == 4) {  // in double their squares can neither overflow nor vanish
        double sum = 0;
        if (incx == 1) sum = dsdot(n * parts<T>, reals(x), 1, reals(x), 1);
        else for_each_part(n, x, incx, [&](double v) INLINED { sum += v * v; });
        return float(__builtin_sqrt(sum));
    } else {
        ScaledSquares squares;
        if (incx == 1) squares.add_neighbours(n * parts<T>, reals(x));
        else for_each_part(n, x, incx, [&](double v) INLINED { squares.add_number(v); });
        return squares.norm();
    }
}

#define FOR_TYPE(T)                                    \
    template Real<T> asum(int64_t, const T*, int64_t); \
    template Real<T> nrm2(int64_t, const T*, int64_t);
FOR_TYPE(float)
FOR_TYPE(double)
FOR_TYPE(Complex<float>)
FOR_TYPE(Complex<double>)

}  // namespace blas::kernel

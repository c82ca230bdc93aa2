// The kernels that write vectors. Each says what becomes of one element, and formula.hpp runs it on vectors and on single numbers.
#include "blas/kernel/vectors/multiples.hpp"
#include "blas/kernel/vectors/vector.hpp"

namespace blas::kernel {
namespace {

// The start of a sum whose first term shall keep its sign even when it is zero.
template <class R> constexpr Complex<R> negative_zero{-R(0), -R(0)};

template <class R> INLINE void add_vector(int64_t n, R alpha, const R* x, int64_t incx, R* y, int64_t incy)
{
    for_each<R>(
        n, [=](auto active, const R* x, R* y) INLINED { store(active, y, fma(alpha, load(active, x), load(active, y))); }, Steps{x, incx},
        Steps{y, incy});
}

// Single numbers always have alpha first, vectors only on demand.
template <bool conjugate, bool alpha_first, class R>
INLINE void add_vector(int64_t n, Complex<R> alpha, const Complex<R>* x, int64_t incx, Complex<R>* y, int64_t incy)
{
    if (incx == 1 && incy == 1) {
        const auto a = repeat(alpha);
        for_each_vector<Complex<R>>(
            n,
            [&](svbool_t active, const R* x, R* y) INLINED {
                if constexpr (alpha_first) store(active, y, add_product(active, load(active, y), a, load(active, x)));
                else store(active, y, add_product<conjugate>(active, load(active, y), load(active, x), a));
            },
            reals(x), reals(y));
    } else {
        for_each_single(
            n, [=](Single, const Complex<R>* x, Complex<R>* y) INLINED { *y = add_product(*y, alpha, conjugate_if(conjugate, *x)); },
            Steps{x, incx}, Steps{y, incy});
    }
}

// alpha x + beta y with only those terms whose scalar isn't zero: the vector of the other one isn't read.
template <bool conjugate, bool has_x, bool has_y, class R>
INLINE void combine(int64_t n, R alpha, const R* x, int64_t incx, R beta, R* y, int64_t incy)
{
    for_each<R>(
        n,
        [=](auto active, const R* x, R* y) INLINED {
            if constexpr (has_x && has_y) store(active, y, fma(alpha, load(active, x), multiply(beta, load(active, y))));
            else if constexpr (has_x) store(active, y, multiply(alpha, load(active, x)));
            else store(active, y, multiply(beta, load(active, y)));
        },
        Steps{x, incx}, Steps{y, incy});
}

// Vectors of complex numbers take the real parts of both scalars first.
template <bool conjugate, bool has_x, bool has_y, class R>
INLINE void combine_vectors(int64_t n, Complex<R> alpha, const R* x, Complex<R> beta, R* y)
{
    const auto a = repeat(alpha), b = repeat(beta), zero = repeat(negative_zero<R>);
    for_each_vector<Complex<R>>(
        n,
        [&](svbool_t active, const R* x, R* y) INLINED {
            const auto old_x = has_x ? load(active, x) : zero, old_y = has_y ? load(active, y) : zero;
            auto sum = zero;
            if (has_x) sum = svcmla_x(active, sum, old_x, a, 0);
            if (has_y) sum = svcmla_x(active, sum, old_y, b, 0);
            if (has_x) sum = svcmla_x(active, sum, old_x, a, conjugate ? 270 : 90);
            if (has_y) sum = svcmla_x(active, sum, old_y, b, 90);
            store(active, y, sum);
        },
        x, y);
}

// Single complex numbers finish alpha x first. That are all at other strides, and the last n mod 4 at unit stride.
template <bool conjugate, bool has_x, bool has_y, class R>
INLINE void combine(int64_t n, Complex<R> alpha, const Complex<R>* x, int64_t incx, Complex<R> beta, Complex<R>* y, int64_t incy)
{
    if (incx == 1 && incy == 1 && n >= 4) {
        const int64_t together = n / 4 * 4;
        combine_vectors<conjugate, has_x, has_y>(together, alpha, reals(x), beta, reals(y));
        n -= together;
        x += together;
        y += together;
    }
    for_each_single(
        n,
        [=](Single, const Complex<R>* x, Complex<R>* y) INLINED {
            Complex<R> sum = negative_zero<R>;
            if (has_x) sum = add_product(sum, alpha, conjugate_if(conjugate, *x));
            if (has_y) sum = add_product(sum, beta, *y);
            *y = sum;
        },
        Steps{x, incx}, Steps{y, incy});
}

}  // namespace

template <class T> void copy(int64_t n, const T* x, int64_t incx, T* y, int64_t incy)
{
    for_each<T>(
        n, [](auto active, auto* x, auto* y) INLINED { store(active, y, load(active, x)); }, Steps{x, incx}, Steps{y, incy});
}

template <class T> void swap(int64_t n, T* x, int64_t incx, T* y, int64_t incy)
{
    for_each<T>(
        n,
        [](auto active, auto* x, auto* y) INLINED {
            const auto old_x = load(active, x), old_y = load(active, y);
            store(active, x, old_y);
            store(active, y, old_x);
        },
        Steps{x, incx}, Steps{y, incy});
}

template <class T, bool conjugate> void axpy(int64_t n, Scalar<T> alpha, const T* x, int64_t incx, T* y, int64_t incy)
{
    if constexpr (is_complex<T>) add_vector<conjugate, false>(n, alpha, x, incx, y, incy);
    else if (alpha != 0) add_vector(n, alpha, x, incx, y, incy);
}

template <int count, class T> void axpy_all(int64_t n, const T (&alpha)[count], const T* const (&x)[count], T* y, bool conjugate)
{
    if constexpr (!is_complex<T>)
        for (const T factor : alpha)
            if (factor == 0) {
                for (int k = 0; k < count; ++k) axpy(n, alpha[k], x[k], 1, y, 1);
                return;
            }
    add_multiples(n, x, alpha, conjugate, y);
}

template <class T> void axpy_short(int64_t n, Scalar<T> alpha, const T* x, int64_t incx, T* y, int64_t incy)
{
    if constexpr (!is_complex<T>) axpy(n, alpha, x, incx, y, incy);
    else if (!equals(alpha, Real<T>(0))) add_vector<false, true>(n, alpha, x, incx, y, incy);
}

template <class T, bool conjugate> void axpby(int64_t n, Scalar<T> alpha, const T* x, int64_t incx, Scalar<T> beta, T* y, int64_t incy)
{
    const bool has_x = !equals(alpha, Real<T>(0)), has_y = !equals(beta, Real<T>(0));
    if (has_x && has_y) combine<conjugate, true, true>(n, alpha, x, incx, beta, y, incy);
    else if (has_x) combine<conjugate, true, false>(n, alpha, x, incx, beta, y, incy);
    else if (has_y) combine<conjugate, false, true>(n, alpha, x, incx, beta, y, incy);
    else zero(n, y, incy);
}

template <class T, class Factor> void scal(int64_t n, Factor alpha, T* x, int64_t incx)
{
    if constexpr (!is_complex<Factor>) {
        for_each<T>(
            n, [=](auto active, auto* x) INLINED { store(active, x, multiply(alpha, load(active, x))); }, Steps{x, incx});
    } else if (incx == 1) {
        const auto a = repeat(alpha), zero = repeat(T{});
        for_each_vector<T>(
            n, [&](svbool_t active, auto* x) INLINED { store(active, x, add_product(active, zero, load(active, x), a)); }, reals(x));
    } else {
        for_each_single(
            n, [=](Single, T* x) INLINED { *x = add_product(negative_zero<Real<T>>, *x, alpha); }, Steps{x, incx});
    }
}

template <class T> void scal(int64_t n, Wide<T> alpha, T* x)
{
    const svfloat32_t a = repeat(alpha);
    for_each_vector<Wide<T>>(
        n, [&](svbool_t active, auto* x) INLINED { store(active, x, fused_product<Wide<T>>(load(active, x), a)); }, reals(x));
}

template <class T> void zero(int64_t n, T* x, int64_t incx)
{
    if (incx == 1)
        for_each_vector<T>(
            n, [](svbool_t active, auto* x) INLINED { store(active, x, Sve<Real<T>>::zero()); }, reals(x));
    else
        for_each_single(
            n, [](Single, T* x) INLINED { *x = T{}; }, Steps{x, incx});
}

template <class T> void rot(int64_t n, T* x, int64_t incx, T* y, int64_t incy, Real<T> c, Real<T> s)
{
    for_each<T>(
        n,
        [=](auto active, auto* x, auto* y) INLINED {
            const auto old_x = load(active, x), old_y = load(active, y);
            store(active, x, fma(s, old_y, multiply(c, old_x)));
            store(active, y, fma(-s, old_x, multiply(c, old_y)));
        },
        Steps{x, incx}, Steps{y, incy});
}

// Each flag leaves out the products with the elements of H that are 1 or -1.
template <class T> void rotm(int64_t n, T* x, int64_t incx, T* y, int64_t incy, const T* param)
{
    const T flag = param[0], h11 = param[1], h21 = param[2], h12 = param[3], h22 = param[4];
    const auto apply = [=](auto new_x, auto new_y) INLINED {
        for_each<T>(
            n,
            [=](auto active, T* x, T* y) INLINED {
                const auto old_x = load(active, x), old_y = load(active, y);
                store(active, x, new_x(old_x, old_y));
                store(active, y, new_y(old_x, old_y));
            },
            Steps{x, incx}, Steps{y, incy});
    };
    if (flag == -1)
        apply([=](auto x, auto y) INLINED { return fma(h12, y, multiply(h11, x)); },
            [=](auto x, auto y) INLINED { return fma(h22, y, multiply(h21, x)); });
    else if (flag == 0)
        apply([=](auto x, auto y) INLINED { return fma(h12, y, x); }, [=](auto x, auto y) INLINED { return fma(h21, x, y); });
    else if (flag == 1)
        apply([=](auto x, auto y) INLINED { return fma(h11, x, y); },
            [=](auto x, auto y) INLINED { return fma(T(-1), x, multiply(h22, y)); });
}

#define FOR_TYPE(T)                                                                     \
    template void copy(int64_t, const T*, int64_t, T*, int64_t);                        \
    template void swap(int64_t, T*, int64_t, T*, int64_t);                              \
    template void axpy(int64_t, Scalar<T>, const T*, int64_t, T*, int64_t);             \
    template void axpy_short(int64_t, Scalar<T>, const T*, int64_t, T*, int64_t);       \
    template void axpy_all(int64_t, const T(&)[2], const T* const(&)[2], T*, bool);     \
    template void axpby(int64_t, Scalar<T>, const T*, int64_t, Scalar<T>, T*, int64_t); \
    template void scal(int64_t, T, T*, int64_t);                                        \
    template void zero(int64_t, T*, int64_t);                                           \
    template void rot(int64_t, T*, int64_t, T*, int64_t, Real<T>, Real<T>);
#define FOR_REAL(R)                                                                                                     \
    FOR_TYPE(R)                                                                                                         \
    FOR_TYPE(Complex<R>)                                                                                                \
    template void rotm(int64_t, R*, int64_t, R*, int64_t, const R*);                                                    \
    template void axpy_all(int64_t, const R(&)[4], const R* const(&)[4], R*, bool);                                     \
    template void scal(int64_t, R, Complex<R>*, int64_t);                                                               \
    template void axpy<Complex<R>, true>(int64_t, const Complex<R>&, const Complex<R>*, int64_t, Complex<R>*, int64_t); \
    template void axpby<Complex<R>, true>(int64_t, const Complex<R>&, const Complex<R>*, int64_t, const Complex<R>&, Complex<R>*, int64_t);
FOR_REAL(float)
FOR_REAL(double)
template void scal(int64_t, float, Fp16*);
template void scal(int64_t, float, Bf16*);
template void scal(int64_t, Complex<float>, Complex<Fp16>*);
template void scal(int64_t, Complex<float>, Complex<Bf16>*);

}  // namespace blas::kernel

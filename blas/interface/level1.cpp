// Level 1 but for the rotations: each routine once for all element types, then its exported forms.
#include "blas/interface/level1.hpp"

#include <cmath>

#include "blas/kernel/vectors/vector.hpp"

namespace blas {
namespace {

template <class T> INLINE void copy(const char* entry, int n, const void* x, int incx, void* y, int incy)
{
    run(entry, {}, n, n <= 0 || !x || !y, kernel::copy<T>, n, first<T>(x, n, incx), incx, first<T>(y, n, incy), incy);
}

template <class T> INLINE void swap(const char* entry, int n, void* x, int incx, void* y, int incy)
{
    run(entry, {}, n, n <= 0 || !x || !y, kernel::swap<T>, n, first<T>(x, n, incx), incx, first<T>(y, n, incy), incy);
}

// x *= alpha, a T or a real number.
template <class T, class Factor> INLINE void scal(const char* entry, int n, Factor alpha, void* x, int incx)
{
    const bool idle = n <= 0 || incx <= 0 || !x || equals(alpha, Real<T>(1));
    run(entry, {.count = is_complex<T>}, n, idle, kernel::scal<T, Factor>, n, alpha, static_cast<T*>(x), incx);
}

// n times the same alpha x added to the same y, in one step.
template <class T, bool conjugate> void add_repeatedly(int n, kernel::Scalar<T> alpha, const T* x, T* y)
{
    using R = Real<T>;
    if constexpr (is_complex<T>) {
        const T v{x->re, conjugate ? -x->im : x->im};
        const R re = std::fma(v.re, alpha.re, -(alpha.im * v.im)), im = std::fma(v.re, alpha.im, alpha.re * v.im);
        y->re = std::fma(R(n), re, y->re);
        y->im = std::fma(R(n), im, y->im);
    } else {
        *y = std::fma(R(n) * alpha, *x, *y);
    }
}

template <class T, bool conjugate = false>
INLINE void axpy(const char* entry, int n, const void* given_alpha, const void* x, int incx, void* y, int incy)
{
    static constexpr T zero{};
    const T& alpha = given_alpha ? *static_cast<const T*>(given_alpha) : zero;
    const bool idle = n <= 0 || !x || !y || equals(alpha, Real<T>(0));
    if (incx == 0 && incy == 0)
        return run(entry, {by_default}, n, idle, add_repeatedly<T, conjugate>, n, alpha, static_cast<const T*>(x), static_cast<T*>(y));
    run(entry, {}, n, idle, kernel::axpy<T, conjugate>, n, alpha, first<T>(x, n, incx), incx, first<T>(y, n, incy), incy);
}

// y is not multiplied by a beta of 1, and real x not by an alpha of 1 when it replaces y.
template <class T> void combine(int n, const T* alpha, const T* x, int incx, const T* beta, T* y, int incy)
{
    using R = Real<T>;
    if (!is_complex<T> && equals(*beta, R(0)) && equals(*alpha, R(1))) kernel::copy(n, x, incx, y, incy);
    else if (equals(*beta, R(1))) kernel::axpy(n, *alpha, x, incx, y, incy);
    else kernel::axpby(n, *alpha, x, incx, *beta, y, incy);
}
template <class T>
INLINE void axpby(const char* entry, int n, const void* given_alpha, const void* x, int incx, const void* given_beta, void* y, int incy)
{
    using R = Real<T>;
    const T *const alpha = static_cast<const T*>(given_alpha), *const beta = static_cast<const T*>(given_beta);
    const bool idle = n <= 0 || !x || !y || !alpha || !beta || (equals(*alpha, R(0)) && equals(*beta, R(1)));
    run(entry, {.count = !is_complex<T>}, n, idle, combine<T>, n, alpha, first<T>(x, n, incx), incx, beta, first<T>(y, n, incy), incy);
}

template <class T, bool conjugate = false>
INLINE T dot(const char* entry, int n, const void* x, int incx, const void* y, int incy, const char* algorithm = general)
{
    return run(entry, {.algorithm = algorithm, .idle_calls = false}, n, n <= 0 || !x || !y, kernel::dot<T, conjugate>, n,
        first<T>(x, n, incx), incx, first<T>(y, n, incy), incy);
}

INLINE double dsdot(const char* entry, int n, const float* x, int incx, const float* y, int incy)
{
    return run(entry, {}, n, n <= 0 || !x || !y, kernel::dsdot, n, first<float>(x, n, incx), incx, first<float>(y, n, incy), incy);
}
INLINE float sdsdot(const char* entry, int n, float alpha, const float* x, int incx, const float* y, int incy)
{
    const double sum = dsdot(entry, n, x, incx, y, incy);
    return n <= 0 || !x || !y ? alpha : float(alpha + sum);
}

template <class T> INLINE Real<T> asum(const char* entry, int n, const void* x, int incx)
{
    return run(entry, {}, n, n <= 0 || incx <= 0 || !x, kernel::asum<T>, n, static_cast<const T*>(x), incx);
}

template <class T> INLINE Real<T> nrm2(const char* entry, int n, const void* x, int incx)
{
    return run(entry, {}, n, n <= 0 || !x, kernel::nrm2<T>, n, first<T>(x, n, incx), incx);
}

// Positions count from 1; 0 means none.
template <class T, bool largest> INLINE int64_t position(const char* entry, int n, const void* x, int incx)
{
    return run(entry, {}, n, n <= 0 || incx <= 0 || !x, largest ? kernel::iamax<T> : kernel::iamin<T>, n, static_cast<const T*>(x), incx);
}
// Fortran programs do the same. C programs count from 0, and get 0 also for none.
template <class F> using Position = std::conditional_t<std::is_same_v<F, C>, size_t, int>;
template <class F> Position<F> counted(int64_t position) { return std::is_same_v<F, C> && position > 0 ? position - 1 : position; }

template <class T> struct ByValue;
template <> struct ByValue<Complex<float>> {
    using Type = vblas_complex_float;
};
template <> struct ByValue<Complex<double>> {
    using Type = vblas_complex_double;
};
template <class T> INLINE typename ByValue<T>::Type by_value(T a)
{
    typename ByValue<T>::Type value;
    __real__ value = a.re;
    __imag__ value = a.im;
    return value;
}

}  // namespace
}  // namespace blas

using namespace blas;

#define COPY(F, name, T, V)                                                                    \
    void name(F::Int n, const V* x, F::Int incx, V* y, F::Int incy)                            \
    {                                                                                          \
        if (given(n, incx, incy)) copy<T>(__func__, value(n), x, value(incx), y, value(incy)); \
    }
#define SWAP(F, name, T, V)                                                                    \
    void name(F::Int n, V* x, F::Int incx, V* y, F::Int incy)                                  \
    {                                                                                          \
        if (given(n, incx, incy)) swap<T>(__func__, value(n), x, value(incx), y, value(incy)); \
    }
ALL_ENTRIES(COPY, copy)
ALL_ENTRIES(SWAP, swap)

#define SCAL(F, name, T, V, Factor)                                                                            \
    void name(F::Int n, F::Scalar<Factor> alpha, V* x, F::Int incx)                                            \
    {                                                                                                          \
        if (given(n, alpha, incx)) scal<T>(__func__, value(n), value<Factor>(address(alpha)), x, value(incx)); \
    }
BOTH_FORMS(SCAL, sscal, float, float, float)
BOTH_FORMS(SCAL, dscal, double, double, double)
BOTH_FORMS(SCAL, csscal, Complex<float>, void, float)
BOTH_FORMS(SCAL, zdscal, Complex<double>, void, double)
BOTH_FORMS(SCAL, cscal, Complex<float>, void, Complex<float>)
BOTH_FORMS(SCAL, zscal, Complex<double>, void, Complex<double>)

#define AXPY(F, name, T, V, conjugate)                                                              \
    void name(F::Int n, F::Scalar<T> alpha, const V* x, F::Int incx, V* y, F::Int incy)             \
    {                                                                                               \
        if (given(n, incx, incy) && (is_complex<T> || given(alpha)))                                \
            axpy<T, conjugate>(__func__, value(n), address(alpha), x, value(incx), y, value(incy)); \
    }
#define AXPBY(F, name, T, V)                                                                               \
    void name(F::Int n, F::Scalar<T> alpha, const V* x, F::Int incx, F::Scalar<T> beta, V* y, F::Int incy) \
    {                                                                                                      \
        if (given(n, incx, incy) && (is_complex<T> || given(alpha, beta)))                                 \
            axpby<T>(__func__, value(n), address(alpha), x, value(incx), address(beta), y, value(incy));   \
    }
ALL_ENTRIES(AXPY, axpy, false)
COMPLEX_ENTRIES(AXPY, axpyc, true)
ALL_ENTRIES(AXPBY, axpby)

#define DOT(F, name, T, V)                                                                            \
    T name(F::Int n, const T* x, F::Int incx, const T* y, F::Int incy)                                \
    {                                                                                                 \
        return given(n, incx, incy) ? dot<T>(__func__, value(n), x, value(incx), y, value(incy)) : 0; \
    }
#define COMPLEX_DOT(F, name, T, V, conjugate)                                                                                \
    ByValue<T>::Type name(F::Int n, const void* x, F::Int incx, const void* y, F::Int incy)                                  \
    {                                                                                                                        \
        return by_value(given(n, incx, incy) ? dot<T, conjugate>(__func__, value(n), x, value(incx), y, value(incy)) : T{}); \
    }
#define DOT_BY_ADDRESS(name, T, conjugate)                                                                          \
    void cblas_##name##_sub(int n, const void* x, int incx, const void* y, int incy, void* result)                  \
    {                                                                                                               \
        if (given(result)) *static_cast<T*>(result) = dot<T, conjugate>(__func__, n, x, incx, y, incy, by_default); \
    }
#define DOTS_BY_ADDRESS(t, T, V) DOT_BY_ADDRESS(t##dotu, T, false) DOT_BY_ADDRESS(t##dotc, T, true)
REAL_ENTRIES(DOT, dot)
COMPLEX_ENTRIES(COMPLEX_DOT, dotu, false)
COMPLEX_ENTRIES(COMPLEX_DOT, dotc, true)
COMPLEX_TYPES(DOTS_BY_ADDRESS)

#define DSDOT(F, name)                                                                               \
    double name(F::Int n, const float* x, F::Int incx, const float* y, F::Int incy)                  \
    {                                                                                                \
        return given(n, incx, incy) ? dsdot(__func__, value(n), x, value(incx), y, value(incy)) : 0; \
    }
#define SDSDOT(F, name)                                                                                                    \
    float name(F::Int n, F::Scalar<float> alpha, const float* x, F::Int incx, const float* y, F::Int incy)                 \
    {                                                                                                                      \
        return given(n, alpha, incx, incy) ? sdsdot(__func__, value(n), value(alpha), x, value(incx), y, value(incy)) : 0; \
    }
BOTH_FORMS(DSDOT, dsdot)
BOTH_FORMS(SDSDOT, sdsdot)

#define MEASURE(F, name, T, V, routine) \
    Real<T> name(F::Int n, const V* x, F::Int incx) { return given(n, incx) ? routine<T>(__func__, value(n), x, value(incx)) : 0; }
REAL_ENTRIES(MEASURE, asum, asum)
BOTH_FORMS(MEASURE, scasum, Complex<float>, void, asum)
BOTH_FORMS(MEASURE, dzasum, Complex<double>, void, asum)
REAL_ENTRIES(MEASURE, nrm2, nrm2)
BOTH_FORMS(MEASURE, scnrm2, Complex<float>, void, nrm2)
BOTH_FORMS(MEASURE, dznrm2, Complex<double>, void, nrm2)

#define POSITION(F, name, T, V, largest)                                                                  \
    Position<F> name(F::Int n, const V* x, F::Int incx)                                                   \
    {                                                                                                     \
        return given(n, incx) ? counted<F>(position<T, largest>(__func__, value(n), x, value(incx))) : 0; \
    }
#define POSITIONS(t, T, V) BOTH_FORMS(POSITION, i##t##amax, T, V, true) BOTH_FORMS(POSITION, i##t##amin, T, V, false)
ALL_TYPES(POSITIONS)

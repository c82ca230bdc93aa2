// Level 1 but for the rotations: each routine once for all element types, then its exported forms.
#include "blas/interface/level1.hpp"

#include <cmath>

#include "blas/kernel/vector.hpp"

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
INLINE void axpy(const char* entry, int n, const T* given_alpha, const void* x, int incx, void* y, int incy)
{
    static constexpr T zero{};
    const T& alpha = given_alpha ? *given_alpha : zero;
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
template <class T> INLINE void axpby(const char* entry, int n, const T* alpha, const void* x, int incx, const T* beta, void* y, int incy)
{
    using R = Real<T>;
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
// C programs count from 0, and get 0 also for none.
size_t from_zero(int64_t position) { return position ? position - 1 : 0; }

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

#define COPY(t, T, V)                                                                                             \
    void cblas_##t##copy(int n, const V* x, int incx, V* y, int incy) { copy<T>(__func__, n, x, incx, y, incy); } \
    void t##copy_(const int* n, const V* x, const int* incx, V* y, const int* incy)                               \
    {                                                                                                             \
        if (given(n, incx, incy)) copy<T>(__func__, *n, x, *incx, y, *incy);                                      \
    }
ALL_TYPES(COPY)

#define SWAP(t, T, V)                                                                                       \
    void cblas_##t##swap(int n, V* x, int incx, V* y, int incy) { swap<T>(__func__, n, x, incx, y, incy); } \
    void t##swap_(const int* n, V* x, const int* incx, V* y, const int* incy)                               \
    {                                                                                                       \
        if (given(n, incx, incy)) swap<T>(__func__, *n, x, *incx, y, *incy);                                \
    }
ALL_TYPES(SWAP)

#define SCAL_BY_REAL(t, T, V)                                                                            \
    void cblas_##t##scal(int n, Real<T> alpha, V* x, int incx) { scal<T>(__func__, n, alpha, x, incx); } \
    void t##scal_(const int* n, const Real<T>* alpha, V* x, const int* incx)                             \
    {                                                                                                    \
        if (given(n, alpha, incx)) scal<T>(__func__, *n, *alpha, x, *incx);                              \
    }
REAL_FACTORS(SCAL_BY_REAL)

#define SCAL_BY_COMPLEX(t, T, V)                                                                   \
    void cblas_##t##scal(int n, const V* alpha, V* x, int incx)                                    \
    {                                                                                              \
        if (given(alpha)) scal<T>(__func__, n, *static_cast<const T*>(alpha), x, incx);            \
    }                                                                                              \
    void t##scal_(const int* n, const V* alpha, V* x, const int* incx)                             \
    {                                                                                              \
        if (given(n, alpha, incx)) scal<T>(__func__, *n, *static_cast<const T*>(alpha), x, *incx); \
    }
COMPLEX_TYPES(SCAL_BY_COMPLEX)

#define AXPY_REAL(t, T, V)                                                                                                      \
    void cblas_##t##axpy(int n, T alpha, const T* x, int incx, T* y, int incy) { axpy(__func__, n, &alpha, x, incx, y, incy); } \
    void t##axpy_(const int* n, const T* alpha, const T* x, const int* incx, T* y, const int* incy)                             \
    {                                                                                                                           \
        if (given(n, alpha, incx, incy)) axpy(__func__, *n, alpha, x, *incx, y, *incy);                                         \
    }
REAL_TYPES(AXPY_REAL)

#define AXPY_COMPLEX(name, T, conjugate)                                                                              \
    void cblas_##name(int n, const void* alpha, const void* x, int incx, void* y, int incy)                           \
    {                                                                                                                 \
        axpy<T, conjugate>(__func__, n, static_cast<const T*>(alpha), x, incx, y, incy);                              \
    }                                                                                                                 \
    void name##_(const int* n, const void* alpha, const void* x, const int* incx, void* y, const int* incy)           \
    {                                                                                                                 \
        if (given(n, incx, incy)) axpy<T, conjugate>(__func__, *n, static_cast<const T*>(alpha), x, *incx, y, *incy); \
    }
#define AXPY_AND_AXPYC(t, T, V) AXPY_COMPLEX(t##axpy, T, false) AXPY_COMPLEX(t##axpyc, T, true)
COMPLEX_TYPES(AXPY_AND_AXPYC)

#define AXPBY_REAL(t, T, V)                                                                                         \
    void cblas_##t##axpby(int n, T alpha, const T* x, int incx, T beta, T* y, int incy)                             \
    {                                                                                                               \
        axpby(__func__, n, &alpha, x, incx, &beta, y, incy);                                                        \
    }                                                                                                               \
    void t##axpby_(const int* n, const T* alpha, const T* x, const int* incx, const T* beta, T* y, const int* incy) \
    {                                                                                                               \
        if (given(n, alpha, beta, incx, incy)) axpby(__func__, *n, alpha, x, *incx, beta, y, *incy);                \
    }
REAL_TYPES(AXPBY_REAL)

#define AXPBY_COMPLEX(t, T, V)                                                                                                        \
    void cblas_##t##axpby(int n, const V* alpha, const V* x, int incx, const V* beta, V* y, int incy)                                 \
    {                                                                                                                                 \
        axpby(__func__, n, static_cast<const T*>(alpha), x, incx, static_cast<const T*>(beta), y, incy);                              \
    }                                                                                                                                 \
    void t##axpby_(const int* n, const V* alpha, const V* x, const int* incx, const V* beta, V* y, const int* incy)                   \
    {                                                                                                                                 \
        if (given(n, incx, incy)) axpby(__func__, *n, static_cast<const T*>(alpha), x, *incx, static_cast<const T*>(beta), y, *incy); \
    }
COMPLEX_TYPES(AXPBY_COMPLEX)

#define DOT_REAL(t, T, V)                                                                                                 \
    T cblas_##t##dot(int n, const T* x, int incx, const T* y, int incy) { return dot<T>(__func__, n, x, incx, y, incy); } \
    T t##dot_(const int* n, const T* x, const int* incx, const T* y, const int* incy)                                     \
    {                                                                                                                     \
        return given(n, incx, incy) ? dot<T>(__func__, *n, x, *incx, y, *incy) : 0;                                       \
    }
REAL_TYPES(DOT_REAL)

#define DOT_COMPLEX(name, T, conjugate)                                                                             \
    ByValue<T>::Type cblas_##name(int n, const void* x, int incx, const void* y, int incy)                          \
    {                                                                                                               \
        return by_value(dot<T, conjugate>(__func__, n, x, incx, y, incy));                                          \
    }                                                                                                               \
    ByValue<T>::Type name##_(const int* n, const void* x, const int* incx, const void* y, const int* incy)          \
    {                                                                                                               \
        return by_value(given(n, incx, incy) ? dot<T, conjugate>(__func__, *n, x, *incx, y, *incy) : T{});          \
    }                                                                                                               \
    void cblas_##name##_sub(int n, const void* x, int incx, const void* y, int incy, void* result)                  \
    {                                                                                                               \
        if (given(result)) *static_cast<T*>(result) = dot<T, conjugate>(__func__, n, x, incx, y, incy, by_default); \
    }
#define DOTU_AND_DOTC(t, T, V) DOT_COMPLEX(t##dotu, T, false) DOT_COMPLEX(t##dotc, T, true)
COMPLEX_TYPES(DOTU_AND_DOTC)

double cblas_dsdot(int n, const float* x, int incx, const float* y, int incy) { return dsdot(__func__, n, x, incx, y, incy); }
double dsdot_(const int* n, const float* x, const int* incx, const float* y, const int* incy)
{
    return given(n, incx, incy) ? dsdot(__func__, *n, x, *incx, y, *incy) : 0;
}
float cblas_sdsdot(int n, float alpha, const float* x, int incx, const float* y, int incy)
{
    return sdsdot(__func__, n, alpha, x, incx, y, incy);
}
float sdsdot_(const int* n, const float* alpha, const float* x, const int* incx, const float* y, const int* incy)
{
    return given(n, alpha, incx, incy) ? sdsdot(__func__, *n, *alpha, x, *incx, y, *incy) : 0;
}

#define MEASURE(t, T, V)                                                                                                         \
    Real<T> cblas_##t##asum(int n, const V* x, int incx) { return asum<T>(__func__, n, x, incx); }                               \
    Real<T> t##asum_(const int* n, const V* x, const int* incx) { return given(n, incx) ? asum<T>(__func__, *n, x, *incx) : 0; } \
    Real<T> cblas_##t##nrm2(int n, const V* x, int incx) { return nrm2<T>(__func__, n, x, incx); }                               \
    Real<T> t##nrm2_(const int* n, const V* x, const int* incx) { return given(n, incx) ? nrm2<T>(__func__, *n, x, *incx) : 0; }
REAL_RESULTS(MEASURE)

#define POSITION(name, T, V, largest)                                                                                  \
    size_t cblas_##name(int n, const V* x, int incx) { return from_zero(position<T, largest>(__func__, n, x, incx)); } \
    int name##_(const int* n, const V* x, const int* incx) { return given(n, incx) ? position<T, largest>(__func__, *n, x, *incx) : 0; }
#define POSITIONS(t, T, V) POSITION(i##t##amax, T, V, true) POSITION(i##t##amin, T, V, false)
ALL_TYPES(POSITIONS)

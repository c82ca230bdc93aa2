// Plane rotations: their application by a kernel, and their generation from two numbers, here.
//
// The order of operations in the generators is part of their results. Single precision takes square roots in double.
#include <cmath>
#include <limits>
#include <utility>

#include "blas/interface/level1.hpp"
#include "blas/kernel/vectors/vector.hpp"

namespace blas {
namespace {

template <class T> INLINE void rot(const char* entry, int n, void* x, int incx, void* y, int incy, Real<T> c, Real<T> s)
{
    // Complex vectors go to the kernel even with c = 1 and s = 0. A NaN in c or s compares false
    // here, so such a call is not idle.
    const bool identity = !is_complex<T> && c == 1 && s == 0;
    run(entry, {}, n, n <= 0 || !x || !y || identity, kernel::rot<T>, n, first<T>(x, n, incx), incx, first<T>(y, n, incy), incy, c, s);
}

// The flag in param is not read here: a call whose flag asks for no rotation still counts as work.
template <class T> INLINE void rotm(const char* entry, int n, T* x, int incx, T* y, int incy, const T* param)
{
    run(entry, {}, n, n <= 0 || !x || !y || !param, kernel::rotm<T>, n, first<T>(x, n, incx), incx, first<T>(y, n, incy), incy, param);
}

// scale * sqrt(squares) + more
float scaled_root(float scale, float squares, float more = 0) { return float(double(scale) * std::sqrt(double(squares))) + more; }
double scaled_root(double scale, double squares, double more = 0) { return std::fma(scale, std::sqrt(squares), more); }

// What two magnitudes are divided by before they are squared: their sum, or the larger one if the sum overflows.
template <class R> R common_scale(R a, R b, R sum) { return std::isinf(sum) ? std::fmax(a, b) : sum; }

// Leaves r in a and, in b, one number from which c and s can be found again. For a = 3, b = 4:
// scale 7, length 7 * sqrt(25 / 49) = 5, so r = 5, c = 0.6, s = 0.8, and b becomes 1 / c = 1.67.
template <class R> void generate(R& a, R& b, R& c, R& s)
{
    const R size_a = std::fabs(a), size_b = std::fabs(b), scale = common_scale(size_a, size_b, size_a + size_b);
    // Both numbers are zero, and dividing by scale would give NaN.
    if (scale == 0) {
        c = 1;
        s = a = b = 0;
        return;
    }
    // On a tie b leads and gives r its sign: a = 1, b = -1 has r = -1.41.
    const bool a_leads = size_a > size_b;
    const R u = a / scale, v = b / scale, length = scaled_root(scale, std::fma(u, u, v * v));
    const R r = (a_leads ? a : b) < 0 ? -length : length;
    // c and s need the old a and b, which are overwritten only below.
    c = a / r;
    s = b / r;
    // When b leads, 1 / c is at least 1.41 in magnitude, so a plain 1 is free to mark c = 0.
    b = a_leads ? s : c != 0 ? 1 / c : 1;
    a = r;
}

// |a| + more
template <class R> R modulus(Complex<R> a, R more = 0)
{
    const R re = std::fabs(a.re), im = std::fabs(a.im), larger = re < im ? im : re;
    if (larger == 0) return more;
    const R t = (re < im ? a.re : a.im) / larger;
    return scaled_root(larger, std::fma(t, t, R(1)), more);
}

// c stays real; s is the direction of a times conj(b), over the norm. For a = 3, b = 4i: size 3,
// norm 5, c = 0.6, s = -0.8i, and a becomes 5.
template <class R> void generate(Complex<R>& a, Complex<R> b, R& c, Complex<R>& s)
{
    // A zero a has no direction, since size would be 0 below. With b zero too this still gives c =
    // 0, s = 1, unlike the real generator.
    if (a.re == 0 && a.im == 0) {
        a = b;
        c = 0;
        s = {1, 0};
        return;
    }
    // The third argument is |a| + |b|, formed in one call so that the sum is rounded as
    // scaled_root does it.
    const R size = modulus(a), scale = common_scale(size, modulus(b), modulus(b, size));
    R squares = 0;
    for (const R part : {a.im, a.re, b.re, b.im}) squares = std::fma(part / scale, part / scale, squares);
    const R norm = scaled_root(scale, squares);
    const Complex<R> direction{a.re / size, a.im / size};
    c = size / norm;
    s = {std::fma(direction.im, b.im, direction.re * b.re) / norm, std::fma(direction.im, b.re, -(direction.re * b.im)) / norm};
    a = {norm * direction.re, norm * direction.im};
}

template <class R> INLINE void rotg(const char* entry, R* a, R* b, R* c, R* s)
{
    // The work is a lambda without captures, so that + can turn it into the function pointer from
    // which run deduces its types. The pointers are followed only inside it, after the test for
    // null.
    const auto work = [](R* a, R* b, R* c, R* s) { generate(*a, *b, *c, *s); };
    run(entry, {.algorithm = by_default, .count = false}, 0, !a || !b || !c || !s, +work, a, b, c, s);
}
template <class R> INLINE void rotg(const char* entry, Complex<R>* a, const Complex<R>* b, R* c, Complex<R>* s)
{
    // Looked at before the work, which overwrites *a; !idle comes first because it guards the
    // access.
    const bool idle = !a || !b || !c || !s, exchange = !idle && a->re == 0 && a->im == 0;
    const auto work = [](Complex<R>* a, const Complex<R>* b, R* c, Complex<R>* s) { generate(*a, *b, *c, *s); };
    run(entry, {.algorithm = exchange ? by_default : general, .count = false}, 0, idle, +work, a, b, c, s);
}

// A modified rotation as programs get it: a flag for the elements that are implied, and all four of them.
template <class R> struct Modified {
    // The order is that of param[0] to param[4]. Flag 0 implies h11 = h22 = 1, flag 1 implies h21
    // = -1 and h12 = 1, and -1 implies nothing.
    R flag, h11, h21, h12, h22;
};

// Finds H such that H (x1, y1) = (new x1, 0). False when the weights d1 and d2 allow none.
template <class R> bool eliminate(R& d1, R& d2, R& x1, R y1, Modified<R>& h)
{
    const R p1 = d1 * x1, p2 = d2 * y1, q1 = std::fabs(p1 * x1), q2 = std::fabs(p2 * y1);
    // The larger weighted square is the one divided by. For d1 = d2 = 1, x1 = 2, y1 = 1: h21 =
    // -0.5, h12 = 0.5, u = 1.25, so both weights become 0.8 and x1 becomes 2.5.
    if (q1 > q2) {
        h = {0, 1, -y1 / x1, p2 / p1, 1};
        const R u = std::fma(-h.h21, h.h12, R(1));
        // Written as a negation so that a NaN fails as well.
        if (!(u > 0)) return false;
        d1 /= u;
        d2 /= u;
        x1 *= u;
    } else {
        if (d2 < 0 && q1 <= q2) return false;  // but a NaN goes on, to be seen in the result
        h = {1, p1 / p2, -1, 1, x1 / y1};
        const R u = std::fma(h.h22, h.h11, R(1));
        // The weights change places: d2 gets the old d1 / u, and exchange hands back the old d2
        // for d1.
        d1 = std::exchange(d2, d1 / u) / u;
        x1 = y1 * u;
    }
    return true;
}

// Brings a weight between 2^-24 and 2^24, and what belongs to it along. Says whether that was necessary.
template <class R, class... Row> bool rescale(R& weight, Row&... row)
{
    bool scaled = false;
    const auto multiply = [&](R factor, R root) {
        // factor * root * root is 1, so weight times the square of an element stays the same;
        // powers of two keep this exact short of underflow or overflow.
        weight *= factor;
        ((row *= root), ...);
        scaled = true;
    };
    while (weight != 0 && std::fabs(double(weight)) <= 5.9604645e-8) multiply(0x1p24, 0x1p-12);
    while (std::fabs(weight) > R(0x1p24) && std::isfinite(weight)) multiply(0x1p-24, 0x1p12);
    return scaled;
}

template <class R> void generate_modified(R& d1, R& d2, R& x1, R y1, R* param)
{
    const bool possible = !(d1 < 0);
    // With no weight or no length in x1, exchanging the two is enough. The flag 1 implies the
    // other two elements, so param[2] and param[3] stay as they were.
    if (possible && (d1 == 0 || x1 == 0) && d2 > 0 && y1 != 0) {
        x1 = y1;
        std::swap(d1, d2);
        param[0] = 1;
        param[1] = param[4] = 0;
        return;
    }
    // Only the flag is written; weights, x1 and the rest of param stay.
    if (d2 == 0 || y1 == 0 || (possible && d2 * y1 == 0)) {  // y1 is gone already, or as good as
        param[0] = -2;
        return;
    }
    Modified<R> h;
    if (possible && eliminate(d1, d2, x1, y1, h)) {
        // Two separate variables, because both calls must run; joined by || the second could be
        // skipped. Scaled elements no longer have their implied values, hence the flag -1.
        const bool first = rescale(d1, x1, h.h11, h.h12), second = rescale(d2, h.h21, h.h22);
        if (first || second) h.flag = -1;
    } else {
        d1 = d2 = x1 = 0;
        h = {-1, 0, 0, 0, 0};
    }
    // Implied elements are not written: param keeps there what the caller had.
    param[0] = h.flag;
    if (h.flag != 0) param[1] = h.h11, param[4] = h.h22;
    if (h.flag != 1) param[2] = h.h21, param[3] = h.h12;
}

template <class R> INLINE void rotmg(const char* entry, R* d1, R* d2, R* x1, R y1, R* param)
{
    // An infinite input makes the call idle, and then nothing is written, not even the flag.
    const bool idle = !d1 || !d2 || !x1 || !param || std::isinf(*d1) || std::isinf(*d2) || std::isinf(*x1) || std::isinf(y1);
    const auto work = [](R* d1, R* d2, R* x1, R y1, R* param) { generate_modified(*d1, *d2, *x1, y1, param); };
    run(entry, {.algorithm = by_default, .count = false}, 0, idle, +work, d1, d2, x1, y1, param);
}

}  // namespace
}  // namespace blas

using namespace blas;

// T is passed explicitly because complex vectors arrive as void pointers, from which it cannot be
// deduced.
#define ROT(F, name, T, V)                                                                                              \
    void name(F::Int n, V* x, F::Int incx, V* y, F::Int incy, F::Scalar<Real<T>> c, F::Scalar<Real<T>> s)               \
    {                                                                                                                   \
        if (given(n, incx, incy, c, s)) rot<T>(__func__, value(n), x, value(incx), y, value(incy), value(c), value(s)); \
    }
REAL_ENTRIES(ROT, rot)
BOTH_FORMS(ROT, csrot, Complex<float>, void)
BOTH_FORMS(ROT, zdrot, Complex<double>, void)

#define ROTM(F, name, T, V)                                                                        \
    void name(F::Int n, T* x, F::Int incx, T* y, F::Int incy, const T* param)                      \
    {                                                                                              \
        if (given(n, incx, incy)) rotm(__func__, value(n), x, value(incx), y, value(incy), param); \
    }
#define ROTG(F, name, T, V) \
    void name(T* a, T* b, T* c, T* s) { rotg(__func__, a, b, c, s); }
#define ROTMG(F, name, T, V)                                          \
    void name(T* d1, T* d2, T* x1, F::Scalar<T> y1, T* param)         \
    {                                                                 \
        if (given(y1)) rotmg(__func__, d1, d2, x1, value(y1), param); \
    }
REAL_ENTRIES(ROTM, rotm)
REAL_ENTRIES(ROTG, rotg)
REAL_ENTRIES(ROTMG, rotmg)

#define ROTG_COMPLEX(t, T, V)                                                                \
    void t##rotg_(V* a, const V* b, Real<T>* c, V* s)                                        \
    {                                                                                        \
        rotg(__func__, static_cast<T*>(a), static_cast<const T*>(b), c, static_cast<T*>(s)); \
    }
COMPLEX_TYPES(ROTG_COMPLEX)

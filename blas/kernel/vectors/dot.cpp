// Dot products. The order of additions is part of a result: which lane an element goes to, how sums are joined, and what
// is rounded on the way. That is why those of float, double and complex numbers, and of short vectors, differ.
#include <arm_neon.h>

#include "blas/kernel/vectors/formula.hpp"
#include "blas/kernel/vectors/vector.hpp"

namespace blas::kernel {
namespace {

template <class V> INLINE auto lane_sum(V a) { return svaddv(svptrue_b8(), a); }

// sum + x y of real numbers, one after the other. Products of floats are exact in double, where adding them takes less time than fma.
template <class S, class R> INLINE S add_in_order(int64_t n, Steps<const R> x, Steps<const R> y, S sum)
{
    for_each_single(
        n,
        [&](Single, const R* x, const R* y) INLINED {
            if constexpr (sizeof(S) > sizeof(R)) sum += S(*x) * S(*y);
            else sum = fma(*x, *y, sum);
        },
        x, y);
    return sum;
}

// A vector of floats that lie apart. 64-bit offsets, because 32 bits don't reach far enough: hence two halves.
INLINE svfloat32_t gather(svbool_t active, const float* x, int64_t increment)
{
    const auto half = [=](svbool_t active, const float* x) INLINED {
        return svreinterpret_u32(svld1uw_gather_index_u64(active, reinterpret_cast<const uint32_t*>(x), svindex_s64(0, increment)));
    };
    return svreinterpret_f32(svuzp1(half(svunpklo(active), x), half(svunpkhi(active), x + int64_t(svcntd()) * increment)));
}

// The products of whole blocks of `width` vectors, added to four sums one after the other; join is called with these. n, x and y move
// on to what is left. Short vectors, of which programs have many, pay nothing for it.
template <int width, class R, class Add, class Join>
INLINE void sum_blocks(int64_t& n, const R*& x, const R*& y, Add add_product, Join join)
{
    using S = Sve<R>;
    if (n < width * S::lanes()) return;
    registers<typename S::Vector, 4>([&](auto sum) INLINED {
        unroll<4>([&](auto k) INLINED { sum[k] = S::zero(); });
        for_each_block<width, R>(
            n,
            [&](const R* x, const R* y) INLINED {
                unroll<width>([&](auto k) INLINED {
                    sum[k % 4] = add_product(S::all(), sum[k % 4], svld1_vnum(S::all(), x, k), svld1_vnum(S::all(), y, k));
                });
            },
            x, y);
        join(sum);
    });
}

// Float: all goes into one vector of sums at last, also what is left of the blocks and what lies apart.
float dot_product(int64_t n, Steps<const float> x, Steps<const float> y)
{
    using S = Sve<float>;
    const auto add_product = [](svbool_t active, auto sum, auto x, auto y) INLINED { return svmla_m(active, sum, x, y); };
    svfloat32_t sum = S::zero();
    if (x.increment == 1 && y.increment == 1) {
        sum_blocks<8>(
            n, x.first, y.first, add_product, [&](auto part) INLINED { sum = add(add(part[1], add(part[2], part[3])), part[0]); });
        for_each_rest<float>(
            n, [&](svbool_t active, auto* x, auto* y) INLINED { sum = add_product(active, sum, load(active, x), load(active, y)); },
            x.first, y.first);
    } else {
        for (int64_t i = 0; i < n; i += S::lanes()) {
            const svbool_t active = S::below(i, n);
            sum = add_product(active, sum, gather(active, x.first + i * x.increment, x.increment),
                gather(active, y.first + i * y.increment, y.increment));
        }
    }
    return lane_sum(sum);
}

// Double: what is left of the blocks is rounded product by product, and summed apart.
double dot_product(int64_t n, Steps<const double> x, Steps<const double> y)
{
    if (x.increment != 1 || y.increment != 1) return add_in_order(n, x, y, 0.0);
    double blocks = 0, rest = 0;
    sum_blocks<4>(
        n, x.first, y.first, [](svbool_t active, auto sum, auto x, auto y) INLINED { return svmla_x(active, sum, x, y); },
        [&](auto part) INLINED { blocks = lane_sum(add(add(part[0], part[1]), add(part[2], part[3]))); });
    for_each_rest<double>(
        n,
        [&](svbool_t active, auto* x, auto* y) INLINED { rest = svaddv(active, svmul_x(active, load(active, x), load(active, y))) + rest; },
        x.first, y.first);
    return blocks + rest;
}

// The lanes of real parts.
template <class R> INLINE svbool_t even_lanes()
{
    if constexpr (sizeof(R) == 4) return svtrn1_b32(svptrue_b32(), svpfalse());
    else return svtrn1_b64(svptrue_b64(), svpfalse());
}

template <class R> INLINE Complex<R> complex_lane_sum(svbool_t real_parts, typename Sve<R>::Vector sum)
{
    return {R(svaddv(real_parts, sum)), R(svaddv(svnot_z(Sve<R>::all(), real_parts), sum))};
}

// Complex: also apart, but fused. x is the factor whose real part comes first at unit stride, else y is.
template <bool conjugate, class R> Complex<R> dot_product(int64_t n, Steps<const Complex<R>> x, Steps<const Complex<R>> y)
{
    using V = typename Sve<R>::Vector;
    Complex<R> sum{};
    if (x.increment != 1 || y.increment != 1) {
        for_each_single(
            n, [&](Single, auto* x, auto* y) INLINED { sum = add_product(sum, *y, conjugate_if(conjugate, *x)); }, x, y);
        return sum;
    }
    const R *a = reals(x.first), *b = reals(y.first);
    n *= 2;
    const auto add_products = [](svbool_t active, V sum, V x, V y) INLINED { return add_product<conjugate>(active, sum, x, y); };
    const svbool_t real_parts = even_lanes<R>();
    sum_blocks<4>(n, a, b, add_products,
        [&](auto part) INLINED { sum = complex_lane_sum<R>(real_parts, add(add(part[0], part[1]), add(part[2], part[3]))); });
    V rest = Sve<R>::zero();
    for_each_rest<R>(
        n, [&](svbool_t active, auto* x, auto* y) INLINED { rest = add_products(active, rest, load(active, x), load(active, y)); }, a, b);
    const Complex<R> more = complex_lane_sum<R>(real_parts, rest);
    return {sum.re + more.re, sum.im + more.im};
}

// Eight sums of pairs of doubles. They are joined as neighbours: floats keep the lower and the upper pairs of four apart.
INLINE void add_sixteen(const double* x, const double* y, Registers<float64x2_t, 8> sum)
{
    unroll<8>([&](auto k) INLINED { sum[k] = vfmaq_f64(sum[k], vld1q_f64(x + 2 * k), vld1q_f64(y + 2 * k)); });
}
INLINE void add_sixteen(const float* x, const float* y, Registers<float64x2_t, 8> sum)
{
    unroll<4>([&](auto k) INLINED {
        const float32x4_t a = vld1q_f32(x + 4 * k), b = vld1q_f32(y + 4 * k);
        sum[k] = vfmaq_f64(sum[k], vcvt_f64_f32(vget_low_f32(a)), vcvt_f64_f32(vget_low_f32(b)));
        sum[k + 4] = vfmaq_f64(sum[k + 4], vcvt_high_f64_f32(a), vcvt_high_f64_f32(b));
    });
}

// The sum in double of whole groups of 16, of which n and the vectors are relieved.
template <class R> INLINE double add_sixteens(int64_t& n, Steps<const R>& x, Steps<const R>& y)
{
    double total = 0;
    registers<float64x2_t, 8>([&](auto sum) INLINED {
        unroll<8>([&](auto k) INLINED { sum[k] = vdupq_n_f64(0); });
        for (; n >= 16; n -= 16, x.first += 16, y.first += 16) add_sixteen(x.first, y.first, sum);
        const float64x2_t low = (sum[0] + sum[1]) + (sum[2] + sum[3]), high = (sum[4] + sum[5]) + (sum[6] + sum[7]);
        total = vaddvq_f64(low + high);
    });
    return total;
}

INLINE float add_fours(int64_t& n, Steps<const float>& x, Steps<const float>& y)
{
    float32x4_t sum = vdupq_n_f32(0);
    for (; n >= 4; n -= 4, x.first += 4, y.first += 4) sum = vfmaq_f32(sum, vld1q_f32(x.first), vld1q_f32(y.first));
    return vaddv_f32(vget_low_f32(sum) + vget_high_f32(sum));
}

}  // namespace

template <class T, bool conjugate> T dot(int64_t n, const T* x, int64_t incx, const T* y, int64_t incy)
{
    if constexpr (is_complex<T>) return dot_product<conjugate>(n, Steps{x, incx}, Steps{y, incy});
    else return dot_product(n, Steps{x, incx}, Steps{y, incy});
}

template <> float dot_short(int64_t n, const float* x, int64_t incx, const float* y, int64_t incy)
{
    Steps a{x, incx}, b{y, incy};
    const float sum = incx == 1 && incy == 1 ? add_fours(n, a, b) : 0;
    return add_in_order(n, a, b, sum);
}
template <> double dot_short(int64_t n, const double* x, int64_t incx, const double* y, int64_t incy)
{
    Steps a{x, incx}, b{y, incy};
    const double sum = incx == 1 && incy == 1 ? add_sixteens(n, a, b) : 0;
    return add_in_order(n, a, b, sum);
}
double dsdot(int64_t n, const float* x, int64_t incx, const float* y, int64_t incy)
{
    Steps a{x, incx}, b{y, incy};
    const double sum = incx == 1 && incy == 1 ? add_sixteens(n, a, b) : 0;
    return add_in_order(n, a, b, sum);
}

#define FOR_REAL(R)                                                                           \
    template R dot(int64_t, const R*, int64_t, const R*, int64_t);                            \
    template Complex<R> dot(int64_t, const Complex<R>*, int64_t, const Complex<R>*, int64_t); \
    template Complex<R> dot<Complex<R>, true>(int64_t, const Complex<R>*, int64_t, const Complex<R>*, int64_t);
FOR_REAL(float)
FOR_REAL(double)

}  // namespace blas::kernel

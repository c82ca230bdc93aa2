// Computes C column by column, each by a formula of the columns of the operands.
//
// Formulas take operands that lie in memory as C does. Any other one, transposed or conjugated, is copied first, block by block into a
// buffer that stays in the first cache.
#include "blas/kernel/matrices/elements.hpp"

#include <algorithm>
#include <utility>

#include "blas/kernel/matrices/panel_copy.hpp"
#include "blas/kernel/matrices/rectangle.hpp"

namespace blas::kernel {
namespace {

// What lies in memory as C does.
template <class T> struct InPlace {
    const T* first;
    int64_t ld;
};

// What operands are multiplied by.
template <class T> struct Factors {
    T alpha{}, beta{};
};

// c = formula(active, alpha, beta, x...) for every element; all of them are vectors, and what isn't active must raise no exceptions. One
// column after the other without gaps is one long column.
template <class T, class Formula, class... X>
[[gnu::noinline]] void for_each_element(int64_t m, int64_t n, T* c, int64_t ldc, Factors<T> factors, Formula formula, X... x)
{
    const auto alpha = repeat(factors.alpha), beta = repeat(factors.beta);
    const auto put = [&](svbool_t active, auto* c, auto*... x)
                         INLINED { svst1(active, c, formula(active, alpha, beta, svld1(active, x)...)); };
    if (ldc == m && (... && (x.ld == m))) m *= n, n = 1;
    for (int64_t j = 0; j < n; ++j) for_each_vector<T>(m, put, reals(c + j * ldc), reals(x.first + j * x.ld)...);
}

// C = X, every bit but the signs of conjugates.
template <class T> void copy(int64_t m, int64_t n, const Operand<T>& x, T* c, int64_t ldc)
{
    const auto same = [](auto, auto, auto, auto x) INLINED { return x; };
    const auto conjugate = [](auto, auto, auto, auto x) INLINED { return negate<T>(negated_places<T>(true), x); };
    const InPlace<T> columns{x.first, x.step_stride};
    if (x.lane_stride != 1) copy_transposed(n, m, x, c, ldc);
    else if (is_complex<T> && x.conjugate) for_each_element(m, n, c, ldc, {}, conjugate, columns);
    else for_each_element(m, n, c, ldc, {}, same, columns);
}

// ---- Blocks ----

template <class T> bool lies_like_c(const Operand<T>& x) { return x.lane_stride == 1 && !(is_complex<T> && x.conjugate); }

template <class T> constexpr int64_t strip = 256 / sizeof(T);           // columns, which are whole lines of the cache in a transposed x
constexpr int64_t height = 64;                                          // of a block with strip<T> columns
template <class T> constexpr int64_t block = 256 * height / sizeof(T);  // its elements

// c = formula(active, alpha, beta, x...) for every element of any operands.
template <class T, class Formula, class... X>
void combine(int64_t m, int64_t n, T* c, int64_t ldc, const Factors<T>& factors, Formula formula, const X&... x)
{
    if ((... && lies_like_c(x))) return for_each_element(m, n, c, ldc, factors, formula, InPlace<T>{x.first, x.step_stride}...);
    alignas(64) T buffers[block<T> * sizeof...(X)];
    for (int64_t j = 0; j < n; j += strip<T>)
        for (int64_t i = 0; i < m; i += height) {
            const int64_t rows = std::min(height, m - i), columns = std::min(strip<T>, n - j);
            T* buffer = buffers;
            const auto at_hand = [&](const Operand<T>& x) -> InPlace<T> {
                if (lies_like_c(x)) return {x.first, x.step_stride};
                T* const elements = std::exchange(buffer, buffer + block<T>);
                copy(rows, columns, x, elements, rows);
                return {elements, rows};
            };
            for_each_element(rows, columns, c + i + j * ldc, ldc, factors, formula, at_hand(x.from(i, j))...);
        }
}

template <class T> bool is_zero(T a) { return equals(a, Real<T>(0)); }
template <class T> bool is_one(T a) { return equals(a, Real<T>(1)); }

template <class T> void clear(int64_t m, int64_t n, T* c, int64_t ldc)
{
    for_each_element(m, n, c, ldc, {}, [](auto, auto, auto) INLINED { return Sve<Real<T>>::zero(); });
}

// Complex: conj(y) x over the sum of the squares of y, which isn't scaled.
template <class T, class V> INLINE V quotient(svbool_t active, V x, V y)
{
    const svbool_t all = svptrue_b8();
    if constexpr (is_complex<T>) {
        const V squares = svmul_x(all, y, y);
        return svdiv_m(active, add_product<true>(all, Sve<Real<T>>::zero(), y, x), add(svtrn1(squares, squares), svtrn2(squares, squares)));
    } else return svdiv_m(active, x, y);
}

}  // namespace

template <class T> void scale_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, T* c, int64_t ldc)
{
    combine(
        m, n, c, ldc, {alpha}, [](auto, auto a, auto, auto x) INLINED { return fused_product<T>(x, a); }, x);
}

template <class T> void copy_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, T* c, int64_t ldc)
{
    if (is_zero(alpha)) clear(m, n, c, ldc);
    else if (is_one(alpha)) copy(m, n, x, c, ldc);
    else scale_elements(m, n, alpha, x, c, ldc);
}

template <class T> void add_multiple(int64_t m, int64_t n, T alpha, const Operand<T>& x, const Operand<T>& y, T* c, int64_t ldc)
{
    combine(
        m, n, c, ldc, {alpha}, [](auto, auto a, auto, auto x, auto y) INLINED { return add_multiple<T>(svptrue_b8(), y, a, x); }, x, y);
}

template <class T> void add_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, T beta, const Operand<T>& y, T* c, int64_t ldc)
{
    const auto sum = [](auto, auto, auto, auto x, auto y) INLINED { return add(y, x); };
    const auto scaled_sum = [](auto, auto a, auto b, auto x, auto y)
                                INLINED { return add_multiple<T>(svptrue_b8(), fused_product<T>(y, b), a, x); };
    const bool only_x_transposed = x.lane_stride != 1 && y.lane_stride == 1;
    if (is_zero(beta)) copy_elements(m, n, alpha, x, c, ldc);
    else if (is_zero(alpha)) copy_elements(m, n, beta, y, c, ldc);
    else if (is_one(alpha) && is_one(beta)) combine(m, n, c, ldc, {}, sum, x, y);
    else if (is_one(beta)) add_multiple(m, n, alpha, x, y, c, ldc);
    // The order of complex terms shows in the last bits, and a factor of one isn't multiplied.
    else if (is_complex<T> && (is_one(alpha) || only_x_transposed)) add_elements(m, n, beta, y, alpha, x, c, ldc);
    else combine(m, n, c, ldc, {alpha, beta}, scaled_sum, x, y);
}

template <class T> void multiply_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, const Operand<T>& y, T* c, int64_t ldc)
{
    const auto plain = [](auto, auto, auto, auto x, auto y) INLINED { return fused_product<T>(y, x); };
    const auto scaled = [](auto, auto a, auto, auto x, auto y) INLINED { return fused_product<T>(y, fused_product<T>(x, a)); };
    if (is_zero(alpha)) clear(m, n, c, ldc);
    else if (is_one(alpha)) combine(m, n, c, ldc, {}, plain, x, y);
    else combine(m, n, c, ldc, {alpha}, scaled, x, y);
}

template <class T> void divide_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, const Operand<T>& y, T* c, int64_t ldc)
{
    const auto plain = [](auto active, auto, auto, auto x, auto y) INLINED { return quotient<T>(active, x, y); };
    const auto scaled = [](auto active, auto a, auto, auto x, auto y) INLINED { return quotient<T>(active, fused_product<T>(x, a), y); };
    if (is_zero(alpha)) clear(m, n, c, ldc);
    else if (is_one(alpha)) combine(m, n, c, ldc, {}, plain, x, y);
    else combine(m, n, c, ldc, {alpha}, scaled, x, y);
}

// ---- In place ----

namespace {

// alpha x for the elements x in a register, rounded as fused_product() does it.
INLINE float32x4_t scaled(float alpha, float32x4_t x) { return x * alpha; }
INLINE float32x4_t scaled(double alpha, float32x4_t x) { return float32x4_t(float64x2_t(x) * alpha); }
INLINE float32x4_t scaled(Complex<float> alpha, float32x4_t x)
{
    const float32x4_t factor{alpha.re, alpha.im, alpha.re, alpha.im}, i_factor{-alpha.im, alpha.re, -alpha.im, alpha.re};
    return vfmaq_f32(vfmaq_f32(float32x4_t{}, vtrn1q_f32(x, x), factor), vtrn2q_f32(x, x), i_factor);
}
INLINE float32x4_t scaled(Complex<double> alpha, float32x4_t x)
{
    const float64x2_t factor{alpha.re, alpha.im}, i_factor{-alpha.im, alpha.re}, number = float64x2_t(x);
    return float32x4_t(vfmaq_laneq_f64(vfmaq_laneq_f64(float64x2_t{}, factor, number, 0), i_factor, number, 1));
}

// A rectangle below the diagonal, of which columns are lines, and its mirror image change places.
template <int width, int length, class T, class F> INLINE void exchange(T* below, T* beside, int64_t lda, F change)
{
    const T* const columns[] = {below, below + lda, below + 2 * lda, below + 3 * lda};
    const Rectangle<T, width, length> first(columns, change);
    if (below == beside) return first.store(below, lda);
    const T* const rows[] = {beside, beside + lda, beside + 2 * lda, beside + 3 * lda};
    const Rectangle<T, length, width> second(rows, change);
    first.store(beside, lda), second.store(below, lda);
}

// Blocks, so that the lines of the cache that hold some rows stay there until all of their elements have moved.
template <class T, class F> void transpose(int64_t n, T* a, int64_t lda, F change)
{
    constexpr int64_t side = 128;
    for (int64_t block = 0; block < n; block += side)
        for (int64_t row = block; row < n; row += side)
            for (int64_t j = block; j < std::min(n, block + side); j += 4) {
                int64_t i = std::max(row, j);
                const int64_t end = std::min(n, row + side);
                T *below = a + i + j * lda, *beside = a + j + i * lda;
                for (; i + 4 <= end; i += 4, below += 4, beside += 4 * lda) exchange<4, 4>(below, beside, lda, change);
                unroll<3>([&](auto k) INLINED {
                    constexpr int few = k + 1;
                    if (end - i != few) return;
                    if (i > j) exchange<4, few>(below, beside, lda, change);
                    else exchange<few, few>(below, beside, lda, change);
                });
            }
}

}  // namespace

template <class T> void transpose(int64_t n, T alpha, bool conjugate, T* a, int64_t lda)
{
    const auto conjugated = conjugation<T>(conjugate);
    if (is_one(alpha)) transpose(n, a, lda, conjugated);
    else transpose(n, a, lda, [=](float32x4_t x) INLINED { return scaled(alpha, conjugated(x)); });
}

#define INSTANTIATE(T)                                                                                       \
    template void copy_elements(int64_t, int64_t, T, const Operand<T>&, T*, int64_t);                        \
    template void scale_elements(int64_t, int64_t, T, const Operand<T>&, T*, int64_t);                       \
    template void add_elements(int64_t, int64_t, T, const Operand<T>&, T, const Operand<T>&, T*, int64_t);   \
    template void add_multiple(int64_t, int64_t, T, const Operand<T>&, const Operand<T>&, T*, int64_t);      \
    template void multiply_elements(int64_t, int64_t, T, const Operand<T>&, const Operand<T>&, T*, int64_t); \
    template void divide_elements(int64_t, int64_t, T, const Operand<T>&, const Operand<T>&, T*, int64_t);   \
    template void transpose(int64_t, T, bool, T*, int64_t);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE(Complex<float>)
INSTANTIATE(Complex<double>)
template void multiply_elements(
    int64_t, int64_t, Complex<Fp16>, const Operand<Complex<Fp16>>&, const Operand<Complex<Fp16>>&, Complex<Fp16>*, int64_t);

}  // namespace blas::kernel

// Columns of C, made of the columns of its operands.
//
// Formulas take operands that lie in memory as C does. Any other one, transposed or conjugated, is copied first, block by block into a
// buffer that stays in the first cache. Such a copy takes squares of 4 x 4 elements through registers: gathered loads would cost a load
// for every element.
#include "blas/kernel/matrices/elements.hpp"

#include <algorithm>
#include <utility>

#include "blas/kernel/matrices/panel_copy.hpp"
#include "simd/transpose_neon.hpp"

namespace blas::kernel {
namespace {

// What lies in memory as C does.
template <class T> struct Columns {
    const T* first;
    int64_t ld;
};

// What operands are multiplied by.
template <class T> struct Factors {
    T alpha{}, beta{};
};

// c = formula(alpha, beta, x...) for every element; all of them are vectors. One column after the other without gaps is one long column.
template <class T, class Formula, class... X>
[[gnu::noinline]] void for_each_element(int64_t m, int64_t n, T* c, int64_t ldc, Factors<T> factors, Formula formula, X... x)
{
    const auto alpha = repeat(factors.alpha), beta = repeat(factors.beta);
    const auto put = [&](svbool_t lanes, auto* c, auto*... x) INLINED { svst1(lanes, c, formula(alpha, beta, svld1(lanes, x)...)); };
    if (ldc == m && (... && (x.ld == m))) m *= n, n = 1;
    for (int64_t j = 0; j < n; ++j) for_each_vector<T>(m, put, reals(c + j * ldc), reals(x.first + j * x.ld)...);
}

// ---- Copies of any operand ----

INLINE float32x4_t load_quad(const float* x) { return vld1q_f32(x); }
INLINE float64x2_t load_quad(const double* x) { return vld1q_f64(x); }
INLINE float16x8_t load_quad(const Fp16* x) { return vld1q_f16(x); }
INLINE void store_quad(float* x, float32x4_t v) { vst1q_f32(x, v); }
INLINE void store_quad(double* x, float64x2_t v) { vst1q_f64(x, v); }
INLINE void store_quad(Fp16* x, float16x8_t v) { vst1q_f16(x, v); }

// The bits that a conjugate has changed, in 16 bytes.
template <class T> INLINE uint32x4_t changed_signs(bool conjugate)
{
    T all[16 / sizeof(T)] = {};
    if constexpr (is_complex<T>)
        for (T& element : all) element.im = conjugate ? -0.0 : 0.0;
    return uint32x4_t(load_quad(reals(all)));
}

// Four elements of each of four lines become four columns. All addresses move on.
template <class T> INLINE void copy_square(uint32x4_t signs, const T* (&lines)[4], T*& y, int64_t ldy)
{
    constexpr int side = 16 / sizeof(T), count = 4 / side;  // made of count x count squares that fit registers
    using Bits = std::conditional_t<side == 4, float32x4_t, float64x2_t>;
    using Reals = decltype(load_quad(reals(y)));
    Bits squares[count][count][side];
    unroll<4>([&](auto i) INLINED {
        unroll<count>([&](auto j) INLINED {
            const auto line = load_quad(reals(lines[i] + j * side));
            squares[i / side][j][i % side] = is_complex<T> ? Bits(uint32x4_t(line) ^ signs) : Bits(line);
        });
        lines[i] += 4;
    });
    unroll<count * count>([&](auto i) INLINED {
        if constexpr (side > 1) ::transpose(squares[i / count][i % count]);
    });
    unroll<4>([&](auto j) INLINED {
        T* column = y + j * ldy;
        if (count > 1) asm("" : "+r"(column));  // neighbours are stored in pairs if their address is in a register
        unroll<count>([&](auto i) INLINED { store_quad(reals(column + i * side), Reals(squares[i][j / side][j % side])); });
    });
    y += 4 * ldy;
}

template <class T> constexpr int64_t strip = 256 / sizeof(T);  // columns, which are whole lines of the cache in x

template <class T> void copy_transposed(int64_t m, int64_t n, const Operand<T>& x, T* y, int64_t ldy)
{
    const T* const start = x.first;
    const int64_t ldx = x.lane_stride;
    if (m < 4 || n < 4) {
        for (int64_t j = 0; j < n; ++j)
            for (int64_t i = 0; i < m; ++i) y[i + j * ldy] = conjugate_if(x.conjugate, start[j + i * ldx]);
        return;
    }
    const uint32x4_t signs = changed_signs<T>(x.conjugate);
    for (int64_t first = 0; first < n; first += strip<T>)
        for (int64_t i = 0; i < m; i += 4) {
            const int64_t row = std::min(i, m - 4);  // the last squares overlap those before them
            const T* lines[4];
            unroll<4>([&](auto k) INLINED { lines[k] = start + first + (row + k) * ldx; });
            T* column = y + row + first * ldy;
            int64_t rest = std::min(strip<T>, n - first);
            for (; rest >= 4; rest -= 4) copy_square(signs, lines, column, ldy);
            if (rest == 0) continue;
            unroll<4>([&](auto k) INLINED { lines[k] -= 4 - rest; });
            column -= (4 - rest) * ldy;
            copy_square(signs, lines, column, ldy);
        }
}

// C = X, every bit but the signs of conjugates.
template <class T> void copy(int64_t m, int64_t n, const Operand<T>& x, T* c, int64_t ldc)
{
    const auto same = [](auto, auto, auto x) INLINED { return x; };
    const auto conjugate = [](auto, auto, auto x) INLINED { return negate<T>(negated_places<T>(true), x); };
    const Columns<T> columns{x.first, x.step_stride};
    if (x.lane_stride != 1) copy_transposed(m, n, x, c, ldc);
    else if (is_complex<T> && x.conjugate) for_each_element(m, n, c, ldc, {}, conjugate, columns);
    else for_each_element(m, n, c, ldc, {}, same, columns);
}

// ---- Blocks ----

template <class T> bool lies_like_c(const Operand<T>& x) { return x.lane_stride == 1 && !(is_complex<T> && x.conjugate); }

constexpr int64_t height = 64;                                          // of a block with strip<T> columns
template <class T> constexpr int64_t block = 256 * height / sizeof(T);  // its elements

// c = formula(alpha, beta, x...) for every element of any operands.
template <class T, class Formula, class... X>
void combine(int64_t m, int64_t n, T* c, int64_t ldc, const Factors<T>& factors, Formula formula, const X&... x)
{
    if ((... && lies_like_c(x))) return for_each_element(m, n, c, ldc, factors, formula, Columns<T>{x.first, x.step_stride}...);
    alignas(64) T buffers[block<T> * sizeof...(X)];
    for (int64_t j = 0; j < n; j += strip<T>)
        for (int64_t i = 0; i < m; i += height) {
            const int64_t rows = std::min(height, m - i), columns = std::min(strip<T>, n - j);
            T* buffer = buffers;
            const auto at_hand = [&](const Operand<T>& x) -> Columns<T> {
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
    for_each_element(m, n, c, ldc, {}, [](auto, auto) INLINED { return Sve<Real<T>>::zero(); });
}

// Complex: conj(y) x over the sum of the squares of y, which isn't scaled.
template <class T, class V> INLINE V quotient(V x, V y)
{
    const svbool_t all = svptrue_b8();
    if constexpr (is_complex<T>) {
        const V squares = svmul_x(all, y, y);
        return svdiv_x(all, add_product<true>(all, Sve<Real<T>>::zero(), y, x), add(svtrn1(squares, squares), svtrn2(squares, squares)));
    } else return svdiv_x(all, x, y);
}

}  // namespace

template <class T> void scale_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, T* c, int64_t ldc)
{
    combine(
        m, n, c, ldc, {alpha}, [](auto a, auto, auto x) INLINED { return product<T>(x, a); }, x);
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
        m, n, c, ldc, {alpha}, [](auto a, auto, auto x, auto y) INLINED { return add_multiple<T>(svptrue_b8(), y, a, x); }, x, y);
}

template <class T> void add_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, T beta, const Operand<T>& y, T* c, int64_t ldc)
{
    const auto sum = [](auto, auto, auto x, auto y) INLINED { return add(y, x); };
    const auto scaled_sum = [](auto a, auto b, auto x, auto y) INLINED { return add_multiple<T>(svptrue_b8(), product<T>(y, b), a, x); };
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
    const auto plain = [](auto, auto, auto x, auto y) INLINED { return product<T>(y, x); };
    const auto scaled = [](auto a, auto, auto x, auto y) INLINED { return product<T>(y, product<T>(x, a)); };
    if (is_zero(alpha)) clear(m, n, c, ldc);
    else if (is_one(alpha)) combine(m, n, c, ldc, {}, plain, x, y);
    else combine(m, n, c, ldc, {alpha}, scaled, x, y);
}

template <class T> void divide_elements(int64_t m, int64_t n, T alpha, const Operand<T>& x, const Operand<T>& y, T* c, int64_t ldc)
{
    const auto plain = [](auto, auto, auto x, auto y) INLINED { return quotient<T>(x, y); };
    const auto scaled = [](auto a, auto, auto x, auto y) INLINED { return quotient<T>(product<T>(x, a), y); };
    if (is_zero(alpha)) clear(m, n, c, ldc);
    else if (is_one(alpha)) combine(m, n, c, ldc, {}, plain, x, y);
    else combine(m, n, c, ldc, {alpha}, scaled, x, y);
}

// A block and its mirror image are both in buffers before either is written.
template <class T> void transpose(int64_t n, T alpha, bool conjugate, T* a, int64_t lda)
{
    constexpr int64_t side = sizeof(T) > 8 ? 16 : 32;
    const auto scale = [](auto a, auto, auto x) INLINED { return product<T>(x, a); };
    alignas(64) T first[side * side], second[side * side];
    for (int64_t j = 0; j < n; j += side)
        for (int64_t i = j; i < n; i += side) {
            const int64_t rows = std::min(side, n - i), columns = std::min(side, n - j);
            T *const below = a + i + j * lda, *const beside = a + j + i * lda;
            copy(columns, rows, {below, lda, 1, conjugate}, first, columns);
            copy(rows, columns, {beside, lda, 1, conjugate}, second, rows);
            for_each_element(columns, rows, beside, lda, {alpha}, scale, Columns<T>{first, columns});
            for_each_element(rows, columns, below, lda, {alpha}, scale, Columns<T>{second, rows});
        }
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
using Half = Complex<Fp16>;
template void multiply_elements(int64_t, int64_t, Half, const Operand<Half>&, const Operand<Half>&, Half*, int64_t);

}  // namespace blas::kernel

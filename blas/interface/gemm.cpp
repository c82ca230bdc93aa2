// General matrix products: C = alpha op(A) op(B) + beta C.
//
// Taken column by column, a row-major C is the transpose of the product, op(B)^T op(A)^T. What is said here of the arguments,
// also in reports and in the log, holds for that product. GEMM3M is the same for complex matrices with fewer multiplications.
#include <algorithm>

#include "blas/interface/level2.hpp"
#include "blas/interface/level3.hpp"
#include "blas/kernel/vectors/matrix_vector.hpp"

namespace blas {
namespace {

// From which size on the log calls a product large, by op_a + 4 op_b.
template <class T> constexpr LoggedAsLargeFrom logged_as_large_from[16] = {{61, 64}, {71, 71}, {}, {}, {37, 37}, {45, 45}};
template <> constexpr LoggedAsLargeFrom logged_as_large_from<double>[16] = {{91, 91}, {51, 51}, {}, {}, {25, 25}, {54, 54}};
template <> constexpr LoggedAsLargeFrom logged_as_large_from<Complex<float>>[16] = {{46, 45}, {37, 29}, {46, 45}, {37, 29}, {37, 37},
    {29, 29}, {37, 37}, {29, 29}, {46, 45}, {37, 29}, {46, 45}, {37, 29}, {37, 37}, {29, 29}, {37, 37}, {29, 29}};
template <> constexpr LoggedAsLargeFrom logged_as_large_from<Complex<double>>[16] = {{128, 61}, {73, 61}, {128, 59}, {73, 72}, {61, 60},
    {93, 69}, {59, 44}, {89, 69}, {128, 66}, {75, 69}, {128, 53}, {69, 56}, {85, 49}, {128, 55}, {93, 33}, {93, 73}};

// Products of 16-bit numbers X are reported under the name of one for each kind, whatever type C has.
template <class X> constexpr const char* reported_as = nullptr;
template <> constexpr const char* reported_as<Fp16> = "hgemm";
template <> constexpr const char* reported_as<Bf16> = "bgemm";
template <> constexpr const char* reported_as<Complex<Fp16>> = "cgemm";
template <> constexpr const char* reported_as<Complex<Bf16>> = "cgemm";

// Whether the log calls a product small.
template <class X, class T> INLINE bool is_logged_as_small(const Gemm& g, bool has_product)
{
    const int64_t inner = std::max(g.n, g.k), longest = std::max(g.m, inner);
    const bool flat = !is_complex<T> && g.op_a == 0 && g.op_b == 0 && g.m <= 19 && g.m * g.n <= 891 && g.k >= 169;
    if constexpr (!std::is_same_v<X, Wide<X>>) return std::is_same_v<T, Fp16> && g.op_a == 0 && (longest <= 100 || flat);
    else if (g.k == 0) return g.m <= 100 && g.n <= 100;
    else if (!has_product) return g.m <= 100 && (inner <= 100 || flat);
    else return longest < logged_as_large_from<T>[g.op_a + 4 * g.op_b].size(value<T>(g.beta)) || flat;
}

// y += alpha op(A) x or alpha op(A) conj(x) for a plain op(A), some rows at a time, with alpha multiplied into their sums.
template <class T>
[[gnu::noinline]] void add_scaled_sums(Op op, int64_t m, int64_t n, T alpha, const T* a, int64_t lda, const T* x, T* y, bool conjugate_x)
{
    constexpr int64_t most = 4096 / sizeof(T);
    T sums[most];
    for (int64_t i = 0; i < m; i += most) {
        const int64_t rows = std::min(most, m - i);
        kernel::zero(rows, sums, 1);
        kernel::gemv(op, rows, n, from_real<T>(1), a + i, lda, x, sums, conjugate_x);
        kernel::axpy(rows, alpha, sums, 1, y + i, 1);
    }
}

// A single column or row of C, as a matrix times a vector.
template <class T> [[gnu::noinline]] bool multiply_vector(Gemm g, T alpha, T beta)
{
    const bool row = g.m == 1;
    if (row) {  // a column of C^T = op(B)^T op(A)^T
        g.take_by_columns(CblasRowMajor);
        g.op_a = flipped(g.op_a), g.op_b = flipped(g.op_b);
    }
    const Op op = Op(g.op_a), op_x = Op(g.op_b);
    const T* const a = static_cast<const T*>(g.a);
    const int64_t lda = g.lda, count = g.m, m = transposed(op) ? g.k : count, n = transposed(op) ? count : g.k;
    const auto multiply = [=](const T* x, T* c, T*) {
        scale(beta, Strided<T>{c, count, 1});
        // Alpha isn't multiplied into x, which could become infinite.
        const auto add = transposed(op) || equals(alpha, Real<T>(1)) ? kernel::gemv<T> : add_scaled_sums<T>;
        add(op, m, n, alpha, a, lda, x, c, conjugated(op_x));
    };
    const Strided<const T> x{static_cast<const T*>(g.b), g.k, transposed(op_x) ? g.ldb : 1};
    return on_unit_strides<T>(0, multiply, x, Strided<T>{static_cast<T*>(g.c), count, row ? g.ldc : 1});
}

template <class X, class T, bool by_three> INLINE bool multiply(const Gemm& g, Wide<T> alpha, Wide<T> beta)
{
    if constexpr (std::is_same_v<X, Wide<X>> && !by_three)
        if (driver::is_vector_product(g.m, g.n, g.k)) return multiply_vector(g, alpha, beta);
    const kernel::Operand<X> a = kernel::left_operand(Op(g.op_a), static_cast<const X*>(g.a), g.lda),
                             b = kernel::right_operand(Op(g.op_b), static_cast<const X*>(g.b), g.ldb);
    const driver::Block<T> c = g.result<T>(g.m, g.n);
    if constexpr (by_three) return driver::gemm3m(g.k, alpha, a, b, beta, c);
    else return driver::gemm(g.k, alpha, a, b, beta, c);
}

// A and B are matrices of X, C is one of T. Part of every entry: half of the time of a tiny product is its call.
template <class X, class T, bool by_three> INLINE void gemm(const char* entry, CBLAS_LAYOUT layout, Gemm g)
{
    g.take_by_columns(layout);
    constexpr Endings endings{nullptr, by_default, by_default, by_default, false, reported_as<X>};
    const auto write_line = [m = int(g.m), n = int(g.n), k = int(g.k), op_a = g.op_a, op_b = g.op_b](
                                const CallLog& log, const char* algorithm) {
        log.done(algorithm, {{"M", m}, {"N", n}, {"K", k}, {"TransA", op_a}, {"TransB", op_b}});
    };
    const Call call(entry, endings, write_line);
    if (call.refused(g.illegal_argument(layout))) return;
    if (g.m == 0 || g.n == 0 || !given(g.alpha, g.beta, g.c)) return call.idle();
    const Wide<T> alpha = widen(value<T>(g.alpha)), beta = widen(value<T>(g.beta));
    const bool has_product = g.k > 0 && !equals(alpha, 0);  // else A and B aren't read
    if (has_product && !given(g.a, g.b)) return call.idle();
    if (!has_product) driver::scale(beta, g.result<T>(g.m, g.n));
    else if (!multiply<X, T, by_three>(g, alpha, beta)) return call.done(false);
    call.end(call.is_logged() && !by_three && is_logged_as_small<X, T>(g, has_product) ? "SMALL" : by_default);
}

}  // namespace
}  // namespace blas

using namespace blas;

// C programs call an X a U, and a T a V.
#define GEMM_OF(F, name, X, U, T, V, by_three)                                                                                             \
    void name(LAYOUT_##F F::Transpose transa, F::Transpose transb, F::Int m, F::Int n, F::Int k, F::Scalar<T> alpha, const U* a,           \
        F::Int lda, const U* b, F::Int ldb, F::Scalar<T> beta, V* c, F::Int ldc)                                                           \
    {                                                                                                                                      \
        if (given(transa, transb, m, n, k, lda, ldb, ldc))                                                                                 \
            gemm<X, T, by_three>(__func__, GIVEN_LAYOUT_##F,                                                                               \
                {{address(alpha), a, value(lda), b, value(ldb), address(beta), c, value(ldc)}, operation<T>(transa), operation<T>(transb), \
                    value(m), value(n), value(k)});                                                                                        \
    }
#define GEMM(F, name, T, V, by_three) GEMM_OF(F, name, T, V, T, V, by_three)
ALL_ENTRIES(GEMM, gemm, false)
COMPLEX_ENTRIES(GEMM, gemm3m, true)

BOTH_FORMS(GEMM_OF, hgemm, Fp16, Fp16, Fp16, Fp16, false)
BOTH_FORMS(GEMM_OF, shgemm, Fp16, Fp16, float, float, false)
BOTH_FORMS(GEMM_OF, bgemm, Bf16, void, Bf16, void, false)
BOTH_FORMS(GEMM_OF, sbgemm, Bf16, void, float, float, false)
BOTH_FORMS(GEMM_OF, chgemm, Complex<Fp16>, void, Complex<Fp16>, void, false)
BOTH_FORMS(GEMM_OF, cshgemm, Complex<Fp16>, void, Complex<float>, void, false)
BOTH_FORMS(GEMM_OF, cbgemm, Complex<Bf16>, void, Complex<Bf16>, void, false)
BOTH_FORMS(GEMM_OF, csbgemm, Complex<Bf16>, void, Complex<float>, void, false)

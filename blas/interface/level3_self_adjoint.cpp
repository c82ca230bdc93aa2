// Symmetric and Hermitian matrices beside general ones: C = alpha A B + beta C or alpha B A + beta C, one triangle of A stored.
//
// Row by row, memory holds the transposes: A^T stands on the other side, and its other triangle is the stored one.
#include <algorithm>

#include "blas/interface/level3.hpp"

namespace blas {
namespace {

// The options are numbers as decoded, `invalid` among them.
struct Problem : Arguments {
    int side, triangle;
    int64_t m, n;
};

// From which size on the log calls a product large, by side.
template <class T> constexpr LoggedAsLargeFrom logged_as_large_from[2] = {{80, 60}, {48, 32}};
template <> constexpr LoggedAsLargeFrom logged_as_large_from<double>[2] = {{224, 95}, {92, 52}};
template <> constexpr LoggedAsLargeFrom logged_as_large_from<Complex<float>>[2] = {{91, 95}, {44, 52}};
template <> constexpr LoggedAsLargeFrom logged_as_large_from<Complex<double>>[2] = {{188, 81}, {169, 167}};

// Whether the log calls a symmetric product small.
template <class T> bool is_logged_as_small(const Problem& p, bool has_product)
{
    const int64_t longest = std::max(p.m, p.n);
    if (!has_product) return longest <= 100;
    return longest < logged_as_large_from<T>[p.side].size(value<T>(p.beta));
}

template <class T> INLINE bool multiply(const Problem& p, bool hermitian)
{
    const auto a = kernel::mirrored_operand(Side(p.side), Triangle(p.triangle), hermitian, static_cast<const T*>(p.a), p.lda);
    const auto run = [&](int64_t k, const auto& left, const auto& right) {
        return driver::gemm(k, value<T>(p.alpha), left, right, value<T>(p.beta), p.result<T>(p.m, p.n));
    };
    const T* const b = static_cast<const T*>(p.b);
    if (Side(p.side) == Side::left) return run(p.m, a, kernel::right_operand(Op::none, b, p.ldb));
    return run(p.n, kernel::left_operand(Op::none, b, p.ldb), a);
}

template <class T> INLINE void product(const char* entry, bool hermitian, CBLAS_LAYOUT layout, Problem p)
{
    p.side = by_columns(layout, p.side);
    p.triangle = by_columns(layout, p.triangle);
    if (layout == CblasRowMajor) std::swap(p.m, p.n);
    constexpr Endings endings{nullptr, by_default, nullptr, general};
    const auto write_line = [m = int(p.m), n = int(p.n), side = p.side, triangle = p.triangle](const CallLog& log, const char* algorithm) {
        log.done(algorithm, {{"M", m}, {"N", n}, {"Side", side}, {"Uplo", triangle}});
    };
    const Call call(entry, endings, write_line);
    const int64_t order = p.side == int(Side::left) ? p.m : p.n, rows = std::max<int64_t>(p.m, 1);
    if (call.refused({{0, !known(layout)}, {1, p.side == invalid}, {2, p.triangle == invalid}, {3, p.m < 0}, {4, p.n < 0},
            {7, p.lda < std::max<int64_t>(order, 1)}, {9, p.ldb < rows}, {12, p.ldc < rows}}))
        return;
    if (p.m == 0 || p.n == 0 || !given(p.alpha, p.beta, p.c)) return call.idle();
    const bool has_product = !equals(value<T>(p.alpha), Real<T>(0));  // else A and B aren't read
    if (has_product && !given(p.a, p.b)) return call.idle();
    if (!has_product) driver::scale(value<T>(p.beta), p.result<T>(p.m, p.n));
    else if (!multiply<T>(p, hermitian)) return call.done(false);
    call.end(call.is_logged() && !hermitian && is_logged_as_small<T>(p, has_product) ? "SMALL" : general);
}

}  // namespace
}  // namespace blas

using namespace blas;

#define PRODUCT(F, name, T, V, hermitian)                                                                                                  \
    void name(LAYOUT_##F F::Side side, F::Uplo uplo, F::Int m, F::Int n, F::Scalar<T> alpha, const V* a, F::Int lda, const V* b,           \
        F::Int ldb, F::Scalar<T> beta, V* c, F::Int ldc)                                                                                   \
    {                                                                                                                                      \
        if (given(side, uplo, m, n, lda, ldb, ldc))                                                                                        \
            product<T>(__func__, hermitian, GIVEN_LAYOUT_##F,                                                                              \
                {{address(alpha), a, value(lda), b, value(ldb), address(beta), c, value(ldc)}, blas::side(side), triangle(uplo), value(m), \
                    value(n)});                                                                                                            \
    }
ALL_ENTRIES(PRODUCT, symm, false)
COMPLEX_ENTRIES(PRODUCT, hemm, true)

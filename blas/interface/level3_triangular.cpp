// Triangular matrices beside general ones: B = alpha op(A) B or alpha B op(A) (TRMM), and the same with op(A)^-1 (TRSM).
//
// Row by row, memory holds the transposes: A stands on the other side then, and its other triangle is the stored one.
#include <algorithm>
#include <cstdio>

#include "blas/driver/level2.hpp"
#include "blas/driver/level3_triangular.hpp"
#include "blas/interface/level2.hpp"

namespace blas {
namespace {

// The options are numbers as decoded, `invalid` among them.
struct Problem {
    int side, triangle, operation, diagonal;
    int64_t m, n;
    const void *alpha, *a;
    int64_t lda;
    void* b;
    int64_t ldb;
};

// The size from which on the log calls a product large, by side, operation, triangle and diagonal. Nothing else follows from it.
using ByOptions = uint16_t[2][4][4];
template <class T>
constexpr ByOptions logged_as_large_from = {{{100, 100, 100, 100}, {100, 100, 100, 100}}, {{87, 87, 87, 87}, {87, 87, 87, 87}}};
template <> constexpr ByOptions logged_as_large_from<double> = {
    {{310, 310, 100, 100}, {100, 100, 326, 326}}, {{100, 100, 100, 100}, {100, 100, 100, 100}}};
template <> constexpr ByOptions logged_as_large_from<Complex<float>> = {
    {{303, 295, 303, 303}, {319, 319, 327, 327}, {303, 295, 303, 303}, {319, 327, 287, 295}},
    {{116, 116, 122, 122}, {116, 116, 136, 116}, {116, 116, 122, 122}, {116, 116, 138, 138}}};
template <> constexpr ByOptions logged_as_large_from<Complex<double>> = {
    {{369, 369, 369, 369}, {369, 305, 369, 291}, {369, 369, 369, 369}, {369, 316, 369, 294}},
    {{189, 189, 205, 205}, {205, 189, 189, 189}, {189, 189, 205, 205}, {205, 205, 195, 195}}};

// Whether the log calls a problem small.
template <class T, bool solves> INLINE bool is_logged_as_small(const Problem& p)
{
    if (solves) return std::is_same_v<T, double> && p.m + p.n <= 100;
    return std::max(p.m, p.n) < logged_as_large_from<T>[p.side][p.operation][2 * p.triangle + p.diagonal];
}

// Whether B is a single column, or a row beside A, and worth being treated as a vector: blocks of A that are packed would be used only
// once. Where its elements become sums over columns of A, that pays from an order of about 128 on. Only real systems in double precision
// have faster sums.
template <class T, bool solves> INLINE bool is_vector(const driver::TriangularFactor<T>& a, const driver::Block<T>& b)
{
    const bool left = a.side == Side::left, sums = transposed(a.op) == left;
    const int64_t order = left ? b.m : b.n, vectors = left ? b.n : b.m;
    return vectors == 1 && (!sums || order > 128 || (solves && std::is_same_v<T, double>));
}

template <class T, bool solves> [[gnu::noinline]] bool run_vector(const driver::TriangularFactor<T>& a, T alpha, const driver::Block<T>& b)
{
    const bool row = a.side == Side::right;  // a column of B^T = op(A)^T B^T
    const Op op = Op(row ? flipped(int(a.op)) : int(a.op));
    const Strided<T> vector{b.first, row ? b.n : b.m, row ? b.ld : 1};
    if (equals(alpha, Real<T>(0))) {  // whatever A holds
        scale(alpha, vector);
        return true;
    }
    const auto columns = driver::columns(driver::Storage::full, a.triangle, vector.n, 0, a.a, a.lda);
    const auto work = [=, diagonal = a.diagonal](T* x, T*) {
        scale(alpha, Strided<T>{x, columns.n, 1});
        if constexpr (solves) driver::solve(op, diagonal, columns, x);
        else driver::multiply(op, diagonal, columns, x, static_cast<T*>(nullptr));
    };
    return on_unit_strides<T>(0, work, vector);
}

template <class T, bool solves> INLINE bool run(const Problem& p)
{
    const driver::TriangularFactor<T> a{
        Side(p.side), Op(p.operation), Triangle(p.triangle), Diagonal(p.diagonal), static_cast<const T*>(p.a), p.lda};
    const driver::Block<T> b{p.m, p.n, static_cast<T*>(p.b), p.ldb};
    const auto way = is_vector<T, solves>(a, b) ? run_vector<T, solves> : solves ? driver::trsm<T> : driver::trmm<T>;
    return way(a, value<T>(p.alpha), b);
}

template <class T, bool solves> INLINE void triangular(const char* entry, CBLAS_LAYOUT layout, Problem p)
{
    p.side = by_columns(layout, p.side);
    p.triangle = by_columns(layout, p.triangle);
    if (layout == CblasRowMajor) std::swap(p.m, p.n);
    constexpr Endings endings{nullptr, by_default, nullptr, general};
    const auto write_line = [m = int(p.m), n = int(p.n), side = p.side, op = p.operation, diagonal = p.diagonal](
                                const CallLog& log, const char* algorithm) {
        log.done(algorithm, {{"M", m}, {"N", n}, {"Side", side}, {"Trans", op}, {"Diag", diagonal}});
    };
    const Call call(entry, endings, write_line);
    const int64_t order = p.side == int(Side::left) ? p.m : p.n;
    const int parameter = first_failure(
        {{0, !known(layout)}, {1, p.side == invalid}, {2, p.triangle == invalid}, {3, p.operation == invalid}, {4, p.diagonal == invalid},
            {5, p.m < 0}, {6, p.n < 0}, {9, p.lda < std::max<int64_t>(order, 1)}, {11, p.ldb < std::max<int64_t>(p.m, 1)}});
    if (parameter >= 0) return report(entry, parameter);
    if (p.m == 0 || p.n == 0 || !given(p.alpha, p.a, p.b)) return call.idle();
    const bool had_memory = run<T, solves>(p);
    if (had_memory && call.is_logged() && is_logged_as_small<T, solves>(p)) return call.end("SMALL");
    call.done(had_memory);
    if (!had_memory) std::fputs("trsm main thread buffer still null after L3_ALLOCATE_BUFFER!\n", stderr);  // of products too
}

}  // namespace
}  // namespace blas

using namespace blas;

#define TRIANGULAR(F, name, T, V, solves)                                                                                       \
    void name(LAYOUT_##F F::Side side, F::Uplo uplo, F::Transpose transa, F::Diag diag, F::Int m, F::Int n, F::Scalar<T> alpha, \
        const V* a, F::Int lda, V* b, F::Int ldb)                                                                               \
    {                                                                                                                           \
        if (given(side, uplo, transa, diag, m, n, lda, ldb))                                                                    \
            triangular<T, solves>(__func__, GIVEN_LAYOUT_##F,                                                                   \
                {blas::side(side), triangle(uplo), operation<T>(transa), diagonal(diag), value(m), value(n), address(alpha), a, \
                    value(lda), b, value(ldb)});                                                                                \
    }
ALL_ENTRIES(TRIANGULAR, trmm, false)
ALL_ENTRIES(TRIANGULAR, trsm, true)

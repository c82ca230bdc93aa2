// Triangular matrices: x = op(A) x and x = op(A)^-1 x.
#include "blas/driver/level2.hpp"
#include "blas/interface/level2.hpp"

namespace blas {
namespace {

using driver::Storage;
using Matrix = TriangleArgument<const void>;

// By storage form: products, then solutions.
constexpr Endings products[] = {
    {nullptr, general, general, general}, {by_default, by_default, by_default, general, true}, {nullptr, by_default, by_default, general}};
constexpr Endings solutions[] = {{nullptr, by_default, nullptr, by_default}, {nullptr, by_default, by_default, by_default},
    {nullptr, by_default, by_default, by_default}};

// No two routines show the same items in the same order, and programs read them.
void write_line(const CallLog& log, const char* algorithm, bool solves, bool idle, const Matrix& a, int operation, int diagonal)
{
    const BlasVerboseEntry n{"N", a.n}, k{"K", a.k}, trans{"TransA", conjugates_exchanged(operation)}, diag{"Diag", diagonal},
        uplo{"Uplo", a.triangle};
    if (solves) {
        if (a.is_band()) log.line({n, k, diag, trans, uplo, {"Algorithm", algorithm}, log.elapsed()});
        else if (a.is_packed()) log.done(algorithm, {n, trans, diag, uplo});
        else log.done(algorithm, {n, {"Trans", trans.number}, diag, uplo});
    } else {
        if (a.is_band()) log.done(algorithm, {n, k, diag, trans, uplo});
        else if (a.is_packed()) log.done(algorithm, {n, diag, trans, uplo});
        else if (idle) log.done(algorithm, {n, trans, diag, uplo});
        else log.done(algorithm, {n, diag, uplo});
    }
}

// Whether the log calls a system small. Nothing else follows from it.
template <class T, bool solves> bool is_logged_as_small(const Matrix& a)
{
    return solves && std::is_same_v<T, double> && a.storage == Storage::full && a.n <= 89;
}

template <class T, bool solves> void triangular(const char* entry, Matrix a, int operation, int diagonal, void* x, int incx)
{
    a.triangle = by_columns(a.layout, a.triangle);
    operation = by_columns(a.layout, operation);
    const bool idle = !a.a || !x || a.n == 0;
    const Call call(entry, (solves ? solutions : products)[int(a.storage)],
        [=](const CallLog& log, const char* algorithm) { write_line(log, algorithm, solves, idle, a, operation, diagonal); });
    const int after_k = a.is_band() ? 1 : 0, after_lda = a.is_packed() ? after_k : after_k + 1;
    if (call.refused({{0, !known(a.layout)}, {1, a.triangle == invalid}, {2, operation == invalid}, {3, diagonal == invalid}, {4, a.n < 0},
            {5, a.is_band() && a.k < 0}, {6 + after_k, a.lda_too_small()}, {7 + after_lda, incx == 0}}))
        return;
    if (idle) return call.idle();

    const Op op = Op(operation);
    const auto columns = a.columns<const T>();
    const int64_t apart = !solves && driver::multiplies_apart(op, columns) ? a.n : 0;
    const auto work = [=](T* x, T* free) {
        if constexpr (solves) driver::solve(op, Diagonal(diagonal), columns, x);
        else driver::multiply(op, Diagonal(diagonal), columns, x, free);
    };
    const bool had_memory = on_unit_strides<T>(apart, work, output<T>(x, a.n, incx));
    if (had_memory && is_logged_as_small<T, solves>(a)) call.end("SMALL");
    else call.done(had_memory);
}

}  // namespace
}  // namespace blas

using namespace blas;

#define FULL(F, name, T, V, solves)                                                                                                \
    void name(LAYOUT_##F F::Uplo uplo, F::Transpose trans, F::Diag diag, F::Int n, const V* a, F::Int lda, V* x, F::Int incx)      \
    {                                                                                                                              \
        if (given(uplo, trans, diag, n, lda, incx))                                                                                \
            triangular<T, solves>(                                                                                                 \
                __func__, full(GIVEN_LAYOUT_##F, triangle(uplo), n, a, lda), operation<T>(trans), diagonal(diag), x, value(incx)); \
    }
#define BAND(F, name, T, V, solves)                                                                                                     \
    void name(LAYOUT_##F F::Uplo uplo, F::Transpose trans, F::Diag diag, F::Int n, F::Int k, const V* a, F::Int lda, V* x, F::Int incx) \
    {                                                                                                                                   \
        if (given(uplo, trans, diag, n, k, lda, incx))                                                                                  \
            triangular<T, solves>(                                                                                                      \
                __func__, band(GIVEN_LAYOUT_##F, triangle(uplo), n, k, a, lda), operation<T>(trans), diagonal(diag), x, value(incx));   \
    }
#define PACKED(F, name, T, V, solves)                                                                                           \
    void name(LAYOUT_##F F::Uplo uplo, F::Transpose trans, F::Diag diag, F::Int n, const V* a, V* x, F::Int incx)               \
    {                                                                                                                           \
        if (given(uplo, trans, diag, n, incx))                                                                                  \
            triangular<T, solves>(                                                                                              \
                __func__, packed(GIVEN_LAYOUT_##F, triangle(uplo), n, a), operation<T>(trans), diagonal(diag), x, value(incx)); \
    }
ALL_ENTRIES(FULL, trmv, false)
ALL_ENTRIES(FULL, trsv, true)
ALL_ENTRIES(BAND, tbmv, false)
ALL_ENTRIES(BAND, tbsv, true)
ALL_ENTRIES(PACKED, tpmv, false)
ALL_ENTRIES(PACKED, tpsv, true)

// Updates of a symmetric or Hermitian matrix C, of which one triangle is stored, with one factor or two (driver/level3_update.hpp).
//
// Row by row, memory holds the transposes: those of the factors, the other triangle of C, and for a Hermitian C conj(alpha).
#include "blas/driver/level3_update.hpp"

#include <algorithm>

#include "blas/interface/call.hpp"

namespace blas {
namespace {

// Whether the factors are transposed: 0 or 1. For a Hermitian C that means conjugate transposes, and for real matrices, where the two
// are the same, either is accepted.
template <class T> constexpr int transposition(bool hermitian, CBLAS_TRANSPOSE code)
{
    const int op = operation<T>(code);
    return op == 0 ? 0 : op == operation<T>(hermitian ? CblasConjTrans : CblasTrans) ? 1 : invalid;
}
template <class T> constexpr int transposition(bool hermitian, const char* option)
{
    const int number = place(option, hermitian ? "NC" : is_complex<T> ? "NT" : "NTC");
    return number == 2 ? 1 : number;
}

struct Update {
    bool hermitian, two_factors;
    int triangle, transposed;
    int64_t n, k;
    const void *alpha, *a;
    int64_t lda;
    const void* b;
    int64_t ldb;
    const void* beta;
    void* c;
    int64_t ldc;
};

template <class T> T scalar(bool real, const void* address) { return real ? from_real<T>(value<Real<T>>(address)) : value<T>(address); }

template <class T> bool run(const Update& u, bool has_product, T alpha)
{
    const T beta = scalar<T>(u.hermitian, u.beta);
    const driver::Half<T> c{Triangle(u.triangle), u.hermitian, u.n, static_cast<T*>(u.c), u.ldc};
    if (!has_product) {
        driver::scale(beta, c);
        return true;
    }
    const auto factor = [&](const void* x, int64_t ld) { return driver::factor(u.transposed, u.hermitian, static_cast<const T*>(x), ld); };
    const driver::Factor<T> a = factor(u.a, u.lda), b = factor(u.b, u.ldb);
    return driver::update(u.k, alpha, a, u.two_factors ? &b : nullptr, beta, c);
}

template <class T> void update(const char* entry, CBLAS_LAYOUT layout, Update u)
{
    u.triangle = by_columns(layout, u.triangle);
    u.transposed = by_columns(layout, u.transposed);
    bool lower_case = false;
    constexpr Endings endings{nullptr, by_default, by_default, general};
    const Call call(entry, endings, [&](const CallLog& log, const char* algorithm) {
        log.line({{"N", u.n}, {"K", u.k}, {"Uplo", u.triangle}, {"Trans", u.transposed}, {lower_case ? "threads" : "Threads", 1},
            {lower_case ? "algorithm" : "Algorithm", algorithm}, log.elapsed()});
    });
    const int64_t rows = std::max<int64_t>(u.transposed == 1 ? u.k : u.n, 1);  // of the factors in memory
    if (call.refused({{0, !known(layout)}, {1, u.triangle == invalid}, {2, u.transposed == invalid}, {3, u.n < 0}, {4, u.k < 0},
            {7, u.lda < rows}, {9, u.two_factors && u.ldb < rows}, {u.two_factors ? 12 : 10, u.ldc < std::max<int64_t>(u.n, 1)}}))
        return;
    lower_case = !u.two_factors;  // in the line of a call that has nothing to do
    if (u.n == 0 || !given(u.alpha, u.beta, u.c)) return call.idle();
    const T given_alpha = scalar<T>(u.hermitian && !u.two_factors, u.alpha),
            alpha = conjugate_if(layout == CblasRowMajor && u.hermitian, given_alpha);
    const bool has_product = u.k > 0 && !equals(alpha, Real<T>(0));  // else the factors aren't read
    if (has_product && (!u.a || (u.two_factors && !u.b))) return call.idle();
    lower_case = false;
    call.done(run(u, has_product, alpha));
}

}  // namespace
}  // namespace blas

using namespace blas;

// A Number is what C programs pass as a scalar, a Pointee what Fortran programs point at. For Hermitian matrices both are real.
#define UPDATE(name, hermitian, T, V, Number, Pointee)                                                                              \
    void cblas_##name(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, Number alpha, const V* a, int lda, \
        Number beta, V* c, int ldc)                                                                                                 \
    {                                                                                                                               \
        update<T>(__func__, layout,                                                                                                 \
            {hermitian, false, triangle(uplo), transposition<T>(hermitian, trans), n, k, address(alpha), a, lda, nullptr, 0,        \
                address(beta), c, ldc});                                                                                            \
    }                                                                                                                               \
    void name##_(const char* uplo, const char* trans, const int* n, const int* k, const Pointee* alpha, const V* a, const int* lda, \
        const Pointee* beta, V* c, const int* ldc)                                                                                  \
    {                                                                                                                               \
        if (given(uplo, trans, n, k, lda, ldc))                                                                                     \
            update<T>(__func__, CblasColMajor,                                                                                      \
                {hermitian, false, triangle(uplo), transposition<T>(hermitian, trans), *n, *k, alpha, a, *lda, nullptr, 0, beta, c, \
                    *ldc});                                                                                                         \
    }
// Without a scalar, a C call ends silently.
#define UPDATE_2(name, hermitian, T, V, Number, Pointee)                                                                                   \
    void cblas_##name(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, CBLAS_TRANSPOSE trans, int n, int k, Scalar<T> alpha, const V* a, int lda,     \
        const V* b, int ldb, Number beta, V* c, int ldc)                                                                                   \
    {                                                                                                                                      \
        if (given(address(alpha), address(beta)))                                                                                          \
            update<T>(__func__, layout,                                                                                                    \
                {hermitian, true, triangle(uplo), transposition<T>(hermitian, trans), n, k, address(alpha), a, lda, b, ldb, address(beta), \
                    c, ldc});                                                                                                              \
    }                                                                                                                                      \
    void name##_(const char* uplo, const char* trans, const int* n, const int* k, const V* alpha, const V* a, const int* lda, const V* b,  \
        const int* ldb, const Pointee* beta, V* c, const int* ldc)                                                                         \
    {                                                                                                                                      \
        if (given(uplo, trans, n, k, lda, ldb, ldc))                                                                                       \
            update<T>(__func__, CblasColMajor,                                                                                             \
                {hermitian, true, triangle(uplo), transposition<T>(hermitian, trans), *n, *k, alpha, a, *lda, b, *ldb, beta, c, *ldc});    \
    }
#define SYMMETRIC(t, T, V) UPDATE(t##syrk, false, T, V, Scalar<T>, V) UPDATE_2(t##syr2k, false, T, V, Scalar<T>, V)
#define HERMITIAN(t, T, V) UPDATE(t##herk, true, T, V, Real<T>, Real<T>) UPDATE_2(t##her2k, true, T, V, Real<T>, Real<T>)
ALL_TYPES(SYMMETRIC)
COMPLEX_TYPES(HERMITIAN)

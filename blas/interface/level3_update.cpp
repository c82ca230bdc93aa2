// Updates of a symmetric or Hermitian matrix C, of which one triangle is stored, with one factor or two (driver/level3_update.hpp).
//
// Row by row, memory holds the transposes: those of the factors, the other triangle of C, and for a Hermitian C conj(alpha).
#include "blas/driver/level3_update.hpp"

#include <algorithm>

#include "blas/interface/level3.hpp"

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

struct Update : Arguments {
    bool hermitian, two_factors;
    int triangle, transposed;
    int64_t n, k;
};

template <class T> T scalar(bool real, const void* address) { return real ? from_real<T>(value<Real<T>>(address)) : value<T>(address); }

template <class T> bool run(const Update& u, bool has_product, T alpha)
{
    const T beta = scalar<T>(u.hermitian, u.beta);
    const driver::StoredTriangle<T> c{Triangle(u.triangle), u.hermitian, u.n, static_cast<T*>(u.c), u.ldc};
    if (!has_product) {
        driver::scale(beta, c);
        return true;
    }
    const auto factor = [&](const void* x, int64_t ld) { return driver::factor(u.transposed, u.hermitian, static_cast<const T*>(x), ld); };
    const driver::Factor<T> a = factor(u.a, u.lda), b = factor(u.b, u.ldb);
    return driver::rank_k_update(u.k, alpha, a, u.two_factors ? &b : nullptr, beta, c);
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

// beta is real for a Hermitian C, and so is the alpha of an update with one factor.
template <class T, bool hermitian> using Multiplier = std::conditional_t<hermitian, Real<T>, T>;

#define UPDATE(F, name, T, V, hermitian)                                                                                              \
    void name(LAYOUT_##F F::Uplo uplo, F::Transpose trans, F::Int n, F::Int k, F::Scalar<Multiplier<T, hermitian>> alpha, const V* a, \
        F::Int lda, F::Scalar<Multiplier<T, hermitian>> beta, V* c, F::Int ldc)                                                       \
    {                                                                                                                                 \
        if (given(uplo, trans, n, k, lda, ldc))                                                                                       \
            update<T>(__func__, GIVEN_LAYOUT_##F,                                                                                     \
                {{address(alpha), a, value(lda), nullptr, 0, address(beta), c, value(ldc)}, hermitian, false, triangle(uplo),         \
                    transposition<T>(hermitian, trans), value(n), value(k)});                                                         \
    }
// Without a scalar, a C call ends silently.
#define UPDATE_BY_TWO(F, name, T, V, hermitian)                                                                                        \
    void name(LAYOUT_##F F::Uplo uplo, F::Transpose trans, F::Int n, F::Int k, F::Scalar<T> alpha, const V* a, F::Int lda, const V* b, \
        F::Int ldb, F::Scalar<Multiplier<T, hermitian>> beta, V* c, F::Int ldc)                                                        \
    {                                                                                                                                  \
        if (given(uplo, trans, n, k, lda, ldb, ldc) && (F::is_fortran || given(alpha, beta)))                                          \
            update<T>(__func__, GIVEN_LAYOUT_##F,                                                                                      \
                {{address(alpha), a, value(lda), b, value(ldb), address(beta), c, value(ldc)}, hermitian, true, triangle(uplo),        \
                    transposition<T>(hermitian, trans), value(n), value(k)});                                                          \
    }
ALL_ENTRIES(UPDATE, syrk, false)
COMPLEX_ENTRIES(UPDATE, herk, true)
ALL_ENTRIES(UPDATE_BY_TWO, syr2k, false)
COMPLEX_ENTRIES(UPDATE_BY_TWO, her2k, true)

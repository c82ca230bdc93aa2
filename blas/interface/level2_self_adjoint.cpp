// Symmetric and Hermitian matrices, of which one triangle is stored: y = alpha A x + beta y, and updates by outer products.
//
// Row by row the stored triangle is the other one of the transpose. For a Hermitian matrix that is also the conjugate: such calls
// work on conj(A), and have the letters V (upper) and M (lower) in a Fortran program.
#include "blas/driver/level2.hpp"
#include "blas/interface/level2.hpp"

namespace blas {
namespace {

using driver::Storage;

constexpr Endings regular{by_default, by_default, by_default, general};
constexpr Endings always_default{by_default, by_default, by_default, by_default};
constexpr Endings silent_without_memory{by_default, by_default, nullptr, general};

// The number of the stored triangle, 2 more for the conjugate of the matrix. Fortran programs ask for that by the letters V and M.
template <class T> int triangle_or_conjugate(const char* uplo) { return place(uplo, is_complex<T> ? "ULVM" : "UL"); }
// CBLAS_UPLO knows only upper and lower; in the C form the conjugate comes from a row-major layout
// alone, in triangle_by_columns.
template <class T> int triangle_or_conjugate(CBLAS_UPLO uplo) { return triangle(uplo); }
template <class T> int triangle_by_columns(CBLAS_LAYOUT layout, int triangle)
{
    // Gives the other triangle for row-major calls, as the transpose has it there.
    const int other = by_columns(layout, triangle);
    // A row-major Hermitian matrix with its upper triangle stored goes from 0 to 1 to 3: lower,
    // conjugated. `invalid` must pass unchanged, or the checks that compare with it would miss a
    // wrong uplo. A real matrix equals its conjugate and needs no 2.
    return is_complex<T> && layout == CblasRowMajor && other != invalid ? other + 2 : other;
}

// By storage form, for real and for complex matrices.
constexpr Endings products[2][3] = {
    {regular, {nullptr, general, general, general}, silent_without_memory},
    {regular, {general, general, general, general}, regular},
};

// Serves all three storage forms, which differ here only in the places of their arguments, in the
// log and in what a.columns() returns. y is scaled first, then the product is added to it.
template <class T> void add_product(
    const char* entry, TriangleArgument<const void> a, const void* alpha, const void* x, int incx, const void* beta, void* y, int incy)
{
    // Changes the local copy of the description, and does so before the lambda below copies it, so
    // that the log shows the triangle by columns.
    a.triangle = triangle_by_columns<T>(a.layout, a.triangle);
    // The storage form is used as an index, so the enumerators of Storage and the columns of the
    // table must stay in the same order.
    const Call call(entry, products[is_complex<T>][int(a.storage)], [=](const CallLog& log, const char* algorithm) {
        if (a.is_band()) log.done(algorithm, {{"N", a.n}, {"K", a.k}, {"Uplo", a.triangle}});
        else log.done(algorithm, {{"N", a.n}, {"Uplo", a.triangle}});
    });
    // How far the places of later arguments move. Full storage has lda at 5, incx at 7 and incy at
    // 10; with k in a band these are 6, 8 and 11; packed storage has no lda, and incx is at 6 and
    // incy at 9.
    const int after_k = a.is_band() ? 1 : 0, after_lda = a.is_packed() ? after_k : after_k + 1;
    // lda_too_small() is false for packed matrices, so the place computed for lda means nothing
    // there. A band with k = 2 needs lda >= 3.
    if (call.refused({{0, !known(a.layout)}, {1, a.triangle == invalid}, {2, a.n < 0}, {3, a.is_band() && a.k < 0},
            {5 + after_k, a.lda_too_small()}, {6 + after_lda, incx == 0}, {9 + after_lda, incy == 0}}))
        return;
    // Without alpha or beta nothing is done at all: y is not even scaled. Both are read as T only
    // below this line.
    if (a.n == 0 || !a.a || !x || !y || !alpha || !beta) return call.idle();

    const Strided<T> result = output<T>(y, a.n, incy);
    // Works on the caller's y with its own increment, ahead of any copy, because the driver only
    // adds to y.
    scale(value<T>(beta), result);
    // Stands after the scaling: alpha = 0 still means y = beta y, but A and x are not read.
    if (equals(value<T>(alpha), Real<T>(0))) return call.idle();
    // The number of the triangle is taken apart here: 2 or more asks for conj(A), while columns()
    // uses the remainder by 2. So 3 is the lower triangle, conjugated.
    const auto work = [=](const T* x, T* y, T*) { driver::add_product(a.triangle >= 2, value<T>(alpha), a.columns<const T>(), x, y); };
    // y goes along as an output: if incy is not 1 it is copied in with beta applied, and written
    // back after the product.
    call.done(on_unit_strides<T>(0, work, input<T>(x, a.n, incx), result));
}

// A += alpha x x^H with a real alpha.
template <class T> void rank1_update(const char* entry, TriangleArgument<void> a, Real<T> alpha, const void* x, int incx)
{
    // As in add_product, this must come before the lambda that copies a for the log.
    a.triangle = triangle_by_columns<T>(a.layout, a.triangle);
    const Endings& endings = !is_complex<T> && !a.is_packed() ? always_default : regular;
    const Call call(entry, endings, [=](const CallLog& log, const char* algorithm) {
        log.done(algorithm, {{"N", a.n}, {"Uplo", a.triangle}});
    });
    // alpha, x and a stand at 3, 4 and 6. lda is the last argument here, so leaving it out in
    // packed storage moves no other place.
    if (call.refused({{0, !known(a.layout)}, {1, a.triangle == invalid}, {2, a.n < 0}, {5, incx == 0}, {7, a.lda_too_small()}})) return;
    // alpha is a number here, not a pointer as in the other routines. With alpha = 0 the triangle
    // is left as it is, even if x holds NaN.
    if (a.n == 0 || !x || !a.a || alpha == 0) return call.idle();
    // columns<T>() gives elements that can be written, since this description holds a void pointer
    // and not a const one.
    const auto work = [=](const T* x, T*) { driver::rank1_update(a.triangle >= 2, alpha, x, a.columns<T>()); };
    call.done(on_unit_strides<T>(0, work, input<T>(x, a.n, incx)));
}

// A += alpha x y^H + conj(alpha) y x^H
template <class T>
void rank2_update(const char* entry, TriangleArgument<void> a, const void* alpha, const void* x, int incx, const void* y, int incy)
{
    // For a row-major Hermitian matrix this asks for an update of conj(A), which the driver learns
    // from the first argument in the call below.
    a.triangle = triangle_by_columns<T>(a.layout, a.triangle);
    const Endings& endings = is_complex<T> && !a.is_packed() ? silent_without_memory : regular;
    const Call call(entry, endings, [=](const CallLog& log, const char* algorithm) {
        log.done(algorithm, {{"N", a.n}, {"Uplo", a.triangle}});
    });
    // Two oddities of the Hermitian routines that callers may rely on: full storage without alpha is no error, whatever else is
    // wrong, and row-major calls count the increments the other way round.
    if (is_complex<T> && !a.is_packed() && !alpha) return call.idle();
    // Only the places given to the check are exchanged. x and y themselves go to the driver in the
    // caller's order, with their own increments. Unlike the test above, this holds for packed
    // storage too.
    const bool exchanged = is_complex<T> && a.layout == CblasRowMajor;
    // With incx = 0 in a row-major Hermitian call the place is 7, in any other call 5.
    if (call.refused({{0, !known(a.layout)}, {1, a.triangle == invalid}, {2, a.n < 0}, {5, (exchanged ? incy : incx) == 0},
            {7, (exchanged ? incx : incy) == 0}, {9, a.lda_too_small()}}))
        return;
    // A null alpha gets this far for real matrices and for packed ones, so it is tested before its
    // value is read.
    if (a.n == 0 || !alpha || !x || !y || !a.a || equals(value<T>(alpha), Real<T>(0))) return call.idle();
    const auto work = [=](const T* x, const T* y, T*) { driver::rank2_update(a.triangle >= 2, value<T>(alpha), x, y, a.columns<T>()); };
    // Both vectors are inputs: each is copied if its increment is not 1, and neither is written
    // back.
    call.done(on_unit_strides<T>(0, work, input<T>(x, a.n, incx), input<T>(y, a.n, incy)));
}

}  // namespace
}  // namespace blas

using namespace blas;

// For complex types alpha and beta are left out of the test: if one of them is null, add_product
// still checks the other arguments and then treats the call as idle. a, x and y are tested for
// null there as well, for all types.
#define FULL_PRODUCT(F, name, T, V)                                                                                                      \
    void name(LAYOUT_##F F::Uplo uplo, F::Int n, F::Scalar<T> alpha, const V* a, F::Int lda, const V* x, F::Int incx, F::Scalar<T> beta, \
        V* y, F::Int incy)                                                                                                               \
    {                                                                                                                                    \
        if (given(uplo, n, lda, incx, incy) && (is_complex<T> || given(alpha, beta)))                                                    \
            add_product<T>(__func__, full(GIVEN_LAYOUT_##F, triangle_or_conjugate<T>(uplo), n, a, lda), address(alpha), x, value(incx),  \
                address(beta), y, value(incy));                                                                                          \
    }
// As FULL_PRODUCT, with k as one more integer that has to pass given.
#define BAND_PRODUCT(F, name, T, V)                                                                                                        \
    void name(LAYOUT_##F F::Uplo uplo, F::Int n, F::Int k, F::Scalar<T> alpha, const V* a, F::Int lda, const V* x, F::Int incx,            \
        F::Scalar<T> beta, V* y, F::Int incy)                                                                                              \
    {                                                                                                                                      \
        if (given(uplo, n, k, lda, incx, incy) && (is_complex<T> || given(alpha, beta)))                                                   \
            add_product<T>(__func__, band(GIVEN_LAYOUT_##F, triangle_or_conjugate<T>(uplo), n, k, a, lda), address(alpha), x, value(incx), \
                address(beta), y, value(incy));                                                                                            \
    }
// Calls triangle() directly instead of triangle_or_conjugate, so the additional letters for a
// conjugated matrix belong to full and band storage only.
#define PACKED_PRODUCT(F, name, T, V)                                                                                                     \
    void name(                                                                                                                            \
        LAYOUT_##F F::Uplo uplo, F::Int n, F::Scalar<T> alpha, const V* a, const V* x, F::Int incx, F::Scalar<T> beta, V* y, F::Int incy) \
    {                                                                                                                                     \
        if (given(uplo, n, incx, incy) && (is_complex<T> || given(alpha, beta)))                                                          \
            add_product<T>(                                                                                                               \
                __func__, packed(GIVEN_LAYOUT_##F, triangle(uplo), n, a), address(alpha), x, value(incx), address(beta), y, value(incy)); \
    }
// Real symmetric and complex Hermitian entries share the macros; T alone decides whether a
// row-major call means the conjugate.
REAL_ENTRIES(FULL_PRODUCT, symv)
REAL_ENTRIES(BAND_PRODUCT, sbmv)
REAL_ENTRIES(PACKED_PRODUCT, spmv)
COMPLEX_ENTRIES(FULL_PRODUCT, hemv)
COMPLEX_ENTRIES(BAND_PRODUCT, hbmv)
COMPLEX_ENTRIES(PACKED_PRODUCT, hpmv)

// Without x or A, only the C entries for complex matrices write a line in the log.
#define FULL_UPDATE(F, name, T, V)                                                                                      \
    void name(LAYOUT_##F F::Uplo uplo, F::Int n, F::Scalar<Real<T>> alpha, const V* x, F::Int incx, V* a, F::Int lda)   \
    {                                                                                                                   \
        if (given(uplo, n, alpha, incx, lda) && (is_complex<T> ? F::given(x, a) : given(x, a)))                         \
            rank1_update<T>(__func__, full(GIVEN_LAYOUT_##F, triangle(uplo), n, a, lda), value(alpha), x, value(incx)); \
    }
#define PACKED_UPDATE(F, name, T, V)                                                                                 \
    void name(LAYOUT_##F F::Uplo uplo, F::Int n, F::Scalar<Real<T>> alpha, const V* x, F::Int incx, V* a)            \
    {                                                                                                                \
        if (given(uplo, n, alpha, incx) && (is_complex<T> ? F::given(x, a) : given(x, a)))                           \
            rank1_update<T>(__func__, packed(GIVEN_LAYOUT_##F, triangle(uplo), n, a), value(alpha), x, value(incx)); \
    }
#define FULL_UPDATE_BY_TWO(F, name, T, V)                                                                                                 \
    void name(LAYOUT_##F F::Uplo uplo, F::Int n, F::Scalar<T> alpha, const V* x, F::Int incx, const V* y, F::Int incy, V* a, F::Int lda)  \
    {                                                                                                                                     \
        if (given(uplo, n, incx, incy, lda) && (is_complex<T> ? F::given(x, y, a) : given(alpha, x, a)))                                  \
            rank2_update<T>(__func__, full(GIVEN_LAYOUT_##F, triangle(uplo), n, a, lda), address(alpha), x, value(incx), y, value(incy)); \
    }
#define PACKED_UPDATE_BY_TWO(F, name, T, V)                                                                                            \
    void name(LAYOUT_##F F::Uplo uplo, F::Int n, F::Scalar<T> alpha, const V* x, F::Int incx, const V* y, F::Int incy, V* a)           \
    {                                                                                                                                  \
        if (given(uplo, n, incx, incy) && (is_complex<T> ? F::given(x, y, a) : given(alpha, x, a)))                                    \
            rank2_update<T>(__func__, packed(GIVEN_LAYOUT_##F, triangle(uplo), n, a), address(alpha), x, value(incx), y, value(incy)); \
    }
REAL_ENTRIES(FULL_UPDATE, syr)
REAL_ENTRIES(PACKED_UPDATE, spr)
REAL_ENTRIES(FULL_UPDATE_BY_TWO, syr2)
REAL_ENTRIES(PACKED_UPDATE_BY_TWO, spr2)
COMPLEX_ENTRIES(FULL_UPDATE, her)
COMPLEX_ENTRIES(PACKED_UPDATE, hpr)
COMPLEX_ENTRIES(FULL_UPDATE_BY_TWO, her2)
COMPLEX_ENTRIES(PACKED_UPDATE_BY_TWO, hpr2)

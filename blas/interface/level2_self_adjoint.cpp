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

template <class T> int half_by_columns(CBLAS_LAYOUT layout, int triangle)
{
    const int other = by_columns(layout, triangle);
    return is_complex<T> && layout == CblasRowMajor && other != invalid ? other + 2 : other;
}

// By storage form, for real and for complex matrices.
constexpr Endings products[2][3] = {
    {regular, {nullptr, general, general, general}, silent_without_memory},
    {regular, {general, general, general, general}, regular},
};

template <class T>
void add_product(const char* entry, Half<const void> a, const void* alpha, const void* x, int incx, const void* beta, void* y, int incy)
{
    a.triangle = half_by_columns<T>(a.layout, a.triangle);
    const Call call(entry, products[is_complex<T>][int(a.storage)], [&](const CallLog& log, const char* algorithm) {
        if (a.is_band()) log.done(algorithm, {{"N", a.n}, {"K", a.k}, {"Uplo", a.triangle}});
        else log.done(algorithm, {{"N", a.n}, {"Uplo", a.triangle}});
    });
    const int after_k = a.is_band() ? 1 : 0, after_lda = a.is_packed() ? after_k : after_k + 1;
    if (call.refused({{0, !known(a.layout)}, {1, a.triangle == invalid}, {2, a.n < 0}, {3, a.is_band() && a.k < 0},
            {5 + after_k, a.lda_too_small()}, {6 + after_lda, incx == 0}, {9 + after_lda, incy == 0}}))
        return;
    if (a.n == 0 || !a.a || !x || !y || !alpha || !beta) return call.idle();

    const Strided<T> result = output<T>(y, a.n, incy);
    scale(value<T>(beta), result);
    if (equals(value<T>(alpha), Real<T>(0))) return call.idle();
    const auto work = [&](const T* x, T* y, T*) { driver::add_product(a.triangle >= 2, value<T>(alpha), a.columns<const T>(), x, y); };
    call.done(on_unit_strides<T>(0, work, input<T>(x, a.n, incx), result));
}

// A += alpha x x^H with a real alpha.
template <class T> void update(const char* entry, Half<void> a, Real<T> alpha, const void* x, int incx)
{
    a.triangle = half_by_columns<T>(a.layout, a.triangle);
    const Endings& endings = !is_complex<T> && !a.is_packed() ? always_default : regular;
    const Call call(entry, endings, [&](const CallLog& log, const char* algorithm) {
        log.done(algorithm, {{"N", a.n}, {"Uplo", a.triangle}});
    });
    if (call.refused({{0, !known(a.layout)}, {1, a.triangle == invalid}, {2, a.n < 0}, {5, incx == 0}, {7, a.lda_too_small()}})) return;
    if (a.n == 0 || !x || !a.a || alpha == 0) return call.idle();
    const auto work = [&](const T* x, T*) { driver::update(a.triangle >= 2, alpha, x, a.columns<T>()); };
    call.done(on_unit_strides<T>(0, work, input<T>(x, a.n, incx)));
}

// A += alpha x y^H + conj(alpha) y x^H
template <class T> void update(const char* entry, Half<void> a, const void* alpha, const void* x, int incx, const void* y, int incy)
{
    a.triangle = half_by_columns<T>(a.layout, a.triangle);
    const Endings& endings = is_complex<T> && !a.is_packed() ? silent_without_memory : regular;
    const Call call(entry, endings, [&](const CallLog& log, const char* algorithm) {
        log.done(algorithm, {{"N", a.n}, {"Uplo", a.triangle}});
    });
    // Two oddities of the Hermitian routines that callers may rely on: full storage without alpha is no error, whatever else is
    // wrong, and row-major calls count the increments the other way round.
    if (is_complex<T> && !a.is_packed() && !alpha) return call.idle();
    const bool exchanged = is_complex<T> && a.layout == CblasRowMajor;
    if (call.refused({{0, !known(a.layout)}, {1, a.triangle == invalid}, {2, a.n < 0}, {5, (exchanged ? incy : incx) == 0},
            {7, (exchanged ? incx : incy) == 0}, {9, a.lda_too_small()}}))
        return;
    if (a.n == 0 || !alpha || !x || !y || !a.a || equals(value<T>(alpha), Real<T>(0))) return call.idle();
    const auto work = [&](const T* x, const T* y, T*) { driver::update(a.triangle >= 2, value<T>(alpha), x, y, a.columns<T>()); };
    call.done(on_unit_strides<T>(0, work, input<T>(x, a.n, incx), input<T>(y, a.n, incy)));
}

}  // namespace
}  // namespace blas

using namespace blas;

#define PRODUCT_FULL(name, T, V, letters)                                                                                                 \
    void cblas_##name(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, Scalar<T> alpha, const V* a, int lda, const V* x, int incx,            \
        Scalar<T> beta, V* y, int incy)                                                                                                   \
    {                                                                                                                                     \
        add_product<T>(__func__, {Storage::full, layout, triangle(uplo), n, 0, a, lda}, address(alpha), x, incx, address(beta), y, incy); \
    }                                                                                                                                     \
    void name##_(const char* uplo, const int* n, const V* alpha, const V* a, const int* lda, const V* x, const int* incx, const V* beta,  \
        V* y, const int* incy)                                                                                                            \
    {                                                                                                                                     \
        if (given(uplo, n, lda, incx, incy) && (is_complex<T> || given(alpha, beta)))                                                     \
            add_product<T>(                                                                                                               \
                __func__, {Storage::full, CblasColMajor, place(uplo, letters), *n, 0, a, *lda}, alpha, x, *incx, beta, y, *incy);         \
    }
#define PRODUCT_BAND(name, T, V, letters)                                                                                                 \
    void cblas_##name(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, int k, Scalar<T> alpha, const V* a, int lda, const V* x, int incx,     \
        Scalar<T> beta, V* y, int incy)                                                                                                   \
    {                                                                                                                                     \
        add_product<T>(__func__, {Storage::band, layout, triangle(uplo), n, k, a, lda}, address(alpha), x, incx, address(beta), y, incy); \
    }                                                                                                                                     \
    void name##_(const char* uplo, const int* n, const int* k, const V* alpha, const V* a, const int* lda, const V* x, const int* incx,   \
        const V* beta, V* y, const int* incy)                                                                                             \
    {                                                                                                                                     \
        if (given(uplo, n, k, lda, incx, incy) && (is_complex<T> || given(alpha, beta)))                                                  \
            add_product<T>(                                                                                                               \
                __func__, {Storage::band, CblasColMajor, place(uplo, letters), *n, *k, a, *lda}, alpha, x, *incx, beta, y, *incy);        \
    }
#define PRODUCT_PACKED(name, T, V)                                                                                                         \
    void cblas_##name(                                                                                                                     \
        CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, Scalar<T> alpha, const V* ap, const V* x, int incx, Scalar<T> beta, V* y, int incy)   \
    {                                                                                                                                      \
        add_product<T>(__func__, {Storage::packed, layout, triangle(uplo), n, 0, ap, 0}, address(alpha), x, incx, address(beta), y, incy); \
    }                                                                                                                                      \
    void name##_(                                                                                                                          \
        const char* uplo, const int* n, const V* alpha, const V* ap, const V* x, const int* incx, const V* beta, V* y, const int* incy)    \
    {                                                                                                                                      \
        if (given(uplo, n, incx, incy) && (is_complex<T> || given(alpha, beta)))                                                           \
            add_product<T>(__func__, {Storage::packed, CblasColMajor, triangle(uplo), *n, 0, ap, 0}, alpha, x, *incx, beta, y, *incy);     \
    }
#define PRODUCTS_REAL(t, T, V) PRODUCT_FULL(t##symv, T, V, "UL") PRODUCT_BAND(t##sbmv, T, V, "UL") PRODUCT_PACKED(t##spmv, T, V)
#define PRODUCTS_COMPLEX(t, T, V) PRODUCT_FULL(t##hemv, T, V, "ULVM") PRODUCT_BAND(t##hbmv, T, V, "ULVM") PRODUCT_PACKED(t##hpmv, T, V)
REAL_TYPES(PRODUCTS_REAL)
COMPLEX_TYPES(PRODUCTS_COMPLEX)

// A real C entry without x or A ends silently, a complex one with a line in the log.
#define UPDATE_FULL(name, T, V)                                                                                                       \
    void cblas_##name(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, Real<T> alpha, const V* x, int incx, V* a, int lda)                \
    {                                                                                                                                 \
        if (is_complex<T> || given(x, a)) update<T>(__func__, {Storage::full, layout, triangle(uplo), n, 0, a, lda}, alpha, x, incx); \
    }                                                                                                                                 \
    void name##_(const char* uplo, const int* n, const Real<T>* alpha, const V* x, const int* incx, V* a, const int* lda)             \
    {                                                                                                                                 \
        if (given(uplo, n, alpha, x, incx, a, lda))                                                                                   \
            update<T>(__func__, {Storage::full, CblasColMajor, triangle(uplo), *n, 0, a, *lda}, *alpha, x, *incx);                    \
    }
#define UPDATE_PACKED(name, T, V)                                                                                                       \
    void cblas_##name(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, Real<T> alpha, const V* x, int incx, V* ap)                          \
    {                                                                                                                                   \
        if (is_complex<T> || given(x, ap)) update<T>(__func__, {Storage::packed, layout, triangle(uplo), n, 0, ap, 0}, alpha, x, incx); \
    }                                                                                                                                   \
    void name##_(const char* uplo, const int* n, const Real<T>* alpha, const V* x, const int* incx, V* ap)                              \
    {                                                                                                                                   \
        if (given(uplo, n, alpha, x, incx, ap))                                                                                         \
            update<T>(__func__, {Storage::packed, CblasColMajor, triangle(uplo), *n, 0, ap, 0}, *alpha, x, *incx);                      \
    }
#define UPDATE2_FULL(name, T, V)                                                                                                        \
    void cblas_##name(                                                                                                                  \
        CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, Scalar<T> alpha, const V* x, int incx, const V* y, int incy, V* a, int lda)        \
    {                                                                                                                                   \
        if (is_complex<T> || given(x, a))                                                                                               \
            update<T>(__func__, {Storage::full, layout, triangle(uplo), n, 0, a, lda}, address(alpha), x, incx, y, incy);               \
    }                                                                                                                                   \
    void name##_(                                                                                                                       \
        const char* uplo, const int* n, const V* alpha, const V* x, const int* incx, const V* y, const int* incy, V* a, const int* lda) \
    {                                                                                                                                   \
        if (given(uplo, n, x, incx, incy, a, lda) && (is_complex<T> ? given(y) : given(alpha)))                                         \
            update<T>(__func__, {Storage::full, CblasColMajor, triangle(uplo), *n, 0, a, *lda}, alpha, x, *incx, y, *incy);             \
    }
#define UPDATE2_PACKED(name, T, V)                                                                                                     \
    void cblas_##name(CBLAS_LAYOUT layout, CBLAS_UPLO uplo, int n, Scalar<T> alpha, const V* x, int incx, const V* y, int incy, V* ap) \
    {                                                                                                                                  \
        if (is_complex<T> || given(x, ap))                                                                                             \
            update<T>(__func__, {Storage::packed, layout, triangle(uplo), n, 0, ap, 0}, address(alpha), x, incx, y, incy);             \
    }                                                                                                                                  \
    void name##_(const char* uplo, const int* n, const V* alpha, const V* x, const int* incx, const V* y, const int* incy, V* ap)      \
    {                                                                                                                                  \
        if (given(uplo, n, x, incx, incy, ap) && (is_complex<T> ? given(y) : given(alpha)))                                            \
            update<T>(__func__, {Storage::packed, CblasColMajor, triangle(uplo), *n, 0, ap, 0}, alpha, x, *incx, y, *incy);            \
    }
#define UPDATES_REAL(t, T, V) \
    UPDATE_FULL(t##syr, T, V) UPDATE_PACKED(t##spr, T, V) UPDATE2_FULL(t##syr2, T, V) UPDATE2_PACKED(t##spr2, T, V)
#define UPDATES_COMPLEX(t, T, V) \
    UPDATE_FULL(t##her, T, V)    \
    UPDATE_PACKED(t##hpr, T, V) UPDATE2_FULL(t##her2, T, V) UPDATE2_PACKED(t##hpr2, T, V)
REAL_TYPES(UPDATES_REAL)
COMPLEX_TYPES(UPDATES_COMPLEX)

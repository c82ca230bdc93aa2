// General matrices: y = alpha op(A) x + beta y for full and band storage, and A += alpha x y^T.
//
// A row-major m x n matrix is the column-major n x m matrix of the same memory, transposed: what is said here of m, n, kl and
// ku, also in the log, holds for the latter.
#include <utility>

#include "blas/driver/level2.hpp"
#include "blas/interface/level2.hpp"
#include "blas/kernel/vectors/matrix_vector.hpp"

namespace blas {
namespace {

constexpr Endings products{by_default, by_default, by_default, general};
constexpr Endings updates{by_default, by_default, by_default, "MULTI_GENERAL"};

// In a Fortran program, letters 4 to 7 mean the first four with conj(x) for x.
template <class T> int operation_with_x(const char* option) { return is_complex<T> ? place(option, "NTRCOUSD") : operation<T>(option); }
// CBLAS_TRANSPOSE has no values that ask for conj(x), so the C form stays within the first four
// operations.
template <class T> int operation_with_x(CBLAS_TRANSPOSE option) { return operation<T>(option); }
// Operation 6, for example, is Op 6 % 4 = 2 with conj(x).
constexpr int with_conjugate_x = 4;

// What products with a full and with a band matrix have in common; multiply(op, conjugate_x, alpha, x, y) adds to y.
template <class T, class WriteLine, class Multiply> void multiply_and_add(const Call<WriteLine>& call, int operation, int64_t m, int64_t n,
    T alpha, const void* x, int incx, T beta, void* y, int incy, Multiply multiply)
{
    // From here on op says only what happens to A; the conjugation of x is passed to multiply
    // separately.
    const Op op = Op(operation % with_conjugate_x);
    // For a 2 x 3 matrix, x has 3 elements and y has 2; transposed it is the other way round.
    const Strided<const T> from = input<T>(x, transposed(op) ? m : n, incx);
    const Strided<T> to = output<T>(y, transposed(op) ? n : m, incy);
    // Comes before the test of alpha, since alpha = 0 still asks for y = beta y. It also has to
    // precede on_unit_strides: a copy of y made there must already hold beta y, because multiply
    // only adds.
    scale(beta, to);
    if (equals(alpha, Real<T>(0))) return call.idle();
    // The unnamed third pointer is the free space behind the copies, of which 0 elements are asked
    // for. If incy is not 1, y is copied, added to and written back.
    call.done(on_unit_strides<T>(
        0, [=](const T* x, T* y, T*) { multiply(op, operation >= with_conjugate_x, alpha, x, y); }, from, to));
}

// alpha and beta come as untyped pointers and are read as T only after the checks. Layout is dealt
// with first, so that the checks, the log and the kernel see one column-major problem.
template <class T> void gemv(const char* entry, CBLAS_LAYOUT layout, int operation, int64_t m, int64_t n, const void* alpha, const void* a,
    int64_t lda, const void* x, int incx, const void* beta, void* y, int incy)
{
    operation = by_columns(layout, operation);
    // A row-major 2 x 3 matrix becomes m = 3, n = 2, so the test below asks for lda >= 3, the
    // length of a row.
    if (layout == CblasRowMajor) std::swap(m, n);
    // The lambda copies m, n and operation at this point, so it has to stay below the lines that
    // change them.
    const Call call(entry, products, [=](const CallLog& log, const char* algorithm) {
        log.done(algorithm, {{"M", m}, {"N", n}, {"TransA", conjugates_exchanged(operation)}});
    });
    // Each number is the place of an argument, counted with the layout as 0; alpha, a, x, beta and
    // y take up the gaps.
    if (call.refused({{0, !known(layout)}, {1, operation == invalid}, {2, m < 0}, {3, n < 0}, {6, lda < std::max(m, int64_t(1))},
            {8, incx == 0}, {11, incy == 0}}))
        return;
    // Comes after the checks, so a wrong argument is found even in an empty call. With m or n
    // zero, y is not scaled by beta either, even if it has elements.
    if (m == 0 || n == 0 || !a || !x || !y) return call.idle();
    const auto multiply = [=](Op op, bool conjugate_x, T alpha, const T* x, T* y) {
        kernel::gemv(op, m, n, alpha, static_cast<const T*>(a), lda, x, y, conjugate_x);
    };
    multiply_and_add(call, operation, m, n, value<T>(alpha), x, incx, value<T>(beta), y, incy, multiply);
}

// Takes the same path as gemv, with the band widths as additional arguments.
template <class T> void gbmv(const char* entry, CBLAS_LAYOUT layout, int operation, int64_t m, int64_t n, int64_t kl, int64_t ku,
    const void* alpha, const void* a, int64_t lda, const void* x, int incx, const void* beta, void* y, int incy)
{
    operation = by_columns(layout, operation);
    // Transposing turns the diagonals below the main one into those above it, so kl and ku change
    // places along with m and n.
    if (layout == CblasRowMajor) std::swap(m, n), std::swap(kl, ku);
    const Call call(entry, products, [=](const CallLog& log, const char* algorithm) {
        log.done(algorithm, {{"M", m}, {"N", n}, {"KL", kl}, {"KU", ku}, {"TransA", conjugates_exchanged(operation)}});
    });
    // kl and ku move the later places up by two compared with gemv: lda from 6 to 8, incx from 8
    // to 10, incy from 11 to 13. A column of the band holds kl + ku + 1 elements, so kl = 1 and ku
    // = 2 need lda >= 4.
    if (call.refused({{0, !known(layout)}, {1, operation == invalid}, {2, m < 0}, {3, n < 0}, {4, kl < 0}, {5, ku < 0},
            {8, lda < kl + ku + 1}, {10, incx == 0}, {13, incy == 0}}))
        return;
    if (m == 0 || n == 0 || !a || !x || !y) return call.idle();
    const auto multiply = [=](Op op, bool conjugate_x, T alpha, const T* x, T* y) {
        driver::add_band_product(op, conjugate_x, m, n, kl, ku, alpha, static_cast<const T*>(a), lda, x, y);
    };
    multiply_and_add(call, operation, m, n, value<T>(alpha), x, incx, value<T>(beta), y, incy, multiply);
}

// A += alpha x y^T, or alpha x y^H. Row by row that is A^T += alpha y x^T, and what is conjugated comes first then.
template <class T> void ger(const char* entry, CBLAS_LAYOUT layout, bool conjugate, int64_t m, int64_t n, const void* alpha, const void* x,
    int incx, const void* y, int incy, void* a, int64_t lda)
{
    // Kept in a variable because the conjugation below depends on it once the vectors have been
    // exchanged.
    const bool by_rows = layout == CblasRowMajor;
    // The vectors go with their dimensions: for a row-major 2 x 3 matrix, x is now the caller's y
    // with m = 3 elements. Pointer and increment must be exchanged together.
    if (by_rows) std::swap(m, n), std::swap(x, y), std::swap(incx, incy);
    const Call call(entry, updates, [=](const CallLog& log, const char* algorithm) { log.done(algorithm, {{"M", m}, {"N", n}}); });
    if (call.refused({{0, !known(layout)}, {1, m < 0}, {2, n < 0}, {5, incx == 0}, {7, incy == 0}, {9, lda < std::max(m, int64_t(1))}}))
        return;
    // The test for a null alpha stands before the one that reads it.
    if (m == 0 || n == 0 || !a || !x || !y || !alpha || equals(value<T>(alpha), Real<T>(0))) return call.idle();
    const auto update = [=](const T* x, T*) {
        // With conjugate set, exactly one of the two flags is true, and both name the caller's y:
        // it is the first vector by rows and the second by columns.
        driver::add_outer_product(
            m, n, value<T>(alpha), conjugate && by_rows, x, conjugate && !by_rows, first<T>(y, n, incy), incy, static_cast<T*>(a), lda);
    };
    // Only x is brought to unit stride; add_outer_product takes y with its own increment, so y
    // never needs a copy.
    call.done(on_unit_strides<T>(0, update, input<T>(x, m, incx)));
}

}  // namespace
}  // namespace blas

using namespace blas;

// LAYOUT_##F has no comma after it, so a form with a layout argument must bring its own. T is
// given explicitly, as a, x and y may be void pointers.
#define GEMV(F, name, T, V)                                                                                                           \
    void name(LAYOUT_##F F::Transpose trans, F::Int m, F::Int n, F::Scalar<T> alpha, const V* a, F::Int lda, const V* x, F::Int incx, \
        F::Scalar<T> beta, V* y, F::Int incy)                                                                                         \
    {                                                                                                                                 \
        if (given(trans, m, n, alpha, lda, incx, beta, incy))                                                                         \
            gemv<T>(__func__, GIVEN_LAYOUT_##F, operation_with_x<T>(trans), value(m), value(n), address(alpha), a, value(lda), x,     \
                value(incx), address(beta), y, value(incy));                                                                          \
    }
// Differs from GEMV only in kl and ku, which have to pass given like the other integers before
// their values are taken.
#define GBMV(F, name, T, V)                                                                                                              \
    void name(LAYOUT_##F F::Transpose trans, F::Int m, F::Int n, F::Int kl, F::Int ku, F::Scalar<T> alpha, const V* a, F::Int lda,       \
        const V* x, F::Int incx, F::Scalar<T> beta, V* y, F::Int incy)                                                                   \
    {                                                                                                                                    \
        if (given(trans, m, n, kl, ku, alpha, lda, incx, beta, incy))                                                                    \
            gbmv<T>(__func__, GIVEN_LAYOUT_##F, operation_with_x<T>(trans), value(m), value(n), value(kl), value(ku), address(alpha), a, \
                value(lda), x, value(incx), address(beta), y, value(incy));                                                              \
    }
// Real and complex types share these bodies; what differs between them is decided by is_complex<T>
// in operation_with_x.
ALL_ENTRIES(GEMV, gemv)
ALL_ENTRIES(GBMV, gbmv)

#define GER(F, name, T, V, conjugate)                                                                                                      \
    void name(LAYOUT_##F F::Int m, F::Int n, F::Scalar<T> alpha, const V* x, F::Int incx, const V* y, F::Int incy, V* a, F::Int lda)       \
    {                                                                                                                                      \
        if (given(m, n, incx, incy, lda) && F::given(alpha))                                                                               \
            ger<T>(                                                                                                                        \
                __func__, GIVEN_LAYOUT_##F, conjugate, value(m), value(n), address(alpha), x, value(incx), y, value(incy), a, value(lda)); \
    }
REAL_ENTRIES(GER, ger, false)
COMPLEX_ENTRIES(GER, geru, false)
COMPLEX_ENTRIES(GER, gerc, true)

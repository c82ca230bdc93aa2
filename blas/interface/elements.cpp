// Copies, sums, products and quotients of matrices, element by element.
//
// Taken column by column, a row-major call is one with the transposes of all its matrices: only rows and columns change places. A
// matrix that is updated in place is the result and an operand at once.
#include "blas/kernel/matrices/elements.hpp"

#include <utility>

#include "blas/interface/call.hpp"
#include "blas/runtime/memory.hpp"

namespace blas {
namespace {

// Fortran programs name the layout by a letter.
constexpr CBLAS_LAYOUT stored(CBLAS_LAYOUT layout) { return layout; }
constexpr CBLAS_LAYOUT stored(const char* option) { return CBLAS_LAYOUT(CblasRowMajor + place(option, "RC")); }

struct Matrix {
    int op;
    const void* first;
    int64_t ld;

    template <class T> kernel::Operand<T> operand() const { return kernel::left_operand(Op(op), static_cast<const T*>(first), ld); }
};

// The numbers of some arguments, as they are reported: `rows`, which the columns follow, and the leading dimensions.
struct Numbers {
    int rows, lda, ldb, ldc;
    bool last_first;  // which of several short leading dimensions is reported
};
template <class T> constexpr Numbers in_place{3, 7, 9, 9, is_complex<T>};
constexpr Numbers sums{4, 8, 11, 13, true};
template <class T> constexpr Numbers products{4, 8, 10, 12, !is_complex<T>};

// A call. One that updates a matrix has it for B and for the result.
struct Elements {
    const char* entry;
    CBLAS_LAYOUT layout;
    int64_t rows, columns;
    const void* alpha;
    Matrix a;
    const void* beta;
    Matrix b;
    void* c;
    int64_t ldc;
    // The result, taken column by column.
    int64_t m = layout == CblasRowMajor ? columns : rows, n = layout == CblasRowMajor ? rows : columns;

    template <class T> T* result() const { return static_cast<T*>(c); }

    // True, after the report, if an argument is illegal.
    bool refused(const Numbers& number, bool blank = true) const
    {
        const auto is_short = [&](const Matrix& x) { return x.ld < (transposed(Op(x.op)) ? n : m); };
        const Check short_a{number.lda, is_short(a)}, short_b{number.ldb, is_short(b)}, short_c{number.ldc, ldc < m};
        const int parameter = first_failure({{1, !known(layout)}, {2, a.op == invalid}, {3, b.op == invalid}, {number.rows, rows <= 0},
            {number.rows + 1, columns <= 0}, number.last_first ? short_c : short_a, short_b, number.last_first ? short_a : short_c});
        if (parameter >= 0) report_extension(entry, parameter, blank);
        return parameter >= 0;
    }
};

// ---- Copies: rows and columns are those of A ----

bool copy_refused(Elements& e)
{
    if (transposed(Op(e.a.op))) std::swap(e.m, e.n);
    return e.refused({3, 7, 8, 8, false}, false);
}

template <class T> void copy_to(const Elements& e, T* c, int64_t ldc)
{
    const T alpha = value<T>(e.alpha);
    const kernel::Operand<T> a = e.a.operand<T>();
    // Complex transposes are multiplied by zero like by any other number.
    if (is_complex<T> && transposed(Op(e.a.op)) && equals(alpha, Real<T>(0))) kernel::scale_elements(e.m, e.n, alpha, a, c, ldc);
    else kernel::copy_elements(e.m, e.n, alpha, a, c, ldc);
}

template <class T> void copy(Elements e)
{
    if (!copy_refused(e)) copy_to(e, e.result<T>(), e.ldc);
}

// False if there is no memory for it.
template <class T> bool copy_onto_itself(const Elements& e)
{
    const T alpha = value<T>(e.alpha);
    const kernel::Operand<T> a = e.a.operand<T>();
    const bool is_transposed = transposed(Op(e.a.op)), cleared = equals(alpha, Real<T>(0));
    if (e.a.ld == e.ldc && (!is_transposed || e.m == e.n)) {
        if (is_transposed && !cleared) kernel::transpose(e.n, alpha, a.conjugate, e.result<T>(), e.ldc);
        else if (a.conjugate || !equals(alpha, Real<T>(1))) kernel::copy_elements(e.m, e.n, alpha, a, e.result<T>(), e.ldc);
        return true;
    }
    const WorkBlock block(e.m * e.n * sizeof(T));
    if (!block) return false;
    copy_to(e, block.as<T>(), e.m);
    kernel::copy_elements(e.m, e.n, from_real<T>(1), kernel::left_operand(Op::none, block.as<T>(), e.m), e.result<T>(), e.ldc);
    return true;
}
template <class T> void copy_in_place(Elements e)
{
    if (!copy_refused(e) && !copy_onto_itself<T>(e)) report_extension(e.entry, 19, false);
}

// ---- Sums and differences ----

template <class T> void add(const Elements& e, T beta)
{
    kernel::add_elements(e.m, e.n, value<T>(e.alpha), e.a.operand<T>(), beta, e.b.operand<T>(), e.result<T>(), e.ldc);
}
template <class T> void sum(const Elements& e)
{
    if (!e.refused(sums)) add(e, value<T>(e.beta));
}
template <class T> void difference(const Elements& e)
{
    if (!e.refused(sums)) add(e, minus(value<T>(e.beta)));
}

template <class T> void add_in_place(const Elements& e, T alpha)
{
    if (equals(alpha, Real<T>(0))) return;
    const kernel::Operand<T> a = e.a.operand<T>(), b = e.b.operand<T>();
    // Complex numbers are multiplied by one, too, where A isn't transposed.
    if (is_complex<T> && !transposed(Op(e.a.op))) kernel::add_multiple(e.m, e.n, alpha, a, b, e.result<T>(), e.ldc);
    else kernel::add_elements(e.m, e.n, alpha, a, from_real<T>(1), b, e.result<T>(), e.ldc);
}
template <class T> void sum_in_place(const Elements& e)
{
    if (!e.refused(in_place<T>)) add_in_place(e, value<T>(e.alpha));
}
template <class T> void difference_in_place(const Elements& e)
{
    if (!e.refused(in_place<T>)) add_in_place(e, minus(value<T>(e.alpha)));
}

// ---- Products and quotients: in place, B is the first factor and the dividend ----

template <class T, class F> void combine(const Elements& e, const Numbers& numbers, F f, const Matrix& x, const Matrix& y)
{
    if (!e.refused(numbers)) f(e.m, e.n, value<T>(e.alpha), x.operand<T>(), y.operand<T>(), e.result<T>(), e.ldc);
}
template <class T> void product(const Elements& e) { combine<T>(e, products<T>, kernel::multiply_elements<T>, e.a, e.b); }
template <class T> void quotient(const Elements& e) { combine<T>(e, products<T>, kernel::divide_elements<T>, e.a, e.b); }
template <class T> void product_in_place(const Elements& e) { combine<T>(e, in_place<T>, kernel::multiply_elements<T>, e.b, e.a); }
template <class T> void quotient_in_place(const Elements& e) { combine<T>(e, in_place<T>, kernel::divide_elements<T>, e.b, e.a); }

}  // namespace
}  // namespace blas

using namespace blas;

// What every call begins with.
#define HEAD __func__, stored(order), value(rows), value(cols), address(alpha)

#define COPY_IN_PLACE(F, name, T, V)                                                                                           \
    void name(F::Layout order, F::Transpose trans, F::Int rows, F::Int cols, F::Scalar<T> alpha, V* a, F::Int lda, F::Int ldb) \
    {                                                                                                                          \
        if (given(order, trans, rows, cols, alpha, a, lda, ldb))                                                               \
            copy_in_place<T>({HEAD, {operation<T>(trans), a, value(lda)}, nullptr, {0, a, value(ldb)}, a, value(ldb)});        \
    }
ALL_ENTRIES(COPY_IN_PLACE, imatcopy)

#define FROM_ONE(F, name, T, V, action)                                                                                                    \
    void name(F::Layout order, F::Transpose trans, F::Int rows, F::Int cols, F::Scalar<T> alpha, const V* a, F::Int lda, V* b, F::Int ldb) \
    {                                                                                                                                      \
        if (given(order, trans, rows, cols, alpha, a, lda, b, ldb))                                                                        \
            action<T>({HEAD, {operation<T>(trans), a, value(lda)}, nullptr, {0, b, value(ldb)}, b, value(ldb)});                           \
    }
ALL_ENTRIES(FROM_ONE, omatcopy, copy)
ALL_ENTRIES(FROM_ONE, imatadd, sum_in_place)
ALL_ENTRIES(FROM_ONE, imatsub, difference_in_place)
ALL_ENTRIES(FROM_ONE, imatmul, product_in_place)
ALL_ENTRIES(FROM_ONE, imatdiv, quotient_in_place)

#define FROM_SCALED(F, name, T, V, action)                                                                                                 \
    void name(F::Layout order, F::Transpose transa, F::Transpose transb, F::Int rows, F::Int cols, F::Scalar<T> alpha, const V* a,         \
        F::Int lda, F::Scalar<T> beta, const V* b, F::Int ldb, V* c, F::Int ldc)                                                           \
    {                                                                                                                                      \
        if (given(order, transa, transb, rows, cols, alpha, a, lda, beta, b, ldb, c, ldc))                                                 \
            action<T>({HEAD, {operation<T>(transa), a, value(lda)}, address(beta), {operation<T>(transb), b, value(ldb)}, c, value(ldc)}); \
    }
ALL_ENTRIES(FROM_SCALED, omatadd, sum)
ALL_ENTRIES(FROM_SCALED, omatsub, difference)

#define FROM_TWO(F, name, T, V, action)                                                                                              \
    void name(F::Layout order, F::Transpose transa, F::Transpose transb, F::Int rows, F::Int cols, F::Scalar<T> alpha, const V* a,   \
        F::Int lda, const V* b, F::Int ldb, V* c, F::Int ldc)                                                                        \
    {                                                                                                                                \
        if (given(order, transa, transb, rows, cols, alpha, a, lda, b, ldb, c, ldc))                                                 \
            action<T>({HEAD, {operation<T>(transa), a, value(lda)}, nullptr, {operation<T>(transb), b, value(ldb)}, c, value(ldc)}); \
    }
ALL_ENTRIES(FROM_TWO, omatmul, product)
ALL_ENTRIES(FROM_TWO, omatdiv, quotient)
BOTH_FORMS(FROM_TWO, chomatmul, Complex<Fp16>, void, product)

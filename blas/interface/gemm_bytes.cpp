// Products of 8-bit integers: C = alpha (op(A) + ao) (op(B) + bo) + beta C + co, with A and B signed or unsigned.
//
// Taken column by column, a row-major C is the transpose of the product: A and B change places, with their sizes and signs.
#include "blas/driver/gemm_bytes.hpp"

#include <cstdio>

#include "blas/interface/call.hpp"
#include "blas/interface/options.hpp"
#include "blas/runtime/log.hpp"

namespace blas {
namespace {

using kernel::ByteLines;

struct ByteMatrix {
    int transpose;  // a code of C programs
    const void* first;
    int64_t ld;
    int8_t offset;
};

// The arguments of a call in their order.
struct ByteProduct {
    CBLAS_LAYOUT layout;
    int offsets;
    int64_t m, n, k;
    float alpha;
    ByteMatrix a, b;
    float beta;
    int32_t* c;
    int64_t ldc;
    const int32_t* co;

    bool by_rows() const { return layout != CblasColMajor; }
    // Whether the lines of A or B, rather than the bytes of each, are neighbours in memory.
    bool a_beside() const { return by_rows() == (a.transpose == CblasTrans); }
    bool b_beside() const { return by_rows() != (b.transpose == CblasTrans); }
    // The product as it is column by column.
    driver::ByteGemm by_columns(kernel::Signs signs, bool by_term) const
    {
        const bool fixed = offsets == CblasOffsetFixed, each_row = offsets == CblasOffsetPerRow, each_column = !fixed && !each_row;
        const kernel::Rounding rounding{alpha, beta, by_term, by_rows() && fixed};
        if (by_rows()) return {{signs.b_unsigned, signs.a_unsigned}, k, rounding, {co, each_column, each_row}, {n, m, c, ldc}};
        return {signs, k, rounding, {co, each_row, each_column}, {m, n, c, ldc}};
    }
};

ByteLines lines(const ByteMatrix& x, bool beside)
{
    return {static_cast<const uint8_t*>(x.first), beside ? 1 : x.ld, beside ? x.ld : 1, uint8_t(x.offset)};
}

// For operands of either kind: ByteLines, or packed ones.
template <class X> void multiply(const ByteProduct& p, kernel::Signs signs, bool by_term, const X& a, const X& b)
{
    const driver::ByteGemm g = p.by_columns(signs, by_term);
    if (!(p.by_rows() ? driver::gemm(g, b, a) : driver::gemm(g, a, b))) std::fputs("BLAS: gemm malloc failed\n", stderr);
}

// The first failure in this order is reported.
int illegal_argument(const ByteProduct& p)
{
    const auto unknown = [](const ByteMatrix& x) { return x.transpose != CblasNoTrans && x.transpose != CblasTrans; };
    return first_failure({{13, p.b.ld < (p.b_beside() ? p.n : p.k)}, {10, p.a.ld < (p.a_beside() ? p.m : p.k)},
        {17, p.ldc < (p.by_rows() ? p.n : p.m)}, {18, !p.co}, {16, !p.c}, {12, !p.b.first}, {9, !p.a.first}, {7, p.k < 0}, {6, p.n < 0},
        {5, p.m < 0}, {3, unknown(p.b)}, {2, unknown(p.a)}});
}

void gemm(const char* name, kernel::Signs signs, const ByteProduct& p)
{
    if (const int parameter = illegal_argument(p); parameter >= 0) return report("IGEMM ", parameter);
    if (!known(p.layout)) return;
    const CallLog log(name);
    const bool small = uint64_t(p.m) * p.n * p.k < 262144;
    multiply(p, signs, small, lines(p.a, p.a_beside()), lines(p.b, p.b_beside()));
    log.done(small ? "SMALL" : general, {{"M", p.m}, {"N", p.n}, {"K", p.k}, {"TransA", p.a.transpose}, {"TransB", p.b.transpose}});
}

// For packed operands. Offsets and transpositions have no effect on those.
void gemm_compute(const char*, kernel::Signs signs, const ByteProduct& p)
{
    if (!known(p.layout) || !given(p.c, p.co)) return;
    if (p.k != 0 && !given(p.a.first, p.b.first)) return;  // an operand without steps takes no bytes
    multiply(p, signs, false, p.a.first, p.b.first);
}

// Options as codes of C programs. A Fortran program may give an unknown letter: then the call ends silently.
int transposition(CBLAS_TRANSPOSE code) { return code; }
int transposition(const char* letter) { return CblasNoTrans + place(letter, "NT"); }
int offsets(CBLAS_OFFSET code) { return code; }
int offsets(const char* letter) { return CblasOffsetPerColumn + place(letter, "RCF"); }
bool is_code(int option) { return option < invalid; }

}  // namespace
}  // namespace blas

using namespace blas;

#define GEMM(F, name, routine, text, ...)                                                                                         \
    void name(LAYOUT_##F F::Transpose transa, F::Transpose transb, F::Offset offsetc, F::Int m, F::Int n, F::Int k,               \
        F::Scalar<float> alpha, const void* a, F::Int lda, F::Scalar<int8_t> ao, const void* b, F::Int ldb, F::Scalar<int8_t> bo, \
        F::Scalar<float> beta, int32_t* c, F::Int ldc, const int32_t* co)                                                         \
    {                                                                                                                             \
        if (!F::given(transa, transb, offsetc, m, n, k, alpha, a, lda, ao, b, ldb, bo, beta, c, ldc, co)) return;                 \
        const int op_a = transposition(transa), op_b = transposition(transb), mode = offsets(offsetc);                            \
        if (F::is_fortran && !(is_code(op_a) && is_code(op_b) && is_code(mode))) return;                                          \
        routine(text, {__VA_ARGS__},                                                                                              \
            {GIVEN_LAYOUT_##F, mode, value(m), value(n), value(k), value(alpha), {op_a, a, value(lda), value(ao)},                \
                {op_b, b, value(ldb), value(bo)}, value(beta), c, value(ldc), co});                                               \
    }
#define FORM(form, ...)                                             \
    BOTH_FORMS(GEMM, gemm_##form, gemm, "gemm_" #form, __VA_ARGS__) \
    BOTH_FORMS(GEMM, gemm_##form##_compute, gemm_compute, "", __VA_ARGS__)
FORM(s8s8s32, false, false)
FORM(s8u8s32, false, true)
FORM(u8s8s32, true, false)
FORM(u8u8s32, true, true)

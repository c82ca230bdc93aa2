// Products of operands that a program packs once and multiplies many times.
//
// A packed operand is one block of panels over its whole depth. Taken column by column, a row-major product is that of the transposes
// in exchanged order, so that A is the outer operand there and B the inner one. Nothing in a block tells how it was packed.
#include "blas/interface/level3.hpp"
#include "blas/kernel/bytes/bytes.hpp"
#include "blas/kernel/matrices/pack.hpp"

namespace blas {
namespace {

// What a program asks to pack. The other operand's side of the product is not looked at.
struct PackCall {
    CBLAS_LAYOUT layout;
    CBLAS_IDENTIFIER identifier;
    int op;
    int64_t m, n, k;
    const void* source;
    int64_t ld;
    void* packed;

    bool is_b() const { return identifier == CblasBMatrix; }
    bool is_inner() const { return is_b() == (layout == CblasRowMajor); }
    int64_t lanes() const { return is_b() ? n : m; }
    int64_t rows() const { return is_inner() == (op == int(Op::none)) ? lanes() : k; }  // in memory
};

// Only N and T are accepted, for complex operands too.
constexpr int packed_operation(CBLAS_TRANSPOSE code) { return place(code, CblasNoTrans, 2); }

// Panels have no gaps, but room is asked for as if each side were a multiple of `unit`.
size_t packed_bytes(CBLAS_IDENTIFIER identifier, int64_t m, int64_t n, int64_t k, int64_t unit, size_t element)
{
    const auto padded = [=](int64_t x) { return (x + unit - 1) / unit * unit; };
    if (m < 0 || n < 0 || k < 0 || !known(identifier)) return 0;
    return padded(k) * padded(identifier == CblasAMatrix ? m : n) * element;
}

// Checks a call and has its operand copied by copy(call).
template <class Copy> void pack(const char* entry, const PackCall& p, Copy copy)
{
    if (!known(p.identifier)) return;
    const int parameter = first_failure({{0, !known(p.layout)}, {p.is_b() ? 2 : 1, p.op == invalid}, {p.is_b() ? 4 : 3, p.lanes() < 0},
        {5, p.k < 0}, {p.is_b() ? 10 : 8, p.ld < p.rows()}});
    if (parameter >= 0) report_extension(entry, parameter);
    else if (p.lanes() > 0 && p.k > 0 && given(p.source, p.packed)) copy(p);
}

template <class T> void copy_operand(const PackCall& p)
{
    const T* const x = static_cast<const T*>(p.source);
    T* const packed = static_cast<T*>(p.packed);
    if (p.is_inner()) kernel::pack_inner(p.k, p.lanes(), kernel::left_operand(Op(p.op), x, p.ld), packed);
    else kernel::pack_outer(p.k, p.lanes(), kernel::right_operand(Op(p.op), x, p.ld), packed);
}

// An operand of a product of 8-bit integers.
void copy_bytes(const PackCall& p)
{
    const bool beside = p.is_inner() == (p.op == int(Op::none));  // its lanes, in memory
    const kernel::ByteLines lines{static_cast<const uint8_t*>(p.source), beside ? 1 : p.ld, beside ? p.ld : 1, 0};
    (p.is_inner() ? kernel::pack_byte_rows : kernel::pack_byte_columns)(p.lanes(), p.k, lines, p.packed);
}

// A and B are packed numbers X, C is a matrix of T.
template <class X, class T> void compute(const char* entry, CBLAS_LAYOUT layout, Gemm g)
{
    g.take_by_columns(layout);
    if (const int parameter = g.illegal_argument(layout); parameter >= 0) return report_extension(entry, parameter);
    if (g.m == 0 || g.n == 0 || !given(g.alpha, g.beta, g.c)) return;
    if (g.k > 0 && !given(g.a, g.b)) return;  // an operand without steps takes no bytes
    const X *const a = static_cast<const X*>(g.a), *const b = static_cast<const X*>(g.b);
    const Wide<T> alpha = widen(value<T>(g.alpha)), beta = widen(value<T>(g.beta));
    if constexpr (!std::is_same_v<X, Bf16>) driver::gemm_packed(g.k, alpha, a, b, beta, g.result<T>(g.m, g.n));
    else if (!driver::gemm_packed(g.k, alpha, a, b, beta, g.result<T>(g.m, g.n))) report_extension(entry, 19);
}

}  // namespace
}  // namespace blas

using namespace blas;

// C programs call an X a U, and a T a V. The alpha of a pack entry, a Value, has no effect.
#define PACKED_OF(t, X, U, T, V, Value, unit)                                                                                        \
    size_t cblas_##t##gemm_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k)                                           \
    {                                                                                                                                \
        return packed_bytes(identifier, m, n, k, unit, sizeof(X));                                                                   \
    }                                                                                                                                \
    void cblas_##t##gemm_pack(CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k, Value,   \
        const U* src, int ld, U* dest)                                                                                               \
    {                                                                                                                                \
        pack(__func__, {layout, identifier, packed_operation(trans), m, n, k, src, ld, dest}, copy_operand<X>);                      \
    }                                                                                                                                \
    void cblas_##t##gemm_compute(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k,           \
        C::Scalar<T> alpha, const U* a, int lda, const U* b, int ldb, C::Scalar<T> beta, V* c, int ldc)                              \
    {                                                                                                                                \
        compute<X, T>(__func__, layout,                                                                                              \
            {{address(alpha), a, lda, b, ldb, address(beta), c, ldc}, packed_operation(transa), packed_operation(transb), m, n, k}); \
    }
#define PACKED(t, T, V, Value, unit) PACKED_OF(t, T, V, T, V, Value, unit)
PACKED(s, float, float, float, 8)
PACKED(d, double, double, double, 4)
PACKED(c, Complex<float>, void, vblas_complex_float, 8)
PACKED(z, Complex<double>, void, vblas_complex_double, 4)
PACKED(b, Bf16, void, __bf16, 16)
PACKED_OF(sb, Bf16, void, float, float, float, 16)

#define PACKED_BYTES(prefix)                                                                                                               \
    size_t prefix##gemm_s8u8s32_pack_get_size(CBLAS_IDENTIFIER identifier, int m, int n, int k)                                            \
    {                                                                                                                                      \
        return packed_bytes(identifier, m, n, k, 8, sizeof(float));                                                                        \
    }                                                                                                                                      \
    void prefix##gemm_s8u8s32_pack(                                                                                                        \
        CBLAS_LAYOUT layout, CBLAS_IDENTIFIER identifier, CBLAS_TRANSPOSE trans, int m, int n, int k, const void* src, int ld, void* dest) \
    {                                                                                                                                      \
        pack("ibgemm_pack", {layout, identifier, packed_operation(trans), m, n, k, src, ld, dest}, copy_bytes);                            \
    }
PACKED_BYTES(cblas_)
PACKED_BYTES()

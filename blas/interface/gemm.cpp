// General matrix products: C = alpha op(A) op(B) + beta C.
#include "blas/driver/gemm.hpp"

#include "blas/interface/level3.hpp"

namespace blas {
namespace {

// A column-major call. The operations are numbers as decoded, `invalid` among them.
template <class T> struct GemmCall {
    int op_a, op_b;
    int64_t m, n, k;
    const T *alpha, *a;
    int64_t lda;
    const T* b;
    int64_t ldb;
    const T* beta;
    T* c;
    int64_t ldc;

    bool has_product() const { return k > 0 && !equals(*alpha, Real<T>(0)); }
};

// The sizes from which on a product is packed: for beta = 0 and for any other beta, by op_a + 4 op_b.
struct PackedFrom {
    uint8_t clear, add;
};
template <class T> constexpr PackedFrom packed_from[16] = {{61, 64}, {79, 71}, {}, {}, {37, 37}, {47, 45}};
template <> constexpr PackedFrom packed_from<double>[16] = {{101, 91}, {51, 51}, {}, {}, {25, 25}, {73, 54}};
template <> constexpr PackedFrom packed_from<Complex<float>>[16] = {{46, 45}, {37, 29}, {46, 45}, {37, 29}, {37, 37}, {29, 29}, {37, 37},
    {29, 29}, {46, 45}, {37, 29}, {46, 45}, {37, 29}, {37, 37}, {29, 29}, {37, 37}, {29, 29}};
template <> constexpr PackedFrom packed_from<Complex<double>>[16] = {{128, 61}, {73, 61}, {128, 59}, {73, 72}, {61, 60}, {93, 69}, {59, 44},
    {89, 69}, {128, 66}, {75, 69}, {128, 53}, {69, 56}, {85, 49}, {128, 55}, {93, 33}, {93, 73}};

// Whether the log calls a product small.
template <class T> bool is_small(const GemmCall<T>& g)
{
    const int64_t inner = std::max(g.n, g.k), longest = std::max(g.m, inner);
    const bool flat = !is_complex<T> && g.op_a == 0 && g.op_b == 0 && g.m <= 19 && g.m * g.n <= 891 && g.k >= 169;
    if (g.k == 0) return g.m <= 100 && g.n <= 100;
    if (equals(*g.alpha, Real<T>(0))) return g.m <= 100 && (inner <= 100 || flat);
    const PackedFrom from = packed_from<T>[g.op_a + 4 * g.op_b];
    if (!equals(*g.beta, Real<T>(0))) return longest < from.add || flat;
    return longest < (is_complex<T> ? from.clear : std::min(from.clear, from.add)) || flat;
}

template <class T> int illegal_parameter(const GemmCall<T>& g)
{
    const int64_t rows_a = transposed(Op(g.op_a)) ? g.k : g.m, rows_b = transposed(Op(g.op_b)) ? g.n : g.k;
    return first_failure({{1, g.op_a == invalid}, {2, g.op_b == invalid}, {3, g.m < 0}, {4, g.n < 0}, {5, g.k < 0}, {8, g.lda < rows_a},
        {10, g.ldb < rows_b}, {13, g.ldc < g.m}});
}

template <class T> bool multiply(const GemmCall<T>& g)
{
    const driver::Block<T> c{g.m, g.n, g.c, g.ldc};
    if (g.has_product())
        return driver::gemm(
            g.k, *g.alpha, kernel::left_operand(Op(g.op_a), g.a, g.lda), kernel::right_operand(Op(g.op_b), g.b, g.ldb), *g.beta, c);
    driver::scale(*g.beta, c);
    return true;
}

template <class T> void gemm(const char* entry, const GemmCall<T>& g)
{
    if (const int parameter = illegal_parameter(g); parameter >= 0) return report<T>("GEMM ", parameter);
    const CallLog log(entry);
    const char* algorithm = by_default;
    const bool idle = g.m == 0 || g.n == 0 || !given(g.alpha, g.beta, g.c) || (g.has_product() && !given(g.a, g.b));
    if (!idle) {
        if (multiply(g)) algorithm = is_small(g) ? "SMALL" : by_default;
        else report<T>("GEMM ", no_memory);
    }
    log.done(algorithm, {{"M", g.m}, {"N", g.n}, {"K", g.k}, {"TransA", g.op_a}, {"TransB", g.op_b}});
}

// Taken column by column, a row-major C is the transpose of the product, op(B)^T op(A)^T.
template <class T> void gemm(const char* entry, CBLAS_LAYOUT layout, const GemmCall<T>& g)
{
    if (layout == CblasColMajor) gemm(entry, g);
    else if (layout == CblasRowMajor) gemm<T>(entry, {g.op_b, g.op_a, g.n, g.m, g.k, g.alpha, g.b, g.ldb, g.a, g.lda, g.beta, g.c, g.ldc});
    else report<T>("GEMM ", 0);
}

}  // namespace
}  // namespace blas

using namespace blas;

#define GEMM(t, T, V)                                                                                                                      \
    void cblas_##t##gemm(CBLAS_LAYOUT layout, CBLAS_TRANSPOSE transa, CBLAS_TRANSPOSE transb, int m, int n, int k, Scalar<T> alpha,        \
        const V* a, int lda, const V* b, int ldb, Scalar<T> beta, V* c, int ldc)                                                           \
    {                                                                                                                                      \
        gemm<T>(__func__, layout,                                                                                                          \
            {operation<T>(transa), operation<T>(transb), m, n, k, address<T>(alpha), static_cast<const T*>(a), lda,                        \
                static_cast<const T*>(b), ldb, address<T>(beta), static_cast<T*>(c), ldc});                                                \
    }                                                                                                                                      \
    void t##gemm_(const char* transa, const char* transb, const int* m, const int* n, const int* k, const V* alpha, const V* a,            \
        const int* lda, const V* b, const int* ldb, const V* beta, V* c, const int* ldc)                                                   \
    {                                                                                                                                      \
        if (given(transa, transb, m, n, k, lda, ldb, ldc))                                                                                 \
            gemm<T>(                                                                                                                       \
                __func__, {operation<T>(transa), operation<T>(transb), *m, *n, *k, static_cast<const T*>(alpha), static_cast<const T*>(a), \
                              *lda, static_cast<const T*>(b), *ldb, static_cast<const T*>(beta), static_cast<T*>(c), *ldc});               \
    }
ALL_TYPES(GEMM)

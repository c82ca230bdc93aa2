// Products of operands that are packed once and used by several calls. The memory for them is as large as the library asks for, and ends
// at a page that can't be touched.
#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

template <class T> constexpr auto pack = cblas_sgemm_pack;
template <> constexpr auto pack<double> = cblas_dgemm_pack;
template <> constexpr auto pack<std::complex<float>> = cblas_cgemm_pack;
template <> constexpr auto pack<std::complex<double>> = cblas_zgemm_pack;

template <class Kind> struct Product {
    using T = typename Kind::Number;
    using Factor = typename Kind::Factor;
    using Result = typename Kind::Result;
    int m, n, k;
    bool by_rows;
    char op_a, op_b;

    kit::Integers numbers = kit::Integers(m + 10 * n + 100 * k, Kind::in_16_bits ? 1 : 4);
    Matrix<T> x = random<T>(full(m, k, 0, false), numbers), y = random<T>(full(k, n, 0, false), numbers), xy = x * y;
    int lda = in_memory(op_a, x).ld, ldb = in_memory(op_b, y).ld;
    kit::Guarded<char> a = packed(151, op_a, x), b = packed(152, op_b, y);

    // Where the operand lies that is `wanted` after its operation.
    Storage in_memory(char op, const Matrix<T>& wanted) const
    {
        return op == 'T' ? full(wanted.n, wanted.m, 2, by_rows) : full(wanted.m, wanted.n, 2, by_rows);
    }
    kit::Guarded<char> packed(int identifier, char op, const Matrix<T>& wanted) const
    {
        const Storage storage = in_memory(op, wanted);
        const auto source = store_as<Factor>(storage, transformed(op, wanted));
        const auto layout = by_rows ? CblasRowMajor : CblasColMajor;
        // A packed A serves any n, and a packed B any m.
        const int m = identifier == 151 ? this->m : 40, n = identifier == 152 ? this->n : 40;
        kit::Guarded<char> memory(call_as<c, size_t>(Kind::letters() + "gemm_pack_get_size", identifier, m, n, k));
        if constexpr (Kind::in_16_bits)
            call_as<c, void>(Kind::letters() + "gemm_pack", int(layout), identifier, transposition(op), m, n, k, Result(7), source.data(),
                storage.ld, memory.data());
        else
            pack<T>(layout, CBLAS_IDENTIFIER(identifier), CBLAS_TRANSPOSE(transposition(op).code), m, n, k, 7, source.data(), storage.ld,
                reinterpret_cast<T*>(memory.data()));
        EXPECT_TRUE(memory.intact());
        return memory;
    }

    // Whether C = alpha X Y + beta C is exact.
    bool holds(T alpha, T beta) const
    {
        const Storage storage = full(m, n, 2, by_rows);
        kit::Integers numbers(m);
        const Matrix<T> before = random<T>(storage, numbers);
        const auto result = store_as<Result>(storage, beta == T() ? unread_matrix<T>(m, n) : before);
        const auto operand = [&](const kit::Guarded<char>& memory) { return k ? memory.data() : nullptr; };
        call(c, by_rows, Kind::letters() + "gemm_compute", transposition(op_a), transposition(op_b), m, n, k, Result(alpha), operand(a),
            lda, operand(b), ldb, Result(beta), result.data(), storage.ld);
        return same(result, store_as<Result>(storage, combine(alpha, xy, beta, before)));
    }
};

template <class Kind> class PackedOf : public testing::Test
{
};
using Types = testing::Types<Kind<float>, Kind<double>, Kind<std::complex<float>>, Kind<std::complex<double>>, Kind<float, Bf16, Bf16>,
    Kind<float, Bf16>>;
TYPED_TEST_SUITE(PackedOf, Types);

TYPED_TEST(PackedOf, OperandsServeManyProducts)
{
    using T = typename TypeParam::Number;
    const int sizes[][3] = {{1, 1, 1}, {27, 39, 5}, {103, 14, 33}, {14, 103, 8}, {3, 7, 0}, {37, 5, 5000}};
    for (const auto& [m, n, k] : sizes)
        for (const bool by_rows : {false, true})
            for (const char op_a : {'N', 'T'})
                for (const char op_b : {'N', 'T'}) {
                    const Product<TypeParam> product{m, n, k, by_rows, op_a, op_b};
                    EXPECT_TRUE(product.holds(1, 0) && product.holds(-1, 1) && product.holds(scalar<T>(2, 1), scalar<T>(0, 1)))
                        << m << " " << by_rows << op_a << op_b;
                }
}

// Of large operands, some rows and columns at a time become floats.
TEST(Packed, LargeMatricesOfBf16)
{
    for (const auto& [m, n, k] : {std::tuple(1, 850, 5000), {60, 40, 2000}}) {
        const Product<Kind<float, Bf16>> product{m, n, k, false, 'N', 'N'};
        EXPECT_TRUE(product.holds(1, 0)) << m;
    }
}

TEST(Packed, SizesAreThoseOfPaddedMatrices)
{
    EXPECT_EQ(cblas_sgemm_pack_get_size(CblasAMatrix, 1, 1, 1), 256u);
    EXPECT_EQ(cblas_zgemm_pack_get_size(CblasBMatrix, 5, 3, 2), 256u);
    EXPECT_EQ(cblas_dgemm_pack_get_size(CblasAMatrix, 1000000000, 1, 1000000000), 8000000000000000000u);
    EXPECT_EQ(cblas_bgemm_pack_get_size(CblasAMatrix, 17, 0, 1), 1024u);
    EXPECT_EQ(cblas_cgemm_pack_get_size(CblasAMatrix, 1, -1, 1), 0u);
    EXPECT_EQ(cblas_cgemm_pack_get_size(CBLAS_IDENTIFIER(150), 1, 1, 1), 0u);
}

TEST(Packed, AZeroAlphaIsMultipliedLikeAnyOther)
{
    const double x[] = {NAN}, y[] = {1};
    double c = 1;
    cblas_dgemm_compute(CblasColMajor, CblasNoTrans, CblasNoTrans, 1, 1, 1, 0, x, 1, y, 1, 1, &c, 1);
    EXPECT_TRUE(std::isnan(c));
}

TEST(Packed, ThreadsShareOperands)
{
    const Product<Kind<double>> product{25, 13, 31, false, 'N', 'T'};
    on_threads(2, [&](int) {
        for (int i = 0; i < 300; ++i) EXPECT_TRUE(product.holds(2, -1));
    });
}

}  // namespace

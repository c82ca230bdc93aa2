// Products of operands that are packed once and used by several calls. The memory for them is as large as the library asks for, and ends
// at a page that can't be touched.
#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

// The general template stands for float, and a type without a line of its own would get the float
// routine too. Each specialization deduces its own type, which the differing signatures need.
template <class T> constexpr auto pack = cblas_sgemm_pack;
template <> constexpr auto pack<double> = cblas_dgemm_pack;
template <> constexpr auto pack<std::complex<float>> = cblas_cgemm_pack;
template <> constexpr auto pack<std::complex<double>> = cblas_zgemm_pack;

// A test sets the six members up to op_b, and the others follow from them in the order of
// declaration: factors, their storage, then the packed copies. A member moved above one that it
// uses would read it too early. Operands are packed once per object, and holds only reads them, so
// it can be called repeatedly.
template <class Kind> struct Product {
    using T = typename Kind::Number;
    using Factor = typename Kind::Factor;
    using Result = typename Kind::Result;
    int m, n, k;
    Caller caller;
    char op_a, op_b;

    // Small numbers keep sums exact. At k 5000, real products of numbers up to 4 add up to at most
    // 5000 * 16 = 80000, far below 2^24, up to which a float holds every whole number.
    static constexpr int largest = Kind::in_16_bits ? 1 : 4;
    Matrix<T> x = random<T>(m, k, 1, largest), y = random<T>(k, n, 2, largest), xy = x * y;
    Storage of_a = storage(transformed(op_a, x)), of_b = storage(transformed(op_b, y));
    static constexpr int any = 40;  // n when A is packed, and m when B is: they serve all
    // For a product of 103 x 14, A is packed with n 40 and B with m 40, so a packed form that
    // depended on the other size would show in holds.
    kit::Guarded<char> a = packed(CblasAMatrix, op_a, x, m, any), b = packed(CblasBMatrix, op_b, y, any, n);

    Storage storage(const Matrix<T>& matrix) const { return full(matrix.m, matrix.n, 2, caller.by_rows); }

    // What becomes of the operand that is `wanted` after its operation.
    kit::Guarded<char> packed(CBLAS_IDENTIFIER identifier, char op, const Matrix<T>& wanted, int m, int n) const
    {
        // N and T undo themselves: the source is wanted after op, and packing applies op again, so
        // the memory stands for X or Y whatever the letter is.
        const Matrix<T> operand = transformed(op, wanted);
        const Storage from = storage(operand);
        const auto source = store_as<Factor>(from, operand);
        const CBLAS_LAYOUT layout = caller.by_rows ? CblasRowMajor : CblasColMajor;
        kit::Guarded<char> memory(call_from_c<size_t>(Kind::letters() + "gemm_pack_get_size", identifier, m, n, k));
        // The scale 7 given here is absent from the result that holds wants, so it must have no
        // effect on later products.
        if constexpr (Kind::in_16_bits)
            call_from_c(Kind::letters() + "gemm_pack", layout, identifier, transposition(op), m, n, k, Result(7), source, from.ld, memory);
        else
            pack<T>(layout, identifier, CBLAS_TRANSPOSE(transposition(op).code), m, n, k, 7, source, from.ld,
                reinterpret_cast<T*>(memory.data()));
        // The page behind the memory catches writes past its end; this finds those before its
        // start.
        EXPECT_TRUE(memory.intact());
        return memory;
    }

    // Whether C = alpha X Y + beta C is exact.
    bool holds(T alpha, T beta) const
    {
        const Matrix<T> before = random<T>(m, n, 3);
        const Storage of_c = storage(before);
        const auto result = store_as<Result>(of_c, beta == T() ? unread_matrix<T>(m, n) : before);
        // Without steps they may be missing.
        const char *const a_or_none = k ? a.data() : nullptr, *const b_or_none = k ? b.data() : nullptr;
        // Operations and leading dimensions are still those of the source matrices, though the
        // operands are packed already.
        call(caller, Kind::letters() + "gemm_compute", transposition(op_a), transposition(op_b), m, n, k, Result(alpha), a_or_none, of_a.ld,
            b_or_none, of_b.ld, Result(beta), result, of_c.ld);
        return same(result, store_as<Result>(of_c, combine(alpha, xy, beta, before)));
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
    // k 0 leaves no steps, so the null operands of holds are used there and C becomes beta C.
    const int sizes[][3] = {{1, 1, 1}, {27, 39, 5}, {103, 14, 33}, {14, 103, 8}, {3, 7, 0}, {37, 5, 5000}};
    for (const auto& [m, n, k] : sizes)
        for (const Caller& caller : {c_by_columns, c_by_rows})
            for (const char op_a : {'N', 'T'})
                for (const char op_b : {'N', 'T'}) {
                    // Three products share one packing, so a call that changed its operands would
                    // spoil the next. The last also has a beta that is neither 0 nor 1.
                    const Product<TypeParam> product{m, n, k, caller, op_a, op_b};
                    EXPECT_TRUE(product.holds(1, 0) && product.holds(-1, 1) && product.holds(scalar<T>(2, 1), scalar<T>(0, 1)))
                        << m << " " << caller << " " << op_a << op_b;
                }
}

// Of large operands, some rows and columns at a time become floats.
TEST(Packed, LargeMatricesOfBf16)
{
    // The first tuple fixes the type of the list, so the second can be plain braces. The one has a
    // B of 5000 x 850, the other an A of 60 x 2000.
    for (const auto& [m, n, k] : {std::tuple(1, 850, 5000), {60, 40, 2000}}) {
        const Product<Kind<float, Bf16>> product{m, n, k, c_by_columns, 'N', 'N'};
        EXPECT_TRUE(product.holds(1, 0)) << m;
    }
}

TEST(Packed, SizesAreThoseOfPaddedMatrices)
{
    EXPECT_EQ(cblas_sgemm_pack_get_size(CblasAMatrix, 1, 1, 1), 256u);
    EXPECT_EQ(cblas_zgemm_pack_get_size(CblasBMatrix, 5, 3, 2), 256u);
    // 10^18 elements of 8 bytes need 64-bit arithmetic from the start, as a product of ints would
    // overflow.
    EXPECT_EQ(cblas_dgemm_pack_get_size(CblasAMatrix, 1000000000, 1, 1000000000), 8000000000000000000u);
    // A is 17 x 1 here, so an n of 0 doesn't make it empty. A negative n, as in the next line,
    // still gives 0.
    EXPECT_EQ(cblas_bgemm_pack_get_size(CblasAMatrix, 17, 0, 1), 1024u);
    EXPECT_EQ(cblas_cgemm_pack_get_size(CblasAMatrix, 1, -1, 1), 0u);
    EXPECT_EQ(cblas_cgemm_pack_get_size(CBLAS_IDENTIFIER(150), 1, 1, 1), 0u);
}

// 0 times NaN is NaN, which must reach C. A shortcut that skips the product for a zero alpha would
// leave c at 1.
TEST(Packed, AZeroAlphaIsMultipliedLikeAnyOther)
{
    const double x[] = {NAN}, y[] = {1};
    double c = 1;
    cblas_dgemm_compute(CblasColMajor, CblasNoTrans, CblasNoTrans, 1, 1, 1, 0, x, 1, y, 1, 1, &c, 1);
    EXPECT_TRUE(std::isnan(c));
}

// Both threads read the same packed memory, while each call of holds has a result of its own. The
// beta of -1 makes every product depend on the old C as well.
TEST(Packed, ThreadsShareOperands)
{
    const Product<Kind<double>> product{25, 13, 31, c_by_columns, 'N', 'T'};
    on_threads(2, [&](int) {
        for (int i = 0; i < 300; ++i) EXPECT_TRUE(product.holds(2, -1));
    });
}

}  // namespace

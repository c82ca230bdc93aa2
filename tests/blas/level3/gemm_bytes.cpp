// Products of 8-bit integers against plain loops, to the last bit.
#include <cmath>
#include <limits>

#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

const char* const forms[] = {"s8s8", "s8u8", "u8s8", "u8u8"};  // whether the numbers of A and B are signed or not

// Of how many multiplications on a product is rounded once. In smaller ones every term is.
constexpr int large = 262144;

// C gets numbers from a further array: one for each column, one for each row, or one for all.
const Option per_column{'R', CblasOffsetPerColumn}, per_row{'C', CblasOffsetPerRow}, fixed{'F', CblasOffsetFixed};
int place_of_offset(const Option& kind, int i, int j)
{
    if (kind.code == CblasOffsetFixed) return 0;
    return kind.code == CblasOffsetPerRow ? i : j;
}

// Bytes with an offset added, which wraps, as numbers whose products and sums wrap too.
Matrix<std::uint32_t> values(const Matrix<std::uint8_t>& bytes, char sign, int offset)
{
    Matrix<std::uint32_t> numbers{bytes.m, bytes.n};
    for (std::size_t i = 0; i < bytes.elements.size(); ++i) {
        const std::uint8_t byte = bytes.elements[i] + offset;
        numbers.elements[i] = sign == 's' ? std::int8_t(byte) : byte;
    }
    return numbers;
}

int saturate(double x) { return std::isnan(x) ? 0 : int(std::min(std::max(x, -2147483648.0), 2147483647.0)); }

struct Product {
    int m, n, k;
    float alpha = 1, beta = 0;
    std::int8_t ao = 0, bo = 0;  // offsets of A and B
    int largest = 1000;          // number in C and co

    // alpha sum + beta c + co
    int element(std::uint32_t sum, int c, int co, bool fuses_c_and_co) const
    {
        if (alpha == 1 && (beta == 0 || beta == 1)) return int(sum + (beta == 1) * std::uint32_t(c) + std::uint32_t(co));
        const double product = int(sum) * double(alpha);
        if (std::int64_t(m) * n * k < large)
            return int(std::uint32_t(saturate(product)) + std::uint32_t(saturate(c * beta)) + std::uint32_t(co));
        const float rest = fuses_c_and_co ? std::fma(float(c), beta, float(co)) : c * beta + float(co);
        return saturate(std::round(std::fma(int(sum), double(alpha), double(rest))));
    }

    // X = op(A) and Y = op(B), and every operation undoes itself.
    void expect_exact(const std::string& form, char op_a, char op_b, const Option& offsets, const Caller& caller) const
    {
        const auto x = random<std::uint8_t>(m, k, 1, 255), y = random<std::uint8_t>(k, n, 2, 255), a = transformed(op_a, x),
                   b = transformed(op_b, y);
        const auto c = random<std::int32_t>(m, n, 3, largest);
        kit::Guarded<std::int32_t> co(place_of_offset(offsets, m - 1, n - 1) + 1);
        kit::Integers(4, largest).fill(co);

        const Matrix<std::uint32_t> sums = values(x, form[0], ao) * values(y, form[2], bo);
        const bool fuses_c_and_co = caller.by_rows && offsets.code == CblasOffsetFixed;
        Matrix<std::int32_t> wanted{m, n};
        for (int j = 0; j < n; ++j)
            for (int i = 0; i < m; ++i) wanted(i, j) = element(sums(i, j), c(i, j), co[place_of_offset(offsets, i, j)], fuses_c_and_co);

        const Storage of_a = full(a.m, a.n, 3, caller.by_rows), of_b = full(b.m, b.n, 2, caller.by_rows),
                      of_c = full(m, n, 5, caller.by_rows);
        const auto a_memory = store(of_a, a), b_memory = store(of_b, b);
        const auto result = store(of_c, c);
        call(caller, "gemm_" + form + "s32", transposition(op_a), transposition(op_b), offsets, m, n, k, alpha, a_memory, of_a.ld, ao,
            b_memory, of_b.ld, bo, beta, result, of_c.ld, co);
        EXPECT_TRUE(same(result, store(of_c, wanted)))
            << form << " " << op_a << op_b << offsets.letter << ", " << m << " x " << n << ", " << k << " steps, " << caller;
    }
};

// Sizes across the edges of panels and groups; offsets that wrap.
TEST(GemmOfBytes, IsExactInEveryForm)
{
    const Product products[] = {
        // m, n, k, alpha, beta, offset of A, offset of B
        {1, 1, 1, 1, 0, 127, 1},
        {5, 13, 9, 1, 1, -1, 3},
        {33, 3, 70, 1, 0, 1, -128},
        {70, 27, 8, 1, 1},
        {2, 40, 31, 0.5, -2},
        {17, 12, 0, 1, 1},
        {0, 3, 3},
        {66, 65, 64, 0.001f, 1.5, 2, 1, 1 << 22},  // in C numbers that fill a float
        {150, 1, 67, 1, 1, 3},
        {1, 139, 130, 0.5, 2},
    };
    on_threads(std::size(products), [&](int i) {
        for (const char* const form : forms)
            for (const char op_a : {'N', 'T'})
                for (const char op_b : {'N', 'T'})
                    for (const Option& offsets : {per_column, per_row, fixed})
                        for (const Caller& caller : callers) products[i].expect_exact(form, op_a, op_b, offsets, caller);
    });
}

// So deep that rows or columns come in several blocks, and that sums wrap.
TEST(GemmOfBytes, IsExactInSeveralBlocks)
{
    Product{70, 2, 70000, 1, 1, 1, 1}.expect_exact("u8u8", 'N', 'N', per_row, c_by_columns);
    Product{3, 14, 700001, 0.25, 2}.expect_exact("s8u8", 'T', 'N', per_column, c_by_columns);
    Product{2, 14, 700001, 1, 1}.expect_exact("s8s8", 'T', 'N', per_column, c_by_columns);
    Product{70, 130, 61, 0.25, 2}.expect_exact("s8u8", 'N', 'T', per_column, c_by_columns);
    Product{1, 5000, 60, 0.25, 2}.expect_exact("u8s8", 'N', 'T', per_column, c_by_columns);
    Product{5000, 1, 3, 1, 1}.expect_exact("u8s8", 'N', 'T', per_row, c_by_columns);
}

// One packing serves all forms. Its offsets are past, and those of the call have no effect. The memory for a packed operand is as large as
// the library asks for, and ends at a page that can't be touched.
void expect_same_of_packed(int m, int n, int k, float alpha, char op_a, char op_b, const Caller& caller)
{
    const Storage of_a = op_a == 'T' ? full(k, m, 0, caller.by_rows) : full(m, k, 0, caller.by_rows),
                  of_b = op_b == 'T' ? full(n, k, 0, caller.by_rows) : full(k, n, 0, caller.by_rows), of_c = full(m, n, 0, caller.by_rows);
    kit::Guarded<std::uint8_t> a(of_a.size()), b(of_b.size());
    kit::Guarded<std::int32_t> c(of_c.size()), co(m);
    kit::Integers numbers(1, 255);
    numbers.fill(a), numbers.fill(b), numbers.fill(c), numbers.fill(co);

    const CBLAS_LAYOUT layout = caller.by_rows ? CblasRowMajor : CblasColMajor;
    const Option trans_a = transposition(op_a), trans_b = transposition(op_b);
    const kit::Guarded<char> packed_a(cblas_gemm_s8u8s32_pack_get_size(CblasAMatrix, m, n, k)),
        packed_b(gemm_s8u8s32_pack_get_size(CblasBMatrix, m, n, k));
    cblas_gemm_s8u8s32_pack(layout, CblasAMatrix, CBLAS_TRANSPOSE(trans_a.code), m, n, k, a, of_a.ld, packed_a);
    gemm_s8u8s32_pack(layout, CblasBMatrix, CBLAS_TRANSPOSE(trans_b.code), m, n, k, b, of_b.ld, packed_b);

    const auto product = [&](const std::string& routine, const void* a, const void* b, std::int8_t offset) {
        const kit::Guarded<std::int32_t> result = c;
        call(caller, routine, trans_a, trans_b, per_row, m, n, k, alpha, a, of_a.ld, offset, b, of_b.ld, offset, 1.f, result, of_c.ld, co);
        return result;
    };
    for (const std::string form : forms) {
        const auto wanted = product("gemm_" + form + "s32", a.data(), b.data(), 0),
                   result = product("gemm_" + form + "s32_compute", packed_a.data(), packed_b.data(), 5);
        EXPECT_TRUE(result.same_bits(wanted)) << form << " " << op_a << op_b << ", " << m << " rows, alpha " << alpha << ", " << caller;
    }
}
TEST(GemmOfBytes, MultipliesPackedOperands)
{
    const int sizes[][3] = {{70, 63, 61}, {5, 7, 8}, {17, 33, 16}};
    for (const auto& [m, n, k] : sizes)
        for (const Caller& caller : callers) {
            expect_same_of_packed(m, n, k, 1, 'T', 'N', caller);
            expect_same_of_packed(m, n, k, 1, 'N', 'T', caller);
            if (m * n * k >= large) expect_same_of_packed(m, n, k, 0.25, 'T', 'N', caller);  // others aren't rounded alike
        }
}

// Those without steps take no memory, and C is beta C + co.
TEST(GemmOfBytes, NeedsNoPackedOperandsWithoutSteps)
{
    std::int32_t c[] = {1, 2};
    const std::int32_t co = 5;
    cblas_gemm_s8s8s32_compute(
        CblasColMajor, CblasNoTrans, CblasNoTrans, CblasOffsetFixed, 2, 1, 0, 1, nullptr, 2, 0, nullptr, 1, 0, 1, c, 2, &co);
    EXPECT_EQ(c[0], 6);
    EXPECT_EQ(c[1], 7);
}

struct Numbers {
    int a, b;  // in all places of A and B
    float alpha, beta;
    int c;
};
// An element of n x n matrices alpha A B + beta C, where A B is 2 a b.
int element(const Numbers& numbers, int n)
{
    constexpr int k = 2;
    const std::vector<std::int8_t> a(n * k, numbers.a), b(k * n, numbers.b);
    std::vector<std::int32_t> c(n * n, numbers.c);
    const std::int32_t co = 0;
    cblas_gemm_s8s8s32(CblasColMajor, CblasNoTrans, CblasNoTrans, CblasOffsetFixed, n, n, k, numbers.alpha, a.data(), n, 0, b.data(), k, 0,
        numbers.beta, c.data(), n, &co);
    return c[0];
}
TEST(GemmOfBytes, RoundsSmallProductsTermByTermAndOthersOnce)
{
    const struct {
        Numbers numbers;
        int small, once;
    } cases[] = {
        {{5, 1, 0.25, 0, 0}, 2, 3},
        {{-5, 1, 0.25, 0, 0}, -2, -3},
        {{5, 1, 0.25, 0.5, 1}, 2, 3},
        {{100, 100, 1e10, 0, 0}, INT32_MAX, INT32_MAX},
        {{100, -100, 1e10, 0, 0}, INT32_MIN, INT32_MIN},
        {{3, 1, 0, 1, 16777217}, 16777216, 16777216},  // a float has no more digits
        {{3, 1, NAN, 1, 5}, 5, 0},
        {{3, 1, 1, 1, 16777217}, 16777223, 16777223},
    };
    constexpr int n = 363;
    static_assert((n - 1) * (n - 1) * 2 < large && n * n * 2 >= large);
    for (const auto& [numbers, small, once] : cases) {
        EXPECT_EQ(element(numbers, 1), small) << numbers.a << " " << numbers.alpha;
        EXPECT_EQ(element(numbers, n), once) << numbers.a << " " << numbers.alpha;
    }
}

TEST(GemmOfBytes, ReportsTheFirstIllegalArgumentOfItsOrder)
{
    struct Arguments {
        CBLAS_TRANSPOSE transa = CblasNoTrans, transb = CblasNoTrans;
        int m = 5, n = 3, k = 4, lda = 5, ldb = 4, ldc = 5;
        bool a = true, b = true, c = true, co = true;  // or the array is missing
    };
    const auto parameter = [](Arguments x) {
        std::int8_t bytes[64] = {};
        std::int32_t numbers[64] = {};
        const std::string text = kit::capture([&] {
            cblas_gemm_s8u8s32(CblasColMajor, x.transa, x.transb, CblasOffsetFixed, x.m, x.n, x.k, 1, x.a ? bytes : nullptr, x.lda, 0,
                x.b ? bytes : nullptr, x.ldb, 0, 0, x.c ? numbers : nullptr, x.ldc, x.co ? numbers : nullptr);
        }).out;
        const std::string before = " ** On entry to IGEMM  parameter number ";
        return text.starts_with(before) ? std::stoi(text.substr(before.size())) : -1;
    };
    EXPECT_EQ(parameter({}), -1);
    EXPECT_EQ(parameter({.transa = CblasConjTrans}), 2);
    EXPECT_EQ(parameter({.transa = CblasConjTrans, .transb = CblasConjNoTrans}), 3);
    EXPECT_EQ(parameter({.transa = CblasConjTrans, .m = -1}), 5);
    EXPECT_EQ(parameter({.n = -1, .a = false}), 9);
    EXPECT_EQ(parameter({.b = false, .c = false}), 16);
    EXPECT_EQ(parameter({.a = false, .co = false}), 18);
    EXPECT_EQ(parameter({.ldc = 4, .co = false}), 17);
    EXPECT_EQ(parameter({.lda = 4, .ldc = 4}), 10);
    EXPECT_EQ(parameter({.lda = 4, .ldb = 3}), 13);
}

}  // namespace

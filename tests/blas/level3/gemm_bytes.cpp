// Products of 8-bit integers against plain loops, to the last bit.
#include <cmath>
#include <limits>

#include "include/vblas.h"
#include "tests/blas/calls.hpp"

using namespace calls;

namespace {

const Option per_column{'R', 171}, per_row{'C', 172}, fixed{'F', 173};

// A matrix in memory, with elements between its lines that must stay as they are.
struct Storage {
    int rows, columns, padding;
    bool by_rows;
    int ld() const { return (by_rows ? columns : rows) + padding; }
    std::size_t size() const { return std::size_t(ld()) * (by_rows ? rows : columns); }
    std::size_t at(int i, int j) const { return by_rows ? std::size_t(i) * ld() + j : i + std::size_t(j) * ld(); }
};

int saturate(double x) { return std::isnan(x) ? 0 : int(std::min(std::max(x, -2147483648.0), 2147483647.0)); }

struct Product {
    int m, n, k;
    float alpha = 1, beta = 0;
    std::int8_t ao = 0, bo = 0;
    bool in_floats = false;  // large numbers in C and co

    int element(std::uint32_t sum, int c, int co, bool fused) const
    {
        if (alpha == 1 && (beta == 0 || beta == 1)) return int(sum + (beta == 1) * std::uint32_t(c) + std::uint32_t(co));
        const double product = int(sum) * double(alpha);
        if (std::int64_t(m) * n * k < 262144)
            return int(std::uint32_t(saturate(product)) + std::uint32_t(saturate(c * beta)) + std::uint32_t(co));
        const float rest = fused ? std::fma(float(c), beta, float(co)) : c * beta + float(co);
        return saturate(std::round(std::fma(int(sum), double(alpha), double(rest))));
    }

    // form is "s8u8" and so on
    void expect_exact(const std::string& form, char op_a, char op_b, Option offsets, Way way) const
    {
        const bool a_transposed = op_a == 'T', b_transposed = op_b == 'T';
        const Storage in_a{a_transposed ? k : m, a_transposed ? m : k, 3, way.by_rows},
            in_b{b_transposed ? n : k, b_transposed ? k : n, 2, way.by_rows}, in_c{m, n, 5, way.by_rows};
        kit::Guarded<std::uint8_t> a(in_a.size()), b(in_b.size());
        kit::Guarded<std::int32_t> c(in_c.size()), co(offsets.code == 173 ? 1 : offsets.code == 172 ? m : n);
        kit::Integers bytes(m + n + k, 255), numbers(m, in_floats ? 1 << 22 : 1000);
        bytes.fill(a), bytes.fill(b), numbers.fill(c), numbers.fill(co);
        const auto value = [](bool is_unsigned, int byte, int offset) {
            return is_unsigned ? int(std::uint8_t(byte + offset)) : std::int8_t(byte + offset);
        };

        kit::Guarded<std::int32_t> wanted = c;
        for (int j = 0; j < n; ++j)
            for (int i = 0; i < m; ++i) {
                std::uint32_t sum = 0;
                for (int p = 0; p < k; ++p)
                    sum += value(form[0] == 'u', a[a_transposed ? in_a.at(p, i) : in_a.at(i, p)], ao) *
                           value(form[2] == 'u', b[b_transposed ? in_b.at(j, p) : in_b.at(p, j)], bo);
                const int add = co[offsets.code == 173 ? 0 : offsets.code == 172 ? i : j];
                wanted[in_c.at(i, j)] = element(sum, c[in_c.at(i, j)], add, way.by_rows && offsets.code == 173);
            }
        call(way.form, way.by_rows, "gemm_" + form + "s32", transposition(op_a), transposition(op_b), offsets, m, n, k, alpha, a, in_a.ld(),
            ao, b, in_b.ld(), bo, beta, c, in_c.ld(), co);
        EXPECT_TRUE(c.same_bits(wanted) && c.intact())
            << form << op_a << op_b << offsets.letter << way.form << way.by_rows << " " << m << " " << n << " " << k;
    }
};

const char* const forms[] = {"s8s8", "s8u8", "u8s8", "u8u8"};

// Sizes across the edges of panels and groups; offsets that wrap.
TEST(GemmOfBytes, IsExactInEveryForm)
{
    const Product products[] = {{1, 1, 1, 1, 0, 127, 1}, {5, 13, 9, 1, 1, -1, 3}, {33, 3, 70, 1, 0, 1, -128}, {70, 27, 8, 1, 1},
        {2, 40, 31, 0.5, -2}, {17, 12, 0, 1, 1}, {0, 3, 3}, {66, 65, 64, 0.001f, 1.5, 2, 1, true}, {150, 1, 67, 1, 1, 3},
        {1, 139, 130, 0.5, 2}};
    on_threads(std::size(products), [&](int i) {
        for (const char* const form : forms)
            for (const char op_a : {'N', 'T'})
                for (const char op_b : {'N', 'T'})
                    for (const Option offsets : {per_column, per_row, fixed})
                        for (const Way way : ways) products[i].expect_exact(form, op_a, op_b, offsets, way);
    });
}

// So deep that rows or columns come in several blocks, and that sums wrap.
TEST(GemmOfBytes, IsExactInSeveralBlocks)
{
    Product{70, 2, 70000, 1, 1, 1, 1}.expect_exact("u8u8", 'N', 'N', per_row, ways[0]);
    Product{3, 14, 700001, 0.25, 2}.expect_exact("s8u8", 'T', 'N', per_column, ways[0]);
    Product{2, 14, 700001, 1, 1}.expect_exact("s8s8", 'T', 'N', per_column, ways[0]);
    Product{70, 130, 61, 0.25, 2}.expect_exact("s8u8", 'N', 'T', per_column, ways[0]);
    Product{1, 5000, 60, 0.25, 2}.expect_exact("u8s8", 'N', 'T', per_column, ways[0]);
    Product{5000, 1, 3, 1, 1}.expect_exact("u8s8", 'N', 'T', per_row, ways[0]);
}

// One packing serves all forms. Its offsets are past, and those of the call have no effect. The memory for a packed operand is as large as
// the library asks for, and ends at a page that can't be touched.
TEST(GemmOfBytes, MultipliesPackedOperands)
{
    const int sizes[][3] = {{70, 63, 61}, {5, 7, 8}, {17, 33, 16}};
    for (const auto& [m, n, k] : sizes)
        for (const Way way : ways)
            for (const auto& [alpha, a_transposed] : {std::pair(1.f, true), {1.f, false}, {0.25f, true}}) {  // else B is
                if (alpha != 1 && m * n * k < 262144) continue;  // small products are rounded in another way
                const CBLAS_LAYOUT layout = way.by_rows ? CblasRowMajor : CblasColMajor;
                const Option op_a = transposition(a_transposed ? 'T' : 'N'), op_b = transposition(a_transposed ? 'N' : 'T');
                const bool lines_beside = way.by_rows == a_transposed;
                const int lda = lines_beside ? m : k, ldb = lines_beside ? n : k, ldc = way.by_rows ? n : m;
                kit::Guarded<std::uint8_t> a(m * k), b(k * n);
                kit::Guarded<std::int32_t> c(m * n), co(m);
                kit::Integers numbers(1, 255);
                numbers.fill(a), numbers.fill(b), numbers.fill(c), numbers.fill(co);
                const kit::Guarded<char> packed_a(cblas_gemm_s8u8s32_pack_get_size(CblasAMatrix, m, n, k)),
                    packed_b(gemm_s8u8s32_pack_get_size(CblasBMatrix, m, n, k));
                cblas_gemm_s8u8s32_pack(layout, CblasAMatrix, CBLAS_TRANSPOSE(op_a.code), m, n, k, a, lda, packed_a);
                gemm_s8u8s32_pack(layout, CblasBMatrix, CBLAS_TRANSPOSE(op_b.code), m, n, k, b, ldb, packed_b);
                const auto product = [&](const std::string& name, const void* a, const void* b, std::int8_t offset) {
                    const kit::Guarded<std::int32_t> result = c;
                    call(way.form, way.by_rows, name, op_a, op_b, per_row, m, n, k, alpha, a, lda, offset, b, ldb, offset, 1.f,
                        result.data(), ldc, static_cast<const std::int32_t*>(co.data()));
                    return result;
                };
                for (const std::string form : forms) {
                    const std::string name = "gemm_" + form + "s32";
                    EXPECT_TRUE(
                        product(name + "_compute", packed_a.data(), packed_b.data(), 5).same_bits(product(name, a.data(), b.data(), 0)))
                        << form << way.form << way.by_rows << " " << m << " " << alpha;
                }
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

// One product of 1 x 1 matrices, or one large enough to be rounded as a whole.
int rounded(int a, int b, float alpha, float beta, int c, int n = 1)
{
    const std::vector<std::int8_t> x(n * n, a), y(n * n, b);
    std::vector<std::int32_t> z(n * n, c);
    const std::int32_t co = 0;
    cblas_gemm_s8s8s32(CblasColMajor, CblasNoTrans, CblasNoTrans, CblasOffsetFixed, n, n, 1 + (n > 1), alpha, x.data(), n, 0, y.data(), n,
        0, beta, z.data(), n, &co);
    return z[0];
}
TEST(GemmOfBytes, RoundsSmallProductsTermByTermAndOthersOnce)
{
    constexpr int large = 363;  // 363 * 363 * 2 multiplications are more than 262144
    const struct {
        int a, b;
        float alpha, beta;
        int c, small, once;
    } cases[] = {
        {5, 1, 0.5, 0, 0, 2, 5},
        {-5, 1, 0.25, 0, 0, -1, -3},
        {5, 1, 0.25, 0.5, 1, 1, 3},
        {100, 100, 1e10, 0, 0, INT32_MAX, INT32_MAX},
        {100, -100, 1e10, 0, 0, INT32_MIN, INT32_MIN},
        {3, 1, 0, 1, 16777217, 16777216, 16777216},
        {3, 1, NAN, 1, 5, 5, 0},
        {3, 1, 1, 1, 16777217, 16777220, 16777223},
    };
    for (const auto& [a, b, alpha, beta, c, small, once] : cases) {
        EXPECT_EQ(rounded(a, b, alpha, beta, c), small) << a << " " << alpha;
        EXPECT_EQ(rounded(a, b, alpha, beta, c, large), once) << a << " " << alpha;
    }
}

TEST(GemmOfBytes, ReportsTheFirstIllegalArgumentOfItsOrder)
{
    struct Arguments {
        int transa = 111, transb = 111, m = 5, n = 3, k = 4, lda = 5, ldb = 4, ldc = 5;
        bool a = true, b = true, c = true, co = true;
    };
    const auto parameter = [](Arguments x) {
        std::int8_t bytes[64] = {};
        std::int32_t numbers[64] = {};
        const std::string text = kit::capture([&] {
            cblas_gemm_s8u8s32(CblasColMajor, CBLAS_TRANSPOSE(x.transa), CBLAS_TRANSPOSE(x.transb), CblasOffsetFixed, x.m, x.n, x.k, 1,
                x.a ? bytes : nullptr, x.lda, 0, x.b ? bytes : nullptr, x.ldb, 0, 0, x.c ? numbers : nullptr, x.ldc,
                x.co ? numbers : nullptr);
        }).out;
        const std::string before = " ** On entry to IGEMM  parameter number ";
        return text.starts_with(before) ? std::stoi(text.substr(before.size())) : -1;
    };
    EXPECT_EQ(parameter({}), -1);
    EXPECT_EQ(parameter({.transa = 113}), 2);
    EXPECT_EQ(parameter({.transa = 113, .transb = 114}), 3);
    EXPECT_EQ(parameter({.transa = 113, .m = -1}), 5);
    EXPECT_EQ(parameter({.n = -1, .a = false}), 9);
    EXPECT_EQ(parameter({.b = false, .c = false}), 16);
    EXPECT_EQ(parameter({.a = false, .co = false}), 18);
    EXPECT_EQ(parameter({.ldc = 4, .co = false}), 17);
    EXPECT_EQ(parameter({.lda = 4, .ldc = 4}), 10);
    EXPECT_EQ(parameter({.lda = 4, .ldb = 3}), 13);
}

}  // namespace

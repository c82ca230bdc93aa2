// What the routines of level 3 write to the log about their calls. Which ones it calls small depends on the type, the options and the
// factors; nothing else follows from it.
#include "include/vblas.h"
#include "tests/blas/log.hpp"

namespace {

constexpr auto by_rows = CblasRowMajor, by_columns = CblasColMajor;
constexpr auto N = CblasNoTrans, T = CblasTrans, R = CblasConjNoTrans, C = CblasConjTrans;
constexpr auto left = CblasLeft, right = CblasRight;
constexpr auto upper = CblasUpper, lower = CblasLower;
constexpr auto stored = CblasNonUnit, unit = CblasUnit;
const double zero[] = {0, 0}, one[] = {1, 0}, two[] = {2, 0};
const float s_one[] = {1, 0};

constexpr int most = 200;  // rows and columns of the matrices
double a[most * most * 2], b[most * most * 2], c[most * most * 2];
float *const sa = reinterpret_cast<float*>(a), *const sb = reinterpret_cast<float*>(b), *const sc = reinterpret_cast<float*>(c);
__fp16* const half = reinterpret_cast<__fp16*>(a);

// The first items of a line.
std::string sizes(int m, int n) { return "M=" + std::to_string(m) + ", N=" + std::to_string(n) + ", "; }
std::string sizes(int m, int n, int k) { return sizes(m, n) + "K=" + std::to_string(k) + ", "; }

// ---- General products ----

TEST(GemmCalls, TheLogTellsSmallProductsApart)
{
    const struct {
        int m, n, k;
        float alpha, beta;
        const char* algorithm;
    } products[] = {
        // No side is longer than 60 for beta = 0, and than 63 for others,
        {60, 60, 60, 1, 0, "SMALL"},
        {61, 60, 60, 1, 0, "DEFAULT"},
        {63, 63, 63, 1, 1, "SMALL"},
        // or C is small and flat, and there are many steps.
        {19, 46, 500, 2, 1, "SMALL"},
        {19, 47, 500, 2, 1, "DEFAULT"},
        {19, 46, 168, 2, 1, "DEFAULT"},
        // C is only multiplied by beta.
        {100, 100, 0, 1, 2, "SMALL"},
        {101, 100, 0, 1, 2, "DEFAULT"},
        {100, 100, 101, 0, 1, "DEFAULT"},
        {0, 5, 5, 1, 1, "DEFAULT"},
    };
    for (const auto& [m, n, k, alpha, beta, algorithm] : products)
        EXPECT_EQ(log_of([&] { cblas_sgemm(by_columns, N, N, m, n, k, alpha, sa, most, sb, k, beta, sc, most); }),
            line("cblas_sgemm", sizes(m, n, k) + "TransA=0, TransB=0, Threads=1", algorithm));

    const struct {
        int n, k;
        const double *alpha, *beta;
        const char* algorithm;
    } complex_products[] = {
        {74, 74, one, zero, "SMALL"},
        {75, 75, one, zero, "DEFAULT"},
        {68, 69, one, two, "DEFAULT"},
        {100, 100, zero, two, "SMALL"},
    };
    for (const auto& [n, k, alpha, beta, algorithm] : complex_products)
        EXPECT_EQ(log_of([&] { cblas_zgemm(by_columns, T, R, n, n, k, alpha, a, most, b, most, beta, c, most); }),
            line("cblas_zgemm", sizes(n, n, k) + "TransA=1, TransB=2, Threads=1", algorithm));
}

TEST(GemmCalls, RowByRowTheyAreThoseOfTheTransposedProduct)
{
    const std::string items = sizes(6, 4, 8) + "TransA=1, TransB=0, Threads=1";
    EXPECT_EQ(log_of([] { cblas_dgemm(by_rows, N, T, 4, 6, 8, 1, a, 8, b, 8, 0, c, 6); }), line("cblas_dgemm", items, "SMALL"));
    EXPECT_EQ(log_of([] { cblas_dgemm(by_rows, N, T, 4, 6, 8, 1, a, 8, nullptr, 8, 0, c, 6); }), line("cblas_dgemm", items, "DEFAULT"));
}

// Only halves in a plain A are ever small.
TEST(GemmCalls, OfSixteenBitNumbers)
{
    const struct {
        CBLAS_TRANSPOSE op_a;
        int m, n, k;
        const char* algorithm;
    } products[] = {
        {N, 19, 46, 169, "SMALL"},
        {N, 19, 47, 169, "DEFAULT"},
        {N, 19, 46, 168, "DEFAULT"},
        {N, 100, 100, 100, "SMALL"},
        {N, 100, 100, 0, "SMALL"},
        {T, 5, 5, 5, "DEFAULT"},
    };
    for (const auto& [op_a, m, n, k, algorithm] : products)
        EXPECT_EQ(log_of([&] { cblas_hgemm(by_columns, op_a, N, m, n, k, 1, half, most, half, most, 1, half, most); }),
            line("cblas_hgemm", sizes(m, n, k) + (op_a == T ? "TransA=1" : "TransA=0") + ", TransB=0, Threads=1", algorithm));

    EXPECT_EQ(log_of([] { cblas_sbgemm(by_columns, N, N, 5, 5, 5, 1, a, 5, b, 5, 1, sc, 5); }),
        line("cblas_sbgemm", sizes(5, 5, 5) + "TransA=0, TransB=0, Threads=1", "DEFAULT"));
    const int n = 2;
    EXPECT_EQ(log_of([&] { csbgemm_("N", "R", &n, &n, &n, one, a, &n, b, &n, one, c, &n); }),
        line("csbgemm_", sizes(n, n, n) + "TransA=0, TransB=2, Threads=1", "DEFAULT"));
}

TEST(GemmCalls, WithoutMemoryNothingIsComputed)
{
    const std::string options = "TransA=0, TransB=0, Threads=1";
    c[0] = 5;
    without_memory([&] {
        EXPECT_EQ(log_of([] { cblas_dgemm(by_columns, N, N, 200, 200, 200, 1, a, 200, b, 200, 2, c, 200); }),
            report("DGEMM", no_memory) + line("cblas_dgemm", sizes(200, 200, 200) + options, "DEFAULT"));
        EXPECT_EQ(log_of([] { cblas_zgemm3m(by_columns, N, N, 2, 2, 2, one, a, 2, b, 2, two, c, 2); }),
            report("ZGEMM3M ", no_memory) + line("cblas_zgemm3m", sizes(2, 2, 2) + options, "DEFAULT"));
        EXPECT_EQ(log_of([] { cblas_shgemm(by_columns, N, N, 5, 5, 5, 1, half, 5, half, 5, 2, sc, 5); }),
            report("HGEMM", no_memory) + line("cblas_shgemm", sizes(5, 5, 5) + options, "DEFAULT"));
        EXPECT_EQ(
            log_of([] { cblas_sbgemm_compute(by_columns, N, N, 5, 5, 5, 1, a, 5, b, 5, 2, sc, 5); }), report("SBGEMMCOMPUTE ", no_memory));
    });
    EXPECT_EQ(c[0], 5);
}

TEST(GemmCalls, SmallProductsNeedNoMemory)
{
    std::fill_n(a, 64 * 64, 1);
    std::fill_n(c, 64 * 64, 1);
    without_memory([] {
        cblas_dgemm(by_columns, N, N, 64, 64, 64, 1, a, 64, a, 64, 2, c, 64);
        cblas_dgemm(by_columns, T, T, 32, 32, 32, 1, a, 64, a, 64, 2, c, 64);
    });
    EXPECT_EQ(c[0], 2 * (2 * 1 + 64) + 32);
    EXPECT_EQ(c[64 * 64 - 1], 2 * 1 + 64);
}

// ---- Triangular matrices ----

TEST(TriangularCalls, TheLogTellsSmallProblemsApart)
{
    const struct {
        int m, n;
        const char* algorithm;
    } products[] = {{325, 1, "SMALL"}, {1, 326, "SINGLE_GENERAL"}, {0, 5, "DEFAULT"}},
      systems[] = {{1, 99, "SMALL"}, {2, 99, "SINGLE_GENERAL"}};
    const int ld = 400;
    for (const auto& [m, n, algorithm] : products)
        EXPECT_EQ(log_of([&] { cblas_dtrmm(by_columns, left, lower, T, unit, m, n, 0, a, ld, b, m + 1); }),
            line("cblas_dtrmm", sizes(m, n) + "Side=0, Trans=1, Diag=0, Threads=1", algorithm));
    for (const auto& [m, n, algorithm] : systems)
        EXPECT_EQ(log_of([&] { dtrsm_("R", "U", "c", "N", &m, &n, zero, a, &ld, b, &ld); }),
            line("dtrsm_", sizes(m, n) + "Side=1, Trans=1, Diag=1, Threads=1", algorithm));
    EXPECT_EQ(log_of([] { cblas_ztrsm(by_columns, left, upper, R, stored, 3, 5, one, nullptr, 3, b, 5); }),
        line("cblas_ztrsm", sizes(3, 5) + "Side=0, Trans=2, Diag=1, Threads=1", "DEFAULT"));
}

// And the other triangle of A is stored.
TEST(TriangularCalls, RowByRowAIsOnTheOtherSide)
{
    EXPECT_EQ(log_of([] { cblas_strsm(by_rows, left, upper, T, stored, 3, 5, 0, sa, 3, sb, 5); }),
        line("cblas_strsm", sizes(5, 3) + "Side=1, Trans=1, Diag=1, Threads=1", "SINGLE_GENERAL"));
    for (const int m : {137, 138})
        EXPECT_EQ(log_of([=] { cblas_ctrmm(by_rows, left, upper, C, stored, m, 1, zero, a, 200, b, 200); }),
            line("cblas_ctrmm", sizes(1, m) + "Side=1, Trans=3, Diag=1, Threads=1", m == 137 ? "SMALL" : "SINGLE_GENERAL"));
}

TEST(TriangularCalls, WithoutMemoryNothingIsComputed)
{
    const std::string text = "trsm main thread buffer still null after L3_ALLOCATE_BUFFER!\n";
    const int many = 400, few = 2, row = 40000;
    std::fill_n(b, 4, 5);
    without_memory([&] {
        EXPECT_EQ(log_of([] { cblas_dtrsm(by_columns, left, upper, N, stored, 200, 200, 2, a, 200, b, 200); }),
            report("DTRSM", no_memory) + text);
        EXPECT_EQ(log_of([&] { dtrmm_("L", "U", "N", "N", &many, &few, two, a, &many, b, &many); }), report("DTRMM", no_memory) + text);
        EXPECT_EQ(
            log_of([&] { cblas_dtrsm(by_columns, right, upper, N, stored, 1, row, 2, a, row, b, 2); }), report("DTRSM", no_memory) + text);
        // A row is cleared where it lies.
        EXPECT_EQ(log_of([] { cblas_dtrsm(by_columns, right, upper, N, stored, 1, 400, 0, a, 400, b + 1, 2); }),
            line("cblas_dtrsm", sizes(1, 400) + "Side=1, Trans=0, Diag=1, Threads=1", "SINGLE_GENERAL"));
    });
    for (int i = 0; i < 4; ++i) EXPECT_EQ(b[i], i % 2 ? 0 : 5);
}

TEST(TriangularCalls, SmallTrianglesNeedNoMemory)
{
    constexpr int ld = 96;
    std::fill_n(a, ld * ld, 1);
    without_memory([] {
        for (const auto& [side, multiplied, solved] : {std::tuple(left, 32, 64), {right, 64, 96}}) {
            std::fill_n(b, ld * ld, 1);
            cblas_dtrmm(by_columns, side, upper, N, stored, multiplied, multiplied, 1, a, ld, b, ld);
            EXPECT_EQ(b[side == left ? 0 : (multiplied - 1) * ld], multiplied);
            std::fill_n(b, ld * ld, 1);
            cblas_dtrsm(by_columns, side, upper, N, stored, solved, solved, 1, a, ld, b, ld);
            EXPECT_EQ(b[solved / 2 * (ld + 1)], 0);
        }
    });
}

// ---- Symmetric and Hermitian matrices ----

TEST(SelfAdjointCalls, ProductsHaveTheirLine)
{
    const struct {
        int n;
        float alpha, beta;
        const char* algorithm;
    } products[] = {{47, 1, 0, "SMALL"}, {48, 1, 0, "SINGLE_GENERAL"}, {32, 1, 1, "SINGLE_GENERAL"}, {100, 0, 1, "SMALL"},
        {101, 0, 1, "SINGLE_GENERAL"}};
    for (const auto& [n, alpha, beta, algorithm] : products)
        EXPECT_EQ(log_of([&] { cblas_ssymm(by_rows, left, upper, 3, n, alpha, sa, 3, sb, n, beta, sc, n); }),
            line("cblas_ssymm", sizes(n, 3) + "Side=1, Uplo=1, Threads=1", algorithm));

    // Without alpha nothing is read, and A and B may be missing.
    const std::string items = sizes(3, 2) + "Side=0, Uplo=0, Threads=1";
    EXPECT_EQ(log_of([] { cblas_chemm(by_columns, left, upper, 3, 2, zero, nullptr, 3, nullptr, 3, one, c, 3); }),
        line("cblas_chemm", items, "SINGLE_GENERAL"));
    EXPECT_EQ(log_of([] { cblas_chemm(by_columns, left, upper, 3, 2, one, nullptr, 3, b, 3, one, c, 3); }),
        line("cblas_chemm", items, "DEFAULT"));
}

TEST(SelfAdjointCalls, UpdatesHaveTheirLine)
{
    const std::string items = "N=2, K=5, Uplo=1, Trans=1, Threads=1", without_steps = "N=2, K=0, Uplo=1, Trans=1, Threads=1";
    EXPECT_EQ(log_of([] { cblas_dsyrk(by_rows, upper, N, 2, 5, 1, a, 5, 1, c, 2); }), line("cblas_dsyrk", items, "SINGLE_GENERAL"));
    EXPECT_EQ(
        log_of([] { cblas_dsyrk(by_rows, upper, N, 2, 0, 1, nullptr, 5, 1, c, 2); }), line("cblas_dsyrk", without_steps, "SINGLE_GENERAL"));
    EXPECT_EQ(log_of([] { cblas_dsyr2k(by_rows, upper, N, 2, 5, 1, a, 5, b, 5, 1, c, 2); }), line("cblas_dsyr2k", items, "SINGLE_GENERAL"));
    EXPECT_EQ(log_of([] { cblas_dsyr2k(by_rows, upper, N, 2, 5, 1, a, 5, nullptr, 5, 1, c, 2); }), line("cblas_dsyr2k", items, "DEFAULT"));

    // The one line with other letters.
    std::string text = line("cblas_dsyrk", items, "DEFAULT");
    text = std::regex_replace(text, std::regex("Threads"), "threads");
    text = std::regex_replace(text, std::regex("Algorithm"), "algorithm");
    EXPECT_EQ(log_of([] { cblas_dsyrk(by_rows, upper, N, 2, 5, 1, nullptr, 5, 1, c, 2); }), text);
}

TEST(SelfAdjointCalls, WithoutMemoryNothingIsComputed)
{
    const std::string items = "N=50, K=2, Uplo=0, Trans=0, Threads=1";
    c[0] = 5;
    without_memory([&] {
        EXPECT_EQ(log_of([] { cblas_dsymm(by_columns, left, upper, 65, 9, 1, a, 65, b, 65, 2, c, 65); }), report("DSYMM", no_memory));
        EXPECT_EQ(log_of([] { cblas_zherk(by_columns, upper, N, 50, 2, 1, a, 50, 2, c, 50); }),
            report("ZHERK", no_memory) + line("cblas_zherk", items, "DEFAULT"));
        EXPECT_EQ(log_of([] { cblas_dsyr2k(by_columns, upper, N, 50, 2, 1, a, 50, b, 50, 2, c, 50); }),
            report("DSYR2K", no_memory) + line("cblas_dsyr2k", items, "DEFAULT"));
    });
    EXPECT_EQ(c[0], 5);
}

TEST(SelfAdjointCalls, SmallProductsNeedNoMemory)
{
    constexpr int n = 32;
    std::fill_n(a, n * n, 1);
    std::fill_n(b, n * n, 1);
    without_memory([] { cblas_dsymm(by_columns, left, upper, n, n, 1, a, n, b, n, 0, c, n); });
    EXPECT_EQ(c[0], n);
}

// ---- 8-bit integers ----

// Products are small below 262144 multiplications, and show their options as C programs give them, also to Fortran programs.
TEST(ByteCalls, WriteTheirSizes)
{
    const std::vector<std::int8_t> x(133 * 73);
    std::vector<std::int32_t> y(64 * 64);
    const std::int32_t co = 0;
    const auto log = [&](int m, int n, int k) {
        return log_of([&] {
            cblas_gemm_s8u8s32(by_rows, N, T, CblasOffsetFixed, m, n, k, 0.5, x.data(), k, 0, x.data(), k, 0, 1, y.data(), n, &co);
        });
    };
    const std::string options = "TransA=111, TransB=112, Threads=1";
    EXPECT_EQ(log(27, 133, 73), line("gemm_s8u8s32", sizes(27, 133, 73) + options, "SMALL"));
    EXPECT_EQ(log(64, 64, 64), line("gemm_s8u8s32", sizes(64, 64, 64) + options, "SINGLE_GENERAL"));
}

TEST(ByteCalls, WithoutMemoryOrAnArgumentNothingIsComputed)
{
    std::int32_t y[] = {5, 5, 5, 5};
    const std::string failure = "BLAS: gemm malloc failed\n";
    without_memory([&] {
        EXPECT_EQ(log_of([&] { cblas_gemm_s8s8s32(by_columns, N, N, CblasOffsetFixed, 2, 2, 2, 0.5, a, 2, 0, b, 2, 0, 1, y, 2, y); }),
            failure + line("gemm_s8s8s32", sizes(2, 2, 2) + "TransA=111, TransB=111, Threads=1", "SMALL"));
        EXPECT_EQ(
            log_of([&] { cblas_gemm_s8s8s32_compute(by_columns, N, N, CblasOffsetFixed, 2, 2, 2, 0.5, a, 2, 0, b, 2, 0, 1, y, 2, y); }),
            failure);
    });
    const int n = 2;
    const std::int8_t offset = 0, *const missing = nullptr;
    EXPECT_EQ(log_of([&] { gemm_s8s8s32_("N", "N", "F", &n, &n, &n, s_one, a, &n, &offset, b, &n, missing, s_one, y, &n, y); }), "");
    EXPECT_EQ(y[0], 5);
}

}  // namespace

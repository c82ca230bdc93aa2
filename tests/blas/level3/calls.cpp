// What the routines of level 3 say about their calls: the argument that they refuse, and the line in the log.
#include "include/vblas.h"
#include "tests/blas/log.hpp"

// A program's own handler. It writes where the log is written, so that the order of the two can be seen.
int xerbla_(const char* routine, const int* parameter, size_t length)
{
    std::fprintf(stderr, "%s|%d %d\n", routine, *parameter, int(length));
    return 0;
}

namespace {

constexpr auto by_rows = CblasRowMajor, by_columns = CblasColMajor;
constexpr auto N = CblasNoTrans, T = CblasTrans, wrong = CBLAS_TRANSPOSE(7);
const double zero[] = {0, 0}, one[] = {1, 0}, two[] = {2, 0};
const float s_one[] = {1, 0};
const int minus = -1, few = 2, many = 400;
double a[200 * 200 * 2], b[200 * 200 * 2], c[200 * 200 * 2];
float *const sa = reinterpret_cast<float*>(a), *const sb = reinterpret_cast<float*>(b), *const sc = reinterpret_cast<float*>(c);

struct Call {
    std::function<void()> make;
    std::string log;
};
void expect(std::initializer_list<Call> calls)
{
    for (const Call& call : calls) EXPECT_EQ(log_of(call.make), call.log);
}

TEST(GemmCalls, TheFirstWrongArgumentIsReported)
{
    // Row by row, arguments are those of the product of the transposes.
    expect({
        {[] { cblas_sgemm(CBLAS_LAYOUT(100), wrong, wrong, -1, -1, -1, 1, sa, -1, sb, -1, 1, sc, -1); }, "SGEMM |0 6\n"},
        {[] { cblas_dgemm(by_columns, wrong, wrong, -1, -1, -1, 1, a, -1, b, -1, 1, c, -1); }, "DGEMM |1 6\n"},
        {[] { cblas_cgemm(by_columns, N, wrong, -1, -1, -1, one, a, -1, b, -1, one, c, -1); }, "CGEMM |2 6\n"},
        {[] { cblas_cgemm(by_rows, wrong, N, -1, -1, -1, one, a, -1, b, -1, one, c, -1); }, "CGEMM |2 6\n"},
        {[] { zgemm_("n", "t", &minus, &minus, &minus, one, a, &minus, b, &minus, one, c, &minus); }, "ZGEMM |3 6\n"},
        {[] { cblas_sgemm(by_rows, N, N, -1, 5, 5, 1, sa, 5, sb, 5, 1, sc, 5); }, "SGEMM |4 6\n"},
        {[] { cblas_sgemm(by_columns, N, N, 4, 6, -1, 1, sa, 0, sb, 0, 1, sc, 0); }, "SGEMM |5 6\n"},
        {[] { cblas_sgemm(by_rows, N, T, 4, 6, 8, 1, sa, 7, sb, 7, 1, sc, 5); }, "SGEMM |8 6\n"},
        {[] { cblas_sgemm(by_rows, N, T, 4, 6, 8, 1, sa, 7, sb, 8, 1, sc, 5); }, "SGEMM |10 6\n"},
        {[] { cblas_sgemm(by_rows, N, T, 4, 6, 8, 1, sa, 8, sb, 8, 1, sc, 5); }, "SGEMM |13 6\n"},
        {[] { sgemm_("x", "n", &few, &few, &few, s_one, sa, &few, sb, &few, s_one, sc, &few); }, "SGEMM |1 6\n"},
        {[] { sgemm_("x", "n", nullptr, &few, &few, s_one, sa, &few, sb, &few, s_one, sc, &few); }, ""},
    });
}

std::string sizes(int m, int n, int k, int op_a = 0, int op_b = 0)
{
    return "M=" + std::to_string(m) + ", N=" + std::to_string(n) + ", K=" + std::to_string(k) + ", TransA=" + std::to_string(op_a) +
           ", TransB=" + std::to_string(op_b) + ", Threads=1";
}

TEST(GemmCalls, TheLogTellsSmallProductsApart)
{
    const auto single = [](int m, int n, int k, float alpha, float beta, const char* algorithm) {
        const auto call = [=] { cblas_sgemm(by_columns, N, N, m, n, k, alpha, sa, m, sb, k, beta, sc, m); };
        return Call{call, line("cblas_sgemm", sizes(m, n, k), algorithm)};
    };
    const auto complex = [](int n, int k, const double* alpha, const double* beta, const char* algorithm) {
        const auto call = [=] { cblas_zgemm(by_columns, T, CblasConjNoTrans, n, n, k, alpha, a, 200, b, 200, beta, c, 200); };
        return Call{call, line("cblas_zgemm", sizes(n, n, k, 1, 2), algorithm)};
    };
    expect({
        single(60, 60, 60, 1, 0, "SMALL"),
        single(61, 60, 60, 1, 0, "DEFAULT"),
        single(63, 63, 63, 1, 1, "SMALL"),
        single(19, 46, 500, 2, 1, "SMALL"),
        single(19, 47, 500, 2, 1, "DEFAULT"),
        single(19, 46, 168, 2, 1, "DEFAULT"),
        single(100, 100, 0, 1, 2, "SMALL"),
        single(101, 100, 0, 1, 2, "DEFAULT"),
        single(100, 100, 101, 0, 1, "DEFAULT"),
        single(0, 5, 5, 1, 1, "DEFAULT"),
        complex(74, 74, one, zero, "SMALL"),
        complex(75, 75, one, zero, "DEFAULT"),
        complex(68, 69, one, two, "DEFAULT"),
        complex(100, 100, zero, two, "SMALL"),
        {[] { cblas_dgemm(by_rows, N, T, 4, 6, 8, 1, a, 8, b, 8, 0, c, 6); }, line("cblas_dgemm", sizes(6, 4, 8, 1, 0), "SMALL")},
        {[] { cblas_dgemm(by_rows, N, T, 4, 6, 8, 1, a, 8, nullptr, 8, 0, c, 6); }, line("cblas_dgemm", sizes(6, 4, 8, 1, 0), "DEFAULT")},
    });
}

// The log has an entry's own name, a report that of its kind of numbers.
TEST(GemmCalls, SixteenBitNumbersAreReportedByTheirKind)
{
    const auto half = reinterpret_cast<__fp16*>(a);
    const auto product = [=](int m, int n, int k, CBLAS_TRANSPOSE op_a, float alpha, const char* algorithm) {
        const auto call = [=] { cblas_hgemm(by_columns, op_a, N, m, n, k, alpha, half, 200, half, 200, 1, half, 200); };
        return Call{call, line("cblas_hgemm", sizes(m, n, k, op_a == T), algorithm)};
    };
    expect({
        {[=] { cblas_shgemm(by_rows, N, wrong, 5, 5, 5, 1, half, 5, half, 5, 1, sc, 5); }, "HGEMM |1 6\n"},
        {[=] { cblas_hgemm(by_rows, wrong, N, 5, 5, 5, 1, half, 5, half, 5, 1, half, 5); }, "HGEMM |2 6\n"},
        {[=] { cblas_sbgemm(by_rows, N, N, 5, -1, 5, 1, a, 5, b, 5, 1, sc, 5); }, "BGEMM |3 6\n"},
        {[=] { bgemm_("N", "X", &few, &few, &few, one, a, &few, b, &few, one, c, &few); }, "BGEMM |2 6\n"},
        {[=] { cblas_csbgemm(by_rows, N, N, -1, 5, 5, one, a, 5, b, 5, one, c, 5); }, "CGEMM |4 6\n"},
        {[=] { cblas_chgemm(by_columns, N, N, 5, 5, 5, one, a, 4, b, 5, one, c, 5); }, "CGEMM |8 6\n"},
        product(19, 46, 169, N, 1, "SMALL"),
        product(19, 47, 169, N, 1, "DEFAULT"),
        product(19, 46, 168, N, 1, "DEFAULT"),
        product(100, 100, 100, N, 1, "SMALL"),
        product(5, 5, 5, T, 1, "DEFAULT"),
        product(100, 100, 0, N, 1, "SMALL"),
        {[=] { cblas_sbgemm(by_columns, N, N, 5, 5, 5, 1, a, 5, b, 5, 1, sc, 5); }, line("cblas_sbgemm", sizes(5, 5, 5), "DEFAULT")},
        {[=] { csbgemm_("N", "R", &few, &few, &few, one, a, &few, b, &few, one, c, &few); },
            line("csbgemm_", sizes(2, 2, 2, 0, 2), "DEFAULT")},
        {[=] { cblas_sbgemm_pack(by_columns, CblasAMatrix, wrong, 5, 5, 5, 1, a, 5, b); }, "SBGEMMPACK |1 11\n"},
        {[=] { cblas_sbgemm_compute(by_rows, N, wrong, 5, 5, 5, 1, a, 5, b, 5, 1, sc, 5); }, "SBGEMMCOMPUTE |1 14\n"},
    });
    without_memory([=] {
        expect({
            {[=] { cblas_shgemm(by_columns, N, N, 5, 5, 5, 1, half, 5, half, 5, 1, sc, 5); },
                "HGEMM |19 6\n" + line("cblas_shgemm", sizes(5, 5, 5), "DEFAULT")},
            {[=] { cblas_sbgemm_compute(by_columns, N, N, 5, 5, 5, 1, a, 5, b, 5, 1, sc, 5); }, "SBGEMMCOMPUTE |19 14\n"},
        });
    });
}

TEST(GemmCalls, WithoutMemoryNothingIsComputed)
{
    c[0] = 5;
    without_memory([] {
        const auto call = [] { cblas_dgemm(by_columns, N, N, 200, 200, 200, 1, a, 200, b, 200, 2, c, 200); };
        EXPECT_EQ(log_of(call), "DGEMM |19 6\n" + line("cblas_dgemm", sizes(200, 200, 200), "DEFAULT"));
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
    EXPECT_EQ(c[0], 164);
    EXPECT_EQ(c[64 * 64 - 1], 66);
}

TEST(PackedCalls, TheFirstWrongArgumentIsReported)
{
    constexpr auto A = CblasAMatrix, B = CblasBMatrix, neither = CBLAS_IDENTIFIER(153);
    constexpr auto H = CblasConjTrans;
    expect({
        {[] { cblas_sgemm_pack(CBLAS_LAYOUT(100), A, wrong, -1, -1, -1, 1, sa, 0, sb); }, "SGEMMPACK |0 10\n"},
        {[] { cblas_cgemm_pack(by_columns, A, H, -1, -1, -1, 1, a, 0, b); }, "CGEMMPACK |1 10\n"},
        {[] { cblas_zgemm_pack(by_columns, B, H, -1, -1, -1, 1, a, 0, b); }, "ZGEMMPACK |2 10\n"},
        {[] { cblas_dgemm_pack(by_rows, A, N, -1, -1, -1, 1, a, 0, b); }, "DGEMMPACK |3 10\n"},
        {[] { cblas_dgemm_pack(by_rows, B, N, -1, -1, -1, 1, a, 0, b); }, "DGEMMPACK |4 10\n"},
        {[] { cblas_dgemm_pack(by_rows, B, N, -1, 0, -1, 1, a, -1, b); }, "DGEMMPACK |5 10\n"},
        {[] { cblas_sgemm_pack(by_columns, A, N, 5, 9, 3, 1, sa, 4, sb); }, "SGEMMPACK |8 10\n"},
        {[] { cblas_sgemm_pack(by_columns, A, T, 5, 9, 3, 1, sa, 2, sb); }, "SGEMMPACK |8 10\n"},
        {[] { cblas_sgemm_pack(by_rows, B, N, 9, 5, 3, 1, sa, 4, sb); }, "SGEMMPACK |10 10\n"},
        {[] { cblas_sgemm_pack(by_columns, B, N, 9, 5, 3, 1, sa, 2, sb); }, "SGEMMPACK |10 10\n"},
        {[] { cblas_sgemm_pack(CBLAS_LAYOUT(100), neither, wrong, -1, -1, -1, 1, sa, 0, sb); }, ""},
        {[] { cblas_sgemm_pack(by_columns, A, N, 0, -1, 4, 1, nullptr, 0, sb); }, ""},

        {[] { cblas_sgemm_compute(by_rows, N, H, 2, 2, 2, 1, sa, 2, sb, 2, 1, sc, 2); }, "SGEMMCOMPUTE |1 13\n"},
        {[] { cblas_zgemm_compute(by_columns, N, H, 2, 2, 2, one, a, 2, b, 2, one, c, 2); }, "ZGEMMCOMPUTE |2 13\n"},
        {[] { cblas_dgemm_compute(by_rows, N, N, 4, -2, 2, 1, a, 2, b, 2, 1, c, 2); }, "DGEMMCOMPUTE |3 13\n"},
        {[] { cblas_dgemm_compute(by_rows, N, T, 4, 6, 8, 1, a, 8, b, 8, 1, c, 5); }, "DGEMMCOMPUTE |13 13\n"},
        {[] { cblas_dgemm_compute(by_columns, N, N, 2, 2, 2, 1, nullptr, 2, b, 2, 1, c, 2); }, ""},
    });
}

constexpr auto L = CblasLeft;
constexpr auto U = CblasUpper;
constexpr auto stored = CblasNonUnit;

TEST(TriangularCalls, TheFirstWrongArgumentIsReported)
{
    constexpr auto no_side = CBLAS_SIDE(7);
    constexpr auto no_triangle = CBLAS_UPLO(7);
    constexpr auto no_diagonal = CBLAS_DIAG(7);
    expect({
        {[] { cblas_strsm(CBLAS_LAYOUT(100), no_side, no_triangle, wrong, no_diagonal, -1, -1, 1, sa, 0, sb, 0); }, "STRSM |0 6\n"},
        {[] { cblas_dtrsm(by_rows, no_side, no_triangle, wrong, no_diagonal, -1, -1, 1, a, 0, b, 0); }, "DTRSM |1 6\n"},
        {[] { cblas_ctrsm(by_rows, L, no_triangle, wrong, no_diagonal, -1, -1, one, a, 0, b, 0); }, "CTRSM |2 6\n"},
        {[] { cblas_ztrmm(by_columns, L, U, wrong, no_diagonal, -1, -1, one, a, 0, b, 0); }, "ZTRMM |3 6\n"},
        {[] { cblas_strmm(by_columns, L, U, N, no_diagonal, -1, -1, 1, sa, 0, sb, 0); }, "STRMM |4 6\n"},
        {[] { dtrmm_("l", "u", "n", "n", &minus, &minus, one, a, &few, b, &few); }, "DTRMM |5 6\n"},
        {[] { cblas_dtrmm(by_rows, L, U, N, stored, -1, 5, 1, a, 5, b, 5); }, "DTRMM |6 6\n"},
        {[] { cblas_strsm(by_columns, L, U, N, stored, 0, 5, 1, sa, 0, sb, 0); }, "STRSM |9 6\n"},
        {[] { cblas_strsm(by_rows, L, U, N, stored, 3, 5, 1, sa, 3, sb, 4); }, "STRSM |11 6\n"},
        {[] { ctrsm_("L", "U", "x", "N", &few, &few, one, a, &few, b, &few); }, "CTRSM |3 6\n"},
        {[] { ctrsm_("L", "U", "x", "N", &few, &few, one, a, nullptr, b, &few); }, ""},
    });
}

std::string sizes(int m, int n, const std::string& options)
{
    return "M=" + std::to_string(m) + ", N=" + std::to_string(n) + ", " + options + ", Threads=1";
}

TEST(TriangularCalls, TheLogTellsSmallProblemsApart)
{
    const auto product = [](int m, int n, const char* algorithm) {
        const auto call = [=] { cblas_dtrmm(by_columns, L, CblasLower, T, CblasUnit, m, n, 0, a, 400, b, m + 1); };
        return Call{call, line("cblas_dtrmm", sizes(m, n, "Side=0, Trans=1, Diag=0"), algorithm)};
    };
    const auto solution = [](int m, int n, const char* algorithm) {
        const auto call = [=] { dtrsm_("R", "U", "c", "N", &m, &n, zero, a, &many, b, &many); };
        return Call{call, line("dtrsm_", sizes(m, n, "Side=1, Trans=1, Diag=1"), algorithm)};
    };
    expect({
        product(325, 1, "SMALL"),
        product(1, 326, "SINGLE_GENERAL"),
        product(0, 5, "DEFAULT"),
        solution(1, 99, "SMALL"),
        solution(2, 99, "SINGLE_GENERAL"),
        // Row by row, A is on the other side, and the other triangle of it is stored.
        {[] { cblas_strsm(by_rows, L, U, T, stored, 3, 5, 0, sa, 3, sb, 5); },
            line("cblas_strsm", sizes(5, 3, "Side=1, Trans=1, Diag=1"), "SINGLE_GENERAL")},
        {[] { cblas_ctrmm(by_rows, L, U, CblasConjTrans, stored, 137, 1, zero, a, 200, b, 200); },
            line("cblas_ctrmm", sizes(1, 137, "Side=1, Trans=3, Diag=1"), "SMALL")},
        {[] { cblas_ctrmm(by_rows, L, U, CblasConjTrans, stored, 138, 1, zero, a, 200, b, 200); },
            line("cblas_ctrmm", sizes(1, 138, "Side=1, Trans=3, Diag=1"), "SINGLE_GENERAL")},
        {[] { cblas_ztrsm(by_columns, L, U, CblasConjNoTrans, stored, 3, 5, one, nullptr, 3, b, 5); },
            line("cblas_ztrsm", sizes(3, 5, "Side=0, Trans=2, Diag=1"), "DEFAULT")},
    });
}

TEST(TriangularCalls, WithoutMemoryNothingIsComputed)
{
    std::fill_n(b, 4, 5);
    without_memory([] {
        const std::string text = "trsm main thread buffer still null after L3_ALLOCATE_BUFFER!\n";
        expect({
            {[] { cblas_dtrsm(by_columns, L, U, N, stored, 200, 200, 2, a, 200, b, 200); }, "DTRSM |19 6\n" + text},
            {[] { dtrmm_("L", "U", "N", "N", &many, &few, two, a, &many, b, &many); }, "DTRMM |19 6\n" + text},
            {[] { cblas_dtrsm(by_columns, CblasRight, U, N, stored, 1, 40000, 2, a, 40000, b, 2); }, "DTRSM |19 6\n" + text},
            // A row is cleared where it lies.
            {[] { cblas_dtrsm(by_columns, CblasRight, U, N, stored, 1, 400, 0, a, 400, b + 1, 2); },
                line("cblas_dtrsm", sizes(1, 400, "Side=1, Trans=0, Diag=1"), "SINGLE_GENERAL")},
        });
    });
    for (int i = 0; i < 4; ++i) EXPECT_EQ(b[i], i % 2 ? 0 : 5);
}

TEST(TriangularCalls, SmallTrianglesNeedNoMemory)
{
    constexpr int ld = 96;
    std::fill_n(a, ld * ld, 1);
    without_memory([] {
        for (const auto& [side, multiplied, solved] : {std::tuple(L, 32, 64), {CblasRight, 64, 96}}) {
            std::fill_n(b, ld * ld, 1);
            cblas_dtrmm(by_columns, side, U, N, stored, multiplied, multiplied, 1, a, ld, b, ld);
            EXPECT_EQ(b[side == L ? 0 : (multiplied - 1) * ld], multiplied);
            std::fill_n(b, ld * ld, 1);
            cblas_dtrsm(by_columns, side, U, N, stored, solved, solved, 1, a, ld, b, ld);
            EXPECT_EQ(b[solved / 2 * (ld + 1)], 0);
        }
        std::fill_n(b, ld * ld, 1);
        cblas_dsymm(by_columns, L, U, 32, 32, 1, a, 64, b, 64, 0, c, 64);
        EXPECT_EQ(c[0], 32);
    });
}

TEST(SelfAdjointCalls, TheFirstWrongArgumentIsReported)
{
    constexpr auto no_side = CBLAS_SIDE(7);
    constexpr auto no_triangle = CBLAS_UPLO(7);
    constexpr auto H = CblasConjTrans;
    expect({
        {[] { cblas_cgemm3m(by_rows, N, N, -1, 5, 5, one, a, 5, b, 5, one, c, 5); }, "CGEMM3M |4 8\n"},

        {[] { cblas_ssymm(CBLAS_LAYOUT(100), no_side, no_triangle, -1, -1, 1, sa, 0, sb, 0, 1, sc, 0); }, "SSYMM |0 6\n"},
        {[] { cblas_dsymm(by_rows, no_side, no_triangle, -1, -1, 1, a, 0, b, 0, 1, c, 0); }, "DSYMM |1 6\n"},
        {[] { chemm_("l", "x", &minus, &minus, one, a, &few, b, &few, one, c, &few); }, "CHEMM |2 6\n"},
        {[] { cblas_zsymm(by_rows, L, U, 5, -1, one, a, 0, b, 0, one, c, 0); }, "ZSYMM |3 6\n"},
        {[] { cblas_zhemm(by_rows, L, U, -1, 5, one, a, 0, b, 0, one, c, 0); }, "ZHEMM |4 6\n"},
        {[] { cblas_ssymm(by_rows, L, U, 3, 5, 1, sa, 2, sb, 4, 1, sc, 4); }, "SSYMM |7 6\n"},
        {[] { cblas_ssymm(by_rows, L, U, 3, 5, 1, sa, 3, sb, 4, 1, sc, 4); }, "SSYMM |9 6\n"},
        {[] { cblas_ssymm(by_columns, L, U, 0, 5, 1, sa, 1, sb, 1, 1, sc, 0); }, "SSYMM |12 6\n"},

        {[] { cblas_csyrk(by_columns, no_triangle, H, -1, -1, one, a, 0, one, c, 0); }, "CSYRK |1 6\n"},
        {[] { cblas_csyrk(by_columns, U, H, -1, -1, one, a, 0, one, c, 0); }, "CSYRK |2 6\n"},
        {[] { cblas_cherk(by_columns, U, T, -1, -1, 1, a, 0, 1, c, 0); }, "CHERK |2 6\n"},
        {[] { ssyrk_("U", "R", &few, &few, s_one, sa, &few, s_one, sc, &few); }, "SSYRK |2 6\n"},
        {[] { zherk_("U", "C", &minus, &minus, one, a, &few, one, c, &few); }, "ZHERK |3 6\n"},
        {[] { cblas_dsyrk(by_rows, U, N, 5, -1, 1, a, 0, 1, c, 0); }, "DSYRK |4 6\n"},
        {[] { cblas_dsyrk(by_rows, U, N, 5, 3, 1, a, 2, 1, c, 4); }, "DSYRK |7 6\n"},
        {[] { cblas_dsyrk(by_rows, U, N, 5, 3, 1, a, 3, 1, c, 4); }, "DSYRK |10 6\n"},
        {[] { cblas_ssyr2k(by_columns, U, CblasConjNoTrans, 5, 3, 1, sa, 5, sb, 4, 1, sc, 4); }, "SSYR2K|9 6\n"},
        {[] { cblas_zher2k(by_columns, U, H, 5, 3, one, a, 3, b, 3, 1, c, 4); }, "ZHER2K|12 6\n"},
        {[] { csyr2k_("U", "C", &few, &few, one, a, &few, b, &few, one, c, &few); }, "CSYR2K|2 6\n"},

        {[] { csyr2k_("x", "x", nullptr, &few, one, a, &few, b, &few, one, c, &few); }, ""},
        {[] { cblas_csyr2k(by_columns, no_triangle, N, 5, 3, one, a, 5, b, 5, nullptr, c, 5); }, ""},
    });
}

TEST(SelfAdjointCalls, EveryEndingHasItsLine)
{
    const auto product = [](int m, float alpha, float beta, const char* algorithm) {
        const auto call = [=] { cblas_ssymm(by_rows, L, U, 3, m, alpha, sa, 3, sb, m, beta, sc, m); };
        return Call{call, line("cblas_ssymm", sizes(m, 3, "Side=1, Uplo=1"), algorithm)};
    };
    const std::string update = "N=2, K=5, Uplo=1, Trans=1", threads = ", Threads=1";
    const auto without_work = [](std::string text) {  // the one line with other keys
        return std::regex_replace(std::regex_replace(text, std::regex("Threads"), "threads"), std::regex("Algorithm"), "algorithm");
    };
    expect({
        product(47, 1, 0, "SMALL"),
        product(48, 1, 0, "SINGLE_GENERAL"),
        product(32, 1, 1, "SINGLE_GENERAL"),
        product(100, 0, 1, "SMALL"),
        product(101, 0, 1, "SINGLE_GENERAL"),
        {[] { cblas_chemm(by_columns, L, U, 3, 2, zero, nullptr, 3, nullptr, 3, one, c, 3); },
            line("cblas_chemm", sizes(3, 2, "Side=0, Uplo=0"), "SINGLE_GENERAL")},
        {[] { cblas_chemm(by_columns, L, U, 3, 2, one, nullptr, 3, b, 3, one, c, 3); },
            line("cblas_chemm", sizes(3, 2, "Side=0, Uplo=0"), "DEFAULT")},
        {[] { cblas_zgemm3m(by_columns, N, N, 2, 2, 2, one, a, 2, b, 2, one, c, 2); }, line("cblas_zgemm3m", sizes(2, 2, 2), "DEFAULT")},

        {[] { cblas_dsyrk(by_rows, U, N, 2, 5, 1, a, 5, 1, c, 2); }, line("cblas_dsyrk", update + threads, "SINGLE_GENERAL")},
        {[] { cblas_dsyrk(by_rows, U, N, 2, 0, 1, nullptr, 5, 1, c, 2); },
            line("cblas_dsyrk", "N=2, K=0, Uplo=1, Trans=1" + threads, "SINGLE_GENERAL")},
        {[] { cblas_dsyrk(by_rows, U, N, 2, 5, 1, nullptr, 5, 1, c, 2); }, without_work(line("cblas_dsyrk", update + threads, "DEFAULT"))},
        {[] { cblas_dsyr2k(by_rows, U, N, 2, 5, 1, a, 5, b, 5, 1, c, 2); }, line("cblas_dsyr2k", update + threads, "SINGLE_GENERAL")},
        {[] { cblas_dsyr2k(by_rows, U, N, 2, 5, 1, a, 5, nullptr, 5, 1, c, 2); }, line("cblas_dsyr2k", update + threads, "DEFAULT")},
    });
}

TEST(SelfAdjointCalls, WithoutMemoryNothingIsComputed)
{
    c[0] = 5;
    without_memory([] {
        const std::string update = "N=50, K=2, Uplo=0, Trans=0, Threads=1";  // small ones need none
        expect({
            {[] { cblas_zgemm3m(by_columns, N, N, 2, 2, 2, one, a, 2, b, 2, two, c, 2); },
                "ZGEMM3M |19 8\n" + line("cblas_zgemm3m", sizes(2, 2, 2), "DEFAULT")},
            {[] { cblas_dsymm(by_columns, L, U, 65, 9, 1, a, 65, b, 65, 2, c, 65); }, "DSYMM |19 6\n"},
            {[] { cblas_zherk(by_columns, U, N, 50, 2, 1, a, 50, 2, c, 50); }, "ZHERK |19 6\n" + line("cblas_zherk", update, "DEFAULT")},
            {[] { cblas_dsyr2k(by_columns, U, N, 50, 2, 1, a, 50, b, 50, 2, c, 50); },
                "DSYR2K|19 6\n" + line("cblas_dsyr2k", update, "DEFAULT")},
        });
    });
    EXPECT_EQ(c[0], 5);
}

// Products of bytes are small below 262144 multiplications, and show their options as C programs give them, also to Fortran programs.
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
    EXPECT_EQ(log(27, 133, 73), line("gemm_s8u8s32", "M=27, N=133, K=73, TransA=111, TransB=112, Threads=1", "SMALL"));
    EXPECT_EQ(log(64, 64, 64), line("gemm_s8u8s32", "M=64, N=64, K=64, TransA=111, TransB=112, Threads=1", "SINGLE_GENERAL"));
}

TEST(ByteCalls, WithoutMemoryOrAnArgumentNothingIsComputed)
{
    static std::int32_t y[] = {5, 5, 5, 5};
    static const std::int8_t offset = 0;
    const std::string failure = "BLAS: gemm malloc failed\n";
    without_memory([&] {
        expect({
            {[] { cblas_gemm_s8s8s32(by_columns, N, N, CblasOffsetFixed, 2, 2, 2, 0.5, a, 2, 0, b, 2, 0, 1, y, 2, y); },
                failure + line("gemm_s8s8s32", sizes(2, 2, 2, N, N), "SMALL")},
            {[] { cblas_gemm_s8s8s32_compute(by_columns, N, N, CblasOffsetFixed, 2, 2, 2, 0.5, a, 2, 0, b, 2, 0, 1, y, 2, y); }, failure},
        });
    });
    // Fortran programs must give every one.
    expect({{[] { gemm_s8s8s32_("N", "N", "F", &few, &few, &few, s_one, a, &few, &offset, b, &few, nullptr, s_one, y, &few, y); }, ""}});
    EXPECT_EQ(y[0], 5);
}

}  // namespace

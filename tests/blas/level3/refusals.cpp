// The arguments that the routines of level 3 refuse. Row by row, they are those of the transposed result.
#include "include/vblas.h"
#include "tests/blas/log.hpp"

namespace {

// Sizes of products: C is m x n, and has k steps. The leading dimensions are as small as they may be, and differ between routines.
struct Arguments {
    // Enumerations are kept as ints, so that one type of member pointer reaches every argument and
    // a value outside the enumeration can be stored.
    int layout = CblasColMajor, side = CblasLeft, uplo = CblasUpper, transa = CblasNoTrans, transb = CblasNoTrans, diag = CblasNonUnit;
    // The three sizes differ, so a leading dimension that is checked against the wrong one is
    // noticed.
    int m = 4, n = 6, k = 8, lda = 4, ldb = 4, ldc = 4;
};
using Argument = int Arguments::*;
constexpr Argument L = &Arguments::layout, S = &Arguments::side, U = &Arguments::uplo, TA = &Arguments::transa, TB = &Arguments::transb,
                   D = &Arguments::diag, M = &Arguments::m, N = &Arguments::n, K = &Arguments::k, LDA = &Arguments::lda,
                   LDB = &Arguments::ldb, LDC = &Arguments::ldc;
// Spoils one argument and leaves the others alone. A leading dimension only drops by one, so it
// becomes illegal only if the row of the table gives the smallest legal value: with m 4, an lda of
// 4 turns into 3. A larger value in the table would stay legal. 7 is no value of the CBLAS
// enumerations.
void make_wrong(Arguments& arguments, Argument argument)
{
    if (argument == M || argument == N || argument == K) arguments.*argument = -1;
    else if (argument == LDA || argument == LDB || argument == LDC) --(arguments.*argument);
    else arguments.*argument = 7;
}

struct Routine {
    // The blank at the end of longer names, such as "SGEMMPACK ", belongs to the name.
    std::string name;  // as the handler gets it
    std::function<void(const Arguments&)> call;
    // Each number is the argument's place in the Fortran list, where the layout doesn't count and
    // gets 0. Arguments that a call fixes, or that its routine doesn't have, are left out.
    std::vector<std::pair<Argument, int>> numbers;  // of the arguments that can be wrong
    // Rows that leave this out get the defaults, which are legal for a triangular or symmetric
    // matrix on the left, by columns: A is 4 x 4, and B and C are 4 x 6.
    Arguments arguments = {};
};

// Serves as a real 1 and as a complex one. Single precision complex routines get it too and read
// its bytes as floats, which does no harm here, as no test looks at the numbers computed.
const double one[] = {1, 0};
const float s_one[] = {1, 0};
// The legal call of each row really runs, so these must hold whole operands. The largest have 8 x
// 6 = 48 elements, which are 96 doubles when complex. Packed matrices are written to c as well.
double a[200], b[200], c[200];
// The same memory under other types, for routines whose parameters aren't void pointers.
float *const sa = reinterpret_cast<float*>(a), *const sb = reinterpret_cast<float*>(b), *const sc = reinterpret_cast<float*>(c);
__fp16 *const ha = reinterpret_cast<__fp16*>(a), *const hb = reinterpret_cast<__fp16*>(b), *const hc = reinterpret_cast<__fp16*>(c);

// In the calls below, every argument has its own name.
#define CALL(...)                                                                                   \
    [](const Arguments& arguments) {                                                                \
        const auto& [layout, side, uplo, transa, transb, diag, m, n, k, lda, ldb, ldc] = arguments; \
        __VA_ARGS__;                                                                                \
    }
// These macros use the names that CALL unpacks, so they work only inside it. The casts let a wrong
// value such as 7 through to the routine.
#define LAYOUT CBLAS_LAYOUT(layout)
#define TRANSA CBLAS_TRANSPOSE(transa)
#define TRANSB CBLAS_TRANSPOSE(transb)
#define GEMM LAYOUT, TRANSA, TRANSB, m, n, k
#define SIDE_AND_HALF LAYOUT, CBLAS_SIDE(side), CBLAS_UPLO(uplo)
// In the Fortran count this gives side 1, half 2, operation 3, diagonal 4, m 5 and n 6. After
// alpha and A, lda is 9, and after B, ldb is 11.
#define TRIANGLE SIDE_AND_HALF, TRANSA, CBLAS_DIAG(diag), m, n
#define UPDATE LAYOUT, CBLAS_UPLO(uplo), TRANSA, n, k

// The smallest leading dimensions of a product without transposition. By columns they are the rows
// of each matrix: m 4 for A, k 8 for B and m 4 for C. By rows they are the columns: k 8, n 6 and n
// 6.
const Arguments by_columns{.ldb = 8}, by_rows{.layout = CblasRowMajor, .lda = 8, .ldb = 6, .ldc = 6};

// By rows a product is counted as its transpose, with A and B as well as m and n trading places: n
// is 3, m is 4, ldb is 8 and lda is 10. Symmetric and triangular products swap only m and n in the
// count. Where both operands are transposed by rows, as in DGEMM, A is stored as k x m and B as n
// x k, so lda is 4 and ldb is 8.
const Routine routines[] = {
    {"SGEMM", CALL(cblas_sgemm(GEMM, 1, sa, lda, sb, ldb, 1, sc, ldc)),
        {{L, 0}, {TA, 1}, {TB, 2}, {M, 3}, {N, 4}, {K, 5}, {LDA, 8}, {LDB, 10}, {LDC, 13}}, by_columns},
    {"CGEMM", CALL(cblas_cgemm(GEMM, one, a, lda, b, ldb, one, c, ldc)),
        {{L, 0}, {TB, 1}, {TA, 2}, {N, 3}, {M, 4}, {K, 5}, {LDB, 8}, {LDA, 10}, {LDC, 13}}, by_rows},
    {"DGEMM", CALL(cblas_dgemm(LAYOUT, CblasTrans, CblasTrans, m, n, k, 1, a, lda, b, ldb, 1, c, ldc)),
        {{L, 0}, {N, 3}, {M, 4}, {K, 5}, {LDB, 8}, {LDA, 10}, {LDC, 13}}, {.layout = CblasRowMajor, .lda = 4, .ldb = 8, .ldc = 6}},
    {"ZGEMM", CALL(zgemm_("c", "t", &m, &n, &k, one, a, &lda, b, &ldb, one, c, &ldc)),
        {{M, 3}, {N, 4}, {K, 5}, {LDA, 8}, {LDB, 10}, {LDC, 13}}, {.lda = 8, .ldb = 6}},
    {"CGEMM3M ", CALL(cblas_cgemm3m(GEMM, one, a, lda, b, ldb, one, c, ldc)),
        {{L, 0}, {TB, 1}, {TA, 2}, {N, 3}, {M, 4}, {K, 5}, {LDB, 8}, {LDA, 10}, {LDC, 13}}, by_rows},

    // Products of 16-bit numbers have the name of their kind, whatever C is made of.
    {"HGEMM", CALL(cblas_hgemm(GEMM, 1, ha, lda, hb, ldb, 1, hc, ldc)),
        {{L, 0}, {TB, 1}, {TA, 2}, {N, 3}, {M, 4}, {K, 5}, {LDB, 8}, {LDA, 10}, {LDC, 13}}, by_rows},
    {"HGEMM", CALL(cblas_shgemm(GEMM, 1, ha, lda, hb, ldb, 1, sc, ldc)),
        {{L, 0}, {TA, 1}, {TB, 2}, {M, 3}, {N, 4}, {K, 5}, {LDA, 8}, {LDB, 10}, {LDC, 13}}, by_columns},
    {"BGEMM", CALL(cblas_sbgemm(GEMM, 1, a, lda, b, ldb, 1, sc, ldc)),
        {{L, 0}, {TB, 1}, {TA, 2}, {N, 3}, {M, 4}, {K, 5}, {LDB, 8}, {LDA, 10}, {LDC, 13}}, by_rows},
    {"CGEMM", CALL(cblas_chgemm(GEMM, one, a, lda, b, ldb, one, c, ldc)),
        {{L, 0}, {TA, 1}, {TB, 2}, {M, 3}, {N, 4}, {K, 5}, {LDA, 8}, {LDB, 10}, {LDC, 13}}, by_columns},
    {"CGEMM", CALL(cblas_csbgemm(GEMM, one, a, lda, b, ldb, one, c, ldc)),
        {{L, 0}, {TB, 1}, {TA, 2}, {N, 3}, {M, 4}, {K, 5}, {LDB, 8}, {LDA, 10}, {LDC, 13}}, by_rows},

    // The other size of a packed matrix doesn't matter.
    {"SGEMMPACK ", CALL(cblas_sgemm_pack(LAYOUT, CblasAMatrix, TRANSA, m, -1, k, 1, sa, lda, sc)),
        {{L, 0}, {TA, 1}, {M, 3}, {K, 5}, {LDA, 8}}, by_columns},
    {"DGEMMPACK ", CALL(cblas_dgemm_pack(LAYOUT, CblasAMatrix, CblasTrans, m, -1, k, 1, a, lda, c)), {{L, 0}, {M, 3}, {K, 5}, {LDA, 8}},
        {.lda = 8}},
    {"CGEMMPACK ", CALL(cblas_cgemm_pack(LAYOUT, CblasBMatrix, TRANSB, -1, n, k, 1, b, ldb, c)),
        {{L, 0}, {TB, 2}, {N, 4}, {K, 5}, {LDB, 10}}, by_columns},
    {"SBGEMMPACK ", CALL(cblas_sbgemm_pack(LAYOUT, CblasBMatrix, TRANSB, -1, n, k, 1, b, ldb, c)),
        {{L, 0}, {TB, 2}, {N, 4}, {K, 5}, {LDB, 10}}, by_rows},
    {"SGEMMCOMPUTE ", CALL(cblas_sgemm_compute(GEMM, 1, sa, lda, sb, ldb, 1, sc, ldc)),
        {{L, 0}, {TA, 1}, {TB, 2}, {M, 3}, {N, 4}, {K, 5}, {LDA, 8}, {LDB, 10}, {LDC, 13}}, by_columns},
    {"SBGEMMCOMPUTE ", CALL(cblas_sbgemm_compute(GEMM, 1, a, lda, b, ldb, 1, sc, ldc)),
        {{L, 0}, {TB, 1}, {TA, 2}, {N, 3}, {M, 4}, {K, 5}, {LDB, 8}, {LDA, 10}, {LDC, 13}}, by_rows},

    {"STRSM", CALL(cblas_strsm(TRIANGLE, 1, sa, lda, sb, ldb)),
        {{L, 0}, {S, 1}, {U, 2}, {TA, 3}, {D, 4}, {M, 5}, {N, 6}, {LDA, 9}, {LDB, 11}}},
    {"ZTRMM", CALL(cblas_ztrmm(TRIANGLE, one, a, lda, b, ldb)),
        {{L, 0}, {S, 1}, {U, 2}, {TA, 3}, {D, 4}, {N, 5}, {M, 6}, {LDA, 9}, {LDB, 11}}, {.layout = CblasRowMajor, .ldb = 6}},
    {"DTRMM", CALL(dtrmm_("r", "u", "n", "n", &m, &n, one, a, &lda, b, &ldb)), {{M, 5}, {N, 6}, {LDA, 9}, {LDB, 11}}, {.lda = 6}},

    {"SSYMM", CALL(cblas_ssymm(SIDE_AND_HALF, m, n, 1, sa, lda, sb, ldb, 1, sc, ldc)),
        {{L, 0}, {S, 1}, {U, 2}, {M, 3}, {N, 4}, {LDA, 7}, {LDB, 9}, {LDC, 12}}},
    {"ZHEMM", CALL(cblas_zhemm(SIDE_AND_HALF, m, n, one, a, lda, b, ldb, one, c, ldc)),
        {{L, 0}, {S, 1}, {U, 2}, {N, 3}, {M, 4}, {LDA, 7}, {LDB, 9}, {LDC, 12}}, {.layout = CblasRowMajor, .ldb = 6, .ldc = 6}},

    {"DSYRK", CALL(cblas_dsyrk(UPDATE, 1, a, lda, 1, c, ldc)), {{L, 0}, {U, 1}, {TA, 2}, {N, 3}, {K, 4}, {LDA, 7}, {LDC, 10}},
        {.layout = CblasRowMajor, .lda = 8, .ldc = 6}},
    {"ZHERK", CALL(zherk_("U", "C", &n, &k, one, a, &lda, one, c, &ldc)), {{N, 3}, {K, 4}, {LDA, 7}, {LDC, 10}}, {.lda = 8, .ldc = 6}},
    {"SSYR2K", CALL(cblas_ssyr2k(UPDATE, 1, sa, lda, sb, ldb, 1, sc, ldc)),
        {{L, 0}, {U, 1}, {TA, 2}, {N, 3}, {K, 4}, {LDA, 7}, {LDB, 9}, {LDC, 12}}, {.lda = 6, .ldb = 6, .ldc = 6}},
    {"ZHER2K", CALL(cblas_zher2k(UPDATE, one, a, lda, b, ldb, 1, c, ldc)),
        {{L, 0}, {U, 1}, {TA, 2}, {N, 3}, {K, 4}, {LDA, 7}, {LDB, 9}, {LDC, 12}}, {.lda = 6, .ldb = 6, .ldc = 6}},
};

TEST(Level3Refusals, TellTheFirstWrongArgument)
{
    for (const Routine& routine : routines) {
        SCOPED_TRACE(routine.name);
        expect_refusals(routine, routine.arguments, 2);
        // The unspoiled arguments must pass without a word. Otherwise a refusal above could come
        // from the row itself and not from the argument made wrong.
        EXPECT_EQ(log_of([&] { routine.call(routine.arguments); }, 0), "") << "nothing is wrong";
    }
}

// The text is the name, a bar and the number. Names of five letters have a blank before the bar,
// as in "SSYRK |2", and CSYR2K with six has none.
void expect_text(const std::string& text, const std::function<void()>& call) { EXPECT_EQ(log_of(call), text); }

// These values are legal in CBLAS or Fortran, but not for the routine at hand, so a check for
// known values alone would let them pass.
TEST(Level3Refusals, OperationsThatARoutineLacks)
{
    // As constants these can be used in lambdas that capture nothing. n has to be captured, since
    // Fortran routines take its address.
    constexpr auto columns = CblasColMajor;
    constexpr auto plain = CblasNoTrans, transpose = CblasTrans, adjoint = CblasConjTrans;
    constexpr auto upper = CblasUpper;
    const int n = 2;
    expect_text("CGEMMPACK |1\n", [] { cblas_cgemm_pack(columns, CblasAMatrix, adjoint, 2, 2, 2, 1, a, 2, b); });
    expect_text("ZGEMMCOMPUTE |2\n", [] { cblas_zgemm_compute(columns, plain, adjoint, 2, 2, 2, one, a, 2, b, 2, one, c, 2); });
    // A symmetric update knows no adjoint, and the Hermitian one in the next line no plain
    // transpose. The operation is number 2 in both, after the half.
    expect_text("CSYRK |2\n", [] { cblas_csyrk(columns, upper, adjoint, 2, 2, one, a, 2, one, c, 2); });
    expect_text("CHERK |2\n", [] { cblas_cherk(columns, upper, transpose, 2, 2, 1, a, 2, 1, c, 2); });
    // R isn't taken for N here, although the numbers are real.
    expect_text("SSYRK |2\n", [&] { ssyrk_("U", "R", &n, &n, s_one, sa, &n, s_one, sc, &n); });
    expect_text("CSYR2K|2\n", [&] { csyr2k_("U", "C", &n, &n, one, a, &n, b, &n, one, c, &n); });
}

// Each call has one unknown letter, and the number is its place among the letters.
TEST(Level3Refusals, UnknownLettersOfFortranPrograms)
{
    const int n = 2;
    expect_text("SGEMM |1\n", [&] { sgemm_("x", "n", &n, &n, &n, s_one, sa, &n, sb, &n, s_one, sc, &n); });
    expect_text("BGEMM |2\n", [&] { bgemm_("N", "X", &n, &n, &n, one, a, &n, b, &n, one, c, &n); });
    expect_text("CTRSM |3\n", [&] { ctrsm_("L", "U", "x", "N", &n, &n, one, a, &n, b, &n); });
    // The lower case l is taken as a side, since the refusal names argument 2 and not 1.
    expect_text("CHEMM |2\n", [&] { chemm_("l", "x", &n, &n, one, a, &n, b, &n, one, c, &n); });
}

// With m 0 a leading dimension must still be at least 1. In the first call lda and ldb are both 0,
// and the earlier one, 9, is told. In the second, 1 is enough for lda and ldb, so only ldc is
// refused.
TEST(Level3Refusals, EmptyMatricesHaveALeadingDimensionToo)
{
    expect_text("STRSM |9\n", [] { cblas_strsm(CblasColMajor, CblasLeft, CblasUpper, CblasNoTrans, CblasUnit, 0, 5, 1, sa, 0, sb, 0); });
    expect_text("SSYMM |12\n", [] { cblas_ssymm(CblasColMajor, CblasLeft, CblasUpper, 0, 5, 1, sa, 1, sb, 1, 1, sc, 0); });
}

// Missing pointers are looked for first, and then the call ends without a report, even if another
// argument would be refused. The products of bytes differ: they report a missing array by its
// number.
TEST(Level3Refusals, AMissingArgumentEndsACallBeforeAnythingIsWrong)
{
    constexpr auto columns = CblasColMajor;
    constexpr auto plain = CblasNoTrans, wrong = CBLAS_TRANSPOSE(7);
    const int n = 2;
    // The letter x alone would give "SGEMM |1", as in the test of unknown letters. The missing m
    // comes before it.
    expect_text("", [&] { sgemm_("x", "n", nullptr, &n, &n, s_one, sa, &n, sb, &n, s_one, sc, &n); });
    expect_text("", [&] { ctrsm_("L", "U", "x", "N", &n, &n, one, a, nullptr, b, &n); });
    expect_text("", [&] { csyr2k_("x", "x", nullptr, &n, one, a, &n, b, &n, one, c, &n); });
    // The missing scalar is beta, and it hides the wrong half, 7.
    expect_text("", [] { cblas_csyr2k(columns, CBLAS_UPLO(7), plain, 5, 3, one, a, 5, b, 5, nullptr, c, 5); });
    // Everything but A is legal here, and k is 2, so the operand would be needed.
    expect_text("", [] { cblas_dgemm_compute(columns, plain, plain, 2, 2, 2, 1, nullptr, 2, b, 2, 1, c, 2); });
    // What is packed must be either A or B.
    expect_text("", [] { cblas_sgemm_pack(CBLAS_LAYOUT(100), CBLAS_IDENTIFIER(153), wrong, -1, -1, -1, 1, sa, 0, sb); });
}

}  // namespace

// What the matrix-vector routines say about their calls: the argument that they refuse, and the line in the log. Much of it is
// irregular, and programs read it.
#include <climits>

#include "include/vblas.h"
#include "tests/blas/log.hpp"

namespace {

// The defaults make a valid call, and a test changes only what it is about. Layout and the other
// options are plain ints so that they can hold values outside their enumerations. CALL binds the
// members by position, so a new or moved member must be changed there too.
struct Arguments {
    int layout = CblasColMajor, trans = CblasNoTrans, uplo = CblasUpper, diag = CblasNonUnit, m = 3, n = 2, kl = 1, ku = 2, lda = 700,
        incx = 1, incy = 1;
};
using Argument = int Arguments::*;
// Pointers to members serve as keys: they tie a number in a report to the field that has to be
// spoilt to provoke it.
constexpr Argument L = &Arguments::layout, T = &Arguments::trans, U = &Arguments::uplo, D = &Arguments::diag, M = &Arguments::m,
                   N = &Arguments::n, KL = &Arguments::kl, KU = &Arguments::ku, LD = &Arguments::lda, X = &Arguments::incx,
                   Y = &Arguments::incy;

// What the log says of the algorithm, by the way in which a call ends. There may be no line.
constexpr const char *by_default = "DEFAULT", *single = "SINGLE_GENERAL", *multi = "MULTI_GENERAL", *no_line = nullptr;
// Each ending names the algorithm in its log line, or is null if no line is written. The defaults
// fit the plainest routines, so a table entry lists only its deviations.
struct Endings {
    const char *refused = by_default, *empty = by_default, *without_memory = by_default, *done = single;
    const char* items_if_empty = nullptr;  // in place of the usual ones
    bool line_before_refusal = false;      // and not after it
};

// Drops the prefix of C names and the underscore of Fortran ones: cblas_sger and sger_ both become
// SGER, zgemv_ becomes ZGEMV.
std::string name_of(const std::string& entry)  // cblas_sger is SGER
{
    std::string name = std::regex_replace(entry, std::regex("cblas_|_"), "");
    for (char& letter : name) letter = std::toupper(letter);
    return name;
}

struct Routine {
    std::string entry;
    // Copied into Arguments by the tests, since the defaults there are column-major. The Fortran
    // entries ignore it.
    CBLAS_LAYOUT layout;
    std::function<void(const Arguments&)> call;
    // Pairs a field with the number reported for it, in ascending order. Fortran entries leave out
    // the options, which their calls fix as letters.
    std::vector<std::pair<Argument, int>> numbers;  // of the arguments that can be wrong
    std::string items;                              // in the log, with =m and =n for sizes
    Endings endings = {};

    // Must stay after entry, from which it is made. The table never sets it.
    std::string name = name_of(entry);  // as the handler gets it
};

constexpr int largest = 700;
// Room for the largest case in double complex: a matrix of 700 x 700, and vectors of 700 elements
// at increment 2, which take 2 * 1399 = 2798 doubles. The real and single precision calls use the
// front part of the same memory.
double a[2 * largest * largest], x[4 * largest], y[4 * largest], one[] = {1, 0};
float *const sa = reinterpret_cast<float*>(a), *const sx = reinterpret_cast<float*>(x), *const sy = reinterpret_cast<float*>(y);
const float s_one[] = {1, 0};

constexpr auto by_rows = CblasRowMajor, by_columns = CblasColMajor;

// In the calls below, every argument has its own name.
#define CALL(...)                                                                           \
    [](const Arguments& arguments) {                                                        \
        const auto& [layout, trans, uplo, diag, m, n, kl, ku, lda, incx, incy] = arguments; \
        __VA_ARGS__;                                                                        \
    }
// The casts carry a value such as 99 through to the routine, which has to refuse it itself.
#define LAYOUT CBLAS_LAYOUT(layout)
#define TRANS CBLAS_TRANSPOSE(trans)
#define HALF LAYOUT, CBLAS_UPLO(uplo)
// Stands for the leading arguments that all triangular routines share, up to and including n.
#define TRIANGLE HALF, TRANS, CBLAS_DIAG(diag), n

// By rows, a matrix is handled as its transpose by columns. So M and N trade places, in the log as
// in the numbers, and so do KL and KU; no transposition is logged as TransA=1 and the upper half
// as Uplo=1. For a Hermitian matrix that half must be conjugated too, hence Uplo=3. In ger, her2
// and hpr2 by rows, x and y also trade their numbers, but in syr2 they keep them. Among the
// Fortran letters, "v" is logged as Uplo=2, "c" as TransA=2 and "r" as TransA=3.
const Routine routines[] = {
    {"cblas_sgemv", by_columns, CALL(cblas_sgemv(LAYOUT, TRANS, m, n, 1, sa, lda, sx, incx, 1, sy, incy)),
        {{L, 0}, {T, 1}, {M, 2}, {N, 3}, {LD, 6}, {X, 8}, {Y, 11}}, "M=m, N=n, TransA=0, Threads=1"},
    {"cblas_sgemv", by_rows, CALL(cblas_sgemv(LAYOUT, TRANS, m, n, 1, sa, lda, sx, incx, 1, sy, incy)),
        {{L, 0}, {T, 1}, {N, 2}, {M, 3}, {LD, 6}, {X, 8}, {Y, 11}}, "M=n, N=m, TransA=1, Threads=1"},
    {"zgemv_", by_columns, CALL(zgemv_("c", &m, &n, one, a, &lda, x, &incx, one, y, &incy)), {{M, 2}, {N, 3}, {LD, 6}, {X, 8}, {Y, 11}},
        "M=m, N=n, TransA=2, Threads=1"},
    {"cblas_cgbmv", by_columns, CALL(cblas_cgbmv(LAYOUT, TRANS, m, n, kl, ku, one, a, lda, x, incx, one, y, incy)),
        {{L, 0}, {T, 1}, {M, 2}, {N, 3}, {KL, 4}, {KU, 5}, {LD, 8}, {X, 10}, {Y, 13}}, "M=m, N=n, KL=1, KU=2, TransA=0, Threads=1"},
    {"cblas_dgbmv", by_rows, CALL(cblas_dgbmv(LAYOUT, TRANS, m, n, kl, ku, 1, a, lda, x, incx, 1, y, incy)),
        {{L, 0}, {T, 1}, {N, 2}, {M, 3}, {KU, 4}, {KL, 5}, {LD, 8}, {X, 10}, {Y, 13}}, "M=n, N=m, KL=2, KU=1, TransA=1, Threads=1"},
    {"cblas_sger", by_columns, CALL(cblas_sger(LAYOUT, m, n, 1, sx, incx, sy, incy, sa, lda)),
        {{L, 0}, {M, 1}, {N, 2}, {X, 5}, {Y, 7}, {LD, 9}}, "M=m, N=n, Threads=1", {.done = multi}},
    {"cblas_zgerc", by_rows, CALL(cblas_zgerc(LAYOUT, m, n, one, x, incx, y, incy, a, lda)),
        {{L, 0}, {N, 1}, {M, 2}, {Y, 5}, {X, 7}, {LD, 9}}, "M=n, N=m, Threads=1", {.done = multi}},

    {"cblas_ssymv", by_rows, CALL(cblas_ssymv(HALF, n, 1, sa, lda, sx, incx, 1, sy, incy)),
        {{L, 0}, {U, 1}, {N, 2}, {LD, 5}, {X, 7}, {Y, 10}}, "N=n, Uplo=1, Threads=1"},
    {"cblas_chemv", by_rows, CALL(cblas_chemv(HALF, n, one, a, lda, x, incx, one, y, incy)),
        {{L, 0}, {U, 1}, {N, 2}, {LD, 5}, {X, 7}, {Y, 10}}, "N=n, Uplo=3, Threads=1"},
    {"cblas_ssbmv", by_columns, CALL(cblas_ssbmv(HALF, n, kl, 1, sa, lda, sx, incx, 1, sy, incy)),
        {{L, 0}, {U, 1}, {N, 2}, {KL, 3}, {LD, 6}, {X, 8}, {Y, 11}}, "N=n, K=1, Uplo=0, Threads=1",
        {.refused = no_line, .empty = single, .without_memory = single}},
    {"chbmv_", by_columns, CALL(chbmv_("v", &n, &kl, one, a, &lda, x, &incx, one, y, &incy)), {{N, 2}, {KL, 3}, {LD, 6}, {X, 8}, {Y, 11}},
        "N=n, K=1, Uplo=2, Threads=1", {.refused = single, .empty = single, .without_memory = single}},
    {"cblas_sspmv", by_columns, CALL(cblas_sspmv(HALF, n, 1, sa, sx, incx, 1, sy, incy)), {{L, 0}, {U, 1}, {N, 2}, {X, 6}, {Y, 9}},
        "N=n, Uplo=0, Threads=1", {.without_memory = no_line}},
    {"cblas_zhpmv", by_columns, CALL(cblas_zhpmv(HALF, n, one, a, x, incx, one, y, incy)), {{L, 0}, {U, 1}, {N, 2}, {X, 6}, {Y, 9}},
        "N=n, Uplo=0, Threads=1"},

    {"ssyr_", by_columns, CALL(ssyr_("L", &n, s_one, sx, &incx, sa, &lda)), {{N, 2}, {X, 5}, {LD, 7}}, "N=n, Uplo=1, Threads=1",
        {.done = by_default}},
    {"cblas_cher", by_columns, CALL(cblas_cher(HALF, n, 1, x, incx, a, lda)), {{L, 0}, {U, 1}, {N, 2}, {X, 5}, {LD, 7}},
        "N=n, Uplo=0, Threads=1"},
    {"cblas_dspr", by_columns, CALL(cblas_dspr(HALF, n, 1, x, incx, a)), {{L, 0}, {U, 1}, {N, 2}, {X, 5}}, "N=n, Uplo=0, Threads=1"},
    {"cblas_zhpr", by_rows, CALL(cblas_zhpr(HALF, n, 1, x, incx, a)), {{L, 0}, {U, 1}, {N, 2}, {X, 5}}, "N=n, Uplo=3, Threads=1"},
    {"cblas_dsyr2", by_rows, CALL(cblas_dsyr2(HALF, n, 1, x, incx, y, incy, a, lda)), {{L, 0}, {U, 1}, {N, 2}, {X, 5}, {Y, 7}, {LD, 9}},
        "N=n, Uplo=1, Threads=1"},
    {"cblas_zher2", by_columns, CALL(cblas_zher2(HALF, n, one, x, incx, y, incy, a, lda)),
        {{L, 0}, {U, 1}, {N, 2}, {X, 5}, {Y, 7}, {LD, 9}}, "N=n, Uplo=0, Threads=1", {.without_memory = no_line}},
    {"cblas_zher2", by_rows, CALL(cblas_zher2(HALF, n, one, x, incx, y, incy, a, lda)), {{L, 0}, {U, 1}, {N, 2}, {Y, 5}, {X, 7}, {LD, 9}},
        "N=n, Uplo=3, Threads=1", {.without_memory = no_line}},
    {"cblas_sspr2", by_columns, CALL(cblas_sspr2(HALF, n, 1, sx, incx, sy, incy, sa)), {{L, 0}, {U, 1}, {N, 2}, {X, 5}, {Y, 7}},
        "N=n, Uplo=0, Threads=1"},
    {"cblas_chpr2", by_rows, CALL(cblas_chpr2(HALF, n, one, x, incx, y, incy, a)), {{L, 0}, {U, 1}, {N, 2}, {Y, 5}, {X, 7}},
        "N=n, Uplo=3, Threads=1"},

    {"cblas_strmv", by_rows, CALL(cblas_strmv(TRIANGLE, sa, lda, sx, incx)), {{L, 0}, {U, 1}, {T, 2}, {D, 3}, {N, 4}, {LD, 6}, {X, 8}},
        "N=n, Diag=1, Uplo=1, Threads=1",
        {.refused = no_line, .empty = single, .without_memory = single, .items_if_empty = "N=n, TransA=1, Diag=1, Uplo=1, Threads=1"}},
    {"cblas_ctbmv", by_columns, CALL(cblas_ctbmv(TRIANGLE, kl, a, lda, x, incx)),
        {{L, 0}, {U, 1}, {T, 2}, {D, 3}, {N, 4}, {KL, 5}, {LD, 7}, {X, 9}}, "N=n, K=1, Diag=1, TransA=0, Uplo=0, Threads=1",
        {.line_before_refusal = true}},
    {"cblas_ztpmv", by_rows, CALL(cblas_ztpmv(TRIANGLE, a, x, incx)), {{L, 0}, {U, 1}, {T, 2}, {D, 3}, {N, 4}, {X, 7}},
        "N=n, Diag=1, TransA=1, Uplo=1, Threads=1", {.refused = no_line}},
    {"cblas_strsv", by_columns, CALL(cblas_strsv(TRIANGLE, sa, lda, sx, incx)), {{L, 0}, {U, 1}, {T, 2}, {D, 3}, {N, 4}, {LD, 6}, {X, 8}},
        "N=n, Trans=0, Diag=1, Uplo=0, Threads=1", {.refused = no_line, .without_memory = no_line, .done = by_default}},
    {"stbsv_", by_columns, CALL(stbsv_("U", "R", "u", &n, &kl, sa, &lda, sx, &incx)), {{N, 4}, {KL, 5}, {LD, 7}, {X, 9}},
        "N=n, K=1, Diag=0, TransA=0, Uplo=0", {.refused = no_line, .done = by_default}},
    {"ctpsv_", by_columns, CALL(ctpsv_("l", "r", "n", &n, a, x, &incx)), {{N, 4}, {X, 7}}, "N=n, TransA=3, Diag=1, Uplo=1, Threads=1",
        {.refused = no_line, .done = by_default}},
};

// Each value is wrong beside the default sizes: 99 is no option, -1 no size, 0 no increment. A
// leading dimension of 1 is too small only because the matrix is 3 x 2 and a band has at least 2
// rows; with n = 1 it could be valid.
void make_wrong(Arguments& arguments, Argument argument)
{
    if (argument == L || argument == T || argument == U || argument == D) arguments.*argument = 99;
    else if (argument == LD) arguments.*argument = 1;
    else if (argument == X || argument == Y) arguments.*argument = 0;
    else arguments.*argument = -1;
}

TEST(Level2Calls, TheFirstWrongArgumentIsReported)
{
    for (const Routine& routine : routines) {
        SCOPED_TRACE(routine.entry);
        expect_refusals(routine, Arguments{.layout = routine.layout}, 0);
    }
}

// Gives -1 if the routine has no such argument or its call fixes it; real numbers start at 0.
int number_of(const Routine& routine, Argument argument)
{
    for (const auto& [any, number] : routine.numbers)
        if (any == argument) return number;
    return -1;
}

TEST(Level2Calls, ABandWiderThanAnyMemoryNeedsALargerLeadingDimension)
{
    for (const Routine& routine : routines) {
        if (number_of(routine, KL) < 0) continue;
        // kl is valid in itself, but a band needs at least kl + 1 rows, which no int can hold
        // here. A sum that wrapped round to a negative number would let the leading dimension of
        // 700 pass, so the report must name that one.
        const Arguments arguments = {.layout = routine.layout, .kl = INT_MAX};
        EXPECT_EQ(log_of([&] { routine.call(arguments); }, 0), report(routine.name, number_of(routine, LD))) << routine.entry;
    }
}

// The line in the log, if there is one, of an m x n matrix.
std::string line_of(const Routine& routine, const char* algorithm, std::string items, int m, int n)
{
    // An empty text stands for a missing line, so callers can join and compare it like any other.
    if (!algorithm) return "";
    // Only the small letters after the equals sign are replaced. For a 3 x 2 matrix, "M=n, N=m"
    // becomes "M=2, N=3", and keys such as TransA stay untouched.
    items = std::regex_replace(items, std::regex("=m"), "=" + std::to_string(m));
    items = std::regex_replace(items, std::regex("=n"), "=" + std::to_string(n));
    return line(routine.entry, items, algorithm);
}

TEST(Level2Calls, EveryEndingHasItsLine)
{
    for (const Routine& routine : routines) {
        const Endings& endings = routine.endings;
        // Each case gives only its sizes and increments; the layout always comes from the table,
        // so a case can't set it.
        const auto log = [&](Arguments arguments) {
            arguments.layout = routine.layout;
            return log_of([&] { routine.call(arguments); });
        };
        // m and n differ, so a line with the two exchanged would fail.
        EXPECT_EQ(log({.m = 3, .n = 2}), line_of(routine, endings.done, routine.items, 3, 2));
        const std::string items_if_empty = endings.items_if_empty ? endings.items_if_empty : routine.items;
        // n = 0 makes every routine's matrix empty, including those that have no m.
        EXPECT_EQ(log({.m = 1, .n = 0}), line_of(routine, endings.empty, items_if_empty, 1, 0));

        // incx is the argument to spoil because every routine in the table has one.
        const std::string refusal = report(routine.name, number_of(routine, X)),
                          line = line_of(routine, endings.refused, routine.items, 3, 2);
        // Normally the report comes first and the log line after it. If the routine writes no line
        // on refusal, the order makes no difference.
        EXPECT_EQ(log({.m = 3, .n = 2, .incx = 0}), endings.line_before_refusal ? line + refusal : refusal + line);
        without_memory([&] {
            // One less than m, to tell the two apart in the line, while the leading dimension of
            // 700 still suffices for either layout.
            constexpr int m = largest, n = largest - 1;
            // Large sizes with increments of 2 make every routine ask for memory. Its failure is
            // reported before the line, even by the routine that logs ahead of a refusal.
            EXPECT_EQ(log({.m = m, .n = n, .incx = 2, .incy = 2}),
                report(routine.name, no_memory) + line_of(routine, endings.without_memory, routine.items, m, n));
        });
    }
}

TEST(Level2Calls, WithoutMemoryOnlyBetaIsApplied)
{
    // beta is 3, so 15 shows that y was scaled once and that nothing of the product was added.
    y[0] = 5;
    without_memory([] { kit::capture([] { cblas_dgemv(CblasColMajor, CblasNoTrans, largest, largest, 1, a, largest, x, 2, 3, y, 2); }); });
    EXPECT_EQ(y[0], 15);
}

TEST(Level2Calls, CallsWithoutAnArgument)
{
    const int n = 2, wrong = -1, step = 1;
    // The missing alpha ends the call before the sizes are checked: m = -1 is neither reported nor
    // logged.
    EXPECT_EQ(log_of([&] { sgemv_("N", &wrong, &n, nullptr, sa, &n, sx, &step, s_one, sy, &step); }), "");
    EXPECT_EQ(log_of([&] { zgeru_(&wrong, &n, nullptr, x, &step, y, &step, a, &n); }), "");
    EXPECT_EQ(
        log_of([&] { chemv_("U", &n, one, nullptr, &n, x, &step, one, y, &step); }), line("chemv_", "N=2, Uplo=0, Threads=1", "DEFAULT"));
    // First beta is missing, then alpha. Both end with the ordinary line and without a report.
    for (const double* const alpha : {one, static_cast<double*>(nullptr)})
        EXPECT_EQ(log_of([&] { cblas_zhpmv(CblasColMajor, CblasUpper, 2, alpha, a, x, 1, alpha ? nullptr : one, y, 1); }),
            line("cblas_zhpmv", "N=2, Uplo=0, Threads=1", "DEFAULT"));
    // A missing vector also comes before the check of n, so -1 goes unmentioned.
    EXPECT_EQ(log_of([&] { cblas_ssyr(CblasColMajor, CblasUpper, -1, 1, nullptr, 1, sa, 2); }), "");
    EXPECT_EQ(log_of([&] { cblas_zgemv(CblasColMajor, CblasNoTrans, -1, 2, nullptr, a, 2, x, 1, one, y, 1); }), "");
    // Without alpha, her2 says nothing of its other arguments, unlike hpr2.
    EXPECT_EQ(log_of([&] { cblas_cher2(CblasColMajor, CblasUpper, -1, nullptr, x, 1, y, 1, a, 2); }),
        line("cblas_cher2", "N=-1, Uplo=0, Threads=1", "DEFAULT"));
    // Here n is still checked: its number 2 is reported, and the line follows with N=-1.
    EXPECT_EQ(log_of([&] { cblas_chpr2(CblasColMajor, CblasUpper, -1, nullptr, x, 1, y, 1, a); }),
        "CHPR2 |2\n" + line("cblas_chpr2", "N=-1, Uplo=0, Threads=1", "DEFAULT"));
}

TEST(Level2Calls, FewEquationsInDoublePrecisionNeedNoMemory)
{
    // The two sides of the limit: 89 equations are still solved by the small algorithm, 90 are
    // not. In single precision there is no such case in the table, where strsv logs DEFAULT even
    // for n = 2. The unit diagonal is logged as Diag=0.
    for (const int n : {89, 90})
        EXPECT_EQ(log_of([&] { cblas_dtrsv(CblasColMajor, CblasUpper, CblasNoTrans, CblasUnit, n, a, n, x, 1); }),
            line("cblas_dtrsv", "N=" + std::to_string(n) + ", Trans=0, Diag=0, Uplo=0, Threads=1", n < 90 ? "SMALL" : "DEFAULT"));
}

}  // namespace

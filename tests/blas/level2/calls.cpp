// What the matrix-vector routines say about their calls: the argument that they refuse, and the line in the log. Much of it is
// irregular, and programs read it.
#include <climits>

#include "include/vblas.h"
#include "tests/blas/log.hpp"

// A program's own handler. It writes where the log is written, so that the order of the two can be seen.
int xerbla_(const char* routine, const int* parameter, size_t length)
{
    std::fprintf(stderr, "%s|%d %d\n", routine, *parameter, int(length));
    return 0;
}

namespace {

struct Arguments {
    int layout = 102, trans = 111, uplo = 121, diag = 131, m = 3, n = 2, kl = 1, ku = 2, lda = 700, incx = 1, incy = 1;
};
using Argument = int Arguments::*;
constexpr Argument T = &Arguments::trans, U = &Arguments::uplo, D = &Arguments::diag, M = &Arguments::m, N = &Arguments::n,
                   KL = &Arguments::kl, KU = &Arguments::ku, LD = &Arguments::lda, X = &Arguments::incx, Y = &Arguments::incy;

struct Routine {
    const char *entry, *name;
    std::function<void(const Arguments&)> call;
    std::vector<std::pair<Argument, int>> numbers;  // of the arguments that can be wrong
    const char* items;                              // in the log for m = 3 and n = 2
    const char* endings;  // D(EFAULT), S(INGLE_GENERAL), M(ULTI_GENERAL), - (no line): refused, nothing to do, no memory, done
    int layout = 102;
};

constexpr int largest = 700;
double a[2 * largest * largest], x[4 * largest], y[4 * largest], one[] = {1, 0};
float *const sa = reinterpret_cast<float*>(a), *const sx = reinterpret_cast<float*>(x), *const sy = reinterpret_cast<float*>(y);
const float s_one[] = {1, 0};

#define CALL(...) [](const Arguments& c) { __VA_ARGS__; }
#define LAYOUT CBLAS_LAYOUT(c.layout)
#define TRANS CBLAS_TRANSPOSE(c.trans)
#define HALF LAYOUT, CBLAS_UPLO(c.uplo)
#define TRIANGLE HALF, TRANS, CBLAS_DIAG(c.diag), c.n

const Routine routines[] = {
    {"cblas_sgemv", "SGEMV ", CALL(cblas_sgemv(LAYOUT, TRANS, c.m, c.n, 1, sa, c.lda, sx, c.incx, 1, sy, c.incy)),
        {{T, 1}, {M, 2}, {N, 3}, {LD, 6}, {X, 8}, {Y, 11}}, "M=3, N=2, TransA=0, Threads=1", "DDDS"},
    {"cblas_sgemv", "SGEMV ", CALL(cblas_sgemv(LAYOUT, TRANS, c.m, c.n, 1, sa, c.lda, sx, c.incx, 1, sy, c.incy)),
        {{T, 1}, {N, 2}, {M, 3}, {LD, 6}, {X, 8}, {Y, 11}}, "M=2, N=3, TransA=1, Threads=1", "DDDS", 101},
    {"zgemv_", "ZGEMV ", CALL(zgemv_("c", &c.m, &c.n, one, a, &c.lda, x, &c.incx, one, y, &c.incy)),
        {{M, 2}, {N, 3}, {LD, 6}, {X, 8}, {Y, 11}}, "M=3, N=2, TransA=2, Threads=1", "DDDS"},
    {"cblas_cgbmv", "CGBMV ", CALL(cblas_cgbmv(LAYOUT, TRANS, c.m, c.n, c.kl, c.ku, one, a, c.lda, x, c.incx, one, y, c.incy)),
        {{T, 1}, {M, 2}, {N, 3}, {KL, 4}, {KU, 5}, {LD, 8}, {X, 10}, {Y, 13}}, "M=3, N=2, KL=1, KU=2, TransA=0, Threads=1", "DDDS"},
    {"cblas_dgbmv", "DGBMV ", CALL(cblas_dgbmv(LAYOUT, TRANS, c.m, c.n, c.kl, c.ku, 1, a, c.lda, x, c.incx, 1, y, c.incy)),
        {{T, 1}, {N, 2}, {M, 3}, {KU, 4}, {KL, 5}, {LD, 8}, {X, 10}, {Y, 13}}, "M=2, N=3, KL=2, KU=1, TransA=1, Threads=1", "DDDS", 101},
    {"cblas_sger", "SGER  ", CALL(cblas_sger(LAYOUT, c.m, c.n, 1, sx, c.incx, sy, c.incy, sa, c.lda)),
        {{M, 1}, {N, 2}, {X, 5}, {Y, 7}, {LD, 9}}, "M=3, N=2, Threads=1", "DDDM"},
    {"cblas_zgerc", "ZGERC ", CALL(cblas_zgerc(LAYOUT, c.m, c.n, one, x, c.incx, y, c.incy, a, c.lda)),
        {{N, 1}, {M, 2}, {Y, 5}, {X, 7}, {LD, 9}}, "M=2, N=3, Threads=1", "DDDM", 101},

    {"cblas_ssymv", "SSYMV ", CALL(cblas_ssymv(HALF, c.n, 1, sa, c.lda, sx, c.incx, 1, sy, c.incy)),
        {{U, 1}, {N, 2}, {LD, 5}, {X, 7}, {Y, 10}}, "N=2, Uplo=1, Threads=1", "DDDS", 101},
    {"cblas_chemv", "CHEMV ", CALL(cblas_chemv(HALF, c.n, one, a, c.lda, x, c.incx, one, y, c.incy)),
        {{U, 1}, {N, 2}, {LD, 5}, {X, 7}, {Y, 10}}, "N=2, Uplo=3, Threads=1", "DDDS", 101},
    {"cblas_ssbmv", "SSBMV ", CALL(cblas_ssbmv(HALF, c.n, c.kl, 1, sa, c.lda, sx, c.incx, 1, sy, c.incy)),
        {{U, 1}, {N, 2}, {KL, 3}, {LD, 6}, {X, 8}, {Y, 11}}, "N=2, K=1, Uplo=0, Threads=1", "-SSS"},
    {"chbmv_", "CHBMV ", CALL(chbmv_("v", &c.n, &c.kl, one, a, &c.lda, x, &c.incx, one, y, &c.incy)),
        {{N, 2}, {KL, 3}, {LD, 6}, {X, 8}, {Y, 11}}, "N=2, K=1, Uplo=2, Threads=1", "SSSS"},
    {"cblas_sspmv", "SSPMV ", CALL(cblas_sspmv(HALF, c.n, 1, sa, sx, c.incx, 1, sy, c.incy)), {{U, 1}, {N, 2}, {X, 6}, {Y, 9}},
        "N=2, Uplo=0, Threads=1", "DD-S"},
    {"cblas_zhpmv", "ZHPMV ", CALL(cblas_zhpmv(HALF, c.n, one, a, x, c.incx, one, y, c.incy)), {{U, 1}, {N, 2}, {X, 6}, {Y, 9}},
        "N=2, Uplo=0, Threads=1", "DDDS"},

    {"ssyr_", "SSYR  ", CALL(ssyr_("L", &c.n, s_one, sx, &c.incx, sa, &c.lda)), {{N, 2}, {X, 5}, {LD, 7}}, "N=2, Uplo=1, Threads=1",
        "DDDD"},
    {"cblas_cher", "CHER  ", CALL(cblas_cher(HALF, c.n, 1, x, c.incx, a, c.lda)), {{U, 1}, {N, 2}, {X, 5}, {LD, 7}},
        "N=2, Uplo=0, Threads=1", "DDDS"},
    {"cblas_dspr", "DSPR  ", CALL(cblas_dspr(HALF, c.n, 1, x, c.incx, a)), {{U, 1}, {N, 2}, {X, 5}}, "N=2, Uplo=0, Threads=1", "DDDS"},
    {"cblas_zhpr", "ZHPR  ", CALL(cblas_zhpr(HALF, c.n, 1, x, c.incx, a)), {{U, 1}, {N, 2}, {X, 5}}, "N=2, Uplo=3, Threads=1", "DDDS", 101},
    {"cblas_dsyr2", "DSYR2 ", CALL(cblas_dsyr2(HALF, c.n, 1, x, c.incx, y, c.incy, a, c.lda)), {{U, 1}, {N, 2}, {X, 5}, {Y, 7}, {LD, 9}},
        "N=2, Uplo=1, Threads=1", "DDDS", 101},
    {"cblas_zher2", "ZHER2 ", CALL(cblas_zher2(HALF, c.n, one, x, c.incx, y, c.incy, a, c.lda)), {{U, 1}, {N, 2}, {X, 5}, {Y, 7}, {LD, 9}},
        "N=2, Uplo=0, Threads=1", "DD-S"},
    {"cblas_zher2", "ZHER2 ", CALL(cblas_zher2(HALF, c.n, one, x, c.incx, y, c.incy, a, c.lda)), {{U, 1}, {N, 2}, {Y, 5}, {X, 7}, {LD, 9}},
        "N=2, Uplo=3, Threads=1", "DD-S", 101},
    {"cblas_sspr2", "SSPR2 ", CALL(cblas_sspr2(HALF, c.n, 1, sx, c.incx, sy, c.incy, sa)), {{U, 1}, {N, 2}, {X, 5}, {Y, 7}},
        "N=2, Uplo=0, Threads=1", "DDDS"},
    {"cblas_chpr2", "CHPR2 ", CALL(cblas_chpr2(HALF, c.n, one, x, c.incx, y, c.incy, a)), {{U, 1}, {N, 2}, {Y, 5}, {X, 7}},
        "N=2, Uplo=3, Threads=1", "DDDS", 101},

    {"cblas_strmv", "STRMV ", CALL(cblas_strmv(TRIANGLE, sa, c.lda, sx, c.incx)), {{U, 1}, {T, 2}, {D, 3}, {N, 4}, {LD, 6}, {X, 8}},
        "N=2, Diag=1, Uplo=1, Threads=1", "-SSS", 101},
    {"cblas_ctbmv", "CTBMV ", CALL(cblas_ctbmv(TRIANGLE, c.kl, a, c.lda, x, c.incx)),
        {{U, 1}, {T, 2}, {D, 3}, {N, 4}, {KL, 5}, {LD, 7}, {X, 9}}, "N=2, K=1, Diag=1, TransA=0, Uplo=0, Threads=1", "dDDS"},
    {"cblas_ztpmv", "ZTPMV ", CALL(cblas_ztpmv(TRIANGLE, a, x, c.incx)), {{U, 1}, {T, 2}, {D, 3}, {N, 4}, {X, 7}},
        "N=2, Diag=1, TransA=1, Uplo=1, Threads=1", "-DDS", 101},
    {"cblas_strsv", "STRSV ", CALL(cblas_strsv(TRIANGLE, sa, c.lda, sx, c.incx)), {{U, 1}, {T, 2}, {D, 3}, {N, 4}, {LD, 6}, {X, 8}},
        "N=2, Trans=0, Diag=1, Uplo=0, Threads=1", "-D-D"},
    {"stbsv_", "STBSV ", CALL(stbsv_("U", "R", "u", &c.n, &c.kl, sa, &c.lda, sx, &c.incx)), {{N, 4}, {KL, 5}, {LD, 7}, {X, 9}},
        "N=2, K=1, Diag=0, TransA=0, Uplo=0", "-DDD"},
    {"ctpsv_", "CTPSV ", CALL(ctpsv_("l", "r", "n", &c.n, a, x, &c.incx)), {{N, 4}, {X, 7}}, "N=2, TransA=3, Diag=1, Uplo=1, Threads=1",
        "-DDD"},
};

void make_wrong(Arguments& arguments, Argument argument)
{
    const bool option = argument == T || argument == U || argument == D;
    arguments.*argument = option ? 99 : argument == LD ? 1 : argument == X || argument == Y ? 0 : -1;
}

TEST(Level2Calls, TheFirstWrongArgumentIsReported)
{
    for (const Routine& routine : routines) {
        const auto expect = [&](const Arguments& arguments, int number) {
            const std::string report = routine.name + std::string("|") + std::to_string(number) + " 6\n";
            EXPECT_EQ(kit::capture([&] { routine.call(arguments); }).err, report) << routine.entry;
        };
        Arguments wrong, wide;  // from some argument on all are wrong; a band wider than any memory
        wrong.layout = wide.layout = routine.layout;
        wide.kl = INT_MAX;
        for (auto i = routine.numbers.rbegin(); i != routine.numbers.rend(); ++i) {
            make_wrong(wrong, i->first);
            expect(wrong, i->second);
            if (i->first == LD && std::string(routine.entry).find("bmv") != std::string::npos) expect(wide, i->second);
        }
        wrong.layout = 99;
        if (std::string(routine.entry).find("cblas_") == 0) expect(wrong, 0);
    }
}

TEST(Level2Calls, EveryEndingHasItsLine)
{
    for (const Routine& routine : routines) {
        const std::string report = routine.name + std::string("|");
        const auto expect = [&](int ending, int n, int incx, const std::string& report) {
            Arguments arguments;
            arguments.layout = routine.layout, arguments.m = n + 1, arguments.n = n, arguments.incx = incx;
            if (incx == 2) arguments.incy = 2;
            const char letter = routine.endings[ending];
            const std::string algorithm = letter == 'S' ? "SINGLE_GENERAL" : letter == 'M' ? "MULTI_GENERAL" : "DEFAULT";
            std::string items = std::regex_replace(routine.items, std::regex("\\b(M|N)=2"), "$1=" + std::to_string(n));
            items = std::regex_replace(items, std::regex("\\b(M|N)=3"), "$1=" + std::to_string(n + 1));
            if (ending == 1) items = std::regex_replace(items, std::regex("^(N=0)(, Diag=1, Uplo=1)"), "$1, TransA=1$2");  // trmv
            const std::string text = letter == '-' ? "" : line(routine.entry, items, algorithm);
            EXPECT_EQ(log_of([&] { routine.call(arguments); }), letter == 'd' ? text + report : report + text);
        };
        int number = 0;
        for (const auto& [argument, position] : routine.numbers)
            if (argument == X) number = position;
        expect(0, 2, 0, report + std::to_string(number) + " 6\n");
        expect(1, 0, 1, "");
        expect(3, 2, 1, "");
        without_memory([&] { expect(2, largest - 1, 2, report + "19 6\n"); });
    }
}

TEST(Level2Calls, WithoutMemoryOnlyBetaIsApplied)
{
    y[0] = 5;
    without_memory([] { kit::capture([] { cblas_dgemv(CblasColMajor, CblasNoTrans, largest, largest, 1, a, largest, x, 2, 3, y, 2); }); });
    EXPECT_EQ(y[0], 15);
}

TEST(Level2Calls, CallsWithoutAnArgument)
{
    const int n = 2, wrong = -1, step = 1;
    EXPECT_EQ(log_of([&] { sgemv_("N", &wrong, &n, nullptr, sa, &n, sx, &step, s_one, sy, &step); }), "");
    EXPECT_EQ(log_of([&] { zgeru_(&wrong, &n, nullptr, x, &step, y, &step, a, &n); }), "");
    EXPECT_EQ(
        log_of([&] { chemv_("U", &n, one, nullptr, &n, x, &step, one, y, &step); }), line("chemv_", "N=2, Uplo=0, Threads=1", "DEFAULT"));
    for (const double* const alpha : {one, static_cast<double*>(nullptr)})
        EXPECT_EQ(log_of([&] { cblas_zhpmv(CblasColMajor, CblasUpper, 2, alpha, a, x, 1, alpha ? nullptr : one, y, 1); }),
            line("cblas_zhpmv", "N=2, Uplo=0, Threads=1", "DEFAULT"));
    EXPECT_EQ(log_of([&] { cblas_ssyr(CblasColMajor, CblasUpper, -1, 1, nullptr, 1, sa, 2); }), "");
    EXPECT_EQ(log_of([&] { cblas_zgemv(CblasColMajor, CblasNoTrans, -1, 2, nullptr, a, 2, x, 1, one, y, 1); }), "");
    // Without alpha, her2 says nothing of its other arguments, unlike hpr2.
    EXPECT_EQ(log_of([&] { cblas_cher2(CblasColMajor, CblasUpper, -1, nullptr, x, 1, y, 1, a, 2); }),
        line("cblas_cher2", "N=-1, Uplo=0, Threads=1", "DEFAULT"));
    EXPECT_EQ(log_of([&] { cblas_chpr2(CblasColMajor, CblasUpper, -1, nullptr, x, 1, y, 1, a); }),
        "CHPR2 |2 6\n" + line("cblas_chpr2", "N=-1, Uplo=0, Threads=1", "DEFAULT"));
}

TEST(Level2Calls, FewEquationsInDoublePrecisionNeedNoMemory)
{
    for (const int n : {89, 90})
        EXPECT_EQ(log_of([&] { cblas_dtrsv(CblasColMajor, CblasUpper, CblasNoTrans, CblasUnit, n, a, n, x, 1); }),
            line("cblas_dtrsv", "N=" + std::to_string(n) + ", Trans=0, Diag=0, Uplo=0, Threads=1", n < 90 ? "SMALL" : "DEFAULT"));
}

}  // namespace

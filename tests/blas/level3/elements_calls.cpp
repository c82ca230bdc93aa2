// What copies, sums, products and quotients of matrices say about wrong arguments.
#include "include/vblas.h"
#include "tests/blas/log.hpp"

namespace {

constexpr auto by_rows = CblasRowMajor, by_columns = CblasColMajor, unknown = CBLAS_LAYOUT(100);
constexpr auto N = CblasNoTrans, T = CblasTrans, wrong = CBLAS_TRANSPOSE(7);
const double one[] = {1, 0};
const int few = 2;
double a[50], b[50], c[50];
float *const sa = reinterpret_cast<float*>(a), *const sb = reinterpret_cast<float*>(b), *const sc = reinterpret_cast<float*>(c);

TEST(ElementsCalls, OneWrongArgumentIsReported)
{
    const std::pair<std::function<void()>, const char*> calls[] = {
        {[] { cblas_somatcopy(unknown, wrong, 0, 0, 1, sa, 0, sb, 0); }, "SOMATCOPY|1\n"},
        {[] { cblas_domatcopy(by_rows, wrong, 0, 0, 1, a, 0, b, 0); }, "DOMATCOPY|2\n"},
        {[] { cblas_simatcopy(by_rows, N, 0, 0, 1, sa, 0, 0); }, "SIMATCOPY|3\n"},
        {[] { cblas_zimatcopy(by_rows, N, 3, 0, one, a, 0, 0); }, "ZIMATCOPY|4\n"},
        {[] { cblas_comatcopy(by_columns, T, 3, 4, one, a, 2, b, 3); }, "COMATCOPY|7\n"},
        {[] { cblas_comatcopy(by_columns, T, 3, 4, one, a, 3, b, 3); }, "COMATCOPY|8\n"},
        {[] { cblas_dimatcopy(by_rows, T, 3, 4, 1, a, 4, 2); }, "DIMATCOPY|8\n"},
        {[] { somatcopy_("x", "N", &few, &few, sa, sa, &few, sb, &few); }, "SOMATCOPY|1\n"},

        {[] { cblas_simatadd(unknown, wrong, 0, 0, 0, sa, 0, sb, 0); }, "SIMATADD |1\n"},
        {[] { cblas_simatadd(by_columns, N, 3, 4, 1, sa, 2, sb, 3); }, "SIMATADD |7\n"},
        {[] { cblas_simatsub(by_columns, N, 0, 0, 0, sa, 0, sb, 0); }, "SIMATSUB |3\n"},
        {[] { cblas_dimatmul(by_columns, N, 3, 4, 1, a, 2, b, 2); }, "DIMATMUL |7\n"},
        {[] { cblas_cimatdiv(by_columns, N, 3, 4, one, a, 2, b, 2); }, "CIMATDIV |9\n"},
        {[] { cblas_cimatdiv(by_columns, T, 3, 4, one, a, 3, b, 3); }, "CIMATDIV |7\n"},

        {[] { cblas_somatadd(by_columns, N, wrong, 0, 0, 1, sa, 0, 1, sb, 0, sc, 0); }, "SOMATADD |3\n"},
        {[] { cblas_somatadd(by_columns, N, N, 0, 0, 1, sa, 0, 1, sb, 0, sc, 0); }, "SOMATADD |4\n"},
        {[] { cblas_somatadd(by_columns, N, N, 3, 0, 1, sa, 0, 1, sb, 0, sc, 0); }, "SOMATADD |5\n"},
        {[] { cblas_somatadd(by_columns, N, N, 3, 4, 1, sa, 2, 1, sb, 2, sc, 2); }, "SOMATADD |13\n"},
        {[] { cblas_zomatsub(by_rows, N, T, 3, 4, one, a, 3, one, b, 2, c, 4); }, "ZOMATSUB |11\n"},
        {[] { cblas_zomatsub(by_rows, N, T, 3, 4, one, a, 3, one, b, 3, c, 4); }, "ZOMATSUB |8\n"},

        {[] { cblas_domatmul(by_columns, N, N, 3, 4, 1, a, 2, b, 2, c, 2); }, "DOMATMUL |12\n"},
        {[] { cblas_domatdiv(by_columns, N, N, 3, 4, 1, a, 2, b, 2, c, 3); }, "DOMATDIV |10\n"},
        {[] { cblas_comatdiv(by_columns, N, N, 3, 4, one, a, 2, b, 2, c, 2); }, "COMATDIV |8\n"},
        {[] { cblas_chomatmul(by_columns, N, N, 3, 4, one, a, 3, b, 2, c, 2); }, "CHOMATMUL |10\n"},

        // What is missing ends a call before anything is wrong.
        {[] { cblas_somatcopy(unknown, N, 0, 0, 1, nullptr, 0, sb, 0); }, ""},
        {[] { cblas_comatadd(unknown, N, N, 0, 0, one, a, 0, nullptr, b, 0, c, 0); }, ""},
        {[] { somatadd_(nullptr, "N", "N", &few, &few, sa, sa, &few, sa, sb, &few, sc, &few); }, ""},
    };
    for (const auto& [call, report] : calls) EXPECT_EQ(log_of(call), report);
}

TEST(ElementsCalls, WithoutMemoryNothingIsCopied)
{
    a[1] = 5;
    without_memory([] {
        EXPECT_EQ(log_of([] { cblas_dimatcopy(by_columns, T, 2, 3, 2, a, 2, 3); }), "DIMATCOPY|19\n");
        EXPECT_EQ(a[1], 5);
        EXPECT_EQ(log_of([] { cblas_dimatcopy(by_columns, N, 2, 3, 2, a, 2, 2); }), "");  // needs none
        EXPECT_EQ(a[1], 10);
    });
}

}  // namespace

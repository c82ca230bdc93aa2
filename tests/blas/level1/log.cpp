// What the vector routines write about their calls. It follows no rule which of them writes what, but programs read these lines.
#include "tests/blas/log.hpp"
#include "include/vblas.h"

namespace {

// Many of the calls write to these shared operands, so values carry over from one table entry to
// the next and between repetitions of the same call. The test compares the log text alone, not the
// numbers. Two of the zrotg_ entries set d[0] first, because their line depends on it and zrotg_
// overwrites it.
float x[8] = {1, 2}, y[8] = {3, 4}, param[5] = {-2};
// As complex factors these are pairs with the real part first; sscal_ reads just the first number
// of `two`.
const float two[] = {2, 0}, one[] = {1, 0}, zero[] = {0, 0};
const int n = 3, none = 0, step = 1;
// Eight doubles are just enough for zrotg_: a, b and s take two each, from 0, 2 and 6, and the
// real c stands at 4.
double d[8];

struct Call {
    std::function<void()> make;
    const char* entry;
    const char* items;  // before "Threads"; null: no line at any level
    const char* algorithm;
};

// An empty vector is not treated alike: with n = 0 cblas_sdot writes no line, while cblas_sasum
// and scopy_ write theirs with N=0. A negative count is printed as it was passed.
const Call calls[] = {
    {[] { cblas_scopy(3, x, 1, y, 1); }, "cblas_scopy", "N=3, ", "SINGLE_GENERAL"},
    {[] { scopy_(&none, x, &step, y, &step); }, "scopy_", "N=0, ", "DEFAULT"},
    {[] { cblas_zswap(-3, d, 1, d, 1); }, "cblas_zswap", "N=-3, ", "DEFAULT"},
    {[] { scopy_(nullptr, x, &step, y, &step); }, "scopy_", nullptr, nullptr},
    {[] { cblas_sdot(3, x, 1, y, 1); }, "cblas_sdot", "N=3, ", "SINGLE_GENERAL"},
    {[] { cblas_sdot(0, x, 1, y, 1); }, "cblas_sdot", nullptr, nullptr},
    {[] { cdotu_(&n, x, &step, y, &step); }, "cdotu_", "N=3, ", "SINGLE_GENERAL"},
    {[] { cblas_cdotc_sub(3, x, 1, y, 1, d); }, "cblas_cdotc_sub", "N=3, ", "DEFAULT"},
    {[] { cblas_cdotc_sub(0, x, 1, y, 1, d); }, "cblas_cdotc_sub", nullptr, nullptr},
    {[] { cblas_sdsdot(0, 1, x, 1, y, 1); }, "cblas_sdsdot", "N=0, ", "DEFAULT"},
    {[] { cblas_sasum(0, x, 1); }, "cblas_sasum", "N=0, ", "DEFAULT"},
    {[] { cblas_scnrm2(2, x, 1); }, "cblas_scnrm2", "N=2, ", "SINGLE_GENERAL"},
    {[] { icamin_(&n, x, &step); }, "icamin_", "N=3, ", "SINGLE_GENERAL"},
    {[] { sscal_(&n, two, x, &step); }, "sscal_", "", "SINGLE_GENERAL"},
    {[] { cblas_dscal(3, 1, d, 1); }, "cblas_dscal", "", "DEFAULT"},
    {[] { cblas_csscal(3, 2, x, 1); }, "cblas_csscal", "N=3, ", "SINGLE_GENERAL"},
    {[] { cblas_cscal(3, one, x, 1); }, "cblas_cscal", "N=3, ", "DEFAULT"},
    {[] { cblas_cscal(3, nullptr, x, 1); }, "cblas_cscal", nullptr, nullptr},
    {[] { cblas_saxpy(3, 2, x, 1, y, 1); }, "cblas_saxpy", "N=3, ", "SINGLE_GENERAL"},
    {[] { cblas_saxpy(3, 2, x, 0, y, 0); }, "cblas_saxpy", "N=3, ", "DEFAULT"},
    {[] { cblas_caxpyc(3, two, x, 0, y, 0); }, "cblas_caxpyc", "N=3, ", "DEFAULT"},
    {[] { caxpy_(&n, nullptr, x, &step, y, &step); }, "caxpy_", "N=3, ", "DEFAULT"},
    {[] { cblas_saxpby(3, 2, x, 1, 2, y, 1); }, "cblas_saxpby", "N=3, ", "SINGLE_GENERAL"},
    {[] { cblas_caxpby(3, two, x, 1, two, y, 1); }, "cblas_caxpby", "", "SINGLE_GENERAL"},
    {[] { cblas_caxpby(3, zero, x, 1, one, y, 1); }, "cblas_caxpby", "", "DEFAULT"},
    {[] { cblas_srot(3, x, 1, y, 1, 1, 0); }, "cblas_srot", "N=3, ", "DEFAULT"},
    {[] { cblas_csrot(3, x, 1, y, 1, 1, 0); }, "cblas_csrot", "N=3, ", "SINGLE_GENERAL"},
    {[] { cblas_srotm(3, x, 1, y, 1, param); }, "cblas_srotm", "N=3, ", "SINGLE_GENERAL"},
    {[] { srotg_(x, x + 1, x + 2, x + 3); }, "srotg_", "", "DEFAULT"},
    {[] { cblas_srotmg(x, x + 1, x + 2, 1, y); }, "cblas_srotmg", "", "DEFAULT"},
    {[] { srotmg_(x, x + 1, x + 2, nullptr, y); }, "srotmg_", nullptr, nullptr},
    {[] { d[0] = 1, zrotg_(d, d + 2, d + 4, d + 6); }, "zrotg_", "", "SINGLE_GENERAL"},
    {[] { d[0] = d[1] = 0, zrotg_(d, d + 2, d + 4, d + 6); }, "zrotg_", "", "DEFAULT"},
    {[] { zrotg_(nullptr, d + 2, d + 4, d + 6); }, "zrotg_", "", "DEFAULT"},
    {[] { zrotg_(d, d + 2, d + 4, nullptr); }, "zrotg_", "", "DEFAULT"},
};

TEST(Level1Log, EveryCallWritesItsLine)
{
    for (const auto& [call, entry, items, algorithm] : calls) {
        // An empty `items` still means a line, one that lists just the threads; a null pointer
        // means none.
        const bool writes = items;
        EXPECT_EQ(log_of(call, 0), "");
        EXPECT_EQ(log_of(call, 1), writes ? short_line(entry) : "") << entry;
        // The text is joined only if `writes` holds, since a null `items` can't be added to a
        // string. For cblas_sdot with 3 elements it becomes "N=3, Threads=1".
        EXPECT_EQ(log_of(call, 2), writes ? line(entry, items + std::string("Threads=1"), algorithm) : "") << entry;
    }
}

}  // namespace

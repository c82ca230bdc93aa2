// The installed entry library in front of the real ones: a call of each family, with 3 and 4 in any type of number, and all names.
#include <dlfcn.h>

#include "dispatch/loader.hpp"
#include "dispatch/registry.hpp"
#include "include/vblas.h"
#include "include/vfft.h"
#include "tests/kit/kit.hpp"

namespace {

// With room for the imaginary part of a complex number.
template <class T> constexpr T one[] = {1, 0};
template <class T> constexpr T three[] = {3, 0};
template <class T> constexpr T four[] = {4, 0};
constexpr int n = 1;

void multiply_packed(double* c)
{
    std::vector<double> a(cblas_dgemm_pack_get_size(CblasAMatrix, n, n, n) / sizeof(double)), b = a;
    cblas_dgemm_pack(CblasColMajor, CblasAMatrix, CblasNoTrans, n, n, n, 1, three<double>, n, a.data());
    cblas_dgemm_pack(CblasColMajor, CblasBMatrix, CblasNoTrans, n, n, n, 1, four<double>, n, b.data());
    cblas_dgemm_compute(CblasColMajor, CblasNoTrans, CblasNoTrans, n, n, n, 1, a.data(), n, b.data(), n, 0, c, n);
}

// The sum of four threes is the first number of their spectrum.
void transform_halves(__fp16* c)
{
    __fp16 x[] = {3, 3, 3, 3};
    const arx_ffth_plan plan = arx_ffth_plan_dft_r2c_1d(4, x, reinterpret_cast<arx_ffth_complex*>(c), 0);
    arx_ffth_execute(plan);
    arx_ffth_destroy_plan(plan);
}

}  // namespace

TEST(Families, each_computes_in_its_library)
{
#define CALL(T, ...) \
#__VA_ARGS__, [] { \
        T c[8] = {}; \
        __VA_ARGS__; \
        return double(*c); \
    }
#define PLAIN CblasColMajor, CblasNoTrans, CblasNoTrans
#define BYTES PLAIN, CblasOffsetFixed, n, n, n, 1, three<int8_t>, n, 0, four<int8_t>, n, 0, 0, c, n, c + 1
    const struct {
        const char* text;
        double (*call)();
        double expected;
    } cases[] = {
        {CALL(__fp16, cblas_hgemm(PLAIN, n, n, n, 1, three<__fp16>, n, four<__fp16>, n, 0, c, n)), 12},
        {CALL(float, cblas_shgemm(PLAIN, n, n, n, 1, three<__fp16>, n, four<__fp16>, n, 0, c, n)), 12},
        {CALL(__fp16, cblas_chgemm(PLAIN, n, n, n, one<__fp16>, three<__fp16>, n, four<__fp16>, n, c, c, n)), 12},
        {CALL(float, cblas_cshgemm(PLAIN, n, n, n, one<float>, three<__fp16>, n, four<__fp16>, n, c, c, n)), 12},
        {CALL(float, cblas_cgemm3m(PLAIN, n, n, n, one<float>, three<float>, n, four<float>, n, c, c, n)), 12},
        {CALL(double, multiply_packed(c)), 12},
        {CALL(int32_t, cblas_gemm_s8s8s32(BYTES)), 12},
        {CALL(int32_t, cblas_gemm_s8u8s32(BYTES)), 12},
        {CALL(int32_t, cblas_gemm_u8s8s32(BYTES)), 12},
        {CALL(int32_t, cblas_gemm_u8u8s32(BYTES)), 12},
        {CALL(double, cblas_domatcopy(CblasColMajor, CblasTrans, n, n, 4, three<double>, n, c, n)), 12},
        {CALL(double, cblas_domatadd(PLAIN, n, n, 1, three<double>, n, 1, four<double>, n, c, n)), 7},
        {CALL(double, cblas_domatsub(PLAIN, n, n, 1, three<double>, n, 1, four<double>, n, c, n)), -1},
        {CALL(double, cblas_domatmul(PLAIN, n, n, 1, three<double>, n, four<double>, n, c, n)), 12},
        {CALL(double, cblas_domatdiv(PLAIN, n, n, 1, three<double>, n, four<double>, n, c, n)), 0.75},
        {CALL(double, cblas_dimatadd(CblasColMajor, CblasNoTrans, n, n, 4, three<double>, n, c, n)), 12},
        {CALL(double, daxpby_(&n, three<double>, four<double>, &n, one<double>, c, &n)), 12},
        {CALL(__fp16, transform_halves(c)), 12},
    };
    for (const auto& [text, call, expected] : cases) EXPECT_EQ(call(), expected) << text;
}

TEST(Families, know_all_their_routines_by_name)
{
    constexpr struct {
        const char* routine;
        int row;
        void* (*library)();
    } words[] = {
#define FAMILY(cache, slots, row, column, message) {nullptr, row, [] { return g_dlHandleInfoList[row][column]; }},
#define AT(slot)
#define ENTRY(name, kind) {#name, 0, nullptr},
#include "dispatch/entries.def"
    };
    const int transforms = getMathLibType("VFFT"), blas = getMathLibType("VBLAS");
    std::string unknown;
    auto family = words[0];
    for (const auto& word : words) {
        if (!word.routine) family = word;
        else if ((family.row == transforms || family.row == blas) && !(family.library() && dlsym(family.library(), word.routine)))
            unknown += word.routine + std::string(" ");
    }
    EXPECT_EQ(unknown, "BlasGetNumThreads_ BlasGetNumThreadsLocal_ ");  // the BLAS has these two for C only
}

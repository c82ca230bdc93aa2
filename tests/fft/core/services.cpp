// What the libraries offer beside transforms, and the functions for Fortran.
#include <cstdint>

#include "tests/fft/transforms.hpp"

extern "C" {
arx_fft_plan arx_fft_plan_dft_1d_(const int* n, void* in, void* out, const int* sign, const unsigned* flags);
arx_fft_plan arx_fft_plan_many_dft_(const int* rank, const int* n, const int* howmany, void* in, const int* inembed, const int* istride,
    const int* idist, void* out, const int* onembed, const int* ostride, const int* odist, const int* sign, const unsigned* flags);
void arx_fft_execute_(const arx_fft_plan* plan);
void arx_fft_execute_dft_(const arx_fft_plan* plan, void* in, void* out);
void arx_fft_destroy_plan_(const arx_fft_plan* plan);
void* arx_fft_malloc_(const std::int64_t* bytes);
void arx_fft_free_(void* block);
int arx_fft_init_threads_(void);
}

TEST(Services, TellTheVersion)
{
    VersionRecord record;
    std::memset(&record, 'x', sizeof record);
    EXPECT_EQ(VFFTGetVersion(&record), 1);
    EXPECT_STREQ(record.libraryName, "lumenar-arx-fft");
    EXPECT_EQ(std::string(record.buildNumber, 3), std::string("1\0x", 3));
    EXPECT_EQ(VFFTGetVersion(nullptr), 0);
    for (const char* version : {arx_fft_version, arx_fftf_version, arx_ffth_version}) EXPECT_STREQ(version, "fft version: 2.0.2.B001");
}

// Its threads sleep on after a transform.
TEST(Services, StayWhenAPluginIsUnloaded)
{
    const auto output = kit::run(kit::beside("plugin"), {kit::beside("../../../fft/libvfft_mpi.so")});
    EXPECT_EQ(output.out, "64\n64\n64\n") << output.status;
}

TEST(Services, GiveAlignedMemory)
{
    void* const block = arx_fftf_malloc(100);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 64, 0u);
    arx_fftf_free(block);
    arx_fftf_free(nullptr);
}

// Numbers and plans come by reference, arrays as they are.
TEST(Fortran, ReachesTheSameFunctions)
{
    const int one = 1, n = 8, two = 2, sign = -1;
    const unsigned flags = 0;
    const std::int64_t bytes = 2 * n * sizeof(arx_fft_complex);
    const auto x = static_cast<double*>(arx_fft_malloc_(&bytes)), y = static_cast<double*>(arx_fft_malloc_(&bytes));
    x[0] = 1, x[2 * n] = 3;
    const arx_fft_plan single = arx_fft_plan_dft_1d_(&n, x, y, &sign, &flags);
    const arx_fft_plan batch = arx_fft_plan_many_dft_(&one, &n, &two, x, nullptr, &one, &n, y, nullptr, &one, &n, &sign, &flags);
    ASSERT_TRUE(single && batch);
    arx_fft_execute_(&single);
    for (int k = 0; k < 2 * n; ++k) EXPECT_EQ(y[2 * k], k < n ? 1 : 0);
    arx_fft_execute_dft_(&batch, x, y);
    for (int k = 0; k < 2 * n; ++k) EXPECT_EQ(y[2 * k], k < n ? 1 : 3);
    arx_fft_destroy_plan_(&single);
    arx_fft_destroy_plan_(&batch);
    arx_fft_free_(x);
    arx_fft_free_(y);
    EXPECT_EQ(arx_fft_init_threads_(), 1);
}

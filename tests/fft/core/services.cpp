// What the libraries offer beside transforms.
#include <algorithm>
#include <cstdint>

#include "tests/fft/transforms.hpp"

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

// Its threads sleep on after a transform, and the one that has loaded it may end.
TEST(Services, StayWhenAPluginIsUnloaded)
{
    for (const char* first_thread : {"0", "1"}) {
        const auto output = kit::run(kit::beside("plugin"), {kit::beside("../../../fft/libvfft_mpi.so"), first_thread});
        EXPECT_EQ(output.out, "64\n64\n64\n") << output.status;
    }
}

TEST(Services, GiveAlignedMemoryFilledWithZeros)
{
    for (int repeat = 0; repeat < 2; ++repeat) {  // the second block may be the first one again
        auto* const block = static_cast<char*>(arx_fftf_malloc(100));
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 64, 0u);
        EXPECT_EQ(std::count(block, block + 100, 0), 100);
        std::memset(block, 1, 100);
        arx_fftf_free(block);
    }
    arx_fftf_free(nullptr);
}

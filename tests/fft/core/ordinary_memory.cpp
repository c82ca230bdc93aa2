// A library that was built without memkind says that it has no high-bandwidth memory, if it is asked for some, and takes ordinary memory.
#include <algorithm>

#include "fft/core/memory.hpp"
#include "tests/kit/kit.hpp"

TEST(OrdinaryMemory, TakesThePlaceOfHighBandwidthMemory)
{
    auto* const block = static_cast<char*>(VFFT::fft_internal_malloc(1000));
    ASSERT_TRUE(block);
    EXPECT_EQ(std::count(block, block + 1000, 0), 1000);
    VFFT::fft_internal_free(block);
}

TEST(OrdinaryMemory, IsAnnouncedOnceIfTheOtherWasAskedFor)
{
    const auto errors = [](const char* setting) {
        const auto self = kit::run(kit::beside("fft.ordinary_memory"), {"--gtest_filter=*Takes*"}, {setting});
        EXPECT_EQ(self.status, 0) << self.out;
        return self.err;
    };
    EXPECT_EQ(errors("ARX_FFT_USE_HBM=1"), "ARX_FFT_USE_HBM has no effect: this library was built without memkind\n");
    EXPECT_EQ(errors("ARX_FFT_USE_HBM=0"), "");
}

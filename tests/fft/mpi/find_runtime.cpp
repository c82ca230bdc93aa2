// The parallel runtime is loaded from its place beside the transforms, unless another user has put it there.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "fft/mpi/vupl.hpp"
#include "tests/kit/kit.hpp"

namespace fs = std::filesystem;

TEST(Runtime, OfAnotherOwnerIsNotLoaded)
{
    const fs::path folder = kit::beside("../../../../vupl"), library = folder / "gcc/release/lib/libvupl.so";
    fs::remove_all(folder);
    fs::create_directories(library.parent_path());
    fs::copy(kit::beside("../../../../../vupl/gcc/release/lib/libvupl.so"), library);
    EXPECT_TRUE(VFFT::fft_load_vupl());
    if (geteuid()) GTEST_SKIP() << "only root can make files of another owner";
    for (const fs::path& path : {folder, library}) {
        ASSERT_EQ(chown(path.c_str(), 1234, -1), 0);
        EXPECT_FALSE(VFFT::fft_load_vupl()) << path;
        ASSERT_EQ(chown(path.c_str(), 0, -1), 0);
    }
}

// The parallel runtime is loaded from its place beside the transforms, unless another user can have put it there.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "fft/mpi/vupl.hpp"
#include "tests/kit/kit.hpp"

namespace fs = std::filesystem;

TEST(Runtime, OfAnotherOwnerIsNotLoaded)
{
    const fs::path folder = kit::beside("../../../../vupl"), library = folder / "gcc/release/lib/libvupl.so";
    fs::remove_all(folder);
    fs::create_directories(library.parent_path());
    std::ofstream(library) << "no library";
    EXPECT_FALSE(VFFT::fft_load_vupl());
    fs::remove(library);
    fs::copy(kit::beside("../../../../../vupl/gcc/release/lib/libvupl.so"), library);
    EXPECT_TRUE(VFFT::fft_load_vupl());
    if (geteuid()) GTEST_SKIP() << "only root can make files of another owner";
    struct Case {
        uid_t transforms, runtime;
        bool loaded;
    };
    constexpr uid_t root = 0, user = 1234, nobody = 65534;
    const fs::path self = kit::beside("fft.mpi.runtime");
    for (const auto& [transforms, runtime, loaded] :
        {Case{root, user, false}, {user, user, true}, {user, root, true}, {nobody, nobody, false}, {nobody, root, true}})
        for (const fs::path& path : {folder, library}) {
            EXPECT_EQ(chown(self.c_str(), transforms, -1) | chown(path.c_str(), runtime, -1), 0);
            EXPECT_EQ(VFFT::fft_load_vupl() != nullptr, loaded) << path << " of " << runtime << " beside transforms of " << transforms;
            EXPECT_EQ(chown(self.c_str(), root, -1) | chown(path.c_str(), root, -1), 0);
        }
}

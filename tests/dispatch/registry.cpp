// The known libraries: look-ups, load order, which builds a processor gets, and the search for those that are there.
#include "dispatch/registry.hpp"

#include <filesystem>
#include <fstream>
#include <thread>

#include "dispatch/loader.hpp"
#include "dispatch/processor.hpp"
#include "tests/kit/kit.hpp"

namespace fs = std::filesystem;

TEST(Registry, every_library_is_opened_after_those_that_it_needs)
{
    const std::vector<std::string> order = {"libvm_l9.so", "libvm.so", "libvsvml.so", "libvvml.so", "libvspblas.so", "libvservice.so",
        "libvblas.so", "libvlapack_full.so", "libvlapack.so", "libvscalapack_full.so", "libvscalapack.so", "libvscasolver.so",
        "libvsolver.so", "libvconv.so", "libvfft.so", "libvfft_mpi.so", "libvfftf.so", "libvfftf_mpi.so", "libvffth.so", "libvffth_mpi.so",
        "libvipl_omp.so", "libvipl.so", "libvnpy.so", "libvvsl.so", "libves.so", "libpetsc.so", "libHYPRE.so"};
    InitMathLibLoadSqquence();
    std::vector<std::string> found;
    for (const auto& library : mathLibLoadingSequence) {
        found.push_back(library.libName);
        EXPECT_EQ(library.index, 0);
    }
    EXPECT_EQ(found, order);
    EXPECT_EQ(g_mathLibLoadingCount, 27);
}

TEST(Registry, look_ups)
{
    const struct {
        MathLibInfo library;
        int row, column;
    } cases[] = {{{"VFFT", "libvffth_mpi.so", 0}, 6, 5}, {{"VSOLVER", "libvscasolver.so", 0}, 3, 1}, {{"VEXTEND", "libHYPRE.so", 0}, 12, 1},
        {{"VSVML", "libvsvml.so", 0}, 0, 2}, {{"VSERVICE", "libvservice.so", 0}, 4, 0}, {{"VCONV", "libvconv.so", 0}, 5, 0},
        {{"VFFT", "libvfft", 0}, 6, 6}, {{"vblas", "libvblas.so", 0}, 13, 123}};
    for (const auto& [library, row, column] : cases) {
        EXPECT_EQ(getMathLibType(library.type), row) << library.type;
        EXPECT_EQ(GetLibNameIndex(&library), column) << library.libName;
    }
    for (int i = 0; i < known_libraries; ++i) EXPECT_EQ(GetLibIndex(mathLibs[i].libName), i);
    EXPECT_EQ(GetLibIndex("libm.so"), -1);
    EXPECT_FALSE(getExternSymbol(nullptr, "dgemm_"));
}

TEST(Registry, processors)
{
    const struct {
        std::uint64_t identification;
        int type;
        const char* directory;
    } cases[] = {{0x414fd0c1, 0, "neon"}, {0x461f0010, 3, "sve512"}, {0x411fd400, 1, "sve"}, {0x410fd490, 2, "sve"}, {0x410fd4f0, 4, "sve"},
        {0x481fd400, 0, "neon"}, {0x000f0510, 0, "neon"}};
    for (const auto& [identification, type, directory] : cases) {
        EXPECT_EQ(processor_type(identification), type) << std::hex << identification;
        EXPECT_STREQ(g_arxPathTbl[type], directory);
    }
}

// As while a package is updated: the last directories go before the search comes to them.
TEST(Registry, the_search_passes_over_directories_that_have_just_gone)
{
    std::string name = (fs::temp_directory_path() / "arxXXXXXX").string();
    const fs::path home = mkdtemp(name.data()), library = home / "libvblas.so";
    std::ofstream{library};
    for (int i = 0; i < 1000; ++i) fs::create_directory(home / std::to_string(i));
    std::vector<fs::path> directories;
    for (const auto& entry : fs::directory_iterator(home))
        if (entry.is_directory()) directories.push_back(entry.path());

    std::thread update([&] {
        while (!directories.empty()) fs::remove(directories.back()), directories.pop_back();
    });
    int count = 0;
    char** const paths = FindSoFiles(home.c_str(), &count);
    update.join();
    fs::remove_all(home);
    ASSERT_TRUE(paths);
    ASSERT_EQ(count, 1);
    EXPECT_EQ(*paths, library);
    std::free(*paths), std::free(paths);
}

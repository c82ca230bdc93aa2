// Start-up in installations of stand-in libraries: which of them are opened, by processor and by settings.
#include <dlfcn.h>
#include <fcntl.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "tests/dispatch/stand_in.hpp"
#include "tests/kit/kit.hpp"

namespace fs = std::filesystem;

namespace {

// An entry library with other libraries beside it, in a folder with a long name, a blank in it and a relative path.
class Installation
{
public:
    explicit Installation(const std::vector<std::string>& libraries)
    {
        std::string name = (fs::temp_directory_path() / ("100 %s" + std::string(200, 'a') + "XXXXXX")).string();
        home = fs::relative(mkdtemp(name.data()));
        for (const char* directory : {"noarch", "neon", "sve", "sve512", "matrix"}) fs::create_directory(home / directory);
        fs::create_symlink(fs::canonical(kit::beside("../../dispatch/libarx_rt.so.1")), home / "libarx_rt.so.1");
        for (const auto& library : libraries) {
            fs::create_directories((home / library).parent_path());
            fs::copy_file(kit::beside("libstand_in.so"), home / library);
        }
    }
    ~Installation() { fs::remove_all(home); }

    kit::Output start(std::vector<std::string> settings = {}) const
    {
        settings.push_back("LD_LIBRARY_PATH=" + home.string());
        return kit::run(kit::beside("probe"), {}, settings);
    }

    fs::path home;
};

// The lines of an output that tell of open libraries.
std::string opened(const kit::Output& output)
{
    std::string lines;
    std::istringstream out(output.out);
    for (std::string line; std::getline(out, line);)
        if (std::isdigit(line[0])) lines += line + "\n";
    return lines;
}

bool says(const kit::Output& output, const std::string& text) { return (output.out + output.err).find(text) != std::string::npos; }

}  // namespace

TEST(Start, the_setting_selects_among_the_builds_of_one_library)
{
    const Installation installation({"noarch/single/libvblas.so", "noarch/multi/libvblas.so", "noarch/single/libvspblas.so",
        "noarch/libvvsl.so.1", "noarch/libvm.so", "noarch/libHYPRE.so"});
    fs::rename(installation.home / "noarch", installation.home / "elsewhere");  // it may be a link
    fs::create_directory_symlink("elsewhere", installation.home / "noarch");
    const auto plain = installation.start();
    EXPECT_EQ(opened(plain), "1 0 noarch/single/libvspblas.so\n8 0 noarch/multi/libvblas.so\n");
    EXPECT_FALSE(says(plain, "errno"));
    EXPECT_EQ(opened(installation.start({"ARX_BLAS_TYPE=single", "VARX_SPBLAS_TYPE=multi"})), "8 0 noarch/single/libvblas.so\n");
}

TEST(Start, the_linear_algebra_libraries_come_as_a_pair)
{
    const std::vector<std::string> libraries = {
        "noarch/libvlapack.so", "noarch/libvlapack_full.so", "noarch/libvsolver.so", "noarch/libvservice.so", "noarch/libves.so"};
    EXPECT_EQ(opened(Installation(libraries).start()), "");
    EXPECT_EQ(opened(Installation({"noarch/libvlapack_full.so", "noarch/libvscalapack_full.so"}).start()),
        "2 2 noarch/libvlapack_full.so\n2 3 noarch/libvscalapack_full.so\n");
    auto pair = libraries;
    pair.push_back("noarch/deep/down/libvscalapack_full.so");
    EXPECT_EQ(opened(Installation(pair).start()),
        "2 2 noarch/libvlapack_full.so\n2 3 noarch/deep/down/libvscalapack_full.so\n"
        "3 0 noarch/libvsolver.so\n4 0 noarch/libvservice.so\n11 0 noarch/libves.so\n");
}

TEST(Start, settings_of_transforms_and_interpolation_are_exact_words)
{
    const Installation installation({"noarch/libvipl.so"});
    const auto plain = installation.start({"ARX_FFT_TYPE=MPI"}), mpi = installation.start({"ARX_FFT_TYPE=mpi", "ARX_IPL_TYPE=omp"});
    EXPECT_TRUE(says(plain, "g_vfftCustomizedType 0\ng_vfftfCustomizedType 2\ng_vffthCustomizedType 4\ng_viplCustomizedType 1\n"));
    EXPECT_TRUE(says(mpi, "g_vfftCustomizedType 1\ng_vfftfCustomizedType 3\ng_vffthCustomizedType 5\ng_viplCustomizedType 0\n"));
    EXPECT_TRUE(says(plain, "bilinear\nbicubic\n"));
    EXPECT_FALSE(says(mpi, "bilinear\n"));
}

TEST(Start, the_processor_selects_a_directory)
{
    if (!EMULATED) GTEST_SKIP() << "this machine has one processor";
    const Installation installation({"noarch/libvvsl.so", "neon/libvvsl.so", "sve/libvvsl.so", "sve512/libvvsl.so", "matrix/libvnpy.so"});
    const std::string neoverse_n2 = "QEMU_CPU=max,midr=0x410fd490", neoverse_v2 = "QEMU_CPU=max,midr=0x410fd4f0";
    EXPECT_EQ(opened(installation.start({"QEMU_CPU=neoverse-n1"})), "10 0 neon/libvvsl.so\n");
    for (const auto& neoverse : {neoverse_n2, neoverse_v2}) EXPECT_EQ(opened(installation.start({neoverse})), "10 0 sve/libvvsl.so\n");
    EXPECT_EQ(opened(installation.start({neoverse_n2 + ",sve=off"})), "10 0 neon/libvvsl.so\n");
    EXPECT_EQ(opened(installation.start({"QEMU_CPU=a64fx"})), "9 0 matrix/libvnpy.so\n10 0 sve512/libvvsl.so\n");
}

// As an interpreter does for its extensions.
TEST(Start, a_program_opens_and_closes_the_library_as_it_runs)
{
    const Installation installation({"noarch/single/libvblas.so", "noarch/multi/libvblas.so"});
    for (const std::string build : {"single", "multi"}) {
        const auto is_open = [&] {
            void* const blas = dlopen((installation.home / "noarch" / build / "libvblas.so").c_str(), RTLD_LAZY | RTLD_NOLOAD);
            return blas && !dlclose(blas);
        };
        setenv("ARX_BLAS_TYPE", build.c_str(), true);
        void* const library = dlopen((installation.home / "libarx_rt.so.1").c_str(), RTLD_LAZY | RTLD_LOCAL);
        ASSERT_TRUE(library) << dlerror();
        EXPECT_TRUE(is_open());
        EXPECT_STREQ(reinterpret_cast<Arrival (*)()>(dlsym(library, "dgemm_"))().routine, "dgemm_");
        dlclose(library);
        EXPECT_FALSE(is_open());
    }
    unsetenv("ARX_BLAS_TYPE");
}

TEST(Start, what_cannot_be_opened)
{
    const Installation installation({"noarch/libvvsl.so", "neon/libvvsl.so", "sve/libvvsl.so"});
    std::ofstream(installation.home / "noarch/libvnpy.so") << "no library";
    const auto broken = installation.start();
    EXPECT_TRUE(says(broken, "Error! loading library: " + installation.home.string() + "/noarch/libvnpy.so: ")) << broken.err;
    EXPECT_EQ(broken.status, 1);

    const fs::path directory = installation.home / "noarch";
    fs::remove_all(directory);
    for (const bool dangling : {false, true}) {
        if (dangling) fs::create_symlink("nowhere", directory);
        const auto incomplete = installation.start();
        EXPECT_EQ(incomplete.err, "Error opening directory: " + directory.string() + "\n");
        EXPECT_EQ(opened(incomplete), "");
        EXPECT_EQ(incomplete.status, 0);
    }
}

// As on a network file system, or while a package is being updated: here the path of a file is too long to examine it.
TEST(Start, a_file_that_cannot_be_examined_is_no_obstacle)
{
    std::string deep = "noarch";
    while (deep.size() < 3700) deep += "/" + std::string(100, 'd');
    const Installation installation({"noarch/multi/libvblas.so"});
    fs::create_directories(installation.home / deep);
    const int directory = open((installation.home / deep).c_str(), O_PATH),
              file = openat(directory, std::string(250, 'f').c_str(), O_CREAT, 0600);
    EXPECT_GE(file, 0);
    const auto output = installation.start();
    EXPECT_EQ(opened(output), "8 0 noarch/multi/libvblas.so\n") << output.err;
    close(file), close(directory);
}

// More files than any list was made for, with a path longer than any buffer.
TEST(Start, nothing_is_too_long_or_too_many)
{
    std::string deep = "noarch";
    while (deep.size() < 1100) deep += "/" + std::string(100, 'd');
    const Installation installation({deep + "/multi/libvblas.so"});
    for (int i = 0; i < 300; ++i) std::ofstream(installation.home / "noarch" / (std::to_string(i) + ".so"));
    EXPECT_EQ(opened(installation.start()), "8 0 " + deep + "/multi/libvblas.so\n");
}

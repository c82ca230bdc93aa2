// The installed entry library in front of the real libraries.
#include <csignal>

#include "tests/kit/kit.hpp"

namespace {

// In the environment of this program, which says where the libraries are.
kit::Output run(const std::string& program, const std::vector<std::string>& environment = {})
{
    return kit::run(kit::beside(program), {}, environment);
}

}  // namespace

TEST(Installed, a_program_behaves_as_if_it_were_linked_with_the_libraries_themselves)
{
    for (const std::string own : {"", "_own"}) {
        const auto expected = run("direct" + own), output = run("through_entry" + own);
        EXPECT_EQ(output.out, expected.out);
        EXPECT_EQ(output.err, "");
        EXPECT_EQ(output.status, 0);
        for (const char* text : {own.empty() ? "illegal value" : "my own report: DGEMM  5", "\n2016+0i\n"})
            EXPECT_NE(output.out.find(text), std::string::npos) << output.out;
    }
}

TEST(Installed, the_libraries_tell_what_a_processor_lacks_before_a_call_ends_the_program)
{
    if (!EMULATED) GTEST_SKIP() << "this machine has one processor";
    const auto output = run("through_entry", {"QEMU_CPU=neoverse-n1"});
    for (const char* library : {"libvblas.so", "libvfft_mpi.so", "libvfftf_mpi.so", "libvffth_mpi.so"})
        EXPECT_NE(output.err.find(std::string(library) + " can't compute here: "), std::string::npos) << output.err;
    EXPECT_EQ(output.status, 128 + SIGILL);
}

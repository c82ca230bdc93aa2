// The installed entry library in front of the real libraries.
#include "tests/kit/kit.hpp"

namespace {

kit::Output run(const std::string& program)
{
    return kit::run(kit::beside(program), {}, {"LD_LIBRARY_PATH=" LIBRARIES, "ARX_FFT_TYPE=mpi"});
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

#include "include/vblas.h"
#include "tests/kit/kit.hpp"

TEST(Report, NamesTheRoutineAndTheParameter)
{
    const int parameter = 8;
    EXPECT_EQ(kit::capture([&] { xerbla_("DGEMM ", &parameter, 7); }).out,
        " ** On entry to DGEMM  parameter number  8 had an illegal value\n");
}

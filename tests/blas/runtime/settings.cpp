#include "tests/kit/kit.hpp"

TEST(Settings, ComeFromTheEnvironment)
{
    const struct {
        std::vector<std::string> environment;
        std::string output;
    } cases[] = {
        {{}, "0 192x576x8160 312x216x4104 128x512x4096 144x208x4096"},
        {{"BLAS_VERBOSE=7", "SGEMM_P=48", "DGEMM_Q=48", "CGEMM_R=48", "ZGEMM_P= +48"}, "7 48x576x8160 312x48x4104 128x512x48 48x208x4096"},
        {{"BLAS_VERBOSE=-3", "DGEMM_P=0", "DGEMM_Q=-24", "DGEMM_R=abc", "SGEMM_P=48xyz", "ZGEMM_R=0000000008"},
            "-3 48x576x8160 312x216x4104 128x512x4096 144x208x4096"},
        {{"SGEMM_Q=600"},
            "The entered SGEMM_Q value is not a multiple of 48 ! The default SGEMM_Q value is used. \n"
            "0 192x576x8160 312x216x4104 128x512x4096 144x208x4096"},
        {{"ZGEMM_P=96", "ZGEMM_R=96000"},
            "ZGEMM P*Q*2*sizeof(Z) or Q*R*2*sizeof(Z) or P*R*2*sizeof(Z) byte size is greater than 37748736"
            " which means the crash when in large scale ! \nUse the default ZGEMM PQR value. \n"
            "0 192x576x8160 312x216x4104 128x512x4096 144x208x4096"},
        // The largest blocks that are allowed, and sizes whose product has more than 64 bits.
        {{"DGEMM_P=1536", "DGEMM_Q=1536", "DGEMM_R=1536"}, "0 192x576x8160 1536x1536x1536 128x512x4096 144x208x4096"},
        {{"DGEMM_P=999999984", "DGEMM_Q=999999984", "DGEMM_R=999999984"},
            "DGEMM P*Q*2*sizeof(D) or Q*R*2*sizeof(D) or P*R*2*sizeof(D) byte size is greater than 37748736"
            " which means the crash when in large scale ! \nUse the default DGEMM PQR value. \n"
            "0 192x576x8160 312x216x4104 128x512x4096 144x208x4096"},
    };
    for (const auto& [environment, output] : cases)
        EXPECT_EQ(kit::run(kit::beside("show_settings"), {}, environment).out, output) << ::testing::PrintToString(environment);
}

TEST(Library, LeavesNothingBehindWhenItIsUnloaded)
{
    EXPECT_EQ(kit::run(kit::beside("reload"), {kit::beside("../../../blas/libvblas.so")}).out, "100 0 0\n");
}

#include "include/vblas.h"
#include "tests/kit/kit.hpp"

extern "C" int lsame_(const char* a, const char* b);

TEST(Report, NamesTheRoutineAndTheParameter)
{
    const auto report = [](const std::string& routine, int parameter, size_t length) {
        return kit::capture([&] { xerbla_(routine.c_str(), &parameter, length); }).out;
    };
    EXPECT_EQ(report("DGEMM ", 8, 7), " ** On entry to DGEMM  parameter number  8 had an illegal value\n");
    EXPECT_EQ(report("SIMATCOPY", 12, 10), " ** On entry to SIMATCOPY parameter number 12 had an illegal value\n");
    EXPECT_EQ(report("ZHERK and more", 3, 5), " ** On entry to  ZHERK parameter number  3 had an illegal value\n");
    for (const size_t length : {0, 1024})
        EXPECT_EQ(report("DGEMM ", 8, length), "** On entry to xerbla parameter number 3 had an illegal value\n");
}

TEST(Report, GoesToTheProgramsOwnHandler)
{
    EXPECT_EQ(kit::run(kit::beside("own_handler")).out, "DGEMV , 6, 6\n1\n");
    EXPECT_EQ(kit::run(kit::beside("fortran_handler")).out, " DGEMM 3\n DTRSM 5\n");
}

TEST(Report, OfCPrograms)
{
    const auto report = [](int parameter, const std::string& routine) {
        return kit::capture([&] { cblas_xerbla(parameter, routine.c_str(), "n=%d\n", 5); }).err;
    };
    EXPECT_EQ(report(2, "solve"), "Parameter 2 to routine solve was incorrect\nn=5\n");
    EXPECT_EQ(report(0, "solve"), "n=5\n");
    EXPECT_EQ(report(2, std::string(129, 'x')), "");
}

TEST(Services, AnswerAsEver)
{
    for (const auto& [letters, same] : {std::pair("aA", 1), {"Aa", 1}, {"{[", 1}, {"AB", 0}})
        EXPECT_EQ(lsame_(letters, letters + 1), same) << letters;

    const float single[2] = {-3, 4};
    const double pair[2] = {3, -5};
    EXPECT_EQ(scabs1_(single), 7);
    EXPECT_EQ(dcabs1_(pair), 8);

    const int threads = 4;
    for (const auto set : {BlasSetNumThreads, BlasSetNumThreadsLocal}) set(threads);
    for (const auto set : {BlasSetNumThreads_, BlasSetNumThreadsLocal_}) set(&threads);
    for (const auto get : {BlasGetNumThreads, BlasGetNumThreadsLocal, BlasGetNumProcs}) EXPECT_EQ(get(), 1);
    EXPECT_EQ(BlasGetParallel(), 0);
}

TEST(Services, FillTheVersionRecord)
{
    VersionRecord record, expected;
    std::memset(&record, 0xff, sizeof record);
    std::memset(&expected, 0xff, sizeof expected);
    const char* const texts[] = {"Tessaro Lumenar", "26.1.RC1", "Lumenar-arx", "26.1.RC1", "1", "gcc", "lumenar-arx-blas", "26.1.RC1"};
    for (int i = 0; i < 8; ++i) std::strcpy(reinterpret_cast<char*>(&expected) + 100 * i, texts[i]);
    EXPECT_EQ(VBLASGetVersion(&record), 1);
    EXPECT_EQ(std::memcmp(&record, &expected, 800), 0);
    EXPECT_EQ(VBLASGetVersion(nullptr), 0);
}

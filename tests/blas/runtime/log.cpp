#include "blas/runtime/log.hpp"

#include "tests/kit/kit.hpp"

using blas::CallLog;

TEST(Log, WritesWhatTheLevelAsksFor)
{
    const std::string call = "[component=lumenar-arx-blas, version=1.26.1.RC1, name=cblas_scopy]";
    const std::pair<int, std::string> lines[] = {
        {-3, ""}, {0, ""}, {1, "[Info] " + call + "\n"}, {2, "[Debug] " + call + " [N=-5, TransA=T, Time=12ms, Beta=null]\n"}};
    for (const auto& [level, line] : lines) {
        blas::settings.verbose = level;
        const auto output = kit::capture([] {
            CallLog("cblas_scopy")
                .line({{"N", -5}, {"TransA", "T"}, {"Time", 12, blas::BlasVerboseEntry::milliseconds},
                    {"Beta", 0, blas::BlasVerboseEntry::nothing}});
        });
        EXPECT_EQ(output.err, line);
        EXPECT_EQ(output.out, "");
    }
    blas::settings.verbose = 0;
}

TEST(Log, EndsWithTheTimeOfTheCall)
{
    blas::settings.verbose = 7;
    const std::string line = kit::capture([] {
        const CallLog log("sdot_");
        usleep(20000);
        log.done("DEFAULT", {{"N", 3}});
    }).err;
    blas::settings.verbose = 0;
    const std::string start =
        "[Debug] [component=lumenar-arx-blas, version=1.26.1.RC1, name=sdot_] "
        "[N=3, Threads=1, Algorithm=DEFAULT, Elapsed Time=";
    ASSERT_EQ(line.substr(0, start.size()), start);
    EXPECT_GE(std::stoi(line.substr(start.size())), 19);
    EXPECT_EQ(line.substr(line.size() - 4), "ms]\n");
}

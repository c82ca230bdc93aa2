#include "blas/runtime/log.hpp"

#include <sys/time.h>

#include "tests/kit/kit.hpp"

using blas::CallLog;

namespace {
timeval now;
}  // namespace
extern "C" int gettimeofday(timeval* time, void*) noexcept
{
    *time = now;
    return 0;
}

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
    blas::settings.verbose = 2;
    const std::string line = kit::capture([] {
        now = {10, 900000};
        const CallLog log("sdot_");
        now = {12, 20000};
        log.done("DEFAULT", {{"N", 3}});
    }).err;
    blas::settings.verbose = 0;
    EXPECT_EQ(line,
        "[Debug] [component=lumenar-arx-blas, version=1.26.1.RC1, name=sdot_] "
        "[N=3, Threads=1, Algorithm=DEFAULT, Elapsed Time=1120ms]\n");
}

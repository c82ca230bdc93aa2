#include "blas/runtime/log.hpp"

#include <sys/socket.h>
#include <sys/time.h>

#include "tests/kit/kit.hpp"

using blas::CallLog;

namespace {
timeval now;  // the log's clock stands still until a test moves it
}  // namespace
extern "C" int gettimeofday(timeval* time, void*) noexcept
{
    *time = now;
    return 0;
}

TEST(Log, WritesWhatTheLevelAsksFor)
{
    const std::string call = "[component=lumenar-arx-blas, version=1.26.1.RC1, name=cblas_scopy]";
    const std::string info = "[Info] " + call + "\n", debug = "[Debug] " + call + " [N=-5, TransA=T, Time=12ms, Beta=null]\n";
    const std::pair<int, std::string> lines[] = {{-3, ""}, {0, ""}, {1, info}, {2, debug}, {7, debug}};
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

// What is written at once arrives as one message.
TEST(Log, LinesOfThreadsDontMix)
{
    int ends[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_DGRAM, 0, ends), 0);
    const int terminal = dup(STDERR_FILENO);
    dup2(ends[0], STDERR_FILENO);
    blas::settings.verbose = 2;
    CallLog("sdot_").done("DEFAULT", {{"N", 3}});
    blas::settings.verbose = 0;
    dup2(terminal, STDERR_FILENO);
    char message[1000];
    const std::string text(message, recv(ends[1], message, sizeof message, MSG_DONTWAIT));
    EXPECT_EQ(text.back(), '\n') << text;
    for (const int file : {ends[0], ends[1], terminal}) close(file);
}

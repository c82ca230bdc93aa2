// Runs GoogleTest on every process of an MPI program; only the first one reports what passes. An argument like 4+3+1 divides the processes
// into groups of these sizes.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <sstream>
#include <string>

#include "tests/kit/processes.hpp"

thread_local MPI_Comm everyone;

int processes()
{
    int size;
    MPI_Comm_size(everyone, &size);
    return size;
}

int me()
{
    int rank;
    MPI_Comm_rank(everyone, &rank);
    return rank;
}

namespace {

class Failures : public testing::EmptyTestEventListener
{
    void OnTestPartResult(const testing::TestPartResult& result) override
    {
        if (result.failed()) std::printf("%s:%d:\n%s\n", result.file_name(), result.line_number(), result.message());
    }
};

void report_failures_only()
{
    auto& listeners = testing::UnitTest::GetInstance()->listeners();
    delete listeners.Release(listeners.default_result_printer());
    listeners.Append(new Failures);
}

// In which group a process is.
int find_group(int rank, const std::string& sizes)
{
    std::istringstream text(sizes);
    std::string size;
    int group = 0, end = 0;  // of the groups so far
    while (std::getline(text, size, '+')) {
        end += std::stoi(size);
        if (rank < end) break;
        ++group;
    }
    return group;
}

// Whether tests failed on any process. Those that have to wait for others leave them the cores.
bool failed_anywhere(int failed)
{
    int any = 0, all_know = 0;
    MPI_Request request;
    MPI_Iallreduce(&failed, &any, 1, MPI_INT, MPI_MAX, MPI_COMM_WORLD, &request);
    while (!all_know) {
        usleep(1000);
        MPI_Test(&request, &all_know, MPI_STATUS_IGNORE);
    }
    return any;
}

}  // namespace

int main(int argc, char** argv)
{
    int provided, rank;
    MPI_Init_thread(&argc, &argv, MPI_THREAD_MULTIPLE, &provided);
    MPI_Comm_rank(MPI_COMM_WORLD, &rank);
    testing::InitGoogleTest(&argc, argv);  // takes its own arguments away
    const int group = argc > 1 ? find_group(rank, argv[1]) : 0, backwards = -rank;
    MPI_Comm_split(MPI_COMM_WORLD, group, backwards, &everyone);
    if (rank > 0) report_failures_only();
    SCOPED_TRACE(testing::Message() << "on process " << me() << " of " << processes());
    const bool failed = failed_anywhere(RUN_ALL_TESTS());
    MPI_Finalize();
    return failed;
}

// Runs GoogleTest on every process of an MPI program; only the first one reports what passes.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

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

// For sizes like 4+3+1.
int find_group(int rank, char* sizes)
{
    int group = 0;
    for (long end = std::strtol(sizes, &sizes, 10); rank >= end && *sizes == '+'; ++group) end += std::strtol(sizes, &sizes, 10);
    return group;
}

}  // namespace

int main(int argc, char** argv)
{
    int provided, rank;
    MPI_Init_thread(&argc, &argv, MPI_THREAD_MULTIPLE, &provided);
    MPI_Comm_rank(MPI_COMM_WORLD, &rank);
    MPI_Comm_split(MPI_COMM_WORLD, argc > 1 ? find_group(rank, argv[1]) : 0, -rank, &everyone);
    testing::InitGoogleTest(&argc, argv);
    if (rank > 0) {
        auto& listeners = testing::UnitTest::GetInstance()->listeners();
        delete listeners.Release(listeners.default_result_printer());
        listeners.Append(new Failures);
    }
    SCOPED_TRACE(testing::Message() << "on process " << me() << " of " << processes());
    int failed = RUN_ALL_TESTS(), any = 0, all_done = 0;
    MPI_Request request;
    MPI_Iallreduce(&failed, &any, 1, MPI_INT, MPI_MAX, MPI_COMM_WORLD, &request);
    for (; !all_done; usleep(1000)) MPI_Test(&request, &all_done, MPI_STATUS_IGNORE);  // which leaves the cores to the other group
    MPI_Finalize();
    return any;
}

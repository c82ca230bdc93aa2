// Runs GoogleTest on every process of an MPI program; only the first one reports what passes.
#include <gtest/gtest.h>
#include <mpi.h>

#include <cstdio>

namespace {

class Failures : public testing::EmptyTestEventListener
{
public:
    explicit Failures(int rank) : rank(rank) {}
    void OnTestPartResult(const testing::TestPartResult& result) override
    {
        if (result.failed()) std::printf("On process %d, %s:%d:\n%s\n", rank, result.file_name(), result.line_number(), result.message());
    }

private:
    const int rank;
};

}  // namespace

int main(int argc, char** argv)
{
    int provided, rank;
    MPI_Init_thread(&argc, &argv, MPI_THREAD_MULTIPLE, &provided);
    MPI_Comm_rank(MPI_COMM_WORLD, &rank);
    testing::InitGoogleTest(&argc, argv);
    if (rank > 0) {
        auto& listeners = testing::UnitTest::GetInstance()->listeners();
        delete listeners.Release(listeners.default_result_printer());
        listeners.Append(new Failures(rank));
    }
    int failed = RUN_ALL_TESTS(), any = 0;
    MPI_Allreduce(&failed, &any, 1, MPI_INT, MPI_MAX, MPI_COMM_WORLD);
    MPI_Finalize();
    return any;
}

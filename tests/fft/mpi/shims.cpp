#include "tests/fft/mpi/shims.hpp"

#include <gtest/gtest.h>
#include <mpi.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <new>
#include <thread>

Shims shims;

namespace {

class Messages : public testing::Environment
{
    // The program has one of its own under way during all tests, which the transforms neither take nor answer.
    void SetUp() override { PMPI_Irecv(&received, 1, MPI_INT, MPI_ANY_SOURCE, MPI_ANY_TAG, everyone, &request); }
    void TearDown() override
    {
        const int mine = me(), next = (mine + 1) % processes();
        PMPI_Send(&mine, 1, MPI_INT, next, 1, everyone);
        PMPI_Wait(&request, MPI_STATUS_IGNORE);
        EXPECT_EQ((received + 1) % processes(), mine);
        // An array that is sent or received belongs to MPI until the program has waited for it, even where a test gets away without.
        EXPECT_EQ(shims.requests, 0) << "messages that nobody waited for";
    }
    int received = -1;
    MPI_Request request;
};
[[maybe_unused]] testing::Environment* const messages = testing::AddGlobalTestEnvironment(new Messages);

}  // namespace

void* operator new(std::size_t bytes)
{
    void* const memory = shims.memory ? std::malloc(bytes) : nullptr;
    return memory ? memory : throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

int MPI_Abort(MPI_Comm, int) { throw Aborted(); }

void on_two_threads(const std::function<void()>& code)
{
    MPI_Comm comm;
    PMPI_Comm_dup(everyone, &comm);
    std::thread other([&] { everyone = comm, code(); });
    code();
    other.join();
    PMPI_Comm_free(&comm);
}

int MPI_Comm_dup(MPI_Comm comm, MPI_Comm* made)
{
    ++shims.communicators;
    return PMPI_Comm_dup(comm, made);
}
int MPI_Comm_free(MPI_Comm* comm)
{
    --shims.communicators;
    return PMPI_Comm_free(comm);
}

int MPI_Get_processor_name(char* name, int* length)
{
    *length = std::sprintf(name, "node%d", me() % shims.machines);
    return MPI_SUCCESS;
}

int MPI_Query_thread(int* provided)
{
    *provided = shims.threads ? MPI_THREAD_MULTIPLE : MPI_THREAD_SERIALIZED;
    return MPI_SUCCESS;
}

int MPI_Send(const void* data, int count, MPI_Datatype type, int to, int tag, MPI_Comm comm)
{
    return PMPI_Ssend(data, count, type, to, tag, comm);
}

int MPI_Isend(const void* data, int count, MPI_Datatype type, int to, int tag, MPI_Comm comm, MPI_Request* request)
{
    int self;
    MPI_Comm_rank(comm, &self);
    if (to != self) shims.sent += count;
    ++shims.requests;
    return PMPI_Issend(data, count, type, to, tag, comm, request);
}
int MPI_Irecv(void* data, int count, MPI_Datatype type, int from, int tag, MPI_Comm comm, MPI_Request* request)
{
    ++shims.requests;
    return PMPI_Irecv(data, count, type, from, tag, comm, request);
}
int MPI_Waitall(int count, MPI_Request* requests, MPI_Status* statuses)
{
    shims.requests -= count - int(std::count(requests, requests + count, MPI_REQUEST_NULL));
    return PMPI_Waitall(count, requests, statuses);
}
int MPI_Waitany(int count, MPI_Request* requests, int* finished, MPI_Status* status)
{
    --shims.requests;
    return PMPI_Waitany(count, requests, finished, status);
}

int MPI_Sendrecv(const void* data, int count, MPI_Datatype type, int to, int tag, void* received, int received_count,
    MPI_Datatype received_type, int from, int received_tag, MPI_Comm comm, MPI_Status*)
{
    int self;
    MPI_Comm_rank(comm, &self);
    if (to != self && to != MPI_PROC_NULL) ++shims.exchanges, shims.length = std::max(shims.length, count);
    MPI_Request requests[2];
    PMPI_Irecv(received, received_count, received_type, from, received_tag, comm, &requests[0]);
    PMPI_Issend(data, count, type, to, tag, comm, &requests[1]);
    return PMPI_Waitall(2, requests, MPI_STATUSES_IGNORE);
}

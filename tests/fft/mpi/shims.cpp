#include "tests/fft/mpi/shims.hpp"

#include <mpi.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <new>

Shims shims;

void* operator new(std::size_t bytes)
{
    void* const memory = shims.memory ? std::malloc(bytes) : nullptr;
    return memory ? memory : throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

int MPI_Abort(MPI_Comm, int) { throw Aborted(); }

int processes()
{
    int size;
    MPI_Comm_size(MPI_COMM_WORLD, &size);
    return size;
}
int me()
{
    int rank;
    MPI_Comm_rank(MPI_COMM_WORLD, &rank);
    return rank;
}

int MPI_Get_processor_name(char* name, int* length)
{
    *length = std::sprintf(name, "node%d", me() % shims.machines);
    return MPI_SUCCESS;
}

int MPI_Query_thread(int* provided)
{
    *provided = shims.threads ? MPI_THREAD_MULTIPLE : MPI_THREAD_SINGLE;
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
    return PMPI_Issend(data, count, type, to, tag, comm, request);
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

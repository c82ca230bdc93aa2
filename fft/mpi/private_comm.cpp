#include "fft/mpi/private_comm.hpp"

namespace VFFT {
namespace {

using Shared = std::shared_ptr<const MPI_Comm>;

Shared duplicate(MPI_Comm comm)
{
    MPI_Comm own;
    MPI_Comm_dup(comm, &own);
    return Shared(new MPI_Comm(own), [](const MPI_Comm* last) {
        int finalized;
        MPI_Finalized(&finalized);
        if (!finalized) MPI_Comm_free(const_cast<MPI_Comm*>(last));
        delete last;
    });
}

// The attribute by which a communicator holds its private one.
int attribute()
{
    static const int key = [] {
        const auto release = [](MPI_Comm, int, void* held, void*) {
            delete static_cast<Shared*>(held);
            return MPI_SUCCESS;
        };
        int created;
        MPI_Comm_create_keyval(MPI_COMM_NULL_COPY_FN, release, &created, nullptr);
        return created;
    }();
    return key;
}

}  // namespace

PrivateComm::PrivateComm(MPI_Comm callers)
{
    Shared* held;
    int found;
    MPI_Comm_get_attr(callers, attribute(), &held, &found);
    if (!found) {
        held = new Shared(duplicate(callers));
        MPI_Comm_set_attr(callers, attribute(), held);
    }
    own = *held;
}

}  // namespace VFFT

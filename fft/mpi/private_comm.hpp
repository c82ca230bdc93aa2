// Communicators of the library's own, on which its messages never mix with the program's.
#pragma once
#include <memory>

#include "fft/mpi/mpi.hpp"

namespace VFFT {

// The processes of a caller's communicator on another one, made once for each communicator of a caller, which holds it. So does every
// plan: it lives as long as one of them.
class PrivateComm
{
public:
    PrivateComm() = default;
    explicit PrivateComm(MPI_Comm callers);  // collective
    operator MPI_Comm() const { return *own; }

private:
    std::shared_ptr<const MPI_Comm> own;
};

}  // namespace VFFT

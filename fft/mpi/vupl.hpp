// The product family's parallel runtime, libvupl: optional, and bound when a distributed plan asks for shared memory.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

struct VuplCallbacks {  // what the runtime uses to synchronise the processes of a machine
    int (*all_gather)(const void* send, void* receive, int count, void* comm, int type);
    int (*barrier)(void* comm);
};

// The entry points; a result of 0 is success.
struct FftVuplBinding {
    void *vupl_get_executor_num, *vupl_egroup_destroy, *vupl_egroup_create, *vupl_parallel_for, *vupl_get_num_executors;
    int (*vupl_shm_win_query)(void* window, int rank, void** base);
    int (*vupl_shm_comm_create)(int size, int rank, int world_rank, const VuplCallbacks* callbacks, void* comm, void** shm_comm);
    int (*vupl_shm_comm_destroy)(void* shm_comm);
    int (*vupl_shm_win_free)(void* window);
    int (*vupl_shm_win_alloc)(u64 bytes, void* shm_comm, void** base, void** window);
};

// Null if the library isn't there or lacks an entry point.
const FftVuplBinding* fft_load_vupl();

}  // namespace VFFT

// Stands between the transforms and MPI: makes every message that might block one that does, counts messages, and lets
// the processes seem to run on several machines, or to have no memory left.
#pragma once
#include <atomic>
#include <functional>

#include "tests/kit/processes.hpp"

struct Shims {
    std::atomic<int> machines = 1;
    bool threads = true;            // or as if MPI had been started without them
    bool memory = true;             // or the next operator new throws
    int exchanges = 0;              // messages that MPI_Sendrecv took to other processes,
    int length = 0;                 // and the numbers in the longest one
    int communicators = 0;          // duplicates that aren't freed yet
    std::atomic<long> sent = 0;     // numbers that MPI_Isend took to other processes
    std::atomic<int> requests = 0;  // messages under way that nobody has waited for yet
};
extern Shims shims;

// Thrown by MPI_Abort, which would end all processes.
struct Aborted {
};

// Does something twice at the same time, on communicators of their own.
void on_two_threads(const std::function<void()>& code);

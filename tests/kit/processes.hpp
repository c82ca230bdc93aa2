// The processes that run a test together: one of the groups of a program, in another order than MPI_COMM_WORLD has them. All groups run the
// same tests at the same time, as the parts of a program may have transforms of their own.
#pragma once
#include <mpi.h>

extern thread_local MPI_Comm everyone;  // each thread that transforms needs another communicator
int processes();                        // how many there are in this group
int me();                               // the number of this one, from 0

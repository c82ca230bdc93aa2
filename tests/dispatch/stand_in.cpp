// What a routine of the stand-in library does: it says what arguments reached it.
#include "tests/dispatch/stand_in.hpp"

extern "C" {
Sums arrived(PARAMETERS) { return {INTEGERS, REALS}; }

// Of the functions that a library needs, some are there only in programs that use them, such as those of MPI.
void function_of_mpi();
void nobody_calls_it() { function_of_mpi(); }

__attribute__((visibility("default"))) const char* arx_float_interp2d_bilinear = "bilinear";
__attribute__((visibility("default"))) const char* arx_float_interp2d_bicubic = "bicubic";
}

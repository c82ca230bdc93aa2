// What a routine of the stand-in library does: it says its name and what arguments reached it.
#include "tests/dispatch/stand_in.hpp"

extern "C" {
const char* called_routine;
Arrival arrived(PARAMETERS) { return {called_routine, INTEGERS, REALS}; }

__attribute__((visibility("default"))) const char* arx_float_interp2d_bilinear = "bilinear";
__attribute__((visibility("default"))) const char* arx_float_interp2d_bicubic = "bicubic";
}

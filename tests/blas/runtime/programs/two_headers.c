/* A program may include other libraries' headers too, before ours or after it, and be written in an old form of C or C++. */
#ifdef OURS_FIRST
#include "vblas.h"
#endif
#include "other_headers.h"
#include "vblas.h"

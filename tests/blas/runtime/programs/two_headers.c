/* A program may include other libraries' headers too, before ours or after it. */
#ifdef OURS_FIRST
#include "vblas.h"
#endif
#include "other_headers.h"
#include "vblas.h"

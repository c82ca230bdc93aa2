#include "two_headers.c"

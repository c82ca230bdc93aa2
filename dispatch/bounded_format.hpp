// Formatted print into the room that is left.
#pragma once
#include <cstdarg>

struct BoundedOutStream {
    int free;  // bytes; negative once a byte had no room
    char* next;
};

// The number of characters produced, or -1: for a wrong format, or because the room is used up. Writes no terminator.
int bounded_format_engine(BoundedOutStream& out, const char* format, va_list arguments);

// Messages with a fixed beginning, for callers outside.
#include <cstdarg>
#include <cstdio>

#include "arx_rt.h"

namespace {

void report(const char* beginning, const char* format, va_list arguments)
{
    std::fputs(beginning, stderr);
    if (format) std::vfprintf(stderr, format, arguments);
    std::fputs(format ? "\n" : "called with NULL message\n", stderr);
}

}  // namespace

// Weak, so that a program can bring its own.
__attribute__((weak)) void ArxCannotContinue(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    report("ARX FATAL ERROR: ", format, arguments);
    va_end(arguments);
}

void ArxInform(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    report("ARX INFORM: ", format, arguments);
    va_end(arguments);
}

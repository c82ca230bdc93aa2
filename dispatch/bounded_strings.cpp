// Copy, append and formatted print into buffers of a known size.
#include <climits>
#include <cstdint>
#include <cstring>

#include "arx_rt.h"
#include "common/keep_errno.hpp"
#include "dispatch/bounded_format.hpp"

namespace {

enum Code { done = 0, no_destination = 22, bad_capacity = 34, no_source = 150, does_not_fit = 162, overlapping = 182 };

bool usable(std::size_t capacity) { return capacity > 0 && capacity <= INT_MAX; }

int emptied(char* destination, int result)
{
    *destination = 0;
    return result;
}

bool can_print(char* destination, std::size_t capacity, const char* format)
{
    if (!destination || !usable(capacity)) return false;
    if (!format) *destination = 0;
    return format;
}

}  // namespace

int strcpy_error(char* destination, std::size_t capacity, const char* source)
{
    if (!usable(capacity)) return bad_capacity;
    if (!destination) return no_destination;
    if (!source) return emptied(destination, no_source);
    return strnlen(source, capacity) < capacity ? done : emptied(destination, does_not_fit);
}

int strcpy_s(char* destination, std::size_t capacity, const char* source)
{
    if (!usable(capacity) || !destination || !source || destination == source) return strcpy_error(destination, capacity, source);
    const std::size_t size = strnlen(source, capacity) + 1;
    if (size > capacity) return emptied(destination, does_not_fit);
    const auto to = std::uintptr_t(destination), from = std::uintptr_t(source);
    if ((to > from && to < from + size) || (from > to && from < to + size)) return emptied(destination, overlapping);
    std::memcpy(destination, source, size);
    return done;
}

int strcat_s(char* destination, std::size_t capacity, const char* source)
{
    if (!usable(capacity)) return bad_capacity;
    if (!destination) return no_destination;
    if (!source) return emptied(destination, no_source);
    const std::size_t there = strnlen(destination, capacity), more = strnlen(source, capacity - there);
    const bool endless = there == capacity;
    const auto to = std::uintptr_t(destination), from = std::uintptr_t(source);
    if ((to < from && from <= to + there + more) || (to > from && to <= from + more))
        return emptied(destination, endless && from >= to + there ? no_source : overlapping);
    if (endless) return emptied(destination, no_source);
    if (to == from || there + more >= capacity) return emptied(destination, does_not_fit);
    std::memcpy(destination + there, source, more + 1);
    return done;
}

int SecVsnprintfImpl(char* destination, std::size_t capacity, const char* format, va_list arguments)
{
    if (!can_print(destination, capacity, format)) return -1;
    const KeepErrno keep;
    BoundedOutStream out = {int(capacity), destination};
    const int length = bounded_format_engine(out, format, arguments);
    if (length < 0 && out.free >= 0) return emptied(destination, -1);
    if (length < 0 || out.free == 0) {
        destination[capacity - 1] = 0;
        return -2;
    }
    *out.next = 0;
    return length;
}

int vsnprintf_s(char* destination, std::size_t capacity, std::size_t count, const char* format, va_list arguments)
{
    if (!can_print(destination, capacity, format)) return -1;
    if (count >= INT_MAX) return emptied(destination, -1);
    const bool cut = count < capacity;
    const int length = SecVsnprintfImpl(destination, cut ? count + 1 : capacity, format, arguments);
    if (length >= 0) return length;
    return cut && length == -2 ? -1 : emptied(destination, -1);
}

int vsnprintf_truncated_s(char* destination, std::size_t capacity, const char* format, va_list arguments)
{
    const int length = SecVsnprintfImpl(destination, capacity, format, arguments);
    return length == -2 ? int(capacity) - 1 : length;
}

int snprintf_s(char* destination, std::size_t capacity, std::size_t count, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int length = vsnprintf_s(destination, capacity, count, format, arguments);
    va_end(arguments);
    return length;
}

int snprintf_truncated_s(char* destination, std::size_t capacity, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int length = vsnprintf_truncated_s(destination, capacity, format, arguments);
    va_end(arguments);
    return length;
}

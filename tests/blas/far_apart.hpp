// Arrays that reach so far that no 32-bit offset leads to their ends.
#pragma once
#include <algorithm>
#include <climits>
#include <mutex>
#include <span>

#include "tests/kit/kit.hpp"

namespace calls {

// Their addresses are divided into slots. Each line of an array, that is a column or row of a matrix or an element of a vector, begins in
// another one. A slot has an odd number of cache lines: else the lines of an array would compete for the same places in the cache.
constexpr long slot_bytes = 15627 * 64;
constexpr long slots = (1L << 32) * sizeof(double) / slot_bytes + 1;

// Where the slots begin, or null if a program can't have so many addresses.
inline char* far_memory()
{
    static const kit::AddressRange range(slots * slot_bytes);
    return range.start;
}

// An argument of a Fortran program: an address, whatever lies there.
struct Argument {
    const void* address;
    bool is_int = false;
    long array_bytes = 0, element_bytes = 0, alignment = 0;  // of an array

    int value() const { return *static_cast<const int*>(address); }
};

// Moves arrays far apart, if a leading dimension or an increment follows them in a list of arguments, and copies them back in the end.
// There is room for those of one call at a time: others wait.
class FarApart
{
public:
    explicit FarApart(std::span<Argument> arguments)
    {
        moved.reserve(arguments.size());  // the address of a new step is an argument
        for (std::size_t i = 0; i + 1 < arguments.size(); ++i) {
            if (!arguments[i].array_bytes || !arguments[i + 1].is_int) continue;
            // A matrix that is copied onto itself has two leading dimensions.
            const bool has_two = i + 2 < arguments.size() && arguments[i + 2].is_int;
            if (has_two && arguments[i + 1].value() != arguments[i + 2].value()) continue;
            move(arguments[i], arguments.subspan(i + 1, has_two ? 2 : 1));
        }
    }
    ~FarApart()
    {
        for (const Moved& array : moved) copy_lines(array.far, array.near, array.bytes);
    }
    FarApart(const FarApart&) = delete;
    FarApart& operator=(const FarApart&) = delete;

private:
    struct Lines {
        char* first;
        long distance;  // in bytes
    };
    struct Moved {
        Lines near, far;
        long bytes;
        int step;  // from one far line to the next, as an argument says it
    };

    static void copy_lines(Lines from, Lines to, long bytes)
    {
        const long longest = std::min(from.distance, to.distance);
        for (; bytes > 0; bytes -= longest) {
            std::memcpy(to.first, from.first, std::min(longest, bytes));
            from.first += from.distance, to.first += to.distance;
        }
    }

    // Up to four arrays share the slots: each has its own quarter of them, and another distance between its lines.
    void move(Argument& array, std::span<Argument> steps)
    {
        constexpr long quarter = slot_bytes / 4;
        const long number = moved.size(), slot_elements = slot_bytes / array.element_bytes;
        const int step = steps[0].value();
        const Lines near = {static_cast<char*>(const_cast<void*>(array.address)), std::abs(step) * array.element_bytes};
        // Odd ones stay where they are: routines also have to take leading dimensions that are just large enough.
        if (!far_memory() || step == 0 || step % 2 || near.distance >= quarter) return;
        const long lines = array.array_bytes / near.distance + 1, slots_apart = std::min(slots / lines, INT_MAX / slot_elements) - number;
        if (slots_apart < 1) return;

        // The first one begins where its elements just may: more isn't promised to a routine.
        const Lines far = {far_memory() + number * quarter + array.alignment, slots_apart * slot_bytes};
        const int far_step = slots_apart * slot_elements;
        copy_lines(near, far, array.array_bytes);
        moved.push_back({near, far, array.array_bytes, step < 0 ? -far_step : far_step});
        array.address = far.first;
        for (Argument& argument : steps) argument.address = &moved.back().step;
    }

    static inline std::mutex room;
    const std::lock_guard<std::mutex> lock{room};
    std::vector<Moved> moved;
};

}  // namespace calls

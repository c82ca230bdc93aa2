// The line that every entry of the library can write about a call on the standard error stream.
//
//     CallLog log("cblas_scopy");                        // starts the clock when the level asks for it
//     ...
//     log.done("SINGLE_GENERAL", {{"N", n}});            // one line; with the log off one load and one test
#pragma once
#include <cstdint>
#include <initializer_list>

#include "blas/runtime/settings.hpp"

namespace blas {

// One item of a line.
struct BlasVerboseEntry {
    enum Kind : std::int32_t { integer, text, milliseconds, nothing } kind;
    const char* key;
    union {
        std::int64_t number;
        const char* string;
    };
    constexpr BlasVerboseEntry(const char* key, std::int64_t value, Kind kind = integer) : kind(kind), key(key), number(value) {}
    constexpr BlasVerboseEntry(const char* key, const char* value) : kind(text), key(key), string(value) {}
};

class CallLog
{
public:
    explicit CallLog(const char* entry) : entry(entry), level(blas_verbose_level())
    {
        if (level > 1) [[unlikely]]
            start = now();
    }
    // Writes the line of this call: the items, then "Threads", "Algorithm" and "Elapsed Time".
    void done(const char* algorithm, std::initializer_list<BlasVerboseEntry> items = {}) const
    {
        if (level > 0) [[unlikely]]
            write(*this, items, {{"Threads", 1}, {"Algorithm", algorithm}, elapsed()});
    }
    // For the calls whose last items differ: exactly these.
    void line(std::initializer_list<BlasVerboseEntry> items) const
    {
        if (level > 0) [[unlikely]]
            write(*this, items, {});
    }
    BlasVerboseEntry elapsed() const { return since(start); }

private:
    struct Time {
        std::int64_t seconds, microseconds;
    };
    // These get copies, so that a compiler can keep the log of a call in registers, where most calls never look at it.
    static Time now();
    static BlasVerboseEntry since(Time start);
    static void write(CallLog log, std::initializer_list<BlasVerboseEntry> items, std::initializer_list<BlasVerboseEntry> last);

    const char* entry;
    std::int32_t level;
    Time start{};
};

}  // namespace blas

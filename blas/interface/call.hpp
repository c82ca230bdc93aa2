// What surrounds the work of a call of level 2 or 3: the check of its arguments with a report, and its line in the log.
#pragma once
#include "blas/interface/entry.hpp"
#include "blas/interface/options.hpp"
#include "blas/runtime/log.hpp"
#include "simd/registers.hpp"

namespace blas {

// What the log calls the four ways in which a call ends; null: nothing is written.
struct Endings {
    const char *refused, *idle, *no_memory, *done;
    bool line_before_report = false;
    const char* routine = nullptr;  // whose name is reported, if it isn't the entry's own
};

// Reports an illegal argument, or 19 for missing memory, under the routine's name: that of the entry in capitals, with blanks up to an
// even length of at least six.
void report(const char* entry, int parameter);

// The same for the extensions of the standard, whose names are given whole, most of them with one blank after them.
void report_extension(const char* entry, int parameter, bool blank = true);

// One call. write_line(log, algorithm) writes the line of the routine. It should capture by value: then no argument of a call has
// to lie in memory for the sake of a line that is rarely written.
template <class WriteLine> class Call
{
public:
    Call(const char* entry, const Endings& endings, WriteLine write_line)
        : entry(entry), endings(endings), write_line(write_line), log(entry)
    {
    }
    // True, after the report, if one of the checks failed.
    template <std::size_t n> bool refused(const Check (&checks)[n]) const { return refused(first_failure(checks)); }
    bool refused(int parameter) const
    {
        if (parameter < 0) return false;
        if (endings.line_before_report) end(endings.refused);
        report(routine(), parameter);
        if (!endings.line_before_report) end(endings.refused);
        return true;
    }
    void idle() const { end(endings.idle); }
    void done(bool had_memory = true) const
    {
        if (!had_memory) report(routine(), 19);
        end(had_memory ? endings.done : endings.no_memory);
    }
    static bool is_logged() { return blas_verbose_level() > 0; }
    INLINE void end(const char* algorithm) const
    {
        if (is_logged() && algorithm) [[unlikely]]
            write(write_line, log, algorithm);
    }

private:
    const char* routine() const { return endings.routine ? endings.routine : entry; }
    [[gnu::cold, gnu::noinline]] static void write(WriteLine write_line, CallLog log, const char* algorithm) { write_line(log, algorithm); }

    const char* entry;
    const Endings& endings;
    const WriteLine write_line;
    const CallLog log;
};

}  // namespace blas

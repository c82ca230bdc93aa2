// What surrounds the work of a level-1 call: nothing is done without elements, and a line is written to the log if it is on.
#pragma once
#include <type_traits>

#include "blas/interface/entry.hpp"
#include "blas/runtime/log.hpp"
#include "simd/registers.hpp"

namespace blas {

// What the log shows of a routine.
struct LogRule {
    const char* algorithm = general;
    bool count = true;       // the item N
    bool idle_calls = true;  // a line also for a call that has nothing to do
};

// What follows with the log on. Kept apart, so that the usual call needs no stack.
template <class Result, class... A> [[gnu::cold, gnu::noinline]] Result run_logged(
    const char* entry, LogRule rule, int n, bool idle, Result (*work)(A...), std::type_identity_t<A>... arguments)
{
    const CallLog log(entry);
    const auto write = [&] {
        const char* algorithm = idle ? by_default : rule.algorithm;
        if (idle && !rule.idle_calls) return;
        if (rule.count) log.done(algorithm, {{"N", n}});
        else log.done(algorithm);
    };
    if constexpr (std::is_void_v<Result>) {
        if (!idle) work(arguments...);
        write();
    } else {
        const Result result = idle ? Result() : work(arguments...);
        write();
        return result;
    }
}

// Does the work of a call unless it is idle, and writes its line. With the log off that costs one load and one test.
template <class Result, class... A>
INLINE Result run(const char* entry, LogRule rule, int n, bool idle, Result (*work)(A...), std::type_identity_t<A>... arguments)
{
    if (blas_verbose_level() > 0) [[unlikely]]
        return run_logged(entry, rule, n, idle, work, arguments...);
    if (idle) return Result();
    return work(arguments...);
}

}  // namespace blas

// For tests of what calls write to the log.
#pragma once
#include <sys/syscall.h>

#include <cerrno>
#include <regex>

#include "blas/runtime/memory.hpp"
#include "blas/runtime/settings.hpp"
#include "tests/kit/kit.hpp"

inline bool has_memory = true;  // or the system refuses mappings as large as a chunk
extern "C" __attribute__((weak)) void* mmap(void* address, size_t length, int protection, int flags, int file, off_t offset) noexcept
{
    if (has_memory || length < blas::chunk_bytes)
        return reinterpret_cast<void*>(syscall(SYS_mmap, address, length, protection, flags, file, offset));
    errno = ENOMEM;
    return MAP_FAILED;
}

// A program's own handler. It writes where the log is written, so that the order of the two can be seen, and a bar after the name, which
// may end in blanks.
extern "C" __attribute__((weak)) int xerbla_(const char* routine, const int* parameter, size_t length)
{
    std::fwrite(routine, 1, length, stderr);
    std::fprintf(stderr, "|%d\n", *parameter);
    return 0;
}

// What calls write to the standard error stream with the log on, as if they took no time. What the pool says isn't theirs.
template <class Code> std::string log_of(Code code, int level = 2)
{
    blas::settings.verbose = level;
    const kit::Output output = kit::capture(code);
    blas::settings.verbose = 0;
    EXPECT_EQ(output.out, "");
    const std::string of_calls = std::regex_replace(output.err, std::regex("BLAS : mmap failed.*\n.*\n"), "");
    return std::regex_replace(of_calls, std::regex("Time=[0-9]+ms"), "Time=0ms");
}
inline std::string short_line(const std::string& entry)  // at level 1
{
    return "[Info] [component=lumenar-arx-blas, version=1.26.1.RC1, name=" + entry + "]\n";
}
inline std::string line(const std::string& entry, const std::string& items, const std::string& algorithm)
{
    return "[Debug] [component=lumenar-arx-blas, version=1.26.1.RC1, name=" + entry + "] [" + items + ", Algorithm=" + algorithm +
           ", Elapsed Time=0ms]\n";
}

constexpr int no_memory = 19;  // is reported in place of an argument's number

// What the handler writes. Names of routines have 6 letters at least.
inline std::string report(std::string name, int number)
{
    if (name.size() < 6) name.resize(6, ' ');
    return name + "|" + std::to_string(number) + "\n";
}

// Of a routine's arguments the last one is wrong, then the one before it as well, and so on: every time the handler is told of the first.
// `level` is that of the log.
template <class Routine, class Arguments> void expect_refusals(const Routine& routine, Arguments arguments, int level)
{
    for (auto next = routine.numbers.rbegin(); next != routine.numbers.rend(); ++next) {
        make_wrong(arguments, next->first);
        EXPECT_EQ(log_of([&] { routine.call(arguments); }, level), report(routine.name, next->second));
    }
}

// Runs code while all work memory is lent out and there is no more.
template <class Code> void without_memory(Code code)
{
    has_memory = false;
    std::vector<void*> lent;  // what is mapped already
    kit::capture([&] {        // and the report that there is no more
        while (void* const block = blas::BlasMemoryAlloc(1)) lent.push_back(block);
    });
    code();
    has_memory = true;
    for (void* const block : lent) blas::BlasMemoryFree(block);
}

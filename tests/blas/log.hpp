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

// What calls write to the standard error stream with the log on, as if they took no time. What the pool says isn't theirs.
template <class Code> std::string log_of(Code code)
{
    blas::settings.verbose = 2;
    const std::string text = kit::capture(code).err;
    blas::settings.verbose = 0;
    return std::regex_replace(
        std::regex_replace(text, std::regex("BLAS : mmap failed.*\n.*\n"), ""), std::regex("Time=[0-9]+ms"), "Time=0ms");
}
inline std::string line(const std::string& entry, const std::string& items, const std::string& algorithm)
{
    return "[Debug] [component=lumenar-arx-blas, version=1.26.1.RC1, name=" + entry + "] [" + items + ", Algorithm=" + algorithm +
           ", Elapsed Time=0ms]\n";
}

// Runs code while all work memory is lent out and there is no more.
template <class Code> void without_memory(Code code)
{
    std::vector<void*> pool(512);
    for (void*& block : pool) block = blas::BlasMemoryAlloc(1);
    has_memory = false;
    code();
    has_memory = true;
    for (void* block : pool) blas::BlasMemoryFree(block);
}

// For tests of what calls write to the log.
#pragma once
#include <regex>

#include "blas/runtime/memory.hpp"
#include "blas/runtime/settings.hpp"
#include "tests/kit/kit.hpp"

// What code writes to the standard error stream with the log on, as if it took no time.
template <class Code> std::string log_of(Code code)
{
    blas::settings.verbose = 2;
    const std::string text = kit::capture(code).err;
    blas::settings.verbose = 0;
    return std::regex_replace(text, std::regex("Time=[0-9]+ms"), "Time=0ms");
}
inline std::string line(const std::string& entry, const std::string& items, const std::string& algorithm)
{
    return "[Debug] [component=lumenar-arx-blas, version=1.26.1.RC1, name=" + entry + "] [" + items + ", Algorithm=" + algorithm +
           ", Elapsed Time=0ms]\n";
}

// Runs code while all work memory is lent out.
template <class Code> void without_memory(Code code)
{
    std::vector<void*> pool(512);
    for (void*& block : pool) block = blas::BlasMemoryAlloc(1);
    code();
    for (void* block : pool) blas::BlasMemoryFree(block);
}

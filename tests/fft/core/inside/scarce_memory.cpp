/*
 * Replaces malloc, calloc and free so that a chosen run of allocations fails. A ScarceMemory
 * restarts the count and sets the bounds of that run, and its destructor empties it. All threads
 * share this state, so only one such object can be in force at a time.
 */
#include "tests/fft/core/inside/scarce_memory.hpp"

#include <atomic>
#include <cstddef>

namespace {

std::atomic<long> allocated = 0, first_failure = 0, end_of_failures = 0;
std::atomic<int> blocks = 0;

bool may_allocate()
{
    const long number = allocated++;
    // With 2 successes and 1 failure, numbers 0 and 1 pass, 2 fails and 3 passes again.
    return number < first_failure || number >= end_of_failures;
}

}  // namespace

ScarceMemory::ScarceMemory(Limits limits)
{
    allocated = 0, first_failure = limits.successes, end_of_failures = limits.successes + limits.failures;
}
ScarceMemory::~ScarceMemory() { first_failure = end_of_failures = 0; }
long ScarceMemory::allocations() const { return allocated; }

int blocks_in_use() { return blocks; }

extern "C" {
void *__libc_malloc(std::size_t), *__libc_calloc(std::size_t, std::size_t), __libc_free(void*);

#pragma GCC visibility push(default)  // for the C++ library too
void* malloc(std::size_t bytes) { return may_allocate() ? ++blocks, __libc_malloc(bytes) : nullptr; }
void* calloc(std::size_t count, std::size_t bytes) { return may_allocate() ? ++blocks, __libc_calloc(count, bytes) : nullptr; }
void free(void* block) { blocks -= block != nullptr, __libc_free(block); }
#pragma GCC visibility pop
}

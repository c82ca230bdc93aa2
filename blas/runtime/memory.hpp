// Work memory for the length of one call: whole chunks of 36 MiB from a pool that keeps them mapped.
#pragma once
#include <cstddef>
#include <cstdint>

namespace blas {

constexpr std::size_t chunk_bytes = 37748736;            // one chunk, with its header
constexpr std::size_t usable_bytes = chunk_bytes - 128;  // what a borrower gets of it, at least

// At least `size` bytes, aligned to 64, not cleared; null (after a message) when there is no memory.
void* BlasMemoryAlloc(std::uint64_t size);
void BlasMemoryFree(void* block);

void unmap_idle_chunks();            // when the library is unloaded
void take_back_from_lost_threads();  // in a forked child, where only the thread that forked goes on

// A borrowed block, given back at the end of the scope. Report an error only when no WorkBlock is alive: a program's own
// error handler may never return.
class WorkBlock
{
public:
    explicit WorkBlock(std::uint64_t size) : block(BlasMemoryAlloc(size)) {}
    ~WorkBlock()
    {
        if (block) BlasMemoryFree(block);
    }
    WorkBlock(const WorkBlock&) = delete;
    WorkBlock& operator=(const WorkBlock&) = delete;
    explicit operator bool() const { return block; }
    template <class T> T* as() const { return static_cast<T*>(block); }

private:
    void* block;
};

}  // namespace blas

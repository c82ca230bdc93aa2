// The pool: 512 slots for chunks, each lent out whole. A thread takes a chunk by writing its name into an idle slot, so no call waits for
// another. It starts its search at the slot that it used last, whose pages lie on its own memory node. What doesn't fit in a chunk, or
// finds none idle, is mapped for the one request.
//
// A mapping starts with its header. The borrower's memory begins 128 bytes later, right after a pointer that leads back.
#include "blas/runtime/memory.hpp"

#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <new>

#include "common/keep_errno.hpp"

namespace blas {
namespace {

struct BlasBlockHeader {
    std::uint8_t ownMapping;  // made for one request
    std::int32_t slot;        // or else where it belongs
    std::int64_t length;      // of the whole mapping

    char* chunk() { return reinterpret_cast<char*>(this) + 64; }
    static BlasBlockHeader* of(char* chunk) { return reinterpret_cast<BlasBlockHeader*>(chunk - 64); }
};

constexpr int slots = 512;
constexpr std::size_t overhead = 136;  // header, pointer back and alignment

struct BlasThreadPoolRecord {
    int preferredSlot;
    char* cachedChunk;  // the chunk that this thread obtained while it held none
};
thread_local constinit BlasThreadPoolRecord thread_record{};

// Slots in one cache line, which has up to 256 bytes, would let threads that call at the same time wait for each other.
struct alignas(256) BlasPoolSlot {
    std::atomic<const BlasThreadPoolRecord*> borrower;  // null: idle
    char* chunk;                                        // null until somebody needs it; the borrower's to read and to write

    bool claim()
    {
        const BlasThreadPoolRecord* idle = borrower.load(std::memory_order_relaxed);
        return !idle && borrower.compare_exchange_strong(idle, &thread_record, std::memory_order_acquire);
    }
    void release() { borrower.store(nullptr, std::memory_order_release); }
};
constinit BlasPoolSlot pool[slots] = {};

void report_failure(const char* what, const char* routine)
{
    const int error = errno;
    std::perror(what);
    std::fprintf(stderr, "error code=%d in %s\n", error, routine);
}

// The chunk pointer of a new mapping, or null after a message.
char* map(std::size_t length, bool own, int slot, const char* routine)
{
    void* const start = mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (start == MAP_FAILED) {
        report_failure("BLAS : mmap failed!", routine);
        return nullptr;
    }
    constexpr int preferred = 1;  // without a node mask: the node that touches a page first, whatever the process's own policy
    {
        const KeepErrno keep;  // containers may refuse this
        syscall(SYS_mbind, start, length, preferred, nullptr, 0, 0);
    }
    return (new (start) BlasBlockHeader{own, slot, std::int64_t(length)})->chunk();
}

void unmap(char* chunk)
{
    BlasBlockHeader* const header = BlasBlockHeader::of(chunk);
    if (munmap(header, header->length)) report_failure("BLAS : munmap failed!", "BlasMemoryUnmmap");
}

char* map_for_one_request(std::size_t length) { return map(length, true, 0, "BlasMemoryAllocWithSize"); }

// The first idle slot from the thread's preferred one on, with wrap; -1 when there is none.
int claim_slot()
{
    for (int i = 0; i < slots; ++i)
        if (const int at = (thread_record.preferredSlot + i) % slots; pool[at].claim()) return at;
    return -1;
}

char* borrow_chunk()
{
    const int at = claim_slot();
    if (at < 0) {
        char* const chunk = map_for_one_request(chunk_bytes);
        if (!chunk) std::puts("BlasMemoryAlloc memory fail!");
        return chunk;
    }
    BlasPoolSlot& slot = pool[at];
    if (!slot.chunk) slot.chunk = map(chunk_bytes, false, at, "AllocMmap");
    char* const chunk = slot.chunk;
    if (!chunk) slot.release();
    else if (!thread_record.cachedChunk) thread_record = {at, chunk};
    return chunk;
}

void return_chunk(char* chunk)
{
    const int at = BlasBlockHeader::of(chunk)->slot;
    if (at < 0 || at >= slots || pool[at].chunk != chunk) {
        std::printf("BLAS : Bad memory unallocation! : %4u\n", 0);
        return;
    }
    if (chunk == thread_record.cachedChunk) thread_record.cachedChunk = nullptr;
    pool[at].release();
}

}  // namespace

void* BlasMemoryAlloc(std::uint64_t size)
{
    const std::uint64_t length = std::min(size, ~std::uint64_t(0) - overhead) + overhead;  // no wrap to a small one
    char* const chunk = length <= chunk_bytes ? borrow_chunk() : map_for_one_request(length);
    if (!chunk) return nullptr;
    char** const block = reinterpret_cast<char**>(chunk + 64);
    block[-1] = chunk;
    return block;
}

void BlasMemoryFree(void* block)
{
    if (!block) {
        std::fputs("BlasMemoryFree Error invalid address\n", stderr);
        return;
    }
    char* const chunk = static_cast<char**>(block)[-1];
    if (BlasBlockHeader::of(chunk)->ownMapping) unmap(chunk);
    else return_chunk(chunk);
}

// A chunk that is lent out belongs to a call that is still running, on a thread that the end of the program doesn't wait for: it stays.
void unmap_idle_chunks()
{
    for (BlasPoolSlot& slot : pool) {
        if (!slot.claim()) continue;
        if (slot.chunk) unmap(slot.chunk);
        slot.chunk = nullptr;
        slot.release();
    }
}

void take_back_from_lost_threads()
{
    for (BlasPoolSlot& slot : pool)
        if (slot.borrower.load(std::memory_order_relaxed) != &thread_record) slot.release();
}

}  // namespace blas

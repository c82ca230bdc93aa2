// The pool: up to 512 chunks behind one mutex, each lent out whole. A thread starts its search at the chunk that it used
// last, whose pages lie on its own memory node. What doesn't fit in a chunk is mapped for the one request.
//
// A mapping starts with its header; the borrower's pointer lies 128 bytes behind it, after a pointer back.
#include "blas/runtime/memory.hpp"

#include <pthread.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <mutex>
#include <new>

namespace blas {
namespace {

struct BlasBlockHeader {
    std::uint8_t ownMapping;  // made for one request
    std::int64_t length;      // of the whole mapping

    char* chunk() { return reinterpret_cast<char*>(this) + 64; }
    static BlasBlockHeader* of(char* chunk) { return reinterpret_cast<BlasBlockHeader*>(chunk - 64); }
};

constexpr int slots = 512;
constexpr std::size_t overhead = 136;  // header, pointer back and alignment

struct BlasPoolSlot {
    char* chunk;  // written by the borrower who maps it, compared by everybody who gives a chunk back: only under the mutex
    bool busy;
};

struct Mutex {  // std::mutex can throw, and brings the C++ library into every C program
    pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;
    void lock() { pthread_mutex_lock(&mutex); }
    void unlock() { pthread_mutex_unlock(&mutex); }
};

struct BlasMemoryPool {
    Mutex mutex;
    BlasPoolSlot slot[slots];
};
constinit BlasMemoryPool pool{};

struct BlasThreadPoolRecord {
    int preferredSlot;
    char* cachedChunk;  // the chunk that this thread obtained while it held none
};
thread_local constinit BlasThreadPoolRecord thread_record{};

void report_failure(const char* what, const char* routine)
{
    const int error = errno;
    std::perror(what);
    std::fprintf(stderr, "error code=%d in %s\n", error, routine);
}

// The chunk pointer of a new mapping, or null after a message.
char* map(std::size_t length, bool own, const char* routine)
{
    void* const start = mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (start == MAP_FAILED) {
        report_failure("BLAS : mmap failed!", routine);
        return nullptr;
    }
    constexpr int preferred = 1;  // without a node mask: the node that touches a page first, whatever the process's own policy
    syscall(SYS_mbind, start, length, preferred, nullptr, 0, 0);
    return (new (start) BlasBlockHeader{own, std::int64_t(length)})->chunk();
}

void unmap(char* chunk)
{
    BlasBlockHeader* const header = BlasBlockHeader::of(chunk);
    if (munmap(header, header->length)) report_failure("BLAS : munmap failed!", "BlasMemoryUnmmap");
}

// The first slot from `start` on, with wrap, that suits; -1 when none does.
template <class Suits> int find_slot(int start, Suits suits)
{
    for (int i = 0; i < slots; ++i)
        if (const int at = (start + i) % slots; suits(pool.slot[at])) return at;
    return -1;
}

int take_idle_slot()
{
    const std::lock_guard lock(pool.mutex);
    const int at = find_slot(thread_record.preferredSlot, [](const BlasPoolSlot& slot) { return !slot.busy; });
    if (at >= 0) pool.slot[at].busy = true;
    return at;
}

// Maps outside the mutex, so that other threads go on borrowing meanwhile.
char* map_chunk(BlasPoolSlot& slot)
{
    char* const chunk = map(chunk_bytes, false, "AllocMmap");
    const std::lock_guard lock(pool.mutex);
    slot.chunk = chunk;
    slot.busy = chunk;
    return chunk;
}

char* borrow_chunk()
{
    const int at = take_idle_slot();
    if (at < 0) {
        std::puts("BlasMemoryAlloc memory fail!");
        return nullptr;
    }
    BlasPoolSlot& slot = pool.slot[at];
    char* const chunk = slot.chunk ? slot.chunk : map_chunk(slot);
    if (chunk && !thread_record.cachedChunk) thread_record = {at, chunk};
    return chunk;
}

void return_chunk(char* chunk)
{
    int start = 0;
    if (chunk == thread_record.cachedChunk) {
        start = thread_record.preferredSlot;
        thread_record.cachedChunk = nullptr;
    }
    {
        const std::lock_guard lock(pool.mutex);
        const int at = find_slot(start, [=](const BlasPoolSlot& slot) { return slot.chunk == chunk; });
        if (at >= 0) {
            pool.slot[at].busy = false;
            return;
        }
    }
    std::printf("BLAS : Bad memory unallocation! : %4u\n", start);
}

}  // namespace

void* BlasMemoryAlloc(std::uint64_t size)
{
    char* const chunk = size <= chunk_bytes - overhead ? borrow_chunk()
                                                       : map(std::min(size, ~std::uint64_t(0) - overhead) + overhead, true,
                                                             "BlasMemoryAllocWithSize");  // no wrap to a small one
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

// A busy chunk belongs to a call that is still running, on a thread that the end of the program doesn't wait for: it stays.
void unmap_idle_chunks()
{
    const std::lock_guard lock(pool.mutex);
    for (BlasPoolSlot& slot : pool.slot) {
        if (slot.busy || !slot.chunk) continue;
        unmap(slot.chunk);
        slot.chunk = nullptr;
    }
}

}  // namespace blas

// Takes the place of the C library's memory in a program whose transforms shall not reach beyond their own: cleared blocks, as their tables
// and work buffers are, end at a page that can't be touched. Threads keep no work memory here, so every plan works in its buffer.
#include <dlfcn.h>
#include <pthread.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <cstring>

namespace {

// Lies before each of these blocks. Their addresses are 8 modulo 16, which tells them from those of the C library.
struct Mapping {
    void* start;
    std::size_t length;
};

std::size_t round_up(std::size_t bytes, std::size_t unit) { return (bytes + unit - 1) / unit * unit; }

}  // namespace

extern "C" {
void __libc_free(void*);
int __pthread_key_create(pthread_key_t*, void (*)(void*));

#pragma GCC visibility push(default)  // for the libraries

void* calloc(std::size_t count, std::size_t size)
{
    std::size_t bytes;
    if (__builtin_mul_overflow(count, size, &bytes)) return nullptr;
    const std::size_t page = sysconf(_SC_PAGESIZE), room = round_up(bytes + 8, 16) - 8, used = round_up(sizeof(Mapping) + room, page),
                      length = used + page;
    char* const start = static_cast<char*>(mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
    if (start == MAP_FAILED || mprotect(start + used, page, PROT_NONE)) return nullptr;
    char* const block = start + used - room;
    reinterpret_cast<Mapping*>(block)[-1] = {start, length};
    return block;
}

void free(void* block)
{
    if (reinterpret_cast<std::uintptr_t>(block) % 16 == 0) return __libc_free(block);
    const auto [start, length] = static_cast<Mapping*>(block)[-1];
    munmap(start, length);
}

// As if there were too many keys, but only for the transforms.
int pthread_key_create(pthread_key_t* key, void (*destroy)(void*)) noexcept
{
    Dl_info owner;
    if (dladdr(reinterpret_cast<void*>(destroy), &owner) && std::strstr(owner.dli_fname, "libvfft")) return EAGAIN;
    return __pthread_key_create(key, destroy);
}

#pragma GCC visibility pop
}

// What the tests of all libraries share: guarded arrays, exact data, captured output, and programs run in an environment.
#pragma once
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <complex>
#include <cstdint>
#include <cstring>
#include <functional>
#include <string>
#include <vector>

namespace kit {

// An array whose last element ends at a page that can't be touched, with sentinels before its first one. What runs over
// the end stops the program at the culprit; what writes before the start is found by intact().
template <class T> class Guarded
{
public:
    explicit Guarded(std::size_t count, T value = T()) : count(count)
    {
        const std::size_t page = sysconf(_SC_PAGESIZE), used = (count * sizeof(T) + sentinels + page - 1) / page * page;
        length = used + page;
        start = static_cast<char*>(mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
        if (start == MAP_FAILED || mprotect(start + used, page, PROT_NONE)) std::abort();
        first = reinterpret_cast<T*>(start + used - count * sizeof(T));
        std::memset(start, mark, reinterpret_cast<char*>(first) - start);
        for (std::size_t i = 0; i < count; ++i) first[i] = value;
    }
    Guarded(const Guarded& other) : Guarded(other.count) { *this = other; }
    Guarded& operator=(const Guarded& other)
    {
        if (count != other.count) std::abort();
        std::memmove(first, other.first, count * sizeof(T));
        return *this;
    }
    ~Guarded() { munmap(start, length); }

    T* data() const { return first; }
    operator T*() const { return first; }
    std::size_t size() const { return count; }
    T* begin() const { return first; }
    T* end() const { return first + count; }
    bool intact() const
    {
        for (const char* p = start; p < reinterpret_cast<const char*>(first); ++p)
            if (*p != mark) return false;
        return true;
    }
    bool same_bits(const Guarded& other) const { return count == other.count && !std::memcmp(first, other.first, count * sizeof(T)); }

private:
    static constexpr std::size_t sentinels = 256;
    static constexpr char mark = 0x5a;
    std::size_t count, length;
    char* start;
    T* first;
};

// Addresses for what reaches far: only the pages that somebody touches take memory. `start` is null if a program can't have so many
// addresses, as under the limit of a batch system.
class AddressRange
{
public:
    explicit AddressRange(std::size_t bytes) : bytes(bytes)
    {
        void* const range = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        start = range == MAP_FAILED ? nullptr : static_cast<char*>(range);
    }
    ~AddressRange()
    {
        if (start) munmap(start, bytes);
    }
    AddressRange(const AddressRange&) = delete;
    AddressRange& operator=(const AddressRange&) = delete;

    char* start;

private:
    std::size_t bytes;
};

// Small whole numbers from a fixed sequence: sums of their products are exact, so results can be compared with ==.
class Integers
{
public:
    explicit Integers(std::uint32_t seed = 1, int limit = 4) : state(seed * 2654435761u + 1), limit(limit) {}
    int next()
    {
        state = state * 1664525u + 1013904223u;
        return int((state >> 8) % unsigned(2 * limit + 1)) - limit;
    }
    template <class T> void draw(T& value) { value = T(next()); }
    template <class T> void draw(std::complex<T>& value)
    {
        const int re = next(), im = next();
        value = {T(re), T(im)};
    }
    template <class Range> void fill(Range&& range)
    {
        for (auto& value : range) draw(value);
    }

private:
    std::uint32_t state;
    int limit;
};

struct Output {
    std::string out, err;
    int status = 0;  // exit status of a program, 128 + signal if one ended it
};

// What a piece of code writes to the standard streams.
Output capture(const std::function<void()>& code);

// Runs a program of this build with variables like "SGEMM_P=48" added to the environment.
Output run(const std::string& program, const std::vector<std::string>& arguments = {}, const std::vector<std::string>& environment = {});

int count_threads();  // of this program, now

// Runs code on a thread with the smallest stack that there is. What needs more of it stops the program.
void on_smallest_stack(std::function<void()> code);

// The path of a program or library that lies in the folder of the running test, or below it.
std::string beside(const std::string& name);

}  // namespace kit

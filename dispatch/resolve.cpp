// Where a forwarding entry goes on while its slot is empty: at the routine of its own name in its family's library, or at one
// of the functions below, which return the entry's failure value. So the stubs know nothing of result types.
#include <dlfcn.h>

#include <cstdint>
#include <cstdio>

#include "common/keep_errno.hpp"
#include "dispatch/loader.hpp"
#include "dispatch/registry.hpp"

namespace {

template <class T> struct Complex {
    T re, im;
};

}  // namespace

extern "C" {

void returns_V() {}
void returns_V1() {}
long returns_I() { return -1; }
void* returns_P() { return nullptr; }
float returns_F() { return -1; }
double returns_D() { return -1; }
Complex<float> returns_C() { return {-1, 0}; }
Complex<double> returns_Z() { return {-1, 0}; }
Complex<double> returns_ZERO() { return {0, 0}; }
long returns_ONE() { return 1; }
long returns_SEVEN() { return -7; }

extern const char first_entry[], last_entry[];

}  // extern "C"

namespace {

constexpr char first[] = "Error getting symbol: %s\n", second[] = "Error! getting symbol: %s failed!\n";

struct Family {
    void* (*library)();
    const char* message;
};

constexpr Family families[] = {
#define FAMILY(cache, slots, row, column, message) {[] { return g_dlHandleInfoList[row][column]; }, message},
#define AT(slot)
#define ENTRY(name, kind)
#include "dispatch/entries.def"
};

// What a stub knows of itself. The distances count from their own places: a row needs no work when the library is loaded.
struct Row {
    std::int32_t slot, failure;
    std::uint8_t family;
    char name[];
};

void* at(const std::int32_t& distance) { return const_cast<char*>(reinterpret_cast<const char*>(&distance)) + distance; }

// A library that is itself linked with this one shows the entries as if they were its own: a stub must not find itself.
bool is_entry(const void* routine) { return routine >= first_entry && routine < last_entry; }

}  // namespace

extern "C" void* resolve(const Row* row)
{
    const KeepErrno keep;
    const Family& family = families[row->family];
    void* const library = family.library();  // null must not reach dlsym: it would search the whole process
    void* const routine = library ? dlsym(library, row->name) : nullptr;
    if (routine && !is_entry(routine)) {
        __atomic_store_n(static_cast<void**>(at(row->slot)), routine, __ATOMIC_RELAXED);
        return routine;
    }
    void* const failure = at(row->failure);
    const char* const error = library ? dlerror() : nullptr;  // without a look-up, an error is the program's own
    std::fprintf(stderr, failure == reinterpret_cast<void*>(returns_V1) ? first : family.message, error ? error : row->name);
    return failure;
}

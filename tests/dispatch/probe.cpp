// A program that is linked with the entry library alone, to a fixed address, and tells what it finds after start-up.
#include <dlfcn.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <initializer_list>

#include "arx_rt.h"
#include "dispatch/loader.hpp"
#include "dispatch/registry.hpp"

namespace {

// The library's own variable: a program at a fixed address has copies of those that it names.
template <class T> const T& variable(const char* name) { return *static_cast<T*>(dlsym(dlopen("libarx_rt.so.1", RTLD_NOW), name)); }

const char* below_home(const char* path) { return path + std::strlen(g_arxLibHomePath) + 1; }

}  // namespace

// Runs before the libraries start.
__attribute__((section(".preinit_array"), used)) void (*const before_start_up)() = [] { errno = 1234; };

int main()
{
    if (errno != 1234) std::puts("start-up changes errno");
    std::printf("processor %d\n", g_cpuType);
    for (const char* name : {"g_vfftCustomizedType", "g_vfftfCustomizedType", "g_vffthCustomizedType", "g_viplCustomizedType"})
        std::printf("%s %d\n", name, variable<int>(name));
    const auto& libraries = variable<void* [27][124]>("g_dlHandleInfoList");
    for (int row = 0; row < 27; ++row)
        for (int column = 0; column < 124; ++column) {
            const void* const symbol = libraries[row][column] ? dlsym(libraries[row][column], "dgemm_") : nullptr;
            Dl_info library;
            if (symbol && dladdr(symbol, &library)) std::printf("%d %d %s\n", row, column, below_home(library.dli_fname));
        }
    for (const void* const kind : {arx_float_interp2d_bilinear, arx_float_interp2d_bicubic})
        if (kind) std::printf("%s\n", static_cast<const char*>(kind));
}

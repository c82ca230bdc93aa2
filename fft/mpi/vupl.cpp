#include "fft/mpi/vupl.hpp"

#include <dlfcn.h>

#include <cstdio>
#include <cstring>
#include <type_traits>

namespace VFFT {
namespace {

constexpr char relative[] = "/../../../../vupl/gcc/release/lib/libvupl.so";
constexpr std::size_t longest = 2047;

// The runtime has its place beside this library's own installation.
bool find_runtime(char (&path)[longest + 1])
{
    Dl_info self;
    if (!dladdr(reinterpret_cast<void*>(fft_load_vupl), &self) || !self.dli_fname || !*self.dli_fname) return false;
    if (std::strlen(self.dli_fname) + std::strlen(relative) > longest) {
        std::puts("FFT Lib path is too long, must less than 2048 characters");
        return false;
    }
    const char* const name = std::strrchr(self.dli_fname, '/');
    const int directory = name ? int(name - self.dli_fname) : 0;
    std::snprintf(path, sizeof path, "%.*s%s", directory ? directory : 1, directory ? self.dli_fname : name ? "/" : ".", relative);
    return true;
}

}  // namespace

const FftVuplBinding* fft_load_vupl()
{
    static FftVuplBinding bound;
    static bool complete = false;
    char path[longest + 1];
    if (!find_runtime(path)) return nullptr;
    void* const library = dlopen(path, RTLD_NOW);
    if (!library) return complete ? &bound : nullptr;
    FftVuplBinding found;
    bool all = true;
    const auto look_up = [&](auto& entry, const char* name) {
        entry = reinterpret_cast<std::remove_reference_t<decltype(entry)>>(dlsym(library, name));
        all = all && entry;
    };
#define ENTRY(name) look_up(found.name, #name)
    ENTRY(vupl_get_executor_num), ENTRY(vupl_egroup_destroy), ENTRY(vupl_egroup_create), ENTRY(vupl_parallel_for);
    ENTRY(vupl_get_num_executors), ENTRY(vupl_shm_win_query), ENTRY(vupl_shm_comm_create), ENTRY(vupl_shm_comm_destroy);
    ENTRY(vupl_shm_win_free), ENTRY(vupl_shm_win_alloc);
#undef ENTRY
    if (!all) return nullptr;
    bound = found, complete = true;
    return &bound;
}

}  // namespace VFFT

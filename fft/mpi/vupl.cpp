#include "fft/mpi/vupl.hpp"

#include <dlfcn.h>
#include <sys/stat.h>

#include <cstdio>
#include <cstring>
#include <type_traits>

namespace VFFT {
namespace {

// The runtime has a folder of its own beside the installation of this library.
constexpr char folder[] = "/../../../../vupl", runtime[] = "/gcc/release/lib/libvupl.so";
constexpr std::size_t longest = 2047;

// Where other users may write, such a folder or file can be theirs, which must not run here. A link counts as its maker's. What belongs to
// nobody can be anyone's: in a container, all users that it doesn't know have this number.
bool is_trusted(const char* path, const char* own_library)
{
    constexpr uid_t nobody = 65534;
    struct stat found, own;
    if (lstat(path, &found) || stat(own_library, &own)) return false;
    return found.st_uid == 0 || (found.st_uid == own.st_uid && found.st_uid != nobody);
}

bool find_runtime(char (&path)[longest + 1])
{
    Dl_info self;
    if (!dladdr(reinterpret_cast<void*>(fft_load_vupl), &self) || !self.dli_fname || !*self.dli_fname) return false;
    if (std::strlen(self.dli_fname) + std::strlen(folder) + std::strlen(runtime) > longest) {
        std::puts("FFT Lib path is too long, must less than 2048 characters");
        return false;
    }
    if (*self.dli_fname != '/') return false;  // it would be looked for wherever the program is working
    const int directory = std::strrchr(self.dli_fname, '/') - self.dli_fname;
    const int length = std::snprintf(path, sizeof path, "%.*s%s", directory, self.dli_fname, folder);
    if (!is_trusted(path, self.dli_fname)) return false;
    std::strcpy(path + length, runtime);
    return is_trusted(path, self.dli_fname);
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

// Start-up and end: the entry library looks for the family's libraries below its own directory and opens the builds that suit
// the processor and the settings. Nothing else opens a library, and no text of the environment becomes part of a path: it only
// selects among the files found.
#include "dispatch/loader.hpp"

#include <asm/hwcap.h>
#include <dlfcn.h>
#include <fts.h>
#include <libgen.h>
#include <sys/auxv.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include "arx_rt.h"
#include "common/keep_errno.hpp"
#include "dispatch/processor.hpp"
#include "dispatch/registry.hpp"

constinit int g_cpuType = 0;
constinit const char* const g_arxPathTbl[8] = {"neon", "sve", "sve", "sve512", "sve", "neon", "neon", "neon"};
constinit const char* const NOARCH = "/noarch";
constinit const char* g_arxLibHomePath = nullptr;

constinit const char *g_arxvmlSelectedLable = nullptr, *g_arxBlasSelectedLable = nullptr, *g_arxSpblasSelectedLable = nullptr;
constinit const char *g_arxFttType = nullptr, *g_arxIplType = nullptr;
constinit int g_vfftCustomizedType = 0, g_vfftfCustomizedType = 2, g_vffthCustomizedType = 4, g_viplCustomizedType = 1;

constinit const void *arx_float_interp2d_bilinear = nullptr, *arx_float_interp2d_bicubic = nullptr;
constinit pthread_mutex_t dl_mutex = PTHREAD_MUTEX_INITIALIZER;
constinit int BI_MaxNCtxt = 0;
constinit void* BI_MyContxts = nullptr;

namespace {

const char* setting(const char* variable, const char* otherwise = nullptr)
{
    const char* const text = std::getenv(variable);
    return text ? text : otherwise;
}

bool is(const char* text, const char* wanted) { return text && !std::strcmp(text, wanted); }

// ---- The libraries that are there: a list of paths that, like its texts, comes from malloc ----

char** release(char** paths, int count)
{
    while (count > 0) std::free(paths[--count]);
    std::free(paths);
    return nullptr;
}

char** without_memory(char** paths, int count)
{
    std::fputs("Error! failed to allocate space for files\n", stderr);
    return release(paths, count);
}

char** append(char** paths, int* count, const char* path)
{
    char* const copy = strdup(path);
    char** const longer = copy ? static_cast<char**>(std::realloc(paths, (*count + 1) * sizeof *paths)) : nullptr;
    if (!longer) {
        std::free(copy);
        return without_memory(paths, *count);
    }
    longer[(*count)++] = copy;
    return longer;
}

// Between the listing of its directory and a look at it, as happens while a package is updated.
bool has_just_gone(const FTSENT* entry) { return entry->fts_errno == ENOENT; }

// What can't be examined counts as a file too.
bool is_file(const FTSENT* entry)
{
    const int info = entry->fts_info;
    return info == FTS_F || info == FTS_SL || (info == FTS_NS && !has_just_gone(entry));
}

// What can't be read, or is no directory where one is needed.
bool is_unreadable(const FTSENT* entry)
{
    const int info = entry->fts_info;
    const bool needed = entry->fts_level == FTS_ROOTLEVEL;
    return needed ? info != FTS_D && info != FTS_DP : (info == FTS_DNR || info == FTS_ERR) && !has_just_gone(entry);
}

// The shared libraries in some directories and below them, in the order in which the file system lists them. Links to
// directories are not followed, so there are no loops. One directory that can't be read fails the search.
char** find_libraries(char* const* directories, int* count)
{
    FTS* const tree = fts_open(directories, FTS_PHYSICAL | FTS_COMFOLLOW | FTS_NOCHDIR, nullptr);
    char** paths = tree ? static_cast<char**>(std::malloc(sizeof *paths)) : nullptr;
    *count = 0;
    if (!paths) without_memory(nullptr, 0);
    while (const FTSENT* const entry = paths ? fts_read(tree) : nullptr) {
        if (is_unreadable(entry)) {
            std::fprintf(stderr, "Error opening directory: %s\n", entry->fts_path);
            paths = release(paths, *count);
        } else if (is_file(entry) && std::string_view(entry->fts_name).ends_with(".so")) {
            paths = append(paths, count, entry->fts_path);
        }
    }
    if (paths && errno) paths = without_memory(paths, *count);  // 0 at the end of a whole search
    if (tree) fts_close(tree);
    return paths;
}

// What is installed for this processor, and for every one.
char** find_installation(int* count)
{
    const char* const home = g_arxLibHomePath;
    char* names;
    if (asprintf(&names, "%s%s%c%s/%s%c%s/matrix", home, NOARCH, 0, home, g_arxPathTbl[g_cpuType], 0, home) < 0)
        return without_memory(nullptr, 0);
    char* const processor = names + std::strlen(names) + 1;
    char* const matrix = processor + std::strlen(processor) + 1;
    char* const directories[] = {names, processor, g_cpuType == matrix_processor ? matrix : nullptr, nullptr};
    char** const paths = find_libraries(directories, count);
    std::free(names);
    return paths;
}

// ---- Opening them ----

void open_library(const MathLibInfo& library, const char* path)
{
    void* const handle = dlopen(path, RTLD_LAZY | RTLD_LOCAL);
    if (!handle) {
        std::fprintf(stderr, "Error! loading library: %s\n", dlerror());
        std::exit(1);
    }
    g_dlHandleInfoList[getMathLibType(library.type)][GetLibNameIndex(&library)] = handle;
}

void open_libraries(const char* const* paths, int count)
{
    InitMathLibLoadSqquence();
    const bool full = IsContainLapackFull(paths, count);
    for (const MathLibInfo& library : mathLibLoadingSequence)
        for (int i = 0; i < count; ++i)
            if (std::strstr(paths[i], library.libName) && !IsSkip(full, library.type, library.libName, paths[i]))
                open_library(library, paths[i]);
}

}  // namespace

__attribute__((constructor)) void PlatformCheck()
{
    const KeepErrno keep;
    g_cpuType = TessaroDetectCpu();
    SolveArxRtEnvParam();
    int count;
    char** const paths = g_arxLibHomePath ? find_installation(&count) : nullptr;
    if (!paths) return;
    open_libraries(paths, count);
    PostDeal();
    release(paths, count);
}

__attribute__((destructor)) void DlcloseSharedLib()
{
    for (auto& type : g_dlHandleInfoList)
        for (void* const handle : type)
            if (handle) dlclose(handle);
}

int TessaroDetectCpu()
{
    // The register can be read only where the kernel says so. Without scalable vectors only the plain builds run, whatever
    // the processor is called: a virtual machine may hide them.
    constexpr unsigned long needed = HWCAP_CPUID | HWCAP_SVE;
    if ((getauxval(AT_HWCAP) & needed) != needed) return 0;
    std::uint64_t identification;
    asm("mrs %0, midr_el1" : "=r"(identification));
    return processor_type(identification);
}

void SolveArxRtEnvParam()
{
    g_arxLibHomePath = GetArxLibPath();
    if (!g_arxLibHomePath)
        std::fputs(
            "Error! Please check whether the arx_rt dynamic library is installed in the root directory of the Tessaro Math library.\n",
            stderr);
    g_arxvmlSelectedLable = setting("ARX_VML_TYPE", "single");
    g_arxBlasSelectedLable = setting("ARX_BLAS_TYPE", "multi");
    g_arxSpblasSelectedLable = setting("VARX_SPBLAS_TYPE", "single");
    g_arxFttType = setting("ARX_FFT_TYPE");
    g_arxIplType = setting("ARX_IPL_TYPE");

    const int mpi = is(g_arxFttType, "mpi");
    g_vfftCustomizedType = 0 + mpi;
    g_vfftfCustomizedType = 2 + mpi;
    g_vffthCustomizedType = 4 + mpi;
    g_viplCustomizedType = is(g_arxIplType, "omp") ? 0 : 1;
}

const char* GetArxLibPath()
{
    static const char* home = nullptr;
    Dl_info self;
    if (!dladdr(reinterpret_cast<void*>(GetArxLibPath), &self)) {
        std::puts("Failed to retrieve arx library home path");
    } else if (!home && self.dli_fname) {
        char* const path = strdup(self.dli_fname);
        if (path) home = dirname(path);
    }
    return home;
}

char** FindSoFiles(const char* directory, int* count)
{
    char* const directories[] = {const_cast<char*>(directory), nullptr};
    return find_libraries(directories, count);
}

bool IsContainLapackFull(const char* const* paths, int count)
{
    bool serial = false, distributed = false;
    for (int i = 0; i < count; ++i) {
        serial |= std::strstr(paths[i], "libvlapack_full.so") != nullptr;
        distributed |= std::strstr(paths[i], "libvscalapack_full.so") != nullptr;
    }
    return serial && distributed;
}

bool IsSkip(bool full, const char* type, const char* file, const char* path)
{
    const std::string_view t = type, f = file;
    if (!full && (t == "VLAPACK" || t == "VES" || t == "VSOLVER" || t == "VSERVICE")) return true;
    if (t == "VLAPACK") return f != "libvlapack_full.so" && f != "libvscalapack_full.so";
    if (t == "VSVML") return f != "libvsvml.so";
    if (t == "VBLAS") return !std::strstr(path, g_arxBlasSelectedLable);
    if (t == "VSPBLAS") return !std::strstr(path, g_arxSpblasSelectedLable);
    return t == "VEXTEND";
}

void CopyString(char* destination, const char* source)
{
    const int error = strcpy_s(destination, 1024, source);
    if (error) std::printf("Error! strcpy_s failed, source string is: %s, ret is %d\n", source, error);
}

void ConnectString(char* destination, const char* source)
{
    const int error = strcat_s(destination, 1024, source);
    if (error) std::printf("Error! strcat_s failed, target string is: %s, ret is %d\n", source, error);
}

// The interpolation library keeps its kinds of interpolation in variables. Programs find copies of them here.
void PostDeal()
{
    void* const library = g_dlHandleInfoList[getMathLibType("VIPL")][g_viplCustomizedType];
    const void* const bilinear = getExternSymbol(library, "arx_float_interp2d_bilinear");
    const void* const bicubic = getExternSymbol(library, "arx_float_interp2d_bicubic");
    if (!bilinear || !bicubic) return;
    arx_float_interp2d_bilinear = *static_cast<const void* const*>(bilinear);
    arx_float_interp2d_bicubic = *static_cast<const void* const*>(bicubic);
}

void* getExternSymbol(void* library, const char* name)
{
    if (!library) return nullptr;  // dlsym would search the whole process
    pthread_mutex_lock(&dl_mutex);
    void* const symbol = dlsym(library, name);
    pthread_mutex_unlock(&dl_mutex);
    return symbol;
}

// The libraries that the loader knows: their names, their places in the table of open libraries, and the order in which they
// are opened. Everything here is exported.
#pragma once

// One line per library type: its name in capital and in small letters, and its libraries. The line number is the row of the
// library in g_dlHandleInfoList, the position of a file name in its line the column.
#define LIBRARY_TYPES(TYPE)                                                                                            \
    TYPE(SVML, svml, "libvm_l9.so", "libvm.so", "libvsvml.so", "libvvml.so")                                           \
    TYPE(SPBLAS, spblas, "libvspblas.so")                                                                              \
    TYPE(LAPACK, lapack, "libvlapack.so", "libvscalapack.so", "libvlapack_full.so", "libvscalapack_full.so")           \
    TYPE(SOLVER, solver, "libvsolver.so", "libvscasolver.so")                                                          \
    TYPE(SERVICE, service, "libvservice.so")                                                                           \
    TYPE(CONV, conv, "libvconv.so")                                                                                    \
    TYPE(FFT, fft, "libvfft.so", "libvfft_mpi.so", "libvfftf.so", "libvfftf_mpi.so", "libvffth.so", "libvffth_mpi.so") \
    TYPE(IPL, ipl, "libvipl_omp.so", "libvipl.so")                                                                     \
    TYPE(BLAS, blas, "libvblas.so")                                                                                    \
    TYPE(NPY, npy, "libvnpy.so")                                                                                       \
    TYPE(VSL, vsl, "libvvsl.so")                                                                                       \
    TYPE(ES, es, "libves.so")                                                                                          \
    TYPE(EXTEND, extend, "libpetsc.so", "libHYPRE.so")

#pragma GCC visibility push(default)
extern "C" {

struct MathLibInfo {
    char type[128];
    char libName[128];
    int index;
};

constexpr int known_libraries = 27;

struct DependencyGraph {
    int nodeCount, typeCount;
    MathLibInfo node[known_libraries];
    int adj[known_libraries][known_libraries];  // adj[a][b]: b is opened before a
};

extern const MathLibInfo mathLibs[known_libraries];
extern MathLibInfo mathLibLoadingSequence[known_libraries];
extern int g_mathLibLoadingCount;

// The open libraries, by type and position in the type's list; null where none is open.
extern void* g_dlHandleInfoList[27][124];

#define TYPE(NAME, name, ...) +1
extern const char* const g_mathLibType[0 LIBRARY_TYPES(TYPE)];
#undef TYPE

// The type of a text like "VBLAS", 13 for an unknown one.
int getMathLibType(const char* type);

// The position of a file name in the list of its type; the length of the list when it is not there.
#define TYPE(NAME, name, ...)                      \
    extern const char* const g_v##name##LibName[]; \
    int getV##name##Lib(const char* file);
LIBRARY_TYPES(TYPE)
#undef TYPE

int GetLibNameIndex(const MathLibInfo* library);  // the same for a record; 123 for an unknown type
int GetLibIndex(const char* file);                // the position in mathLibs, or -1

void InitDependencyGraph(DependencyGraph* graph);
int FindLocation(const DependencyGraph* graph, const MathLibInfo* library);
void dfs(const DependencyGraph* graph, const MathLibInfo* library, int* visited);
void InitMathLibLoadSqquence();
}
#pragma GCC visibility pop

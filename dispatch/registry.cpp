// The known libraries and their load order: a depth-first walk places every library after those that it needs.
#include "dispatch/registry.hpp"

#include <cstdio>
#include <cstring>

namespace {

// A linear search. A text that is not in the list gives N, one past its last place, so callers can
// tell a miss from a hit without a negative number.
template <int N> int position(const char* const (&list)[N], const char* text)
{
    int i = 0;
    while (i < N && std::strcmp(list[i], text)) ++i;
    return i;
}

// Each pair becomes one edge of the graph. Both names must stand in mathLibs, because their
// indices address the matrix directly, and the pairs must not form a cycle, which dfs doesn't
// detect.
constexpr struct {
    const char *library, *before;
} dependencies[] = {
    {"libvscasolver.so", "libvservice.so"},
    {"libvscasolver.so", "libvscalapack.so"},
    {"libvscasolver.so", "libvlapack_full.so"},
    {"libvsolver.so", "libvservice.so"},
    {"libvsolver.so", "libvlapack_full.so"},
    {"libvscalapack.so", "libvservice.so"},
    {"libvscalapack.so", "libvscalapack_full.so"},
    {"libvscalapack.so", "libvlapack_full.so"},
    {"libvlapack.so", "libvlapack_full.so"},
    {"libvlapack.so", "libvservice.so"},
    {"libvlapack_full.so", "libvblas.so"},
    {"libvscalapack_full.so", "libvlapack.so"},
    {"libvscalapack_full.so", "libvblas.so"},
    {"libvvsl.so", "libvm.so"},
    {"libvvsl.so", "libvsvml.so"},
};

}  // namespace

// The order of this list decides between libraries that don't depend on each other.
constinit const MathLibInfo mathLibs[known_libraries] = {
    {"VSVML", "libvm_l9.so", 0},
    {"VSVML", "libvm.so", 1},
    {"VSVML", "libvsvml.so", 2},
    {"VSVML", "libvvml.so", 3},
    {"VSPBLAS", "libvspblas.so", 4},
    {"VSOLVER", "libvscasolver.so", 5},
    {"VSOLVER", "libvsolver.so", 6},
    {"VLAPACK", "libvscalapack.so", 7},
    {"VLAPACK", "libvlapack.so", 8},
    {"VSERVICE", "libvservice.so", 9},
    {"VLAPACK", "libvlapack_full.so", 10},
    {"VLAPACK", "libvscalapack_full.so", 11},
    {"VCONV", "libvconv.so", 12},
    {"VFFT", "libvfft.so", 13},
    {"VFFT", "libvfft_mpi.so", 14},
    {"VFFT", "libvfftf.so", 15},
    {"VFFT", "libvfftf_mpi.so", 16},
    {"VFFT", "libvffth.so", 17},
    {"VFFT", "libvffth_mpi.so", 18},
    {"VIPL", "libvipl_omp.so", 19},
    {"VIPL", "libvipl.so", 20},
    {"VBLAS", "libvblas.so", 21},
    {"VNPY", "libvnpy.so", 22},
    {"VVSL", "libvvsl.so", 23},
    {"VES", "libves.so", 24},
    {"VEXTEND", "libpetsc.so", 25},
    {"VEXTEND", "libHYPRE.so", 26},
};

constinit MathLibInfo mathLibLoadingSequence[known_libraries] = {};
constinit int g_mathLibLoadingCount = 0;
// An unknown type, row 13 or column 123, still falls inside these bounds.
constinit void* g_dlHandleInfoList[27][124] = {};

#define TYPE(NAME, name, ...) "V" #NAME,
constinit const char* const g_mathLibType[] = {LIBRARY_TYPES(TYPE)};
#undef TYPE

#define TYPE(NAME, name, ...)                                         \
    constinit const char* const g_v##name##LibName[] = {__VA_ARGS__}; \
    int getV##name##Lib(const char* file) { return position(g_v##name##LibName, file); }
LIBRARY_TYPES(TYPE)
#undef TYPE

int getMathLibType(const char* type) { return position(g_mathLibType, type); }

// Each expanded line compares one type and moves row on by one, so the tests run in the order of
// g_mathLibType. For "VFFT" and "libvfftf.so" the seventh test matches, and the result is 2.
int GetLibNameIndex(const MathLibInfo* library)
{
    int row = 0;
#define TYPE(NAME, name, ...) \
    if (!std::strcmp(library->type, g_mathLibType[row++])) return getV##name##Lib(library->libName);
    LIBRARY_TYPES(TYPE)
#undef TYPE
    return 123;
}

// Returns the index written in the record. It has to equal the record's place in mathLibs, since
// InitDependencyGraph uses it as a node number.
int GetLibIndex(const char* file)
{
    for (const MathLibInfo& library : mathLibs)
        if (!std::strcmp(library.libName, file)) return library.index;
    return -1;
}

void InitDependencyGraph(DependencyGraph* graph)
{
    *graph = {};
    graph->nodeCount = known_libraries;
    graph->typeCount = sizeof g_mathLibType / sizeof *g_mathLibType;
    std::memcpy(graph->node, mathLibs, sizeof mathLibs);
    for (const auto& [library, before] : dependencies) graph->adj[GetLibIndex(library)][GetLibIndex(before)] = 1;
}

// Type and file name must both match; the index is not compared.
int FindLocation(const DependencyGraph* graph, const MathLibInfo* library)
{
    for (int n = 0; n < graph->nodeCount; ++n)
        if (!std::strcmp(graph->node[n].type, library->type) && !std::strcmp(graph->node[n].libName, library->libName)) return n;
    return -1;
}

void dfs(const DependencyGraph* graph, const MathLibInfo* library, int* visited)
{
    const int n = FindLocation(graph, library);
    if (n < 0) {
        std::printf("error location : %d\n", n);
        return;
    }
    // The libraries needed come first, in the order of mathLibs. From libvscasolver.so the walk
    // appends libvservice.so, libvblas.so, libvlapack_full.so, libvlapack.so,
    // libvscalapack_full.so, libvscalapack.so and then libvscasolver.so itself.
    for (int before = 0; before < graph->nodeCount; ++before)
        if (graph->adj[n][before] && !visited[before]) dfs(graph, &graph->node[before], visited);
    // Marked only after the recursion. Callers test the mark before they call, so each library is
    // appended once and the sequence can't outgrow its array.
    visited[n] = 1;
    MathLibInfo& next = mathLibLoadingSequence[g_mathLibLoadingCount++];
    next = *library;
    // In the sequence the index no longer tells the place in mathLibs.
    next.index = 0;
}

void InitMathLibLoadSqquence()
{
    DependencyGraph graph;
    InitDependencyGraph(&graph);
    int visited[known_libraries] = {};
    // Starting again from zero lets a repeated call rebuild the sequence instead of appending to
    // it.
    g_mathLibLoadingCount = 0;
    // Every node serves as a start, so libraries without any dependency get a place too.
    for (int n = 0; n < known_libraries; ++n)
        if (!visited[n]) dfs(&graph, &graph.node[n], visited);
}

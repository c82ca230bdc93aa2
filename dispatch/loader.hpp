// What the loader shows: everything here is exported.
#pragma once
#include <pthread.h>

#pragma GCC visibility push(default)
extern "C" {

// The columns of g_dlHandleInfoList with the selected builds of the Fourier transforms and of the interpolation library.
extern int g_vfftCustomizedType, g_vfftfCustomizedType, g_vffthCustomizedType, g_viplCustomizedType;

// Settings from the environment; null: not set and without a default.
extern const char *g_arxvmlSelectedLable, *g_arxBlasSelectedLable, *g_arxSpblasSelectedLable, *g_arxFttType, *g_arxIplType;

extern const char* const g_arxPathTbl[8];  // the directory of a processor type
extern const char* const NOARCH;
extern pthread_mutex_t dl_mutex;

// Variables of the communication layer of distributed linear algebra. Programs find them here; nothing here reads them.
extern int BI_MaxNCtxt;
extern void* BI_MyContxts;

void PlatformCheck();
void DlcloseSharedLib();
int TessaroDetectCpu();
void SolveArxRtEnvParam();
const char* GetArxLibPath();

// The shared libraries in a directory and below it; null when one of the directories can't be read. The list and its texts
// come from malloc.
char** FindSoFiles(const char* directory, int* count);

bool IsContainLapackFull(const char* const* paths, int count);
bool IsSkip(bool full, const char* type, const char* file, const char* path);

// Bounded copy and append for path buffers of 1024 bytes.
void CopyString(char* destination, const char* source);
void ConnectString(char* destination, const char* source);

void PostDeal();
void* getExternSymbol(void* library, const char* name);
}
#pragma GCC visibility pop

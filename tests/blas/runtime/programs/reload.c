/* reload LIBRARY: loads and unloads it 100 times and prints how many mappings that leaves behind, apart from those of the first time:
 * a compiler may link the C++ library, which never unloads. */
#include <dlfcn.h>
#include <stdio.h>

static int mappings(void)
{
    FILE* maps = fopen("/proc/self/maps", "r");
    int lines = 0;
    for (int c; (c = getc(maps)) != EOF;) lines += c == '\n';
    fclose(maps);
    return lines;
}

int main(int argc, char** argv)
{
    (void)argc;
    int before = 0;
    for (int i = 0; i < 100; ++i) {
        void* library = dlopen(argv[1], RTLD_NOW);
        if (!library) return puts(dlerror()), 1;
        dlclose(library);
        if (i == 0) before = mappings();
    }
    printf("%d\n", mappings() - before);
    return 0;
}

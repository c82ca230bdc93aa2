/* A stand-in for the parallel runtime libvupl: windows of memory that the processes of one machine share. */
#include <fcntl.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/mman.h>
#include <unistd.h>

struct callbacks {
    int (*all_gather)(const void* send, void* receive, int count, void* comm, int type);
    int (*barrier)(void* comm);
};
struct communicator {
    int size, rank;
    struct callbacks callbacks;
    void* comm;
};
struct part { /* the memory of one process, which is a file for the others */
    long process, number, length;
};
struct window {
    int size;
    struct part* parts;
    void** base;
};

static void find_name(struct part part, char (*name)[80])
{
    snprintf(*name, sizeof *name, "/dev/shm/test-window-%ld-%ld", part.process, part.number);
}

static void* map(struct part part, int flags)
{
    char name[80];
    find_name(part, &name);
    const int file = open(name, O_RDWR | flags, 0600);
    if (file < 0 || (flags && ftruncate(file, part.length))) return NULL;
    void* const base = mmap(NULL, part.length, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    close(file);
    return base == MAP_FAILED ? NULL : base;
}

int vupl_shm_comm_create(int size, int rank, int world_rank, const struct callbacks* callbacks, void* comm, void** made)
{
    if (world_rank != atoi(getenv("OMPI_COMM_WORLD_RANK"))) return -1;
    struct communicator* const c = malloc(sizeof *c);
    *c = (struct communicator){size, rank, *callbacks, comm};
    *made = c;
    return 0;
}
int vupl_shm_comm_destroy(void* comm)
{
    free(comm);
    return 0;
}

int vupl_shm_win_alloc(unsigned long long bytes, void* comm, void** base, void** made)
{
    static long number;
    const struct communicator* const c = comm;
    const struct part mine = {getpid(), ++number, (long)bytes};
    struct window* const w = malloc(sizeof *w);
    *w = (struct window){c->size, calloc(c->size, sizeof(struct part)), calloc(c->size, sizeof(void*))};
    w->base[c->rank] = map(mine, O_CREAT);
    const int longs = sizeof mine / sizeof(long), type_long = 2;
    c->callbacks.all_gather(&mine, w->parts, longs, c->comm, type_long);
    for (int r = 0; r < c->size; ++r)
        if (r != c->rank) w->base[r] = map(w->parts[r], 0);
    c->callbacks.barrier(c->comm);
    char name[80];
    find_name(mine, &name);
    unlink(name); /* all have it open */
    *base = w->base[c->rank];
    *made = w;
    return 0;
}
int vupl_shm_win_query(void* window, int rank, void** base)
{
    const struct window* const w = window;
    *base = w->base[rank];
    return *base && !getenv("NO_SHARED_MEMORY") ? 0 : -1;
}
int vupl_shm_win_free(void* window)
{
    struct window* const w = window;
    for (int r = 0; r < w->size; ++r) munmap(w->base[r], w->parts[r].length);
    free(w->parts), free(w->base), free(w);
    return 0;
}

/* What the transforms don't call. */
int vupl_get_executor_num(void) { return 1; }
int vupl_get_num_executors(void) { return 1; }
int vupl_egroup_create(void) { return -1; }
int vupl_egroup_destroy(void) { return -1; }
int vupl_parallel_for(void) { return -1; }

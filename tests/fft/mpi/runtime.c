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
struct window {
    int size;
    long* length;
    void** base;
};

static void* map(long process, long number, long length, int flags)
{
    char name[80];
    snprintf(name, sizeof name, "/dev/shm/test-window-%ld-%ld", process, number);
    const int file = open(name, O_RDWR | flags, 0600);
    if (file < 0 || (flags && ftruncate(file, length))) return NULL;
    void* const base = mmap(NULL, length, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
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
    const long mine[3] = {getpid(), ++number, (long)bytes};
    long(*const all)[3] = calloc(c->size, sizeof *all);
    struct window* const w = malloc(sizeof *w);
    *w = (struct window){c->size, calloc(c->size, sizeof(long)), calloc(c->size, sizeof(void*))};
    w->base[c->rank] = map(mine[0], mine[1], mine[2], O_CREAT);
    c->callbacks.all_gather(mine, all, 3, c->comm, 2);
    for (int r = 0; r < c->size; ++r) {
        w->length[r] = all[r][2];
        if (r != c->rank) w->base[r] = map(all[r][0], all[r][1], all[r][2], 0);
    }
    c->callbacks.barrier(c->comm);
    char name[80];
    snprintf(name, sizeof name, "/dev/shm/test-window-%ld-%ld", mine[0], mine[1]);
    unlink(name);
    free(all);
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
    for (int r = 0; r < w->size; ++r) munmap(w->base[r], w->length[r]);
    free(w->length), free(w->base), free(w);
    return 0;
}

/* What the transforms don't call. */
int vupl_get_executor_num(void) { return 1; }
int vupl_get_num_executors(void) { return 1; }
int vupl_egroup_create(void) { return -1; }
int vupl_egroup_destroy(void) { return -1; }
int vupl_parallel_for(void) { return -1; }

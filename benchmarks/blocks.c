/* Lists the blocks of instructions that an emulated AArch64 program executes between two marks, with their machine code: a plugin for
 * qemu-aarch64 (plugin interface version 1), built and loaded by counting.py. Marks are calls of benchmark_mark(). For every two of them,
 * writes lines "COUNT ADDRESS FUNCTION WORD..." and an empty one to $BLOCKS_OUT. */
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

/* The part of the emulator's plugin interface that is used here: its header isn't packaged everywhere. */
typedef uint64_t qemu_plugin_id_t;
struct qemu_plugin_tb;
struct qemu_plugin_insn;
enum { INLINE_ADD_U64 = 0 };
extern size_t qemu_plugin_tb_n_insns(const struct qemu_plugin_tb* block);
extern struct qemu_plugin_insn* qemu_plugin_tb_get_insn(const struct qemu_plugin_tb* block, size_t i);
extern const void* qemu_plugin_insn_data(const struct qemu_plugin_insn* insn);
extern uint64_t qemu_plugin_insn_vaddr(const struct qemu_plugin_insn* insn);
extern const char* qemu_plugin_insn_symbol(const struct qemu_plugin_insn* insn);
extern void qemu_plugin_register_vcpu_tb_exec_inline(struct qemu_plugin_tb* block, int op, void* to, uint64_t value);
extern void qemu_plugin_register_vcpu_tb_trans_cb(qemu_plugin_id_t id, void (*call)(qemu_plugin_id_t, struct qemu_plugin_tb*));
extern void qemu_plugin_register_vcpu_tb_exec_cb(struct qemu_plugin_tb* block, void (*call)(unsigned, void*), int flags, void* arg);

int qemu_plugin_version = 1;

static struct block {
    struct block* next;
    uint64_t count, address;
    char* function;
    size_t length;
    uint32_t word[];
} * blocks;

/* Every second mark ends what is counted. */
static void mark(unsigned cpu, void* arg)
{
    (void)cpu, (void)arg;
    static FILE* out;
    static int counting;
    if (!out && !(out = fopen(getenv("BLOCKS_OUT"), "w"))) abort();
    for (struct block* b = blocks; b; b->count = 0, b = b->next) {
        if (!b->count || !counting) continue;
        fprintf(out, "%llu %llu %s", (unsigned long long)b->count, (unsigned long long)b->address, b->function);
        for (size_t i = 0; i < b->length; ++i) fprintf(out, " %08x", b->word[i]);
        fputc('\n', out);
    }
    if (counting) fputc('\n', out), fflush(out);
    counting = !counting;
}

static void add_block(qemu_plugin_id_t id, struct qemu_plugin_tb* translated)
{
    (void)id;
    const size_t length = qemu_plugin_tb_n_insns(translated);
    struct block* const b = length ? calloc(1, sizeof *b + length * sizeof(uint32_t)) : NULL;
    if (!b) return;
    const char* const symbol = qemu_plugin_insn_symbol(qemu_plugin_tb_get_insn(translated, 0));
    b->function = strdup(symbol && *symbol ? symbol : "?");
    b->length = length;
    b->address = qemu_plugin_insn_vaddr(qemu_plugin_tb_get_insn(translated, 0));
    for (size_t i = 0; i < length; ++i)
        memcpy(&b->word[i], qemu_plugin_insn_data(qemu_plugin_tb_get_insn(translated, i)), sizeof(uint32_t));
    b->next = blocks;
    blocks = b;
    if (!strcmp(b->function, "benchmark_mark")) qemu_plugin_register_vcpu_tb_exec_cb(translated, mark, 0, NULL);
    qemu_plugin_register_vcpu_tb_exec_inline(translated, INLINE_ADD_U64, &b->count, 1);
}

int qemu_plugin_install(qemu_plugin_id_t id, const void* info, int argc, char** argv)
{
    (void)info, (void)argc, (void)argv;
    qemu_plugin_register_vcpu_tb_trans_cb(id, add_block);
    return 0;
}

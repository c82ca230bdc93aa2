/* Counts the instructions that an emulated AArch64 program executes, by kind and by function: a plugin for qemu-aarch64
 * (plugin interface version 1), built and loaded by the script beside it. Writes lines "COUNT LABEL" to $INSTRUCTIONS_OUT. */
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
extern const char* qemu_plugin_insn_symbol(const struct qemu_plugin_insn* insn);
extern void qemu_plugin_register_vcpu_tb_exec_inline(struct qemu_plugin_tb* block, int op, void* to, uint64_t value);
extern void qemu_plugin_register_vcpu_tb_trans_cb(qemu_plugin_id_t id, void (*call)(qemu_plugin_id_t, struct qemu_plugin_tb*));
extern void qemu_plugin_register_atexit_cb(qemu_plugin_id_t id, void (*call)(qemu_plugin_id_t, void*), void* arg);

#define SHOWN __attribute__((visibility("default")))
SHOWN int qemu_plugin_version = 1;

enum kind { VECTOR_FLOAT, VECTOR_OTHER, SCALAR_FLOAT, MEMORY, BRANCH, OTHER, KINDS };
static const char* const kind_names[KINDS] = {"SVE and SME floating point", "SVE integer, permute and predicate",
    "NEON and scalar floating point", "loads and stores", "branches", "other"};
static uint64_t by_kind[KINDS];

/* By the top-level encoding groups of the instruction set. */
static enum kind kind_of(uint32_t insn)
{
    const uint32_t group = insn >> 25 & 0xf, top = insn >> 29;
    if (group == 0x2) return top >= 4 ? MEMORY : top == 3 ? VECTOR_FLOAT : VECTOR_OTHER;
    if (group == 0x0 && insn >> 31) return VECTOR_FLOAT; /* outer products and their moves */
    if ((group & 0x5) == 0x4) return MEMORY;
    if ((group & 0x7) == 0x7) return SCALAR_FLOAT;
    if ((group & 0xe) == 0xa) return BRANCH;
    return OTHER;
}

enum { TABLE = 16384 };
static struct function {
    char name[500];
    uint64_t count;
} functions[TABLE];

static struct function* function_named(const char* name)
{
    if (!name || !*name) name = "(no symbol)";
    uint32_t hash = 5381;
    for (const char* p = name; *p; ++p) hash = hash * 33 + (unsigned char)*p;
    for (uint32_t i = 0; i < TABLE; ++i) {
        struct function* f = &functions[(hash + i) % TABLE];
        if (!f->name[0]) strncpy(f->name, name, sizeof f->name - 1);
        if (!strncmp(f->name, name, sizeof f->name - 1)) return f;
    }
    return &functions[0];
}

static void count_block(qemu_plugin_id_t id, struct qemu_plugin_tb* block)
{
    (void)id;
    const size_t length = qemu_plugin_tb_n_insns(block);
    if (!length) return;
    uint64_t kinds[KINDS] = {0};
    for (size_t i = 0; i < length; ++i) {
        uint32_t word;
        memcpy(&word, qemu_plugin_insn_data(qemu_plugin_tb_get_insn(block, i)), sizeof word);
        ++kinds[kind_of(word)];
    }
    for (int kind = 0; kind < KINDS; ++kind)
        if (kinds[kind]) qemu_plugin_register_vcpu_tb_exec_inline(block, INLINE_ADD_U64, &by_kind[kind], kinds[kind]);
    struct function* f = function_named(qemu_plugin_insn_symbol(qemu_plugin_tb_get_insn(block, 0)));
    qemu_plugin_register_vcpu_tb_exec_inline(block, INLINE_ADD_U64, &f->count, length);
}

static void report(qemu_plugin_id_t id, void* arg)
{
    (void)id, (void)arg;
    const char* path = getenv("INSTRUCTIONS_OUT");
    FILE* out = path ? fopen(path, "w") : stderr;
    if (!out) return;
    for (int kind = 0; kind < KINDS; ++kind) fprintf(out, "%llu %s\n", (unsigned long long)by_kind[kind], kind_names[kind]);
    for (int i = 0; i < TABLE; ++i)
        if (functions[i].count) fprintf(out, "%llu in %s\n", (unsigned long long)functions[i].count, functions[i].name);
    if (path) fclose(out);
}

SHOWN int qemu_plugin_install(qemu_plugin_id_t id, const void* info, int argc, char** argv)
{
    (void)info, (void)argc, (void)argv;
    qemu_plugin_register_vcpu_tb_trans_cb(id, count_block);
    qemu_plugin_register_atexit_cb(id, report, NULL);
    return 0;
}

// The forwarding entries: one stub per name of entries.def, and the one slow path that they share.
//
// A stub jumps to the address in its slot. It touches no argument and has no frame, so one form serves every prototype. While
// the slot is empty, x16 takes the stub's row to the slow path, which asks resolve() where to go on: at the routine, or at a
// function that returns the entry's failure value.

    .macro  family name, slots
    .bss
    .balign 8
    .globl  \name
    .type   \name, %object
    .size   \name, 8 * \slots
\name:
    .set    cache, .
    .set    slot, 0
    .set    last_slot, \slots - 1
    .skip   8 * \slots
    .set    number, number + 1
    .text
    .endm

    .macro  at next
    .if     slot > \next
    .error  "the names before AT(\next) reach into its slots: a new one goes to the end of its family"
    .endif
    .set    slot, \next
    .endm

    .macro  entry name, failure
    .if     slot > last_slot
    .error  "no slot is left for \name"
    .endif
    .balign 16                      // the path of every later call lies in one 16-byte block
    .globl  \name
    .type   \name, %function
\name:
    adrp    x16, cache + 8 * slot
    ldr     x17, [x16, :lo12:cache + 8 * slot]
    cbz     x17, 1f
    br      x17
1:  adrp    x16, 2f
    add     x16, x16, :lo12:2f
    b       first_call
    .size   \name, . - \name

    .section .rodata                // struct Row of resolve.cpp
    .balign 4
2:  .word   cache + 8 * slot - .
    .word   \failure - .
    .byte   number
    .asciz  "\name"
    .text
    .set    slot, slot + 1
    .endm

#define FAMILY(cache, slots, row, column, message) family cache, slots;
#define AT(number) at number;
#define ENTRY(name, kind) entry name, returns_##kind;

    .set    number, -1
    .text
    .globl  first_entry, last_entry
    .hidden first_entry, last_entry
    .cfi_startproc
first_entry:
#include "dispatch/entries.def"
last_entry:

// Whatever may carry an argument is kept: x0 to x7 and q0 to q7, and x8, the address of a large result. Fortran passes the
// lengths of texts after the declared arguments, so the registers in use can't be told from a prototype.
first_call:
    stp     x29, x30, [sp, #-224]!
    .cfi_def_cfa_offset 224
    .cfi_offset x29, -224
    .cfi_offset x30, -216
    mov     x29, sp
    stp     x0, x1, [sp, #16]
    stp     x2, x3, [sp, #32]
    stp     x4, x5, [sp, #48]
    stp     x6, x7, [sp, #64]
    str     x8, [sp, #80]
    stp     q0, q1, [sp, #96]
    stp     q2, q3, [sp, #128]
    stp     q4, q5, [sp, #160]
    stp     q6, q7, [sp, #192]
    mov     x0, x16
    bl      resolve
    mov     x16, x0
    ldp     q6, q7, [sp, #192]
    ldp     q4, q5, [sp, #160]
    ldp     q2, q3, [sp, #128]
    ldp     q0, q1, [sp, #96]
    ldr     x8, [sp, #80]
    ldp     x6, x7, [sp, #64]
    ldp     x4, x5, [sp, #48]
    ldp     x2, x3, [sp, #32]
    ldp     x0, x1, [sp, #16]
    ldp     x29, x30, [sp], #224
    .cfi_def_cfa_offset 0
    .cfi_restore x29
    .cfi_restore x30
    br      x16
    .cfi_endproc

    .section .note.GNU-stack, "", %progbits

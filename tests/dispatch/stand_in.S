// A library with every routine that the entry library forwards to. Each one passes its name on to arrived().
    .macro  routine name
    .globl  \name
    .type   \name, %function
\name:
    adr     x9, 1f
    b       remember
1:  .asciz  "\name"
    .balign 4
    .endm

#define FAMILY(...)
#define AT(...)
#define ENTRY(name, kind) routine name;

    .text
#include "dispatch/entries.def"

remember:
    adrp    x10, called_routine
    str     x9, [x10, :lo12:called_routine]
    b       arrived

    .section .note.GNU-stack, "", %progbits

// A library with every routine that the entry library forwards to. Each one writes its name behind the result of arrived(). Who looks it up
// is told its address by a function, which changes all registers that may carry arguments.
    .macro  routine name
    .globl  \name
    .type   \name, %gnu_indirect_function
\name:
    adr     x0, 1f
    b       change_registers
1:  adr     x9, 2f
    str     x9, [x8, #32]           // Arrival::routine
    b       arrived
2:  .asciz  "\name"
    .balign 4
    .endm

#define FAMILY(...)
#define AT(...)
#define ENTRY(name, kind) routine name;

    .text
#include "dispatch/entries.def"

change_registers:
    .irp    i, 0, 1, 2, 3, 4, 5, 6, 7
    mvni    v\i\().4s, #0
    .endr
    .irp    i, 1, 2, 3, 4, 5, 6, 7, 8
    mov     x\i, #0
    .endr
    ret

    .section .note.GNU-stack, "", %progbits

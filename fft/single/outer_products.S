// The matrix unit (SME) in single precision. Each function here enters streaming mode, works and leaves it: the compiler knows nothing of
// that mode, in which the vector registers are others, so nothing that it generates may run in between.
    .arch   armv9-a
    .arch_extension sme
    .text

    .macro  enter name
    .globl  \name
    .hidden \name
    .type   \name, %function
\name:
    .cfi_startproc
    stp     x29, x30, [sp, #-96]!
    .cfi_def_cfa_offset 96
    .cfi_offset 29, -96
    .cfi_offset 30, -88
    stp     d8, d9, [sp, #16]           // a change of mode clears the vector registers
    stp     d10, d11, [sp, #32]
    stp     d12, d13, [sp, #48]
    stp     d14, d15, [sp, #64]
    mrs     x9, fpsr                    // and raises all exceptions
    str     x9, [sp, #80]
    mrs     x9, tpidr2_el0
    cbz     x9, 1f
    bl      save_tiles
1:  smstart
    ptrue   p0.s
    .endm

    .macro  leave name
    smstop
    ldr     x9, [sp, #80]
    msr     fpsr, x9
    ldp     d8, d9, [sp, #16]
    ldp     d10, d11, [sp, #32]
    ldp     d12, d13, [sp, #48]
    ldp     d14, d15, [sp, #64]
    ldp     x29, x30, [sp], #96
    .cfi_def_cfa_offset 0
    ret
    .cfi_endproc
    .size   \name, . - \name
    .endm

// A caller has numbers in the tiles. The block at x9 says where they go as soon as somebody else needs the unit; null: nowhere.
save_tiles:
    ldr     x10, [x9]
    cbz     x10, 2f
    ldrh    w11, [x9, #8]               // rows
    rdsvl   x13, #1
    mov     w12, #0
1:  cmp     w12, w11
    b.eq    2f
    str     za[w12, #0], [x10]
    add     x10, x10, x13
    add     w12, w12, #1
    b       1b
2:  msr     tpidr2_el0, xzr
    ret

// First stages: sme_first_16(columns, in, out, matrix) and sme_first_32, for vectors of 16 numbers and 16 columns at a time. A tile
// holds the real or the imaginary parts of 16 outputs, its rows, in these columns. Legs p and R-p have the same cosines and opposite
// sines.
    .macro  one_leg cosine              // at x5
    ld2w    {z0.s, z1.s}, p0/z, [x5]
    fmopa   za0.s, p0/m, p0/m, \cosine\().s, z0.s
    fmopa   za1.s, p0/m, p0/m, \cosine\().s, z1.s
    .endm

    .macro  two_legs cosine, sine, re, im, apart    // at x5 and x6
    ld2w    {z0.s, z1.s}, p0/z, [x5]
    ld2w    {z2.s, z3.s}, p0/z, [x6]
    add     x5, x5, \apart
    sub     x6, x6, \apart
    fadd    z4.s, z0.s, z2.s
    fadd    z5.s, z1.s, z3.s
    fsub    z0.s, z0.s, z2.s
    fsub    z1.s, z1.s, z3.s
    fmopa   \re, p0/m, p0/m, \cosine\().s, z4.s
    fmopa   \im, p0/m, p0/m, \cosine\().s, z5.s
    fmops   \re, p0/m, p0/m, \sine\().s, z1.s
    fmopa   \im, p0/m, p0/m, \sine\().s, z0.s
    .endm

    .macro  sixteen_legs apart          // from x1 on, to tiles 0 and 1
    mov     x5, x1
    one_leg z10
    add     x5, x1, \apart
    add     x6, x1, \apart, lsl #4
    sub     x6, x6, \apart
    .irp    p, 1, 2, 3, 4, 5, 6, 7
    two_legs z1\p, z2\p, za0.s, za1.s, \apart
    .endr
    one_leg z20
    .endm

    .macro  prepare
    lsl     x4, x0, #3                  // from leg to leg
    .irp    p, 0, 1, 2, 3, 4, 5, 6, 7   // cosines and sines of p/16 of a turn; z20 has the cosines of 8/16
    ldr     z1\p, [x3, #\p, mul vl]
    ldr     z2\p, [x3, #\p - 8, mul vl]
    .endr
    mov     w12, #0                     // the columns of a tile, in four groups
    mov     w13, #4
    mov     w14, #8
    mov     w15, #12
    .endm

    enter   sme_first_16
    prepare
    addvl   x2, x2, #16
1:  zero    {za}
    sixteen_legs x4
    .irp    w, 12, 13, 14, 15
    .irp    t, 0, 1, 2, 3
    mova    z0.s, p0/m, za0v.s[w\w, #\t]
    mova    z1.s, p0/m, za1v.s[w\w, #\t]
    st2w    {z0.s, z1.s}, p0, [x2, #8 * (\w - 14) + 2 * \t, mul vl]
    .endr
    .endr
    add     x1, x1, #16 * 8
    add     x2, x2, #16 * 16 * 8
    subs    x0, x0, #16
    b.ne    1b
    leave   sme_first_16

    enter   sme_first_32                // even legs as above, odd ones to tiles 2 and 3
    prepare
    lsl     x7, x4, #1
    addvl   x3, x3, #16
1:  zero    {za}
    sixteen_legs x7
    add     x5, x1, x4
    add     x6, x1, x4, lsl #5
    sub     x6, x6, x4
    .irp    p, 0, 1, 2, 3, 4, 5, 6, 7   // (2p+1)/32
    ldr     z6, [x3, #\p - 8, mul vl]
    ldr     z7, [x3, #\p, mul vl]
    two_legs z6, z7, za2.s, za3.s, x7
    .endr
    .irp    w, 12, 13, 14, 15
    .irp    t, 0, 1, 2, 3
    mova    z0.s, p0/m, za0v.s[w\w, #\t]
    mova    z1.s, p0/m, za1v.s[w\w, #\t]
    mova    z2.s, p0/m, za2v.s[w\w, #\t]
    mova    z3.s, p0/m, za3v.s[w\w, #\t]
    fadd    z4.s, z0.s, z2.s
    fadd    z5.s, z1.s, z3.s
    fsub    z6.s, z0.s, z2.s
    fsub    z7.s, z1.s, z3.s
    st2w    {z4.s, z5.s}, p0, [x2, #4 * \t, mul vl]
    st2w    {z6.s, z7.s}, p0, [x2, #4 * \t + 2, mul vl]
    .endr
    add     x2, x2, #4 * 32 * 8
    .endr
    add     x1, x1, #16 * 8
    subs    x0, x0, #16
    b.ne    1b
    leave   sme_first_32

// sme_transpose_complex(rows, columns, in, from row to row there, out, from row to row there), for vectors of any length: squares go in
// by rows and out by columns.
    enter   sme_transpose_complex
    lsl     x3, x3, #3
    lsl     x5, x5, #3
    mov     x6, #0                      // column
1:  whilelt p1.d, x6, x1
    b.none  6f
    mov     x7, #0                      // row
2:  whilelt p2.d, x7, x0
    b.none  5f
    madd    x8, x7, x3, x2
    add     x8, x8, x6, lsl #3
    cntp    x9, p2, p2.d
    mov     w12, #0
3:  ld1d    {za0h.d[w12, #0]}, p1/z, [x8]
    add     x8, x8, x3
    add     w12, w12, #1
    cmp     w12, w9
    b.ne    3b
    madd    x8, x6, x5, x4
    add     x8, x8, x7, lsl #3
    cntp    x9, p1, p1.d
    mov     w12, #0
4:  st1d    {za0v.d[w12, #0]}, p2, [x8]
    add     x8, x8, x5
    add     w12, w12, #1
    cmp     w12, w9
    b.ne    4b
    incd    x7
    b       2b
5:  incd    x6
    b       1b
6:  leave   sme_transpose_complex
    .section .note.GNU-stack, "", %progbits

/* Distributed Fourier transforms: the arrays are divided over the processes of an MPI communicator.
 *
 * The local_size functions tell every process which rows it holds and how many elements to allocate; that room serves as
 * input, output and for the exchange. All processes make a plan together, with the same arguments; a plan is null on all of
 * them or on none. Threads that plan or transform at the same time need a communicator each. There are two families:
 *
 *     arx_fft_mpi_plan_dft_3d and others       1 to 3 dimensions, of which the first is divided: no use for more processes than rows
 *     arx_fft_mpi_plan_dft_3d_ext and others   3 dimensions, divided along one or two of them, or into boxes of the caller's
 *
 * What follows is about the first; the rules of the second stand at the end. A plan is executed and destroyed like those of vfft.h, but
 * overwrites its input, unless it is told to preserve it, which c2r can't. If it may write to one array only, it takes as much memory again
 * while it runs.
 *
 * One-dimensional transforms are complex, and need two processes at least and a length that isn't prime. Those of a batch (howmany)
 * are interleaved, number by number.
 *
 * Real data have rows of 2*(n/2 + 1) elements, in place and out of place. For them local_size takes the lengths of the half
 * spectrum, and its result counts complex numbers:
 *
 *     ptrdiff_t rows, first, size = arx_fft_mpi_local_size_2d(n0, n1 / 2 + 1, comm, &rows, &first);
 *     arx_fft_complex *out = malloc(size * sizeof *out);
 *     double *in = malloc(size * sizeof *out);
 *     arx_fft_plan plan = arx_fft_mpi_plan_dft_r2c_2d(n0, n1, in, out, comm, 0);
 *
 * Fortran programs need an interface (bind(C)) for each distributed function that they call: examples/layers.f90 shows some. Those that
 * take a communicator have names with _f03 at the end. The second family has none for Fortran: make such plans in a function in C. */
#ifndef VFFT_MPI_H
#define VFFT_MPI_H

#include <mpi.h>
#include <stddef.h>

#include "vfft.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

#define ARX_FFT_PRESERVE_INPUT 16u
#define ARX_FFT_MPI_SCRAMBLED_IN 0x08000000u  /* one dimension: skip the first exchange, */
#define ARX_FFT_MPI_SCRAMBLED_OUT 0x10000000u /* or the last; the two fit together */
#define ARX_FFT_MPI_TRANSPOSED_IN 0x20000000u /* more dimensions: the first two have changed places, */
#define ARX_FFT_MPI_TRANSPOSED_OUT 0x40000000u
/* In 2 dimensions the real side can't be transposed: r2c takes no TRANSPOSED_IN, and c2r no TRANSPOSED_OUT alone. Beside any other flag
 * c2r takes it, and ignores it. plan_transpose takes neither TRANSPOSED_IN nor TRANSPOSED_OUT alone: its way back is a plan with n0 and n1
 * exchanged. */

/* Blocks are rows per process of the first dimension, and of the second one in the transposed layout; 0 divides evenly.
 * Where a name ends in f03, the communicator is a Fortran handle. */
#define VFFT_MPI_PLANNERS(PREFIX, REAL, SUFFIX, COMM)                                                                                      \
    ptrdiff_t PREFIX##mpi_local_size_many_transposed##SUFFIX(int rank, const ptrdiff_t* n, ptrdiff_t howmany, ptrdiff_t block0,            \
        ptrdiff_t block1, COMM comm, ptrdiff_t* local_n0, ptrdiff_t* local_0_start, ptrdiff_t* local_n1, ptrdiff_t* local_1_start);        \
    ptrdiff_t PREFIX##mpi_local_size_many##SUFFIX(                                                                                         \
        int rank, const ptrdiff_t* n, ptrdiff_t howmany, ptrdiff_t block0, COMM comm, ptrdiff_t* local_n0, ptrdiff_t* local_0_start);      \
    ptrdiff_t PREFIX##mpi_local_size_transposed##SUFFIX(int rank, const ptrdiff_t* n, COMM comm, ptrdiff_t* local_n0,                      \
        ptrdiff_t* local_0_start, ptrdiff_t* local_n1, ptrdiff_t* local_1_start);                                                          \
    ptrdiff_t PREFIX##mpi_local_size##SUFFIX(int rank, const ptrdiff_t* n, COMM comm, ptrdiff_t* local_n0, ptrdiff_t* local_0_start);      \
    ptrdiff_t PREFIX##mpi_local_size_many_1d##SUFFIX(ptrdiff_t n0, ptrdiff_t howmany, COMM comm, int sign, unsigned flags,                 \
        ptrdiff_t* local_ni, ptrdiff_t* local_i_start, ptrdiff_t* local_no, ptrdiff_t* local_o_start);                                     \
    ptrdiff_t PREFIX##mpi_local_size_1d##SUFFIX(ptrdiff_t n0, COMM comm, int sign, unsigned flags, ptrdiff_t* local_ni,                    \
        ptrdiff_t* local_i_start, ptrdiff_t* local_no, ptrdiff_t* local_o_start);                                                          \
    ptrdiff_t PREFIX##mpi_local_size_2d##SUFFIX(ptrdiff_t n0, ptrdiff_t n1, COMM comm, ptrdiff_t* local_n0, ptrdiff_t* local_0_start);     \
    ptrdiff_t PREFIX##mpi_local_size_2d_transposed##SUFFIX(ptrdiff_t n0, ptrdiff_t n1, COMM comm, ptrdiff_t* local_n0,                     \
        ptrdiff_t* local_0_start, ptrdiff_t* local_n1, ptrdiff_t* local_1_start);                                                          \
    ptrdiff_t PREFIX##mpi_local_size_3d##SUFFIX(                                                                                           \
        ptrdiff_t n0, ptrdiff_t n1, ptrdiff_t n2, COMM comm, ptrdiff_t* local_n0, ptrdiff_t* local_0_start);                               \
    ptrdiff_t PREFIX##mpi_local_size_3d_transposed##SUFFIX(ptrdiff_t n0, ptrdiff_t n1, ptrdiff_t n2, COMM comm, ptrdiff_t* local_n0,       \
        ptrdiff_t* local_0_start, ptrdiff_t* local_n1, ptrdiff_t* local_1_start);                                                          \
                                                                                                                                           \
    PREFIX##plan PREFIX##mpi_plan_many_transpose##SUFFIX(ptrdiff_t n0, ptrdiff_t n1, ptrdiff_t howmany, ptrdiff_t block0,                  \
        ptrdiff_t block1, REAL* in, REAL* out, COMM comm, unsigned flags);                                                                 \
    PREFIX##plan PREFIX##mpi_plan_transpose##SUFFIX(ptrdiff_t n0, ptrdiff_t n1, REAL* in, REAL* out, COMM comm, unsigned flags);           \
                                                                                                                                           \
    PREFIX##plan PREFIX##mpi_plan_many_dft##SUFFIX(int rank, const ptrdiff_t* n, ptrdiff_t howmany, ptrdiff_t block, ptrdiff_t tblock,     \
        PREFIX##complex* in, PREFIX##complex* out, COMM comm, int sign, unsigned flags);                                                   \
    PREFIX##plan PREFIX##mpi_plan_dft##SUFFIX(                                                                                             \
        int rank, const ptrdiff_t* n, PREFIX##complex* in, PREFIX##complex* out, COMM comm, int sign, unsigned flags);                     \
    PREFIX##plan PREFIX##mpi_plan_dft_1d##SUFFIX(                                                                                          \
        ptrdiff_t n0, PREFIX##complex* in, PREFIX##complex* out, COMM comm, int sign, unsigned flags);                                     \
    PREFIX##plan PREFIX##mpi_plan_dft_2d##SUFFIX(                                                                                          \
        ptrdiff_t n0, ptrdiff_t n1, PREFIX##complex* in, PREFIX##complex* out, COMM comm, int sign, unsigned flags);                       \
    PREFIX##plan PREFIX##mpi_plan_dft_3d##SUFFIX(                                                                                          \
        ptrdiff_t n0, ptrdiff_t n1, ptrdiff_t n2, PREFIX##complex* in, PREFIX##complex* out, COMM comm, int sign, unsigned flags);         \
                                                                                                                                           \
    PREFIX##plan PREFIX##mpi_plan_many_r2r##SUFFIX(int rank, const ptrdiff_t* n, ptrdiff_t howmany, ptrdiff_t block, ptrdiff_t tblock,     \
        REAL* in, REAL* out, COMM comm, const unsigned* kinds, unsigned flags);                                                            \
    PREFIX##plan PREFIX##mpi_plan_r2r##SUFFIX(                                                                                             \
        int rank, const ptrdiff_t* n, REAL* in, REAL* out, COMM comm, const unsigned* kinds, unsigned flags);                              \
    PREFIX##plan PREFIX##mpi_plan_r2r_2d##SUFFIX(                                                                                          \
        ptrdiff_t n0, ptrdiff_t n1, REAL* in, REAL* out, COMM comm, unsigned kind0, unsigned kind1, unsigned flags);                       \
    PREFIX##plan PREFIX##mpi_plan_r2r_3d##SUFFIX(ptrdiff_t n0, ptrdiff_t n1, ptrdiff_t n2, REAL* in, REAL* out, COMM comm, unsigned kind0, \
        unsigned kind1, unsigned kind2, unsigned flags);                                                                                   \
                                                                                                                                           \
    PREFIX##plan PREFIX##mpi_plan_many_dft_r2c##SUFFIX(int rank, const ptrdiff_t* n, ptrdiff_t howmany, ptrdiff_t block, ptrdiff_t tblock, \
        REAL* in, PREFIX##complex* out, COMM comm, unsigned flags);                                                                        \
    PREFIX##plan PREFIX##mpi_plan_dft_r2c##SUFFIX(                                                                                         \
        int rank, const ptrdiff_t* n, REAL* in, PREFIX##complex* out, COMM comm, unsigned flags);                                          \
    PREFIX##plan PREFIX##mpi_plan_dft_r2c_2d##SUFFIX(                                                                                      \
        ptrdiff_t n0, ptrdiff_t n1, REAL* in, PREFIX##complex* out, COMM comm, unsigned flags);                                            \
    PREFIX##plan PREFIX##mpi_plan_dft_r2c_3d##SUFFIX(                                                                                      \
        ptrdiff_t n0, ptrdiff_t n1, ptrdiff_t n2, REAL* in, PREFIX##complex* out, COMM comm, unsigned flags);                              \
    PREFIX##plan PREFIX##mpi_plan_many_dft_c2r##SUFFIX(int rank, const ptrdiff_t* n, ptrdiff_t howmany, ptrdiff_t block, ptrdiff_t tblock, \
        PREFIX##complex* in, REAL* out, COMM comm, unsigned flags);                                                                        \
    PREFIX##plan PREFIX##mpi_plan_dft_c2r##SUFFIX(                                                                                         \
        int rank, const ptrdiff_t* n, PREFIX##complex* in, REAL* out, COMM comm, unsigned flags);                                          \
    PREFIX##plan PREFIX##mpi_plan_dft_c2r_2d##SUFFIX(                                                                                      \
        ptrdiff_t n0, ptrdiff_t n1, PREFIX##complex* in, REAL* out, COMM comm, unsigned flags);                                            \
    PREFIX##plan PREFIX##mpi_plan_dft_c2r_3d##SUFFIX(                                                                                      \
        ptrdiff_t n0, ptrdiff_t n1, ptrdiff_t n2, PREFIX##complex* in, REAL* out, COMM comm, unsigned flags);

#define VFFT_MPI_INTERFACE(PREFIX, REAL)                                                                          \
    VFFT_MPI_PLANNERS(PREFIX, REAL, , MPI_Comm)                                                                   \
    VFFT_MPI_PLANNERS(PREFIX, REAL, _f03, MPI_Fint)                                                               \
    void PREFIX##mpi_execute_dft(const PREFIX##plan plan, PREFIX##complex* in, PREFIX##complex* out);             \
    void PREFIX##mpi_execute_dft_r2c(const PREFIX##plan plan, REAL* in, PREFIX##complex* out);                    \
    void PREFIX##mpi_execute_dft_c2r(const PREFIX##plan plan, PREFIX##complex* in, REAL* out);                    \
    void PREFIX##mpi_execute_r2r(const PREFIX##plan plan, REAL* in, REAL* out);                                   \
    /* A grid of p processes over an array of n: the first and last index of each, three for three dimensions. */ \
    void PREFIX##mpi_split_world(const int* n, const int* p, int* lo, int* hi);                                   \
    /* There is nothing to set up, to clean up or to share. */                                                    \
    void PREFIX##mpi_init(void);                                                                                  \
    void PREFIX##mpi_cleanup(void);                                                                               \
    void PREFIX##mpi_gather_wisdom(MPI_Comm comm);                                                                \
    void PREFIX##mpi_broadcast_wisdom(MPI_Comm comm);

/* The extended family: arrays of three dimensions in any boxes, divided into slabs (whole planes) or pencils (whole lines) while they
 * are transformed. MPI must provide MPI_THREAD_MULTIPLE, and a process holds fewer than 2^31 real numbers.
 *
 * Bounds and sizes are given axis by axis, the last index included; an order lists the axes from the contiguous one to the
 * slowest, and null stands for 0, 1, 2: here the first axis lies contiguous, not the last. Orders are the same on all processes. Boxes may
 * overlap, but have to cover the array. That of a process without data has hi = lo - 1 on some axis; its arrays may be null. Real data have
 * no padding, and of their spectrum axis 0 is stored by half:
 *
 *     const int order[3] = {2, 0, 1};
 *     reals = arx_fft_mpi_local_size_3d_ext(n0, n1, n2, comm, 1, lo, hi);
 *     complex_numbers = arx_fft_mpi_local_size_3d_transposed_ext(n0 / 2 + 1, n1, n2, comm, 1, order, lo, hi);
 *     there = arx_fft_mpi_plan_dft_r2c_3d_ext(n0, n1, n2, NULL, order, comm, (FftMpiExtOptions){0, 1});
 *     back = arx_fft_mpi_plan_dft_c2r_3d_ext(n0, n1, n2, order, NULL, comm, (FftMpiExtOptions){0, 1});
 *
 * This order leaves a spectrum where it is computed, which saves an exchange in each direction. Slabs are for no more processes than an
 * axis has planes, pencils for more: best a number with two similar factors. Small data on many processes are faster in pencils, too: of
 * 1,000 processes each sends 63 messages instead of 1,998. A plan holds work memory of two to four times what its process has of the data.
 *
 * A complex plan does both directions. The first kind of an r2r transform is that of the axis which in_order names first, and so on. */
typedef struct FftMpiExtOptions {
    int reserved;
    int decompose_type; /* 0 slabs, 1 pencils */
} FftMpiExtOptions;

#define VFFT_MPI_EXTENDED(PREFIX, REAL)                                                                                                  \
    typedef struct PREFIX##mpi_ext_node* PREFIX##mpi_ext_plan;                                                                           \
                                                                                                                                         \
    /* The box that a process holds; the result is its number of elements, or -1. */                                                     \
    ptrdiff_t PREFIX##mpi_local_size_ext(int rank, const ptrdiff_t* n, MPI_Comm comm, int decompose_type, ptrdiff_t* lo, ptrdiff_t* hi); \
    ptrdiff_t PREFIX##mpi_local_size_transposed_ext(                                                                                     \
        int rank, const ptrdiff_t* n, MPI_Comm comm, int decompose_type, const int* order, ptrdiff_t* lo, ptrdiff_t* hi);                \
    ptrdiff_t PREFIX##mpi_local_size_3d_ext(                                                                                             \
        ptrdiff_t n0, ptrdiff_t n1, ptrdiff_t n2, MPI_Comm comm, int decompose_type, ptrdiff_t* lo, ptrdiff_t* hi);                      \
    ptrdiff_t PREFIX##mpi_local_size_3d_transposed_ext(                                                                                  \
        ptrdiff_t n0, ptrdiff_t n1, ptrdiff_t n2, MPI_Comm comm, int decompose_type, const int* order, ptrdiff_t* lo, ptrdiff_t* hi);    \
                                                                                                                                         \
    /* For boxes of the caller's; the first argument is not read. */                                                                     \
    PREFIX##mpi_ext_plan PREFIX##mpi_plan_create(int unused, const int* in_lo, const int* in_hi, const int* in_order, const int* out_lo, \
        const int* out_hi, const int* out_order, MPI_Comm comm, FftMpiExtOptions options);                                               \
    PREFIX##mpi_ext_plan PREFIX##mpi_plan_create_r2c(int unused, const int* in_lo, const int* in_hi, const int* in_order,                \
        const int* out_lo, const int* out_hi, const int* out_order, MPI_Comm comm, FftMpiExtOptions options);                            \
    PREFIX##mpi_ext_plan PREFIX##mpi_plan_create_c2r(int unused, const int* in_lo, const int* in_hi, const int* in_order,                \
        const int* out_lo, const int* out_hi, const int* out_order, MPI_Comm comm, FftMpiExtOptions options);                            \
    PREFIX##mpi_ext_plan PREFIX##mpi_plan_create_r2r(int unused, const int* in_lo, const int* in_hi, const int* in_order,                \
        const int* out_lo, const int* out_hi, const int* out_order, const int* kinds, MPI_Comm comm, FftMpiExtOptions options);          \
                                                                                                                                         \
    /* For the boxes that local_size_transposed_ext gives. */                                                                            \
    PREFIX##mpi_ext_plan PREFIX##mpi_plan_dft_3d_ext(                                                                                    \
        int n0, int n1, int n2, const int* in_order, const int* out_order, MPI_Comm comm, FftMpiExtOptions options);                     \
    PREFIX##mpi_ext_plan PREFIX##mpi_plan_dft_r2c_3d_ext(                                                                                \
        int n0, int n1, int n2, const int* in_order, const int* out_order, MPI_Comm comm, FftMpiExtOptions options);                     \
    PREFIX##mpi_ext_plan PREFIX##mpi_plan_dft_c2r_3d_ext(                                                                                \
        int n0, int n1, int n2, const int* in_order, const int* out_order, MPI_Comm comm, FftMpiExtOptions options);                     \
    PREFIX##mpi_ext_plan PREFIX##mpi_plan_r2r_3d_ext(int n0, int n1, int n2, const int* in_order, const int* out_order, int kind0,       \
        int kind1, int kind2, MPI_Comm comm, FftMpiExtOptions options);                                                                  \
    void PREFIX##destroy_plan_ext(PREFIX##mpi_ext_plan plan);                                                                            \
                                                                                                                                         \
    /* With normalize = 1 the result is divided by the number of elements. The input is kept unless it is the output too. */             \
    void PREFIX##mpi_execute_dft_ext(PREFIX##mpi_ext_plan plan, const REAL* in, REAL* out, unsigned normalize, int sign);                \
    void PREFIX##mpi_execute_dft_r2c_ext(PREFIX##mpi_ext_plan plan, const REAL* in, REAL* out, unsigned normalize);                      \
    void PREFIX##mpi_execute_dft_c2r_ext(PREFIX##mpi_ext_plan plan, const REAL* in, REAL* out, unsigned normalize);                      \
    void PREFIX##mpi_execute_r2r_ext(PREFIX##mpi_ext_plan plan, const REAL* in, REAL* out, unsigned normalize);                          \
    void PREFIX##mpi_forward_c2c(PREFIX##mpi_ext_plan plan, const REAL* in, REAL* out, unsigned normalize);                              \
    void PREFIX##mpi_backward_c2c(PREFIX##mpi_ext_plan plan, const REAL* in, REAL* out, unsigned normalize);                             \
    void PREFIX##mpi_forward_r2c(PREFIX##mpi_ext_plan plan, const REAL* in, REAL* out, unsigned normalize);                              \
    void PREFIX##mpi_backward_c2r(PREFIX##mpi_ext_plan plan, const REAL* in, REAL* out, unsigned normalize);

VFFT_MPI_INTERFACE(arx_fft_, double)
VFFT_MPI_INTERFACE(arx_fftf_, float)
VFFT_MPI_INTERFACE(arx_ffth_, __fp16)
VFFT_MPI_EXTENDED(arx_fft_, double)
VFFT_MPI_EXTENDED(arx_fftf_, float)
VFFT_MPI_EXTENDED(arx_ffth_, __fp16)

/* Sets the times of an extended plan to zero; takes a plan of the library that the program is linked to. */
void scal_profile_init(void* plan);

#undef VFFT_MPI_EXTENDED
#undef VFFT_MPI_INTERFACE
#undef VFFT_MPI_PLANNERS

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif

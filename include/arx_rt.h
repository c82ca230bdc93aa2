/* The entry library: link with -larx_rt and call the routines of the library family.
 *
 * Name it last. It passes on functions called dfs, function, reshape or second, and another library that has one of its own by such
 * a name would call this one's if it came later.
 *
 * When it is loaded it opens the libraries that are installed beside it, in the builds that suit the processor, and passes calls
 * on to them. The routines are declared in the libraries' own headers, such as vblas.h. These it doesn't pass on:
 *
 *     vblas       products of bf16 numbers and of packed 8-bit integers, BlasGetNumThreads and its relatives, cblas_xerbla
 *     transforms  scaled ones, plan_upsampling_2d, plan_with_nthreads_local, set_timelimit, version, mpi_local_size_..._transposed_ext,
 *                 mpi_..._wisdom, scal_profile_init and all entries for Fortran
 *
 * For them a program is linked with the library itself, named before -larx_rt: in the other order its plans can't be executed. It finds
 * transforms through -larx_rt only with ARX_FFT_TYPE=mpi in its environment.
 *
 * This header declares what the entry library itself has to offer: texts and formatted print in buffers of a known size,
 * messages, and what it found at start-up. */
#ifndef ARX_RT_H
#define ARX_RT_H

#include <stdarg.h>
#include <stddef.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* ---- Texts in buffers of a known size ----
 *
 * capacity counts the bytes of the destination with the terminator: 1 to 2147483647. Nothing is written past it. */

/* Copy and append. 0: done. 22: the destination is null. 34: the capacity is out of range. The other failures leave an
 * empty text. 150: the source is null, or the text to be continued has no end. 162: the result does not fit.
 * 182: the source overlaps the result. */
int strcpy_s(char* destination, size_t capacity, const char* source);
int strcat_s(char* destination, size_t capacity, const char* source);

/* What strcpy_s answers when it can't copy; 0 for a text that fits. */
int strcpy_error(char* destination, size_t capacity, const char* source);

/* Formatted print of at most count characters: their number, or -1. An output that is longer than count is cut and
 * answered with -1. One that does not fit into the destination leaves an empty text. */
int snprintf_s(char* destination, size_t capacity, size_t count, const char* format, ...);
int vsnprintf_s(char* destination, size_t capacity, size_t count, const char* format, va_list arguments);

/* Formatted print that keeps what fits: the number of characters kept, or -1. */
int snprintf_truncated_s(char* destination, size_t capacity, const char* format, ...);
int vsnprintf_truncated_s(char* destination, size_t capacity, const char* format, va_list arguments);

/* The print that all of them use: the number of characters, -1 for a wrong format, -2 for an output that was cut. */
int SecVsnprintfImpl(char* destination, size_t capacity, const char* format, va_list arguments);

/* ---- Messages on the standard error stream; both return ---- */

void ArxCannotContinue(const char* format, ...);
void ArxInform(const char* format, ...);

/* ---- What was found at start-up ---- */

extern const char* g_arxLibHomePath; /* the directory of the entry library; null: unknown, nothing was opened */
extern int g_cpuType;                /* which builds suit the processor: 0 plain; 1, 2, 4 scalable vectors; 3 those of 512 bits */

/* Kinds of two-dimensional interpolation, for the interpolation library; null without that library. */
extern const void* arx_float_interp2d_bilinear;
extern const void* arx_float_interp2d_bicubic;

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif

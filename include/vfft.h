/* Fourier transforms for 64-bit Arm: link with -lvfft_mpi (double precision), -lvfftf_mpi (single) or -lvffth_mpi (half).
 *
 * A plan is made once for a shape of data and executed any number of times, on the arrays it was made with or on others of the same
 * layout, wherever they begin. An input is kept unless it is the output too. Nothing is normalised: a forward and a backward transform
 * multiply the data by their length.
 *
 * A plan is null if the arguments make no sense or memory runs out. It is also null for no transforms at all, as on a process that has
 * no rows, and for strides below 1.
 *
 * One thread computes unless plan_with_nthreads is called. Any number of threads may make plans at once, and execute the same plan on
 * arrays of their own, unless it is a distributed one. Each keeps 1 MB of work memory until it ends.
 *
 * The names below begin with arx_fft_ in double, arx_fftf_ in single and arx_ffth_ in half precision. Errors are those of a few
 * roundings, whatever the length. Single precision takes about half the time of double, half precision a third; but its spectra
 * end at 65504 too, other than those of the scaled transforms at the end.
 *
 * Fortran programs call them without an interface, all but upsampling, set_timelimit, cleanup and the scaled and distributed ones; a plan
 * is an integer(8) there, and so are the functions that return one. Lengths go from the last index to the first, so u(nx, ny) has ny, nx,
 * and its spectrum is (nx/2 + 1, ny). Kinds are the numbers 0 to 10. The arrays are named whenever a plan is executed (call
 * arx_fft_execute_dft(plan, in, out)), or the compiler misses the changes. */
#ifndef VFFT_H
#define VFFT_H

#include <stddef.h>

#include "version_record.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

#define ARX_FFT_FORWARD (-1)
#define ARX_FFT_BACKWARD 1

/* Flags: 0, or try several ways on the given arrays, which overwrites them, and keep the fastest. Together with
 * any other flag it has no effect. Nothing saves what was measured. */
#define ARX_FFT_MEASURE 32u

/* The kinds of transforms between real numbers. There and back they multiply the data by n (R2HC and HC2R, DHT and DHT), 2(n-1) (REDFT00
 * and itself), 2(n+1) (RODFT00 and itself) or 2n (10 and 01, 11 and itself). For a spectrum r2c is faster than any of them. */
typedef unsigned arx_fft_r2r_kind, arx_fftf_r2r_kind, arx_ffth_r2r_kind;
enum {
    ARX_FFT_R2HC,    /* to half the spectrum of n reals, Re X[k] in place k and Im X[k] in place n-k */
    ARX_FFT_HC2R,    /* and back */
    ARX_FFT_DHT,     /* discrete Hartley transform */
    ARX_FFT_REDFT00, /* cosine transform of type I, */
    ARX_FFT_REDFT01, /* III, */
    ARX_FFT_REDFT10, /* II */
    ARX_FFT_REDFT11, /* and IV */
    ARX_FFT_RODFT00, /* sine transform of type I, */
    ARX_FFT_RODFT01, /* III, */
    ARX_FFT_RODFT10, /* II */
    ARX_FFT_RODFT11  /* and IV */
};

/* A complex number is its real and its imaginary part. If <complex.h> is included first, this is C's own complex type. In C++ take
 * reinterpret_cast<arx_fft_complex *>(x) for an array x of std::complex<double>. */
#if defined(_Complex_I) && !defined(__cplusplus)
typedef double _Complex arx_fft_complex;
typedef float _Complex arx_fftf_complex;
#else
typedef double arx_fft_complex[2];
typedef float arx_fftf_complex[2];
#endif
typedef __fp16 arx_ffth_complex[2];

/* A dimension, or a loop around a transform: how many numbers, and how far apart they lie in the input and in the output. */
typedef struct arx_fft_dimension {
    int n, is, os;
} arx_fft_dimension;
typedef struct arx_fft_dimension64 {
    ptrdiff_t n, is, os;
} arx_fft_dimension64;

/* Texts about the library: 1, or 0 for a null record. */
int VFFTGetVersion(VersionRecord *record);

/* Which planner to take:
 *
 *     plan_dft_1d, _2d, _3d, plan_dft   one transform of an array without gaps
 *     plan_many_dft                     many of the same lengths, or parts of a larger array; fastest with a distance of 1
 *     plan_guru_dft, plan_guru64_dft    any strides, of 32 or 64 bits; also for real and imaginary parts in arrays of their own (split)
 *
 * The same names with r2c and c2r are for real data, which take half the time, and with r2r for cosine and sine transforms. There may
 * be 4 dimensions, and 4 loops around them, in double precision, 3 and 3 in the others.
 *
 * Lengths and strides: the last dimension is the innermost one, and strides and distances count elements. With howmany
 * transforms, each begins a distance after the one before. An embed is the shape of a larger array that holds the data; null
 * stands for n itself.
 *
 * The spectrum of real data (r2c, c2r) is stored by half: of the last dimension only bins 0 to n/2, whose imaginary parts at 0
 * and n/2 are 0 in one-dimensional transforms. In place, rows of reals are padded to the length of their spectrum. A plan made
 * without arrays (null) is one for transforms in place: it wants such rows even if it is executed on two arrays. */
#define VFFT_INTERFACE(PREFIX, REAL)                                                                                                  \
    typedef struct PREFIX##node *PREFIX##plan;                                                                                        \
                                                                                                                                      \
    PREFIX##plan PREFIX##plan_dft_1d(int n, PREFIX##complex *in, PREFIX##complex *out, int sign, unsigned flags);                     \
    PREFIX##plan PREFIX##plan_dft_2d(int n0, int n1, PREFIX##complex *in, PREFIX##complex *out, int sign, unsigned flags);            \
    PREFIX##plan PREFIX##plan_dft_3d(int n0, int n1, int n2, PREFIX##complex *in, PREFIX##complex *out, int sign, unsigned flags);    \
    PREFIX##plan PREFIX##plan_dft(int rank, const int *n, PREFIX##complex *in, PREFIX##complex *out, int sign, unsigned flags);       \
    PREFIX##plan PREFIX##plan_many_dft(int rank, const int *n, int howmany, PREFIX##complex *in, const int *inembed, int istride,     \
        int idist, PREFIX##complex *out, const int *onembed, int ostride, int odist, int sign, unsigned flags);                       \
                                                                                                                                      \
    PREFIX##plan PREFIX##plan_dft_r2c_1d(int n, REAL *in, PREFIX##complex *out, unsigned flags);                                      \
    PREFIX##plan PREFIX##plan_dft_r2c_2d(int n0, int n1, REAL *in, PREFIX##complex *out, unsigned flags);                             \
    PREFIX##plan PREFIX##plan_dft_r2c_3d(int n0, int n1, int n2, REAL *in, PREFIX##complex *out, unsigned flags);                     \
    PREFIX##plan PREFIX##plan_dft_r2c(int rank, const int *n, REAL *in, PREFIX##complex *out, unsigned flags);                        \
    PREFIX##plan PREFIX##plan_many_dft_r2c(int rank, const int *n, int howmany, REAL *in, const int *inembed, int istride, int idist, \
        PREFIX##complex *out, const int *onembed, int ostride, int odist, unsigned flags);                                            \
                                                                                                                                      \
    PREFIX##plan PREFIX##plan_dft_c2r_1d(int n, PREFIX##complex *in, REAL *out, unsigned flags);                                      \
    PREFIX##plan PREFIX##plan_dft_c2r_2d(int n0, int n1, PREFIX##complex *in, REAL *out, unsigned flags);                             \
    PREFIX##plan PREFIX##plan_dft_c2r_3d(int n0, int n1, int n2, PREFIX##complex *in, REAL *out, unsigned flags);                     \
    PREFIX##plan PREFIX##plan_dft_c2r(int rank, const int *n, PREFIX##complex *in, REAL *out, unsigned flags);                        \
    PREFIX##plan PREFIX##plan_many_dft_c2r(int rank, const int *n, int howmany, PREFIX##complex *in, const int *inembed, int istride, \
        int idist, REAL *out, const int *onembed, int ostride, int odist, unsigned flags);                                            \
                                                                                                                                      \
    PREFIX##plan PREFIX##plan_r2r_1d(int n, REAL *in, REAL *out, unsigned kind, unsigned flags);                                      \
    PREFIX##plan PREFIX##plan_r2r_2d(int n0, int n1, REAL *in, REAL *out, unsigned kind0, unsigned kind1, unsigned flags);            \
    PREFIX##plan PREFIX##plan_r2r_3d(                                                                                                 \
        int n0, int n1, int n2, REAL *in, REAL *out, unsigned kind0, unsigned kind1, unsigned kind2, unsigned flags);                 \
    PREFIX##plan PREFIX##plan_r2r(int rank, const int *n, REAL *in, REAL *out, const unsigned *kinds, unsigned flags);                \
    PREFIX##plan PREFIX##plan_many_r2r(int rank, const int *n, int howmany, REAL *in, const int *inembed, int istride, int idist,     \
        REAL *out, const int *onembed, int ostride, int odist, const unsigned *kinds, unsigned flags);                                \
                                                                                                                                      \
    /* Enlarges an image of n0 rows of n1 pixels to one of m0 x m1. Its pixel (i, j) is the old image at (i + shift0, j + shift1),    \
     * counted in new pixels, times n0 n1 / (m0 m1). */                                                                               \
    PREFIX##plan PREFIX##plan_upsampling_2d(                                                                                          \
        int n0, int n1, int m0, int m1, REAL *in, REAL *out, unsigned flags, double shift0, double shift1);                           \
                                                                                                                                      \
    void PREFIX##execute(const PREFIX##plan plan);                                                                                    \
    void PREFIX##execute_dft(const PREFIX##plan plan, PREFIX##complex *in, PREFIX##complex *out);                                     \
    void PREFIX##execute_dft_r2c(const PREFIX##plan plan, REAL *in, PREFIX##complex *out);                                            \
    void PREFIX##execute_dft_c2r(const PREFIX##plan plan, PREFIX##complex *in, REAL *out);                                            \
    void PREFIX##execute_r2r(const PREFIX##plan plan, REAL *in, REAL *out);                                                           \
    void PREFIX##execute_split_dft(const PREFIX##plan plan, REAL *ri, REAL *ii, REAL *ro, REAL *io);                                  \
    void PREFIX##execute_split_dft_r2c(const PREFIX##plan plan, REAL *in, REAL *ro, REAL *io);                                        \
    void PREFIX##execute_split_dft_c2r(const PREFIX##plan plan, REAL *ri, REAL *ii, REAL *out);                                       \
    void PREFIX##destroy_plan(PREFIX##plan plan);                                                                                     \
                                                                                                                                      \
    /* Plans made after these calls may use so many threads: those of the whole program, or of the calling thread. Take as many as    \
     * the program's own parallel loops have: a team of another size is made anew, which takes longer than most transforms. */        \
    void PREFIX##plan_with_nthreads(int count);                                                                                       \
    void PREFIX##plan_with_nthreads_local(int count);                                                                                 \
    int PREFIX##init_threads(void);     /* neither this nor */                                                                        \
    void PREFIX##cleanup_threads(void); /* this is needed */                                                                          \
                                                                                                                                      \
    /* Measuring for a plan stops after so many seconds; 0 is no limit. */                                                            \
    void PREFIX##set_timelimit(double seconds);                                                                                       \
                                                                                                                                      \
    /* Memory aligned for fast transforms, to 64 bytes: filled with zeros, or null. */                                                \
    void *PREFIX##malloc(size_t bytes);                                                                                               \
    void PREFIX##free(void *block);                                                                                                   \
    void PREFIX##cleanup(void); /* does nothing: plans are released one by one */                                                     \
    extern const char PREFIX##version[50];

/* Every dimension and every loop with strides of its own. The loops of a complex transform go from the outermost to the innermost in guru,
 * in the input as in the output, or the plan is null; others, and all of guru64, may have them in any order. With rank 0 numbers are only
 * moved, which r2c and c2r don't do; in guru64, and in all split functions, dims mustn't be null then.
 *
 * The split functions take the real and the imaginary parts from arrays of their own; a backward transform is a forward one with the two
 * exchanged, on both sides. */
#define VFFT_SHAPES(PREFIX, REAL, NAME, DIMENSION)                                                                                         \
    PREFIX##plan PREFIX##plan_##NAME##_dft(int rank, const DIMENSION *dims, int howmany_rank, const DIMENSION *howmany_dims,               \
        PREFIX##complex *in, PREFIX##complex *out, int sign, unsigned flags);                                                              \
    PREFIX##plan PREFIX##plan_##NAME##_dft_r2c(                                                                                            \
        int rank, const DIMENSION *dims, int howmany_rank, const DIMENSION *howmany_dims, REAL *in, PREFIX##complex *out, unsigned flags); \
    PREFIX##plan PREFIX##plan_##NAME##_dft_c2r(                                                                                            \
        int rank, const DIMENSION *dims, int howmany_rank, const DIMENSION *howmany_dims, PREFIX##complex *in, REAL *out, unsigned flags); \
    PREFIX##plan PREFIX##plan_##NAME##_r2r(int rank, const DIMENSION *dims, int howmany_rank, const DIMENSION *howmany_dims, REAL *in,     \
        REAL *out, const unsigned *kinds, unsigned flags);                                                                                 \
    PREFIX##plan PREFIX##plan_##NAME##_split_dft(int rank, const DIMENSION *dims, int howmany_rank, const DIMENSION *howmany_dims,         \
        REAL *ri, REAL *ii, REAL *ro, REAL *io, unsigned flags);                                                                           \
    PREFIX##plan PREFIX##plan_##NAME##_split_dft_r2c(                                                                                      \
        int rank, const DIMENSION *dims, int howmany_rank, const DIMENSION *howmany_dims, REAL *in, REAL *ro, REAL *io, unsigned flags);   \
    PREFIX##plan PREFIX##plan_##NAME##_split_dft_c2r(                                                                                      \
        int rank, const DIMENSION *dims, int howmany_rank, const DIMENSION *howmany_dims, REAL *ri, REAL *ii, REAL *out, unsigned flags);

VFFT_INTERFACE(arx_fft_, double)
VFFT_SHAPES(arx_fft_, double, guru, arx_fft_dimension)
VFFT_SHAPES(arx_fft_, double, guru64, arx_fft_dimension64)
VFFT_INTERFACE(arx_fftf_, float)
VFFT_SHAPES(arx_fftf_, float, guru, arx_fft_dimension)
VFFT_SHAPES(arx_fftf_, float, guru64, arx_fft_dimension64)
VFFT_INTERFACE(arx_ffth_, __fp16)
VFFT_SHAPES(arx_ffth_, __fp16, guru, arx_fft_dimension)
VFFT_SHAPES(arx_ffth_, __fp16, guru64, arx_fft_dimension64)

/* Scaled transforms take halves and return single precision. Halves alone end at 65504 and lose digits below 6e-5; here each transform
 * works in the range that suits its largest number, however large or small that is, and takes about a third longer. Three digits are
 * right, as in all of half precision. An array that is input and output needs room for the output, twice that of the input. A single
 * one of up to about 64 numbers takes longer than one in single precision. Plans are destroyed as all others. */
arx_ffth_plan arx_ffth_plan_dft_scale_1d(int n, arx_ffth_complex *in, arx_fftf_complex *out, int sign, unsigned flags);
arx_ffth_plan arx_ffth_plan_dft_scale_2d(int n0, int n1, arx_ffth_complex *in, arx_fftf_complex *out, int sign, unsigned flags);
arx_ffth_plan arx_ffth_plan_dft_scale(int rank, const int *n, arx_ffth_complex *in, arx_fftf_complex *out, int sign, unsigned flags);
arx_ffth_plan arx_ffth_plan_many_dft_scale(int rank, const int *n, int howmany, arx_ffth_complex *in, const int *inembed, int istride,
    int idist, arx_fftf_complex *out, const int *onembed, int ostride, int odist, int sign, unsigned flags);
void arx_ffth_execute_dft_scale(const arx_ffth_plan plan, arx_ffth_complex *in, arx_fftf_complex *out);

#define VFFT_SCALED(KIND, IN, OUT)                                                                                                  \
    arx_ffth_plan arx_ffth_plan_dft_scale_##KIND##_1d(int n, IN *in, OUT *out, unsigned flags);                                     \
    arx_ffth_plan arx_ffth_plan_dft_scale_##KIND##_2d(int n0, int n1, IN *in, OUT *out, unsigned flags);                            \
    arx_ffth_plan arx_ffth_plan_dft_scale_##KIND(int rank, const int *n, IN *in, OUT *out, unsigned flags);                         \
    arx_ffth_plan arx_ffth_plan_many_dft_scale_##KIND(int rank, const int *n, int howmany, IN *in, const int *inembed, int istride, \
        int idist, OUT *out, const int *onembed, int ostride, int odist, unsigned flags);                                           \
    void arx_ffth_execute_dft_scale_##KIND(const arx_ffth_plan plan, IN *in, OUT *out);
VFFT_SCALED(r2c, __fp16, arx_fftf_complex)
VFFT_SCALED(c2r, arx_ffth_complex, float)
#undef VFFT_SCALED
#undef VFFT_INTERFACE
#undef VFFT_SHAPES

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif

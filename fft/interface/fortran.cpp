// The interface for Fortran: every function once more, with an underscore after its name and all arguments by reference.
//
// A row gives a function and the number of its arguments. They all arrive as addresses; the types of the function itself say
// which of them are arrays, and which are numbers or plans to be read there.
#include "fft/prec.hpp"
#include "include/vfft.h"

namespace VFFT {
namespace {

using Plan = VFFT_EXPORT(plan);

template <class T> struct Argument {
    static T take(void* address) { return *static_cast<T*>(address); }
};
template <class T> struct Argument<T*> {
    static T* take(void* array) { return static_cast<T*>(array); }
};
template <> struct Argument<Plan> {
    static Plan take(void* address) { return *static_cast<Plan*>(address); }
};

template <class Result, class... Parameters, class... Addresses> Result call(Result (*function)(Parameters...), Addresses... addresses)
{
    static_assert(sizeof...(Parameters) == sizeof...(Addresses));
    return function(Argument<Parameters>::take(addresses)...);
}

}  // namespace
}  // namespace VFFT

using namespace VFFT;

#define TAKE0
#define TAKE1 void* a
#define TAKE3 void *a, void *b, void *c
#define TAKE4 TAKE3, void* d
#define TAKE5 TAKE4, void* e
#define TAKE6 TAKE5, void* f
#define TAKE7 TAKE6, void* g
#define TAKE8 TAKE7, void* h
#define TAKE9 TAKE8, void* i
#define TAKE12 TAKE9, void *j, void *k, void *l
#define TAKE13 TAKE12, void* m
#define PASS0
#define PASS1 , a
#define PASS3 , a, b, c
#define PASS4 PASS3, d
#define PASS5 PASS4, e
#define PASS6 PASS5, f
#define PASS7 PASS6, g
#define PASS8 PASS7, h
#define PASS9 PASS8, i
#define PASS12 PASS9, j, k, l
#define PASS13 PASS12, m
#define TWIN(name, count) \
    extern "C" __attribute__((visibility("default"))) auto VFFT_EXPORT(name##_)(TAKE##count) { return call(VFFT_EXPORT(name) PASS##count); }

TWIN(plan_dft_1d, 5)
TWIN(plan_dft_2d, 6)
TWIN(plan_dft_3d, 7)
TWIN(plan_dft, 6)
TWIN(plan_many_dft, 13)
TWIN(plan_dft_r2c_1d, 4)
TWIN(plan_dft_r2c_2d, 5)
TWIN(plan_dft_r2c_3d, 6)
TWIN(plan_dft_r2c, 5)
TWIN(plan_many_dft_r2c, 12)
TWIN(plan_dft_c2r_1d, 4)
TWIN(plan_dft_c2r_2d, 5)
TWIN(plan_dft_c2r_3d, 6)
TWIN(plan_dft_c2r, 5)
TWIN(plan_many_dft_c2r, 12)
TWIN(plan_r2r_1d, 5)
TWIN(plan_r2r_2d, 7)
TWIN(plan_r2r_3d, 9)
TWIN(plan_r2r, 6)
TWIN(plan_many_r2r, 13)
TWIN(plan_guru_dft, 8)
TWIN(plan_guru_dft_r2c, 7)
TWIN(plan_guru_dft_c2r, 7)
TWIN(plan_guru_r2r, 8)
TWIN(plan_guru_split_dft, 9)
TWIN(plan_guru_split_dft_r2c, 8)
TWIN(plan_guru_split_dft_c2r, 8)
TWIN(plan_guru64_dft, 8)
TWIN(plan_guru64_dft_r2c, 7)
TWIN(plan_guru64_dft_c2r, 7)
TWIN(plan_guru64_r2r, 8)
TWIN(plan_guru64_split_dft, 9)
TWIN(plan_guru64_split_dft_r2c, 8)
TWIN(plan_guru64_split_dft_c2r, 8)

TWIN(execute, 1)
TWIN(execute_dft, 3)
TWIN(execute_dft_r2c, 3)
TWIN(execute_dft_c2r, 3)
TWIN(execute_r2r, 3)
TWIN(execute_split_dft, 5)
TWIN(execute_split_dft_r2c, 4)
TWIN(execute_split_dft_c2r, 4)
TWIN(destroy_plan, 1)

TWIN(plan_with_nthreads, 1)
TWIN(init_threads, 0)
TWIN(cleanup_threads, 0)
TWIN(malloc, 1)
TWIN(free, 1)

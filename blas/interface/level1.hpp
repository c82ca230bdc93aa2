// What all level-1 entries share: the frame of a call, and where a vector starts.
//
// A routine is one template over its element types, and its exported forms differ only in how they take arguments. Vectors
// come as untyped pointers, because C programs pass complex ones so. __func__ of an exported entry is its name in the log.
#pragma once
#include <type_traits>

#include "blas/runtime/log.hpp"
#include "blas/types.hpp"
#include "include/vblas.h"
#include "simd/registers.hpp"

namespace blas {

constexpr const char* general = "SINGLE_GENERAL";
constexpr const char* by_default = "DEFAULT";  // also what the log says of a call that has nothing to do

// What the log shows of a routine.
struct LogRule {
    const char* algorithm = general;
    bool count = true;       // the item N
    bool idle_calls = true;  // a line also for a call that has nothing to do
};

template <class Work> [[gnu::cold, gnu::noinline]] auto run_logged(const char* entry, LogRule rule, int n, bool idle, Work work)
{
    using Result = decltype(work());
    const CallLog log(entry);
    const auto write = [&] {
        const char* algorithm = idle ? by_default : rule.algorithm;
        if (idle && !rule.idle_calls) return;
        if (rule.count) log.done(algorithm, {{"N", n}});
        else log.done(algorithm);
    };
    if constexpr (std::is_void_v<Result>) {
        if (!idle) work();
        write();
    } else {
        const Result result = idle ? Result() : work();
        write();
        return result;
    }
}

// Does the work of a call unless it is idle, and writes its line. With the log off nothing of the log is touched.
template <class Work> INLINE auto run(const char* entry, LogRule rule, int n, bool idle, Work work) -> decltype(work())
{
    if (blas_verbose_level() > 0) [[unlikely]]
        return run_logged(entry, rule, n, idle, work);
    if (idle) return decltype(work())();
    return work();
}

// Element 0 of a vector: with a negative increment the last one in memory.
template <class T> const T* first(const void* x, int64_t n, int64_t inc)
{
    return static_cast<const T*>(x) - (inc < 0 ? (n - 1) * inc : 0);
}
template <class T> T* first(void* x, int64_t n, int64_t inc) { return static_cast<T*>(x) - (inc < 0 ? (n - 1) * inc : 0); }

// Without these arguments a call ends at once, and silently.
template <class... T> bool given(const T*... arguments) { return (... && arguments); }

// A complex number equals a real one only without an imaginary part.
template <class R> bool equals(R a, R value) { return a == value; }
template <class R> bool equals(Complex<R> a, R value) { return a.re == value && a.im == 0; }

}  // namespace blas

// The forms of an entry, defined by ENTRY(t, T, V): the letters of the type in its name, the element type, and what C
// programs call it.
#define REAL_TYPES(ENTRY) ENTRY(s, float, float) ENTRY(d, double, double)
#define COMPLEX_TYPES(ENTRY) ENTRY(c, Complex<float>, void) ENTRY(z, Complex<double>, void)
#define ALL_TYPES(ENTRY) REAL_TYPES(ENTRY) COMPLEX_TYPES(ENTRY)
#define REAL_RESULTS(ENTRY) REAL_TYPES(ENTRY) ENTRY(sc, Complex<float>, void) ENTRY(dz, Complex<double>, void)
#define REAL_FACTORS(ENTRY) REAL_TYPES(ENTRY) ENTRY(cs, Complex<float>, void) ENTRY(zd, Complex<double>, void)

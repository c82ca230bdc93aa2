// What the entries of all levels share.
//
// A routine is one template over its element types, and its exported forms differ only in how they take arguments. Vectors
// come as untyped pointers, because C programs pass complex ones so. __func__ of an exported entry is its name in the log.
#pragma once
#include "blas/types.hpp"
#include "include/vblas.h"

namespace blas {

constexpr const char* general = "SINGLE_GENERAL";
constexpr const char* by_default = "DEFAULT";  // also what the log says of a call that has nothing to do

// Element 0 of a vector: with a negative increment the last one in memory. Addresses are numbers here, because a call with
// nothing to do may come without a vector.
template <class T> const T* first(const void* x, int64_t n, int64_t inc)
{
    return reinterpret_cast<const T*>(reinterpret_cast<intptr_t>(x) - (inc < 0 ? (n - 1) * inc * int64_t(sizeof(T)) : 0));
}
template <class T> T* first(void* x, int64_t n, int64_t inc) { return const_cast<T*>(first<T>(static_cast<const void*>(x), n, inc)); }

// Without these arguments a call ends at once, and silently.
template <class... T> bool given(const T*... arguments) { return (... && arguments); }

}  // namespace blas

// The forms of an entry, defined by ENTRY(t, T, V): the letters of the type in its name, the element type, and what C
// programs call it.
#define REAL_TYPES(ENTRY) ENTRY(s, float, float) ENTRY(d, double, double)
#define COMPLEX_TYPES(ENTRY) ENTRY(c, Complex<float>, void) ENTRY(z, Complex<double>, void)
#define ALL_TYPES(ENTRY) REAL_TYPES(ENTRY) COMPLEX_TYPES(ENTRY)

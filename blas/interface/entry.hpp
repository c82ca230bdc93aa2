// What the entries of all levels share.
//
// A routine is one template over its element types. Its exported entries differ only in how they take arguments, and are
// defined together by one macro. Vectors come as untyped pointers, because C programs pass complex ones so. __func__ of an
// exported entry is its name in the log.
#pragma once
#include <cstring>
#include <type_traits>

#include "blas/types.hpp"
#include "include/vblas.h"

namespace blas {

constexpr const char* general = "SINGLE_GENERAL";
constexpr const char* by_default = "DEFAULT";  // also what the log says of a call that has nothing to do

// Element 0 of a vector: with a negative increment the last one in memory. Addresses are numbers here, because a call with
// nothing to do may come without a vector.
template <class T> const T* first(const void* x, int64_t n, int64_t inc)
{
    return reinterpret_cast<const T*>(reinterpret_cast<uintptr_t>(x) - (inc < 0 ? uintptr_t((n - 1) * inc) * sizeof(T) : 0));
}
template <class T> T* first(void* x, int64_t n, int64_t inc) { return const_cast<T*>(first<T>(static_cast<const void*>(x), n, inc)); }

// Without these arguments a call ends at once, and silently. What comes by value is always given.
template <class A> constexpr bool is_given(const A& argument)
{
    if constexpr (std::is_pointer_v<A>) return argument;
    else return true;
}
template <class... A> constexpr bool given(const A&... arguments) { return (... && is_given(arguments)); }

// What C programs call a number that they pass by value. The compiler's own bf16 type is used for that only: it puts the number into the
// right register, but has no arithmetic.
template <class T> struct Value {
    using Type = T;
};
template <> struct Value<Bf16> {
    using Type = __bf16;
};

// The two forms of an entry, F in the macros. C programs pass everything but vectors, matrices and complex scalars by value.
struct C {
    static constexpr bool is_fortran = false;
    using Int = int;
    using Layout = CBLAS_LAYOUT;
    using Transpose = CBLAS_TRANSPOSE;
    using Side = CBLAS_SIDE;
    using Uplo = CBLAS_UPLO;
    using Diag = CBLAS_DIAG;
    using Offset = CBLAS_OFFSET;
    template <class T> using Scalar = std::conditional_t<is_complex<T>, const void*, typename Value<T>::Type>;
    template <class... A> static constexpr bool given(const A&...) { return true; }  // for what only a Fortran program must give
};
struct Fortran {
    static constexpr bool is_fortran = true;
    using Int = const int*;
    using Layout = const char*;
    using Transpose = const char*;
    using Side = const char*;
    using Uplo = const char*;
    using Diag = const char*;
    using Offset = const char*;
    template <class T> using Scalar = const std::conditional_t<is_complex<T> || std::is_same_v<T, Bf16>, void, T>*;
    template <class... A> static constexpr bool given(const A&... arguments) { return blas::given(arguments...); }
};
// The first parameter of a C entry with a matrix, and the layout that either form speaks of.
#define LAYOUT_C CBLAS_LAYOUT layout,
#define LAYOUT_Fortran
#define GIVEN_LAYOUT_C layout
#define GIVEN_LAYOUT_Fortran CblasColMajor

// An argument of either form, by value or by address. What may be missing or complex stays an address until it is needed.
template <class A> constexpr A value(A argument) { return argument; }
template <class A> constexpr A value(const A* argument) { return *argument; }
template <class T> T value(const void* scalar)
{
    T value;
    return *static_cast<T*>(std::memcpy(&value, scalar, sizeof(T)));
}
template <class A> constexpr const void* address(const A& argument) { return &argument; }
template <class A> constexpr const void* address(const A* argument) { return argument; }

}  // namespace blas

// Both entries of a routine, defined by ENTRY(F, name, ...); and those for several element types, by ENTRY(F, name, T, V, ...),
// where V is what C programs call a T.
#define BOTH_FORMS(ENTRY, name, ...) ENTRY(C, cblas_##name __VA_OPT__(, ) __VA_ARGS__) ENTRY(Fortran, name##_ __VA_OPT__(, ) __VA_ARGS__)
#define REAL_ENTRIES(ENTRY, routine, ...)                                  \
    BOTH_FORMS(ENTRY, s##routine, float, float __VA_OPT__(, ) __VA_ARGS__) \
    BOTH_FORMS(ENTRY, d##routine, double, double __VA_OPT__(, ) __VA_ARGS__)
#define COMPLEX_ENTRIES(ENTRY, routine, ...)                                       \
    BOTH_FORMS(ENTRY, c##routine, Complex<float>, void __VA_OPT__(, ) __VA_ARGS__) \
    BOTH_FORMS(ENTRY, z##routine, Complex<double>, void __VA_OPT__(, ) __VA_ARGS__)
#define ALL_ENTRIES(ENTRY, routine, ...)                    \
    REAL_ENTRIES(ENTRY, routine __VA_OPT__(, ) __VA_ARGS__) \
    COMPLEX_ENTRIES(ENTRY, routine __VA_OPT__(, ) __VA_ARGS__)

// ENTRY(t, T, V) for every element type, with its letter in names.
#define REAL_TYPES(ENTRY) ENTRY(s, float, float) ENTRY(d, double, double)
#define COMPLEX_TYPES(ENTRY) ENTRY(c, Complex<float>, void) ENTRY(z, Complex<double>, void)
#define ALL_TYPES(ENTRY) REAL_TYPES(ENTRY) COMPLEX_TYPES(ENTRY)

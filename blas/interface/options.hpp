// From a caller's options to the numbers of Op, Triangle, Diagonal and Side, and the check of a call's arguments.
//
// Every option is decoded once, at the entry, into an int: the number of its enum, or `invalid`. The log shows that number,
// the check asks for `invalid`, and what passed the check is cast to the enum. A row-major matrix is the column-major
// storage of its transpose, so a row-major call is a column-major one with options flipped.
#pragma once
#include <cstddef>

#include "blas/types.hpp"
#include "include/vblas.h"

namespace blas {

constexpr int invalid = 200;

// A Fortran option is its place among the accepted letters. Only its first character counts, and lower case is as good as
// upper case.
constexpr int place(const char* option, const char* accepted)
{
    const int byte = static_cast<unsigned char>(*option), letter = byte > 0x60 ? byte - 0x20 : byte;
    for (int i = 0; accepted[i]; ++i)
        if (accepted[i] == letter) return i;
    return invalid;
}
// A CBLAS option is its distance from the first of `count` codes.
constexpr int place(int code, int first, int count) { return code >= first && code < first + count ? code - first : invalid; }

constexpr int triangle(const char* option) { return place(option, "UL"); }
constexpr int triangle(CBLAS_UPLO code) { return place(code, CblasUpper, 2); }
constexpr int diagonal(const char* option) { return place(option, "UN"); }
constexpr int diagonal(CBLAS_DIAG code) { return place(-code, -CblasUnit, 2); }
constexpr int side(const char* option) { return place(option, "LR"); }
constexpr int side(CBLAS_SIDE code) { return place(code, CblasLeft, 2); }

// Conjugation changes nothing in a real matrix: there Op::conjugate is none, and Op::conjugate_transpose is transpose.
template <class T> constexpr int operation(int number) { return is_complex<T> || number == invalid ? number : number & 1; }
template <class T> constexpr int operation(const char* option) { return operation<T>(place(option, "NTRC")); }
// The codes of C programs have the conjugate transpose before the conjugate, and so has the log of level 2.
constexpr int conjugates_exchanged(int number) { return number == 2 || number == 3 ? 5 - number : number; }
template <class T> constexpr int operation(CBLAS_TRANSPOSE code)
{
    return operation<T>(conjugates_exchanged(place(code, CblasNoTrans, 4)));
}

// The other triangle, transposition or side, as a row-major call needs it.
constexpr int flipped(int option) { return option == invalid ? invalid : option ^ 1; }

constexpr bool known(CBLAS_LAYOUT layout) { return layout == CblasRowMajor || layout == CblasColMajor; }
constexpr bool known(CBLAS_IDENTIFIER identifier) { return identifier == CblasAMatrix || identifier == CblasBMatrix; }

// An option of a matrix in `layout`, as it is for the same memory taken column by column.
constexpr int by_columns(CBLAS_LAYOUT layout, int option)
{
    return layout == CblasRowMajor ? flipped(option) : layout == CblasColMajor ? option : invalid;
}

// A condition that makes a call illegal, with the number to report: the position in the Fortran argument list, 0 for a bad
// layout.
struct Check {
    int parameter;
    bool failed;
};
// The lowest number wins, so checks are listed in the order of their numbers. -1: all is well.
template <std::size_t n> constexpr int first_failure(const Check (&checks)[n])
{
#pragma GCC unroll 16
    for (const Check& check : checks)
        if (check.failed) return check.parameter;
    return -1;
}

}  // namespace blas

// What the level-3 entries share.
#pragma once
#include <algorithm>
#include <type_traits>

#include "blas/interface/entry.hpp"
#include "blas/interface/options.hpp"
#include "blas/runtime/log.hpp"
#include "blas/runtime/report.hpp"

namespace blas {

constexpr int no_memory = 19;  // reported in place of a parameter

// C programs pass real scalars by value and complex ones by address.
template <class T> using Scalar = std::conditional_t<is_complex<T>, const void*, T>;
template <class T> const T* address(const T& scalar) { return &scalar; }
template <class T> const T* address(const void* const& scalar) { return static_cast<const T*>(scalar); }

template <class T> constexpr char type_letter = 'S';
template <> inline constexpr char type_letter<double> = 'D';
template <> inline constexpr char type_letter<Complex<float>> = 'C';
template <> inline constexpr char type_letter<Complex<double>> = 'Z';

// Reports a parameter of ?`name`, which is padded with blanks.
template <class T, size_t length> void report(const char (&name)[length], int parameter)
{
    char routine[length + 1] = {type_letter<T>};
    std::copy_n(name, length, routine + 1);
    report(routine, parameter);
}

}  // namespace blas

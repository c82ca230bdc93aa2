// The element types of the BLAS: float, double and their complex pairs.
#pragma once
#include <cstdint>

namespace blas {

using std::int64_t;

template <class T> struct Complex {
    T re, im;
};

template <class T> struct Element {
    using Real = T;
    static constexpr bool is_complex = false;
};
template <class T> struct Element<Complex<T>> {
    using Real = T;
    static constexpr bool is_complex = true;
};
template <class T> using Real = typename Element<T>::Real;
template <class T> constexpr bool is_complex = Element<T>::is_complex;

}  // namespace blas

// The vocabulary of the BLAS: its element types (float, double and their complex pairs) and its options.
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

template <class T> constexpr T from_real(Real<T> a)
{
    if constexpr (is_complex<T>) return {a, 0};
    else return a;
}
template <class R> constexpr R conjugate_if(bool, R a) { return a; }
template <class R> constexpr Complex<R> conjugate_if(bool condition, Complex<R> a) { return {a.re, condition ? -a.im : a.im}; }
// A complex number equals a real one only without an imaginary part.
template <class R> constexpr bool equals(R a, R value) { return a == value; }
template <class R> constexpr bool equals(Complex<R> a, R value) { return a.re == value && a.im == 0; }

// The options that entries hand down. Their numbers are those of the log, and the bits of Op can be asked one by one.
enum class Op : int { none, transpose, conjugate, conjugate_transpose };  // what is done to a matrix before it is used
enum class Triangle : int { upper, lower };                               // the half that is stored
enum class Diagonal : int { unit, stored };                               // unit: taken as ones and never read
enum class Side : int { left, right };                                    // where the special matrix stands in a product

constexpr bool transposed(Op op) { return int(op) & 1; }
constexpr bool conjugated(Op op) { return int(op) & 2; }

}  // namespace blas

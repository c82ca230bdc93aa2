// The vocabulary of the BLAS: its element types (real numbers and their complex pairs) and its options.
#pragma once
#include <cstdint>
#include <type_traits>

namespace blas {

using std::int64_t;

using Fp16 = __fp16;
struct Bf16 {  // the upper half of a float
    uint16_t bits;
};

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

// Numbers of 16 bits are stored as such and computed with as floats, but for products in half precision.
constexpr float widen(Fp16 a) { return a; }
constexpr float widen(Bf16 a) { return __builtin_bit_cast(float, uint32_t(a.bits) << 16); }
constexpr float widen(float a) { return a; }
constexpr double widen(double a) { return a; }
template <class R> constexpr auto widen(Complex<R> a) { return Complex<decltype(widen(a.re))>{widen(a.re), widen(a.im)}; }
template <class T> using Wide = decltype(widen(T()));
template <class T> constexpr T narrow(Wide<T> a)  // back again; bf16 numbers are only stored as such by vectors
{
    static_assert(!std::is_same_v<Real<T>, Bf16>);
    if constexpr (is_complex<T>) return {Real<T>(a.re), Real<T>(a.im)};
    else return T(a);
}

template <class T> constexpr T from_real(Real<T> a)
{
    if constexpr (is_complex<T>) return {a, 0};
    else return a;
}
template <class R> constexpr R conjugate_if(bool, R a) { return a; }
template <class R> constexpr Complex<R> conjugate_if(bool condition, Complex<R> a) { return {a.re, condition ? -a.im : a.im}; }
template <class R> constexpr R minus(R a) { return -a; }
template <class R> constexpr Complex<R> minus(Complex<R> a) { return {-a.re, -a.im}; }
// A complex number equals a real one only without an imaginary part.
template <class R> constexpr bool equals(R a, std::type_identity_t<R> value) { return a == value; }
template <class R> constexpr bool equals(Complex<R> a, std::type_identity_t<R> value) { return a.re == value && a.im == 0; }

// The options that entries hand down. Their numbers are those of the log, and the bits of Op can be asked one by one.
enum class Op : int { none, transpose, conjugate, conjugate_transpose };  // what is done to a matrix before it is used
enum class Triangle : int { upper, lower };                               // the half that is stored
enum class Diagonal : int { unit, stored };                               // unit: taken as ones and never read
enum class Side : int { left, right };                                    // where the special matrix stands in a product

constexpr bool transposed(Op op) { return int(op) & 1; }
constexpr bool conjugated(Op op) { return int(op) & 2; }

}  // namespace blas

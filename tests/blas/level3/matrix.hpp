// Matrices for tests of level 3: whole numbers inside, NaN in the gaps between columns, and a page behind the last element that
// can't be touched.
#pragma once
#include <algorithm>
#include <limits>

#include "include/vblas.h"
#include "tests/kit/kit.hpp"

namespace kit {

template <class T> struct Scalar {
    using Real = T;
    static constexpr bool is_complex = false;
};
template <class R> struct Scalar<std::complex<R>> {
    using Real = R;
    static constexpr bool is_complex = true;
};
template <class T> constexpr bool is_complex = Scalar<T>::is_complex;
template <class T> const T nan = T(std::numeric_limits<typename Scalar<T>::Real>::quiet_NaN());

// re + im i; the real part alone for real types
template <class T> T number(int re, int im)
{
    if constexpr (is_complex<T>) return T(re, im);
    else return re;
}
// As C programs pass a scalar.
template <class T> auto by_c(const T& scalar)
{
    if constexpr (is_complex<T>) return &scalar;
    else return scalar;
}

template <class T> class Matrix
{
public:
    Matrix(CBLAS_LAYOUT layout, int rows, int columns, int gap = 2)
        : layout(layout),
          ld((layout == CblasColMajor ? rows : columns) + gap),
          data(rows && columns ? std::size_t(ld) * ((layout == CblasColMajor ? columns : rows) - 1) + ld - gap : 0, nan<T>),
          rows(rows),
          columns(columns)
    {
    }
    T& operator()(int i, int j) const { return data[layout == CblasColMajor ? i + std::size_t(j) * ld : std::size_t(i) * ld + j]; }
    Matrix& fill(Integers& numbers)
    {
        for (int j = 0; j < columns; ++j)
            for (int i = 0; i < rows; ++i) numbers.draw((*this)(i, j));
        return *this;
    }

    CBLAS_LAYOUT layout;
    int ld;
    Guarded<T> data;
    int rows, columns;
};

// Every element has the value of its twin, in whichever layout that is, and the gaps are untouched.
template <class T> testing::AssertionResult same(const Matrix<T>& got, const Matrix<T>& wanted)
{
    for (int j = 0; j < wanted.columns; ++j)
        for (int i = 0; i < wanted.rows; ++i)
            if (got(i, j) != wanted(i, j))
                return testing::AssertionFailure() << "(" << i << ", " << j << ") is " << got(i, j) << ", not " << wanted(i, j);
    const auto gaps = std::count_if(got.data.begin(), got.data.end(), [](T x) { return x != x; });
    if (gaps != std::ptrdiff_t(got.data.size()) - got.rows * got.columns) return testing::AssertionFailure() << "a gap was written";
    return got.data.intact() ? testing::AssertionSuccess() : testing::AssertionFailure() << "written before the matrix";
}

// A matrix of complex whole numbers, for references that run fast under emulation.
class Whole
{
public:
    struct Number {
        long re, im;
    };
    Whole(int rows, int columns) : columns(columns), numbers(std::size_t(rows) * columns) {}
    // op(x)
    template <class T> Whole(CBLAS_TRANSPOSE op, const Matrix<T>& x)
        : Whole(transposed(op) ? x.columns : x.rows, transposed(op) ? x.rows : x.columns)
    {
        const int sign = op == CblasConjTrans || op == CblasConjNoTrans ? -1 : 1;
        for (int j = 0; j < x.columns; ++j)
            for (int i = 0; i < x.rows; ++i) {
                const std::complex<double> value = x(i, j);
                (transposed(op) ? (*this)(j, i) : (*this)(i, j)) = Number{long(value.real()), sign * long(value.imag())};
            }
    }
    Number& operator()(int i, int j) { return numbers[std::size_t(i) * columns + j]; }

private:
    static bool transposed(CBLAS_TRANSPOSE op) { return op == CblasTrans || op == CblasConjTrans; }
    int columns;
    std::vector<Number> numbers;
};

}  // namespace kit

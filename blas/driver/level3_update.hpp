// Updates of a symmetric or Hermitian matrix C: C = alpha A A' + beta C and C = alpha A B' + alpha' B A' + beta C. The mark
// transposes, and for a Hermitian C it also conjugates.
#pragma once
#include "blas/kernel/matrices/operand.hpp"

namespace blas::driver {

// The one triangle of C that is read and written. A Hermitian diagonal is real; its imaginary parts are cleared.
template <class T> struct StoredTriangle {
    Triangle triangle;
    bool hermitian;
    int64_t n;
    T* first;
    int64_t ld;
};

// A where it stands on the left of a product, and A' where it stands on the right.
template <class T> struct Factor {
    kernel::Operand<T> left, right;
};
template <class T> Factor<T> factor(bool transposed, bool hermitian, const T* a, int64_t lda)
{
    const Op mark = hermitian ? Op::conjugate_transpose : Op::transpose;
    return {kernel::left_operand(transposed ? mark : Op::none, a, lda), kernel::right_operand(transposed ? Op::none : mark, a, lda)};
}

// C = beta C, with a real beta for a Hermitian C. Nothing is touched for beta = 1.
template <class T> void scale(T beta, const StoredTriangle<T>& c);

// The first of the two updates, or with b the second one, for k > 0. False if there is no memory for it; C is unchanged then.
template <class T> bool rank_k_update(int64_t k, T alpha, const Factor<T>& a, const Factor<T>* b, T beta, const StoredTriangle<T>& c);

}  // namespace blas::driver

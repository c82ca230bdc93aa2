// What the level-2 entries call: products, solutions and updates over vectors of unit stride. Arguments are checked, sizes are
// above 0, y is already multiplied by beta. `conjugate` stands for the conjugate of the whole Hermitian matrix, as a row-major
// call sees it.
#pragma once
#include "blas/driver/level2_columns.hpp"

namespace blas::driver {

// ---- Triangular matrices ----

// x = op(A) x. `work` has room for n elements if multiplies_apart, else it isn't used.
template <class T> void multiply(Op op, Diagonal diagonal, const Columns<const T>& a, T* x, T* work);
template <class T> bool multiplies_apart(Op op, const Columns<const T>& a)
{
    return !is_complex<T> && !transposed(op) && !a.upper() && a.storage == Storage::band && a.reach > 29;
}
// x = op(A)^-1 x
template <class T> void solve(Op op, Diagonal diagonal, const Columns<const T>& a, T* x);

// ---- Symmetric and Hermitian matrices: one triangle is read or written ----

// y += alpha A x
template <class T> void add_product(bool conjugate, T alpha, const Columns<const T>& a, const T* x, T* y);
// A += alpha x x^H
template <class T> void rank1_update(bool conjugate, Real<T> alpha, const T* x, const Columns<T>& a);
// A += alpha x y^H + conj(alpha) y x^H
template <class T> void rank2_update(bool conjugate, T alpha, const T* x, const T* y, const Columns<T>& a);

// ---- General matrices ----

// y += alpha op(A) x for a band matrix, or alpha op(A) conj(x).
template <class T> void add_band_product(
    Op op, bool conjugate_x, int64_t m, int64_t n, int64_t kl, int64_t ku, T alpha, const T* a, int64_t lda, const T* x, T* y);
// A += alpha x y^T, with conj(x) or conj(y) on demand; y has any stride.
template <class T> void add_outer_product(
    int64_t m, int64_t n, T alpha, bool conjugate_x, const T* x, bool conjugate_y, const T* y, int64_t incy, T* a, int64_t lda);

}  // namespace blas::driver

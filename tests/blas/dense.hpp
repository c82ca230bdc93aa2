// What matrix routines are tested against: every storage form spread out into a plain matrix, and plain loops over that.
#pragma once
#include <limits>
#include <vector>

#include "tests/blas/calls.hpp"

namespace dense {

template <class T> struct Matrix {
    int m, n;
    std::vector<T> elements = std::vector<T>(std::size_t(m) * n);

    T& operator()(int i, int j) { return elements[i + std::size_t(j) * m]; }
    const T& operator()(int i, int j) const { return elements[i + std::size_t(j) * m]; }
};

// op: N, T, C (conjugate transpose) or R (conjugate)
template <class T> Matrix<T> transformed(char op, const Matrix<T>& a)
{
    const bool transposed = op == 'T' || op == 'C', conjugated = op == 'C' || op == 'R';
    Matrix<T> b{transposed ? a.n : a.m, transposed ? a.m : a.n};
    for (int j = 0; j < b.n; ++j)
        for (int i = 0; i < b.m; ++i) {
            const T element = transposed ? a(j, i) : a(i, j);
            b(i, j) = conjugated ? calls::conj(element) : element;
        }
    return b;
}

template <class T> Matrix<T> operator*(const Matrix<T>& a, const Matrix<T>& b)
{
    Matrix<T> c{a.m, b.n};
    for (int j = 0; j < b.n; ++j)
        for (int k = 0; k < a.n; ++k)
            if (b(k, j) != T())
                for (int i = 0; i < a.m; ++i) c(i, j) += a(i, k) * b(k, j);
    return c;
}

// alpha a + beta b, without what is multiplied by 0.
template <class T> Matrix<T> combine(T alpha, const Matrix<T>& a, T beta, const Matrix<T>& b)
{
    Matrix<T> c{a.m, a.n};
    for (std::size_t i = 0; i < c.elements.size(); ++i)
        c.elements[i] = (alpha == T() ? T() : alpha * a.elements[i]) + (beta == T() ? T() : beta * b.elements[i]);
    return c;
}

// Where the elements of an m x n matrix lie in memory, `below` and `above` counting the diagonals that are stored beside the main one.
struct Storage {
    enum Form { full, band, packed } form;
    int m, n, below, above, ld;
    bool by_rows = false;

    // The place of an element, -1 if it isn't stored.
    long at(int i, int j) const
    {
        if (by_rows) return transposed().at(j, i);
        if (i - j > below || j - i > above) return -1;
        if (form == full) return i + long(j) * ld;
        if (form == band) return above + i - j + long(j) * ld;
        return below == 0 ? j * (j + 1L) / 2 + i : long(j) * n - j * (j - 1L) / 2 + i - j;
    }
    long size() const
    {
        if (by_rows) return transposed().size();
        if (form == packed) return n * (n + 1L) / 2;
        if (n == 0) return 0;
        return (n - 1L) * ld + (form == band ? below + above + 1 : m);
    }
    // What lies row by row is the transposed matrix, column by column.
    Storage transposed() const { return {.form = form, .m = n, .n = m, .below = above, .above = below, .ld = ld, .by_rows = !by_rows}; }
};

// Unused elements between the columns, or rows, of a matrix. Some sizes have none, as in most programs.
inline int some_padding(int m, int n, int padding) { return (m + n) % 3 == 0 ? 0 : padding; }

inline Storage full(int m, int n, int padding, bool by_rows)
{
    const int ld = (by_rows ? n : m) + some_padding(m, n, padding);
    return {.form = Storage::full, .m = m, .n = n, .below = m, .above = n, .ld = ld, .by_rows = by_rows};
}
inline Storage band(int m, int n, int below, int above, int padding, bool by_rows)
{
    const int ld = below + above + 1 + some_padding(m, n, padding);
    return {.form = Storage::band, .m = m, .n = n, .below = below, .above = above, .ld = ld, .by_rows = by_rows};
}
// One triangle of an n x n matrix. k: diagonals of a band beside the main one.
inline Storage one_triangle(Storage::Form form, char uplo, int n, int k, int padding, bool by_rows)
{
    if (form == Storage::band) return band(n, n, uplo == 'L' ? k : 0, uplo == 'U' ? k : 0, padding, by_rows);
    Storage storage = full(n, n, padding, by_rows);
    storage.form = form;
    if (uplo == 'L') storage.above = 0;
    else storage.below = 0;
    return storage;
}

// What stands where nothing may be read.
template <class T> T unread()
{
    if constexpr (std::is_integral_v<T>) return 77;
    else return std::numeric_limits<calls::Real<T>>::quiet_NaN();
}
template <class T> Matrix<T> unread_matrix(int m, int n) { return {m, n, std::vector<T>(std::size_t(m) * n, unread<T>())}; }

// The matrix in memory, where its elements may have another type, and nothing to be read beside them.
template <class Stored, class T> kit::Guarded<Stored> store_as(const Storage& storage, const Matrix<T>& a)
{
    kit::Guarded<Stored> memory(storage.size(), unread<T>());
    for (int j = 0; j < a.n; ++j)
        for (int i = 0; i < a.m; ++i)
            if (const long at = storage.at(i, j); at >= 0) memory[at] = a(i, j);
    return memory;
}
template <class T> kit::Guarded<T> store(const Storage& storage, const Matrix<T>& a) { return store_as<T>(storage, a); }

// The diagonal of a square matrix in memory is not to be read, or its imaginary parts aren't.
template <class T> void hide_diagonal(const Storage& storage, const kit::Guarded<T>& memory)
{
    for (int i = 0; i < storage.n; ++i) memory[storage.at(i, i)] = unread<T>();
}
template <class T> void hide_imaginary_diagonal(const Storage& storage, const kit::Guarded<T>& memory)
{
    if constexpr (calls::is_complex<T>)
        for (int i = 0; i < storage.n; ++i) memory[storage.at(i, i)].imag(unread<calls::Real<T>>());
}

// Whole numbers inside the stored diagonals, zero outside. Another seed gives others.
template <class T> Matrix<T> random(const Storage& storage, int seed, int largest = 4)
{
    kit::Integers numbers(seed, largest);
    Matrix<T> a{storage.m, storage.n};
    for (int j = 0; j < a.n; ++j)
        for (int i = 0; i < a.m; ++i)
            if (storage.at(i, j) >= 0) numbers.draw(a(i, j));
    return a;
}
template <class T> Matrix<T> random(int m, int n, int seed, int largest = 4)
{
    Matrix<T> a{m, n};
    kit::Integers(seed, largest).fill(a.elements);
    return a;
}

// The whole symmetric or Hermitian matrix that a stored triangle stands for.
template <class T> Matrix<T> completed(Matrix<T> a, const Storage& storage, bool hermitian)
{
    const auto image = [&](T element) { return hermitian ? calls::conj(element) : element; };
    for (int j = 0; j < a.n; ++j)
        for (int i = 0; i <= j; ++i) {
            if (i == j) a(i, i) = hermitian ? std::real(a(i, i)) : a(i, i);
            else if (storage.at(i, j) >= 0) a(j, i) = image(a(i, j));
            else a(i, j) = image(a(j, i));
        }
    return a;
}

// The numbers of a product: those of A and B may be stored as F, those of C as R, and all are computed with as T.
template <class T, class F = T, class R = T> struct Kind {
    using Number = T;
    using Factor = F;
    using Result = R;
    static constexpr bool in_16_bits = !std::is_same_v<F, T>,
                          of_halves = std::is_same_v<F, __fp16> || std::is_same_v<F, calls::Pair<__fp16>>;

    static std::string letters()
    {
        if (!in_16_bits) return {calls::letter<T>};
        return std::string(calls::is_complex<T> ? "c" : "") + (std::is_same_v<R, T> ? "s" : "") + (of_halves ? "h" : "b");
    }
};

// A vector in memory, element 0 last for a negative increment, nothing to be read between them.
template <class T> kit::Guarded<T> store(const Matrix<T>& x, int increment)
{
    const int n = x.m, step = std::abs(increment);
    kit::Guarded<T> memory(n ? std::size_t(n - 1) * step + 1 : 0, unread<T>());
    for (int i = 0; i < n; ++i) memory[std::size_t(increment < 0 ? n - 1 - i : i) * step] = x(i, 0);
    return memory;
}

// NaN equals NaN: it marks what must not be touched.
template <class T> bool same(const kit::Guarded<T>& a, const kit::Guarded<T>& b)
{
    const auto equal = [](T x, T y) { return x == y || (x != x && y != y); };
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), equal) && a.intact();
}

}  // namespace dense

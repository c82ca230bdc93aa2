// Every matrix-vector routine in every storage form, layout and variant against dense loops. All data are whole numbers, and
// the diagonals of equations small powers of two, so that results are exact in any order of operations.
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

// f(k, a) with the arguments that a storage form has: bands have a k, packed matrices no leading dimension.
template <class T, class F> void with_arguments(const Storage& storage, const kit::Guarded<T>& a, F f)
{
    if (storage.form == Storage::full) f(std::tuple(), std::tie(a, storage.ld));
    else if (storage.form == Storage::band) f(std::tuple(std::max(storage.below, storage.above)), std::tie(a, storage.ld));
    else f(std::tuple(), std::tie(a));
}

template <class T> struct Level2 : testing::Test {
    const T one = 1, factor = scalar<T>(2, -1), other = scalar<T>(-1, 3);

    Matrix<T> vector(int n)
    {
        Matrix<T> x{n, 1};
        numbers.fill(x.elements);
        return x;
    }
    static std::string name(const std::string& rest) { return letter<T> + rest; }
    // Routines for symmetric and for Hermitian matrices: ssymv, chemv, sspr2, chpr2, ...
    static std::string name(Storage::Form form, const std::string& operation)
    {
        const char* const kinds[][3] = {{"sy", "sb", "sp"}, {"he", "hb", "hp"}};
        return name(kinds[is_complex<T>][form] + operation);
    }

    // run(alpha, x, incx, beta, y, incy) must replace y by alpha product + beta y, and not read what is multiplied by 0.
    template <class Run> void expect_product(const Matrix<T>& product, const Matrix<T>& x, const std::string& what, Run run)
    {
        const struct {
            T alpha;
            int incx;
            T beta;
            int incy;
        } cases[] = {{factor, 1, other, 1}, {one, -1, T(), 3}, {T(), 3, other, -2}, {other, 2, one, -1}};
        for (const auto& [alpha, incx, beta, incy] : cases) {
            const Matrix<T> y = vector(product.m);
            const auto in = store(alpha == T() ? unread_matrix<T>(x.m, 1) : x, incx),
                       out = store(beta == T() ? unread_matrix<T>(y.m, 1) : y, incy);
            run(alpha, in, incx, beta, out, incy);
            EXPECT_TRUE(same(out, store(combine(alpha, product, beta, y), incy))) << what << " " << alpha << incx << " " << beta << incy;
        }
    }
    // run(x, incx, y, incy, a) must replace a by `wanted`.
    template <class Run> void expect_update(
        const kit::Guarded<T>& wanted, const kit::Guarded<T>& a, const Matrix<T>& x, const Matrix<T>& y, const std::string& what, Run run)
    {
        for (const auto& [incx, incy] : {std::pair(1, 1), {-1, 3}, {2, -2}}) {
            const kit::Guarded<T> result(a);
            run(store(x, incx), incx, store(y, incy), incy, result);
            EXPECT_TRUE(same(result, wanted)) << what << " " << incx << " " << incy;
        }
    }
};
using Types = testing::Types<float, double, std::complex<float>, std::complex<double>>;
TYPED_TEST_SUITE(Level2, Types);

// ---- General matrices ----

struct General {
    int m, n, kl, ku;
};
const General general[] = {{1, 1, 0, 0}, {2, 3, 0, 1}, {37, 15, 4, 2}, {130, 22, 0, 0}, {9, 130, 3, 120}, {64, 7, 63, 6}, {5, 40, 1, 3}};

TYPED_TEST(Level2, ProductsWithGeneralMatrices)
{
    using T = TypeParam;
    on_threads(2, [&](int band) {
        for (const auto& [m, n, kl, ku] : general)
            for (const Way way : ways) {
                const int ld = (band ? kl + ku + 1 : way.by_rows ? n : m) + n % 3;
                const Storage storage{band ? Storage::band : Storage::full, m, n, band ? kl : m, band ? ku : n, ld, way.by_rows};
                const Matrix<T> a = random<T>(storage, numbers);
                const auto memory = store(storage, a);
                // In a Fortran program O, U, S and D are N, T, R and C with conj(x) for x.
                const std::string letters = is_complex<T> && way.form == fortran ? "NTRCOUSD" : "NTRC";
                for (std::size_t i = 0; i < letters.size(); ++i) {
                    const Matrix<T> op_a = transformed(letters[i % 4], a), x = this->vector(op_a.n);
                    const std::string name = this->name(band ? "gbmv" : "gemv");
                    const std::tuple size(transposition(letters[i]), m, n), diagonals(kl, ku);
                    this->expect_product(
                        op_a * (i < 4 ? x : transformed('R', x)), x, name + letters[i], [&](T alpha, const auto&... vectors) {
                            if (band) call(way.form, way.by_rows, name, size, diagonals, alpha, memory, ld, vectors...);
                            else call(way.form, way.by_rows, name, size, alpha, memory, ld, vectors...);
                        });
                }
            }
    });
}

TYPED_TEST(Level2, UpdatesOfGeneralMatrices)
{
    using T = TypeParam;
    for (const auto& [m, n, kl, ku] : general)
        for (const Way way : ways)
            for (const std::string operation : {is_complex<T> ? "geru" : "ger", is_complex<T> ? "gerc" : "ger"}) {
                const Storage storage = full(m, n, 3, way.by_rows);
                const Matrix<T> a = random<T>(storage, numbers), x = this->vector(m), y = this->vector(n);
                const Matrix<T> wanted = combine(this->one, a, this->factor, x * transformed(operation == "gerc" ? 'C' : 'T', y));
                this->expect_update(store(storage, wanted), store(storage, a), x, y, operation, [&](const auto&... arguments) {
                    call(way.form, way.by_rows, this->name(operation), m, n, this->factor, arguments..., storage.ld);
                });
            }
}

// ---- Triangles and bands of square matrices ----

struct Square {
    int n, k;
};
const Square squares[] = {{1, 0}, {1, 40}, {5, 1}, {6, 5}, {7, 100}, {33, 29}, {33, 30}, {64, 3}, {65, 31}, {89, 8}, {90, 0}, {130, 101}};

// Every storage form, triangle and size, each with another way of passing a matrix.
template <class F> void for_all_triangles(F f)
{
    on_threads(2, [&](int i) {
        const char uplo = "UL"[i];
        int count = i;
        for (const auto form : {Storage::full, Storage::band, Storage::packed}) {
            ++count;
            for (const auto& [n, k] : squares) {
                const Way way = ways[count++ % 3];
                f(one_triangle(form, uplo, n, k, 2, way.by_rows), uplo, way);
            }
        }
    });
}

template <class T, class F> void change_diagonal(const Storage& storage, const kit::Guarded<T>& memory, F f)
{
    for (int i = 0; i < storage.n; ++i) f(memory[storage.at(i, i)]);
}

TYPED_TEST(Level2, ProductsAndSolutionsWithTriangularMatrices)
{
    using T = TypeParam;
    const T diagonals[] = {1, -2, scalar<T>(1, 1), 2, is_complex<T> ? scalar<T>(0, -1) : T(4)};
    for_all_triangles([&](const Storage& storage, char uplo, Way way) {
        const int n = storage.n;
        for (const char diag : {'U', 'N'}) {
            Matrix<T> a = random<T>(storage, numbers);
            for (int i = 0; i < n; ++i) a(i, i) = diag == 'U' ? T(1) : diagonals[i % 5];
            const auto memory = store(storage, a);
            if (diag == 'U') change_diagonal(storage, memory, [](T& element) { element = unread<T>(); });
            for (const char trans : {'N', 'T', 'R', 'C'}) {
                const Matrix<T> x = this->vector(n), product = transformed(trans, a) * x;
                const auto run = [&](const std::string& operation, const Matrix<T>& from, const Matrix<T>& to) {
                    const std::string name = this->name(std::string("t") + "rbp"[storage.form] + operation);
                    for (const int incx : {1, -1, 3}) {
                        const auto result = store(from, incx);
                        with_arguments(storage, memory, [&](auto k, auto a) {
                            call(way.form, way.by_rows, name, triangle(uplo), transposition(trans), diagonal(diag), n, k, a, result, incx);
                        });
                        EXPECT_TRUE(same(result, store(to, incx))) << name << " " << uplo << trans << diag << " " << n << " " << incx;
                    }
                };
                run("mv", x, product);
                run("sv", product, x);
            }
        }
    });
}

TYPED_TEST(Level2, ProductsWithSelfAdjointMatrices)
{
    using T = TypeParam;
    for_all_triangles([&](const Storage& storage, char uplo, Way way) {
        const Matrix<T> a = completed(random<T>(storage, numbers), storage, true), x = this->vector(storage.n);
        const auto memory = store(storage, a);
        if constexpr (is_complex<T>) change_diagonal(storage, memory, [](T& element) { element.imag(std::real(unread<T>())); });
        const auto run = [&](char letter, const Matrix<T>& product) {
            const std::string name = this->name(storage.form, "mv");
            this->expect_product(product, x, name + letter, [&](T alpha, const auto&... vectors) {
                with_arguments(storage, memory,
                    [&](auto k, auto a) { call(way.form, way.by_rows, name, triangle(letter), storage.n, k, alpha, a, vectors...); });
            });
        };
        run(uplo, a * x);
        // In a Fortran program V and M are U and L with conj(A) for A.
        if (is_complex<T> && way.form == fortran && storage.form != Storage::packed) run(uplo == 'U' ? 'V' : 'M', transformed('R', a) * x);
    });
}

TYPED_TEST(Level2, UpdatesOfSelfAdjointMatrices)
{
    using T = TypeParam;
    for_all_triangles([&](const Storage& storage, char uplo, Way way) {
        if (storage.form == Storage::band) return;
        const Matrix<T> a = completed(random<T>(storage, numbers), storage, true), x = this->vector(storage.n), y = this->vector(storage.n);
        const auto memory = store(storage, a);
        if constexpr (is_complex<T>) change_diagonal(storage, memory, [](T& element) { element.imag(7); });
        const auto run = [&](const std::string& operation, const Matrix<T>& wanted, auto alpha, auto choose) {
            this->expect_update(store(storage, wanted), memory, x, y, operation + uplo,
                [&](const auto& x, int incx, const auto& y, int incy, const auto& a) {
                    with_arguments(storage, a, [&](auto, auto a) {
                        call(way.form, way.by_rows, this->name(storage.form, operation), triangle(uplo), storage.n, alpha,
                            choose(x, incx, y, incy), a);
                    });
                });
        };
        const Matrix<T> xx = x * transformed('C', x), xy = x * transformed('C', y);
        run("r", combine(this->one, a, T(3), xx), Real<T>(3), [](const auto& x, const int& incx, auto&...) { return std::tie(x, incx); });
        run("r2", combine(this->one, combine(this->one, a, this->factor, xy), calls::conj(this->factor), transformed('C', xy)),
            this->factor, [](const auto&... vectors) { return std::tie(vectors...); });
    });
}

}  // namespace

// Every matrix-vector routine in every storage form, layout and variant against dense loops. All data are whole numbers, and
// the diagonals of equations small powers of two, so that results are exact in any order of operations.
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

template <class T> struct Level2 : testing::Test {
};
using Types = testing::Types<float, double, std::complex<float>, std::complex<double>>;
TYPED_TEST_SUITE(Level2, Types);

template <class T> const T factor = scalar<T>(2, -1);
template <class T> const T other_factor = scalar<T>(-1, 3);

template <class T> Matrix<T> vector(int n, int seed) { return random<T>(n, 1, seed); }

template <class T> std::string name(const std::string& rest) { return letter<T> + rest; }
// Routines for symmetric and for Hermitian matrices: ssymv, chemv, sspr2, chpr2, ...
template <class T> std::string name(Storage::Form form, const std::string& operation)
{
    const char* const kinds[][3] = {{"sy", "sb", "sp"}, {"he", "hb", "hp"}};
    return name<T>(kinds[is_complex<T>][form] + operation);
}

// run(alpha, x, incx, beta, y, incy) must replace y by alpha product + beta y, and not read what is multiplied by 0.
template <class T, class Run> void expect_product(const Matrix<T>& product, const Matrix<T>& x, const std::string& what, Run run)
{
    const struct {
        T alpha;
        int incx;
        T beta;
        int incy;
    } cases[] = {{factor<T>, 1, other_factor<T>, 1}, {1, -1, 0, 3}, {0, 3, other_factor<T>, -2}, {other_factor<T>, 2, 1, -1}};
    const Matrix<T> y = vector<T>(product.m, 1);
    for (const auto& [alpha, incx, beta, incy] : cases) {
        const auto in = store(alpha == T() ? unread_matrix<T>(x.m, 1) : x, incx),
                   out = store(beta == T() ? unread_matrix<T>(y.m, 1) : y, incy);
        run(alpha, in, incx, beta, out, incy);
        EXPECT_TRUE(same(out, store(combine(alpha, product, beta, y), incy)))
            << what << ", alpha " << alpha << ", beta " << beta << ", increments " << incx << " and " << incy;
    }
}

// run(x, incx, y, incy, a) must replace a by `wanted`.
template <class T, class Run> void expect_update(
    const kit::Guarded<T>& wanted, const kit::Guarded<T>& a, const Matrix<T>& x, const Matrix<T>& y, const std::string& what, Run run)
{
    for (const auto& [incx, incy] : {std::pair(1, 1), {-1, 3}, {2, -2}}) {
        const kit::Guarded<T> result(a);
        run(store(x, incx), incx, store(y, incy), incy, result);
        EXPECT_TRUE(same(result, wanted)) << what << ", increments " << incx << " and " << incy;
    }
}

// ---- General matrices ----

struct General {
    int m, n, below, above;  // diagonals of a band beside the main one
};
const General general[] = {{1, 1, 0, 0}, {2, 3, 0, 1}, {37, 15, 4, 2}, {130, 22, 0, 0}, {9, 130, 3, 120}, {64, 7, 63, 6}, {5, 40, 1, 3}};

// What the letter of a transposition does to A and to x. The last four are for complex matrices in Fortran programs.
const struct {
    char letter, for_a, for_x;
} transpositions[] = {
    {'N', 'N', 'N'}, {'T', 'T', 'N'}, {'R', 'R', 'N'}, {'C', 'C', 'N'}, {'O', 'N', 'R'}, {'U', 'T', 'R'}, {'S', 'R', 'R'}, {'D', 'C', 'R'}};

// run(trans, alpha, x, incx, beta, y, incy) calls a routine for A.
template <class T, class Run> void expect_general_products(const Matrix<T>& a, const Caller& caller, const std::string& routine, Run run)
{
    for (const auto& [letter, for_a, for_x] : transpositions) {
        if (for_x == 'R' && (!is_complex<T> || caller.language == Language::C)) continue;
        const Option trans = transposition(letter);
        const Matrix<T> op_a = transformed(for_a, a), x = vector<T>(op_a.n, 2);
        expect_product(op_a * transformed(for_x, x), x, routine + letter, [&](const auto&... arguments) { run(trans, arguments...); });
    }
}

TYPED_TEST(Level2, ProductsWithGeneralMatrices)
{
    using T = TypeParam;
    on_threads(std::size(callers), [](int i) {
        const Caller& caller = callers[i];
        for (const auto& [m, n, below, above] : general) {
            const Storage in_full = full(m, n, 3, caller.by_rows), in_band = band(m, n, below, above, 2, caller.by_rows);
            const Matrix<T> a = random<T>(in_full, 3), b = random<T>(in_band, 4);
            const auto a_memory = store(in_full, a), b_memory = store(in_band, b);
            expect_general_products(a, caller, "gemv", [&](Option trans, T alpha, const auto&... vectors) {
                call(caller, name<T>("gemv"), trans, m, n, alpha, a_memory, in_full.ld, vectors...);
            });
            expect_general_products(b, caller, "gbmv", [&](Option trans, T alpha, const auto&... vectors) {
                call(caller, name<T>("gbmv"), trans, m, n, below, above, alpha, b_memory, in_band.ld, vectors...);
            });
        }
    });
}

TYPED_TEST(Level2, UpdatesOfGeneralMatrices)
{
    using T = TypeParam;
    const std::vector<std::string> routines = is_complex<T> ? std::vector<std::string>{"geru", "gerc"} : std::vector<std::string>{"ger"};
    for (const auto& [m, n, below, above] : general)
        for (const Caller& caller : callers)
            for (const std::string& routine : routines) {
                const Storage storage = full(m, n, 3, caller.by_rows);
                const Matrix<T> a = random<T>(storage, 1), x = vector<T>(m, 2), y = vector<T>(n, 3);
                const Matrix<T> product = x * transformed(routine == "gerc" ? 'C' : 'T', y);
                const auto wanted = store(storage, combine(T(1), a, factor<T>, product));
                expect_update(wanted, store(storage, a), x, y, routine,
                    [&](const auto&... arguments) { call(caller, name<T>(routine), m, n, factor<T>, arguments..., storage.ld); });
            }
}

// ---- Triangles and bands of square matrices ----

struct Square {
    int n, k;  // k: diagonals of a band beside the main one
};
const Square squares[] = {{1, 0}, {1, 40}, {5, 1}, {6, 5}, {7, 100}, {33, 29}, {33, 30}, {64, 3}, {65, 31}, {89, 8}, {90, 0}, {130, 101}};

// f(storage, uplo, caller) for every storage form, triangle and size, each with one of the callers.
template <class F> void for_all_triangles(F f)
{
    on_threads(2, [&](int lower) {
        const char uplo = lower ? 'L' : 'U';
        for (const auto form : {Storage::full, Storage::band, Storage::packed})
            for (const auto& [n, k] : squares) {
                const Caller& caller = callers[(n + k + form + lower) % 3];
                f(one_triangle(form, uplo, n, k, 2, caller.by_rows), uplo, caller);
            }
    });
}

// f(k, a) with the arguments that a storage form has: bands have a k, packed matrices no leading dimension.
template <class T, class F> void with_arguments(const Storage& storage, const kit::Guarded<T>& a, F f)
{
    if (storage.form == Storage::full) f(std::tuple(), std::tie(a, storage.ld));
    else if (storage.form == Storage::band) f(std::tuple(std::max(storage.below, storage.above)), std::tie(a, storage.ld));
    else f(std::tuple(), std::tie(a));
}

// The routine whose name ends in `operation` must turn x into y, whatever the increment.
template <class T> struct TriangularCase {
    const Storage& storage;
    const kit::Guarded<T>& memory;
    const Caller& caller;
    char uplo, trans, diag;

    void expect(const std::string& operation, const Matrix<T>& x, const Matrix<T>& y) const
    {
        const std::string routine = name<T>(std::string("t") + "rbp"[storage.form] + operation);
        for (const int incx : {1, -1, 3}) {
            const auto result = store(x, incx);
            with_arguments(storage, memory, [&](auto k, auto a) {
                call(caller, routine, triangle(uplo), transposition(trans), diagonal(diag), storage.n, k, a, result, incx);
            });
            EXPECT_TRUE(same(result, store(y, incx)))
                << routine << " " << uplo << trans << diag << ", " << storage.n << " rows, increment " << incx << ", " << caller;
        }
    }
};

TYPED_TEST(Level2, ProductsAndSolutionsWithTriangularMatrices)
{
    using T = TypeParam;
    const T diagonals[] = {1, -2, scalar<T>(1, 1), 2, is_complex<T> ? scalar<T>(0, -1) : T(4)};
    for_all_triangles([&](const Storage& storage, char uplo, const Caller& caller) {
        for (const char diag : {'U', 'N'}) {
            Matrix<T> a = random<T>(storage, 1);
            for (int i = 0; i < a.n; ++i) a(i, i) = diag == 'U' ? T(1) : diagonals[i % 5];
            const auto memory = store(storage, a);
            if (diag == 'U') hide_diagonal(storage, memory);
            for (const char trans : {'N', 'T', 'R', 'C'}) {
                const Matrix<T> x = vector<T>(a.n, 2), product = transformed(trans, a) * x;
                const TriangularCase<T> matrix{storage, memory, caller, uplo, trans, diag};
                matrix.expect("mv", x, product);
                matrix.expect("sv", product, x);
            }
        }
    });
}

TYPED_TEST(Level2, ProductsWithSelfAdjointMatrices)
{
    using T = TypeParam;
    for_all_triangles([](const Storage& storage, char uplo, const Caller& caller) {
        const std::string routine = name<T>(storage.form, "mv");
        const Matrix<T> a = completed(random<T>(storage, 1), storage, true), x = vector<T>(storage.n, 2);
        const auto memory = store(storage, a);
        hide_imaginary_diagonal(storage, memory);
        const auto expect = [&](char letter, const Matrix<T>& product) {
            expect_product(product, x, routine + letter, [&](T alpha, const auto&... vectors) {
                with_arguments(
                    storage, memory, [&](auto k, auto a) { call(caller, routine, triangle(letter), storage.n, k, alpha, a, vectors...); });
            });
        };
        expect(uplo, a * x);
        // In a Fortran program V and M are U and L with conj(A) for A.
        const bool has_more_letters = is_complex<T> && caller.language == Language::Fortran && storage.form != Storage::packed;
        if (has_more_letters) expect(uplo == 'U' ? 'V' : 'M', transformed('R', a) * x);
    });
}

TYPED_TEST(Level2, UpdatesOfSelfAdjointMatrices)
{
    using T = TypeParam;
    for_all_triangles([](const Storage& storage, char uplo, const Caller& caller) {
        if (storage.form == Storage::band) return;
        const Matrix<T> a = completed(random<T>(storage, 1), storage, true), x = vector<T>(storage.n, 2), y = vector<T>(storage.n, 3);
        const auto memory = store(storage, a);
        hide_imaginary_diagonal(storage, memory);

        // a + 3 x x^H
        const Real<T> real_factor = 3;
        const Matrix<T> with_xx = combine(T(1), a, T(real_factor), x * transformed('C', x));
        const std::string by_one = name<T>(storage.form, "r"), by_two = name<T>(storage.form, "r2");
        const auto update_by_one = [&](const auto& x, int incx, const auto&, int, const auto& result) {
            with_arguments(
                storage, result, [&](auto, auto a) { call(caller, by_one, triangle(uplo), storage.n, real_factor, x, incx, a); });
        };
        expect_update(store(storage, with_xx), memory, x, y, by_one + uplo, update_by_one);

        // a + factor x y^H + conj(factor) y x^H
        const Matrix<T> xy = combine(factor<T>, x * transformed('C', y), T(), a);
        const Matrix<T> with_xy = combine(T(1), a, T(1), combine(T(1), xy, T(1), transformed('C', xy)));
        const auto update_by_two = [&](const auto& x, int incx, const auto& y, int incy, const auto& result) {
            with_arguments(
                storage, result, [&](auto, auto a) { call(caller, by_two, triangle(uplo), storage.n, factor<T>, x, incx, y, incy, a); });
        };
        expect_update(store(storage, with_xy), memory, x, y, by_two + uplo, update_by_two);
    });
}

}  // namespace

// Symmetric and Hermitian matrices in every variant against dense loops. All data are whole numbers, so results are exact in any
// order of operations.
#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

template <class T> struct Scalars {
    T alpha, beta;
};
template <class T>
const Scalars<T> scalars[] = {{scalar<T>(2, -1), T()}, {T(1), scalar<T>(-1, 3)}, {scalar<T>(is_complex<T> ? 0 : 3, 1), T(1)}};

template <class T> class SelfAdjoint : public testing::Test
{
};
using Types = testing::Types<float, double, std::complex<float>, std::complex<double>>;
TYPED_TEST_SUITE(SelfAdjoint, Types);

// C = alpha A B + beta C, or with A on the right.
template <class T>
void expect_product(const std::string& routine, char side_of_a, char uplo, int order, int others, Scalars<T> factors, const Caller& caller)
{
    const auto [alpha, beta] = factors;
    const bool left = side_of_a == 'L', hermitian = routine == "hemm";
    const int m = left ? order : others, n = left ? others : order;
    const Storage of_a = one_triangle(Storage::full, uplo, order, 0, 3, caller.by_rows), of_b = full(m, n, 1, caller.by_rows),
                  of_c = full(m, n, 2, caller.by_rows);
    const Matrix<T> a = completed(random<T>(of_a, 1), of_a, hermitian), b = random<T>(m, n, 2), c = random<T>(m, n, 3);
    const auto a_memory = store(of_a, a), b_memory = store(of_b, b), result = store(of_c, beta == T() ? unread_matrix<T>(m, n) : c);
    if (hermitian) hide_imaginary_diagonal(of_a, a_memory);
    call(caller, letter<T> + routine, side(side_of_a), triangle(uplo), m, n, alpha, a_memory, of_a.ld, b_memory, of_b.ld, beta, result,
        of_c.ld);
    EXPECT_TRUE(same(result, store(of_c, combine(alpha, left ? a * b : b * a, beta, c))))
        << routine << " " << side_of_a << uplo << ", " << m << " x " << n << ", alpha " << alpha << ", beta " << beta << ", " << caller;
}

TYPED_TEST(SelfAdjoint, Products)
{
    using T = TypeParam;
    on_threads(4, [](int i) {
        const char side_of_a = "LLRR"[i], uplo = "ULUL"[i];
        int count = 0;  // scalars and callers change from case to case
        for (const std::string routine : {"symm", "hemm"})
            for (const auto& [order, others] : {std::pair(1, 1), {23, 100}, {110, 17}}) {
                if (routine == "hemm" && !is_complex<T>) continue;
                expect_product(routine, side_of_a, uplo, order, others, scalars<T>[(i + count) % 3], callers[(i + 2 * count) % 3]);
                ++count;
            }
    });
}

// `a` with the triangle of b.
template <class T> Matrix<T> with_triangle(char uplo, Matrix<T> a, const Matrix<T>& b)
{
    for (int j = 0; j < a.n; ++j)
        for (int i = 0; i < a.m; ++i)
            if (uplo == 'U' ? i <= j : i >= j) a(i, j) = b(i, j);
    return a;
}

template <class T> Matrix<T> with_real_diagonal(Matrix<T> a)
{
    for (int i = 0; i < a.n; ++i) a(i, i) = std::real(a(i, i));
    return a;
}

// C = alpha X X^T + beta C by syrk, and C = alpha X Y^T + alpha Y X^T + beta C by syr2k. herk and her2k take X^H and Y^H in place of
// the transposes, and conj(alpha) as the second factor. X and Y are A and B, or transposes of them.
template <class T>
void expect_update(const std::string& routine, char uplo, bool transposed, int n, int k, Scalars<T> factors, const Caller& caller)
{
    const bool hermitian = routine[0] == 'h', has_b = routine == "syr2k" || routine == "her2k";
    const T alpha = routine == "herk" ? T(3) : factors.alpha, beta = hermitian ? T(std::real(factors.beta)) : factors.beta;
    const T second_alpha = hermitian ? calls::conj(alpha) : alpha;
    // Real matrices may be transposed by either letter.
    const char transpose = hermitian || (!is_complex<T> && uplo == 'L') ? 'C' : 'T', trans = transposed ? transpose : 'N';

    const Matrix<T> x = random<T>(n, k, 1), y = has_b ? random<T>(n, k, 2) : x, c = random<T>(n, n, 3);
    const Matrix<T> xy = x * transformed(transpose, y), yx = transformed(transpose, xy);
    const Matrix<T> product = combine(alpha, xy, has_b ? second_alpha : T(), yx);
    const Matrix<T> wanted = combine(T(1), product, beta, hermitian ? with_real_diagonal(c) : c);

    const Matrix<T> a = transformed(trans, x), b = transformed(trans, y);
    const Storage of_a = full(a.m, a.n, 2, caller.by_rows), of_b = full(b.m, b.n, 3, caller.by_rows), of_c = full(n, n, 2, caller.by_rows);
    const auto a_memory = store(of_a, a), b_memory = store(of_b, b),
               result = store(of_c, with_triangle(uplo, c, beta == T() ? unread_matrix<T>(n, n) : c));
    if (hermitian) hide_imaginary_diagonal(of_c, result);
    const auto update = [&](auto alpha, const auto& b_if_any, auto beta) {
        call(caller, letter<T> + routine, triangle(uplo), transposition(trans), n, k, alpha, a_memory, of_a.ld, b_if_any, beta, result,
            of_c.ld);
    };
    if (routine == "syrk") update(alpha, std::tuple(), beta);
    if (routine == "syr2k") update(alpha, std::tie(b_memory, of_b.ld), beta);
    if (routine == "herk") update(std::real(alpha), std::tuple(), std::real(beta));
    if (routine == "her2k") update(alpha, std::tie(b_memory, of_b.ld), std::real(beta));
    EXPECT_TRUE(same(result, store(of_c, with_triangle(uplo, c, wanted))))
        << routine << " " << uplo << trans << ", " << n << " rows, " << k << " steps, alpha " << alpha << ", beta " << beta << ", "
        << caller;
}

TYPED_TEST(SelfAdjoint, Updates)
{
    using T = TypeParam;
    on_threads(4, [](int i) {
        const char uplo = "ULUL"[i];
        const bool transposed = i >= 2;
        int count = 0;  // scalars and callers change from case to case
        for (const std::string routine : {"syrk", "syr2k", "herk", "her2k"})
            for (const auto& [n, k] : {std::pair(1, 1), {12, 5}, {23, 100}, {40, 5}, {110, 17}}) {
                if (routine[0] == 'h' && !is_complex<T>) continue;
                expect_update(routine, uplo, transposed, n, k, scalars<T>[(i + count) % 3], callers[(i + 2 * count) % 3]);
                ++count;
            }
    });
}

// However long the sums in a block may be: a thread with little stack updates a small matrix by them.
TEST(SymmetricUpdates, NeedLittleStack)
{
    constexpr int n = 12, k = 5000;
    std::vector<double> a(n * k, 1), c(n * n);
    kit::on_smallest_stack([&] { cblas_dsyrk(CblasColMajor, CblasUpper, CblasTrans, n, k, 1, a.data(), k, 0, c.data(), n); });
    EXPECT_EQ(c[0], k);
}

TEST(HermitianMatrices, AreCompletedByConjugation)
{
    using Z = std::complex<double>;
    const double nan = unread<double>();
    const Z i(0, 1), one = 1, zero = 0, upper[] = {{2, nan}, nan, i, {3, nan}}, lower[] = {{2, nan}, -i, nan, {3, nan}};
    const struct {
        CBLAS_SIDE side;
        Z b[2], c[2];
    } cases[] = {{CblasLeft, {0, 1}, {i, 3}}, {CblasLeft, {1, 0}, {2, -i}}, {CblasRight, {1, 0}, {2, i}}, {CblasRight, {0, 1}, {-i, 3}}};
    for (const auto& [side, b, c] : cases)
        for (const auto uplo : {CblasUpper, CblasLower}) {
            const int m = side == CblasLeft ? 2 : 1, n = 3 - m;
            Z result[2];
            cblas_zhemm(CblasColMajor, side, uplo, m, n, &one, uplo == CblasUpper ? upper : lower, 2, b, m, &zero, result, m);
            EXPECT_EQ(result[0], c[0]);
            EXPECT_EQ(result[1], c[1]);
        }
}

// An update makes the diagonal real, but a call that changes nothing else leaves it as it is.
TEST(HermitianMatrices, GetARealDiagonal)
{
    using Z = std::complex<double>;
    const Z a(1, 2), one = 1, i(0, 1);
    const struct {
        double alpha, beta;
        Z c;
    } cases[] = {{1, 1, 8}, {0, 1, {3, 7}}, {0, 2, 6}};
    for (const auto& [alpha, beta, wanted] : cases) {
        Z c(3, 7);
        cblas_zherk(CblasColMajor, CblasUpper, CblasNoTrans, 1, 1, alpha, &a, 1, beta, &c, 1);
        EXPECT_EQ(c, wanted);
    }
    Z c = unread<Z>();
    cblas_zher2k(CblasColMajor, CblasUpper, CblasNoTrans, 1, 1, &i, &one, 1, &i, 1, 0, &c, 1);
    EXPECT_EQ(c, 2.0);
}

}  // namespace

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

TYPED_TEST(SelfAdjoint, Products)
{
    using T = TypeParam;
    on_threads(4, [](int i) {
        const std::string variant = (const char*[]){"LU", "LL", "RU", "RL"}[i];
        int count = 0;
        for (const std::string name : {"symm", "hemm"})
            for (const auto& [order, others] : {std::pair(1, 1), {23, 100}, {110, 17}}) {
                if (name == "hemm" && !is_complex<T>) continue;
                const bool left = variant[0] == 'L', hermitian = name == "hemm";
                const auto [alpha, beta] = scalars<T>[(i + count) % 3];
                const Way way = ways[(i + 2 * count++) % 3];
                const int m = left ? order : others, n = left ? others : order;
                const Storage triangle_storage = one_triangle(Storage::full, variant[1], order, 0, 3, way.by_rows),
                              storage = full(m, n, 2, way.by_rows), factor = full(m, n, 1, way.by_rows);
                const Matrix<T> a = completed(random<T>(triangle_storage, numbers), triangle_storage, hermitian),
                                b = random<T>(storage, numbers), c = random<T>(storage, numbers);
                const auto a_memory = store(triangle_storage, a), b_memory = store(factor, b),
                           result = store(storage, beta == T() ? unread_matrix<T>(m, n) : c);
                if constexpr (is_complex<T>)
                    for (int i = 0; hermitian && i < order; ++i) a_memory[triangle_storage.at(i, i)].imag(std::real(unread<T>()));
                call(way.form, way.by_rows, letter<T> + name, side(variant[0]), triangle(variant[1]), m, n, alpha, a_memory,
                    triangle_storage.ld, b_memory, factor.ld, beta, result, storage.ld);
                EXPECT_TRUE(same(result, store(storage, combine(alpha, left ? a * b : b * a, beta, c))))
                    << name << " " << variant << " " << m << " " << n << " " << alpha << beta;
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

TYPED_TEST(SelfAdjoint, Updates)
{
    using T = TypeParam;
    on_threads(4, [](int i) {
        const std::string variant = (const char*[]){"UN", "LN", "UT", "LT"}[i];
        int count = 0;
        for (const std::string name : {"syrk", "syr2k", "herk", "her2k"})
            for (const auto& [n, k] : {std::pair(1, 1), {12, 5}, {23, 100}, {40, 5}, {110, 17}}) {
                const bool hermitian = name[0] == 'h', twice = name.size() == 5, transposed = variant[1] == 'T';
                if (hermitian && !is_complex<T>) continue;
                // Real factors may be transposed by either letter.
                const char uplo = variant[0], mark = hermitian || (!is_complex<T> && uplo == 'L') ? 'C' : 'T';
                auto [alpha, beta] = scalars<T>[(i + count) % 3];
                if (hermitian) beta = std::real(beta);
                if (hermitian && !twice) alpha = 3;
                const Way way = ways[(i + 2 * count++) % 3];
                const Storage factors = full(transposed ? k : n, transposed ? n : k, 2, way.by_rows), storage = full(n, n, 2, way.by_rows);
                Storage second_factors = factors;
                ++second_factors.ld;
                const Matrix<T> a = random<T>(factors, numbers), b = twice ? random<T>(factors, numbers) : a,
                                c = random<T>(storage, numbers);
                Matrix<T> product = transposed ? transformed(mark, a) * b : a * transformed(mark, b);
                if (twice) product = combine(alpha, product, hermitian ? calls::conj(alpha) : alpha, transformed(mark, product));
                const Matrix<T> wanted = combine(twice ? T(1) : alpha, product, beta, hermitian ? with_real_diagonal(c) : c);

                const auto a_memory = store(factors, a), b_memory = store(second_factors, b),
                           result = store(storage, with_triangle(uplo, c, beta == T() ? unread_matrix<T>(n, n) : c));
                if constexpr (is_complex<T>)
                    for (int i = 0; hermitian && i < n; ++i) result[storage.at(i, i)].imag(std::real(unread<T>()));
                const auto run = [&](auto alpha, const auto& second, auto beta) {
                    call(way.form, way.by_rows, letter<T> + name, triangle(uplo), transposition(transposed ? mark : 'N'), n, k, alpha,
                        a_memory, factors.ld, second, beta, result, storage.ld);
                };
                const auto second = std::tie(b_memory, second_factors.ld);
                if (name == "syrk") run(alpha, std::tuple(), beta);
                else if (name == "syr2k") run(alpha, second, beta);
                else if (name == "herk") run(std::real(alpha), std::tuple(), std::real(beta));
                else run(alpha, second, std::real(beta));
                EXPECT_TRUE(same(result, store(storage, with_triangle(uplo, c, wanted))))
                    << name << " " << variant << " " << n << " " << k << " " << alpha << beta;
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

// Triangular matrices beside general ones, in every variant, against dense loops. All data are whole numbers and the diagonals have
// exact reciprocals, so that results are exact in any order of operations.
#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

template <class T> class Triangular : public testing::Test
{
};
using Types = testing::Types<float, double, std::complex<float>, std::complex<double>>;
TYPED_TEST_SUITE(Triangular, Types);

template <class T> Matrix<T> multiplied(T alpha, Matrix<T> a)
{
    for (T& element : a.elements) element *= alpha;
    return a;
}

// The zeros of the right factor of a product cost nothing.
template <class T> Matrix<T> left_product(const Matrix<T>& a, const Matrix<T>& x)
{
    return transformed('T', transformed('T', x) * transformed('T', a));
}

TYPED_TEST(Triangular, ProductsAndSolutions)
{
    using T = TypeParam;
    const T diagonals[] = {1, -1, 2, T(0.5), scalar<T>(is_complex<T> ? 0 : -2, 1)};
    const T factors[] = {1, -2, scalar<T>(is_complex<T> ? 0 : 4, 1)};
    kit::Integers numbers;
    int turn = 0;
    for (const auto& [order, others] : {std::pair(60, 40), {400, 9}, {9, 400}})
        for (const std::string variant : {"LUN", "LUU", "LLN", "LLU", "RUN", "RUU", "RLN", "RLU"}) {
            const char uplo = variant[1], diag = variant[2];
            const bool left = variant[0] == 'L';
            const Way way = ways[turn % 3];
            const T alpha = factors[turn++ / 3 % 3];
            const int m = left ? order : others, n = left ? others : order;
            const Storage triangle_storage = half(Storage::full, uplo, order, 0, 3, way.by_rows);
            const Storage storage{Storage::full, m, n, m, n, (way.by_rows ? n : m) + 2, way.by_rows};
            Matrix<T> a = random<T>(triangle_storage, numbers);
            for (int i = 0; i < order; ++i) a(i, i) = diag == 'U' ? T(1) : diagonals[i % 5];
            const auto memory = store(triangle_storage, a);
            for (int i = 0; diag == 'U' && i < order; ++i) memory[triangle_storage.at(i, i)] = unread<T>();
            // Large ones take long: with every other diagonal they are conjugated.
            for (const char trans : std::string(order == 60 ? "NTRC" : diag == 'U' ? "NC" : "TR")) {
                const Matrix<T> x = random<T>(storage, numbers),
                                product = left ? left_product(transformed(trans, a), x) : x * transformed(trans, a);
                const auto run = [&](const char* operation, const Matrix<T>& from, const Matrix<T>& to) {
                    const auto b = store(storage, from);
                    call(way.form, way.by_rows, letter<T> + std::string(operation), side(variant[0]), triangle(uplo), transposition(trans),
                        diagonal(diag), m, n, alpha, memory.data(), triangle_storage.ld, b.data(), storage.ld);
                    EXPECT_TRUE(same(b, store(storage, multiplied(alpha, to))))
                        << operation << " " << variant << trans << " " << m << " " << n;
                };
                run("trmm", x, product);
                run("trsm", product, x);
            }
        }
}

// Zeros are promised then, even where A has a zero on its diagonal or a NaN.
TEST(TriangularFactors, AlphaZeroClears)
{
    const double a[] = {0, unread<double>(), unread<double>(), 0};
    for (const auto routine : {cblas_dtrmm, cblas_dtrsm}) {
        double b[] = {1, unread<double>(), 3, 4};
        routine(CblasColMajor, CblasLeft, CblasLower, CblasNoTrans, CblasNonUnit, 2, 2, 0, a, 2, b, 2);
        for (const double element : b) EXPECT_EQ(element, 0);
    }
}

TEST(TriangularFactors, DividesByComplexNumbersWithoutLoss)
{
    const std::complex<double> a(3, 4), one = 1;
    std::complex<double> b = 1;
    cblas_ztrsm(CblasColMajor, CblasLeft, CblasUpper, CblasNoTrans, CblasNonUnit, 1, 1, &one, &a, 1, &b, 1);
    EXPECT_NEAR(b.real(), 0.12, 0x1p-56);
    EXPECT_NEAR(b.imag(), -0.16, 0x1p-55);
}

}  // namespace

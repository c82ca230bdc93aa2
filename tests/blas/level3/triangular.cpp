// Triangular matrices beside general ones, in every variant, against dense loops. All data are whole numbers and the diagonals have
// exact reciprocals, so that results are exact in any order of operations.
#include <cmath>

#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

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

// Side, triangle and diagonal.
const char* const variants[] = {"LUN", "LUU", "LLN", "LLU", "RUN", "RUU", "RLN", "RLU"};

// B = alpha op(A) X and X = alpha op(A)^-1 B, or with A on the right.
template <class T> void expect_exact(const std::string& variant, const std::string& operations, int order, int others, T alpha, Way way)
{
    const T diagonals[] = {1, -1, 2, T(0.5), scalar<T>(is_complex<T> ? 0 : -2, 1)};
    const bool left = variant[0] == 'L', unit = variant[2] == 'U';
    const int m = left ? order : others, n = left ? others : order;
    const Storage triangle_storage = one_triangle(Storage::full, variant[1], order, 0, 3, way.by_rows),
                  storage = full(m, n, 2, way.by_rows);
    Matrix<T> a = random<T>(triangle_storage, numbers);
    for (int i = 0; i < order; ++i) a(i, i) = unit ? T(1) : diagonals[i % 5];
    const auto memory = store(triangle_storage, a);
    for (int i = 0; unit && i < order; ++i) memory[triangle_storage.at(i, i)] = unread<T>();
    for (const char op : operations) {
        const auto run = [&](const char* routine, const Matrix<T>& from, const Matrix<T>& to) {
            const auto b = store(storage, from);
            call(way.form, way.by_rows, letter<T> + std::string(routine), side(variant[0]), triangle(variant[1]), transposition(op),
                diagonal(variant[2]), m, n, alpha, memory, triangle_storage.ld, b, storage.ld);
            EXPECT_TRUE(same(b, store(storage, multiplied(alpha, to)))) << routine << " " << variant << op << " " << m << " " << n;
        };
        const Matrix<T> x = random<T>(storage, numbers), op_a = transformed(op, a), b = left ? left_product(op_a, x) : x * op_a;
        run("trmm", x, b);
        run("trsm", b, x);
    }
}

template <class T> class Triangular : public testing::Test
{
};
using Types = testing::Types<float, double, std::complex<float>, std::complex<double>>;
TYPED_TEST_SUITE(Triangular, Types);

TYPED_TEST(Triangular, ProductsAndSolutions)
{
    using T = TypeParam;
    const T factors[] = {1, -2, scalar<T>(is_complex<T> ? 0 : 4, 1)};
    on_threads(8, [&](int i) {
        const std::string variant = variants[i];
        int count = 4 * i;
        const std::string some = variant[2] == 'U' ? "NC" : "TR";  // large matrices take long
        for (const auto& [order, others, operations] :
            {std::tuple(80, 40, std::string("NTRC")), {150, 1, "NTRC"}, {400, 9, some}, {9, 2000, some}}) {
            expect_exact(variant, operations, order, others, factors[count / 3 % 3], ways[(count + count / 3) % 3]);
            ++count;
        }
    });
}

// All panels of a small triangle, beside few and many vectors.
TYPED_TEST(Triangular, SmallTriangles)
{
    using T = TypeParam;
    const int others[] = {1, 3, 8, 21, 100};
    on_threads(8, [&](int i) {
        int count = 13 * i;
        for (const int order : {1, 2, 3, 4, 5, 6, 7, 8, 9, 16, 17, 33}) {
            const T alpha = count % 2 ? T(1) : scalar<T>(2, 1);
            expect_exact(variants[i], is_complex<T> ? "NTRC" : "NT", order, others[count % 5], alpha, ways[count % 3]);
            ++count;
        }
    });
}

// op(A) B and B op(A): an infinity reaches the sums that contain it, and no others.
TYPED_TEST(Triangular, ZerosOfTheTriangleMeetNoInfinity)
{
    using T = TypeParam;
    const T one = 1;
    for (const int order : {8, 200})
        for (const std::string variant : {"LUN", "LLN", "RUN", "RLN"})
            for (const char op : {'N', 'T'})
                for (const int place : {0, 3, order / 2, order - 1}) {
                    const bool left = variant[0] == 'L', upper = (variant[1] == 'U') == (op == 'N');
                    const int others = 5, m = left ? order : others, n = left ? others : order;
                    std::vector<T> a(order * order, one), b(m * n, one);
                    b[left ? place + 2 * m : 2 + place * m] = T(INFINITY);
                    call(c, false, letter<T> + std::string("trmm"), side(variant[0]), triangle(variant[1]), transposition(op),
                        diagonal(variant[2]), m, n, one, a.data(), order, b.data(), m);
                    for (int i = 0; i < order; ++i)
                        for (int j = 0; j < others; ++j) {
                            const bool reached = j == 2 && (left == upper ? i <= place : i >= place);
                            const T result = b[left ? i + j * m : j + i * m], terms = left == upper ? order - i : i + 1;
                            EXPECT_EQ(result == terms, !reached) << variant << op << " " << order << " " << place << " " << i << " " << j;
                        }
                }
}

// All other sums and solutions keep even their last bits. Fractions show it: their sums depend on the order of the terms.
TYPED_TEST(Triangular, AnInfinityChangesNothingBesideIt)
{
    using T = TypeParam;
    constexpr int others = 17, hit = 5;
    for (const int order : {20, 40, 150}) {
        std::vector<T> a(order * order), b(order * others);
        for (T& element : a) element = scalar<T>(numbers.next(), numbers.next()) / T(30 * order);
        for (T& element : b) element = scalar<T>(numbers.next(), numbers.next()) / T(3);
        for (int i = 0; i < order; ++i) a[i * (order + 1)] += T(1);
        for (const std::string routine : {"trmm", "trsm"})
            for (const std::string variant : {"LUN", "LLN", "RUN", "RLN"})
                for (const char op : {'N', 'T'}) {
                    const bool left = variant[0] == 'L', upper = (variant[1] == 'U') == (op == 'N');
                    const int m = left ? order : others, n = left ? others : order, place = order / 2;
                    const auto at = [=](int i, int j) { return left ? i + j * m : j + i * m; };  // element i of vector j
                    std::vector<T> usual = b, special = b;
                    special[at(place, hit)] = T(INFINITY);
                    for (std::vector<T>* const x : {&usual, &special})
                        call(c, false, letter<T> + routine, side(variant[0]), triangle(variant[1]), transposition(op), diagonal('N'), m, n,
                            T(1), a.data(), order, x->data(), m);
                    int changed = 0;
                    for (int i = 0; i < order; ++i)
                        for (int j = 0; j < others; ++j)
                            if (j != hit || (left == upper ? i > place : i < place)) changed += special[at(i, j)] != usual[at(i, j)];
                    EXPECT_EQ(changed, 0) << routine << " " << variant << op << " " << order;
                    EXPECT_FALSE(std::isfinite(std::abs(special[at(place, hit)])));
                }
    }
}

// Zeros are promised then, even where A has a zero on its diagonal or a NaN. A single column or row has a way of its own.
TEST(TriangularFactors, AlphaZeroClears)
{
    const double nan = unread<double>(), a[] = {0, nan, nan, 0};
    for (const auto routine : {cblas_dtrmm, cblas_dtrsm})
        for (const auto& [side, trans, m, n] :
            {std::tuple(CblasLeft, CblasNoTrans, 2, 2), {CblasLeft, CblasNoTrans, 2, 1}, {CblasRight, CblasTrans, 1, 2}}) {
            double b[] = {1, nan, nan, 4};
            routine(CblasColMajor, side, CblasLower, trans, CblasNonUnit, m, n, 0, a, 2, b, 2);
            for (int i = 0; i < m; ++i)
                for (int j = 0; j < n; ++j) EXPECT_EQ(b[i + 2 * j], 0) << m << n;
        }
}

TEST(TriangularFactors, AZeroOnTheDiagonalLeavesAloneWhatIsSolvedBefore)
{
    constexpr int n = 40, zero = 20;
    double a[n * n] = {};
    for (int i = 0; i < n; ++i) a[i * (n + 1)] = i != zero;
    for (const auto side : {CblasLeft, CblasRight})
        for (const auto uplo : {CblasUpper, CblasLower}) {
            double b[n];
            std::fill_n(b, n, 1);
            const bool left = side == CblasLeft, forward = left == (uplo == CblasLower);
            cblas_dtrsm(CblasColMajor, side, uplo, CblasNoTrans, CblasNonUnit, left ? n : 1, left ? 1 : n, 1, a, n, b, left ? n : 1);
            EXPECT_FALSE(std::isfinite(b[zero]));
            for (int i = forward ? 0 : zero + 1; i < (forward ? zero : n); ++i) EXPECT_EQ(b[i], 1) << i;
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

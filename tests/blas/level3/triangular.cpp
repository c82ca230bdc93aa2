// Triangular matrices beside general ones, in every variant, against dense loops. All data are whole numbers and the diagonals have
// exact reciprocals, so that results are exact in any order of operations.
#include <cmath>

#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

// The zeros of the right factor of a product cost nothing.
template <class T> Matrix<T> left_product(const Matrix<T>& a, const Matrix<T>& x)
{
    return transformed('T', transformed('T', x) * transformed('T', a));
}

// Side, triangle and diagonal.
const char* const variants[] = {"LUN", "LUU", "LLN", "LLU", "RUN", "RUU", "RLN", "RLU"};

// B = alpha op(A) X and X = alpha op(A)^-1 B, or with A on the right.
template <class T>
void expect_exact(const std::string& variant, const std::string& operations, int order, int others, T alpha, const Caller& caller)
{
    const T diagonals[] = {1, -1, 2, T(0.5), scalar<T>(is_complex<T> ? 0 : -2, 1)};
    const char side_of_a = variant[0], uplo = variant[1], diag = variant[2];
    const bool left = side_of_a == 'L';
    const int m = left ? order : others, n = left ? others : order;
    const Storage of_a = one_triangle(Storage::full, uplo, order, 0, 3, caller.by_rows), of_b = full(m, n, 2, caller.by_rows);
    Matrix<T> a = random<T>(of_a, 1);
    for (int i = 0; i < order; ++i) a(i, i) = diag == 'U' ? T(1) : diagonals[i % 5];
    const auto a_memory = store(of_a, a);
    if (diag == 'U') hide_diagonal(of_a, a_memory);
    const Matrix<T> x = random<T>(m, n, 2);
    for (const char op : operations) {
        const auto expect = [&](const char* routine, const Matrix<T>& from, const Matrix<T>& to) {
            const auto memory = store(of_b, from);
            call(caller, letter<T> + std::string(routine), side(side_of_a), triangle(uplo), transposition(op), diagonal(diag), m, n, alpha,
                a_memory, of_a.ld, memory, of_b.ld);
            EXPECT_TRUE(same(memory, store(of_b, combine(alpha, to, T(), to))))
                << routine << " " << variant << op << ", " << m << " x " << n << ", " << caller;
        };
        const Matrix<T> op_a = transformed(op, a), b = left ? left_product(op_a, x) : x * op_a;
        expect("trmm", x, b);
        expect("trsm", b, x);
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
        const std::string variant = variants[i], all = "NTRC", some = variant[2] == 'U' ? "NC" : "TR";  // large matrices take long
        int count = i;  // factors and callers change from case to case
        for (const auto& [order, others, operations] : {std::tuple(80, 40, all), {150, 1, all}, {400, 9, some}, {9, 2000, some}}) {
            expect_exact(variant, operations, order, others, factors[count % 3], callers[(count + count / 3) % 3]);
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
        int count = i;  // the number of vectors, the factor and the caller change from case to case
        for (const int order : {1, 2, 3, 4, 5, 6, 7, 8, 9, 16, 17, 33}) {
            const T alpha = count % 2 ? T(1) : scalar<T>(2, 1);
            expect_exact(variants[i], is_complex<T> ? "NTRC" : "NT", order, others[count % 5], alpha, callers[count % 3]);
            ++count;
        }
    });
}

// op(A) beside some vectors: the columns of B if A is on the left, or else its rows.
struct Vectors {
    char side_of_a, uplo, trans;
    int length, count;

    bool are_columns() const { return side_of_a == 'L'; }
    int m() const { return are_columns() ? length : count; }
    int n() const { return are_columns() ? count : length; }
    int at(int i, int vector) const { return are_columns() ? i + vector * m() : vector + i * m(); }

    // Whether element i of a product or solution depends on element k of its vector.
    bool depends(int i, int k) const
    {
        const bool upper = (uplo == 'U') == (trans == 'N');
        return are_columns() == upper ? i <= k : i >= k;
    }
    // What a routine makes of B.
    template <class T> std::vector<T> apply(const std::string& routine, const std::vector<T>& a, std::vector<T> b) const
    {
        call(c_by_columns, letter<T> + routine, side(side_of_a), triangle(uplo), transposition(trans), diagonal('N'), m(), n(), T(1),
            a.data(), length, b.data(), m());
        return b;
    }
    friend std::ostream& operator<<(std::ostream& out, const Vectors& v)
    {
        return out << v.side_of_a << v.uplo << v.trans << ", " << v.count << " vectors of length " << v.length;
    }
};
std::vector<Vectors> all_vectors(int length, int count)
{
    std::vector<Vectors> all;
    for (const char side_of_a : {'L', 'R'})
        for (const char uplo : {'U', 'L'})
            for (const char trans : {'N', 'T'}) all.push_back({side_of_a, uplo, trans, length, count});
    return all;
}

// An infinity reaches the sums that contain it, and no others.
TYPED_TEST(Triangular, ZerosOfTheTriangleMeetNoInfinity)
{
    using T = TypeParam;
    constexpr int count = 5, hit = 2;
    for (const int length : {8, 200})
        for (const Vectors& vectors : all_vectors(length, count))
            for (const int place : {0, 3, length / 2, length - 1}) {
                const std::vector<T> a(length * length, 1);
                std::vector<T> b(length * count, 1);
                b[vectors.at(place, hit)] = INFINITY;
                const std::vector<T> product = vectors.apply("trmm", a, b);
                for (int i = 0; i < length; ++i) {
                    const T terms = vectors.depends(0, length - 1) ? length - i : i + 1;
                    for (int j = 0; j < count; ++j) {
                        const bool reached = j == hit && vectors.depends(i, place);
                        EXPECT_EQ(product[vectors.at(i, j)] == terms, !reached) << vectors << ", infinity at " << place << ", sum " << i;
                    }
                }
            }
}

// All other sums and solutions keep even their last bits. Fractions show it: their sums depend on the order of the terms.
TYPED_TEST(Triangular, AnInfinityChangesNothingBesideIt)
{
    using T = TypeParam;
    constexpr int count = 17, hit = 5;
    for (const int length : {20, 40, 150}) {
        std::vector<T> a = random<T>(length, length, 1).elements, b = random<T>(length, count, 2).elements;
        for (T& element : a) element /= T(30 * length);
        for (T& element : b) element /= T(3);
        for (int i = 0; i < length; ++i) a[i * (length + 1)] += T(1);
        for (const Vectors& vectors : all_vectors(length, count))
            for (const std::string routine : {"trmm", "trsm"}) {
                const int place = length / 2;
                std::vector<T> with_infinity = b;
                with_infinity[vectors.at(place, hit)] = INFINITY;
                const std::vector<T> usual = vectors.apply(routine, a, b), special = vectors.apply(routine, a, with_infinity);
                int changed = 0;
                for (int i = 0; i < length; ++i)
                    for (int j = 0; j < count; ++j) {
                        const bool reached = j == hit && vectors.depends(i, place);
                        changed += !reached && special[vectors.at(i, j)] != usual[vectors.at(i, j)];
                    }
                EXPECT_EQ(changed, 0) << routine << " " << vectors;
                EXPECT_FALSE(std::isfinite(std::abs(special[vectors.at(place, hit)])));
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
    std::vector<double> a(n * n);
    for (int i = 0; i < n; ++i) a[i * (n + 1)] = i != zero;
    for (const Vectors& vectors : all_vectors(n, 1)) {
        const std::vector<double> x = vectors.apply("trsm", a, std::vector<double>(n, 1));
        EXPECT_FALSE(std::isfinite(x[zero])) << vectors;
        for (int i = 0; i < n; ++i) EXPECT_TRUE(vectors.depends(i, zero) || x[i] == 1) << vectors << ", element " << i;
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

// Every form of a matrix product against plain loops, for complex matrices also from three real products. The data are whole numbers,
// so all sums are exact in any order.
#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

// C = alpha X Y + beta C
template <class Kind> struct Product {
    using T = typename Kind::Number;
    using Factor = typename Kind::Factor;
    using Result = typename Kind::Result;
    int m, n, k;
    T alpha, beta;
    int padding = 2;  // unused elements between the columns or rows of A; B and C have some more

    kit::Integers numbers = kit::Integers(m + 10 * n + 100 * k, Kind::in_16_bits ? 1 : 4);
    Matrix<T> x = draw(m, k), y = draw(k, n), c = draw(m, n), xy = x * y, wanted = combine(alpha, xy, beta, c);

    Matrix<T> draw(int rows, int columns) { return random<T>(full(rows, columns, 0, false), numbers); }

    // X = op(A) and Y = op(B), and every operation undoes itself.
    bool is_exact(const std::string& routine, char op_a, char op_b, Way way) const
    {
        const auto storage = [&](const Matrix<T>& matrix, int padding) { return full(matrix.m, matrix.n, padding, way.by_rows); };
        const Matrix<T> a = transformed(op_a, x), b = transformed(op_b, y);
        const Storage of_a = storage(a, padding), of_b = storage(b, padding + 1), of_c = storage(c, padding + 3);
        const auto a_memory = store_as<Factor>(of_a, a), b_memory = store_as<Factor>(of_b, b);
        const auto result = store_as<Result>(of_c, beta == T() ? unread_matrix<T>(m, n) : c);
        call(way.form, way.by_rows, Kind::letters() + routine, transposition(op_a), transposition(op_b), m, n, k, Result(alpha), a_memory,
            of_a.ld, b_memory, of_b.ld, Result(beta), result, of_c.ld);
        return same(result, store_as<Result>(of_c, wanted));
    }
};

template <class Kind> void expect_exact(const std::string& routine, const std::vector<Product<Kind>>& products)
{
    on_threads(products.size(), [&](int i) {
        for (const char op_a : {'N', 'T', 'R', 'C'})
            for (const char op_b : {'N', 'T', 'R', 'C'})
                for (const Way way : ways)
                    EXPECT_TRUE(products[i].is_exact(routine, op_a, op_b, way))
                        << Kind::letters() << routine << " " << op_a << op_b << " " << products[i].m << " " << way.form << way.by_rows;
    });
}

template <class Kind> class GemmOf : public testing::Test
{
};
using ComplexFloat = std::complex<float>;
using Types = testing::Types<Kind<float>, Kind<double>, Kind<ComplexFloat>, Kind<std::complex<double>>,  //
    Kind<float, __fp16, __fp16>, Kind<float, __fp16>, Kind<ComplexFloat, Pair<__fp16>, Pair<__fp16>>, Kind<ComplexFloat, Pair<__fp16>>,
    Kind<float, Bf16, Bf16>, Kind<float, Bf16>, Kind<ComplexFloat, Pair<Bf16>, Pair<Bf16>>, Kind<ComplexFloat, Pair<Bf16>>>;
TYPED_TEST_SUITE(GemmOf, Types);

TYPED_TEST(GemmOf, IsExactForEveryPairOfOperationsAndLayout)
{
    using T = typename TypeParam::Number;
    const std::vector<Product<TypeParam>> products{
        {1, 1, 1, 2, 0},
        {3, 23, 9, 1, 2},
        {7, 4, 33, -1, 1},
        {20, 6, 2, 3, 0},
        {64, 31, 31, 1, 2},
        {29, 15, 16, scalar<T>(2, 1), scalar<T>(0, 1)},
        {77, 49, 8, scalar<T>(0, 1), -1},
        {5, 101, 25, 1, 0},
        {101, 14, 97, -1, 2},
        {49, 101, 51, 2, -1},
        // Few columns or rows.
        {15, 3, 1031, 1, 0},
        {3, 15, 1031, 2, 1},
        {1, 71, 79, 1, 0},
        {5, 5, 300, 1, 1},
        {1030, 1, 5, -1, 2},
        {131, 24, 10, 1, scalar<T>(1, 2)},
        {24, 131, 10, 1, 1},
    };
    expect_exact("gemm", products);
}

// With up to 7 lanes, sums are long enough for vectors along the steps.
TYPED_TEST(GemmOf, IsExactWithFewRowsOrColumns)
{
    using T = typename TypeParam::Number;
    for (int few = 1; few <= 33; ++few)
        for (const bool across : {false, true}) {
            const Product<TypeParam> product{across ? few : 38, across ? 37 : few, few <= 7 ? 64 * few + 1 : few, -1, few % 2 ? T(2) : T()};
            for (const char op_a : {'N', 'C'})
                for (const char op_b : {'N', 'T'})
                    EXPECT_TRUE(product.is_exact("gemm", op_a, op_b, ways[few % 3]))
                        << TypeParam::letters() << " " << op_a << op_b << " " << few << across;
        }
}

// Parts of larger matrices: the steps of a panel are on many pages, and few are packed at a time.
TYPED_TEST(GemmOf, IsExactWithColumnsFarApart)
{
    EXPECT_TRUE((Product<TypeParam>{70, 66, 70, 1, 2, 4000}).is_exact("gemm", 'N', 'T', ways[0]));
}

// The blocks of 16-bit numbers have fixed sizes, all of whose edges these cross.
TYPED_TEST(GemmOf, IsExactInSeveralBlocks)
{
    if (!TypeParam::in_16_bits) return;
    for (const auto& [m, n, k] : {std::tuple(200, 13, 5), {33, 13, 1030}, {33, 4130, 2}})
        EXPECT_TRUE((Product<TypeParam>{m, n, k, 1, 2}).is_exact("gemm", 'T', 'N', ways[0])) << m;
}

// Their sizes cross all edges of the blocks of real products.
template <class T> void expect_exact_from_three_products(int rows, int steps)
{
    const std::vector<Product<Kind<T>>> products{
        {17, 13, steps + 1, {2, 1}, {0, 1}}, {3, 7, 2 * steps + 1, {0, -1}, 0}, {rows + 1, 23, 2, 1, -1}};
    expect_exact("gemm3m", products);
    EXPECT_TRUE((Product<Kind<T>>{rows + 1, 3, steps, 1, 0}).is_exact("gemm3m", 'N', 'N', ways[0]));
}
TEST(Gemm, IsExactFromThreeProducts)
{
    expect_exact_from_three_products<std::complex<float>>(192, 576);
    expect_exact_from_three_products<std::complex<double>>(312, 216);
}

// Without steps or with alpha = 0 only beta is applied: A and B may be missing.
TYPED_TEST(GemmOf, WithoutAProductScalesC)
{
    using T = typename TypeParam::Number;
    using Result = typename TypeParam::Result;
    const typename TypeParam::Factor* const missing = nullptr;
    kit::Integers numbers;
    for (const int n : {7, 120})
        for (const auto& [k, alpha] : {std::pair(0, T(1)), {9, T()}}) {
            const Storage storage = full(n, n, 2, false);
            const Matrix<T> c = random<T>(storage, numbers);
            const auto result = store_as<Result>(storage, c);
            call(calls::c, false, TypeParam::letters() + "gemm", transposition('N'), transposition('N'), n, n, k, Result(alpha), missing, n,
                missing, n + k, Result(T(2)), result.data(), storage.ld);
            EXPECT_TRUE(same(result, store_as<Result>(storage, combine(T(2), c, T(), c)))) << n << " " << k;
        }
}

// Halves are summed in half precision, whatever C is made of.
TEST(Gemm, SumsOfHalvesAreHalves)
{
    const auto product = [](int k, float number, auto routine, auto result) {
        const std::vector<__fp16> x(k, number);
        routine(CblasColMajor, CblasNoTrans, CblasNoTrans, 1, 1, k, 1, x.data(), 1, x.data(), k, 0, &result, 1);
        return float(result);
    };
    EXPECT_EQ(product(2049, 1, cblas_shgemm, 0.f), 2049);
    EXPECT_EQ(product(2049, 1, cblas_hgemm, __fp16(0)), 2048);
    EXPECT_EQ(product(1024, 8, cblas_shgemm, 0.f), INFINITY);

    const std::vector<Bf16> x(1024, 8);
    float result = 0;
    cblas_sbgemm(CblasColMajor, CblasNoTrans, CblasNoTrans, 1, 1, 1024, 1, x.data(), 1, x.data(), 1024, 0, &result, 1);
    EXPECT_EQ(result, 65536);
}

// Rounding could carry it into the sign.
TEST(Gemm, ABf16NaNStaysOne)
{
    for (const int bits : {0x7f81, 0x7fff, 0xffff}) {
        Bf16 x = 1, c = 1;
        x.bits = bits;
        call(calls::c, false, "bgemm", transposition('N'), transposition('N'), 1, 1, 1, Bf16(1), &x, 1, &x, 1, Bf16(2), &c, 1);
        EXPECT_TRUE(std::isnan(float(c))) << bits;
    }
}

TEST(Gemm, ReportsAnIllegalArgumentAndReturns)
{
    float x = 3;
    const auto report = [&](int layout) {
        return kit::capture([&] {
            cblas_sgemm(CBLAS_LAYOUT(layout), CblasNoTrans, CblasNoTrans, -1, 5, 5, 1, &x, 5, &x, 5, 0, &x, 5);
        }).out;
    };
    EXPECT_EQ(report(101), " ** On entry to SGEMM  parameter number  4 had an illegal value\n");
    EXPECT_EQ(report(100), " ** On entry to SGEMM  parameter number  0 had an illegal value\n");
    EXPECT_EQ(x, 3);
}

// Alpha times a short operand would be infinite.
TEST(Gemm, MultipliesAlphaIntoTheSums)
{
    const std::vector<float> a(70 * 40, 1e-30f), b(70 * 40, 1e10f);
    std::vector<float> c(70 * 40);
    for (const int n : {1, 3, 40}) {
        cblas_sgemm(CblasColMajor, CblasNoTrans, CblasNoTrans, 70, n, 4, 1e30f, a.data(), 70, b.data(), 4, 0, c.data(), 70);
        EXPECT_FLOAT_EQ(c[0], 4e10f) << n;
    }

    // As a half it would be infinite, zero, or less exact.
    const std::vector<__fp16> ones(1000 * 1000, 1);
    std::vector<__fp16> twos(1000 * 1000);  // in the first half of the steps only
    for (int i = 0; i < 500 * 1000; ++i) twos[i] = i % 1000 < 500 ? 2 : 0;
    c.resize(70 * 200);
    for (const float alpha : {1e5f, 1e-8f, 1 / 3.f})
        for (const int n : {3, 200})
            for (const auto op : {CblasNoTrans, CblasTrans}) {
                cblas_shgemm(CblasColMajor, op, CblasNoTrans, 70, n, 1000, alpha, twos.data(), 1000, ones.data(), 1000, 0, c.data(), 70);
                EXPECT_EQ(c[0], alpha * 1000) << n;
            }
}

TEST(Gemm, ComplexScalarsTakeTheWholeComplexProduct)
{
    const std::complex<float> one = 1, two = 2;
    std::complex<float> c(INFINITY, 0);
    cblas_cgemm(CblasColMajor, CblasNoTrans, CblasNoTrans, 1, 1, 0, &one, &c, 1, &c, 1, &two, &c, 1);
    EXPECT_EQ(c.real(), INFINITY);
    EXPECT_TRUE(std::isnan(c.imag()));
}

// C times (1 + 0i) would be NaN.
TEST(Gemm, LeavesInfinitiesAloneForBetaOne)
{
    const std::complex<double> one = 1, x[] = {{2, 3}};
    for (const auto operation : {CblasNoTrans, CblasConjNoTrans, CblasConjTrans}) {
        std::complex<double> c(INFINITY, 0);
        cblas_zgemm(CblasColMajor, CblasNoTrans, operation, 1, 1, 1, &one, &one, 1, x, 1, &one, &c, 1);
        EXPECT_EQ(c, std::complex<double>(INFINITY, operation == CblasNoTrans ? 3 : -3));
    }
}

TEST(Gemm, ThreeProductsKeepNaN)
{
    const std::complex<double> one = 1, x[] = {1, 2}, not_a_number = unread<double>();
    for (const int k : {0, 1}) {
        std::complex<double> c = 3;
        cblas_zgemm3m(CblasColMajor, CblasNoTrans, CblasNoTrans, 1, 1, k, &one, x, 1, x, 1, &not_a_number, &c, 1);
        EXPECT_TRUE(std::isnan(c.real()) && std::isnan(c.imag()));
    }
}

// Long sums of few rows, by operands that are copied to the stack and by one whose columns lie apart.
TEST(GemmOfDeepBlocks, NeedsLittleStack)
{
    constexpr int n = 100, k = 5000;
    const std::vector<double> a(8 * k, 1), b(n * k, 1);
    const std::vector<__fp16> halves(n * 1024, 1);
    std::vector<double> c(7 * n), transposed(7 * n);
    std::vector<__fp16> c_of_halves(32 * n);
    kit::on_smallest_stack([&] {
        cblas_dgemm(CblasColMajor, CblasNoTrans, CblasNoTrans, 7, n, k, 1, a.data(), 8, b.data(), k, 0, c.data(), 7);
        cblas_dgemm(CblasColMajor, CblasTrans, CblasNoTrans, 7, n, 1000, 1, a.data(), k, b.data(), k, 0, transposed.data(), 7);
        cblas_hgemm(
            CblasColMajor, CblasTrans, CblasNoTrans, 32, n, 1024, 1, halves.data(), 1024, halves.data(), 1024, 0, c_of_halves.data(), 32);
    });
    EXPECT_EQ(c[0], k);
    EXPECT_EQ(transposed[0], 1000);
    EXPECT_EQ(float(c_of_halves[0]), 1024);
}

}  // namespace

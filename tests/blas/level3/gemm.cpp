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

    static constexpr int largest = Kind::in_16_bits ? 1 : 4;
    Matrix<T> x = random<T>(m, k, 1, largest), y = random<T>(k, n, 2, largest), c = random<T>(m, n, 3, largest);
    Matrix<T> xy = x * y, wanted = combine(alpha, xy, beta, c);

    // X = op(A) and Y = op(B), and every operation undoes itself.
    void expect_exact(const std::string& routine, char op_a, char op_b, const Caller& caller) const
    {
        const Matrix<T> a = transformed(op_a, x), b = transformed(op_b, y);
        const Storage of_a = full(a.m, a.n, padding, caller.by_rows), of_b = full(b.m, b.n, padding + 1, caller.by_rows),
                      of_c = full(m, n, padding + 3, caller.by_rows);
        const auto a_memory = store_as<Factor>(of_a, a), b_memory = store_as<Factor>(of_b, b);
        const auto result = store_as<Result>(of_c, beta == T() ? unread_matrix<T>(m, n) : c);
        call(caller, Kind::letters() + routine, transposition(op_a), transposition(op_b), m, n, k, Result(alpha), a_memory, of_a.ld,
            b_memory, of_b.ld, Result(beta), result, of_c.ld);
        EXPECT_TRUE(same(result, store_as<Result>(of_c, wanted)))
            << Kind::letters() << routine << " " << op_a << op_b << ", " << m << " x " << n << ", " << k << " steps, " << caller;
    }
};

template <class Kind> void expect_exact(const std::string& routine, const std::vector<Product<Kind>>& products)
{
    on_threads(products.size(), [&](int i) {
        for (const char op_a : {'N', 'T', 'R', 'C'})
            for (const char op_b : {'N', 'T', 'R', 'C'})
                for (const Caller& caller : callers) products[i].expect_exact(routine, op_a, op_b, caller);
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
        // m, n, k, alpha, beta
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
    for (int few = 1; few <= 33; ++few) {
        const int k = few <= 7 ? 64 * few + 1 : few;
        const T beta = few % 2 ? 2 : 0;
        const Product<TypeParam> few_columns{38, few, k, -1, beta}, few_rows{few, 37, k, -1, beta};
        for (const char op_a : {'N', 'C'})
            for (const char op_b : {'N', 'T'}) {
                few_columns.expect_exact("gemm", op_a, op_b, callers[few % 3]);
                few_rows.expect_exact("gemm", op_a, op_b, callers[few % 3]);
            }
    }
}

// Parts of larger matrices: the steps of a panel are on many pages, and few are packed at a time.
TYPED_TEST(GemmOf, IsExactWithColumnsFarApart)
{
    const Product<TypeParam> product{.m = 70, .n = 66, .k = 70, .alpha = 1, .beta = 2, .padding = 4000};
    product.expect_exact("gemm", 'N', 'T', c_by_columns);
}

// The blocks of 16-bit numbers have fixed sizes, all of whose edges these cross.
TYPED_TEST(GemmOf, IsExactInSeveralBlocks)
{
    if (!TypeParam::in_16_bits) return;
    for (const auto& [m, n, k] : {std::tuple(200, 13, 5), {33, 13, 1030}, {33, 4130, 2}})
        Product<TypeParam>{m, n, k, 1, 2}.expect_exact("gemm", 'T', 'N', c_by_columns);
}

// Their sizes cross all edges of the blocks of real products.
template <class T> void expect_exact_from_three_products(int rows, int steps)
{
    const std::vector<Product<Kind<T>>> products{
        {17, 13, steps + 1, {2, 1}, {0, 1}}, {3, 7, 2 * steps + 1, {0, -1}, 0}, {rows + 1, 23, 2, 1, -1}};
    expect_exact("gemm3m", products);
    Product<Kind<T>>{rows + 1, 3, steps, 1, 0}.expect_exact("gemm3m", 'N', 'N', c_by_columns);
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
    for (const int n : {7, 120})
        for (const auto& [k, alpha] : {std::pair(0, T(1)), {9, T()}}) {
            const Storage storage = full(n, n, 2, false);
            const Matrix<T> c = random<T>(n, n, 1), twice = combine(T(2), c, T(), c);
            const auto result = store_as<Result>(storage, c);
            const Option plain = transposition('N');
            call(c_by_columns, TypeParam::letters() + "gemm", plain, plain, n, n, k, Result(alpha), missing, n, missing, n + k,
                Result(T(2)), result, storage.ld);
            EXPECT_TRUE(same(result, store_as<Result>(storage, twice))) << n << " " << k;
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
        call(c_by_columns, "bgemm", transposition('N'), transposition('N'), 1, 1, 1, Bf16(1), &x, 1, &x, 1, Bf16(2), &c, 1);
        EXPECT_TRUE(std::isnan(float(c))) << bits;
    }
}

TEST(Gemm, ReportsAnIllegalArgumentAndReturns)
{
    float x = 3;
    const auto report = [&](CBLAS_LAYOUT layout) {
        return kit::capture([&] { cblas_sgemm(layout, CblasNoTrans, CblasNoTrans, -1, 5, 5, 1, &x, 5, &x, 5, 0, &x, 5); }).out;
    };
    EXPECT_EQ(report(CblasRowMajor), " ** On entry to SGEMM  parameter number  4 had an illegal value\n");
    EXPECT_EQ(report(CBLAS_LAYOUT(100)), " ** On entry to SGEMM  parameter number  0 had an illegal value\n");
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
}

// As a half, alpha would be infinite, zero, or less exact.
TEST(Gemm, MultipliesAlphaIntoSumsOfHalves)
{
    constexpr int m = 70, k = 1000, half = k / 2;
    const std::vector<__fp16> ones(k * k, 1);
    std::vector<__fp16> a(k * k);  // in its first rows and columns twos, which are in half of the steps, transposed or not
    for (int j = 0; j < half; ++j) std::fill_n(&a[j * k], half, 2);
    for (const float alpha : {1e5f, 1e-8f, 1 / 3.f})
        for (const int n : {3, 200})
            for (const auto op : {CblasNoTrans, CblasTrans}) {
                std::vector<float> c(m * n);
                cblas_shgemm(CblasColMajor, op, CblasNoTrans, m, n, k, alpha, a.data(), k, ones.data(), k, 0, c.data(), m);
                EXPECT_EQ(c[0], alpha * k) << n;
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

// The order of operations in a matrix product, to the last bit and at every vector length: a chain of fused multiply-adds for
// each block of steps, then alpha times the chain fused with the addition to C. Updates of symmetric matrices differ in squares on the
// diagonal: there alpha times the chain is rounded before it is added.
#include "tests/blas/rounding.hpp"

#include <numeric>

#include "blas/driver/gemm.hpp"
#include "blas/driver/level3.hpp"
#include "blas/driver/level3_triangular.hpp"
#include "blas/kernel/products/short_product.hpp"
#include "blas/kernel/vectors/reciprocal.hpp"
#include "blas/runtime/settings.hpp"
#include "include/vblas.h"

using namespace rounding;

namespace {

template <class T> T element(const kernel::Operand<T>& x, int lane, int step)
{
    const T stored = *x.from(lane, step).first;
    if constexpr (std::is_same_v<T, Complex<Bf16>>) return stored;
    else return conjugate_if(x.conjugate, stored);
}

// The sum of products of numbers X: in half precision for halves.
template <class X> struct Sum {
    using T = std::conditional_t<std::is_same_v<Real<X>, Fp16>, X, Wide<X>>;
    T total{};

    Sum(bool, bool) {}
    void add(X a, X b) { total = add_product(total, as<T>(a), as<T>(b)); }
    T result() const { return total; }
};
// Three sums for each element: terms with the other sign are subtracted in the end, where the factors are conjugated, too.
template <> struct Sum<Complex<Bf16>> {
    bool conjugate_a, conjugate_b;
    float re = 0, im = 0, others = 0;

    Sum(bool a, bool b) : conjugate_a(a), conjugate_b(b) {}
    void add(Complex<Bf16> x, Complex<Bf16> y)
    {
        const Complex<float> a = widen(x), b = widen(y);
        re = std::fma(a.re, b.re, re);
        im = std::fma(a.re, b.im, im);
        if (conjugate_a == conjugate_b) {
            others = std::fma(a.im, b.im, others);
            im = std::fma(a.im, b.re, im);
        } else {
            re = std::fma(a.im, b.im, re);
            others = std::fma(a.im, b.re, others);
        }
    }
    Complex<float> result() const
    {
        if (conjugate_a == conjugate_b) return {re - others, conjugate_b ? -im : im};
        return {re, conjugate_b ? others - im : im - others};
    }
};

// C = alpha A B + beta C, where the steps are summed in as many parts as there are depths.
template <class X, class T> void multiply(const kernel::Operand<X>& a, const kernel::Operand<X>& b, std::initializer_list<int> depths,
    T alpha, T beta, int m, int n, const kit::Guarded<T>& c)
{
    // What C is computed with: half precision only if all are halves.
    using A = std::conditional_t<std::is_same_v<X, T> && std::is_same_v<Real<X>, Fp16>, T, Wide<T>>;
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < m; ++i) {
            T& result = c[i + j * m];
            if (!equals(widen(beta), 1)) result = as<T>(add_product(Wide<T>{}, widen(result), widen(beta)));
            int step = 0;
            for (const int depth : depths) {
                Sum<X> sum(a.conjugate, b.conjugate);
                for (const int end = step + depth; step < end; ++step) sum.add(element(a, i, step), element(b, j, step));
                result = as<T>(add_product(as<A>(result), as<A>(sum.result()), as<A>(alpha)));
            }
        }
}

// A and B are matrices of X, C is one of T.
template <class X, class T = X> void expect_order(
    int m, int n, std::initializer_list<int> depths, Op op_a = Op::none, Op op_b = Op::none, T beta = as<T>(from_real<Wide<T>>(1)))
{
    const int k = std::accumulate(depths.begin(), depths.end(), 0);
    const auto a = fractions<X>(m * k, 1), b = fractions<X>(k * n, 2);
    const auto c = fractions<T>(m * n, 3);
    const auto left = kernel::left_operand<X>(op_a, a, transposed(op_a) ? k : m),
               right = kernel::right_operand<X>(op_b, b, transposed(op_b) ? n : k);
    const T alpha = fractions<T>(1, 4)[0];
    const kit::Guarded<T> wanted = c;
    multiply(left, right, depths, alpha, beta, m, n, wanted);
    EXPECT_TRUE(driver::gemm(k, widen(alpha), left, right, widen(beta), driver::Block<T>{m, n, c, m}));
    EXPECT_TRUE(c.same_bits(wanted)) << m << " x " << n << ", " << k << " steps, operations " << int(op_a) << " and " << int(op_b);
}

constexpr Op operations[] = {Op::none, Op::transpose, Op::conjugate, Op::conjugate_transpose};
constexpr Op without_transposition(Op op) { return conjugated(op) ? Op::conjugate : Op::none; }

TEST(GemmRounding, FollowsTheOrderOfOperations)
{
    expect_order<float>(37, 35, {304, 276});
    expect_order<double>(37, 35, {216, 204, 182});
    expect_order<Complex<float>>(37, 35, {280, 270});
    expect_order<Complex<double>>(37, 35, {208, 200, 192});
}

// C is made of the same numbers, or of wider ones.
template <class X> void expect_order_of_16_bit_numbers(std::initializer_list<int> depths)
{
    for (const Op op_a : {Op::none, Op::conjugate_transpose})
        for (const Op op_b : {Op::transpose, Op::conjugate}) {
            expect_order<X, X>(37, 15, depths, op_a, op_b, fractions<X>(1, 5)[0]);
            expect_order<X, Wide<X>>(37, 15, depths, op_a, op_b);
        }
    // With few columns A isn't packed.
    expect_order<X, X>(77, 3, depths);
    for (const Op op : operations)
        for (int few = 1; few <= 9; ++few) {
            expect_order<X, X>(77, few, {few + 30}, without_transposition(op), operations[few % 4], fractions<X>(1, 5)[0]);
            expect_order<X, Wide<X>>(77, few, {few + 30}, without_transposition(op), op);
        }
}

TEST(GemmRounding, FollowsThatOf16BitNumbers)
{
    expect_order_of_16_bit_numbers<Fp16>({768, 714});
    expect_order_of_16_bit_numbers<Bf16>({752, 730});
    expect_order_of_16_bit_numbers<Complex<Fp16>>({752, 730});
    expect_order_of_16_bit_numbers<Complex<Bf16>>({744, 738});
}

// Packed by the program, they are one chain.
TEST(GemmRounding, SumsOfPackedBf16NumbersArentCut)
{
    constexpr int m = 37, n = 15, k = 1500;
    const auto a = fractions<Bf16>(m * k, 1), b = fractions<Bf16>(k * n, 2), c = fractions<Bf16>(m * n, 3);
    kit::Guarded<Bf16> wanted = c, packed_a(m * k), packed_b(k * n);
    const float alpha = widen(fractions<Bf16>(1, 4)[0]);
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < m; ++i) {
            Sum<Bf16> sum(false, false);
            for (int step = 0; step < k; ++step) sum.add(a[i + step * m], b[step + j * k]);
            wanted[i + j * m] = as<Bf16>(std::fma(sum.result(), alpha, widen(c[i + j * m])));
        }
    kernel::pack_inner(k, m, kernel::left_operand<Bf16>(Op::none, a, m), packed_a.data());
    kernel::pack_outer(k, n, kernel::right_operand<Bf16>(Op::none, b, k), packed_b.data());
    EXPECT_TRUE(driver::gemm_packed(k, alpha, packed_a.data(), packed_b.data(), 1, driver::Block<Bf16>{m, n, c, m}));
    EXPECT_TRUE(c.same_bits(wanted));
}

template <class T> class SmallGemm : public testing::Test
{
};
template <class T> using Of = std::type_identity<T>;  // a half has no name that a test can print
using Types = testing::Types<Of<float>, Of<double>, Of<Complex<float>>, Of<Complex<double>>, Of<Fp16>, Of<Bf16>>;
TYPED_TEST_SUITE(SmallGemm, Types);

// Every tile with every number of steps after whole quads.
TYPED_TEST(SmallGemm, FollowsTheSameOrder)
{
    using T = typename TypeParam::type;
    std::vector<int> sizes{33, 64};
    for (int size = 1; size <= 2 * lanes<Real<T>>() + 1; ++size) sizes.push_back(size);
    for (const Op op_a : operations)
        for (const Op op_b : operations) {
            if (!is_complex<T> && (conjugated(op_a) || conjugated(op_b))) continue;
            for (const int m : sizes) expect_order<T>(m, m % 13 + 1, {m * 5 % 11 + 1}, op_a, op_b, fractions<T>(1, m)[0]);
            for (const int n : {14, 31, 64}) expect_order<T>(n, n / 2, {n}, op_a, op_b, T{});
        }
    const int depth = blocking<T>().q;
    if (!is_complex<T>) expect_order<T>(8, 7, {depth, depth});
}

TYPED_TEST(SmallGemm, EqualsPartOfALargeProduct)
{
    using T = typename TypeParam::type;
    constexpr int m = 30, k = 27, many = 200, few = 5;
    const auto a = fractions<T>(m * k, 1), b = fractions<T>(many * k, 2), all = fractions<T>(m * many, 3);
    kit::Guarded<T> first(m * few);
    std::copy_n(all.begin(), m * few, first.begin());
    const auto multiply = [&](int n, const kit::Guarded<T>& c) {
        const auto left = kernel::left_operand<T>(Op::none, a, m), right = kernel::right_operand<T>(Op::conjugate, b, k);
        EXPECT_TRUE(driver::gemm(k, widen(fractions<T>(1, 4)[0]), left, right, widen(fractions<T>(1, 5)[0]), driver::Block<T>{m, n, c, m}));
    };
    multiply(many, all);
    multiply(few, first);
    EXPECT_FALSE(std::memcmp(all, first, m * few * sizeof(T)));
}

template <class T> class ShortGemm : public testing::Test
{
};
TYPED_TEST_SUITE(ShortGemm, Types);

// By lanes, with any number of columns. In a complex C with few rows, two terms change places.
TYPED_TEST(ShortGemm, FollowsTheSameOrderByLanes)
{
    using T = typename TypeParam::type;
    const int most = blocking<T>().q, half = driver::balanced(most + 1, most, driver::half_unit<T>);
    const std::initializer_list<int> depths[] = {{1}, {7}, {8}, {half, most + 1 - half}};
    for (const int few : {1, 3, 7, 13, 31})
        for (const auto& steps : depths)
            for (const Op op : operations) {
                if (!is_complex<T> && conjugated(op)) continue;
                const T beta = fractions<T>(1, few)[0];
                expect_order<T>(75, few, steps, without_transposition(op), op, beta);
                if (!is_complex<T>) expect_order<T>(few, 75, steps, op, Op::transpose, beta);
            }
}

// With the deepest blocks that can be set, the panels of a few columns take more memory than the blocks of large products.
TEST(ShortGemm, MakesRoomForDeepPanels)
{
    constexpr int n = 17, k = 147456;
    const GemmBlocking size = settings.z;
    settings.z = {8, k, 8};
    const Complex<double> one{1, 0};
    const std::vector<Complex<double>> ones(std::size_t(n) * k, one);
    Complex<double> c[n * n];
    const auto left = kernel::left_operand(Op::none, ones.data(), n), right = kernel::right_operand(Op::none, ones.data(), k);
    EXPECT_TRUE(driver::gemm(k, one, left, right, Complex<double>{}, driver::Block<Complex<double>>{n, n, c, n}));
    for (const Complex<double> element : c) EXPECT_EQ(element.re, k);
    settings.z = size;
}

template <class T> T scaled(T x, T factor) { return add_product(T{}, x, factor); }

// A column or a row of a matrix.
template <class T> struct Line {
    T* first;
    int distance;  // from one element to the next
    T& operator[](int i) const { return first[i * distance]; }
};

// Vectors beside a triangle are multiplied or solved one by one, each in the same order.
template <class T> void multiply_line(const kernel::TriangularOperand<T>& a, int order, T alpha, Line<T> x)
{
    std::vector<T> old;
    for (int i = 0; i < order; ++i) old.push_back(x[i]);
    for (int i = 0; i < order; ++i) {
        const int first = a.ahead ? i : 0, end = a.ahead ? order : i + 1;
        T sum{};
        for (int k = first; k < end; ++k) sum = add_product(sum, old[k], element(a.all, i, k));
        x[i] = scaled(sum, alpha);
    }
}
template <class T> void solve_line(const kernel::TriangularOperand<T>& a, int order, T alpha, Line<T> x)
{
    const auto nth = [&](int i) { return a.ahead ? order - 1 - i : i; };
    for (int done = 0; done < order; ++done) {
        const int i = nth(done);
        T result = scaled(x[i], alpha);
        for (int before = 0; before < done; ++before) {
            const int k = nth(before);
            result = add_product(result, scaled(x[k], from_real<T>(-1)), element(a.all, i, k));
        }
        x[i] = scaled(result, reciprocal(element(a.all, i, i)));
    }
}

template <class T> void expect_triangle(bool solves, const driver::TriangularFactor<T>& a, int order, int others)
{
    const bool left = a.side == Side::left, upper = (a.triangle == Triangle::upper) != transposed(a.op);
    const int m = left ? order : others, n = left ? others : order;
    const T alpha = fractions<T>(1, 4)[0];
    const auto b = fractions<T>(m * n, 2), wanted = b;
    const kernel::TriangularOperand<T> operand{left ? kernel::left_operand(a.op, a.a, a.lda) : kernel::right_operand(a.op, a.a, a.lda), 0,
        left == upper, kernel::OnDiagonal::elements};
    for (int i = 0; i < others; ++i) {
        const Line<T> x = left ? Line<T>{wanted + i * m, 1} : Line<T>{wanted + i, m};
        (solves ? solve_line<T> : multiply_line<T>)(operand, order, alpha, x);
    }
    EXPECT_TRUE((solves ? driver::trsm<T> : driver::trmm<T>)(a, alpha, {m, n, b, m}));
    EXPECT_TRUE(b.same_bits(wanted)) << (solves ? "system" : "product") << ", A on the " << (left ? "left, " : "right, ")
                                     << (upper ? "upper, operation " : "lower, operation ") << int(a.op) << ", " << m << " x " << n;
}

template <class T> class SmallTriangle : public testing::Test
{
};
using StandardTypes = testing::Types<float, double, Complex<float>, Complex<double>>;
TYPED_TEST_SUITE(SmallTriangle, StandardTypes);

TYPED_TEST(SmallTriangle, TreatsEveryVectorAlike)
{
    using T = TypeParam;
    for (const int order : {1, 2, 7, 8, 13, 24}) {
        const auto a = fractions<T>(order * order, 1);
        for (int i = 0; i < order * order; ++i)  // else solutions grow without limit
            if (i % (order + 1)) a[i] = scaled(a[i], from_real<T>(Real<T>(0.001)));
        for (const Side side : {Side::left, Side::right})
            for (const Triangle triangle : {Triangle::upper, Triangle::lower})
                for (const Op op : operations) {
                    if (!is_complex<T> && conjugated(op)) continue;
                    const driver::TriangularFactor<T> factor{side, op, triangle, Diagonal::stored, a, order};
                    for (const bool solves : {false, true})
                        for (const int others : {1, 50}) expect_triangle(solves, factor, order, others);
                }
    }
}

// The sum of products of row i of X and row j of Y, both with n rows.
double sum_of_products(const double* x, int i, const double* y, int j, int n, int first_step, int end)
{
    double sum = 0;
    for (int step = first_step; step < end; ++step) sum = std::fma(x[i + step * n], y[j + step * n], sum);
    return sum;
}

// Sums are cut after `depth` steps.
void expect_updates(int n, int k, int depth)
{
    const int square = std::lcm(24, 3 * lanes<double>());  // whole panels
    const double alpha = -3 / 7.0;
    const auto a = fractions<double>(n * k, 1), b = fractions<double>(n * k, 2), by_a = fractions<double>(n * n, 3),
               by_both = fractions<double>(n * n, 4);
    for (int step = 0; step < k; ++step) a[step * n] = 0;
    by_a[0] = -0.0;  // and what is added to it is -0 too
    const kit::Guarded<double> wanted_by_a = by_a, wanted_by_both = by_both;
    for (int j = 0; j < n; ++j)
        for (int i = 0; i <= j; ++i)
            for (const auto& [first, end] : {std::pair(0, depth), {depth, k}}) {
                const double aa = sum_of_products(a, i, a, j, n, first, end), ab = sum_of_products(a, i, b, j, n, first, end),
                             ba = sum_of_products(b, i, a, j, n, first, end);
                double &x = wanted_by_a[i + j * n], &y = wanted_by_both[i + j * n];
                if (i / square == j / square) {
                    x += alpha * aa;
                    y += alpha * ab + alpha * ba;
                } else {
                    x = std::fma(alpha, aa, x);
                    y = std::fma(alpha, ba, std::fma(alpha, ab, y));
                }
            }
    cblas_dsyrk(CblasColMajor, CblasUpper, CblasNoTrans, n, k, alpha, a, n, 1, by_a, n);
    cblas_dsyr2k(CblasColMajor, CblasUpper, CblasNoTrans, n, k, alpha, a, n, b, n, 1, by_both, n);
    EXPECT_TRUE(by_a.same_bits(wanted_by_a)) << n;
    EXPECT_TRUE(by_both.same_bits(wanted_by_both)) << n;
}
TEST(UpdateRounding, RoundsTwiceInSquaresOnTheDiagonal)
{
    expect_updates(37, 217, 109);
    for (const int n : {1, 12, 13, 24}) expect_updates(n, 61, 61);
}

}  // namespace

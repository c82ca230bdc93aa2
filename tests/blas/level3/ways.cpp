// Which way a product takes, at both sides of every border in way.hpp.
#include "blas/driver/way.hpp"

#include <array>

#include "blas/kernel/matrices/panel.hpp"
#include "tests/kit/kit.hpp"

namespace blas::driver {

static void PrintTo(Way way, std::ostream* out) { *out << std::array{"in place", "by lanes", "by steps", "blocked"}[int(way)]; }

namespace {

constexpr auto N = Op::none, T = Op::transpose, R = Op::conjugate;

template <class X> Way way_of(Op op_a, Op op_b, int64_t m, int64_t n, int64_t k, int64_t ld = 200)
{
    const X* const none = nullptr;
    return way<Wide<X>>(m, n, k, kernel::left_operand(op_a, none, ld), kernel::right_operand(op_b, none, ld), ld);
}

// That of a product which isn't made in place.
template <class X> Way short_way_of(Op op_a, Op op_b, int64_t m, int64_t n, int64_t k, int64_t ld = 200)
{
    const X* const none = nullptr;
    return short_way(m, n, k, kernel::left_operand(op_a, none, ld), kernel::right_operand(op_b, none, ld), ld);
}

TEST(GemmWays, SmallProductsStayInPlace)
{
    using C = Complex<float>;
    constexpr int64_t most = longest_in_place;
    for (const auto& [op_a, op_b] : {std::pair(N, N), {N, T}, {T, N}, {R, R}, {R, N}, {N, R}}) {
        EXPECT_EQ(way_of<C>(op_a, op_b, most, most, most), Way::in_place);
        EXPECT_NE(way_of<C>(op_a, op_b, most + 1, most, 1), Way::in_place);
        EXPECT_NE(way_of<C>(op_a, op_b, most, most + 1, 1), Way::in_place);
        EXPECT_NE(way_of<C>(op_a, op_b, most, most, most + 1), Way::in_place);
    }

    const GemmBlocking size = settings.d;
    settings.d = {24, 48, 36};
    const auto is_small_double = [](int64_t m, int64_t n, int64_t k) {
        const kernel::Operand<double> ready{nullptr, 1, 200, false};
        return is_small(m, n, k, ready, ready);
    };
    EXPECT_TRUE(is_small_double(24, 36, 48));
    EXPECT_FALSE(is_small_double(25, 36, 48));
    EXPECT_FALSE(is_small_double(24, 37, 48));
    EXPECT_FALSE(is_small_double(24, 36, 49));
    EXPECT_EQ(way_of<double>(N, N, 25, 36, 48), Way::blocked);
    settings.d = size;
}

// What would be packed is multiplied in place if C has few rows.
TEST(GemmWays, FlatProductsAreNotPacked)
{
    constexpr int64_t rows = flat.rows, many = 300, k = 100;
    for (const Op op_a : {N, T}) {
        EXPECT_EQ(way_of<double>(op_a, N, rows, many, k), Way::in_place);
        EXPECT_EQ(way_of<double>(op_a, N, rows + 1, many, k), Way::blocked);
    }
    EXPECT_EQ(way_of<double>(T, N, longest_with_copies + 1, 2, 64), Way::by_steps);  // though no side is long
    EXPECT_EQ(way_of<double>(T, N, rows, many, k, 2048), Way::blocked);              // columns of B compete for places in the cache

    const GemmBlocking size = settings.d;
    settings.d.q = 5040;
    EXPECT_EQ(way_of<double>(T, N, rows, many, kernel::most_copied_steps), Way::in_place);
    EXPECT_EQ(way_of<double>(T, N, rows, many, kernel::most_copied_steps + 1), Way::blocked);
    settings.d = size;
}

// Real operands that lie ready, where other products go by lanes or by steps.
TEST(GemmWays, FlatProductsOfReadyOperands)
{
    constexpr int64_t columns = 3, rows = flat.rows_for_each * columns, k = 100;
    EXPECT_EQ(way_of<float>(N, N, rows, columns, k), Way::in_place);
    EXPECT_EQ(way_of<float>(N, N, rows + 1, columns, k), Way::by_lanes);
    EXPECT_EQ(way_of<Complex<float>>(N, N, rows, columns, k), Way::by_lanes);

    constexpr int64_t few = flat.by_steps, many = flat.columns_for_each * few, steps = borders<float>.steps_for_each * (few + 1);
    EXPECT_EQ(way_of<float>(N, N, few, many - 1, steps), Way::in_place);
    EXPECT_EQ(way_of<float>(N, N, few, many, steps), Way::by_steps);
    EXPECT_EQ(way_of<float>(N, N, few + 1, flat.elements / (few + 1), steps), Way::in_place);
    EXPECT_EQ(way_of<float>(N, N, few + 1, flat.elements / (few + 1) + 1, steps), Way::by_steps);
    EXPECT_EQ(way_of<float>(N, N, 1, 2, steps), Way::by_steps);
}

// A^T B of few elements takes fewer steps to go by steps.
TEST(GemmWays, TinyProductsOfColumns)
{
    EXPECT_EQ(way_of<float>(T, N, 4, tiny / 4, steps_for_tiny), Way::by_steps);
    EXPECT_EQ(way_of<float>(T, N, 4, tiny / 4, steps_for_tiny - 1), Way::in_place);
    EXPECT_EQ(way_of<float>(T, N, 4, tiny / 4 + 1, steps_for_tiny), Way::in_place);
    EXPECT_EQ(way_of<float>(T, T, tiny / 4, 4, steps_for_tiny), Way::in_place);  // B would be copied
}

TEST(GemmWays, VectorsTakeAMatrixThatIsWorthACall)
{
    for (const bool row : {false, true}) {
        const auto is_vector = [=](int64_t count, int64_t k) { return is_vector_product(row ? 1 : count, row ? count : 1, k); };
        EXPECT_TRUE(is_vector(16, 4));
        EXPECT_FALSE(is_vector(15, 4));
        EXPECT_FALSE(is_vector(100, 3));
    }
    EXPECT_FALSE(is_vector_product(2, 100, 100));
}

template <class X> class GemmWaysOf : public testing::Test
{
};
template <class T> using Of = std::type_identity<T>;  // a half has no name that a test can print
using Types = testing::Types<Of<float>, Of<double>, Of<Complex<float>>, Of<Complex<double>>, Of<Fp16>, Of<Bf16>, Of<Complex<Fp16>>,
    Of<Complex<Bf16>>>;
TYPED_TEST_SUITE(GemmWaysOf, Types);

TYPED_TEST(GemmWaysOf, FewRowsOrColumns)
{
    using X = typename TypeParam::type;
    const auto [by_lanes, by_steps, steps_for_each] = borders<X>;
    for (const bool across : {false, true}) {
        // Where the long operand has its lanes side by side, and where it has its steps so.
        const auto lanes_beside = [=](int64_t few, int64_t k) {
            return across ? short_way_of<X>(N, T, few, 300, k) : short_way_of<X>(N, N, 300, few, k);
        };
        const auto steps_beside = [=](int64_t few, int64_t k) {
            return across ? short_way_of<X>(T, N, few, 300, k) : short_way_of<X>(T, N, 300, few, k);
        };
        EXPECT_EQ(lanes_beside(by_lanes, 5), Way::by_lanes);
        EXPECT_EQ(lanes_beside(by_lanes + 1, 5), Way::blocked);
        EXPECT_EQ(steps_beside(by_steps, steps_for_each * by_steps), Way::by_steps);
        EXPECT_EQ(steps_beside(by_steps, steps_for_each * by_steps - 1), Way::blocked);
        EXPECT_EQ(steps_beside(by_steps + 1, steps_for_each * (by_steps + 1)), Way::blocked);
    }
    if (std::is_same_v<X, Wide<X>>) return;
    EXPECT_EQ(short_way_of<X>(N, N, least_16_bit_numbers<X>(false) / 4, 5, 4), Way::by_lanes);
    EXPECT_EQ(short_way_of<X>(N, N, least_16_bit_numbers<X>(false) / 4 - 1, 5, 4), Way::blocked);
}

// Rows of C that lie far apart, and columns of A that compete for places in the cache when they are read for another panel.
TEST(GemmWays, DependOnLeadingDimensions)
{
    EXPECT_EQ(short_way_of<float>(N, T, 8, 300, 5, kernel::longest_row_step), Way::by_lanes);
    EXPECT_EQ(short_way_of<float>(N, T, 8, 300, 5, kernel::longest_row_step + 1), Way::blocked);
    constexpr int panel = kernel::Panels<double>::Outer::full;
    EXPECT_EQ(short_way_of<double>(N, N, 300, panel, 5, 2048), Way::by_lanes);
    EXPECT_EQ(short_way_of<double>(N, N, 300, panel + 1, 5, 2048), Way::blocked);
}

}  // namespace
}  // namespace blas::driver

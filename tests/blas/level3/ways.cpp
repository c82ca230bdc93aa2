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

TEST(GemmWays, SmallProductsStayInPlace)
{
    using C = Complex<float>;
    constexpr int64_t most = longest_in_place, with_copies = longest_with_copies;
    for (const auto& [longest, op_a, op_b] :
        {std::tuple(most, N, N), {most, N, T}, {most, R, R}, {with_copies, T, N}, {with_copies, R, N}, {with_copies, N, R}}) {
        EXPECT_EQ(way_of<C>(op_a, op_b, longest, longest, longest), Way::in_place);
        EXPECT_NE(way_of<C>(op_a, op_b, longest + 1, 1, 1), Way::in_place);
        EXPECT_NE(way_of<C>(op_a, op_b, 1, longest + 1, 1), Way::in_place);
        EXPECT_NE(way_of<C>(op_a, op_b, 1, 1, longest + 1), Way::in_place);
    }

    const GemmBlocking size = settings.d;
    settings.d = {24, 48, 36};
    EXPECT_EQ(way_of<double>(N, N, 24, 36, 48), Way::in_place);
    EXPECT_EQ(way_of<double>(N, N, 25, 36, 48), Way::blocked);
    EXPECT_EQ(way_of<double>(N, N, 24, 37, 48), Way::blocked);
    EXPECT_EQ(way_of<double>(N, N, 24, 36, 49), Way::blocked);
    settings.d = size;
}

TEST(GemmWays, FewRowsWithLongSumsStayInPlace)
{
    const auto [rows, elements, steps, by_steps, columns_for_each] = flat;
    const int64_t columns = elements / rows;
    EXPECT_EQ(way_of<float>(N, N, rows, columns, steps), Way::in_place);
    EXPECT_EQ(way_of<float>(N, N, rows, columns + 1, steps), Way::blocked);
    EXPECT_EQ(way_of<float>(N, N, rows + 1, rows + 2, steps), Way::blocked);
    EXPECT_EQ(way_of<float>(N, N, rows, columns, steps - 1), Way::blocked);
    EXPECT_EQ(way_of<float>(T, N, rows, columns, steps), Way::blocked);
    EXPECT_EQ(way_of<Complex<float>>(N, N, rows, columns, steps), Way::blocked);

    const int64_t many = columns_for_each * by_steps, long_sum = borders<float>.steps_for_each * by_steps;
    EXPECT_EQ(way_of<float>(N, N, by_steps, many - 1, long_sum), Way::in_place);
    EXPECT_EQ(way_of<float>(N, N, by_steps, many, long_sum), Way::by_steps);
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
            return across ? way_of<X>(N, T, few, 300, k) : way_of<X>(N, N, 300, few, k);
        };
        const auto steps_beside = [=](int64_t few, int64_t k) {
            return across ? way_of<X>(T, N, few, 300, k) : way_of<X>(T, N, 300, few, k);
        };
        EXPECT_EQ(lanes_beside(by_lanes, 5), Way::by_lanes);
        EXPECT_EQ(lanes_beside(by_lanes + 1, 5), Way::blocked);
        EXPECT_EQ(steps_beside(by_steps, steps_for_each * by_steps), Way::by_steps);
        EXPECT_EQ(steps_beside(by_steps, steps_for_each * by_steps - 1), Way::blocked);
        EXPECT_EQ(steps_beside(by_steps + 1, steps_for_each * (by_steps + 1)), Way::blocked);
    }
    if (std::is_same_v<X, Wide<X>>) return;
    EXPECT_EQ(way_of<X>(N, N, least_16_bit_numbers / 4, 5, 4), Way::by_lanes);
    EXPECT_EQ(way_of<X>(N, N, least_16_bit_numbers / 4 - 1, 5, 4), Way::blocked);
}

// Rows of C that lie far apart, and columns of A that compete for places in the cache when they are read for another panel.
TEST(GemmWays, DependOnLeadingDimensions)
{
    EXPECT_EQ(way_of<float>(N, T, 8, 300, 5, kernel::longest_row_step), Way::by_lanes);
    EXPECT_EQ(way_of<float>(N, T, 8, 300, 5, kernel::longest_row_step + 1), Way::blocked);
    constexpr int panel = kernel::Panels<double>::Outer::full;
    EXPECT_EQ(way_of<double>(N, N, 300, panel, 5, 2048), Way::by_lanes);
    EXPECT_EQ(way_of<double>(N, N, 300, panel + 1, 5, 2048), Way::blocked);
}

}  // namespace
}  // namespace blas::driver

// Complex transforms of any rank in any layout: batches, strides, larger arrays around the data, in place.
#include <algorithm>

#include "tests/fft/layouts.hpp"

using namespace fft;

namespace {

template <class Precision> struct Layouts : testing::Test {
};
TYPED_TEST_SUITE(Layouts, Precisions);

struct Case {
    std::vector<int> n;
    int howmany;
    Side in, out;
    bool in_place;
    int sign;

    std::size_t elements() const
    {
        std::size_t count = 1;
        for (const int length : n) count *= length;
        return count;
    }
    std::size_t room(const Side& side) const { return side.place(n, elements() - 1, howmany - 1) + 1; }
};

std::ostream& operator<<(std::ostream& text, const Case& c)
{
    for (const int n : c.n) text << n << " ";
    text << "howmany " << c.howmany << (c.in_place ? " in place" : "");
    for (const Side* side : {&c.in, &c.out}) {
        text << " | embed ";
        for (const int n : side->embed) text << n << " ";
        text << "stride " << side->stride << " distance " << side->distance;
    }
    return text;
}

template <class A> void check(const Case& c)
{
    SCOPED_TRACE(testing::Message() << c);
    const std::size_t elements = c.elements(), in_room = c.room(c.in), out_room = c.room(c.out);
    Array<A> in(c.in_place ? std::max(in_room, out_room) : in_room), separate(out_room);
    Array<A>& out = c.in_place ? in : separate;
    const auto plan = A::plan_many_dft(c.n.size(), c.n.data(), c.howmany, in.data(), c.in.embed.data(), c.in.stride, c.in.distance,
        out.data(), c.out.embed.data(), c.out.stride, c.out.distance, c.sign, 0);
    ASSERT_TRUE(plan);
    Values x = some_values(elements * c.howmany);
    for (std::size_t i = 0; i < x.size(); ++i) in.set(c.in.place(c.n, i % elements, i / elements), x[i]);
    for (std::size_t i = 0; i < x.size(); ++i) x[i] = in[c.in.place(c.n, i % elements, i / elements)];  // inputs may overlap
    A::execute(plan);
    A::destroy_plan(plan);

    Values expected, result;
    bool kept = true, gaps = true;
    std::vector<bool> written(out.size());
    for (int b = 0; b < c.howmany; ++b) {
        const Values y = dft(Values(x.begin() + b * elements, x.begin() + (b + 1) * elements), c.n, c.sign);
        expected.insert(expected.end(), y.begin(), y.end());
        for (std::size_t i = 0; i < elements; ++i) {
            result.push_back(out[c.out.place(c.n, i, b)]);
            written[c.out.place(c.n, i, b)] = true;
            kept &= c.in_place || in[c.in.place(c.n, i, b)] == x[b * elements + i];
        }
    }
    EXPECT_LE(
        error(result, expected), A::accuracy * (1 + std::log2(elements)) * (std::ranges::any_of(c.n, has_large_prime_factor) ? 10 : 1));
    for (std::size_t i = 0; i < out.size() && !c.in_place; ++i) gaps &= written[i] || out.untouched(i);
    EXPECT_TRUE(kept && gaps && in.intact() && out.intact());
}

}  // namespace

TYPED_TEST(Layouts, BatchesAndDimensions)
{
    using A = TypeParam;
    const std::pair<std::vector<int>, int> shapes[] = {{{64, 48}, 1}, {{7, 9, 10}, 1}, {{3, 4, 5, 6}, 1}, {{1, 5}, 1}, {{12}, 7},
        {{105}, 1}, {{105}, 4}, {{15, 9, 11}, 1}, {{15, 9, 11}, 3}, {{64, 3, 5}, 1}, {{64, 3, 5}, 2}, {{1}, 5}, {{22}, 16}, {{32}, 33},
        {{64}, 72}, {{100}, 70}, {{1024}, 70}, {{12, 12, 12}, 1}, {{100, 100}, 1}};
    for (const auto& [n, howmany] : shapes)
        for (const bool in_place : {false, true}) {
            if (n.size() == 4 && !std::is_same_v<A, Double>) continue;
            const Side row = rows(n), column = columns(n, howmany);
            check<A>({n, howmany, column, column, in_place, -1});
            check<A>({n, howmany, row, row, in_place, 1});
            check<A>({n, howmany, column, row, in_place, in_place ? 1 : -1});
            check<A>({n, howmany, row, column, in_place, in_place ? -1 : 1});
        }
    check<A>({{1024}, 64, {{1024}, 1, 1}, rows({1024}), false, -1});  // a window at every sample
    // Blocks of neighbours and a single one; and elements so far apart that a few members at a time are transposed.
    check<A>({{1056}, 33, columns({1056}, 33), columns({1056}, 33, 1, 2), false, 1});
    const Side far = columns({1066}, 9, 1, 60), near = rows({1066}, 1, 2);
    check<A>({{1066}, 9, far, near, false, 1});
    check<A>({{1066}, 9, near, far, false, -1});
}

TYPED_TEST(Layouts, AnyLayout)
{
    using A = TypeParam;
    Random random(7);
    for (int i = 0; i < 400; ++i) {
        std::vector<int> n(1 + random.below(std::is_same_v<A, Double> ? 4 : 3));
        const int longest = n.size() == 1 ? 60 : n.size() == 2 ? 14 : 7;
        for (int& length : n) length = 1 + random.below(longest);
        const int howmany = random.below(3) ? 1 + random.below(40 / n.size()) : 1;
        const bool in_place = random.below(3) == 0;
        const Side in = random.side(n, howmany);
        check<A>({n, howmany, in, in_place && random.below(2) ? in : random.side(n, howmany), in_place, random.below(2) ? 1 : -1});
    }
}

TYPED_TEST(Layouts, Refusals)
{
    using A = TypeParam;
    Array<A> data(64);
    const auto in = data.data();
    const int eight[] = {8, 1, 1, 1, 1}, none[] = {0}, two[] = {4, 8}, narrow[] = {4, 7};
    const int too_many = std::is_same_v<A, Double> ? 5 : 4;
    const auto refused = [&](int rank, const int* n, int howmany, const int* embed, int stride, int distance, int sign) {
        const auto plan = A::plan_many_dft(rank, n, howmany, in, embed, stride, distance, in, nullptr, 1, 8, sign, 0);
        A::destroy_plan(plan);
        return !plan;
    };
    EXPECT_FALSE(refused(1, eight, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(1, eight, 1, nullptr, 1, 0, 0));
    EXPECT_TRUE(refused(1, eight, 1, nullptr, 1, 0, 2));
    EXPECT_TRUE(refused(too_many, eight, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(0, eight, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(1, nullptr, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(1, none, 1, nullptr, 1, 0, -1));
    EXPECT_TRUE(refused(1, eight, 0, nullptr, 1, 8, -1));
    EXPECT_TRUE(refused(1, eight, 1, nullptr, 0, 0, -1));
    EXPECT_TRUE(refused(2, two, 1, narrow, 1, 0, -1));
    // In place, where one transform would overwrite another:
    EXPECT_FALSE(refused(1, eight, 4, nullptr, 1, 8, -1));
    EXPECT_TRUE(refused(1, eight, 4, nullptr, 2, 8, -1));
    EXPECT_FALSE(refused(1, eight, 4, nullptr, 2, 16, -1));
    // Sizes that no memory holds:
    const int huge[] = {1 << 30, 1 << 30, 1 << 30};
    EXPECT_TRUE(refused(3, huge, 1, nullptr, 1 << 30, 0, -1));
}

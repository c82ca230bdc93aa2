// Plans for dimensions and loops with strides of their own, in any order.
#include <numeric>

#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

using Dim = arx_fft_dimension;
using Dim64 = arx_fft_dimension64;

template <class Precision> struct Shapes : testing::Test {
};
TYPED_TEST_SUITE(Shapes, Precisions);

// Where the elements of an array of shape n lie whose axes have these strides.
template <class Axis, class Stride> Numbers place(const std::vector<Axis>& axes, Stride Axis::*stride, const std::vector<int>& n)
{
    std::vector<std::size_t> places = {0};
    for (std::size_t d = 0; d < n.size(); ++d)
        for (const std::size_t first : std::exchange(places, {}))
            for (int i = 0; i < n[d]; ++i) places.push_back(first + i * std::size_t(axes[d].*stride));
    return {places};
}

constexpr unsigned r2r_functions[] = {ARX_FFT_REDFT10, ARX_FFT_RODFT00, ARX_FFT_DHT, ARX_FFT_HC2R};  // one for each dimension between reals

struct Shape {
    Kind kind = c2c;
    std::size_t loops = 0;  // the first axes; the others are dimensions
    std::vector<Dim64> axes = {};
    bool split = false;  // real and imaginary parts have arrays of their own
    bool in_place = false, backward = false;
    bool known = true;  // whether it is planned for certain arrays
    unsigned flags = 0;

    std::vector<int> n() const
    {
        std::vector<int> lengths;
        for (const Dim64& axis : axes) lengths.push_back(axis.n);
        return lengths;
    }
};

std::ostream& operator<<(std::ostream& text, const Shape& shape)
{
    text << "kind " << shape.kind << " loops " << shape.loops << " split " << shape.split << " in place " << shape.in_place << " backward "
         << shape.backward << " known " << shape.known << " flags " << shape.flags;
    for (const auto& [n, is, os] : shape.axes) text << " | " << n << " " << is << " " << os;
    return text;
}

Values transform_line(const Shape& shape, const Values& line, std::size_t axis)
{
    if (axis < shape.loops) return line;
    if (shape.kind == r2r) return real_transform(line, r2r_functions[axis - shape.loops]);
    return dft(line, shape.backward ? 1 : -1);
}

// An input and the output that belongs to it.
std::pair<Values, Values> transform(const Shape& shape)
{
    const std::vector<int> n = shape.n();
    Values x = shape.kind == c2c ? some_values(count(n)) : some_reals(count(n));
    const Values y = along_each_dimension(x, n, [&](const Values& line, std::size_t axis) { return transform_line(shape, line, axis); });
    if (shape.kind == c2c || shape.kind == r2r) return {x, y};
    const Values spectrum = half_spectrum(y, n.back());
    if (shape.kind == r2c) return {x, spectrum};
    const double elements = std::accumulate(n.begin() + shape.loops, n.end(), 1.0, std::multiplies());
    for (Value& value : x) value *= elements;
    return {spectrum, x};
}

// The imaginary parts of split arrays lie between the real ones if there is room everywhere, or else behind all others.
Layout find_numbers(const Shape& shape)
{
    const Numbers from = place(shape.axes, &Dim64::is, input_shape(shape.kind, shape.n())),
                  to = place(shape.axes, &Dim64::os, output_shape(shape.kind, shape.n()));
    const std::size_t behind = std::max(from.room(), to.room()) + 1;
    const auto add_imaginary = [&](const Numbers& reals) {
        if (!shape.split) return reals.as_pairs();
        const bool has_room = std::ranges::none_of(reals.places, [](std::size_t place) { return place % 2; });
        return Numbers(reals.places, has_room ? 1 : behind);
    };
    return {.from = takes_reals(shape.kind) ? from : add_imaginary(from),
        .to = gives_reals(shape.kind) ? to : add_imaginary(to),
        .in_place = shape.in_place,
        .known = shape.known};
}

// Plans and executes the transforms of a shape.
template <class A> struct Planner {
    using Real = typename A::Real;
    using Plan = typename A::Plan;
    const Shape shape;
    const Layout layout = find_numbers(shape);

    Plan plan(Real* in, Real* out) const { return shape.split ? plan_split(in, out) : plan_pairs(in, out); }
    void execute(Plan plan, Real* in, Real* out) const
    {
        const auto [re_in, im_in] = parts(in, layout.from);
        const auto [re_out, im_out] = parts(out, layout.to);
        if (!shape.split) A::execute_dft(plan, A::complex(in), A::complex(out));
        else if (shape.kind == r2c) A::execute_split_dft_r2c(plan, in, re_out, im_out);
        else if (shape.kind == c2r) A::execute_split_dft_c2r(plan, re_in, im_in, out);
        else A::execute_split_dft(plan, re_in, im_in, re_out, im_out);
    }

private:
    // Calls a planning function with the axes, and with what it needs beside them.
    template <class PlanShape, class... Rest> Plan plan_with(PlanShape plan_shape, Rest... rest) const
    {
        const Dim64 *const loops = shape.axes.data(), *const dims = loops + shape.loops;
        return plan_shape(shape.axes.size() - shape.loops, dims, shape.loops, loops, rest..., shape.flags);
    }
    Plan plan_pairs(Real* in, Real* out) const
    {
        switch (shape.kind) {
            case c2c:
                return plan_with(A::plan_guru64_dft, A::complex(in), A::complex(out), shape.backward ? 1 : -1);
            case r2c:
                return plan_with(A::plan_guru64_dft_r2c, in, A::complex(out));
            case c2r:
                return plan_with(A::plan_guru64_dft_c2r, A::complex(in), out);
            default:
                return plan_with(A::plan_guru64_r2r, in, out, r2r_functions);
        }
    }
    Plan plan_split(Real* in, Real* out) const
    {
        const auto [re_in, im_in] = parts(in, layout.from);
        const auto [re_out, im_out] = parts(out, layout.to);
        if (shape.kind == r2c) return plan_with(A::plan_guru64_split_dft_r2c, in, re_out, im_out);
        if (shape.kind == c2r) return plan_with(A::plan_guru64_split_dft_c2r, re_in, im_in, out);
        return plan_with(A::plan_guru64_split_dft, re_in, im_in, re_out, im_out);
    }
    // The real and the imaginary parts. Exchanged on both sides, they are transformed backward.
    std::pair<Real*, Real*> parts(Real* array, const Numbers& numbers) const
    {
        Real* const imaginary = array ? array + numbers.imaginary : nullptr;
        return shape.backward ? std::pair(imaginary, array) : std::pair(array, imaginary);
    }
};

template <class A> double allowed_error(const Shape& shape) { return 2 * A::accuracy * (1 + std::log2(count(shape.n()))); }

template <class A> void check(const Shape& shape)
{
    SCOPED_TRACE(testing::Message() << shape);
    const Planner<A> planner = {shape};
    const auto [x, expected] = transform(shape);
    const Values result = run<A>(
        planner.layout, x, [&](auto in, auto out) { return planner.plan(in, out); },
        [&](auto plan, auto in, auto out) { planner.execute(plan, in, out); });
    EXPECT_LE(error(result, expected), allowed_error<A>(shape));
}

// The same for axes that 32-bit offsets don't span.
template <class A> void check_far_apart(const Shape& shape, const kit::AddressRange& range)
{
    const Planner<A> planner = {shape};
    const auto [x, expected] = transform(shape);
    const Values result = run_within<A>(range, planner.layout, x, [&](auto in, auto out) { return planner.plan(in, out); });
    EXPECT_LE(error(result, expected), allowed_error<A>(shape)) << shape;
}

// Sets the strides of one side, from the innermost axis of this order to the outermost one. There may be gaps.
template <class Stride>
void lay(std::vector<Dim64>& axes, Stride stride, const std::vector<int>& order, const std::vector<int>& n, Random& random)
{
    std::ptrdiff_t unit = random.one_in(3) ? 2 : 1;
    for (const int d : order) {
        axes[d].*stride = unit;
        unit *= random.one_in(4) ? n[d] + 1 : n[d];
    }
}

Shape random_shape(Random& random, int most_dimensions)
{
    constexpr int longest[] = {0, 200, 50, 12, 7, 5, 4, 3, 3};  // of so many axes
    Shape shape = {.kind = Kind(random.below(4)), .loops = std::size_t(random.below(most_dimensions + 1))};
    shape.axes.resize(shape.loops + 1 + random.below(most_dimensions));
    for (Dim64& axis : shape.axes) axis.n = 1 + random.below(longest[shape.axes.size()]);
    shape.split = shape.kind != r2r && random.one_in(2);
    shape.in_place = random.one_in(3);
    shape.backward = shape.kind == c2c && random.one_in(2);
    shape.known = !random.one_in(3);
    shape.flags = random.one_in(8) ? ARX_FFT_MEASURE : 0;

    const std::vector<int> in_order = random.order(shape.axes.size()), out_order = random.order(shape.axes.size());
    lay(shape.axes, &Dim64::is, in_order, input_shape(shape.kind, shape.n()), random);
    lay(shape.axes, &Dim64::os, random.one_in(2) ? in_order : out_order, output_shape(shape.kind, shape.n()), random);
    return shape;
}

}  // namespace

TYPED_TEST(Shapes, WithoutDimensionsNumbersAreMoved)
{
    using A = TypeParam;
    const std::vector<Dim> transposes[] = {{{3, 5, 1}, {5, 1, 3}}, {{64, 70, 1}, {64, 1, 70}}, {{37, 37, 1}, {37, 1, 37}},
        {{20, 20, 1}, {20, 1, 25}}, {{5, 8, 9}, {7, 1, 1}}, {{2, 100, 12}, {3, 10, 4}, {4, 1, 1}}, {{7, 2, 3}}, {{7, 3, 3}}, {}};
    for (const auto& loops : transposes) {
        std::vector<int> n;
        for (const Dim& loop : loops) n.push_back(loop.n);
        const Numbers from = place(loops, &Dim::is, n), to = place(loops, &Dim::os, n);
        const Values x = some_values(count(n)), reals = some_reals(count(n));
        for (const bool in_place : {false, true})
            for (const bool known : {true, false}) {
                SCOPED_TRACE(testing::Message() << loops.size() << " loops, in place " << in_place << " known " << known);
                const auto moved = run<A>({from.as_pairs(), to.as_pairs(), in_place, known}, x, [&](auto in, auto out) {
                    return A::plan_guru_dft(0, nullptr, loops.size(), loops.data(), A::complex(in), A::complex(out), -1, 0);
                });
                const auto moved_reals = run<A>({from, to, in_place, known}, reals,
                    [&](auto in, auto out) { return A::plan_guru_r2r(0, nullptr, loops.size(), loops.data(), in, out, nullptr, 0); });
                EXPECT_TRUE(moved == x && moved_reals == reals);
            }
    }
}

TYPED_TEST(Shapes, SplitArrays)
{
    using A = TypeParam;
    const std::vector<Dim64> whole = {{3, 60, 60}, {6, 10, 10}, {10, 1, 1}}, to_columns = {{6, 10, 1}, {10, 1, 6}},
                             from_pairs = {{3, 120, 60}, {6, 20, 10}, {10, 2, 1}}, to_bins = {{3, 60, 72}, {6, 10, 12}, {10, 1, 2}},
                             to_reals = {{3, 72, 60}, {6, 12, 10}, {10, 2, 1}};
    for (const bool in_place : {false, true}) {
        for (const bool backward : {false, true})
            for (const auto& axes : {whole, from_pairs})
                check<A>({.loops = 1, .axes = axes, .split = true, .in_place = in_place, .backward = backward});
        check<A>({.loops = 2, .axes = to_columns, .split = true, .in_place = in_place});
        check<A>({.kind = r2c, .loops = 1, .axes = to_bins, .split = true, .in_place = in_place});
        check<A>({.kind = c2r, .loops = 1, .axes = to_reals, .split = true, .in_place = in_place});
    }
}

// Its neighbours in a plane are one loop, the planes another.
TYPED_TEST(Shapes, RealsAlongTheMiddleAxis)
{
    check<TypeParam>({.kind = r2c, .loops = 2, .axes = {{3, 40, 25}, {5, 1, 1}, {8, 5, 5}}});
    check<TypeParam>({.kind = c2r, .loops = 2, .axes = {{3, 25, 40}, {5, 1, 1}, {8, 5, 5}}});
}

// On the smallest stack that there is, and with one thread or several.
TYPED_TEST(Shapes, LieInAnyOrder)
{
    using A = TypeParam;
    kit::on_smallest_stack([] {
        Random random(1);
        for (int i = 0; i < 400; ++i) {
            A::plan_with_nthreads(random.one_in(4) ? 3 : 1);
            check<A>(random_shape(random, most_dimensions<A>));
        }
    });
    A::plan_with_nthreads(1);
}

// With several threads, so does the way to the first member of each.
TYPED_TEST(Shapes, ReachBeyond32Bits)
{
    using A = TypeParam;
    constexpr std::ptrdiff_t far = std::ptrdiff_t(1) << 31;
    const kit::AddressRange range((2 * far + 10000) * sizeof(typename A::Real));
    if (!range.start) GTEST_SKIP() << "the system gives a program too few addresses";
    A::plan_with_nthreads(2);
    for (const Kind kind : {c2c, r2c, c2r, r2r})
        for (const int n : {20, 41, 105}) {
            const std::vector<Dim64> far_elements = {{9, 1, 1}, {n, far / (n - 1) + 9, 9}}, far_members = {{9, far / 8 + n, n}, {n, 1, 1}};
            for (std::vector<Dim64> axes : {far_elements, far_members}) {
                check_far_apart<A>({.kind = kind, .loops = 1, .axes = axes}, range);
                for (Dim64& axis : axes) std::swap(axis.is, axis.os);
                check_far_apart<A>({.kind = kind, .loops = 1, .axes = axes}, range);
            }
        }
    A::plan_with_nthreads(1);
}

TYPED_TEST(Shapes, MissingArraysAreLeftAlone)
{
    using A = TypeParam;
    const Dim64 eight = {8, 1, 1};
    typename A::Real re_in[8] = {1}, im_in[8] = {}, re_out[8] = {}, im_out[8] = {};
    const auto split = A::plan_guru64_split_dft(1, &eight, 0, nullptr, re_in, nullptr, re_out, im_out, 0);
    const auto without_output = A::plan_guru64_split_dft(1, &eight, 0, nullptr, re_in, im_in, re_out, nullptr, 0);
    const auto interleaved = A::plan_guru64_dft(1, &eight, 0, nullptr, A::complex(re_in), nullptr, -1, ARX_FFT_MEASURE);
    ASSERT_TRUE(split && without_output && interleaved);
    A::execute(split);
    A::execute(without_output);
    A::execute(interleaved);
    A::execute_split_dft(interleaved, re_in, im_in, re_out, im_out);
    for (int i = 0; i < 8; ++i) EXPECT_TRUE(re_out[i] == 0 && im_out[i] == 0);
    A::execute_split_dft(split, re_in, im_in, re_out, im_out);
    EXPECT_EQ(re_out[7], 1);
    for (const auto plan : {split, without_output, interleaved}) A::destroy_plan(plan);
}

// A cosine transform of a single number doubles it.
TYPED_TEST(Shapes, SingleNumbersAreTransformedToo)
{
    using A = TypeParam;
    const Dim one = {1, 3, 2};
    const unsigned kind = ARX_FFT_REDFT10;
    typename A::Real number = 3;
    const auto plan = A::plan_guru_r2r(1, &one, 0, nullptr, &number, &number, &kind, 0);
    ASSERT_TRUE(plan);
    A::execute(plan);
    A::destroy_plan(plan);
    EXPECT_EQ(double(number), 6);
}

TYPED_TEST(Shapes, Refusals)
{
    using A = TypeParam;
    typename A::Real reals[128];
    const auto in = A::complex(reals);
    const Dim eight = {8, 1, 1}, one = {1, 3, 2}, no_stride = {8, 0, 1}, spread = {8, 1, 2}, loop = {2, 8, 16};
    const Dim64 eight64 = {8, 1, 1}, one64 = {1, 3, 2}, far_in = {8, 1l << 61, 1}, far_out = {8, 1, 1l << 61};
    const Dim crossing[] = {{4, 5, 5}, {8, 1, 1}}, apart[] = {{4, 8, 8}, {8, 1, 1}}, inner_first[] = {{2, 8, 8}, {4, 16, 16}};
    const unsigned kind = ARX_FFT_REDFT10;
    const auto made = [](typename A::Plan plan) {
        A::destroy_plan(plan);
        return plan != nullptr;
    };
    EXPECT_TRUE(made(A::plan_guru_dft(1, &eight, 0, nullptr, in, in, 5, 0)));  // the sign isn't checked: backward
    EXPECT_TRUE(made(A::plan_guru_dft(1, &one, 0, nullptr, in, in, -1, 0)));
    EXPECT_TRUE(made(A::plan_guru64_dft(1, &one64, 0, nullptr, in, in, -1, 0)));
    EXPECT_TRUE(made(A::plan_guru_dft(2, apart, 0, nullptr, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru_dft(2, crossing, 0, nullptr, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru_dft(1, &eight, 2, inner_first, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru_dft(1, &no_stride, 0, nullptr, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru_dft(-1, &eight, 0, nullptr, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru_dft(1, nullptr, 0, nullptr, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru_dft(1, &eight, 1, nullptr, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru_dft(1, &eight, 5, &eight, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru64_dft(1, &far_in, 0, nullptr, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru64_dft(1, &far_out, 0, nullptr, in, in, -1, 0)));
    EXPECT_FALSE(made(A::plan_guru64_dft_r2c(0, &eight64, 1, &eight64, reals, in, 0)));
    EXPECT_FALSE(made(A::plan_guru_r2r(1, &eight, 0, nullptr, reals, reals, nullptr, 0)));
    EXPECT_FALSE(made(A::plan_guru_r2r(1, &spread, 0, nullptr, reals, reals, &kind, 0)));
    EXPECT_TRUE(made(A::plan_guru_r2r(1, &spread, 1, &loop, reals, reals, &kind, 0)));
}

// At once: nothing is computed or searched for transforms that memory can't hold.
TYPED_TEST(Shapes, RefusesLengthsBeyondMemory)
{
    using A = TypeParam;
    typename A::Real reals[16];
    const auto x = A::complex(reals);
    const long n = (1l << 50) + 1;
    const Dim64 both[] = {{3, n, n}, {n, 1, 1}}, loop = {4, 1, 1};
    for (const int rank : {1, 2})
        for (const unsigned flags : {0u, ARX_FFT_MEASURE}) {
            const Dim64* const dims = both + 2 - rank;
            EXPECT_FALSE(A::plan_guru64_dft(rank, dims, 0, nullptr, x, x, -1, flags));
            EXPECT_FALSE(A::plan_guru64_dft(rank, dims, 1, &loop, nullptr, nullptr, -1, flags));
            EXPECT_FALSE(A::plan_guru64_dft_r2c(rank, dims, 0, nullptr, reals, x, flags));
            EXPECT_FALSE(A::plan_guru64_dft_c2r(rank, dims, 1, &loop, x, reals, flags));
            EXPECT_FALSE(A::plan_guru64_split_dft(rank, dims, 0, nullptr, reals, reals, reals, reals, flags));
            for (unsigned kind = 0; kind <= ARX_FFT_RODFT11; ++kind) {
                const unsigned kinds[] = {kind, kind};
                EXPECT_FALSE(A::plan_guru64_r2r(rank, dims, 0, nullptr, reals, reals, kinds, flags)) << kind;
            }
        }
}

namespace {

bool is_prime(long n)
{
    for (long d = 2; d * d <= n; ++d)
        if (n % d == 0) return false;
    return true;
}

}  // namespace

// One array of a prime length fits, but not the tables for it.
TYPED_TEST(Shapes, RefusesTablesBeyondMemory)
{
    using A = TypeParam;
    long prime = sysconf(_SC_PHYS_PAGES) * sysconf(_SC_PAGESIZE) / long(sizeof(typename A::Complex));
    while (!is_prime(prime)) --prime;
    const Dim64 just_fits = {prime, 1, 1};
    EXPECT_FALSE(A::plan_guru64_dft(1, &just_fits, 0, nullptr, nullptr, nullptr, -1, 0)) << prime;
}

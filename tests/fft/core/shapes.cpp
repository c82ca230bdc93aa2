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

enum Kind { complex, to_spectrum, from_spectrum, between_reals };
constexpr unsigned kinds[] = {ARX_FFT_REDFT10, ARX_FFT_RODFT00, ARX_FFT_DHT, ARX_FFT_HC2R};  // of the dimensions between reals

struct Shape {
    Kind kind;
    std::size_t loops;  // the first axes; the others are dimensions
    std::vector<Dim64> axes;
    bool split = false;  // real and imaginary parts have arrays of their own
    bool in_place = false, backward = false;
    bool known = true;  // whether it is planned for certain arrays
    unsigned flags = 0;

    std::vector<int> n(bool half = false) const
    {
        std::vector<int> lengths;
        for (const Dim64& axis : axes) lengths.push_back(axis.n);
        if (half) lengths.back() = lengths.back() / 2 + 1;
        return lengths;
    }
    std::vector<int> in_n() const { return n(kind == from_spectrum); }
    std::vector<int> out_n() const { return n(kind == to_spectrum); }
};

std::ostream& operator<<(std::ostream& text, const Shape& shape)
{
    text << "kind " << shape.kind << " loops " << shape.loops << " split " << shape.split << " in place " << shape.in_place << " backward "
         << shape.backward << " known " << shape.known << " flags " << shape.flags;
    for (const auto& [n, is, os] : shape.axes) text << " | " << n << " " << is << " " << os;
    return text;
}

// An input and the output that belongs to it.
std::pair<Values, Values> transform(const Shape& shape)
{
    const std::vector<int> n = shape.n();
    Values x = shape.kind == complex ? some_values(count(n)) : some_reals(count(n));
    Values y = along_each_dimension(x, n, [&](const Values& line, std::size_t d) {
        return d < shape.loops               ? line
               : shape.kind == between_reals ? r2r(line, kinds[d - shape.loops])
                                             : dft(line, shape.backward ? 1 : -1);
    });
    if (shape.kind == complex || shape.kind == between_reals) return {x, y};
    y = half_spectrum(y, n.back());
    if (shape.kind == to_spectrum) return {x, y};
    for (Value& value : x) value *= std::accumulate(n.begin() + shape.loops, n.end(), 1.0, std::multiplies());
    return {y, x};
}

// Split parts alternate where there is room for that, or the imaginary ones lie behind all else.
std::pair<Numbers, Numbers> find_numbers(const Shape& shape)
{
    Numbers from = place(shape.axes, &Dim64::is, shape.in_n()), to = place(shape.axes, &Dim64::os, shape.out_n());
    const auto alternate = [](const Numbers& numbers) {
        return std::ranges::none_of(numbers.places, [](auto place) { return place % 2; });
    };
    const bool from_reals = shape.kind == to_spectrum || shape.kind == between_reals,
               to_reals = shape.kind == from_spectrum || shape.kind == between_reals;
    const std::size_t behind = 1 + std::max(from_reals || !alternate(from) ? from.room() : 0, to_reals || !alternate(to) ? to.room() : 0);
    const auto add_imaginary = [&](const Numbers& reals) {
        return shape.split ? Numbers(reals.places, alternate(reals) ? 1 : behind) : reals.as_pairs();
    };
    return {from_reals ? from : add_imaginary(from), to_reals ? to : add_imaginary(to)};
}

// Plans and executes the transforms of a shape.
template <class A> struct Transform {
    using Real = typename A::Real;
    using Plan = typename A::Plan;
    const Shape shape;
    const Numbers from = find_numbers(shape).first, to = find_numbers(shape).second;

    Plan plan(Real* in, Real* out) const
    {
        if (!shape.known) in = out = nullptr;
        const auto [re_in, im_in] = parts(in, from);
        const auto [re_out, im_out] = parts(out, to);
        const auto with = [&](auto function, auto... options) {
            const auto loops = shape.axes.data(), dims = loops + shape.loops;
            return function(shape.axes.size() - shape.loops, dims, shape.loops, loops, options..., shape.flags);
        };
        if (shape.kind == between_reals) return with(A::plan_guru64_r2r, in, out, kinds);
        if (shape.kind == to_spectrum)
            return shape.split ? with(A::plan_guru64_split_dft_r2c, in, re_out, im_out) : with(A::plan_guru64_dft_r2c, in, A::complex(out));
        if (shape.kind == from_spectrum)
            return shape.split ? with(A::plan_guru64_split_dft_c2r, re_in, im_in, out) : with(A::plan_guru64_dft_c2r, A::complex(in), out);
        return shape.split ? with(A::plan_guru64_split_dft, re_in, im_in, re_out, im_out)
                           : with(A::plan_guru64_dft, A::complex(in), A::complex(out), shape.backward ? 1 : -1);
    }
    void execute(Plan plan, Real* in, Real* out) const
    {
        const auto [re_in, im_in] = parts(in, from);
        const auto [re_out, im_out] = parts(out, to);
        if (!shape.split) A::execute_dft(plan, A::complex(in), A::complex(out));
        else if (shape.kind == to_spectrum) A::execute_split_dft_r2c(plan, in, re_out, im_out);
        else if (shape.kind == from_spectrum) A::execute_split_dft_c2r(plan, re_in, im_in, out);
        else A::execute_split_dft(plan, re_in, im_in, re_out, im_out);
    }

private:
    // Exchanged on both sides, they are transformed backward.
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
    const Transform<A> own = {shape};
    const auto [x, expected] = transform(shape);
    const Values result = run<A>(
        own.from, own.to, x, shape.in_place, [&](auto in, auto out) { return own.plan(in, out); },
        [&](auto plan, auto in, auto out) { own.execute(plan, in, out); });
    EXPECT_LE(error(result, expected), allowed_error<A>(shape));
}

}  // namespace

TYPED_TEST(Shapes, WithoutDimensionsNumbersAreMoved)
{
    using A = TypeParam;
    const std::vector<Dim> transposes[] = {{{3, 5, 1}, {5, 1, 3}}, {{64, 70, 1}, {64, 1, 70}}, {{37, 37, 1}, {37, 1, 37}},
        {{20, 20, 1}, {20, 1, 25}}, {{5, 8, 9}, {7, 1, 1}}, {{2, 100, 12}, {3, 10, 4}, {4, 1, 1}}, {{7, 2, 3}}, {{7, 3, 3}}, {}};
    for (const auto& loops : transposes)
        for (const auto& [in_place, known] : {std::pair(false, true), {true, true}, {false, false}, {true, false}}) {
            SCOPED_TRACE(testing::Message() << loops.size() << " loops, in place " << in_place << " known " << known);
            std::vector<int> n;
            for (const Dim& loop : loops) n.push_back(loop.n);
            const Numbers from = place(loops, &Dim::is, n), to = place(loops, &Dim::os, n);
            const Values x = some_values(count(n)), reals = some_reals(count(n));
            const auto moved = run<A>(from.as_pairs(), to.as_pairs(), x, in_place, [&](auto in, auto out) {
                if (!known) in = out = nullptr;
                return A::plan_guru_dft(0, nullptr, loops.size(), loops.data(), A::complex(in), A::complex(out), -1, 0);
            });
            const auto moved_reals = run<A>(from, to, reals, in_place, [&](auto in, auto out) {
                if (!known) in = out = nullptr;
                return A::plan_guru_r2r(0, nullptr, loops.size(), loops.data(), in, out, nullptr, 0);
            });
            EXPECT_TRUE(moved == x && moved_reals == reals);
        }
}

TYPED_TEST(Shapes, SplitArrays)
{
    const std::vector<Dim64> whole = {{3, 60, 60}, {6, 10, 10}, {10, 1, 1}}, to_columns = {{6, 10, 1}, {10, 1, 6}},
                             from_pairs = {{3, 120, 60}, {6, 20, 10}, {10, 2, 1}}, to_bins = {{3, 60, 72}, {6, 10, 12}, {10, 1, 2}},
                             to_reals = {{3, 72, 60}, {6, 12, 10}, {10, 2, 1}};
    for (const bool in_place : {false, true}) {
        for (const bool backward : {false, true})
            for (const auto& axes : {whole, from_pairs}) check<TypeParam>({complex, 1, axes, true, in_place, backward});
        check<TypeParam>({complex, 2, to_columns, true, in_place});
        check<TypeParam>({to_spectrum, 1, to_bins, true, in_place});
        check<TypeParam>({from_spectrum, 1, to_reals, true, in_place});
    }
}

// Its neighbours in a plane are one loop, the planes another.
TYPED_TEST(Shapes, RealsAlongTheMiddleAxis)
{
    check<TypeParam>({to_spectrum, 2, {{3, 40, 25}, {5, 1, 1}, {8, 5, 5}}});
    check<TypeParam>({from_spectrum, 2, {{3, 25, 40}, {5, 1, 1}, {8, 5, 5}}});
}

// On the smallest stack that there is, and with one thread or several.
TYPED_TEST(Shapes, LieInAnyOrder)
{
    using A = TypeParam;
    kit::on_smallest_stack([] {
        Random random(1);
        constexpr int most = std::is_same_v<A, Double> ? 4 : 3, longest[] = {0, 200, 50, 12, 7, 5, 4, 3, 3};
        for (int i = 0; i < 400; ++i) {
            Shape shape = {Kind(random.below(4)), std::size_t(random.below(most + 1)), {}};
            shape.axes.resize(shape.loops + 1 + random.below(most));
            for (Dim64& axis : shape.axes) axis.n = 1 + random.below(longest[shape.axes.size()]);
            shape.split = shape.kind != between_reals && random.below(2);
            shape.backward = shape.kind == complex && random.below(2);
            shape.in_place = random.below(3) == 0, shape.known = random.below(3) > 0;
            shape.flags = random.below(8) ? 0 : ARX_FFT_MEASURE;

            std::vector<int> order(shape.axes.size());  // of the strides
            std::iota(order.begin(), order.end(), 0);
            const auto lay = [&](auto stride, const std::vector<int>& n) {
                for (std::size_t k = random.below(2) * order.size(); k > 0; --k) std::swap(order[k - 1], order[random.below(k)]);
                std::ptrdiff_t unit = 1 + random.below(3) / 2;
                for (const int d : order) shape.axes[d].*stride = unit, unit *= n[d] + random.below(4) / 3;
            };
            lay(&Dim64::is, shape.in_n()), lay(&Dim64::os, shape.out_n());
            A::plan_with_nthreads(random.below(4) ? 1 : 3);
            check<A>(shape);
        }
    });
    A::plan_with_nthreads(1);
}

// Memory that is reserved takes no room where nothing is written.
TYPED_TEST(Shapes, ReachBeyond32Bits)
{
    using A = TypeParam;
    using Real = typename A::Real;
    constexpr std::ptrdiff_t far = std::ptrdiff_t(1) << 31;
    constexpr std::size_t bytes = (2 * far + 10000) * sizeof(Real);
    void* const memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    ASSERT_NE(memory, MAP_FAILED);
    const auto check = [=](const Shape& shape) {
        const Transform<A> own = {shape};
        const auto [x, expected] = transform(shape);
        Real *const in = static_cast<Real*>(memory), *const out = in + own.from.room();
        const auto plan = own.plan(in, out);
        own.from.write(x, in);
        A::execute(plan);
        A::destroy_plan(plan);
        EXPECT_LE(error(own.to.read(out), expected), allowed_error<A>(shape)) << shape;
    };
    for (const Kind kind : {complex, to_spectrum, from_spectrum, between_reals})
        for (const int n : {20, 41, 105})
            for (std::vector<Dim64> axes : {std::vector<Dim64>{{9, 1, 1}, {n, far / (n - 1) + 9, 9}}, {{9, far / 8 + n, n}, {n, 1, 1}}}) {
                check({kind, 1, axes});
                for (Dim64& axis : axes) std::swap(axis.is, axis.os);
                check({kind, 1, axes});
            }
    munmap(memory, bytes);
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
    Array<A> data(64);
    const auto in = data.data();
    const auto reals = reinterpret_cast<typename A::Real*>(in);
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
    Array<A> data(8);
    const auto x = data.data();
    const auto reals = reinterpret_cast<typename A::Real*>(x);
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

    // One array fits, but not the tables of a prime length:
    const auto is_prime = [](long n) {
        for (long d = 2; d * d <= n; ++d)
            if (n % d == 0) return false;
        return true;
    };
    long prime = sysconf(_SC_PHYS_PAGES) * sysconf(_SC_PAGESIZE) / long(sizeof(*x));
    while (!is_prime(prime)) --prime;
    const Dim64 just_fits = {prime, 1, 1};
    EXPECT_FALSE(A::plan_guru64_dft(1, &just_fits, 0, nullptr, nullptr, nullptr, -1, 0)) << prime;
}

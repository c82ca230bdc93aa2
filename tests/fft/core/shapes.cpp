// Plans for dimensions and loops with strides of their own: mere moves, and split arrays.
#include <algorithm>

#include "tests/fft/transforms.hpp"

using namespace fft;

namespace {

using Dim = arx_fft_dimension;
using Dim64 = arx_fft_dimension64;

template <class Precision> struct Shapes : testing::Test {
};
TYPED_TEST_SUITE(Shapes, Precisions);

struct Move {
    std::vector<Dim> loops;
    bool in_place, known;  // whether the arrays are given for planning
};

// Visits the places of all numbers in the input and in the output.
template <class Visit> void each(const std::vector<Dim>& loops, Visit visit, std::size_t d = 0, int in = 0, int out = 0)
{
    if (d == loops.size()) return visit(in, out);
    for (int i = 0; i < loops[d].n; ++i) each(loops, visit, d + 1, in + i * loops[d].is, out + i * loops[d].os);
}

// Moves elements of one or two reals.
template <class A, int width> void check_move(const Move& move)
{
    using Real = typename A::Real;
    using Complex = typename A::Complex;
    std::size_t room = 0;
    each(move.loops, [&](int in, int out) { room = std::max<std::size_t>({room, in + 1ul, out + 1ul}); });
    kit::Guarded<Real> from(room * width), to(from);
    for (std::size_t i = 0; i < from.size(); ++i) from[i] = Real(int(i % 1999)), to[i] = Real(-1);
    if (move.in_place) to = from;
    kit::Guarded<Real> expected = to;
    each(move.loops, [&](int in, int out) { std::copy_n(from + in * width, width, expected + out * width); });

    Real *const in = move.in_place ? to : from, *const planned_in = move.known ? in : nullptr,
                *const planned_out = move.known ? to.data() : nullptr;
    typename A::Plan plan;
    if constexpr (width == 2)
        plan = A::plan_guru_dft(0, nullptr, move.loops.size(), move.loops.data(), reinterpret_cast<Complex*>(planned_in),
            reinterpret_cast<Complex*>(planned_out), -1, 0);
    else plan = A::plan_guru_r2r(0, nullptr, move.loops.size(), move.loops.data(), planned_in, planned_out, nullptr, 0);
    ASSERT_TRUE(plan);
    A::execute_dft(plan, reinterpret_cast<Complex*>(in), reinterpret_cast<Complex*>(to.data()));
    A::destroy_plan(plan);
    EXPECT_TRUE(to.same_bits(expected) && to.intact());
}

// The numbers of one side of a transform, in reals that lie next to each other or in two arrays.
template <class A> struct Parts {
    kit::Guarded<typename A::Real> re, im;
    explicit Parts(std::size_t count) : re(count), im(count) {}
    explicit Parts(const Values& values) : Parts(values.size())
    {
        for (std::size_t i = 0; i < values.size(); ++i) re[i] = values[i].real(), im[i] = values[i].imag();
    }
    Value operator[](std::size_t i) const { return {double(re[i]), double(im[i])}; }
    bool intact() const { return re.intact() && im.intact(); }
};

}  // namespace

TYPED_TEST(Shapes, WithoutDimensionsNumbersAreMoved)
{
    const std::vector<Dim> transposes[] = {{{3, 5, 1}, {5, 1, 3}}, {{64, 70, 1}, {64, 1, 70}}, {{37, 37, 1}, {37, 1, 37}},
        {{20, 20, 1}, {20, 1, 25}}, {{5, 8, 9}, {7, 1, 1}}, {{2, 100, 12}, {3, 10, 4}, {4, 1, 1}}, {{7, 2, 3}}, {{7, 3, 3}}, {}};
    for (const auto& loops : transposes)
        for (const Move& move : {Move{loops, false, true}, {loops, true, true}, {loops, false, false}, {loops, true, false}}) {
            SCOPED_TRACE(testing::Message() << loops.size() << " loops, in place " << move.in_place << " known " << move.known);
            check_move<TypeParam, 1>(move);
            check_move<TypeParam, 2>(move);
        }
}

TYPED_TEST(Shapes, SplitArrays)
{
    using A = TypeParam;
    constexpr int rows = 6, cols = 10, bins = cols / 2 + 1, wide = 2 * bins, batch = 3;
    const Dim64 whole[] = {{rows, cols, cols}, {cols, 1, 1}}, many = {batch, rows * cols, rows * cols};
    const Values x = some_values(rows * cols * batch);
    Values forward, backward;
    for (int b = 0; b < batch; ++b)
        for (const int sign : {-1, 1}) {
            const Values y = dft({x.begin() + b * rows * cols, x.begin() + (b + 1) * rows * cols}, {rows, cols}, sign);
            (sign < 0 ? forward : backward).insert((sign < 0 ? forward : backward).end(), y.begin(), y.end());
        }
    const double allowed = A::accuracy * std::log2(rows * cols);

    Parts<A> in(x), out(x.size());
    auto plan = A::plan_guru64_split_dft(2, whole, 1, &many, in.re, in.im, out.re, out.im, 0);
    A::execute(plan);
    EXPECT_LE(error(out, forward), allowed);
    A::execute_split_dft(plan, in.im, in.re, out.im, out.re);  // exchanging the parts reverses the direction
    EXPECT_LE(error(out, backward), allowed);
    A::destroy_plan(plan);
    plan = A::plan_guru64_split_dft(2, whole, 1, &many, in.re, in.im, in.re, in.im, 0);
    A::execute(plan);
    EXPECT_LE(error(in, forward), allowed);
    A::destroy_plan(plan);

    // Without dimensions the numbers are moved, here from rows to columns:
    const Dim64 to_columns[] = {{rows, cols, 1}, {cols, 1, rows}};
    plan = A::plan_guru64_split_dft(0, to_columns, 2, to_columns, in.re, in.im, out.re, out.im, 0);
    A::execute(plan);
    A::destroy_plan(plan);
    for (int i = 0; i < rows * cols; ++i) EXPECT_EQ(out[i % cols * rows + i / cols], in[i]);

    // Within one array, which isn't the plan's, from pairs to a plane of real and one of imaginary parts, with both exchanged:
    const Dim64 from_pairs[] = {{rows, 2 * cols, cols}, {cols, 2, 1}}, pairs = {batch, 2 * rows * cols, rows * cols};
    Array<A> both(x.size()), planned(x.size());
    for (std::size_t i = 0; i < x.size(); ++i) both.set(i, x[i]);
    const auto numbers = reinterpret_cast<typename A::Real*>(both.data()), imaginary = numbers + x.size(),
               elsewhere = reinterpret_cast<typename A::Real*>(planned.data());
    plan = A::plan_guru64_split_dft(2, from_pairs, 1, &pairs, elsewhere + 1, elsewhere, elsewhere + x.size(), elsewhere, 0);
    A::execute_split_dft(plan, numbers + 1, numbers, imaginary, numbers);
    A::destroy_plan(plan);
    Values planes;
    for (std::size_t i = 0; i < x.size(); ++i) planes.emplace_back(double(numbers[i]), double(imaginary[i]));
    EXPECT_LE(error(planes, backward), allowed);

    // Reals to half a spectrum with gaps and back, on the arrays of the plan and on others:
    const Dim64 to_bins[] = {{rows, cols, wide}, {cols, 1, 2}}, to_reals[] = {{rows, wide, cols}, {cols, 2, 1}};
    const Dim64 many_to_bins = {batch, rows * cols, rows * wide}, many_to_reals = {batch, rows * wide, rows * cols};
    Parts<A> reals(x), spectrum(batch * rows * wide), own(spectrum), again(x.size());
    plan = A::plan_guru64_split_dft_r2c(2, to_bins, 1, &many_to_bins, reals.re, own.re, own.im, 0);
    A::execute(plan);
    A::execute_split_dft_r2c(plan, reals.re, spectrum.re, spectrum.im);
    A::destroy_plan(plan);
    Values real_x(x.size()), expected;
    for (std::size_t i = 0; i < x.size(); ++i) real_x[i] = x[i].real();
    for (int b = 0; b < batch; ++b) {
        const Values all_bins = dft({real_x.begin() + b * rows * cols, real_x.begin() + (b + 1) * rows * cols}, {rows, cols}, -1);
        for (int i = 0; i < rows * wide; ++i) expected.push_back(i % 2 ? Value() : all_bins[i / wide * cols + i % wide / 2]);
    }
    EXPECT_LE(error(spectrum, expected), allowed);
    plan = A::plan_guru64_split_dft_c2r(2, to_reals, 1, &many_to_reals, own.re, own.im, again.re, 0);
    A::execute(plan);
    A::execute_split_dft_c2r(plan, spectrum.re, spectrum.im, again.im);
    A::destroy_plan(plan);
    for (Value& value : real_x) value *= Value(rows * cols, rows * cols);
    EXPECT_LE(error(again, real_x), 2 * allowed);
    EXPECT_TRUE(in.intact() && out.intact() && spectrum.intact() && again.intact());
}

// Its neighbours in a plane are one loop, the planes another.
TYPED_TEST(Shapes, RealsAlongTheMiddleAxis)
{
    using A = TypeParam;
    constexpr int planes = 3, n = 8, lines = 5, bins = n / 2 + 1;
    const Dim64 axis = {n, lines, lines}, there[] = {{planes, n * lines, bins * lines}, {lines, 1, 1}},
                back[] = {{planes, bins * lines, n * lines}, {lines, 1, 1}};
    const Values x = some_values(planes * n * lines);
    Parts<A> reals(x), again(x.size());
    Array<A> spectra(planes * bins * lines);
    for (const auto plan : {A::plan_guru64_dft_r2c(1, &axis, 2, there, reals.re, spectra.data(), 0),
             A::plan_guru64_dft_c2r(1, &axis, 2, back, spectra.data(), again.re, 0)}) {
        A::execute(plan);
        A::destroy_plan(plan);
    }
    for (std::size_t i = 0; i < x.size(); ++i) EXPECT_NEAR(double(again.re[i]) / n, x[i].real(), 8 * A::accuracy) << i;
}

TYPED_TEST(Shapes, MissingArraysAreLeftAlone)
{
    using A = TypeParam;
    const Dim64 eight = {8, 1, 1};
    Parts<A> in(some_values(8)), out(8);
    const auto split = A::plan_guru64_split_dft(1, &eight, 0, nullptr, in.re, nullptr, out.re, out.im, 0);
    const auto without_output = A::plan_guru64_split_dft(1, &eight, 0, nullptr, in.re, in.im, out.re, nullptr, 0);
    const auto numbers = reinterpret_cast<typename A::Complex*>(in.re.data());
    const auto interleaved = A::plan_guru64_dft(1, &eight, 0, nullptr, numbers, nullptr, -1, ARX_FFT_MEASURE);
    ASSERT_TRUE(split && without_output && interleaved);
    A::execute(split);
    A::execute(without_output);
    A::execute(interleaved);
    A::execute_split_dft(interleaved, in.re, in.im, out.re, out.im);
    for (int i = 0; i < 8; ++i) EXPECT_EQ(out[i], Value());
    A::execute_split_dft(split, in.re, in.im, out.re, out.im);
    EXPECT_NE(out[0], Value());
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

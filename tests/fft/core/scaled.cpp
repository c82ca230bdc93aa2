// Scaled transforms: right for halves of any size, in every layout.
#include <algorithm>
#include <functional>
#include <thread>

#include "fft/core/plan.hpp"
#include "tests/fft/layouts.hpp"

using namespace fft;

namespace {

enum Kind { c2c, r2c, c2r };
using Shape = std::vector<int>;
constexpr float unwritten = -77;

std::size_t count(const Shape& n)
{
    std::size_t elements = 1;
    for (const int length : n) elements *= length;
    return elements;
}

Shape half(Shape n)
{
    n.back() = n.back() / 2 + 1;
    return n;
}

struct Case {
    Kind kind;
    Shape n;
    int howmany = 1;
    Side in = {}, out = {};  // dense rows if empty
    int sign = -1;
    bool in_place = false;

    Shape in_shape() const { return kind == c2r ? half(n) : n; }
    Shape out_shape() const { return kind == r2c ? half(n) : n; }
    bool has_large_factor() const { return std::ranges::any_of(n, has_large_prime_factor); }
};

std::ostream& operator<<(std::ostream& text, const Case& c)
{
    text << (c.kind == c2c ? "c2c " : c.kind == r2c ? "r2c " : "c2r ");
    for (const int n : c.n) text << n << " ";
    text << "howmany " << c.howmany << " sign " << c.sign << (c.in_place ? " in place" : "");
    for (const Side* side : {&c.in, &c.out}) text << " | stride " << side->stride << " distance " << side->distance;
    return text;
}

// ---- Data and reference ----

Value to_half(Value x) { return {double(__fp16(x.real())), double(__fp16(x.imag()))}; }

// All bins of a real signal from the half that is stored. Those that mirror each other in it are made to fit.
Values complete(const Values& bins, const Shape& n)
{
    const std::size_t row = n.back(), half_row = row / 2 + 1;
    Values all(count(n));
    for (std::size_t i = 0; i < all.size(); ++i) {
        std::size_t mirror = 0, unit = 1, rest = i;
        for (std::size_t d = n.size(); d-- > 0; rest /= n[d], unit *= n[d]) mirror += (n[d] - rest % n[d]) % n[d] * unit;
        const std::size_t k = i % row;
        const bool mirrored = k >= half_row || (2 * k % row == 0 && mirror < i);
        const std::size_t from = mirrored ? mirror : i;
        const Value bin = bins[from / row * half_row + from % row];
        all[i] = mirror == i ? bin.real() : mirrored ? std::conj(bin) : bin;
    }
    return all;
}
Values stored(const Values& all, const Shape& n)
{
    const std::size_t row = n.back(), half_row = row / 2 + 1;
    Values bins(count(half(n)));
    for (std::size_t i = 0; i < bins.size(); ++i) bins[i] = all[i / half_row * row + i % half_row];
    return bins;
}

Values transform(const Case& c, const Values& x)
{
    if (c.kind == c2c) return dft(x, c.n, c.sign);
    if (c.kind == r2c) return stored(dft(x, c.n, -1), c.n);
    Values y = dft(complete(x, c.n), c.n, 1);
    for (Value& value : y) value = value.real();
    return y;
}

enum Signal { noise, tone, constant, growing, first, last };

// The input of one transform as halves that are not larger than this.
Values signal(const Case& c, double amplitude, Signal signal = noise)
{
    const std::size_t size = count(c.in_shape());
    Values x = some_values(size);
    for (std::size_t i = 0; i < size; ++i) {
        if (signal == tone) x[i] = std::polar(1.0, 2 * M_PI * 3 * double(i) / double(size));
        if (signal == constant) x[i] = 1;
        if (signal == growing) x[i] *= std::exp2(30 * double(i + 1) / double(size) - 30);
        if (signal == first || signal == last) x[i] *= i == (signal == first ? 0 : size - 1);
        x[i] = to_half(amplitude * (c.kind == r2c ? x[i].real() : x[i]));
    }
    return c.kind == c2r ? stored(complete(x, c.n), c.n) : x;
}

// ---- Running ----

arx_ffth_plan plan(const Case& c, void* in, void* out, unsigned flags = 0)
{
    const auto spectrum = static_cast<arx_ffth_complex*>(in);
    const auto result = static_cast<arx_fftf_complex*>(out);
    const int rank = c.n.size(), *const n = c.n.data(), *const inembed = c.in.embed.data(), *const onembed = c.out.embed.data();
    const auto [is, idist, os, odist] = std::array{c.in.stride, c.in.distance, c.out.stride, c.out.distance};
    if (c.kind == c2c)
        return arx_ffth_plan_many_dft_scale(rank, n, c.howmany, spectrum, inembed, is, idist, result, onembed, os, odist, c.sign, flags);
    if (c.kind == r2c)
        return arx_ffth_plan_many_dft_scale_r2c(
            rank, n, c.howmany, static_cast<__fp16*>(in), inembed, is, idist, result, onembed, os, odist, flags);
    return arx_ffth_plan_many_dft_scale_c2r(
        rank, n, c.howmany, spectrum, inembed, is, idist, static_cast<float*>(out), onembed, os, odist, flags);
}

// The input surrounded by NaN and the output by marks, each in memory of its own or both in one array.
struct Arrays {
    Case c;
    std::size_t in_parts, out_parts, in_size, out_size;  // parts of a number, numbers of a transform
    kit::Guarded<float> separate, both;
    __fp16* in;
    float* out;

    explicit Arrays(const Case& given)
        : c(given),
          in_parts(c.kind == r2c ? 1 : 2),
          out_parts(c.kind == c2r ? 1 : 2),
          in_size(count(c.in_shape())),
          out_size(count(c.out_shape())),
          separate(c.in_place ? 0 : (in_room() + 1) / 2, NAN),
          both(c.in_place ? std::max(out_room(), (in_room() + 1) / 2) : out_room(), unwritten),
          in(c.in_place ? reinterpret_cast<__fp16*>(both.data()) : reinterpret_cast<__fp16*>(separate.end()) - in_room()),
          out(both)
    {
        std::fill_n(in, in_room(), __fp16(NAN));
    }
    std::size_t in_place_of(std::size_t i, int b) const { return in_parts * c.in.place(c.in_shape(), i, b); }
    std::size_t out_place_of(std::size_t i, int b) const { return out_parts * c.out.place(c.out_shape(), i, b); }
    std::size_t in_room() const { return in_place_of(in_size - 1, c.howmany - 1) + in_parts; }
    std::size_t out_room() const { return out_place_of(out_size - 1, c.howmany - 1) + out_parts; }

    // One-dimensional half spectra have two imaginary parts that count for nothing.
    void set(int b, const Values& x, float ignored = NAN)
    {
        for (std::size_t i = 0; i < in_size; ++i) {
            __fp16* const number = in + in_place_of(i, b);
            number[0] = __fp16(x[i].real());
            if (in_parts == 2) number[1] = c.kind == c2r && c.n.size() == 1 && 2 * i % c.n[0] == 0 ? __fp16(ignored) : __fp16(x[i].imag());
        }
    }
    Values result(int b) const
    {
        Values y(out_size);
        for (std::size_t i = 0; i < out_size; ++i) {
            const float* const number = out + out_place_of(i, b);
            y[i] = {number[0], out_parts == 2 ? number[1] : 0};
        }
        return y;
    }
    void run()
    {
        const arx_ffth_plan plan = ::plan(c, in, out);
        ASSERT_TRUE(plan);
        arx_ffth_execute(plan);
        arx_ffth_destroy_plan(plan);
    }
    void expect_gaps() const
    {
        EXPECT_TRUE(both.intact() && separate.intact());
        std::vector<bool> written(out_room());
        for (int b = 0; b < c.howmany; ++b)
            for (std::size_t i = 0; i < out_size * out_parts; ++i) written[out_place_of(i / out_parts, b) + i % out_parts] = true;
        for (std::size_t i = 0; i < written.size() && !c.in_place; ++i) EXPECT_TRUE(written[i] || out[i] == unwritten) << "place " << i;
    }
};

// Fills empty sides, with real rows that are padded where they share an array with their spectrum.
Case complete(Case c)
{
    Shape in = c.in_shape(), out = c.out_shape();
    if (c.in_place && c.kind == r2c) in.back() = 2 * out.back();
    if (c.in_place && c.kind == c2r) out.back() = 2 * in.back();
    if (c.in.embed.empty()) c.in = rows(in);
    if (c.out.embed.empty()) c.out = rows(out);
    return c;
}

void check(const Case& given, const std::vector<double>& amplitudes = {1}, Signal kind = noise)
{
    const Case c = complete(given);
    SCOPED_TRACE(testing::Message() << c << ", amplitude " << amplitudes[0] << ", signal " << kind);
    Arrays data(c);
    const auto input = [&](int b) { return signal(c, amplitudes[b % amplitudes.size()], kind); };
    for (int b = 0; b < c.howmany; ++b) data.set(b, input(b));
    data.run();
    for (int b = 0; b < c.howmany; ++b)
        ASSERT_LE(error(data.result(b), transform(c, input(b))), c.has_large_factor() ? 0.003 : 0.0015) << "transform " << b;
    data.expect_gaps();
}

constexpr Kind kinds[] = {c2c, r2c, c2r};

// The functions for dense data of one kind. They are planned for some arrays and run on others.
template <class In, class Out> struct DenseForms {
    Kind kind;
    arx_ffth_plan (*plan)(int rank, const int* n, In*, Out*, unsigned flags);
    arx_ffth_plan (*plan_1d)(int n, In*, Out*, unsigned flags);
    arx_ffth_plan (*plan_2d)(int n0, int n1, In*, Out*, unsigned flags);
    void (*execute)(arx_ffth_plan, In*, Out*);

    void check(const Shape& n, bool by_rank) const
    {
        const Case c = complete({kind, n});
        Arrays expected(c), data(c);
        for (Arrays* arrays : {&expected, &data}) arrays->set(0, signal(c, 1));
        const auto in = [](Arrays& arrays) { return reinterpret_cast<In*>(arrays.in); };
        const auto out = [](Arrays& arrays) { return reinterpret_cast<Out*>(arrays.out); };
        const arx_ffth_plan made = by_rank         ? plan(n.size(), n.data(), in(expected), out(expected), 0)
                                   : n.size() == 1 ? plan_1d(n[0], in(expected), out(expected), 0)
                                                   : plan_2d(n[0], n[1], in(expected), out(expected), 0);
        ASSERT_TRUE(made);
        execute(made, in(data), out(data));
        arx_ffth_destroy_plan(made);
        expected.run();
        EXPECT_TRUE(data.both.same_bits(expected.both)) << c << ", by rank: " << by_rank;
    }
};

}  // namespace

TEST(Scaled, AreRightForLargeAndSmallNumbers)
{
    for (const Kind kind : kinds)
        for (const int n : {1, 2, 3, 7, 16, 22, 60, 64, 82, 121, 256, 1009, 1024, 4096}) {
            const Case c{kind, {n}, 1, {}, {}, n % 3 ? -1 : 1};
            for (const double amplitude : {1e-6, 1e-4, 1.0, 6e4})
                for (const Signal signal : {noise, tone, constant}) check(c, {amplitude}, signal);
            for (const Signal signal : {growing, first, last}) check(c, {6e4}, signal);
        }
}

// A power of two changes no digit: where the range of halves is enough, the ordinary transform gives the same bits.
TEST(Scaled, AgreeWithOrdinaryTransforms)
{
    for (const int howmany : {1, 16})
        for (const int n : {2, 7, 16, 32, 60, 64, 82, 256, 1000, 1024, 4096}) {
            const Case c{c2c, {n}, howmany, columns({n}, howmany), columns({n}, howmany)};
            Arrays data(c);
            for (int b = 0; b < howmany; ++b) data.set(b, signal(c, 1 + b));
            data.run();
            Array<fft::Half> x(n * howmany), y(n * howmany);
            for (int i = 0; i < n * howmany; ++i) x.set(i, Value(data.in[2 * i], data.in[2 * i + 1]) / 8.0);
            const auto plain =
                arx_ffth_plan_many_dft(1, &n, howmany, x.data(), nullptr, howmany, 1, y.data(), nullptr, howmany, 1, c.sign, 0);
            arx_ffth_execute(plain);
            arx_ffth_destroy_plan(plain);
            bool equal = true;
            for (int i = 0; i < n * howmany; ++i) equal &= 8.0 * y[i] == Value(data.out[2 * i], data.out[2 * i + 1]);
            EXPECT_TRUE(equal) << c;
        }
}

TEST(Scaled, TransformEveryLayout)
{
    for (const Kind kind : kinds) {
        const auto check_sides = [&](const Shape& n, int howmany, const std::function<Side(Shape)>& in,
                                     const std::function<Side(Shape)>& out) {
            const Case c{kind, n, howmany};
            check({kind, n, howmany, in(c.in_shape()), out(c.out_shape())}, {6e4, 1e-4, 1});
        };
        const auto dense = [](const Shape& n) { return rows(n); };
        const auto strided = [](const Shape& n) { return rows(n, 2, 3); };
        const auto embedded = [](Shape n) {
            for (int& length : n) length += 3;
            return rows(n);
        };
        const auto neighbours = [](int howmany, int gap) { return [=](const Shape& n) { return columns(n, howmany, 1, gap); }; };
        for (const auto& [n, howmany] : std::vector<std::pair<Shape, int>>{
                 {{12, 10}, 1}, {{32, 32}, 3}, {{5, 6, 7}, 2}, {{60}, 16}, {{64}, 5}, {{2}, 3}, {{1}, 3}, {{1, 9}, 2}}) {
            check_sides(n, howmany, dense, dense);
            check_sides(n, howmany, strided, dense);
            check_sides(n, howmany, embedded, embedded);
            check_sides(n, howmany, neighbours(howmany, 0), neighbours(howmany, 0));
            check_sides(n, howmany, neighbours(howmany, 3), neighbours(howmany, 1));
            check_sides(n, howmany, dense, neighbours(howmany, 0));
            check_sides(n, howmany, neighbours(howmany, 0), strided);
        }
        for (const auto& [n, howmany] : {std::pair(60, 662), {1000, 43}, {1000, 40}}) {  // in blocks, the last of which may take a few more
            check_sides({n}, howmany, dense, dense);
            check_sides({n}, howmany, neighbours(howmany, 1), neighbours(howmany, 0));
        }
    }
    check({c2c, {40, 50, 60}, 1, rows({40, 50, 60}), rows({40, 52, 62})});  // which takes a large copy
}

TEST(Scaled, WorkWithinOneArray)
{
    for (const int threads : {1, 4}) {
        arx_ffth_plan_with_nthreads(threads);
        for (const Kind kind : kinds)
            for (const auto& [n, howmany] : std::vector<std::pair<Shape, int>>{
                     {{1000}, 1}, {{60}, 4}, {{100}, 200}, {{20, 30}, 1}, {{20, 30}, 3}, {{150, 160}, 1}, {{1, 20000}, 1}}) {
                check({kind, n, howmany, {}, {}, -1, true}, {6e4, 1e-4});
                check({kind, n, howmany}, {6e4, 1e-4});
            }
        for (const Kind kind : kinds) check({kind, {150, 160}}, {6e4}, growing);
        const Side neighbours = columns({32}, 640);
        check({c2c, {32}, 640, neighbours, neighbours, 1, true}, {6e4, 1e-4, 1});
    }
    arx_ffth_plan_with_nthreads(1);
}

// Several threads cut a batch in other places than the cache does.
TEST(Scaled, BitsDontDependOnThreads)
{
    for (const Kind kind : kinds)
        for (const auto& [n, howmany] : {std::pair(20, 824), {418, 107}}) {
            const Case c = complete({kind, {n}, howmany});
            Arrays one(c), several(c);
            for (Arrays* data : {&one, &several}) {
                for (int b = 0; b < howmany; ++b) data->set(b, signal(c, 1));
                arx_ffth_plan_with_nthreads(data == &one ? 1 : 3);
                data->run();
            }
            EXPECT_TRUE(one.both.same_bits(several.both)) << c;
        }
    arx_ffth_plan_with_nthreads(1);
}

TEST(Scaled, ExactValues)
{
    const double inf = INFINITY, tiny = 0x1p-24;
    const struct {
        Values in, out;
    } cases[] = {{{40000, 40000}, {80000, 0}}, {{32768, 32752}, {65536, 16}}, {{tiny, 0}, {tiny, tiny}}, {{{65504, tiny}}, {{65504, tiny}}},
        {{inf, inf}, {inf, NAN}}};
    for (const auto& [in, out] : cases)
        for (const Kind kind : {c2c, r2c}) {
            Arrays data(complete({kind, {int(in.size())}}));
            data.set(0, in);
            data.run();
            const Values y = data.result(0);
            for (std::size_t i = 0; i < out.size(); ++i) {
                EXPECT_TRUE(y[i].real() == out[i].real() || (std::isnan(out[i].real()) && std::isnan(y[i].real()))) << y[i];
                EXPECT_EQ(y[i].imag(), kind == c2c ? out[i].imag() : 0);
            }
        }
}

// The imaginary parts of bins 0 and n/2 count for nothing, so they must not choose the range either.
TEST(Scaled, IgnoreWhatHalfSpectraDontNeed)
{
    for (const int n : {64, 1000, 7}) {
        const Case c = complete({c2r, {n}});
        const auto run = [&](float ignored) {
            Arrays data(c);
            data.set(0, signal(c, 1e-3), ignored);
            data.run();
            return data.result(0);
        };
        const Values expected = run(0);
        EXPECT_EQ(run(6e4f), expected);
        EXPECT_EQ(run(NAN), expected);
    }
    // All of the last bin of an odd length counts.
    Arrays odd({c2r, {7}, 9, columns({4}, 9), columns({7}, 9)});
    for (int b = 0; b < 9; ++b) odd.set(b, {0, 0, 0, Value(0, 6e4)}, 0);
    odd.run();
    EXPECT_NEAR(odd.result(8)[1].real(), -12e4 * std::sin(2 * M_PI * 3 / 7), 100);
}

// Conversions inside the stages give the same bits as those before and after an ordinary transform.
TEST(Scaled, AreChainsOfTheirOwnWhereTheyCan)
{
    const char *const chain = "solve_problem_c2c_1d_scaled", *const conversions = "solve_problem_scaled";
    for (const auto& [n, howmany] : {std::pair{16, 1}, {60, 1}, {64, 1}, {4096, 1}, {41, 1}, {16, 40}, {64, 40}, {1000, 30}}) {
        const int room = 2 * n * (howmany + 1);
        std::vector<__fp16> x(room);
        for (int i = 0; i < room; ++i) x[i] = __fp16(i * 7 % 11 - 5 + i % 3 / 8.0);
        VFFT::Problem problem;
        problem.as(VFFT::Kind::scaled_c2c, 1).shape({n, howmany + 1, howmany}).on(x.data(), nullptr);
        if (howmany == 1) problem.shape({n, 1, 1});
        problem.batch({howmany, 1, 1});
        VFFT::FftPlan planned(problem);
        ASSERT_TRUE(VFFT::fft_planner_plan(planned));
        EXPECT_STREQ(planned.solver, n == 41 ? conversions : chain);
        std::vector<float> y(room), expected(room);
        planned.run(x.data(), y.data());
        VFFT::FftPlan other(problem);
        ASSERT_TRUE(VFFT::plan_with(other, conversions));
        other.run(x.data(), expected.data());
        EXPECT_EQ(y, expected) << n << ", howmany " << howmany;
    }
}

TEST(Scaled, RefuseWhatMakesNoSense)
{
    const int n[] = {4, 8, 2, 2}, narrow[] = {4, 4}, wide[] = {4, 5};
    arx_ffth_complex z[64];
    arx_fftf_complex y[64];
    __fp16 x[64];
    const auto expect = [](bool accepted, const arx_ffth_plan plan) {
        EXPECT_EQ(accepted, plan != nullptr);
        arx_ffth_destroy_plan(plan);
    };
    expect(false, arx_ffth_plan_dft_scale(1, n, z, y, 0, 0));
    expect(false, arx_ffth_plan_dft_scale_1d(4, z, y, 0, 0));
    expect(false, arx_ffth_plan_dft_scale_2d(4, 8, z, y, 0, 0));
    expect(false, arx_ffth_plan_dft_scale(4, n, z, y, -1, 0));
    expect(false, arx_ffth_plan_many_dft_scale(1, n, 2, z, nullptr, 1, 0, y, nullptr, 1, 4, -1, 0));
    expect(false, arx_ffth_plan_many_dft_scale_r2c(2, n, 1, x, nullptr, 1, 0, y, narrow, 1, 0, 0));
    expect(true, arx_ffth_plan_many_dft_scale_r2c(2, n, 1, x, nullptr, 1, 0, y, wide, 1, 0, 0));
    expect(false, arx_ffth_plan_many_dft_scale(2, n, 2, z, nullptr, 1, 4, reinterpret_cast<arx_fftf_complex*>(z), nullptr, 1, 32, -1, 0));
    expect(true, arx_ffth_plan_dft_scale_2d(4, 8, z, y, -1, ARX_FFT_MEASURE));
}

TEST(Scaled, HaveShorterFormsForDenseReals)
{
    for (const Shape& n : {Shape{60}, Shape{12, 10}})
        for (const bool by_rank : {false, true}) {
            DenseForms<__fp16, arx_fftf_complex>{r2c, arx_ffth_plan_dft_scale_r2c, arx_ffth_plan_dft_scale_r2c_1d,
                arx_ffth_plan_dft_scale_r2c_2d, arx_ffth_execute_dft_scale_r2c}
                .check(n, by_rank);
            DenseForms<arx_ffth_complex, float>{c2r, arx_ffth_plan_dft_scale_c2r, arx_ffth_plan_dft_scale_c2r_1d,
                arx_ffth_plan_dft_scale_c2r_2d, arx_ffth_execute_dft_scale_c2r}
                .check(n, by_rank);
        }
}

// Plans for arrays that aren't known yet, for one array as well as for two.
TEST(Scaled, TakeArraysAtExecution)
{
    const int n = 100;
    std::vector<float> expected, one(2 * n), two(2 * n);
    std::vector<__fp16> x(2 * n);
    for (int i = 0; i < 2 * n; ++i) x[i] = __fp16(i % 7 - 3);
    const auto half = reinterpret_cast<arx_ffth_complex*>(x.data());
    const auto as_complex = [](std::vector<float>& y) { return reinterpret_cast<arx_fftf_complex*>(y.data()); };
    const arx_ffth_plan plan = arx_ffth_plan_dft_scale_1d(n, nullptr, nullptr, 1, 0);
    ASSERT_TRUE(plan);
    arx_ffth_execute_dft_scale(plan, half, as_complex(two));
    std::memcpy(one.data(), x.data(), x.size() * sizeof(__fp16));
    arx_ffth_execute_dft_scale(plan, reinterpret_cast<arx_ffth_complex*>(one.data()), as_complex(one));
    EXPECT_EQ(one, two);
    expected = two;
    arx_ffth_execute_dft_scale(plan, nullptr, as_complex(two));
    arx_ffth_execute_dft_scale(nullptr, half, as_complex(two));
    EXPECT_EQ(expected, two);

    const auto repeat = [&] {
        std::vector<float> y(2 * n);
        bool equal = true;
        for (int i = 0; i < 1000; ++i) {
            std::ranges::fill(y, 0.0f);
            arx_ffth_execute_dft_scale(plan, half, as_complex(y));
            equal &= y == expected;
        }
        EXPECT_TRUE(equal);
    };
    std::thread another(repeat);
    repeat();
    another.join();
    arx_ffth_destroy_plan(plan);
}

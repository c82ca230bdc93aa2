// Scaled transforms: right for halves of any size, in every layout.
#include <algorithm>
#include <functional>
#include <thread>

#include "fft/core/plan.hpp"
#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

enum Kind { c2c, r2c, c2r };
constexpr Kind kinds[] = {c2c, r2c, c2r};
using Shape = std::vector<int>;

Shape half(Shape n)
{
    n.back() = n.back() / 2 + 1;
    return n;
}

struct Case {
    Kind kind;
    Batch batch;  // on sides without an embed, members are dense rows
    int sign = -1;

    Shape in_shape() const { return kind == c2r ? half(batch.n) : batch.n; }
    Shape out_shape() const { return kind == r2c ? half(batch.n) : batch.n; }
    Numbers from() const { return (kind == r2c ? reals : pairs)(in_shape(), batch.howmany, batch.in); }
    Numbers to() const { return (kind == c2r ? reals : pairs)(out_shape(), batch.howmany, batch.out); }
};

std::ostream& operator<<(std::ostream& text, const Case& c)
{
    return text << (c.kind == c2c ? "c2c " : c.kind == r2c ? "r2c " : "c2r ") << c.batch << " sign " << c.sign;
}

// Fills empty sides, with real rows that are padded where they share an array with their spectrum.
Case complete(Case c)
{
    Shape in = c.in_shape(), out = c.out_shape();
    if (c.batch.in_place && c.kind == r2c) in.back() = 2 * out.back();
    if (c.batch.in_place && c.kind == c2r) out.back() = 2 * in.back();
    if (c.batch.in.embed.empty()) c.batch.in = rows(in);
    if (c.batch.out.embed.empty()) c.batch.out = rows(out);
    return c;
}

// ---- Data and reference ----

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

Values transform(const Case& c, const Values& x)
{
    const Shape& n = c.batch.n;
    if (c.kind == c2c) return dft(x, n, c.sign);
    if (c.kind == r2c) return half_spectrum(dft(x, n, -1), n.back());
    Values y = dft(complete(x, n), n, 1);
    for (Value& value : y) value = value.real();
    return y;
}

enum Signal { noise, tone, constant, growing, shrinking, first, last };

// The input of one transform as halves that are not larger than this. What counts for nothing in one-dimensional half spectra is NaN.
Values signal(const Case& c, double amplitude, Signal signal = noise)
{
    const Shape& n = c.batch.n;
    const std::size_t size = count(c.in_shape());
    Values x = some_values(size);
    for (std::size_t i = 0; i < size; ++i) {
        if (signal == tone) x[i] = std::polar(1.0, 2 * M_PI * 3 * double(i) / double(size));
        if (signal == constant) x[i] = 1;
        if (signal == growing) x[i] *= std::exp2(30 * double(i + 1) / double(size) - 30);
        if (signal == shrinking) x[i] *= std::exp2(-30 * double(i) / double(size));
        if (signal == first || signal == last) x[i] *= i == (signal == first ? 0 : size - 1);
        x[i] = {double(__fp16(amplitude * x[i].real())), c.kind == r2c ? 0 : double(__fp16(amplitude * x[i].imag()))};
    }
    if (c.kind != c2r) return x;
    x = half_spectrum(complete(x, n), n.back());
    for (std::size_t i = 0; i < size; ++i)
        if (n.size() == 1 && 2 * i % n[0] == 0) x[i] = {x[i].real(), NAN};
    return x;
}

// ---- Running ----

arx_ffth_plan plan(const Case& c, void* in, void* out, unsigned flags = 0)
{
    const auto spectrum = static_cast<arx_ffth_complex*>(in);
    const auto result = static_cast<arx_fftf_complex*>(out);
    if (c.kind == c2c) return c.batch.plan(arx_ffth_plan_many_dft_scale, spectrum, result, c.sign, flags);
    if (c.kind == r2c) return c.batch.plan(arx_ffth_plan_many_dft_scale_r2c, static_cast<__fp16*>(in), result, flags);
    return c.batch.plan(arx_ffth_plan_many_dft_scale_c2r, spectrum, static_cast<float*>(out), flags);
}

// Returns what a plan makes of x. It runs on other arrays than those it was made for, after NaN has gone through its work memory. An array
// that is input and output begins at any float, not only where complex numbers usually do.
template <class MakePlan, class Execute> Values run(const Case& c, const Values& x, MakePlan make_plan, Execute execute)
{
    const Numbers from = c.from(), to = c.to();
    const bool in_place = c.batch.in_place;
    const kit::Guarded<__fp16> in(in_place ? 0 : from.room(), __fp16(NAN));
    const kit::Guarded<float> out(in_place ? std::max(to.room(), from.room() / 2) + 1 : to.room(), NAN);
    const auto input = [=](const auto& in, const auto& out) { return in_place ? reinterpret_cast<__fp16*>(out.data()) : in.data(); };
    const arx_ffth_plan plan = make_plan(input(in, out), out.data());
    if (!plan) return ADD_FAILURE() << "no plan", Values(to.places.size());
    arx_ffth_execute(plan);

    from.write(x, input(in, out));
    const kit::Guarded<__fp16> other_in = in;
    const kit::Guarded<float> other_out = out;
    execute(plan, input(other_in, other_out), other_out.data());
    arx_ffth_destroy_plan(plan);
    const Values result = to.read(other_out.data());

    // All else is as it was.
    for (const auto* array : {&out, &other_out}) {
        if (in_place) from.write(x, input(in, *array));
        to.write(Values(to.places.size()), array->data());
    }
    EXPECT_TRUE(in.same_bits(other_in) && in.intact() && other_in.intact()) << "input";
    EXPECT_TRUE(out.same_bits(other_out) && out.intact() && other_out.intact()) << "output";
    return result;
}
Values run(const Case& c, const Values& x, unsigned flags = 0)
{
    const bool known = !c.batch.in_place || c.batch.howmany == 1;  // batches within one array are planned before there is one
    return run(
        c, x, [&](void* in, void* out) { return plan(c, known ? in : nullptr, known ? out : nullptr, flags); },
        [](arx_ffth_plan plan, void* in, void* out) { run_beside_another(*reinterpret_cast<VFFT::FftPlan*>(plan), in, out); });
}

// The input of all members, one after the other. Each has a size of its own.
Values signals(const Case& c, const std::vector<double>& amplitudes, Signal kind = noise)
{
    Values all;
    for (int b = 0; b < c.batch.howmany; ++b)
        std::ranges::copy(signal(c, amplitudes[b % amplitudes.size()] * (1 - b % 97 / 200.0), kind), std::back_inserter(all));
    return all;
}

// Members that are NaN must not spoil the others.
void expect_transforms(const Case& c, const Values& x, const Values& y)
{
    const std::size_t size = x.size() / c.batch.howmany;
    for (int b = 0; b < c.batch.howmany; ++b) {
        const Values expected = transform(c, Values(&x[b * size], &x[b * size] + size));
        if (std::isnan(expected[0].real())) continue;
        ASSERT_LE(error(&y[b * expected.size()], expected), std::ranges::any_of(c.batch.n, has_large_prime_factor) ? 0.003 : 0.0015)
            << c << ", transform " << b;
    }
}

void check(const Case& given, const std::vector<double>& amplitudes = {1}, Signal kind = noise, unsigned flags = 0)
{
    SCOPED_TRACE(testing::Message() << "amplitude " << amplitudes[0] << ", signal " << kind << ", flags " << flags);
    const Case c = complete(given);
    const Values x = signals(c, amplitudes, kind);
    expect_transforms(c, x, run(c, x, flags));
}

// The functions for dense data of one kind.
template <class In, class Out> struct DenseForms {
    Kind kind;
    arx_ffth_plan (*plan)(int rank, const int* n, In*, Out*, unsigned flags);
    arx_ffth_plan (*plan_1d)(int n, In*, Out*, unsigned flags);
    arx_ffth_plan (*plan_2d)(int n0, int n1, In*, Out*, unsigned flags);
    void (*execute)(arx_ffth_plan, In*, Out*);

    void check(const Shape& n, bool by_rank) const
    {
        const Case c = complete({kind, {n, 1}});
        const Values x = signal(c, 1);
        const auto make_plan = [&](void* input, void* output) {
            In* const in = static_cast<In*>(input);
            Out* const out = static_cast<Out*>(output);
            return by_rank         ? plan(n.size(), n.data(), in, out, 0)
                   : n.size() == 1 ? plan_1d(n[0], in, out, 0)
                                   : plan_2d(n[0], n[1], in, out, 0);
        };
        const auto run_on = [&](arx_ffth_plan plan, void* in, void* out) { execute(plan, static_cast<In*>(in), static_cast<Out*>(out)); };
        EXPECT_TRUE(run(c, x, make_plan, run_on) == run(c, x)) << c << ", by rank: " << by_rank;
    }
};

}  // namespace

TEST(Scaled, AreRightForLargeAndSmallNumbers)
{
    kit::on_smallest_stack([] {
        for (const Kind kind : kinds)
            for (const int n : {1, 2, 3, 7, 16, 22, 60, 64, 82, 121, 256, 1009, 1024, 4096}) {
                const Case c{kind, {{n}, 1}, n % 3 ? -1 : 1};
                for (const double amplitude : {1e-6, 1e-4, 1.0, 6e4})
                    for (const Signal signal : {noise, tone, constant}) check(c, {amplitude}, signal);
                for (const Signal signal : {growing, shrinking, first, last}) check(c, {6e4}, signal);
            }
    });
}

// A power of two changes no digit: where the range of halves is enough, the ordinary transform gives the same bits.
TEST(Scaled, AgreeWithOrdinaryTransforms)
{
    for (const int howmany : {1, 16})
        for (const int n : {2, 7, 16, 32, 60, 64, 82, 256, 1000, 1024, 4096}) {
            const Case c{c2c, {{n}, howmany, columns({n}, howmany), columns({n}, howmany)}};
            Values x = signals(c, {1, 5, 16}), scaled = run(c, x);
            for (Value& value : x) value /= 8;
            for (Value& value : scaled) value /= 8;
            const Values plain = run<fft::Half>(c.from(), c.to(), x, false, [&](auto in, auto out) {
                return c.batch.plan(arx_ffth_plan_many_dft, fft::Half::complex(in), fft::Half::complex(out), c.sign, 0);
            });
            EXPECT_TRUE(plain == scaled) << c;
        }
}

TEST(Scaled, TransformEveryLayout)
{
    for (const Kind kind : kinds) {
        const auto check_sides = [&](const Shape& n, int howmany, const std::function<Side(Shape)>& in,
                                     const std::function<Side(Shape)>& out, unsigned flags = 0) {
            const Case c{kind, {n, howmany}};
            check({kind, {n, howmany, in(c.in_shape()), out(c.out_shape())}, howmany % 2 ? -1 : 1}, {6e4, 1e-4, NAN, 0, 1}, noise, flags);
        };
        const auto dense = [](const Shape& n) { return rows(n); };
        const auto strided = [](const Shape& n) { return rows(n, 2, 3); };
        const auto embedded = [](Shape n) {
            for (int& length : n) length += 3;
            return rows(n);
        };
        const auto neighbours = [](int howmany, int gap) { return [=](const Shape& n) { return columns(n, howmany, 1, gap); }; };
        for (const auto& [n, howmany] : std::vector<std::pair<Shape, int>>{
                 {{12, 10}, 1}, {{32, 32}, 3}, {{5, 6, 7}, 2}, {{60}, 16}, {{64}, 5}, {{41}, 5}, {{2}, 3}, {{1}, 3}, {{1, 9}, 2}}) {
            check_sides(n, howmany, dense, dense);
            check_sides(n, howmany, strided, dense);
            check_sides(n, howmany, embedded, embedded);
            check_sides(n, howmany, neighbours(howmany, 0), neighbours(howmany, 0));
            check_sides(n, howmany, neighbours(howmany, 3), neighbours(howmany, 1));
            check_sides(n, howmany, dense, neighbours(howmany, 0));
            check_sides(n, howmany, neighbours(howmany, 0), strided);
            check_sides(n, howmany, embedded, dense, ARX_FFT_MEASURE);
        }
        for (const auto& [n, howmany] : {std::pair(60, 662), {1000, 43}, {1000, 40}}) {  // in blocks, the last of which may take a few more
            check_sides({n}, howmany, dense, dense);
            check_sides({n}, howmany, neighbours(howmany, 1), neighbours(howmany, 0));
        }
    }
    check({c2c, {{40, 50, 60}, 1, rows({40, 50, 60}), rows({40, 52, 62})}});  // which takes a large copy
}

// Several threads cut a batch in other places than the cache does.
TEST(Scaled, DontDependOnThreads)
{
    const auto check_threads = [](const Case& given, const std::vector<double>& amplitudes, Signal kind = noise) {
        const Case c = complete(given);
        const Values x = signals(c, amplitudes, kind), alone = run(c, x);
        expect_transforms(c, x, alone);
        arx_ffth_plan_with_nthreads(c.batch.in_place ? 4 : 3);
        EXPECT_TRUE(run(c, x) == alone) << c;
        arx_ffth_plan_with_nthreads(1);
    };
    for (const Kind kind : kinds) {
        for (const auto& [n, howmany] : std::vector<std::pair<Shape, int>>{{{1000}, 1}, {{60}, 4}, {{100}, 200}, {{20}, 824}, {{418}, 107},
                 {{20, 30}, 1}, {{20, 30}, 3}, {{150, 160}, 1}, {{1, 20000}, 1}})
            for (const bool in_place : {false, true}) check_threads({kind, {n, howmany, {}, {}, in_place}}, {6e4, 1e-4});
        for (const Signal signal : {growing, shrinking}) check_threads({kind, {{150, 160}, 1}}, {6e4}, signal);
    }
    const Side neighbours = columns({32}, 640);
    check_threads({c2c, {{32}, 640, neighbours, neighbours, true}, 1}, {6e4, 1e-4, 1});
}

// Memory that is reserved takes no room where nothing is written.
TEST(Scaled, ReachBeyond32Bits)
{
    constexpr int far = 1 << 30;
    constexpr std::size_t bytes = std::size_t(9) * 4 * far + 4096;
    void* const memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    ASSERT_NE(memory, MAP_FAILED);
    for (const Kind kind : kinds)
        for (const Side& side : {rows({4}, 1, far), columns({4}, far)}) {
            const Case c{kind, {{4}, 3, side, side}};
            const Numbers from = c.from(), to = c.to();
            float* const out = static_cast<float*>(memory);
            __fp16* const in = reinterpret_cast<__fp16*>(out + to.room());
            const arx_ffth_plan made = plan(c, in, out);
            const Values x = signals(c, {1});
            from.write(x, in);
            arx_ffth_execute(made);
            arx_ffth_destroy_plan(made);
            expect_transforms(c, x, to.read(out));
        }
    munmap(memory, bytes);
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
            const Values y = run(complete({kind, {{int(in.size())}, 1}}), in);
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
        const Case c = complete({c2r, {{n}, 1}});
        Values x = signal(c, 1e-3);
        const Values expected = run(c, x);
        for (const double ignored : {0.0, 6e4}) {
            x[0] = {x[0].real(), ignored};
            if (n % 2 == 0) x[n / 2] = {x[n / 2].real(), ignored};
            EXPECT_EQ(run(c, x), expected);
        }
    }
    // All of the last bin of an odd length counts.
    Values bins(9 * 4);
    for (int b = 0; b < 9; ++b) bins[4 * b + 3] = {0, 6e4};
    const Values y = run({c2r, {{7}, 9, columns({4}, 9), columns({7}, 9)}}, bins);
    EXPECT_NEAR(y[8 * 7 + 1].real(), -12e4 * std::sin(2 * M_PI * 3 / 7), 100);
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

    // Threads share it, each for numbers of another size.
    const auto repeat = [&](float size) {
        auto in = x;
        auto out = expected, y = expected;
        for (__fp16& number : in) number *= size;
        for (float& number : out) number *= size;
        bool equal = true;
        for (int i = 0; i < 1000; ++i) {
            std::ranges::fill(y, 0.0f);
            arx_ffth_execute_dft_scale(plan, reinterpret_cast<arx_ffth_complex*>(in.data()), as_complex(y));
            equal &= y == out;
        }
        EXPECT_TRUE(equal);
    };
    std::thread another(repeat, 1 / 1024.0f);
    repeat(1);
    another.join();
    arx_ffth_destroy_plan(plan);
}

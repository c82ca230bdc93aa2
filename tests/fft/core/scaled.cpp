// Scaled transforms: right for halves of any size, in every layout.
#include <algorithm>
#include <thread>

#include "fft/core/plan.hpp"
#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

constexpr Kind kinds[] = {c2c, r2c, c2r};
using Shape = std::vector<int>;

// ---- Data and reference ----

// The bin whose frequency has the other sign along every dimension.
std::size_t mirror_bin(std::size_t i, const Shape& n)
{
    std::size_t mirror = 0, unit = 1;
    for (std::size_t d = n.size(); d-- > 0; i /= n[d], unit *= n[d]) mirror += (n[d] - i % n[d]) % n[d] * unit;
    return mirror;
}

// All bins of a real signal from the half that is stored. At 0 and n/2 of a row that holds both a bin and its mirror: the first one counts.
Values whole_spectrum(const Values& bins, const Shape& n)
{
    const std::size_t row = n.back(), half_row = row / 2 + 1;
    Values all(count(n));
    for (std::size_t i = 0; i < all.size(); ++i) {
        const std::size_t mirror = mirror_bin(i, n), k = i % row;
        const bool holds_both = 2 * k % row == 0, mirrored = k >= half_row || (holds_both && mirror < i);
        const std::size_t from = mirrored ? mirror : i;
        const Value bin = bins[from / row * half_row + from % row];
        all[i] = mirrored ? std::conj(bin) : bin;
        if (mirror == i) all[i] = bin.real();
    }
    return all;
}

// One transform, by definition.
Values transform(const Batch& batch, const Values& x)
{
    const Shape& n = batch.n;
    if (batch.kind == c2c) return dft(x, n, batch.sign);
    if (batch.kind == r2c) return half_spectrum(dft(x, n, -1), n.back());
    Values y = dft(whole_spectrum(x, n), n, 1);
    for (Value& value : y) value = value.real();
    return y;
}

enum Signal { noise, tone, constant, growing, shrinking, first, last };

// Number i of a signal of this size, up to 1.
Value number(Signal signal, std::size_t i, std::size_t size, Value noise)
{
    constexpr double powers = 30;  // of two, between the ends of a signal that grows or shrinks
    switch (signal) {
        case tone:
            return std::polar(1.0, 2 * M_PI * 3 * double(i) / double(size));
        case constant:
            return 1;
        case growing:
            return noise * std::exp2(powers * double(i + 1) / double(size) - powers);
        case shrinking:
            return noise * std::exp2(-powers * double(i) / double(size));
        case first:
            return i == 0 ? noise : 0;
        case last:
            return i == size - 1 ? noise : 0;
        default:
            return noise;
    }
}

// The input of one transform as halves that are not larger than this. What counts for nothing in half spectra is NaN.
Values some_input(const Batch& batch, double amplitude, Signal signal = noise)
{
    const auto as_half = [=](double value) { return double(__fp16(amplitude * value)); };
    Values x = some_values(count(input_shape(batch.kind, batch.n)));
    for (std::size_t i = 0; i < x.size(); ++i) {
        const Value value = number(signal, i, x.size(), x[i]);
        x[i] = {as_half(value.real()), batch.kind == r2c ? 0 : as_half(value.imag())};
    }
    if (batch.kind != c2r) return x;
    x = half_spectrum(whole_spectrum(x, batch.n), batch.n.back());
    for (std::size_t i = 0; i < x.size(); ++i)
        if (is_real_bin(batch.n, i)) x[i].imag(NAN);
    return x;
}

// The input of all members, one after the other. Each has a size of its own.
Values some_inputs(const Batch& batch, const std::vector<double>& amplitudes, Signal signal = noise)
{
    Values all;
    for (int b = 0; b < batch.howmany; ++b) {
        const double amplitude = amplitudes[b % amplitudes.size()] * (1 - b % 97 / 200.0);
        std::ranges::copy(some_input(batch, amplitude, signal), std::back_inserter(all));
    }
    return all;
}

void expect_transforms(const Batch& batch, const Values& x, const Values& y)
{
    const std::size_t size = x.size() / batch.howmany;
    Values expected;
    for (std::size_t first = 0; first < x.size(); first += size)
        std::ranges::copy(transform(batch, Values(&x[first], &x[first] + size)), std::back_inserter(expected));
    const double allowed = std::ranges::any_of(batch.n, has_large_prime_factor) ? 0.003 : 0.0015;
    EXPECT_LE(largest_error(y, expected, batch.howmany), allowed) << batch;
}

// ---- Running ----

arx_ffth_plan plan(const Batch& batch, __fp16* in, float* out, unsigned flags = 0)
{
    const auto spectrum = reinterpret_cast<arx_ffth_complex*>(in);
    const auto result = reinterpret_cast<arx_fftf_complex*>(out);
    if (batch.kind == c2c) return batch.plan_with(arx_ffth_plan_many_dft_scale, spectrum, result, batch.sign, flags);
    if (batch.kind == r2c) return batch.plan_with(arx_ffth_plan_many_dft_scale_r2c, in, result, flags);
    return batch.plan_with(arx_ffth_plan_many_dft_scale_c2r, spectrum, out, flags);
}

Values run(const Batch& batch, const Values& x, unsigned flags = 0)
{
    Layout layout = batch.layout();
    layout.known = !batch.in_place || batch.howmany == 1;  // batches within one array are planned before there is one
    return fft::run<Half, float>(
        layout, x, [&](__fp16* in, float* out) { return plan(batch, in, out, flags); },
        [](arx_ffth_plan plan, void* in, void* out) { run_beside_another(*reinterpret_cast<VFFT::FftPlan*>(plan), in, out); });
}

void check(const Batch& batch, const std::vector<double>& amplitudes = {1}, Signal signal = noise, unsigned flags = 0)
{
    SCOPED_TRACE(testing::Message() << "amplitude " << amplitudes[0] << ", signal " << signal << ", flags " << flags);
    const Values x = some_inputs(batch, amplitudes, signal);
    expect_transforms(batch, x, run(batch, x, flags));
}

// The functions for dense data of one kind.
template <class In, class Out> struct DenseForms {
    Kind kind;
    arx_ffth_plan (*plan)(int rank, const int* n, In*, Out*, unsigned flags);
    arx_ffth_plan (*plan_1d)(int n, In*, Out*, unsigned flags);
    arx_ffth_plan (*plan_2d)(int n0, int n1, In*, Out*, unsigned flags);
    void (*execute)(arx_ffth_plan, In*, Out*);

    void check() const
    {
        compare({60}, plan_1d, 60);
        compare({12, 10}, plan_2d, 12, 10);
        for (const Shape& n : {Shape{60}, Shape{12, 10}}) compare(n, plan, int(n.size()), n.data());
    }

private:
    // Plans with a short form, and with the one for batches.
    template <class ShortForm, class... Lengths> void compare(const Shape& n, ShortForm short_form, Lengths... lengths) const
    {
        const Batch batch = {.kind = kind, .n = n};
        const Values x = some_input(batch, 1);
        const auto as_input = [](__fp16* in) { return reinterpret_cast<In*>(in); };
        const auto as_output = [](float* out) { return reinterpret_cast<Out*>(out); };
        const Values result = fft::run<Half, float>(
            batch.layout(), x, [&](__fp16* in, float* out) { return short_form(lengths..., as_input(in), as_output(out), 0); },
            [&](arx_ffth_plan plan, __fp16* in, float* out) { execute(plan, as_input(in), as_output(out)); });
        EXPECT_TRUE(result == run(batch, x)) << batch;
    }
};

}  // namespace

TEST(Scaled, AreRightForLargeAndSmallNumbers)
{
    kit::on_smallest_stack([] {
        for (const Kind kind : kinds)
            for (const int n : {1, 2, 3, 7, 16, 22, 60, 64, 82, 121, 256, 1009, 1024, 4096}) {
                const Batch single = {.kind = kind, .n = {n}, .sign = n % 3 ? -1 : 1};
                for (const double amplitude : {1e-6, 1e-4, 1.0, 6e4})
                    for (const Signal signal : {noise, tone, constant}) check(single, {amplitude}, signal);
                for (const Signal signal : {growing, shrinking, first, last}) check(single, {6e4}, signal);
            }
    });
}

// A power of two changes no digit: where the range of halves is enough, the ordinary transform gives the same bits.
TEST(Scaled, AgreeWithOrdinaryTransforms)
{
    for (const int howmany : {1, 16})
        for (const int n : {2, 7, 16, 32, 60, 64, 82, 256, 1000, 1024, 4096}) {
            const Batch batch = {.n = {n}, .howmany = howmany, .in = {columns}, .out = {columns}};
            Values x = some_inputs(batch, {1, 5, 16}), scaled = run(batch, x);
            for (Value& value : x) value /= 8;
            for (Value& value : scaled) value /= 8;
            EXPECT_TRUE(fft::run<Half>(batch, x) == scaled) << batch;
        }
}

TEST(Scaled, TransformEveryLayout)
{
    const Side dense = {rows}, strided = {.step = 2, .gap = 3}, neighbours = {columns}, wide = {.order = columns, .gap = 3},
               narrow = {.order = columns, .gap = 1};
    const std::vector<double> amplitudes = {6e4, 1e-4, NAN, 0, 1};
    const auto embedded = [](Shape n) {
        for (int& length : n) length += 3;
        return Side{.embed = n};
    };
    for (const Kind kind : kinds) {
        for (const auto& [n, howmany] : std::vector<std::pair<Shape, int>>{
                 {{12, 10}, 1}, {{32, 32}, 3}, {{5, 6, 7}, 2}, {{60}, 16}, {{64}, 5}, {{41}, 5}, {{2}, 3}, {{1}, 3}, {{1, 9}, 2}}) {
            const Side in_larger = embedded(input_shape(kind, n)), out_larger = embedded(output_shape(kind, n));
            Batch batch = {.kind = kind, .n = n, .howmany = howmany, .sign = howmany % 2 ? -1 : 1};
            for (const auto& [in, out] : {std::pair(dense, dense), {strided, dense}, {in_larger, out_larger}, {neighbours, neighbours},
                     {wide, narrow}, {dense, neighbours}, {neighbours, strided}}) {
                batch.in = in, batch.out = out;
                check(batch, amplitudes);
            }
            batch.in = in_larger, batch.out = dense;
            check(batch, amplitudes, noise, ARX_FFT_MEASURE);
        }
        for (const auto& [n, howmany] : {std::pair(60, 662), {1000, 43}, {1000, 40}}) {  // in blocks, the last of which may take a few more
            check({.kind = kind, .n = {n}, .howmany = howmany}, amplitudes);
            check({.kind = kind, .n = {n}, .howmany = howmany, .in = narrow, .out = neighbours}, amplitudes);
        }
    }
    check({.n = {40, 50, 60}, .out = {.embed = {40, 52, 62}}});  // which takes a large copy
}

// Several threads cut a batch in other places than the cache does.
TEST(Scaled, DontDependOnThreads)
{
    const auto check_threads = [](const Batch& batch, const std::vector<double>& amplitudes, Signal signal = noise) {
        const Values x = some_inputs(batch, amplitudes, signal), alone = run(batch, x);
        expect_transforms(batch, x, alone);
        arx_ffth_plan_with_nthreads(batch.in_place ? 4 : 3);
        EXPECT_TRUE(run(batch, x) == alone) << batch;
        arx_ffth_plan_with_nthreads(1);
    };
    for (const Kind kind : kinds) {
        for (const auto& [n, howmany] : std::vector<std::pair<Shape, int>>{{{1000}, 1}, {{60}, 4}, {{100}, 200}, {{20}, 824}, {{418}, 107},
                 {{20, 30}, 1}, {{20, 30}, 3}, {{150, 160}, 1}, {{1, 20000}, 1}}) {
            check_threads({.kind = kind, .n = n, .howmany = howmany}, {6e4, 1e-4});
            check_threads(padded_in_place(kind, n, howmany), {6e4, 1e-4});
        }
        for (const Signal signal : {growing, shrinking}) check_threads({.kind = kind, .n = {150, 160}}, {6e4}, signal);
    }
    check_threads({.n = {32}, .howmany = 640, .in = {columns}, .out = {columns}, .in_place = true, .sign = 1}, {6e4, 1e-4, 1});
}

TEST(Scaled, ReachBeyond32Bits)
{
    constexpr int far = 1 << 30;
    const kit::AddressRange range(std::size_t(9) * sizeof(float) * far + 4096);
    if (!range.start) GTEST_SKIP() << "the system gives a program too few addresses";
    for (const Kind kind : kinds)
        for (const Order order : {rows, columns}) {
            const Side side = {.order = order, .gap = far};
            const Batch batch = {.kind = kind, .n = {4}, .howmany = 3, .in = side, .out = side};
            const Values x = some_inputs(batch, {1});
            expect_transforms(
                batch, x, run_within<Half, float>(range, batch.layout(), x, [&](auto in, auto out) { return plan(batch, in, out); }));
        }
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
            const Values y = run({.kind = kind, .n = {int(in.size())}}, in);
            for (std::size_t i = 0; i < out.size(); ++i) {
                EXPECT_TRUE(y[i].real() == out[i].real() || (std::isnan(out[i].real()) && std::isnan(y[i].real()))) << y[i];
                EXPECT_EQ(y[i].imag(), kind == c2c ? out[i].imag() : 0);
            }
        }
}

// The imaginary parts of bins 0 and n/2 count for nothing, so they must not choose the range either. In that of the others they overflow.
TEST(Scaled, IgnoreWhatHalfSpectraDontNeed)
{
    for (const int n : {64, 1000, 7}) {
        const Batch single = {.kind = c2r, .n = {n}};
        const auto transform_with = [&](double ignored) {
            Values x = some_input(single, 1e-3);
            for (std::size_t i = 0; i < x.size(); ++i)
                if (is_real_bin(single.n, i)) x[i].imag(ignored);
            std::vector<__fp16> in(2 * x.size());
            std::vector<float> out(n);
            const arx_ffth_plan made = plan(single, in.data(), out.data());
            single.layout().from.write(x, in.data());
            arx_ffth_execute(made);
            arx_ffth_destroy_plan(made);
            return out;
        };
        const std::vector<float> expected = transform_with(0);
        for (const double ignored : {6e4, double(NAN)}) EXPECT_EQ(transform_with(ignored), expected) << "n " << n;
    }
}

TEST(Scaled, TakeAllOfTheLastBinOfOddLengths)
{
    constexpr int n = 7, howmany = 9, bins = n / 2 + 1;
    Values x(bins * howmany);
    for (int b = 0; b < howmany; ++b) x[b * bins + bins - 1] = {0, 6e4};
    const Values y = run({.kind = c2r, .n = {n}, .howmany = howmany, .in = {columns}, .out = {columns}}, x);
    for (int b = 0; b < howmany; ++b) EXPECT_NEAR(y[b * n + 1].real(), -12e4 * std::sin(2 * M_PI * (bins - 1) / n), 100);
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
    DenseForms<__fp16, arx_fftf_complex>{.kind = r2c,
        .plan = arx_ffth_plan_dft_scale_r2c,
        .plan_1d = arx_ffth_plan_dft_scale_r2c_1d,
        .plan_2d = arx_ffth_plan_dft_scale_r2c_2d,
        .execute = arx_ffth_execute_dft_scale_r2c}
        .check();
    DenseForms<arx_ffth_complex, float>{.kind = c2r,
        .plan = arx_ffth_plan_dft_scale_c2r,
        .plan_1d = arx_ffth_plan_dft_scale_c2r_1d,
        .plan_2d = arx_ffth_plan_dft_scale_c2r_2d,
        .execute = arx_ffth_execute_dft_scale_c2r}
        .check();
}

// Plans for arrays that aren't known yet, for one array as well as for two.
TEST(Scaled, TakeArraysAtExecution)
{
    const Batch single = {.n = {100}, .sign = 1};
    const Values x = some_input(single, 1), expected = run(single, x);
    for (const bool in_place : {false, true}) {
        Layout layout = single.layout();
        layout.in_place = in_place, layout.known = false;
        const Values result = fft::run<Half, float>(
            layout, x,
            [](__fp16* in, float* out) { return arx_ffth_plan_dft_scale_1d(100, Half::complex(in), Single::complex(out), 1, 0); },
            [](arx_ffth_plan plan, __fp16* in, float* out) {
                arx_ffth_execute_dft_scale(plan, Half::complex(in), Single::complex(out));
                arx_ffth_execute_dft_scale(plan, nullptr, Single::complex(out));  // does nothing, as does the next one
                arx_ffth_execute_dft_scale(nullptr, Half::complex(in), Single::complex(out));
            });
        EXPECT_EQ(result, expected) << "in place " << in_place;
    }
}

// Each thread has numbers of another size.
TEST(Scaled, ServeSeveralThreadsAtOnce)
{
    constexpr int n = 100;
    const arx_ffth_plan plan = arx_ffth_plan_dft_scale_1d(n, nullptr, nullptr, 1, 0);
    ASSERT_TRUE(plan);
    const auto transform = [=](float size) {
        std::vector<__fp16> x(2 * n);
        std::vector<float> y(2 * n);
        for (int i = 0; i < 2 * n; ++i) x[i] = __fp16(size * float(i % 7 - 3));
        arx_ffth_execute_dft_scale(plan, Half::complex(x.data()), Single::complex(y.data()));
        return y;
    };
    const auto repeat = [=](float size, const std::vector<float>& expected) {
        int different = 0;
        for (int i = 0; i < 1000; ++i) different += transform(size) != expected;
        EXPECT_EQ(different, 0) << "size " << size;
    };
    constexpr float small = 1 / 1024.0f;
    const std::vector<float> of_ones = transform(1), of_small_ones = transform(small);
    std::thread another(repeat, small, of_small_ones);
    repeat(1, of_ones);
    another.join();
    arx_ffth_destroy_plan(plan);
}

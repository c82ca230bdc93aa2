// The direct codelets of real transforms against the defining sums, in every layout. Compiled once per precision.
#include "fft/codelets/real/real_codelets.hpp"

#include <algorithm>
#include <cmath>

#include "fft/core/plan.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;

namespace {

constexpr double accuracy = by_precision(1e-15, 5e-7, 2e-3);
constexpr double unwritten = 77;  // half precision holds it exactly

struct Batch {
    int n, count;
    const char* name;
    RealLayout layout;
    i64 samples, bins;  // reals from one member to the next

    std::size_t sample(int t, int j) const { return t * samples + j * layout.sample; }
    std::size_t re(int t, int k) const { return t * bins + 2 * k * layout.bin; }
    std::size_t im(int t, int k) const { return re(t, k) + 1; }
    bool is_complex(int k) const { return k > 0 && 2 * k < n; }
    std::size_t all_samples() const { return count ? sample(count - 1, n - 1) + 1 : 0; }
    std::size_t all_bins() const { return count ? im(count - 1, n / 2) + 1 : 0; }
};

std::vector<Batch> make_batches(int n, int count)
{
    const i64 bins = n / 2 + 1;
    return {
        {.n = n, .count = count, .name = "contiguous", .layout = {1, 1}, .samples = n + 1, .bins = 2 * bins + 1},
        {.n = n, .count = count, .name = "strided", .layout = {3, 2}, .samples = 3 * n, .bins = 2 * 2 * bins},
        {.n = n, .count = count, .name = "columns", .layout = {count, count}, .samples = 1, .bins = 2},
    };
}

template <class Check> void for_all_batches(Check check)
{
    for (const int n :
        {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 30, 32, 64, 128})
        for (const int count : {0, 1, 3, 4, 9})
            for (const Batch& batch : make_batches(n, count)) {
                SCOPED_TRACE(testing::Message() << batch.name << " n " << n << " count " << count);
                check(batch);
            }
}

// Whole numbers as samples, and between them nothing that may be used.
kit::Guarded<Real> some_samples(const Batch& b, int limit)
{
    kit::Guarded<Real> x(b.all_samples(), Real(NAN));
    kit::Integers numbers(b.n, limit);
    for (int t = 0; t < b.count; ++t)
        for (int j = 0; j < b.n; ++j) numbers.draw(x[b.sample(t, j)]);
    return x;
}

struct Sum {
    double re = 0, im = 0;
};

Sum spectrum(const Real* x, const Batch& b, int t, int k)
{
    Sum sum;
    for (int j = 0; j < b.n; ++j) {
        const double angle = 2 * M_PI * (j * k % b.n) / b.n, value = x[b.sample(t, j)];
        sum.re += value * std::cos(angle), sum.im -= value * std::sin(angle);
    }
    return sum;
}

TEST(RealCodelets, MakeHalfASpectrumOfSamples)
{
    for_all_batches([](const Batch& b) {
        const kit::Guarded<Real> x = some_samples(b, 4);
        kit::Guarded<Real> bins(b.all_bins(), Real(unwritten));
        find_real_codelet(b.n, -1, b.layout)(x, bins, b.layout, b.count, b.samples, b.bins);

        std::vector<double> expected(bins.size(), unwritten);
        for (int t = 0; t < b.count; ++t)
            for (int k = 0; k <= b.n / 2; ++k) {
                const Sum sum = spectrum(x, b, t, k);
                expected[b.re(t, k)] = sum.re;
                expected[b.im(t, k)] = b.is_complex(k) ? sum.im : 0;
            }
        for (std::size_t i = 0; i < expected.size(); ++i) ASSERT_NEAR(bins[i], expected[i], 4 * b.n * accuracy) << "at " << i;
        EXPECT_TRUE(bins.intact());
    });
}

TEST(RealCodelets, MakeSamplesOfTheSpectrumAndIgnoreWhatIsNotThere)
{
    for_all_batches([](const Batch& b) {
        const kit::Guarded<Real> x = some_samples(b, 1);
        kit::Guarded<Real> bins(b.all_bins(), Real(NAN)), back(b.all_samples(), Real(unwritten));
        for (int t = 0; t < b.count; ++t)
            for (int k = 0; k <= b.n / 2; ++k) {
                const Sum sum = spectrum(x, b, t, k);
                bins[b.re(t, k)] = Real(sum.re);
                if (b.is_complex(k)) bins[b.im(t, k)] = Real(sum.im);
            }
        find_real_codelet(b.n, 1, b.layout)(bins, back, b.layout, b.count, b.bins, b.samples);

        std::vector<double> expected(back.size(), unwritten);
        for (int t = 0; t < b.count; ++t)
            for (int j = 0; j < b.n; ++j) expected[b.sample(t, j)] = b.n * double(x[b.sample(t, j)]);
        for (std::size_t i = 0; i < expected.size(); ++i) ASSERT_NEAR(back[i], expected[i], 4 * b.n * accuracy) << "at " << i;
        EXPECT_TRUE(back.intact());
    });
}

TEST(RealCodelets, WorkInPlaceBitForBit)
{
    for_all_batches([](const Batch& b) {
        if (!b.layout.is_contiguous()) return;
        for (const int sign : {-1, 1}) {
            const RealCodelet codelet = find_real_codelet(b.n, sign, b.layout);
            kit::Guarded<Real> in(b.all_bins()), out(b.all_bins());
            kit::Integers(b.n).fill(in);
            out = in;
            codelet(in, out, b.layout, b.count, b.bins, b.bins);
            codelet(in, in, b.layout, b.count, b.bins, b.bins);
            EXPECT_TRUE(in.same_bits(out)) << "sign " << sign;
        }
    });
}

TEST(RealCodelets, WorkAloneInPlaceBitForBit)
{
    const FftPlan plan;
    for (int n = 2; n <= 128; n += 2)
        for (const int sign : {-1, 1}) {
            const SingleRealCodelet codelet = find_single_real_codelet(n, sign);
            if (!codelet) continue;
            kit::Guarded<Real> in(n + 2), out(sign == -1 ? n + 2 : n);
            kit::Integers(n).fill(in);
            codelet(plan, in.data(), out.data());
            codelet(plan, in.data(), in.data());
            EXPECT_TRUE(std::equal(out.begin(), out.end(), in.begin())) << "n " << n << " sign " << sign;
            EXPECT_TRUE(in.intact() && out.intact());
        }
}

TEST(RealCodelets, ExistForTheirLengthsOnly)
{
    for (const int n : {-2, 0, 3, 130}) EXPECT_FALSE(find_single_real_codelet(n, -1)) << n;
    for (const int n : {2, 4, 8, 12, 16, 32}) EXPECT_TRUE(find_single_real_codelet(n, 1)) << n;
    for (const int n : {-1, 0, 1, 29, 127, 129}) EXPECT_FALSE(find_real_codelet(n, -1, RealLayout{1, 1})) << n;
}

}  // namespace

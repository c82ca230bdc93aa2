// Transforms between reals against their defining sums, and enlarged images.
#include <array>

#include "tests/fft/core/run.hpp"

using namespace fft;

namespace {

template <class Precision> struct Reals : testing::Test {
};
TYPED_TEST_SUITE(Reals, Precisions);

template <class A> void check(const Batch& batch, const unsigned* kinds)
{
    SCOPED_TRACE(testing::Message() << "kind " << *kinds << " n " << batch);
    const Numbers from = reals(batch.n, batch.howmany, batch.in), to = reals(batch.n, batch.howmany, batch.out);
    const Values x = some_reals(from.places.size());
    const Values expected = along_each_dimension(x, batch.n, [&](const Values& line, std::size_t d) { return r2r(line, kinds[d]); });
    const Values result =
        run<A>(from, to, x, batch.in_place, [&](auto in, auto out) { return batch.plan(A::plan_many_r2r, in, out, kinds, 0); });
    EXPECT_LE(error(result, expected), 2 * A::accuracy * (1 + std::log2(count(batch.n))));
}

}  // namespace

TYPED_TEST(Reals, EveryKindAndLength)
{
    std::vector<int> lengths = {64, 83, 100, 101, 105, 128};
    for (int n = 1; n <= 41; ++n) lengths.push_back(n);
    for (unsigned kind = 0; kind < r2r_kinds; ++kind)
        for (const int n : lengths) {
            if (kind == ARX_FFT_REDFT00 && n == 1) continue;
            check<TypeParam>({{n}, 1, rows({n}), rows({n})}, &kind);
            check<TypeParam>({{n}, 1, rows({n}, 3), rows({n}, 2), true}, &kind);
            check<TypeParam>({{n}, 19, rows({n}, 2), rows({n}, 3)}, &kind);
            check<TypeParam>({{n}, 3, columns({n}, 3), rows({n}), true}, &kind);
            check<TypeParam>({{n}, 11, rows({n}, 1, 1), rows({n}, 1, 2)}, &kind);
            check<TypeParam>({{n}, 11, rows({n}, 1, 1), rows({n}, 1, 1), true}, &kind);
            check<TypeParam>({{n}, 19, rows({n}), columns({n}, 19, 1, 1)}, &kind);
            check<TypeParam>({{n}, 19, columns({n}, 19, 1, 1), columns({n}, 19, 1, 1), true}, &kind);
        }
}

// Convolutions of any length keep the digits of halves. An impulse at j gives the weights of sample j.
TEST(Halves, KeepTheirDigitsInLongPrimeLengths)
{
    constexpr int n = 524287, at = 3;
    constexpr unsigned kind = ARX_FFT_DHT;
    std::vector<__fp16> x(n);
    x[at] = 1;
    const auto plan = arx_ffth_plan_many_r2r(1, &n, 1, x.data(), nullptr, 1, 0, x.data(), nullptr, 1, 0, &kind, 0);
    ASSERT_TRUE(plan);
    arx_ffth_execute(plan);
    arx_ffth_destroy_plan(plan);
    Values result(n), expected(n);
    for (int k = 0; k < n; ++k) result[k] = double(x[k]), expected[k] = weight(kind, n, at, k);
    EXPECT_LE(error(result, expected), 2 * Half::accuracy);
}

TYPED_TEST(Reals, DimensionsAndColumns)
{
    const unsigned mixed[] = {ARX_FFT_REDFT10, ARX_FFT_RODFT11, ARX_FFT_R2HC};
    check<TypeParam>({{5, 6}, 1, rows({5, 6}), rows({5, 6})}, mixed);
    check<TypeParam>({{4, 3, 8}, 2, columns({4, 4, 9}, 2), rows({4, 3, 10})}, mixed);
    check<TypeParam>({{12}, 9, columns({12}, 9), rows({12})}, mixed);
    // Columns go together in blocks, of which the last one may be smaller or take a few columns more.
    for (const auto& [n, howmany] : {std::pair(12, 48), {50, 2}, {101, 3}, {399, 20}, {401, 33}})
        for (unsigned kind = 0; kind < r2r_kinds; ++kind) {
            const bool in_place = (n + kind) % 2;
            check<TypeParam>({{n}, howmany, columns({n}, howmany, 1, 5), columns({n}, howmany, 1, in_place ? 5 : 2), in_place}, &kind);
        }
}

// Members of a batch share vectors, but neither what is wrong with one of them nor what else is in the batch changes another.
TYPED_TEST(Reals, ShortOnesAreIndependent)
{
    using A = TypeParam;
    using Real = typename A::Real;
    constexpr int howmany = 11, bad = 5;
    const auto run = [](int n, unsigned kind, int first, int count, bool in_rows, const kit::Guarded<Real>& in) {
        const int stride = in_rows ? 1 : howmany, distance = in_rows ? n : 1;
        kit::Guarded<Real> out(in.size());
        Real *const from = in + first * distance, *const to = out + first * distance;
        const auto plan = A::plan_many_r2r(1, &n, count, from, nullptr, stride, distance, to, nullptr, stride, distance, &kind, 0);
        A::execute(plan);
        A::destroy_plan(plan);
        return out;
    };
    for (unsigned kind = 0; kind < r2r_kinds; ++kind)
        for (const int n : {2, 3, 7, 12, 15, 18, 30, 32})
            for (const bool in_rows : {true, false}) {
                if ((kind == ARX_FFT_RODFT00 || kind == ARX_FFT_REDFT00) && n > 17) continue;  // they have no codelets
                SCOPED_TRACE(testing::Message() << "kind " << kind << " n " << n << (in_rows ? " rows" : " columns"));
                kit::Guarded<Real> in(n * howmany);
                kit::Integers(n, 64).fill(in);
                const auto all = run(n, kind, 0, howmany, in_rows, in), one = run(n, kind, 0, 1, in_rows, in),
                           others = run(n, kind, 1, howmany - 1, in_rows, in);
                for (int j = 0; j < n; ++j) in[in_rows ? bad * n + j : j * howmany + bad] = Real(NAN);
                const auto with_bad = run(n, kind, 0, howmany, in_rows, in);
                for (int i = 0; i < n * howmany; ++i) {
                    const int member = in_rows ? i / n : i % howmany;
                    if (member > 0 || n <= 15) {  // a longer one goes another way alone
                        ASSERT_EQ(all[i], (member > 0 ? others : one)[i]) << "at " << i;
                    }
                    if (member != bad) { ASSERT_EQ(all[i], with_bad[i]) << "at " << i; }
                }
            }
}

TYPED_TEST(Reals, RefuseWhatHasNoTransform)
{
    using A = TypeParam;
    typename A::Real x[4] = {};
    const int n[] = {1, 4};
    const unsigned first_cosine = ARX_FFT_REDFT00, unknown = r2r_kinds;
    EXPECT_FALSE(A::plan_many_r2r(1, n, 1, x, nullptr, 1, 0, x, nullptr, 1, 0, &first_cosine, 0));
    EXPECT_FALSE(A::plan_many_r2r(1, n + 1, 1, x, nullptr, 1, 0, x, nullptr, 1, 0, &unknown, 0));
    EXPECT_FALSE(A::plan_many_r2r(1, n + 1, 1, x, nullptr, 1, 0, x, nullptr, 1, 0, nullptr, 0));
}

// The spectrum of the image by definition, summed up where the new pixels lie. The last frequency of an even length stands for both signs.
TYPED_TEST(Reals, ImagesGrow)
{
    using A = TypeParam;
    for (const auto& [n0, n1, m0, m1] : std::vector<std::array<int, 4>>{
             {4, 6, 4, 6}, {3, 5, 7, 10}, {6, 8, 12, 16}, {1, 1, 3, 2}, {2, 2, 5, 7}, {7, 5, 9, 10}, {4, 4, 9, 4}, {3, 4, 64, 4}})
        for (const double shift : {0.0, 0.3}) {
            SCOPED_TRACE(testing::Message() << n0 << " x " << n1 << " to " << m0 << " x " << m1 << " shift " << shift);
            const unsigned flags = shift ? ARX_FFT_MEASURE : 0;
            const Values x = some_reals(n0 * n1);
            const std::vector<int> small = {n0, n1}, large = {m0, m1};
            const Values result = run<A>(reals(small, 1, rows(small)), reals(large, 1, rows(large)), x, false,
                [&](auto in, auto out) { return A::plan_upsampling_2d(n0, n1, m0, m1, in, out, flags, shift, -shift / 2); });

            const Values spectrum = dft(x, small, -1);
            Values expected(m0 * m1);
            for (int k = 0; k < n0; ++k)
                for (int j = 0; j <= n1 / 2; ++j) {
                    const Value bin = spectrum[k * n1 + j] * (j == 0 || 2 * j == n1 ? 1.0 : 2.0) / (double(m0) * m1);
                    for (int i = 0; i < m0 * m1; ++i) {
                        const double y = 2 * M_PI * (i / m1 + shift) / m0, x = 2 * M_PI * (i % m1 - shift / 2) / m1;
                        const Value turn = 2 * k == n0 ? std::cos(k * y) : std::polar(1.0, (2 * k > n0 ? k - n0 : k) * y);
                        expected[i] += (bin * turn * std::polar(1.0, j * x)).real();
                    }
                }
            EXPECT_LE(error(result, expected), 4 * A::accuracy * (1 + std::log2(m0 * m1)));
        }
    typename A::Real pixels[4] = {};
    EXPECT_FALSE(A::plan_upsampling_2d(2, 1, 1, 1, pixels, pixels, 0, 0, 0));
    EXPECT_FALSE(A::plan_upsampling_2d(1, 2, 1, 1, pixels, pixels, 0, 0, 0));
}

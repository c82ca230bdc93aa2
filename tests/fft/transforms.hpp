// What tests of transforms share: the three interfaces by element type, data, and a plain reference.
#pragma once
#include <cmath>
#include <complex>
#include <map>
#include <vector>

#include "include/vfft.h"
#include "tests/kit/kit.hpp"

namespace fft {

using Value = std::complex<double>;
using Values = std::vector<Value>;

// The interface in each precision, with plain names: fft::Single::plan_dft_1d is arx_fftf_plan_dft_1d.
#define FFT_PRECISION(NAME, PREFIX, REAL, ACCURACY)                                                  \
    struct NAME {                                                                                    \
        using Real = REAL;                                                                           \
        using Complex = PREFIX##complex;                                                             \
        using Plan = PREFIX##plan;                                                                   \
        static constexpr double accuracy = ACCURACY; /* relative error of a transform of length 2 */ \
        static constexpr auto plan_dft_1d = PREFIX##plan_dft_1d;                                     \
        static constexpr auto plan_many_dft = PREFIX##plan_many_dft;                                 \
        static constexpr auto plan_many_dft_r2c = PREFIX##plan_many_dft_r2c;                         \
        static constexpr auto plan_many_dft_c2r = PREFIX##plan_many_dft_c2r;                         \
        static constexpr auto plan_many_r2r = PREFIX##plan_many_r2r;                                 \
        static constexpr auto plan_upsampling_2d = PREFIX##plan_upsampling_2d;                       \
        static constexpr auto plan_guru_dft = PREFIX##plan_guru_dft;                                 \
        static constexpr auto plan_guru_r2r = PREFIX##plan_guru_r2r;                                 \
        static constexpr auto plan_guru64_dft = PREFIX##plan_guru64_dft;                             \
        static constexpr auto plan_guru64_dft_r2c = PREFIX##plan_guru64_dft_r2c;                     \
        static constexpr auto plan_guru64_dft_c2r = PREFIX##plan_guru64_dft_c2r;                     \
        static constexpr auto plan_guru64_r2r = PREFIX##plan_guru64_r2r;                             \
        static constexpr auto plan_guru64_split_dft = PREFIX##plan_guru64_split_dft;                 \
        static constexpr auto plan_guru64_split_dft_r2c = PREFIX##plan_guru64_split_dft_r2c;         \
        static constexpr auto plan_guru64_split_dft_c2r = PREFIX##plan_guru64_split_dft_c2r;         \
        static constexpr auto execute = PREFIX##execute;                                             \
        static constexpr auto execute_split_dft = PREFIX##execute_split_dft;                         \
        static constexpr auto execute_split_dft_r2c = PREFIX##execute_split_dft_r2c;                 \
        static constexpr auto execute_split_dft_c2r = PREFIX##execute_split_dft_c2r;                 \
        static constexpr auto execute_dft = PREFIX##execute_dft;                                     \
        static constexpr auto destroy_plan = PREFIX##destroy_plan;                                   \
        static constexpr auto plan_with_nthreads = PREFIX##plan_with_nthreads;                       \
        static constexpr auto set_timelimit = PREFIX##set_timelimit;                                 \
        static constexpr auto cleanup = PREFIX##cleanup;                                             \
        static Complex* complex(Real* pairs) { return reinterpret_cast<Complex*>(pairs); }           \
    };
FFT_PRECISION(Double, arx_fft_, double, 1e-15)
FFT_PRECISION(Single, arx_fftf_, float, 5e-7)
FFT_PRECISION(Half, arx_ffth_, __fp16, 2e-3)
#undef FFT_PRECISION
using Precisions = testing::Types<Double, Single, Half>;

template <class Precision> constexpr int most_dimensions = std::is_same_v<Precision, Double> ? 4 : 3;

// Numbers between -1 and 1 that every precision can hold.
inline Values some_values(std::size_t count)
{
    Values values(count);
    kit::Integers integers(count, 64);
    integers.fill(values);
    for (Value& value : values) value /= 64;
    return values;
}

// exp(sign * 2 pi i k / n) for k < n.
inline const Values& roots(std::size_t n, int sign)
{
    static std::map<std::pair<std::size_t, int>, Values> known;
    Values& root = known[{n, sign}];
    for (std::size_t k = root.size(); k < n; ++k)
        root.push_back(2 * k > n ? std::conj(root[n - k]) : std::polar(1.0, sign * 2 * M_PI * double(k) / double(n)));
    return root;
}

// A product without the questions after infinities that C++ asks.
inline Value times(Value a, Value b) { return {a.real() * b.real() - a.imag() * b.imag(), a.real() * b.imag() + a.imag() * b.real()}; }

// The transform by its definition, taken apart along the prime factors of the length.
inline Values dft(const Values& x, int sign)
{
    const std::size_t n = x.size();
    if (n == 1) return x;
    std::size_t p = 2;
    while (n % p) ++p;
    const std::size_t m = n / p;
    const Values& root = roots(n, sign);
    Values part(m), result(n);
    for (std::size_t i = 0; i < p; ++i) {
        for (std::size_t q = 0; q < m; ++q) part[q] = x[q * p + i];
        if (m > 1) part = dft(part, sign);
        for (std::size_t k = 0, turn = 0; k < n; ++k, turn = (turn + i) % n)
            result[k] += turn == 0 ? part[k % m] : times(part[k % m], root[turn]);
    }
    return result;
}

// Replaces every line along every dimension by transform(line, dimension). The last dimension is the innermost one.
template <class Transform> Values along_each_dimension(Values x, const std::vector<int>& n, Transform transform)
{
    std::size_t inner = 1;
    for (std::size_t d = n.size(); d-- > 0; inner *= n[d])
        for (std::size_t i = 0; i < x.size(); ++i) {
            if (i / inner % n[d]) continue;
            Values line(n[d]);
            for (int k = 0; k < n[d]; ++k) line[k] = x[i + k * inner];
            line = transform(line, d);
            for (int k = 0; k < n[d]; ++k) x[i + k * inner] = line[k];
        }
    return x;
}
inline Values dft(Values x, const std::vector<int>& n, int sign)
{
    return along_each_dimension(std::move(x), n, [&](const Values& line, std::size_t) { return dft(line, sign); });
}

// Of each row of a spectrum the bins that are stored for real data.
inline Values half_spectrum(const Values& all, std::size_t row)
{
    Values bins;
    for (std::size_t i = 0; i < all.size(); ++i)
        if (i % row <= row / 2) bins.push_back(all[i]);
    return bins;
}

constexpr unsigned r2r_kinds = ARX_FFT_RODFT11 + 1;

// What sample j adds to result k of a transform of length n.
inline double weight(unsigned kind, int n, int j, int k)
{
    const auto part = [](int turns, int whole) { return 2 * M_PI * (turns % whole) / whole; };
    const double sign = k % 2 ? -1 : 1, wave = part(j * k, n);
    const int odd_j = 2 * j + 1, odd_k = 2 * k + 1;
    switch (kind) {
        case ARX_FFT_R2HC:
            return 2 * k <= n ? std::cos(wave) : std::sin(wave);  // the angle of bin n-k is that of bin k backwards
        case ARX_FFT_HC2R:  // of real data, bin j also stands for bin n-j, unless that is the same one
            if (j == 0) return 1;
            if (2 * j == n) return sign;
            return 2 * (2 * j < n ? std::cos(wave) : std::sin(wave));
        case ARX_FFT_DHT:
            return std::cos(wave) + std::sin(wave);
        case ARX_FFT_REDFT00:
            return j == 0 ? 1 : j == n - 1 ? sign : 2 * std::cos(part(j * k, 2 * (n - 1)));
        case ARX_FFT_REDFT10:
            return 2 * std::cos(part(odd_j * k, 4 * n));
        case ARX_FFT_REDFT01:
            return j == 0 ? 1 : 2 * std::cos(part(j * odd_k, 4 * n));
        case ARX_FFT_REDFT11:
            return 2 * std::cos(part(odd_j * odd_k, 8 * n));
        case ARX_FFT_RODFT00:
            return 2 * std::sin(part((j + 1) * (k + 1), 2 * (n + 1)));
        case ARX_FFT_RODFT10:
            return 2 * std::sin(part(odd_j * (k + 1), 4 * n));
        case ARX_FFT_RODFT01:
            return j == n - 1 ? sign : 2 * std::sin(part((j + 1) * odd_k, 4 * n));
        default:
            return 2 * std::sin(part(odd_j * odd_k, 8 * n));
    }
}

// Row k has what each sample adds to result k.
inline const std::vector<double>& weights(unsigned kind, int n)
{
    static std::map<std::pair<unsigned, int>, std::vector<double>> known;
    std::vector<double>& matrix = known[{kind, n}];
    if (matrix.empty())
        for (int k = 0; k < n; ++k)
            for (int j = 0; j < n; ++j) matrix.push_back(weight(kind, n, j, k));
    return matrix;
}

// A transform between reals, by its definition.
inline Values real_transform(const Values& x, unsigned kind)
{
    const std::size_t n = x.size();
    const std::vector<double>& weight = weights(kind, n);
    Values y(n);
    for (std::size_t k = 0; k < n; ++k) {
        double sum = 0;
        for (std::size_t j = 0; j < n; ++j) sum += weight[k * n + j] * x[j].real();
        y[k] = sum;
    }
    return y;
}

// Lengths with a prime factor above 37 go through longer transforms and may have ten times the error.
inline bool has_large_prime_factor(int n)
{
    for (int p = 2; p <= 37; ++p)
        while (n % p == 0) n /= p;
    return n > 1;
}

// The relative error of a result in the 2-norm.
template <class Result> double error(const Result& result, const Values& expected)
{
    double wrong = 0, all = 0;
    for (std::size_t k = 0; k < expected.size(); ++k) {
        wrong += std::norm(result[k] - expected[k]);
        all += std::norm(expected[k]);
    }
    return std::isfinite(wrong) ? std::sqrt(wrong / (all ? all : 1)) : INFINITY;
}

// Says of a plan and all its parts whether somebody runs them with their own work memory.
template <class Plan> void set_busy(const Plan& plan, bool busy)
{
    plan.busy = busy;
    for (int k = 0; k < plan.child_count; ++k) set_busy(plan.children[k], busy);
}

// What the work memory of a plan and of all its parts holds.
template <class Plan> std::string work_memory(const Plan& plan)
{
    std::string bytes(static_cast<const char*>(plan.work), plan.work_bytes);
    for (int k = 0; k < plan.child_count; ++k) bytes += work_memory(plan.children[k]);
    return bytes;
}

// Runs a plan of any precision while its work memory is another thread's, which must find it as it was.
template <class Plan> void run_beside_another(const Plan& plan, const void* in, void* out)
{
    const std::string before = work_memory(plan);
    set_busy(plan, true);
    plan.run(in, out);
    set_busy(plan, false);
    EXPECT_TRUE(work_memory(plan) == before);
}

}  // namespace fft

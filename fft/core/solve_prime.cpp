// Lengths with a prime factor above 37, for which there are no codelets. All these factors together, p, are the first stage of
// the chain. It computes transforms of length p as cyclic convolutions, through transforms of a length that has codelets.
#include <algorithm>

#include "fft/codelets/pointwise.hpp"
#include "fft/core/measure.hpp"
#include "fft/core/move.hpp"
#include "fft/core/stages.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {
namespace {

// Convolves with a sequence that is fixed at planning: the data's transform times the sequence's, transformed back. A forward
// transform of conjugated numbers serves as the backward one. So the spectrum of the sequence is kept conjugated, and the
// result comes conjugated too.
template <class Entry> struct Convolution {
    i64 p, length;
    Cpx* spectrum;
    Entry* table;  // for the ways between the data and their convolution

    Convolution(const FftPlan& plan, const FftStageList& list)
        : p(list.stage[0].radix),
          length(plan.children[0].last().n),
          spectrum(static_cast<Cpx*>(list.first_tables)),
          table(reinterpret_cast<Entry*>(spectrum + length))
    {
    }
};

// For a prime p, the numbers 1 to p-1 are the powers of one of them. In the order of their exponents, x without x[0] is
// convolved to the result without its sum.
struct Rader : Convolution<i64> {
    using Convolution::Convolution;

    static bool accepts(i64 p) { return fft_is_prime(p) && !fft_has_large_prime_factor(p - 1); }
    static i64 length_for(i64 p) { return p - 1; }

    void prepare(i64 sign) const
    {
        const i64 root = find_root();
        for (i64 k = 0, power = 1; k < length; ++k, power = times(power, root)) table[k] = power;
        for (i64 k = 0; k < length; ++k) spectrum[k] = fft_twiddle_exact(sign * inverse(k), p);
    }

    void load(const Cpx* x, i64 stride, Cpx* z) const
    {
        for (i64 k = 0; k < length; ++k) z[k] = x[table[k] * stride];
    }

    // x[0] is part of every result, so it joins their common term. The sum is complete before the product.
    void apply(Cpx* z, const Cpx* x, Cpx* y) const
    {
        const Cpx first = *x;
        *y = {Real(first.re + z->re), Real(first.im + z->im)};
        multiply_conjugate(z, spectrum, z, length);
        *z = {Real(z->re + first.re), Real(z->im - first.im)};
    }

    void store(const Cpx* z, Cpx* y, i64 stride) const
    {
        for (i64 k = 0; k < length; ++k) y[inverse(k) * stride] = {z[k].re, Real(-z[k].im)};
    }

private:
    i64 inverse(i64 exponent) const { return table[exponent ? length - exponent : 0]; }
    i64 times(i64 a, i64 b) const { return i64(__int128(a) * b % p); }
    i64 power(i64 a, i64 exponent) const
    {
        i64 result = 1;
        for (; exponent; exponent /= 2, a = times(a, a))
            if (exponent % 2) result = times(result, a);
        return result;
    }

    // The smallest number with p-1 different powers: none of those whose exponent divides p-1 is 1.
    i64 find_root() const
    {
        const auto generates = [&](i64 a) {
            i64 rest = length;
            for (i64 divisor = 2; rest > 1; ++divisor) {  // all divisors are below 38
                if (rest % divisor) continue;
                if (power(a, length / divisor) == 1) return false;
                while (rest % divisor == 0) rest /= divisor;
            }
            return true;
        };
        i64 root = 2;
        while (!generates(root)) ++root;
        return root;
    }
};

// Lengths that were measured to be fast. After the last list the search goes on among those that the radices divide greedily;
// for some p the next smooth one is better.
constexpr u64 short_lengths[] = {48, 60, 64, 72, 96, 100, 120, 128, 144, 160, 192, 196, 256};
constexpr u64 long_lengths[] = {1728, 1760, 3960, 4800, 4840, 4928, 5082, 6400, 6480, 7040, 8800, 9600, 9680, 10164, 10560, 10648, 11088,
    11616, 12320, 12672, 13068, 13200, 14520, 14784, 15092, 15840, 17424, 17600, 19008, 19712};
constexpr u64 next_smooth_for[] = {
    1949, 2501, 2503, 3373, 3391, 3397, 4859, 5039, 6053, 6113, 6131, 6133, 6143, 7207, 7349, 8087, 8089, 8927, 9239};
constexpr std::uint8_t smooth_primes[] = {2, 3, 5, 7, 11}, padded_radices[] = {10, 6, 8, 9, 7, 12, 4, 2};

u64 next_of(std::span<const u64> lengths, u64 least, u64 most)
{
    const auto next = std::lower_bound(lengths.begin(), lengths.end(), least);
    return next != lengths.end() && *next <= most ? *next : 0;
}

bool divides_greedily(u64 n, std::span<const std::uint8_t> radices)
{
    for (auto radix = radices.begin(); radix != radices.end();) {
        if (n % *radix) ++radix;
        else n /= *radix, radix = radices.begin();
    }
    return n == 1;
}

// The length of the convolution for any p: at least 2p-1.
u64 find_padded_length(u64 p)
{
    const u64 least = 2 * p - 1;
    if (const u64 length = next_of(short_lengths, least, 4 * p - 3)) return length;
    const bool smooth = std::ranges::binary_search(next_smooth_for, p);
    if (const u64 length = smooth ? 0 : next_of(long_lengths, least, least + 99)) return length;
    u64 length = least;
    while (smooth ? fft_strip_factors(length, smooth_primes) > 1 : !divides_greedily(length, padded_radices)) ++length;
    return length;
}

// For any p: as 2jk = j^2 + k^2 - (k-j)^2, the transform is a convolution between two products with the same chirp, whose
// phase grows with the square of the index.
struct Bluestein : Convolution<Cpx> {
    using Convolution::Convolution;

    static bool accepts(i64) { return true; }
    static i64 length_for(i64 p) { return find_padded_length(p); }

    void prepare(i64 sign) const
    {
        for (i64 k = 0, square = 0; k < p; square = (square + 2 * k + 1) % (2 * p), ++k) {  // k*k modulo 2p
            table[k] = fft_twiddle_exact(sign * square, 2 * p);
            spectrum[k] = spectrum[k ? length - k : 0] = fft_twiddle_exact(-sign * square, 2 * p);
        }
    }

    void load(const Cpx* x, i64 stride, Cpx* z) const
    {
        if (stride != 1) copy_1d(x, z, p, stride, 1), x = z;
        multiply(x, table, z, p);
        std::fill(z + p, z + length, Cpx());
    }

    void apply(Cpx* z, const Cpx*, Cpx*) const { multiply_conjugate(z, spectrum, z, length); }

    void store(Cpx* z, Cpx* y, i64 stride) const
    {
        multiply_conjugate(z, table, stride == 1 ? y : z, p);
        if (stride != 1) copy_1d(z, y, p, 1, stride);
    }
};

// Works in place too: a transform is read completely before it is written.
template <class Method>
void run_first_stage(const FftPlan& plan, const Method& method, const FftStage& stage, const Cpx* in, Cpx* out, Cpx* z)
{
    for (u64 q = 0; q < stage.m; ++q) {
        const Cpx* const x = in + q * stage.in_stride;
        Cpx* const y = out + q * stage.out_stride;
        method.load(x, stage.m * stage.in_stride, z);
        plan.children[0].run(z, z);
        method.apply(z, x, y);
        plan.children[0].run(z, z);
        method.store(z, y, stage.m * stage.out_stride);
    }
}

bool is_dense(const FftPlan& plan) { return plan.dims[0].is == 1 && plan.dims[0].os == 1; }

template <class Method> void execute_prime(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    const auto& list = plan.get_data<FftStageList>();
    const Method method(plan, list);
    Cpx *const z = scratch, *const spare = z + method.length;
    run_chain(list, in, out, spare, is_dense(plan) ? out : spare + plan.dims[0].n,
        [&](const FftStage& stage, const Cpx* in, Cpx* out) { run_first_stage(plan, method, stage, in, out, z); });
}

template <class Method> void prepare(FftPlan& plan)
{
    const Method method(plan, plan.get_data<FftStageList>());
    method.prepare(plan.sign);
    plan.children[0].run(method.spectrum, method.spectrum);
    const double scale = 1.0 / double(method.length);
    for (i64 k = 0; k < method.length; ++k) {
        const Cpx value = method.spectrum[k];
        method.spectrum[k] = {Real(value.re * scale), Real(-value.im * scale)};
    }
}

struct Names {
    const char *dense, *strided;
};

template <class Method> bool solve(FftPlan& plan, const StageFamilies& dense, const StageFamilies& strided, const Names& names)
{
    const auto [n, is, os] = plan.dims[0];
    if (plan.kind != Kind::c2c || plan.split || !plan.is_single_1d() || plan.scale.scale || !fft_has_large_prime_factor(n)) return false;
    const Factors factors = fft_factor_c2c(plan, n);
    const i64 p = factors.radix[0];
    if (!Method::accepts(p)) return false;
    const i64 length = Method::length_for(p);
    const u64 tables = length * sizeof(Cpx) + p * sizeof(*Method::table);
    if (!plan.create_work((length + n * (is_dense(plan) ? 1 : 2)) * sizeof(Cpx)) || !fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).as(Kind::c2c, -1).shape({length, 1, 1}).on(plan.work, plan.work).scale = {};
    child(plan, 0).measure = false;
    if (!fft_plan_children(plan)) return false;
    plan.install<execute_prime<Method>>(is_dense(plan) ? names.dense : names.strided);
    const auto build = [&](const Factors& order) {
        if (!fft_stage_list_build(plan, is_dense(plan) ? dense : strided, order, tables)) return false;
        prepare<Method>(plan);
        return true;
    };
    return build(factors) && (!plan.measure || measure_stage_orders(plan, factors, 1, build));
}

constexpr StageFamilies neon = {nullptr, &neon_middle, &neon_last}, neon_strided = {nullptr, &neon_middle, &neon_last_strided};
constexpr StageFamilies sve = {nullptr, &sve_middle, &sve_last};
constexpr StageFamilies sve_strided = {nullptr, &sve_middle, has_neon_codelets ? &neon_last_strided : &sve_last_strided};

}  // namespace

bool solve_problem_c2c_1d_rader_neon(FftPlan& plan)
{
    return solve<Rader>(plan, neon, neon_strided, {"execute_1d_rader_neon", "execute_1d_rader_discrete_neon"});
}

// Bluestein's way was measured to be faster for multiples of 47 and 59.
bool solve_problem_c2c_1d_rader_sve(FftPlan& plan)
{
    const bool slower = plan.rank > 0 && (plan.last().n % 47 == 0 || plan.last().n % 59 == 0);
    return (plan.measure || !slower) && solve<Rader>(plan, sve, sve_strided, {"execute_1d_rader_sve", "execute_1d_rader_discrete_sve"});
}

bool solve_problem_c2c_1d_bluestein_neon(FftPlan& plan)
{
    return solve<Bluestein>(plan, neon, neon_strided, {"execute_1d_bluestein_neon", "execute_1d_bluestein_discrete_neon"});
}

bool solve_problem_c2c_1d_bluestein_sve(FftPlan& plan)
{
    return solve<Bluestein>(plan, sve, sve_strided, {"execute_1d_bluestein_sve", "execute_1d_bluestein_discrete_sve"});
}

}  // namespace VFFT

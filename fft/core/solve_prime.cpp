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

constexpr i64 max_width = 64;

// Convolves with a sequence that is fixed at planning: the spectrum of the data times that of the sequence, transformed back.
//
// Some neighbouring transforms go side by side: element k of number q lies at z[k*width + q]. The tables repeat each factor.
template <class Entry> struct Convolution {
    i64 p, length, width;
    Cpx* spectrum;  // of the sequence
    Entry* table;   // for the ways between the data and their convolution

    Convolution(const FftPlan& plan, const FftStageList& list)
        : p(list.stage[0].radix),
          length(plan.children[0].last().n),
          width(plan.children[0].howmany_rank ? plan.children[0].howmany[0].n : 1),
          spectrum(static_cast<Cpx*>(list.first_tables)),
          table(reinterpret_cast<Entry*>(spectrum + length * width))
    {
    }
};

// Where the elements of a transform lie, and its neighbours.
struct Strides {
    i64 element, neighbour;
};

// For a prime p, the numbers 1 to p-1 are the powers of one of them. In the order of their exponents, x without x[0] is
// convolved to the result without its sum.
struct Rader : Convolution<i64> {
    using Convolution::Convolution;

    static constexpr i64 growth = 1;  // from the length of a transform to that of its convolution, at least
    static bool accepts(i64 p) { return fft_is_prime(p) && !fft_has_large_prime_factor(p - 1); }
    static i64 length_for(i64 p) { return p - 1; }

    void prepare(i64 sign) const
    {
        const i64 root = find_root();
        for (i64 k = 0, power = 1; k < length; ++k, power = times(power, root)) table[k] = power;
        for (i64 k = 0, inverse = 0; k < length; ++k, inverse = length - k)
            std::fill_n(spectrum + k * width, width, fft_twiddle_exact(sign * table[inverse], p));
    }

    void load(const Cpx* x, Strides stride, Cpx* z) const
    {
        if (width == 1)
            for (i64 k = 0; k < length; ++k) z[k] = x[table[k] * stride.element];
        else
            for (i64 k = 0; k < length; ++k) copy_1d(x + table[k] * stride.element, z + k * width, width, stride.neighbour, 1);
    }

    // x[0] is part of every result, so it joins their common term. The sum is complete before the product.
    void apply(Cpx* z, const Cpx* x, i64 x_neighbour, Cpx* y, i64 y_neighbour) const
    {
        Cpx first[max_width];
        for (i64 q = 0; q < width; ++q) {
            first[q] = x[q * x_neighbour];
            y[q * y_neighbour] = {Real(first[q].re + z[q].re), Real(first[q].im + z[q].im)};
        }
        multiply(z, spectrum, z, length * width);
        for (i64 q = 0; q < width; ++q) z[q] = {Real(z[q].re + first[q].re), Real(z[q].im + first[q].im)};
    }

    void store(const Cpx* z, Cpx* y, Strides stride) const
    {
        if (width == 1)
            for (i64 k = 0, inverse = 0; k < length; ++k, inverse = length - k) y[table[inverse] * stride.element] = z[k];
        else
            for (i64 k = 0, inverse = 0; k < length; ++k, inverse = length - k)
                copy_1d(z + k * width, y + table[inverse] * stride.element, width, 1, stride.neighbour);
    }

private:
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

    static constexpr i64 growth = 2;
    static bool accepts(i64) { return true; }
    static i64 length_for(i64 p) { return find_padded_length(p); }

    void prepare(i64 sign) const
    {
        for (i64 k = 0, square = 0; k < p; square = (square + 2 * k + 1) % (2 * p), ++k) {  // k*k modulo 2p
            const Cpx factor = fft_twiddle_exact(sign * square, 2 * p), conjugate = {factor.re, Real(-factor.im)};
            std::fill_n(table + k * width, width, factor);
            std::fill_n(spectrum + k * width, width, conjugate);
            if (k) std::fill_n(spectrum + (length - k) * width, width, conjugate);
        }
    }

    void load(const Cpx* x, Strides stride, Cpx* z) const
    {
        if (!is_dense(stride)) copy_2d(x, z, p, width, stride.element, width, stride.neighbour, 1), x = z;
        multiply(x, table, z, p * width);
        std::fill(z + p * width, z + length * width, Cpx());
    }

    void apply(Cpx* z, const Cpx*, i64, Cpx*, i64) const { multiply(z, spectrum, z, length * width); }

    void store(Cpx* z, Cpx* y, Strides stride) const
    {
        multiply(z, table, is_dense(stride) ? y : z, p * width);
        if (!is_dense(stride)) copy_2d(z, y, p, width, width, stride.element, 1, stride.neighbour);
    }

private:
    bool is_dense(Strides stride) const { return stride.element == width && (width == 1 || stride.neighbour == 1); }
};

// Works in place too: transforms are read completely before they are written.
template <class Method>
void run_first_stage(const FftPlan& plan, const Method& method, const FftStage& stage, const Cpx* in, Cpx* out, Cpx* z)
{
    const i64 m = stage.m, is = stage.in_stride, os = stage.out_stride;
    for (i64 q = 0; q < m; q += method.width) {
        const Cpx* const x = in + q * is;
        Cpx* const y = out + q * os;
        method.load(x, {m * is, is}, z);
        plan.children[0].run(z, z);
        method.apply(z, x, is, y, os);
        plan.children[1].run(z, z);
        method.store(z, y, {m * os, os});
    }
}

// How many of m transforms go side by side: as many as may, but without a rest; or none if they are fewer than four, which is slower.
i64 choose_width(i64 m, i64 length)
{
    i64 width = std::min({m, most_side_by_side(length), max_width});
    while (m % width) --width;
    return width < 4 ? 1 : width;
}

bool is_dense(const FftPlan& plan) { return plan.dims[0].is == 1 && plan.dims[0].os == 1; }

// The first stage can read and write with any stride, the others can't.
template <class Method> void execute_prime(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    const auto& list = plan.get_data<FftStageList>();
    const auto [n, is, os] = plan.dims[0];
    const Method method(plan, list);
    Cpx *const z = scratch, *const spare = z + method.length * method.width, *const dense = is_dense(plan) ? out : spare + n;
    Cpx* const to = os == 1 || list.count == 1 ? out : dense;
    run_chain(list, in, to, spare, dense,
        [&](const FftStage& stage, const Cpx* in, Cpx* out) { run_first_stage(plan, method, stage, in, out, z); });
    if (to != out) copy_1d(dense, out, n, 1, os);
}

template <class Method> void prepare(FftPlan& plan)
{
    const Method method(plan, plan.get_data<FftStageList>());
    method.prepare(plan.sign);
    plan.children[0].run(method.spectrum, method.spectrum);
    const double scale = 1.0 / double(method.length);
    std::transform(method.spectrum, method.spectrum + method.length * method.width, method.spectrum, [=](Cpx value) {
        return Cpx{Real(value.re * scale), Real(value.im * scale)};
    });
}

template <class Method> bool solve(FftPlan& plan, const char* executor)
{
    constexpr StageFamilies families = {nullptr, &sve_middle, &sve_last};
    const i64 n = plan.dims[0].n;
    if (plan.kind != Kind::c2c || plan.split || !plan.is_single_1d() || plan.scale.scale || !fft_has_large_prime_factor(n)) return false;
    const Factors factors = fft_factor_c2c(plan, n);
    const i64 p = factors.radix[0];
    // Asked before any search: both transforms have two arrays of the convolution's length, and so has the convolution.
    if (!fft_has_memory((6 * Method::growth * p + 2 * n) * sizeof(Cpx)) || !Method::accepts(p)) return false;
    const i64 length = Method::length_for(p), width = choose_width(n / p, length);
    const u64 tables = (length * sizeof(Cpx) + p * sizeof(*Method::table)) * width;
    if (!plan.create_work((length * width + n * (is_dense(plan) ? 1 : 2)) * sizeof(Cpx)) || !fft_plan_create_children(plan, 2))
        return false;
    for (const int k : {0, 1}) {  // forward and back
        Problem& transform = child(plan, k).as(Kind::c2c, k == 0 ? -1 : 1).shape({length, width, width}).batch({width, 1, 1});
        transform.on(plan.work, plan.work).scale = {};
        transform.measure = false;
    }
    if (!fft_plan_children(plan)) return false;
    plan.install<execute_prime<Method>>(executor);
    const auto build = [&](const Factors& order) {
        if (!fft_stage_list_build(plan, families, order, tables)) return false;
        prepare<Method>(plan);
        return true;
    };
    return build(factors) && (!plan.measure || measure_stage_orders(plan, factors, 1, build));
}

}  // namespace

// Bluestein's way was measured to be faster for multiples of 47 and 59 in single and half precision.
bool solve_problem_c2c_1d_rader_sve(FftPlan& plan)
{
    const bool slower = by_precision(false, true, true) && (plan.dims[0].n % 47 == 0 || plan.dims[0].n % 59 == 0);
    return (plan.measure || !slower) && solve<Rader>(plan, "execute_1d_rader_sve");
}

bool solve_problem_c2c_1d_bluestein_sve(FftPlan& plan) { return solve<Bluestein>(plan, "execute_1d_bluestein_sve"); }

}  // namespace VFFT

// Lengths with a prime factor above 37, for which there are no codelets. All these factors together, p, are the first stage of
// the chain. It computes transforms of length p as cyclic convolutions, through transforms of a length that has codelets.
#include <cstring>
#include <limits>

#include "fft/core/convolution.hpp"
#include "fft/core/measure.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {
namespace {

// For a prime p, the numbers 1 to p-1 are the powers of one of them. In the order of their exponents, x without x[0] is
// convolved to the result without its sum, in reverse.
struct Rader : Convolution {
    const Place* places;  // of x in that order, and of x[0] behind

    static constexpr i64 growth = 1, back_sign = -1;  // the second reversal brings the result into the order of the data
    static bool accepts(i64 p) { return fft_is_prime(p) && !fft_has_large_prime_factor(p - 1); }
    static ConvolutionChain find_chain(i64 p, i64 width) { return find_convolution_chain(p - 1, p - 1, width); }

    void prepare(i64 p, i64 stride, i64 sign, Cpx* tables, Cpx* z)
    {
        Place* const place_of = reinterpret_cast<Place*>(tables);
        places = place_of;
        const i64 root = find_root(p);
        for (i64 k = 0, power = 1; k < length; ++k, power = times(power, root, p))
            for (i64 q = 0; q < width; ++q) {
                place_of[place(k, q)] = Place::of(power * stride + q);
                z[place(k ? length - k : 0, q)] = fft_twiddle_exact(sign * power, p);
            }
        for (i64 q = 0; q < width; ++q) place_of[length * width + q] = Place::of(q);
        fix(z);
        std::fill_n(spectrum, width, Cpx{1, 0});  // the sum is -1, and split_sum has seen to it
    }

    // x[0] is part of every result, so it joins their common term.
    void run(const Cpx* x, Cpx* y, Cpx* z) const
    {
        const i64 all = length * width;
        Cpx* const first = z + all;
        gather(x, places, z, all + width);
        convolve(z, [&](Cpx* sums) { split_sum(first, sums, Real(1.0 / double(length)), width); });
        scatter(z, places, y, all + width);
    }

private:
    static i64 times(i64 a, i64 b, i64 p) { return i64(__int128(a) * b % p); }
    static i64 power(i64 a, i64 exponent, i64 p)
    {
        i64 result = 1;
        for (; exponent; exponent /= 2, a = times(a, a, p))
            if (exponent % 2) result = times(result, a, p);
        return result;
    }

    // The smallest number with p-1 different powers: none of those whose exponent divides p-1 is 1.
    static i64 find_root(i64 p)
    {
        const auto generates = [=](i64 a) {
            i64 rest = p - 1;
            for (i64 divisor = 2; rest > 1; ++divisor) {  // all divisors are below 38
                if (rest % divisor) continue;
                if (power(a, (p - 1) / divisor, p) == 1) return false;
                while (rest % divisor == 0) rest /= divisor;
            }
            return true;
        };
        i64 root = 2;
        while (!generates(root)) ++root;
        return root;
    }
};

// For any p: as 2jk = j^2 + k^2 - (k-j)^2, the transform is a convolution between two products with the same chirp, whose
// phase grows with the square of the index.
struct Bluestein : Convolution {
    const Place* places;
    const Cpx* chirp;
    i64 used, whole;  // places in pieces that hold any data, and in those that hold nothing else

    static constexpr i64 growth = 2, back_sign = 1;
    static bool accepts(i64) { return true; }
    static ConvolutionChain find_chain(i64 p, i64 width) { return find_convolution_chain(2 * p - 1, 5 * p / 2, width); }

    // What is left of the last piece stands for the first element, times 0.
    void prepare(i64 p, i64 stride, i64 sign, Cpx* tables, Cpx* z)
    {
        Place* const place_of = reinterpret_cast<Place*>(tables);
        Cpx* const factor = tables + length * width;
        places = place_of, chirp = factor;
        whole = place(p / piece * piece, 0), used = width == 1 ? p : whole + piece * width;
        for (i64 k = 0; k < piece; ++k)
            for (i64 q = 0; q < width; ++q) place_of[whole + q * piece + k] = Place::of(q);
        for (i64 k = 0, square = 0; k < p; square = (square + 2 * k + 1) % (2 * p), ++k) {  // k*k modulo 2p
            const Cpx phase = fft_twiddle_exact(sign * square, 2 * p), conjugate = {phase.re, Real(-phase.im)};
            for (i64 q = 0; q < width; ++q) {
                place_of[place(k, q)] = Place::of(k * stride + q);
                factor[place(k, q)] = phase;
                z[place(k, q)] = z[place(k ? length - k : 0, q)] = conjugate;
            }
        }
        fix(z);
    }

    void run(const Cpx* x, Cpx* y, Cpx* z) const
    {
        gather(x, places, chirp, z, used);
        std::memset(z + used, 0, (length * width - used) * sizeof(Cpx));
        convolve(z, [](Cpx*) {});
        scatter(z + whole, places + whole, chirp + whole, y, used - whole);  // its zeros are overwritten by the first elements
        scatter(z, places, chirp, y, whole);
    }
};

// A convolution of any kind has so many numbers of memory for each that it convolves.
constexpr i64 numbers_for_each = 8;

// How many of m transforms go side by side: those that fit the second-level cache with their tables, but without a rest.
template <class Method> i64 choose_width(i64 p, i64 m)
{
    constexpr i64 cache = 524288 / numbers_for_each / sizeof(Cpx);
    i64 width = std::clamp<i64>(cache / (Method::growth * p), 1, m);
    while (m % width) --width;
    return width;
}

// In single and half precision, 47 and 59 are among those whose convolution has a radix that is slower than a longer convolution.
bool is_slower(const ConvolutionChain& rader, i64 width, i64 p, i64 m)
{
    const i64 rival_width = choose_width<Bluestein>(p, m);
    return rader.cost / double(width) > Bluestein::find_chain(p, rival_width).cost / double(rival_width);
}

template <class Method> void execute_prime(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    const auto& list = plan.get_data<FftStageList>();
    const auto& method = *static_cast<const Method*>(list.first_tables);
    Cpx* const work = scratch;
    run_chain_between_copies(plan, list, in, out, work + method.buffer_size(), [&](const FftStage& stage, const Cpx* x, Cpx* y) {
        for (u64 q = 0; q < stage.m; q += method.width) method.run(x + q, y + q, work);
    });
}

template <class Method> bool solve(FftPlan& plan, const char* executor)
{
    constexpr StageFamilies families = {nullptr, &sve_middle, &sve_last};
    const i64 n = plan.dims[0].n;
    if (plan.kind != Kind::c2c || plan.split || !plan.is_single_1d() || plan.scale.scale || !fft_has_large_prime_factor(n)) return false;
    if (u64(n) > std::numeric_limits<Place::Index>::max() / Place::parts) return false;
    const Factors factors = fft_factor_c2c(plan, n);
    const i64 p = factors.radix[0], m = n / p;
    const i64 width = choose_width<Method>(p, m), numbers = numbers_for_each * Method::growth * p * width + 3 * n;
    if (!fft_has_memory(numbers * sizeof(Cpx)) || !Method::accepts(p)) return false;  // asked before any search
    const ConvolutionChain chain = Method::find_chain(p, width);
    if (std::is_same_v<Method, Rader> && !plan.measure && is_slower(chain, width, p, m)) return false;
    if (!chain.count || !plan.create_work((Convolution::buffer_size(chain.length, width) + 2 * n) * sizeof(Cpx))) return false;
    plan.install<execute_prime<Method>>(executor);
    const auto build = [&](const Factors& order) {
        const u64 numbers = Convolution::table_size(chain.length, width) + 2 * (chain.length + 1) * width;
        if (!fft_stage_list_build(plan, families, order, sizeof(Method) + numbers * sizeof(Cpx))) return false;
        Method* const method = static_cast<Method*>(plan.get_data<FftStageList>().first_tables);
        Cpx* const rest = method->build(chain, width, Method::back_sign, reinterpret_cast<Cpx*>(method + 1));
        method->prepare(p, m, plan.sign, rest, static_cast<Cpx*>(plan.work));
        return true;
    };
    return build(factors) && (!plan.measure || measure_stage_orders(plan, factors, 1, build));
}

}  // namespace

bool solve_problem_c2c_1d_rader_sve(FftPlan& plan) { return solve<Rader>(plan, "execute_1d_rader_sve"); }

bool solve_problem_c2c_1d_bluestein_sve(FftPlan& plan) { return solve<Bluestein>(plan, "execute_1d_bluestein_sve"); }

}  // namespace VFFT

// Lengths with a prime factor above 37, for which there are no codelets. All these factors together, p, are the first stage of the
// chain. It computes transforms of length p by their definition, which suits the smallest, or as cyclic convolutions.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <new>

#include "fft/codelets/passes/odd_length.hpp"
#include "fft/core/chain.hpp"
#include "fft/core/convolution.hpp"
#include "fft/core/measure.hpp"
#include "fft/core/numbers.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {
namespace {

// There are three ways to transform m neighbouring sequences of length p. Each says first what it costs, and how much memory it takes. Then
// it prepares its tables, and may use the work space for that. It runs on `width` sequences at once, whose elements are m apart.

struct Definition : OddLength {
    static constexpr i64 width = 1;

    // As counted with 256 bits, for groups of rows and, in each, blocks of vectors.
    double count_instructions() const
    {
        const i64 p = 2 * half + 1;
        constexpr i64 bytes = sizeof(Real), lanes = 32 / bytes;
        const i64 vectors = (p / 2 + lanes) / lanes, blocks = (vectors + 5) / 6, groups = (p / 2 + group - 1) / group;
        return p > 255 ? INFINITY : double(groups * (24 * vectors + (10 + 4 * bytes) * blocks) + (38 + bytes) * vectors);
    }

    Definition(i64 p, i64) : OddLength{p / 2, nullptr, nullptr, nullptr} {}
    i64 table_size() const { return (2 + rows()) * (half + 1) + beyond; }
    i64 work_size() const { return 2 * rows(); }

    void prepare(i64 p, i64 m, i64 sign, Cpx* tables, Cpx*)
    {
        Place *const up = reinterpret_cast<Place*>(tables), *const down = up + half + 1;
        Real* factor = &tables[2 * (half + 1)].re;
        places = up, mirrored = down, factors = factor;
        for (i64 k = 0; k <= half; ++k) up[k] = Place::of(k * m), down[k] = Place::of((p - k) % p * m);
        const Roots roots(p);
        for (i64 first = 1; first <= half; first += group)
            for (const auto part : {&Cpx::re, &Cpx::im})
                for (i64 j = first; j < first + group; ++j, factor += half + 1)
                    for (i64 k = 0; j <= half && k <= half; ++k) factor[k] = roots(sign * (j * k % p)).*part;
    }

    void run(const Cpx* x, Cpx* y, Cpx* work) const { transform(x, y, work); }
};

// As many sequences are convolved at once as fit the second-level cache with all tables, but without a rest.
ConvolutionChain find_chain(i64 least, i64 most, i64 m, double limit = INFINITY)
{
    if (!fft_has_memory(8 * least * sizeof(Cpx))) return {};  // asked before any search
    i64 width = std::clamp<i64>(65536 / sizeof(Cpx) / least, 1, m);
    while (m % width) --width;
    return find_convolution_chain(least, most, width, limit);
}

// For a prime p, the numbers 1 to p-1 are the powers of one of them. In the order of their exponents,
// y[1..p-1] - x[0] is a cyclic convolution of x[1..p-1] with the roots, in reverse order.
struct Rader : Convolution {
    const Place* places;  // of x in that order, and of x[0] after them

    Rader(i64 p, i64 m, double limit = INFINITY)
        : Convolution(fft_is_prime(p) && !fft_has_large_prime_factor(p - 1) ? find_chain(p - 1, p - 1, m, limit) : ConvolutionChain())
    {
    }
    i64 table_size() const { return Convolution::table_size() + (length + 1) * width; }

    void prepare(i64 p, i64 m, i64 sign, Cpx* tables, Cpx* z)
    {
        Place* const place_of = reinterpret_cast<Place*>(tables + Convolution::table_size());
        places = place_of;
        const Roots roots(p);
        const i64 root = fft_find_root(p);
        for (i64 k = 0, power = 1; k < length; ++k, power = multiply_modulo(power, root, p)) {
            const Cpx phase = roots(sign * power);
            i64 there = place(k, 0), back = place(k ? length - k : 0, 0);
            for (i64 q = 0; q < width; ++q, there += piece, back += piece) place_of[there] = Place::of(power * m + q), z[back] = phase;
        }
        for (i64 q = 0; q < width; ++q) place_of[length * width + q] = Place::of(q);
        build(-1, tables);  // the second reversal brings the result into the order of the data
        fix(z);
        std::fill_n(spectrum, width, Cpx{1, 0});  // the sum is -1, and split_sum sees to it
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
};

// For any p: as 2jk = j^2 + k^2 - (k-j)^2, the transform is a convolution between two products with the same chirp, whose
// phase grows with the square of the index.
struct Bluestein : Convolution {
    const bool dense;  // a single sequence, for which places aren't needed
    const Place* places;
    const Cpx* chirp;
    i64 used, whole;  // places in pieces that hold any data, and in those that hold nothing else

    Bluestein(i64 p, i64 m, double limit = INFINITY) : Convolution(find_chain(2 * p - 1, 5 * p / 2, m, limit)), dense(m == 1) {}
    i64 table_size() const { return Convolution::table_size() + (dense ? 1 : 2) * length * width; }

    // What is left of the last piece stands for the first element, times 0.
    void prepare(i64 p, i64 m, i64 sign, Cpx* tables, Cpx* z)
    {
        Cpx* const factor = tables + Convolution::table_size();
        Place* const place_of = reinterpret_cast<Place*>(factor + length * width);
        places = place_of, chirp = factor;
        whole = place(p / piece * piece, 0), used = width == 1 ? p : whole + piece * width;
        for (i64 k = 0; !dense && k < piece; ++k)
            for (i64 q = 0; q < width; ++q) place_of[whole + q * piece + k] = Place::of(q);
        const Roots roots(2 * p);
        for (i64 k = 0, square = 0; k < p; square = (square + 2 * k + 1) % (2 * p), ++k) {  // k*k modulo 2p
            const Cpx phase = roots(sign * square), conjugate = {phase.re, Real(-phase.im)};
            i64 there = place(k, 0), back = place(k ? length - k : 0, 0);
            for (i64 q = 0; q < width; ++q, there += piece, back += piece) {
                if (!dense) place_of[there] = Place::of(k * m + q);
                factor[there] = phase;
                z[there] = z[back] = conjugate;
            }
        }
        build(1, tables);
        fix(z);
    }

    void run(const Cpx* x, Cpx* y, Cpx* z) const
    {
        if (dense) multiply(x, chirp, z, used);
        else gather(x, places, chirp, z, used);
        std::memset(z + used, 0, (length * width - used) * sizeof(Cpx));
        convolve(z, [](Cpx*) {});
        if (dense) return multiply(z, chirp, y, used);
        scatter(z + whole, places + whole, chirp + whole, y, used - whole);  // its zeros are overwritten by the first elements
        scatter(z, places, chirp, y, whole);
    }
};

template <class Way> void execute_prime(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    const auto& list = plan.get_data<FftStageList>();
    const auto& way = *static_cast<const Way*>(list.first_tables);
    Cpx* const work = scratch;
    run_chain_between_copies(plan, list, in, out, work + way.work_size(), [&](const FftStage& stage, const Cpx* x, Cpx* y) {
        for (u64 q = 0; q < stage.m; q += way.width) way.run(x + q, y + q, work);
    });
}

// Whether the problem is one for this file. Then it is m transforms of length p, and stages for the other factors.
bool has_odd_length(const FftPlan& plan)
{
    const i64 n = plan.dims[0].n;
    return plan.kind == Kind::c2c && !plan.split && plan.is_single_1d() && fft_has_large_prime_factor(n) &&
           u64(n) <= std::numeric_limits<Place::Index>::max() / Place::parts && fft_has_memory(3 * n * sizeof(Cpx));
}

template <class Way> bool solve(FftPlan& plan, const Chain& chain, const Way& sizes, const char* executor)
{
    const StageFamilies families = {nullptr, &sve_middle, &choose_last()};
    const i64 n = plan.dims[0].n, p = chain.radix[0];
    if (sizes.count_instructions() == INFINITY || !plan.create_work((sizes.work_size() + 2 * n) * sizeof(Cpx))) return false;
    plan.install<execute_prime<Way>>(executor);
    const auto build = [&](const Chain& order) {
        if (!fft_stage_list_build(plan, families, order, sizeof(Way) + sizes.table_size() * sizeof(Cpx))) return false;
        Way* const way = new (plan.get_data<FftStageList>().first_tables) Way(sizes);
        way->prepare(p, n / p, plan.sign, reinterpret_cast<Cpx*>(way + 1), static_cast<Cpx*>(plan.work));
        return true;
    };
    return build(chain) && (!plan.measure || measure_stage_orders(plan, chain, 1, build));
}

template <class Way> bool solve(FftPlan& plan, const char* executor)
{
    if (!has_odd_length(plan)) return false;
    const Chain chain = fft_factor_c2c(plan, plan.dims[0].n);
    const i64 p = chain.radix[0];
    return solve(plan, chain, Way(p, plan.dims[0].n / p), executor);
}

}  // namespace

// Takes the way with the fewest instructions. The other two solvers are for measured plans, and for those that lack the memory for it.
bool solve_problem_c2c_1d_odd_sve(FftPlan& plan)
{
    if (plan.measure) return solve<Definition>(plan, "execute_1d_odd_sve");
    if (!has_odd_length(plan)) return false;
    const Chain chain = fft_factor_c2c(plan, plan.dims[0].n);
    const i64 p = chain.radix[0], m = plan.dims[0].n / p;
    const Definition definition(p, m);
    const Rader rader(p, m, definition.count_instructions());
    const double least = std::min(definition.count_instructions(), rader.count_instructions());
    const Bluestein bluestein(p, m, least);
    if (bluestein.count_instructions() < least) return solve(plan, chain, bluestein, "execute_1d_bluestein_sve");
    if (rader.count_instructions() == least && least < definition.count_instructions())
        return solve(plan, chain, rader, "execute_1d_rader_sve");
    return solve(plan, chain, definition, "execute_1d_odd_sve");
}

bool solve_problem_c2c_1d_rader_sve(FftPlan& plan) { return solve<Rader>(plan, "execute_1d_rader_sve"); }

bool solve_problem_c2c_1d_bluestein_sve(FftPlan& plan) { return solve<Bluestein>(plan, "execute_1d_bluestein_sve"); }

}  // namespace VFFT

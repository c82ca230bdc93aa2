// Chains of stages that are made for real data, where the length is a product of small radices: one transform of half the work,
// without a pass of its own for the symmetry of the spectrum. The members of a batch go through the stages side by side.
#include <algorithm>
#include <bit>
#include <cmath>
#include <iterator>
#include <utility>

#include "fft/codelets/passes/interleave.hpp"
#include "fft/codelets/real/radix_stages.hpp"
#include "fft/codelets/real/real_codelets.hpp"
#include "fft/codelets/real/stages.hpp"
#include "fft/core/chain.hpp"
#include "fft/core/measure.hpp"
#include "fft/core/numbers.hpp"
#include "fft/core/search.hpp"
#include "fft/core/stages.hpp"
#include "fft/core/together.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {
namespace {

// What stages cost, in instructions as counted with 256 bits: each radix for a vector of its legs, at the real end and elsewhere, where not
// all of them have codelets.
struct Costs {
    struct Row {
        std::uint16_t radix, real_end, complex;
    };
    static constexpr bool falling = true;
    static constexpr Row rows[] = {{37, 1198, 0}, {36, 520, 0}, {32, 312, 0}, {31, 892, 0}, {30, 356, 0}, {29, 751, 0}, {28, 318, 0},
        {26, 332, 0}, {24, 207, 343}, {23, 514, 0}, {22, 238, 0}, {21, 276, 0}, {20, 164, 280}, {19, 343, 0}, {18, 150, 271}, {17, 274, 0},
        {16, 106, 203}, {15, 140, 214}, {14, 113, 191}, {13, 148, 210}, {12, 80, 146}, {11, 117, 164}, {10, 64, 126}, {9, 72, 118},
        {8, 43, 90}, {7, 52, 90}, {6, 33, 67}, {5, 30, 58}, {4, 19, 40}, {3, 16, 31}, {2, 11, 20}};

    double all;    // vectors of half spectra
    u64 together;  // neighbouring transforms

    Costs(u64 n, u64 together) : all(double(n * together * sizeof(Cpx)) / 64), together(together) {}
    static u64 vectors(u64 numbers) { return (numbers * sizeof(Cpx) + 31) / 32; }

    // Most vectors are short at one end of the chain.
    double of(const Row& row, u64 l, u64 m) const
    {
        const u64 radix = row.radix, bins = l / 2 + 1;
        if (l == 1) return double(20 + 2 * radix + vectors((m * together + 1) / 2) * row.real_end);
        if (!row.complex) return INFINITY;
        if (m * together == 1) return double(30 + 3 * radix + vectors(bins) * row.complex);
        return double(30 + 3 * radix + bins * (12 + radix + vectors(m * together) * row.complex * 7 / 8));
    }

    // No radix is cheaper for a leg, or for half of its length.
    double of_rest(u64 m) const { return m == 1 ? 0 : 36 + all * 7 / 8 * std::max(10.0, 3.0 * (std::bit_width(m) - 1)); }
};

constexpr bool has_codelets(const Costs::Row& costs, int radix) { return costs.radix == radix && !costs.complex == !takes_bins(radix); }
static_assert(std::equal(std::begin(Costs::rows), std::end(Costs::rows), std::rbegin(real_radices), std::rend(real_radices), has_codelets),
    "Every radix in real/stages.hpp has its costs here, the largest first, and a complex one exactly if it takes bins.");

void execute_one_stage(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const FftStage& stage = *plan.get_data<FftStageList>().stage;
    stage.codelet(&stage, in, out);
}

Chain find_chain(i64 n, i64 together) { return ChainSearch(Costs(n, together), n).best; }

// Between two stages lie at most n bins of each transform. Half of the work buffer holds them.
void execute_real_stages(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    Cpx* const spare = scratch;
    run_chain(plan.get_data<FftStageList>(), in, out, spare, spare + plan.work_bytes / sizeof(Cpx) / 2);
}

// The same for few bins, which would otherwise spend much of their time on the way to the stages.
constexpr u64 most_on_stack = 512;
void execute_two_real_stages(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    Cpx between[most_on_stack];
    const FftStage* const stage = plan.get_data<FftStageList>().stage;
    stage[0].codelet(&stage[0], in, between);
    stage[1].codelet(&stage[1], between, out);
}

// Without gaps between them, the columns of the real end are a single row.
void join_columns(FftStage& stage)
{
    const u64 rows = stage.m * stage.l;
    if (rows > 1 && (stage.in_stride != stage.together || stage.out_stride != stage.together)) return;
    stage.codelet = find_real_stage(stage.sign, StagePlace::real_end, stage.radix, false);
    stage.in_stride *= rows, stage.out_stride *= rows, stage.together *= rows;
}

bool build_stages(FftPlan& plan, const Chain& chain)
{
    const auto [n, is, os] = plan.dims[0];
    const bool backward = plan.kind == Kind::c2r;
    const u64 last = chain.count - 1, together = plan.howmany_rank ? plan.howmany[0].n : 1;
    const bool neighbours = plan.howmany_rank;
    constexpr u64 largest_radix = 32;
    Cpx* table;
    FftStageList* const list = fft_stage_list_create(plan, chain.count, n + chain.count * largest_radix, table);
    if (!list) return false;
    const Roots roots(n);
    u64 l = 1;
    for (u64 s = 0; s <= last; ++s) {
        const u64 from_real_end = backward ? last - s : s, radix = chain.radix[from_real_end], m = n / (l * radix);
        const StagePlace end = from_real_end ? StagePlace::complex_end : StagePlace::real_end;
        const StagePlace place = s > 0 && s < last ? StagePlace::middle : end;
        FftStage& stage = list->stage[s];
        stage = {find_real_stage(plan.sign, place, radix, neighbours), m, l, s == 0 ? u64(is) : together, s == last ? u64(os) : together,
            table, radix, plan.sign, together};
        if (place == StagePlace::real_end) join_columns(stage);
        else {
            const u64 bins = (backward ? m : l) / 2 + 1;
            const bool leg_by_leg = place == StagePlace::complex_end && !neighbours;
            twiddles(table, roots, radix, bins, backward ? l : m, plan.sign, leg_by_leg ? 0 : 1);
            table += (radix - 1) * bins;
        }
        l *= radix;
    }
    return true;
}

bool solve_chain(FftPlan& plan, const Chain& chain)
{
    const u64 bins = plan.dims[0].n * (plan.howmany_rank ? plan.howmany[0].n : 1);
    const bool on_stack = chain.count == 2 && bins <= most_on_stack;
    if (chain.count == 1) plan.install<execute_one_stage>("execute_one_real_stage");
    else if (on_stack) plan.install<execute_two_real_stages>("execute_two_real_stages");
    else plan.install<execute_real_stages>("execute_real_stages");
    const auto build = [&](const Chain& order) { return build_stages(plan, order); };
    if (!build(chain) || (chain.count > 1 && !on_stack && !plan.create_work(2 * bins * sizeof(Cpx)))) return false;
    return !plan.measure || measure_stage_orders(plan, chain, 1, build);
}

// With a prime above 13 at its real end, a chain may have more stages than that of a complex transform of half the length. This is
// slower if rows are short between them.
bool has_too_many_stages(const FftPlan& plan, const Chain& chain)
{
    constexpr std::uint8_t primes[] = {2, 3, 5, 7, 11, 13};
    constexpr u64 short_row = by_precision(2, 3, 5);
    const i64 n = plan.dims[0].n;
    const bool may_have = n % 2 == 0 && chain.count > 2 && chain.radix[chain.count - 1] <= short_row && fft_strip_factors(n, primes) > 1;
    return may_have && chain.count > fft_factor_c2c(plan, n / 2).count;
}

bool solve_real_stages(FftPlan& plan, Kind kind)
{
    const auto [n, is, os] = plan.dims[0];
    if (plan.kind != kind || plan.split || !plan.is_single_1d() || is != 1 || os != 1 || n > longest_real_chain) return false;
    const Chain chain = find_chain(n, 1);
    return chain.count > 1 && !has_too_many_stages(plan, chain) && solve_chain(plan, chain);
}

// ---- Neighbours go through the stages together, as many as the cache holds ----

template <class In, class Out> void execute_blocks(const FftPlan& plan, const In* in, Out* out)
{
    const i64 howmany = plan.howmany[0].n, block = plan.children[0].howmany[0].n;
    for (i64 t = 0; t < howmany; t += block) plan.children[howmany - t < block].run(in + t, out + t);
}

bool solve_blocks(FftPlan& plan, i64 block)
{
    const i64 rest = plan.howmany[0].n % block;
    if (!fft_plan_create_children(plan, rest ? 2 : 1)) return false;
    if (plan.kind == Kind::r2c) plan.install<execute_blocks<Real, Cpx>>("execute_r2c_many_neighbours");
    else plan.install<execute_blocks<Cpx, Real>>("execute_c2r_many_neighbours");
    for (int k = 0; k < plan.child_count; ++k) {
        plan.children[k].howmany[0].n = k == 0 ? block : rest;
        if (!plan_with(plan.children[k], "solve_problem_real_many_stages")) return false;
    }
    return true;
}

// The chain is that of a whole block for any number of neighbours, else the last bits would tell how a batch was cut.
bool solve_neighbours(FftPlan& plan)
{
    const i64 n = plan.dims[0].n, most = 2 * most_side_by_side(n);
    const Chain chain = find_chain(n, 2 * most_in_first_cache(n));
    if (chain.count == 0) return false;
    return chain.count == 1 || plan.howmany[0].n <= most ? solve_chain(plan, chain) : solve_blocks(plan, most);
}

// ---- A few rows at a time become neighbours, which fill vectors better than single transforms ----

template <class In, class Out> void execute_rows(const FftPlan& plan, const In* in, Out* out)
{
    const i64 n = plan.dims[0].n, bins = n / 2 + 1;
    const auto [howmany, is, os] = plan.howmany[0];
    const bool forward = plan.kind == Kind::r2c;
    const Scratch scratch(plan);
    Cpx *const half = scratch, *const other_half = half + interleaved * bins;
    In* const from = reinterpret_cast<In*>(half);
    Out* const to = reinterpret_cast<Out*>(other_half);
    i64 t = 0;
    for (; t + interleaved <= howmany; t += interleaved) {
        interleave(in + t * is, is, from, forward ? n : bins);
        plan.children[0].run(from, to);
        deinterleave(to, out + t * os, os, forward ? bins : n);
    }
    if (t < howmany) plan.children[1].run(in + t * is, out + t * os);
}

bool solve_rows(FftPlan& plan)
{
    const i64 n = plan.dims[0].n, half = interleaved * (n / 2 + 1), rest = plan.howmany[0].n % interleaved;
    const Dimension batch = plan.howmany[0];
    if (!plan.create_work(2 * half * sizeof(Cpx)) || !fft_plan_create_children(plan, rest ? 2 : 1)) return false;
    if (plan.kind == Kind::r2c) plan.install<execute_rows<Real, Cpx>>("execute_r2c_many_rows");
    else plan.install<execute_rows<Cpx, Real>>("execute_c2r_many_rows");

    FftPlan& neighbours = plan.children[0];
    neighbours.shape({n, interleaved, interleaved}).batch({interleaved, 1, 1}).on(plan.work, static_cast<Cpx*>(plan.work) + half);
    const Chain chain = find_chain(n, interleaved);
    if (chain.count ? !solve_chain(neighbours, chain) : !plan_with(neighbours, "solve_problem_real_many_neighbours")) return false;
    if (rest) child(plan, 1).batch({rest, batch.is, batch.os});
    return !rest || fft_planner_plan(plan.children[1]);
}

}  // namespace

bool solve_problem_real_many_stages(FftPlan& plan)
{
    if ((plan.kind != Kind::r2c && plan.kind != Kind::c2r) || plan.split || !plan.is_batch_1d()) return false;
    const auto [n, is, os] = plan.dims[0];
    const auto [howmany, in_distance, out_distance] = plan.howmany[0];
    if (in_distance == 1 && out_distance == 1) return n <= longest_real_chain && solve_neighbours(plan);
    const bool suits_rows = !suits_real_codelet(n) && pays_to_interleave(n, plan.sign) && !fft_has_large_prime_factor(n);
    return is == 1 && os == 1 && howmany >= interleaved && suits_rows && solve_rows(plan);
}

bool solve_problem_r2c_1d_sorensen(FftPlan& plan) { return solve_real_stages(plan, Kind::r2c); }

bool solve_problem_c2r_1d_sorensen_sve(FftPlan& plan) { return solve_real_stages(plan, Kind::c2r); }

}  // namespace VFFT

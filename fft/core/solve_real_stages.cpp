// Chains of stages that are made for real data, where the length is a product of small radices: one transform of half the work,
// without a pass of its own for the symmetry of the spectrum.
#include <utility>

#include "fft/codelets/real_stages.hpp"
#include "fft/core/measure.hpp"
#include "fft/core/stages.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {
namespace {

// The radices of a chain, the real end first, and about how many instructions it takes.
struct Chain : Factors {
    u64 cost = 0;
};

// How many instructions each radix takes for a vector of legs, as counted with 256 bits: at the real end, where not all of them have
// codelets, and elsewhere.
constexpr struct {
    std::uint16_t radix, real_end, complex;
} costs[] = {{2, 0, 17}, {3, 16, 28}, {4, 19, 37}, {5, 32, 54}, {6, 34, 65}, {7, 51, 85}, {8, 45, 87}, {9, 0, 115}, {10, 66, 123},
    {11, 101, 165}, {12, 86, 147}, {13, 146, 216}, {14, 108, 191}, {15, 0, 215}, {16, 112, 206}, {20, 183, 292}, {24, 237, 0}, {28, 354, 0},
    {32, 372, 0}};

// Tries all radices for the next stage of a chain that has brought spectra of length l together. Those behind the real end come in
// falling order. Most vectors are short at one end of the chain.
void search(u64 n, u64 l, const Chain& chain, Chain& best)
{
    if (best.count && chain.cost >= best.cost) return;
    if (l == n) {
        best = chain;
        return;
    }
    const bool real_end = chain.count == 0;
    for (const auto& [radix, for_reals, for_bins] : costs) {
        const bool in_order = chain.count < 2 || radix <= chain.radix[chain.count - 1];
        if (n / l % radix || !in_order || !(real_end ? for_reals : for_bins)) continue;
        const auto vectors = [](u64 numbers) { return (numbers * sizeof(Cpx) + 31) / 32; };
        const u64 m = n / (l * radix), bins = l / 2 + 1;
        Chain longer = chain;
        longer.radix[longer.count++] = radix;
        if (real_end) longer.cost += 30 + 2 * radix + vectors((m + 1) / 2) * for_reals;
        else if (m == 1) longer.cost += 50 + 5 * radix + vectors(bins) * for_bins;
        else longer.cost += 50 + 2 * radix + bins * (20 + vectors(m) * for_bins * 15 / 16);
        search(n, l * radix, longer, best);
    }
}

// Between two stages lie at most n bins.
void execute_real_stages(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    Cpx* const spare = scratch;
    const auto& list = plan.get_data<FftStageList>();
    if (list.count == 2) list.stage[0].codelet(&list.stage[0], in, spare), list.stage[1].codelet(&list.stage[1], spare, out);
    else run_chain(list, in, out, spare, spare + plan.dims[0].n);
}

bool build_stages(FftPlan& plan, const Factors& chain)
{
    const u64 n = plan.dims[0].n, last = chain.count - 1;
    const bool backward = plan.kind == Kind::c2r;
    constexpr u64 largest_radix = 32;
    Cpx* table;
    FftStageList* const list = fft_stage_list_create(plan, chain.count, n + chain.count * largest_radix, table);
    if (!list) return false;
    u64 l = 1;
    for (u64 s = 0; s <= last; ++s) {
        const u64 radix = chain.radix[backward ? last - s : s], m = n / (l * radix);
        const StagePlace place = s == 0 ? StagePlace::first : s == last ? StagePlace::last : StagePlace::middle;
        list->stage[s] = {find_real_stage(plan.sign, place, radix), m, l, 1, 1, table, radix, plan.sign, 0, 0};
        if (s != (backward ? last : 0)) {
            const u64 bins = (backward ? m : l) / 2 + 1;
            const bool complex_end = s == (backward ? 0 : last);
            twiddles(table, n, radix, bins, backward ? l : m, plan.sign, complex_end ? 0 : 1);
            table += (radix - 1) * bins;
        }
        l *= radix;
    }
    return true;
}

// Long transforms are better off as complex ones, which are made for the caches.
bool solve_real_stages(FftPlan& plan, Kind kind)
{
    const auto [n, is, os] = plan.dims[0];
    if (plan.kind != kind || plan.split || !plan.is_single_1d() || is != 1 || os != 1 || n > 32768) return false;
    Chain best;
    search(n, 1, {}, best);
    if (best.count < 2) return false;
    if (!build_stages(plan, best) || !plan.create_work(2 * n * sizeof(Cpx))) return false;
    plan.install<execute_real_stages>("execute_real_stages");
    return !plan.measure || measure_stage_orders(plan, best, 1, [&](const Factors& order) { return build_stages(plan, order); });
}

}  // namespace

bool solve_problem_r2c_1d_sorensen(FftPlan& plan) { return solve_real_stages(plan, Kind::r2c); }

bool solve_problem_c2r_1d_sorensen_sve(FftPlan& plan) { return solve_real_stages(plan, Kind::c2r); }

}  // namespace VFFT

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

// With vectors of 256 bits. What counts is how many of them the spectra fill, as most are short at one end of the chain. A large
// radix doesn't fit the registers.
u64 stage_cost(bool real_end, u64 radix, u64 l, u64 m)
{
    constexpr u64 width = 32 / sizeof(Cpx);
    const auto vectors = [](u64 numbers) { return (numbers + width - 1) / width; };
    if (real_end) return radix * radix / 8 + vectors((m + 1) / 2) * radix * (20 + radix) / 4;
    const u64 bins = l / 2 + 1;
    return 60 + (m == 1 ? vectors(bins) * radix * (120 + 3 * radix) / 8 : bins * vectors(m) * radix * (56 + radix) / 4);
}

// Tries all radices for the next stage of a chain that has brought spectra of length l together. Those behind the real end come in
// falling order.
template <int... R> void search(u64 n, u64 l, std::integer_sequence<int, R...>, const Chain& chain, Chain& best)
{
    if (best.count && chain.cost >= best.cost) return;
    if (l == n) {
        best = chain;
        return;
    }
    const auto try_radix = [&](u64 radix) {
        const bool real_end = chain.count == 0, in_order = chain.count < 2 || radix <= chain.radix[chain.count - 1];
        if (n / l % radix || !in_order) return;
        Chain longer = chain;
        longer.radix[longer.count++] = radix;
        longer.cost += stage_cost(real_end, radix, l, n / (l * radix));
        search(n, l * radix, ComplexRadices(), longer, best);
    };
    (try_radix(R), ...);
}

// Between two stages lie at most n bins.
void execute_real_stages(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    Cpx* const spare = scratch;
    run_chain(plan.get_data<FftStageList>(), in, out, spare, spare + plan.dims[0].n);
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

// A complex transform of half the length is faster if one codelet does it.
bool folds_faster(const FftPlan& plan)
{
    const i64 n = plan.dims[0].n;
    return n % 2 == 0 && n < 128 && neon_direct.find(n / 2, plan.sign);
}

// Long transforms are better off as complex ones, which are made for the caches.
bool solve_real_stages(FftPlan& plan, Kind kind)
{
    const auto [n, is, os] = plan.dims[0];
    if (plan.kind != kind || plan.split || !plan.is_single_1d() || is != 1 || os != 1 || n > 32768) return false;
    if (folds_faster(plan) && !plan.measure) return false;
    Chain best;
    search(n, 1, RealRadices(), {}, best);
    if (best.count < 2) return false;
    if (!build_stages(plan, best) || !plan.create_work(2 * n * sizeof(Cpx))) return false;
    plan.install<execute_real_stages>("execute_real_stages");
    return !plan.measure || measure_stage_orders(plan, best, 1, [&](const Factors& order) { return build_stages(plan, order); });
}

}  // namespace

bool solve_problem_r2c_1d_sorensen(FftPlan& plan) { return solve_real_stages(plan, Kind::r2c); }

bool solve_problem_c2r_1d_sorensen_sve(FftPlan& plan) { return solve_real_stages(plan, Kind::c2r); }

}  // namespace VFFT

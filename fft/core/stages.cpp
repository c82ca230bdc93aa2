#include "fft/core/stages.hpp"

#include "fft/core/chain.hpp"
#include "fft/core/together.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {

FftStageList* fft_stage_list_create(FftPlan& plan, u64 count, u64 factors, Cpx*& table, u64 first_bytes)
{
    constexpr u64 cache_line = 64;  // in bytes
    const auto in_lines = [](u64 bytes) { return (bytes + cache_line - 1) / cache_line * cache_line; };
    const u64 stages = in_lines(sizeof(FftStageList) + count * sizeof(FftStage)), tables = in_lines(first_bytes);
    const auto list = plan.create_data<FftStageList>(stages + tables + factors * sizeof(Cpx));
    if (!list) return nullptr;
    list->count = count;
    list->stage = reinterpret_cast<FftStage*>(list + 1);
    list->first_tables = reinterpret_cast<char*>(list) + stages;
    table = reinterpret_cast<Cpx*>(reinterpret_cast<char*>(list) + stages + tables);
    return list;
}

bool fft_stage_list_build(FftPlan& plan, const StageFamilies& families, const Chain& chain, u64 first_bytes)
{
    const Dimension& dimension = plan.last();
    const u64 last = chain.count - 1, together = has_neighbours(plan) ? plan.howmany[0].n : 1;
    Cpx* table;
    FftStageList* const list = fft_stage_list_create(plan, chain.count, dimension.n, table, first_bytes);
    if (!list) return false;
    const Roots roots(last ? dimension.n : 1);  // the first stage has no factors
    u64 l = 1, m = dimension.n;
    for (u64 s = 0; s <= last; ++s) {
        const u64 radix = chain.radix[s];
        m /= radix;
        FftStage& stage = list->stage[s];
        stage = {nullptr, m, l, together, together, table, radix, plan.sign, together};
        if (s == 0) stage.in_stride = dimension.is;
        if (s == last) stage.out_stride = dimension.os;
        const auto family = s == 0 ? families.first : s == last ? families.last : families.middle;
        if (family) {
            stage.codelet = family->find(radix, plan.sign);
            if (!stage.codelet) return false;
        }
        if (s > 0) {
            twiddles(table, roots, radix, l, m, plan.sign, family->twiddle_group);
            table += (radix - 1) * l;
        }
        l *= radix;
    }
    return true;
}

}  // namespace VFFT

// Single complex transforms of one dimension: one codelet where the length has one, else a chain of stages.
#include "fft/codelets/complex/batches.hpp"
#include "fft/codelets/complex/outer_products.hpp"
#include "fft/codelets/complex/scalar_tables.hpp"
#include "fft/core/chain.hpp"
#include "fft/core/measure.hpp"
#include "fft/core/numbers.hpp"
#include "fft/core/stages.hpp"
#include "fft/core/together.hpp"

namespace VFFT {
namespace {

// ---- One codelet ----

void execute_direct(const FftPlan& plan, const Cpx* in, Cpx* out) { plan.get_data<DirectFn>()(out, in); }

void execute_direct_strided(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    plan.get_data<StridedFn>()(out, in, plan.dims[0].is, plan.dims[0].os);
}

template <auto execute, class Fn> bool solve_direct(FftPlan& plan, const Codelets<Fn>& codelets, const char* executor)
{
    if (plan.kind != Kind::c2c || plan.split || !plan.is_single_1d()) return false;
    const Fn codelet = codelets.find(plan.dims[0].n, plan.sign);
    Fn* const data = codelet ? plan.create_data<Fn>() : nullptr;
    if (!data) return false;
    *data = codelet;
    plan.install<execute>(executor);
    return true;
}

bool has_unit_strides(const FftPlan& plan) { return plan.rank == 1 && plan.dims[0].is == 1 && plan.dims[0].os == 1; }

// Two stages are faster than the codelet of radix 64, which does not fit the registers; only measuring tries it.
bool suits_one_codelet(const FftPlan& plan) { return has_unit_strides(plan) && (plan.dims[0].n != 64 || plan.measure); }

// ---- A chain of stages ----

void execute_chain(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch work(plan);
    run_chain(plan.get_data<FftStageList>(), in, out, work, out);
}

void execute_chain_between_copies(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch work(plan);
    run_chain_between_copies(plan, plan.get_data<FftStageList>(), in, out, work, run_first_codelet);
}

// The first and the last stage have codelets for any stride.
void execute_strided_chain(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch work(plan);
    Cpx* const spare = work;
    run_chain(plan.get_data<FftStageList>(), in, out, spare, spare + plan.work_bytes / sizeof(Cpx) / 2);
}

// Decimated in time, a first stage needs an output of its own, but a last one can do without.
void execute_chain_dit(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch work(plan);
    const auto& list = plan.get_data<FftStageList>();
    for (u64 s = 0; s < list.count; ++s) {
        Cpx* const to = s % 2 || s == list.count - 1 ? out : work;
        list.stage[s].codelet(&list.stage[s], in, to);
        in = to;
    }
}

// The work buffer holds so many copies of the data.
template <auto execute> bool solve_chain(FftPlan& plan, const StageFamilies& families, u64 copies, const char* executor, const Chain& chain)
{
    const auto build = [&](const Chain& order) { return fft_stage_list_build(plan, families, order); };
    if (chain.count == 0 || !build(chain)) return false;
    plan.install<execute>(executor);
    if (!plan.create_work(copies * plan.dims[0].n * sizeof(Cpx) * (plan.howmany_rank ? plan.howmany[0].n : 1))) return false;
    return !plan.measure || measure_stage_orders(plan, chain, 0, build);
}

template <auto execute> bool solve_chain(FftPlan& plan, const StageFamilies& families, u64 copies, const char* executor)
{
    return solve_chain<execute>(plan, families, copies, executor, fft_factor_c2c(plan, plan.dims[0].n));
}

bool suits_a_chain(const FftPlan& plan)
{
    return plan.kind == Kind::c2c && !plan.split && plan.rank == 1 && plan.dims[0].n > 1 && !fft_has_large_prime_factor(plan.dims[0].n);
}

}  // namespace

bool solve_problem_c2c_1d_direct_discrete_neon(FftPlan& plan)
{
    return !has_unit_strides(plan) &&
           solve_direct<execute_direct_strided>(plan, neon_direct_strided, "execute_c2c_1d_direct_discrete_neon");
}

bool solve_problem_c2c_1d_direct_neon(FftPlan& plan)
{
    return suits_one_codelet(plan) && solve_direct<execute_direct>(plan, neon_direct, "execute_c2c_1d_direct_neon");
}

bool solve_problem_c2c_1d_direct_sve(FftPlan& plan)
{
    return suits_one_codelet(plan) && solve_direct<execute_direct>(plan, sve_direct, "execute_c2c_1d_direct_sve");
}

bool solve_problem_c2c_1d_direct_scalar(FftPlan& plan)
{
    return has_unit_strides(plan) && solve_direct<execute_direct>(plan, scalar_direct, "execute_c2c_1d_direct_scalar");
}

bool solve_problem_c2c_1d_sve(FftPlan& plan)
{
    const StageFamilies dense = {&sve_first, &sve_middle, &choose_last()};
    constexpr StageFamilies side_by_side = {&sve_first_group, &sve_middle_group, &sve_last_group};
    if (!suits_a_chain(plan) || (plan.howmany_rank && !goes_side_by_side(plan))) return false;
    if (plan.howmany_rank) return solve_chain<execute_strided_chain>(plan, side_by_side, 2, "execute_1d_neighbours_sve");
    if (has_unit_strides(plan)) return solve_chain<execute_chain>(plan, dense, 1, "execute_1d_sve");
    return solve_chain<execute_chain_between_copies>(plan, dense, 2, "execute_1d_discrete_sve");
}

// Another way for lengths that the solver above has refused for want of memory.
bool solve_problem_c2c_1d_dit_sve(FftPlan& plan)
{
    constexpr StageFamilies families = {&sve_dit_first, &sve_dit_middle, &sve_dit_last};
    if (!suits_a_chain(plan) || plan.howmany_rank || !has_unit_strides(plan) || plan.measure) return false;
    return solve_chain<execute_chain_dit>(plan, families, 1, "execute_1d_dit_sve");
}

// The matrix unit does the first stage; what follows is the chain of the solver above.
bool solve_problem_c2c_1d_sme(FftPlan& plan)
{
    constexpr StageFamilies families = {&sme_first, &sve_dit_middle, &sve_dit_last};
    if (!suits_a_chain(plan) || plan.howmany_rank || !has_unit_strides(plan) || plan.measure || matrix_unit_bytes() != 64) return false;
    return solve_chain<execute_chain_dit>(plan, families, 1, "execute_1d_sme", fft_factor_outer_products(plan.dims[0].n));
}

bool solve_problem_c2c_1d_neon(FftPlan& plan)
{
    constexpr StageFamilies dense = {&neon_first, &neon_middle, &neon_last};
    constexpr StageFamilies strided = {&neon_first_strided, &neon_middle, &neon_last_strided};
    constexpr StageFamilies side_by_side = {&neon_first_group, &neon_middle, &neon_last_group};
    if (!suits_a_chain(plan) || (plan.howmany_rank && !goes_side_by_side(plan))) return false;
    if (plan.howmany_rank) return solve_chain<execute_strided_chain>(plan, side_by_side, 2, "execute_1d_neighbours_neon");
    if (has_unit_strides(plan)) return solve_chain<execute_chain>(plan, dense, 1, "execute_1d_neon");
    return solve_chain<execute_strided_chain>(plan, strided, 2, "execute_1d_discrete_neon");
}

}  // namespace VFFT

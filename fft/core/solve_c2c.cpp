// Single complex transforms of one dimension: one codelet where the length has one, else a chain of stages.
#include "fft/core/measure.hpp"
#include "fft/core/stages.hpp"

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

struct ChainNames {
    const char *two_stages, *unit_strides, *strided;
};

void execute_chain(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch work(plan);
    run_chain(plan.get_data<FftStageList>(), in, out, work, out);
}

// A strided output is written once, by the last stage.
void execute_chain_strided(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch work(plan);
    Cpx* const spare = work;
    run_chain(plan.get_data<FftStageList>(), in, out, spare, spare + plan.work_bytes / sizeof(Cpx) / 2);
}

bool solve_chain(FftPlan& plan, const StageFamilies& families, const ChainNames& names)
{
    const u64 n = plan.dims[0].n;
    const Factors factors = fft_factor_c2c(plan, n);
    const auto build = [&](const Factors& order) { return fft_stage_list_build(plan, families, order); };
    if (factors.count == 0 || !build(factors)) return false;
    const bool dense = plan.howmany_rank == 0 && has_unit_strides(plan);
    if (dense) plan.install<execute_chain>(names.unit_strides);
    else plan.install<execute_chain_strided>(names.strided);
    if (factors.count == 2) plan.executor = names.two_stages;
    if (!plan.create_work(n * sizeof(Cpx) * (dense ? 1 : 2) * (plan.howmany_rank ? group : 1))) return false;
    return !plan.measure || measure_stage_orders(plan, factors, 0, build);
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

bool solve_problem_c2c_1d_sve(FftPlan& plan)
{
    constexpr StageFamilies unit = {&sve_first, &sve_middle, &sve_last};
    constexpr StageFamilies strided = {has_neon_codelets ? &neon_first_strided : &sve_first_strided, &sve_middle,
        has_neon_codelets ? &neon_last_strided : &sve_last_strided};
    constexpr StageFamilies grouped = {&sve_first_group, &sve_middle_group, &sve_last_group};
    constexpr ChainNames names = {"execute_1d_two_stages_sve", "execute_1d_sve", "execute_1d_discrete_sve"};
    if (!suits_a_chain(plan) || (plan.howmany_rank && !is_group(plan))) return false;
    return solve_chain(plan, plan.howmany_rank ? grouped : has_unit_strides(plan) ? unit : strided, names);
}

bool solve_problem_c2c_1d_neon(FftPlan& plan)
{
    constexpr StageFamilies unit = {&neon_first, &neon_middle, &neon_last};
    constexpr StageFamilies strided = {&neon_first_strided, &neon_middle, &neon_last_strided};
    constexpr ChainNames names = {"execute_1d_two_stages_neon", "execute_1d_neon", "execute_1d_discrete_neon"};
    if (!suits_a_chain(plan) || plan.howmany_rank) return false;
    return solve_chain(plan, has_unit_strides(plan) ? unit : strided, names);
}

}  // namespace VFFT

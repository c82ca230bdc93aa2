// Long transforms as two passes of about as many short ones as each is long, which fit the cache.
#include <cmath>

#include "fft/core/numbers.hpp"
#include "fft/core/plan.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {
namespace {

// With n = a*b, x[j1*b + j2] goes through b columns of length a to work[k1*b + j2], is multiplied by exp(sign * 2 pi i j2*k1/n),
// and goes through a rows of length b to X[k1 + a*k2].
void execute_large(const FftPlan& plan, const Cpx* in, Cpx* out)
{
    const Scratch scratch(plan);
    Cpx* const work = scratch;
    plan.children[0].run(in, work);
    plan.children[1].run(work, out);
}

bool solve_in_two_passes(FftPlan& plan)
{
    const i64 n = plan.dims[0].n;
    i64 a = std::sqrt(n);  // the largest factor up to the root
    while (n % a) --a;
    const i64 b = n / a;
    Cpx* const rotation = plan.create_data<Cpx>(n * sizeof(Cpx));
    if (!rotation || !plan.create_work(n * sizeof(Cpx)) || !fft_plan_create_children(plan, 2)) return false;
    const Roots roots(n);
    for (i64 k = 0; k < a; ++k)
        for (i64 j = 0; j < b; ++j) rotation[k * b + j] = roots(plan.sign * j * k);
    child(plan, 0).shape({a, b, b}).batch({b, 1, 1}).on(plan.in, plan.work);
    child(plan, 1).as(Kind::rotated_rows, plan.sign).shape({b, 1, a}).batch({a, b, 1}).on(plan.work, plan.out).rotate = rotation;
    plan.install<execute_large>("execute_c2c_1d_large");
    return fft_plan_children(plan);
}

bool is_dense_and_alone(const FftPlan& plan)
{
    return plan.kind == Kind::c2c && !plan.split && plan.is_single_1d() && plan.dims[0].is == 1 && plan.dims[0].os == 1;
}

}  // namespace

bool solve_problem_c2c_1d_large(FftPlan& plan)
{
    const i64 n = plan.dims[0].n, least = plan.threads > 1 ? 4096 : 16384;
    return is_dense_and_alone(plan) && n > least && fft_is_power_of_two(n) && solve_in_two_passes(plan);
}

// Elements of other lengths don't compete in the cache: a chain of stages is as fast until the second level no longer holds its data, which
// it goes through at every stage.
bool solve_problem_c2c_1d_large_composite(FftPlan& plan)
{
    const i64 n = plan.dims[0].n;
    return is_dense_and_alone(plan) && n * sizeof(Cpx) > 1 << 20 && !fft_has_large_prime_factor(n) && solve_in_two_passes(plan);
}

}  // namespace VFFT

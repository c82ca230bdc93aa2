// Ways to solve transforms of one length in double precision, between which thresholds and formulas choose: a call executes a plan of the
// solver that is named. Steps are the points of the transform.
#define VFFT_BITS 64
#include <cmath>
#include <memory>

#include "benchmarks/frame.hpp"
#include "fft/core/plan.hpp"

namespace {

using namespace VFFT;

bench::Routine routine(const char* name, std::vector<int> sizes, Kind kind, i64 sign, const char* solver)
{
    return {name, std::move(sizes),
        [](double n) {
            return bench::Work{5 * n * std::log2(n), n};
        },
        [=](int n) {
            const std::shared_ptr<Cpx[]> in(new Cpx[n + 1]()), out(new Cpx[n + 1]());
            const auto plan = std::make_shared<FftPlan>();
            plan->as(kind, sign).shape({n, 1, 1}).on(in.get(), out.get()).measure = true;  // then a solver takes what it is named for
            const bool solved = plan_with(*plan, solver);
            return [=] {
                if (solved) plan->run(in.get(), out.get());
            };
        }};
}

std::vector<int> even_lengths()
{
    std::vector<int> lengths;
    for (int n = 8; n <= 74; n += 2) lengths.push_back(n);
    return lengths;
}

#define PRIME(name, solver)   \
    const bench::Listed name( \
        routine(#name, {41, 47, 61, 73, 89, 101, 127, 151, 163, 191, 211, 251}, Kind::c2c, -1, "solve_problem_" #solver));
PRIME(prime_definition, c2c_1d_odd_sve)
PRIME(prime_rader, c2c_1d_rader_sve)
PRIME(prime_bluestein, c2c_1d_bluestein_sve)

#define REAL(name, kind, sign, solver) const bench::Listed name(routine(#name, even_lengths(), Kind::kind, sign, "solve_problem_" #solver));
REAL(real_codelet_forward, r2c, -1, r2c_1d_direct)
REAL(real_codelet_backward, c2r, 1, c2r_1d_direct)
REAL(real_chain_forward, r2c, -1, r2c_1d_sorensen)
REAL(real_chain_backward, c2r, 1, c2r_1d_sorensen_sve)

}  // namespace

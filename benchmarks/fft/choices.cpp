// What is chosen from in double precision: codelets for the stages of chains, by radix, and solvers, by length. benchmarks/costs prints
// what they take.
#define VFFT_BITS 64
#include <cmath>
#include <memory>

#include "benchmarks/frame.hpp"
#include "fft/codelets/real/stages.hpp"
#include "fft/core/plan.hpp"

namespace {

using namespace VFFT;

constexpr int columns = 512;  // of a stage, which are its steps

template <class Holds> std::vector<std::string> sizes_up_to(int last, Holds holds)
{
    std::vector<std::string> sizes;
    for (int size = 2; size <= last; ++size)
        if (holds(size)) sizes.push_back("/" + std::to_string(size));
    return sizes;
}

std::shared_ptr<Cpx[]> zeros(int n) { return std::shared_ptr<Cpx[]>(new Cpx[n]()); }

template <class Find> bench::Listed codelet(const char* name, Find find, FftStage stage)
{
    return bench::Listed(name, sizes_up_to(64, find), [=](const bench::Wish& wish) {
        FftStage all = stage;
        const int radix = wish.size(0, 2), room = (columns + 1) * radix;
        const auto in = zeros(room), out = zeros(room), twiddles = zeros(room);
        all.codelet = find(radix), all.radix = radix, all.twiddles = twiddles.get();
        if (!all.codelet) bench::refuse("codelet of that radix for " + std::string(name));
        return bench::Call{
            5 * columns * radix * std::log2(radix), columns, [=] { all.codelet(&all, in.get(), out.get()), void(twiddles); }};
    });
}

// A call executes the solver's plan. Steps are the points of the transform.
bench::Listed solver(const char* name, const std::vector<std::string>& usual, Kind kind, i64 sign, const char* solver)
{
    return bench::Listed(name, usual, [=](const bench::Wish& wish) {
        const int n = wish.size(0, 1);
        const auto in = zeros(n + 1), out = zeros(n + 1);
        const auto plan = std::make_shared<FftPlan>();
        plan->as(kind, sign).shape({n, 1, 1}).on(in.get(), out.get()).measure = true;  // then a solver takes what it is named for
        const bool solved = plan_with(*plan, solver);
        return bench::Call{5 * n * std::log2(n), double(n), [=] { solved ? plan->run(in.get(), out.get()) : void(); }};
    });
}

// A first stage has all its columns in one block, one in the middle has a few blocks, and in a last one each is its own.
#define STAGE(name, m, l) codelet(#name, [](u64 radix) { return name.find(radix, -1); }, {nullptr, m, l, 1, 1, nullptr, 0, -1})
// The two ends of a chain for real data: columns of reals, and bins up to the middle one.
#define REAL_STAGE(name, place, sign, m, l, together)                                                \
    codelet(#name, [](u64 radix) { return find_real_stage(sign, StagePlace::place, radix, false); }, \
        {nullptr, m, l, together, together, nullptr, 0, sign, together})
const bench::Listed codelets[] = {STAGE(neon_first, columns, 1), STAGE(neon_last, 1, columns), STAGE(sve_first, columns, 1),
    STAGE(sve_middle, columns / 8, 8), STAGE(sve_last, 1, columns), STAGE(sve_dit_first, columns, 1), STAGE(sve_dit_last, 1, columns),
    REAL_STAGE(real_end_forward, real_end, -1, 1, 1, columns), REAL_STAGE(real_end_backward, real_end, 1, 1, 1, columns),
    REAL_STAGE(complex_end_forward, complex_end, -1, 1, 2 * columns - 2, 1),
    REAL_STAGE(complex_end_backward, complex_end, 1, 2 * columns - 2, 1, 1)};

const std::vector<std::string> primes = {"/41", "/47", "/61", "/73", "/89", "/101", "/127", "/151", "/163", "/191", "/211", "/251"};
const std::vector<std::string> even = sizes_up_to(74, [](int n) { return n >= 8 && n % 2 == 0; });
const bench::Listed solvers[] = {solver("prime_definition", primes, Kind::c2c, -1, "solve_problem_c2c_1d_odd_sve"),
    solver("prime_rader", primes, Kind::c2c, -1, "solve_problem_c2c_1d_rader_sve"),
    solver("prime_bluestein", primes, Kind::c2c, -1, "solve_problem_c2c_1d_bluestein_sve"),
    solver("real_codelet_forward", even, Kind::r2c, -1, "solve_problem_r2c_1d_direct"),
    solver("real_codelet_backward", even, Kind::c2r, 1, "solve_problem_c2r_1d_direct"),
    solver("real_chain_forward", even, Kind::r2c, -1, "solve_problem_r2c_1d_sorensen"),
    solver("real_chain_backward", even, Kind::c2r, 1, "solve_problem_c2r_1d_sorensen_sve")};

}  // namespace

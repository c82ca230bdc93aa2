// Single transforms between contiguous reals and half a spectrum, of odd lengths, by their definition.
#include <algorithm>
#include <cmath>

#include "fft/codelets/passes/odd_reals.hpp"
#include "fft/core/plan.hpp"
#include "fft/solvers/real_direct.hpp"

namespace VFFT {
namespace {

void execute_r2c_by_definition(const FftPlan& plan, const Real* in, Cpx* out) { plan.get_data<OddReals>().to_spectrum(in, out); }
void execute_c2r_by_definition(const FftPlan& plan, const Cpx* in, Real* out) { plan.get_data<OddReals>().from_spectrum(in, out); }

void fill_table(const OddReals& reals, Wide* table)
{
    constexpr long double turn = 6.283185307179586476925286766559005768L;
    const i64 n = 2 * reals.half + 1, row = reals.row();
    Wide cosine[OddReals::longest], sine[OddReals::longest];
    for (i64 k = 0; k < n; ++k) cosine[k] = Wide(std::cos(turn * k / n)), sine[k] = Wide(std::sin(turn * k / n));
    std::fill_n(table, reals.table_size(), Wide(0));
    for (i64 j = 1; j <= reals.half; ++j, table += 2 * row)
        for (i64 k = 1; k <= reals.half; ++k) table[k - 1] = cosine[j * k % n], table[row + k - 1] = sine[j * k % n];
}

}  // namespace

// Beyond the longest of all, those for which Hartley transforms have no short convolution.
bool suits_odd_reals(i64 n)
{
    constexpr i64 shortest = by_precision(29, 23, 17), longest_of_all = by_precision(59, 71, 61), longest = by_precision(107, 107, 83);
    return n >= shortest && n <= longest && fft_is_prime(n) && (n <= longest_of_all || fft_has_large_prime_factor(n - 1));
}

bool solve_problem_real_1d_odd(FftPlan& plan)
{
    const auto [n, is, os] = plan.dims[0];
    const bool forward = plan.kind == Kind::r2c, suits = plan.measure ? n % 2 && n > 1 && n <= OddReals::longest : suits_odd_reals(n);
    if ((!forward && plan.kind != Kind::c2r) || plan.split || !plan.is_single_1d() || is != 1 || os != 1 || !suits) return false;
    const OddReals sizes = {n / 2, nullptr};
    const auto data = plan.create_data<OddReals>(sizes.table_size() * sizeof(Wide));
    if (!data) return false;
    Wide* const table = reinterpret_cast<Wide*>(data + 1);
    *data = {n / 2, table};
    fill_table(*data, table);
    if (forward) plan.install<execute_r2c_by_definition>("execute_r2c_by_definition");
    else plan.install<execute_c2r_by_definition>("execute_c2r_by_definition");
    return true;
}

}  // namespace VFFT

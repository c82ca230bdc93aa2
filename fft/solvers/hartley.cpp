// Hartley transforms of a prime length p, for which there are no codelets, and through them real transforms. The sums of
// x[j] (cos + sin)(2 pi j k / p) are a real convolution if j and k run through the powers of a root modulo p: half the work of a
// complex one.
#include <bit>
#include <cstring>

#include "fft/codelets/passes/pointwise.hpp"
#include "fft/codelets/real/real_codelets.hpp"
#include "fft/core/convolution.hpp"
#include "fft/core/numbers.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {
namespace {

struct Hartley {
    i64 length;                  // of the convolution
    const RealPlace *from, *to;  // where the elements but the first one come from and go to
    const Cpx* kernel;           // half the spectrum of what they are convolved with
};

// Between the children, the real transforms there and back, lies half a spectrum after the reals.
void execute_hartley(const FftPlan& plan, const Real* in, Real* out)
{
    const Scratch scratch(plan);
    const auto& [length, from, to, kernel] = plan.get_data<Hartley>();
    const i64 others = plan.dims[0].n - 1;
    Real* const x = scratch;
    Cpx* const bins = reinterpret_cast<Cpx*>(x + length);
    const Real first = in[0];
    gather(in, from, x, others);
    std::memset(x + others, 0, (length - others) * sizeof(Real));
    plan.children[0].run(x, bins);
    out[0] = first + bins[0].re;
    multiply(bins, kernel, bins, length / 2 + 1);
    bins[0].re += first;  // it is part of every sum
    plan.children[1].run(bins, x);
    scatter(x, to, out, others);
}

// A cyclic convolution of p-1 elements, or a longer one with room for a result that doesn't wrap around. Real transforms of a length
// cost about as much as complex ones of half of it.
i64 choose_length(i64 p)
{
    if (find_single_real_codelet(p - 1, -1)) return p - 1;
    const ConvolutionChain cyclic = find_convolution_chain(p / 2, p / 2, 1), padded = find_convolution_chain(p - 1, p + p / 4, 1);
    return cyclic.count && cyclic.cost <= padded.cost ? p - 1 : 2 * padded.length;
}

void prepare(const FftPlan& plan, Hartley& data, RealPlace* places, Cpx* kernel)
{
    const i64 p = plan.dims[0].n, others = p - 1, root = fft_find_root(p);
    RealPlace *const from = places, *const to = places + others;
    // The kernel is divided by the length: by the power of two in it only after its transform, as halves so small have no digits left. That
    // changes no digit in any precision.
    const double power_of_two = std::bit_floor(u64(data.length)), rest = double(data.length) / power_of_two;
    Real* const x = static_cast<Real*>(plan.work);
    const Roots roots(p);
    for (i64 k = 0, power = 1; k < others; ++k, power = multiply_modulo(power, root, p)) {
        const Cpx angle = roots(power);
        const Real value = Real((double(angle.re) + double(angle.im)) / rest);
        const i64 back = k ? others - k : 0;
        from[k] = to[back] = power;
        x[back] = value;
        if (data.length > others && k) x[data.length - k] = value;
    }
    plan.children[0].run(x, kernel);
    for (i64 k = 0; k <= data.length / 2; ++k) kernel[k] = {Real(kernel[k].re / power_of_two), Real(kernel[k].im / power_of_two)};
    data.from = from, data.to = to, data.kernel = kernel;
}

}  // namespace

bool solve_problem_dht_prime(FftPlan& plan)
{
    const auto [p, is, os] = plan.dims[0];
    if (plan.kind != Kind::r2r || !plan.is_single_1d() || plan.kinds[0] != R2rKind::dht || is != 1 || os != 1) return false;
    constexpr i64 longest_by_definition = by_precision(37, 59, 61), numbers_of_memory = 6;  // the latter for each element, at least
    if (p <= longest_by_definition || u64(p) > RealPlace(-1)) return false;
    if (!fft_has_memory(numbers_of_memory * p * sizeof(Cpx)) || !fft_is_prime(p)) return false;
    const i64 length = choose_length(p), bins = length / 2 + 1;
    const auto data = plan.create_data<Hartley>(bins * sizeof(Cpx) + 2 * p * sizeof(RealPlace));
    if (!data || !plan.create_work(length * sizeof(Real) + bins * sizeof(Cpx)) || !fft_plan_create_children(plan, 2)) return false;
    data->length = length;

    Real* const x = static_cast<Real*>(plan.work);
    child(plan, 0).as(Kind::r2c, -1).shape({length, 1, 1}).on(x, x + length);
    child(plan, 1).as(Kind::c2r, 1).shape({length, 1, 1}).on(x + length, x);
    child(plan, 0).measure = child(plan, 1).measure = false;
    plan.install<execute_hartley>("execute_hartley");
    if (!fft_plan_children(plan)) return false;
    Cpx* const kernel = reinterpret_cast<Cpx*>(data + 1);
    prepare(plan, *data, reinterpret_cast<RealPlace*>(kernel + bins), kernel);
    return true;
}

}  // namespace VFFT

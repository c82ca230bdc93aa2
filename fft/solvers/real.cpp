// Transforms between reals and half a spectrum: by one codelet where the length has one, else through a complex transform. A
// sequence of even length takes one of half the length.
#include "fft/codelets/passes/fold.hpp"
#include "fft/codelets/passes/r2r_passes.hpp"
#include "fft/core/move.hpp"
#include "fft/core/twiddle.hpp"
#include "fft/solvers/real_direct.hpp"

namespace VFFT {
namespace {

// Says nothing of howmany_rank, which the solvers have to test themselves.
bool is_interleaved(const FftPlan& plan, Kind kind) { return plan.kind == kind && !plan.split && plan.rank == 1; }

// Strides count elements of their own side: reals on one, complex numbers on the other.
bool is_dense(const FftPlan& plan) { return plan.dims[0].is == 1 && plan.dims[0].os == 1; }

// ---- One codelet ----

void execute_r2c_direct(const FftPlan& plan, const Real* in, Cpx* out) { plan.get_data<RealDirect>().run(in, &out->re); }
void execute_c2r_direct(const FftPlan& plan, const Cpx* in, Real* out) { plan.get_data<RealDirect>().run(&in->re, out); }

// Alone, sequences of 21 samples have a faster chain.
bool suits_codelet(const FftPlan& plan)
{
    // A measuring plan passes whatever its length. Otherwise the limit depends on whether the
    // transform is dense and alone; a single strided one counts as a batch here.
    const i64 n = plan.dims[0].n;
    const bool alone = is_dense(plan) && !plan.howmany_rank;
    return plan.measure || (alone ? n <= longest_direct_alone && n != 21 : n <= longest_direct_batch);
}

// A contiguous transform alone needs nothing of its plan: the codelet is the executor.
bool solve_contiguous(FftPlan& plan, const char* executor)
{
    if (plan.howmany_rank != 0 || !is_dense(plan)) return false;
    // A length without such a codelet leaves `execute` null, which returns false and sends
    // solve_direct on to the general lookup.
    plan.execute = find_single_real_codelet(plan.dims[0].n, plan.sign), plan.executor = executor;
    return plan.execute;
}

bool solve_direct(FftPlan& plan, Kind kind, const char* executor)
{
    if (!is_interleaved(plan, kind)) return false;
    if (solve_contiguous(plan, executor)) return true;
    if (!suits_codelet(plan)) return false;
    const auto [n, is, os] = plan.dims[0];
    const bool forward = kind == Kind::r2c;
    // The stride of the reals comes first and that of the spectrum second, in both directions,
    // hence the swap.
    const RealLayout layout = forward ? RealLayout{is, os} : RealLayout{os, is};
    if (forward) plan.install<execute_r2c_direct>(executor);
    else plan.install<execute_c2r_direct>(executor);
    // The last two arguments are the reals in one element of input and output: a sample is 1, a
    // bin is 2.
    return use_codelet(plan, find_real_codelet(n, plan.sign, layout), layout, forward ? 1 : 2, forward ? 2 : 1);
}

// ---- Even lengths ----

Real* reals(Cpx* z) { return &z->re; }

// The child reads samples 2j and 2j + 1 as one complex number. For n = 8 it turns 4 such numbers
// into 4 bins, from which unfold makes the 5 of the half spectrum in place, so `out` must have
// room for n / 2 + 1.
void execute_r2c(const FftPlan& plan, const Real* in, Cpx* out)
{
    plan.children[0].run(in, out);
    unfold(out, out, &plan.get_data<Cpx>(), plan.dims[0].n / 2);
}

// The reverse order: for n = 8, 5 bins fold into 4 complex numbers, which fill exactly the 8 reals
// of `out`. The child then works there in place, and its result already is the samples in order.
void execute_c2r(const FftPlan& plan, const Cpx* in, Real* out)
{
    fold(in, reinterpret_cast<Cpx*>(out), &plan.get_data<Cpx>(), plan.dims[0].n / 2);
    plan.children[0].run(out, out);
}

void execute_c2r_lower_half(const FftPlan& plan, const Cpx* in, Real* out)
{
    fold_lower_half(in, reinterpret_cast<Cpx*>(out), &plan.get_data<Cpx>(), plan.dims[0].n / 2);
    plan.children[0].run(out, out);
}

// Dense transforms only.
bool solve_even(FftPlan& plan)
{
    const i64 half = plan.dims[0].n / 2;
    if (!fft_plan_create_children(plan, 1)) return false;
    Problem& complex = child(plan, 0).as(Kind::c2c, plan.sign).shape({half, 1, 1});
    // Backward the fold has put its numbers into `out` before the child runs, so the child must be
    // planned in place there.
    if (plan.kind != Kind::r2c) complex.on(plan.out, plan.out);
    if (!fft_plan_children(plan)) return false;

    Cpx* const roots = plan.create_data<Cpx>(half * sizeof(Cpx));
    if (!roots) return false;
    fft_twiddles_real_half(roots, half);
    // Parting the short spectrum into those of the even and odd samples brings a factor of 1/2.
    // Forward it goes into the roots once, here; the backward fold has no such factor, so its
    // roots stay whole.
    if (plan.kind == Kind::r2c)
        for (i64 k = 0; k < half; ++k) roots[k] = {Real(roots[k].re / 2), Real(roots[k].im / 2)};
    return true;
}

// ---- Odd lengths: a complex transform, half of which is for nothing. Prime ones have a Hartley transform of half the work ----

// The plan's data are zeros, with which the caller's numbers are paired.
void execute_r2c_odd(const FftPlan& plan, const Real* in, Cpx* out)
{
    const i64 n = plan.dims[0].n;
    const Scratch scratch(plan);
    Cpx* const z = scratch;
    pair_samples(in, &plan.get_data<Real>(), z, n);
    plan.children[0].run(z, z);
    // Bin 0 is the sum of real samples, so its imaginary part is set to exactly 0, whatever
    // rounding the child left.
    z[0].im = 0;
    // The remaining bins are conjugates of these: for n = 7, bins 4 to 6 mirror 3 to 1.
    copy_1d(z, out, n / 2 + 1, 1, 1);
}

void execute_c2r_odd(const FftPlan& plan, const Cpx* in, Real* out)
{
    const i64 n = plan.dims[0].n;
    const Scratch scratch(plan);
    Cpx* const z = scratch;
    pair_bins(in, &plan.get_data<Cpx>(), z, n);
    plan.children[0].run(z, z);
    // The real parts are the samples. The imaginary ones belong to the zero partner and are
    // dropped behind the n numbers of `z`, where solve_odd has reserved room.
    part_samples(z, out, reals(z + n), n);
}

// With H the Hartley transform, bin k is (H[k] + H[n - k]) / 2 and, as imaginary part, (H[n - k] -
// H[k]) / 2. This needs all of H first, hence the work buffer between the two steps.
void execute_r2c_hartley(const FftPlan& plan, const Real* in, Cpx* out)
{
    const Scratch scratch(plan);
    plan.children[0].run(in, scratch);
    hartley_to_spectrum({plan.dims[0].n}, scratch, &out->re);
}

// Bin k gives H[k] = re - im and H[n - k] = re + im. A Hartley transform is its own inverse up to
// a factor of n, so the same kind of child serves both directions.
void execute_c2r_hartley(const FftPlan& plan, const Cpx* in, Real* out)
{
    const Scratch scratch(plan);
    spectrum_to_hartley({plan.dims[0].n}, &in->re, scratch);
    plan.children[0].run(scratch, out);
}

bool solve_odd(FftPlan& plan)
{
    const i64 n = plan.dims[0].n, bins = n / 2 + 1;
    // n complex numbers for `z` and `bins` more for the n reals that execute_c2r_odd discards: for
    // n = 7, 4 complex numbers hold 8 reals.
    if (!plan.create_work((n + bins) * sizeof(Cpx)) || !fft_plan_create_children(plan, 1)) return false;
    child(plan, 0).as(Kind::r2r, -1).shape({n, 1, 1}).on(plan.work, plan.work).kinds[0] = R2rKind::dht;
    // Only this one solver is tried. If it takes the child, the executor installed by the caller
    // is replaced, and no plan data are needed.
    if (plan_with(plan.children[0], "solve_problem_dht_prime")) {
        if (plan.kind == Kind::r2c) plan.install<execute_r2c_hartley>("execute_1d_r2c_hartley");
        else plan.install<execute_c2r_hartley>("execute_1d_c2r_hartley");
        return true;
    }
    // The child keeps its length, strides and buffers from above; only its kind and sign change.
    child(plan, 0).as(Kind::c2c, plan.sign);
    // These zeros serve either direction: forward as n reals, of which `bins` complex numbers hold
    // n + 1, backward as `bins` complex ones.
    return plan.create_data<Cpx>(bins * sizeof(Cpx)) && fft_plan_children(plan);
}

// ---- Strides: a dense transform between copies ----

void execute_r2c_discrete(const FftPlan& plan, const Real* in, Cpx* out)
{
    const auto [n, is, os] = plan.dims[0];
    const Scratch scratch(plan);
    Cpx* const dense = scratch;
    // The buffer holds the samples first and the spectrum afterwards, as the child works in place.
    copy_1d(in, reals(dense), n, is, 1);
    plan.children[0].run(dense, dense);
    copy_1d(dense, out, n / 2 + 1, 1, os);
}

void execute_c2r_discrete(const FftPlan& plan, const Cpx* in, Real* out)
{
    const auto [n, is, os] = plan.dims[0];
    const Scratch scratch(plan);
    Cpx* const dense = scratch;
    copy_1d(in, dense, n / 2 + 1, is, 1);
    plan.children[0].run(dense, dense);
    copy_1d(reals(dense), out, n, 1, os);
}

bool solve_strided(FftPlan& plan)
{
    const i64 n = plan.dims[0].n;
    // Room for the spectrum is enough for the samples too: 5 complex numbers for n = 8 are 10
    // reals, 4 for n = 7 are 8.
    if (!plan.create_work((n / 2 + 1) * sizeof(Cpx)) || !fft_plan_create_children(plan, 1)) return false;
    // The same transform with strides of 1, so planning the child cannot lead back to this
    // function.
    child(plan, 0).shape({n, 1, 1}).on(plan.work, plan.work);
    return fft_plan_children(plan);
}

// ---- Transforms of one number ----

// Copies to `out` and zeros to `zeros`, if there are any.
void copy_numbers(const FftPlan& plan, const Real* in, i64 in_reals, Real* out, i64 out_reals, Real* zeros)
{
    Dimension loops[max_rank], clearing[max_rank];
    for (int d = 0; d < plan.howmany_rank; ++d) {
        const auto [n, is, os] = plan.howmany[d];
        // Distances become reals: spectra 3 bins apart are 6 reals apart. An input stride of 0
        // makes `clearing` read the same zero for each member.
        loops[d] = {n, is * in_reals, os * out_reals}, clearing[d] = {n, 0, os * out_reals};
    }
    copy_nd(in, out, loops, plan.howmany_rank);
    const Real zero = 0;
    if (zeros) copy_nd(&zero, zeros, clearing, plan.howmany_rank);
}

// A transform of length 1 is the identity: the bin's real part is the sample and its imaginary
// part is 0. Backward, the imaginary part is ignored.
void execute_r2c_nop(const FftPlan& plan, const Real* in, Cpx* out) { copy_numbers(plan, in, 1, &out->re, 2, &out->im); }
void execute_c2r_nop(const FftPlan& plan, const Cpx* in, Real* out) { copy_numbers(plan, &in->re, 2, out, 1, nullptr); }

}  // namespace

// In half precision batches have no solver of their own.
constexpr int most_loops = by_precision(0, 0, 1);

bool solve_problem_r2c_1d_direct(FftPlan& plan)
{
    // In single and double precision this admits no batch at all; in half precision a batch of one
    // loop passes too.
    return plan.howmany_rank <= most_loops && solve_direct(plan, Kind::r2c, "execute_r2c_1d_direct");
}

bool solve_problem_c2r_1d_direct(FftPlan& plan)
{
    return plan.howmany_rank <= most_loops && solve_direct(plan, Kind::c2r, "execute_c2r_1d_direct");
}

bool solve_problem_r2c_many_direct(FftPlan& plan)
{
    return plan.howmany_rank == 1 && solve_direct(plan, Kind::r2c, "execute_r2c_many_direct");
}

bool solve_problem_c2r_many_direct(FftPlan& plan)
{
    return plan.howmany_rank == 1 && solve_direct(plan, Kind::c2r, "execute_c2r_many_direct");
}

bool solve_problem_r2c_1d(FftPlan& plan)
{
    if (!is_interleaved(plan, Kind::r2c) || plan.howmany_rank != 0) return false;
    const bool strided = !is_dense(plan), odd = plan.dims[0].n % 2;
    // Strides are asked about before parity: a strided transform of odd length is first made
    // dense, and its child then meets the odd case. The executor is installed before solving
    // because solve_odd may replace it.
    if (strided) plan.install<execute_r2c_discrete>("execute_1d_r2c_discrete");
    else if (odd) plan.install<execute_r2c_odd>("execute_1d_r2c_odd");
    else plan.install<execute_r2c>("execute_1d_r2c");
    return strided ? solve_strided(plan) : odd ? solve_odd(plan) : solve_even(plan);
}

bool solve_problem_c2r_1d(FftPlan& plan)
{
    if (!is_interleaved(plan, Kind::c2r) || plan.howmany_rank != 0) return false;
    const bool strided = !is_dense(plan), odd = plan.dims[0].n % 2;
    if (strided) plan.install<execute_c2r_discrete>("execute_1d_c2r_discrete");
    else if (odd) plan.install<execute_c2r_odd>("execute_1d_c2r_odd");
    else plan.install<execute_c2r>("execute_1d_c2r");
    // The tests must come in the same order as those above, since each executor relies on the
    // children, work buffer and data that its own solve function prepares.
    return strided ? solve_strided(plan) : odd ? solve_odd(plan) : solve_even(plan);
}

// A row of an image that becomes twice as wide.
bool solve_problem_c2r_1d_upsampling(FftPlan& plan)
{
    plan.install<execute_c2r_lower_half>("execute_c2r_1d_upsampling");
    // solve_even treats this kind as it does c2r: the child works in place in `out` and the roots
    // are not halved.
    return is_interleaved(plan, Kind::upsampling_row) && plan.howmany_rank == 0 && solve_even(plan);
}

bool solve_problem_r2c_nop(FftPlan& plan)
{
    plan.install<execute_r2c_nop>("execute_r2c_nop");
    // Batches with any number of loops pass, as copy_numbers walks all of them.
    return is_interleaved(plan, Kind::r2c) && plan.dims[0].n == 1;
}

bool solve_problem_c2r_nop(FftPlan& plan)
{
    plan.install<execute_c2r_nop>("execute_c2r_nop");
    return is_interleaved(plan, Kind::c2r) && plan.dims[0].n == 1;
}

}  // namespace VFFT

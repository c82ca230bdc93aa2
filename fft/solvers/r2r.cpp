// Transforms between reals, in one dimension. Every kind is a transform between reals and half a spectrum, or a complex one,
// between a pass that arranges the samples and one that arranges the result.
#include <algorithm>

#include "fft/codelets/passes/r2r.hpp"
#include "fft/core/move.hpp"
#include "fft/core/twiddle.hpp"
#include "fft/solvers/real_direct.hpp"

namespace VFFT {
namespace {

// What the passes know about their transform.
struct Pass {
    i64 n;
    Wave wave;
    const Cpx *roots, *doubled_roots;
};

// The two passes and the transform between them, whose length is that of the reals on one side of it.
struct Reduction {
    Kind kind;
    i64 sign, length;
    void (*before)(const Pass& pass, const Real* in, Real* out);
    void (*behind)(const Pass& pass, const Real* in, Real* out);
};

const Cpx* bins(const Real* p) { return reinterpret_cast<const Cpx*>(p); }
Cpx* bins(Real* p) { return reinterpret_cast<Cpx*>(p); }

void copy(const Pass& p, const Real* in, Real* out) { std::copy_n(in, p.n, out); }

Reduction reduce(R2rKind kind, i64 n)
{
    switch (kind) {
        case R2rKind::r2hc:
            return {Kind::r2c, -1, n, copy, [](auto& p, auto in, auto out) { spectrum_to_halfcomplex(bins(in), out, p.n); }};
        case R2rKind::hc2r:
            return {Kind::c2r, 1, n, [](auto& p, auto in, auto out) { halfcomplex_to_spectrum(in, bins(out), p.n); }, copy};
        case R2rKind::dht:
            return {Kind::r2c, -1, n, copy, [](auto& p, auto in, auto out) { spectrum_to_hartley(bins(in), out, p.n); }};
        case R2rKind::redft00:
        case R2rKind::rodft00:
            return {Kind::r2c, -1, kind == R2rKind::redft00 ? 2 * (n - 1) : 2 * (n + 1),
                [](auto& p, auto in, auto out) { mirror_samples(p.wave, in, out, p.n); },
                [](auto& p, auto in, auto out) { take_real_or_imaginary(p.wave, bins(in), out, p.n); }};
        case R2rKind::redft10:
        case R2rKind::rodft10:
            return {Kind::r2c, -1, n, [](auto& p, auto in, auto out) { sort_samples(p.wave, in, out, p.n); },
                [](auto& p, auto in, auto out) { rotate_out(p.wave, bins(in), out, p.doubled_roots, p.n); }};
        case R2rKind::redft01:
        case R2rKind::rodft01:
            return {Kind::c2r, 1, n, [](auto& p, auto in, auto out) { rotate_in(p.wave, in, bins(out), p.roots, p.n); },
                [](auto& p, auto in, auto out) { unsort_samples(p.wave, in, out, p.n); }};
        case R2rKind::redft11:
        case R2rKind::rodft11:
            if (n % 2)
                return {Kind::r2c, -1, n, [](auto& p, auto in, auto out) { permute_samples(p.wave, in, out, p.n); },
                    [](auto& p, auto in, auto out) { permute_spectrum(p.wave, bins(in), out, p.n); }};
            return {Kind::c2c, -1, n / 2, [](auto& p, auto in, auto out) { pair_ends_in(p.wave, in, bins(out), p.roots, p.n); },
                [](auto& p, auto in, auto out) { pair_ends_out(p.wave, bins(in), out, p.doubled_roots, p.n); }};
    }
    return {};
}

struct R2r {
    Pass pass;
    Reduction reduction;
    i64 buffer;  // reals in each half of the work buffer
};

// Data change between the two halves with every step.
void execute_r2r(const FftPlan& plan, const Real* in, Real* out)
{
    const auto& [pass, reduction, buffer] = plan.get_data<R2r>();
    const auto [n, is, os] = plan.dims[0];
    const Scratch scratch(plan);
    Real *const first = scratch, *const second = first + buffer;
    if (is != 1) copy_1d(in, first, n, is, 1);
    reduction.before(pass, is == 1 ? in : first, second);
    plan.children[0].run(second, first);
    reduction.behind(pass, first, os == 1 ? out : second);
    if (os != 1) copy_1d(second, out, n, 1, os);
}

// Types II to IV rotate their spectrum.
bool rotates(R2rKind kind) { return (kind >= R2rKind::redft01 && kind <= R2rKind::redft11) || kind >= R2rKind::rodft01; }

void make_roots(Cpx* roots, Cpx* doubled_roots, i64 count, R2rKind kind, i64 n)
{
    const bool type_4 = kind == R2rKind::redft11 || kind == R2rKind::rodft11;
    for (i64 k = 0; k < count; ++k) {
        roots[k] = type_4 ? fft_twiddle_exact(8 * k + 1, 16 * n) : fft_twiddle_exact(k, 4 * n);
        doubled_roots[k] = {Real(2 * roots[k].re), Real(2 * roots[k].im)};
    }
}

// ---- One codelet ----

void execute_r2r_direct(const FftPlan& plan, const Real* in, Real* out) { plan.get_data<RealDirect>().run(in, out); }

void execute_dht_direct(const FftPlan& plan, const Real* in, Real* out)
{
    const auto& direct = plan.get_data<RealDirect>();
    const auto [n, is, os] = plan.dims[0];
    direct.run(in, out);
    for (i64 t = 0; t < direct.howmany; ++t, out += direct.out_distance)
        for (i64 k = 1; k <= (n - 1) / 2; ++k) {
            const Real re = out[k * os], im = out[(n - k) * os];
            out[k * os] = re - im, out[(n - k) * os] = re + im;
        }
}

bool is_kind(const FftPlan& plan, R2rKind kind)
{
    return plan.kind == Kind::r2r && plan.rank == 1 && plan.howmany_rank <= 1 && plan.kinds[0] == kind;
}

// Transforms to, from or in halfcomplex order. From 64 on they are faster through half a spectrum.
bool solve_halfcomplex(FftPlan& plan, R2rKind kind, i64 sign)
{
    const auto [n, is, os] = plan.dims[0];
    if (!is_kind(plan, kind) || (n > 32 && !plan.measure)) return false;
    const RealLayout layout = sign == -1 ? RealLayout::halfcomplex(n, is, os) : RealLayout::halfcomplex(n, os, is);
    return use_codelet(plan, find_real_codelet(n, sign, layout), layout, 1, 1);
}

}  // namespace

bool solve_problem_r2hc_direct(FftPlan& plan)
{
    plan.install<execute_r2r_direct>("execute_r2hc_direct");
    return solve_halfcomplex(plan, R2rKind::r2hc, -1);
}

bool solve_problem_hc2r_direct(FftPlan& plan)
{
    plan.install<execute_r2r_direct>("execute_hc2r_direct");
    return solve_halfcomplex(plan, R2rKind::hc2r, 1);
}

bool solve_problem_dht_direct(FftPlan& plan)
{
    plan.install<execute_dht_direct>("execute_dht_direct");
    return solve_halfcomplex(plan, R2rKind::dht, -1);
}

bool solve_problem_redft00_direct(FftPlan& plan)
{
    const auto [n, is, os] = plan.dims[0];
    plan.install<execute_r2r_direct>("execute_redft00_direct");
    return is_kind(plan, R2rKind::redft00) && use_codelet(plan, find_redft00_codelet(n), {is, os, 0, 0}, 1, 1);
}

bool solve_problem_r2r_1d(FftPlan& plan)
{
    if (plan.kind != Kind::r2r || !plan.is_single_1d()) return false;
    const R2rKind kind = plan.kinds[0];
    const i64 n = plan.dims[0].n, roots = rotates(kind) ? n / 2 + 1 : 0;
    const Reduction reduction = reduce(kind, n);
    if (reduction.length < 1) return false;

    const auto data = plan.create_data<R2r>(2 * roots * sizeof(Cpx));
    if (!data) return false;
    Cpx* const table = reinterpret_cast<Cpx*>(data + 1);
    *data = {{n, kind >= R2rKind::rodft00 ? Wave::sine : Wave::cosine, table, table + roots}, reduction, std::max(n, reduction.length) + 2};

    if (!plan.create_work(2 * data->buffer * sizeof(Real)) || !fft_plan_create_children(plan, 1)) return false;
    Real* const work = static_cast<Real*>(plan.work);
    child(plan, 0).as(reduction.kind, reduction.sign).shape({reduction.length, 1, 1}).on(work + data->buffer, work);
    plan.install<execute_r2r>("execute_r2r");
    if (!fft_plan_children(plan)) return false;
    make_roots(table, table + roots, roots, kind, n);
    return true;
}

}  // namespace VFFT

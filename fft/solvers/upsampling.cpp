// Enlarges an image of reals by its spectrum: transformed, shifted by phases, laid into a larger spectrum of zeros and
// transformed back. The output is what a band-limited image shows between the given points.
#include <algorithm>
#include <cmath>

#include "fft/core/plan.hpp"

namespace VFFT {
namespace {

struct Factor {
    Wide re, im;
};

// The factors of the small spectrum's rows, with the scale of the whole, and of its columns. Where the spectrum becomes larger, its
// last frequency is split between the positive and the negative one, so it counts half.
struct Phases {
    const Factor *rows, *columns;
};

Factor phase(double angle, double scale) { return {Wide(scale * std::cos(angle)), Wide(scale * std::sin(angle))}; }

// The frequencies of an axis of length n that becomes m long. All of them: then those above n/2 are the negative ones, and n/2 itself
// stands for both signs, whose shifts add up to a cosine where the spectrum doesn't become larger. Of half a spectrum, the transform back
// to reals takes no more than that.
void fill_phases(Factor* factors, bool all, i64 n, i64 m, double shift, double scale)
{
    const double step = 2 * M_PI * shift / double(m);
    for (i64 k = 0; k < (all ? n : n / 2 + 1); ++k)
        factors[k] = phase(step * double(2 * k > n ? k - n : k), 2 * k == n && n < m ? scale / 2 : scale);
    if (all && n % 2 == 0 && n == m) factors[n / 2].im = 0;
}

void place_row(const Cpx* in, Cpx* out, Factor row, const Factor* columns, i64 bins)
{
    for (i64 j = 0; j < bins; ++j) {
        const Factor f = {row.re * columns[j].re - row.im * columns[j].im, row.re * columns[j].im + row.im * columns[j].re};
        out[j] = {Real(in[j].re * f.re - in[j].im * f.im), Real(in[j].re * f.im + in[j].im * f.re)};
    }
}

void execute_upsampling_2d(const FftPlan& plan, const Real* in, Real* out)
{
    const auto& [rows, columns] = plan.get_data<Phases>();
    const i64 n = plan.dims[0].n, m = plan.howmany[0].n, bins = plan.dims[1].n / 2 + 1, large_bins = plan.howmany[1].n / 2 + 1;
    const Scratch scratch(plan);
    Cpx *const small = scratch, *const large = small + n * bins;
    plan.children[0].run(in, small);
    std::fill_n(large, m * large_bins, Cpx{0, 0});
    const auto place = [&](i64 k, i64 to, Factor row) { place_row(small + k * bins, large + to * large_bins, row, columns, bins); };
    for (i64 k = 0; k < n; ++k) place(k, 2 * k > n ? m - n + k : k, rows[k]);
    if (n % 2 == 0 && n < m) place(n / 2, m - n / 2, {rows[n / 2].re, -rows[n / 2].im});
    plan.children[1].run(large, large);
    plan.children[2].run(large, out);
}

}  // namespace

bool solve_problem_upsampling_2d(FftPlan& plan)
{
    if (plan.kind != Kind::upsampling_2d) return false;
    const i64 n0 = plan.dims[0].n, n1 = plan.dims[1].n, m0 = plan.howmany[0].n, m1 = plan.howmany[1].n;
    const i64 bins = n1 / 2 + 1, large_bins = m1 / 2 + 1;
    const auto phases = plan.create_data<Phases>((n0 + bins) * sizeof(Factor));
    if (!phases || !plan.create_work((n0 * bins + m0 * large_bins) * sizeof(Cpx)) || !fft_plan_create_children(plan, 3)) return false;
    Factor* const rows = reinterpret_cast<Factor*>(phases + 1);
    fill_phases(rows, true, n0, m0, plan.shift[0], 1 / (double(m0) * double(m1)));
    fill_phases(rows + n0, false, n1, m1, plan.shift[1], 1);
    *phases = {rows, rows + n0};

    Cpx *const small = static_cast<Cpx*>(plan.work), *const large = small + n0 * bins;
    const Dimension image[] = {{n0, n1, bins}, {n1, 1, 1}};
    child(plan, 0).as(Kind::r2c, -1).shape(image, 2).single().on(plan.in, small);
    child(plan, 1).as(Kind::c2c, 1).shape({m0, large_bins, large_bins}).batch({bins, 1, 1}).on(large, large);
    child(plan, 2).as(m1 == 2 * n1 ? Kind::upsampling_row : Kind::c2r, 1).shape({m1, 1, 1}).batch({m0, large_bins, m1}).on(large, plan.out);
    plan.install<execute_upsampling_2d>("execute_upsampling_2d");
    return fft_plan_children(plan);
}

}  // namespace VFFT

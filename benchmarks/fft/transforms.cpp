// Transforms: a plan is made beforehand, and a call executes it, or with _planning makes it and destroys it. Sizes are the lengths, and how
// many there are in a batch (128). Steps are the points of all.
#include <cmath>
#include <cstring>
#include <memory>

#include "benchmarks/frame.hpp"
#include "include/vfft.h"

namespace {

// How the transforms of a call lie. In rows, those of half spectra are shorter.
struct Layout {
    std::vector<int> lengths;
    int howmany = 1, stride = 1, distance = 1, spectrum = 1;
};

Layout layout_of(const bench::Wish& wish)
{
    const int n = wish.size(0, 1), second = wish.size(1, n), howmany = wish.size(1, 128);
    if (wish.options == "" || wish.options == "planning") return {{n}};
    if (wish.options == "strided") return {{n}, 1, 16};
    if (wish.options == "rows") return {{n}, howmany, 1, n, n / 2 + 1};
    if (wish.options == "columns") return {{n}, howmany, howmany};
    if (wish.options == "2d") return {{n, second}};
    if (wish.options == "3d") return {{n, second, wish.size(2, second)}};
    bench::refuse("layout " + wish.options);
}

// One for each dimension.
struct Kinds {
    unsigned kinds[3];
    operator const unsigned*() const { return kinds; }
};

const std::vector<std::string> usual = {
    "/64", "/1000", "/1009", "/4096", "/1048576", "_rows/64", "_columns/64", "_2d/100", "_3d/32", "_planning/1000"};
const std::vector<std::string> usual_reals = {"/64", "/1000", "_2d/100"};

// A transform from one array to another; `operations` is the factor before points log2(points). The last arguments are those of the
// function that plans. A complex number is an array of two.
struct Transform {
    template <class Plan, class In, class Out, class... Options, class... Given> Transform(const std::string& name,
        const std::vector<std::string>& usual, double operations, void (*execute)(Plan), void (*destroy)(Plan),
        Plan (*plan_many)(int, const int*, int, In*, const int*, int, int, Out*, const int*, int, int, Options...), Given... options)
    {
        bench::Listed(name, usual, [=](const bench::Wish& wish) {
            const Layout all = layout_of(wish);
            double points = all.howmany;
            for (const int n : all.lengths) points *= n;
            const std::size_t room = 2 * all.stride * (points + 2 * points / all.lengths.back());  // for spectra, too
            const std::shared_ptr<double[]> in(new double[room]), out(new double[room]());
            // Small positive numbers in every precision: real members that are zero would not share a transform.
            std::memset(in.get(), 0x3c, room * sizeof(double));
            constexpr bool half = std::is_array_v<In> != std::is_array_v<Out>;  // one side is half a spectrum
            const int from = half && std::is_array_v<In> ? all.spectrum : all.distance,
                      to = half && std::is_array_v<Out> ? all.spectrum : all.distance;
            const auto make_plan = [=] {
                return plan_many(int(all.lengths.size()), all.lengths.data(), all.howmany, reinterpret_cast<In*>(in.get()), nullptr,
                    all.stride, from, reinterpret_cast<Out*>(out.get()), nullptr, all.stride, to, options...);
            };
            const std::shared_ptr<std::remove_pointer_t<Plan>> plan(make_plan(), destroy);
            if (!plan) bench::refuse("plan of that size for " + name);
            bench::Call call{
                operations * points * std::log2(points / all.howmany), points, [execute, plan, in, out] { execute(plan.get()); }};
            if (wish.options == "planning") call.run = [=] { destroy(make_plan()); };
            return call;
        });
    }
};

// The transforms of one precision, whose names begin with one letter for complex data and another for real ones.
struct Transforms {
    template <class Execute, class Destroy, class Complex, class Forward, class Backward, class Real> Transforms(const std::string& complex,
        const std::string& real, Execute execute, Destroy destroy, Complex plan_dft, Forward plan_r2c, Backward plan_c2r, Real plan_r2r)
    {
        Transform(complex + "dft", usual, 5, execute, destroy, plan_dft, ARX_FFT_FORWARD, 0);
        Transform(complex + "dft_backward", {"/1000"}, 5, execute, destroy, plan_dft, ARX_FFT_BACKWARD, 0);
        Transform(real + "dft_r2c", usual, 2.5, execute, destroy, plan_r2c, 0);
        Transform(real + "dft_c2r", usual, 2.5, execute, destroy, plan_c2r, 0);
        unsigned kind = ARX_FFT_R2HC;  // with which the others begin, in this order
        for (const char* name :
            {"r2hc", "hc2r", "dht", "redft00", "redft01", "redft10", "redft11", "rodft00", "rodft01", "rodft10", "rodft11"})
            Transform(real + name, usual_reals, 2.5, execute, destroy, plan_r2r, Kinds{kind, kind, kind}, 0), ++kind;
    }
};
#define TRANSFORMS(PREFIX)                                                                                              \
    PREFIX##execute, PREFIX##destroy_plan, PREFIX##plan_many_dft, PREFIX##plan_many_dft_r2c, PREFIX##plan_many_dft_c2r, \
        PREFIX##plan_many_r2r
const Transforms in_double("z", "d", TRANSFORMS(arx_fft_));
const Transforms in_single("c", "s", TRANSFORMS(arx_fftf_));
const Transforms in_half("h", "r", TRANSFORMS(arx_ffth_));

// From half to single precision.
#define SCALED(kind) usual_reals, 5, arx_ffth_execute, arx_ffth_destroy_plan, arx_ffth_plan_many_dft_scale##kind
const Transform hscaled("hscaled", SCALED(), ARX_FFT_FORWARD, 0);
const Transform rscaled_r2c("rscaled_r2c", SCALED(_r2c), 0);
const Transform rscaled_c2r("rscaled_c2r", SCALED(_c2r), 0);

}  // namespace

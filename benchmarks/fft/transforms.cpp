// Transforms: a plan is made beforehand, and a call executes it. Steps are the points of all transforms.
#include <cmath>
#include <cstring>
#include <memory>

#include "benchmarks/frame.hpp"
#include "include/vfft.h"

namespace {

// How the transforms of a benchmark of size n lie: howmany of rank dimensions, each n long.
struct Layout {
    int rank, howmany, stride, distance;
};
Layout single(int) { return {1, 1, 1, 1}; }
Layout strided(int) { return {1, 1, 16, 1}; }
Layout rows(int n) { return {1, 128, 1, n}; }
Layout columns(int) { return {1, 128, 128, 1}; }
Layout square(int) { return {2, 1, 1, 1}; }
Layout cube(int) { return {3, 1, 1, 1}; }

// A plan from one array to another; `operations` is the factor before points log2(points).
template <class Plan> bench::Routine routine(const char* name, std::vector<int> sizes, double operations, Layout (*layout)(int),
    Plan (*plan_many)(Layout, const int* lengths, void* in, void* out), void (*execute)(Plan), void (*destroy)(Plan))
{
    const auto points = [=](int n) { return layout(n).howmany * std::pow(n, layout(n).rank); };
    return {name, std::move(sizes),
        [=](double n) {
            return bench::Work{operations * points(n) * layout(n).rank * std::log2(n), points(n)};
        },
        [=](int n) {
            const auto [rank, howmany, stride, distance] = layout(n);
            const int lengths[] = {n, n, n};  // as many as the rank says
            const std::size_t room = (std::pow(n, rank) - 1) * stride + (howmany - 1) * double(distance) + 1;
            const std::shared_ptr<double[]> in(new double[2 * room]), out(new double[2 * room]());
            // Small positive numbers in every precision: real members that are zero would not share a transform.
            std::memset(in.get(), 0x3c, 2 * room * sizeof(double));
            const std::shared_ptr<std::remove_pointer_t<Plan>> plan(plan_many(layout(n), lengths, in.get(), out.get()), destroy);
            return [execute, plan, in, out] { execute(plan.get()); };
        }};
}

}  // namespace

// What follows the layout are the last arguments of the function that plans.
#define TRANSFORM(name, PREFIX, kind, In, Out, operations, sizes, layout, ...)                                                 \
    static const bench::Listed name(routine<PREFIX##plan>(                                                                     \
        #name, std::vector<int> sizes, operations, layout,                                                                     \
        [](Layout all, const int* n, void* in, void* out) {                                                                    \
            return PREFIX##plan_many_##kind(all.rank, n, all.howmany, static_cast<In*>(in), nullptr, all.stride, all.distance, \
                static_cast<Out*>(out), nullptr, all.stride, all.distance, __VA_ARGS__);                                       \
        },                                                                                                                     \
        PREFIX##execute, PREFIX##destroy_plan));
#define COMPLEX(name, PREFIX, sizes, layout) TRANSFORM(name, PREFIX, dft, PREFIX##complex, PREFIX##complex, 5, sizes, layout, -1, 0)
#define REAL(name, PREFIX, Real, sizes, layout)                                          \
    TRANSFORM(name##_r2c, PREFIX, dft_r2c, Real, PREFIX##complex, 2.5, sizes, layout, 0) \
    TRANSFORM(name##_c2r, PREFIX, dft_c2r, PREFIX##complex, Real, 2.5, sizes, layout, 0)
#define COSINE(name, PREFIX, Real, type, sizes, layout) \
    TRANSFORM(name, PREFIX, r2r, Real, Real, 2.5, sizes, layout, std::vector<unsigned>(3, ARX_FFT_REDFT##type).data(), 0)

#define TRANSFORMS(complex_letter, real_letter, PREFIX, Real)                                                         \
    COMPLEX(complex_letter##dft, PREFIX, ({12, 64, 256, 656, 1000, 1009, 1024, 15936, 4096, 16384, 1 << 20}), single) \
    COMPLEX(complex_letter##dft_strided, PREFIX, ({12, 64, 128, 1000, 4096}), strided)                                \
    COMPLEX(complex_letter##dft_rows, PREFIX, ({4, 12, 16, 64, 128, 1000, 4096}), rows)                               \
    COMPLEX(complex_letter##dft_columns, PREFIX, ({12, 64, 128, 1000, 4096}), columns)                                \
    COMPLEX(complex_letter##dft_2d, PREFIX, ({32, 100, 1024}), square)                                                \
    COMPLEX(complex_letter##dft_3d, PREFIX, ({32, 100}), cube)                                                        \
    REAL(real_letter##dft, PREFIX, Real, ({12, 64, 1000, 1009, 4096, 16384}), single)                                 \
    REAL(real_letter##dft_rows, PREFIX, Real, ({12, 64, 1000}), rows)                                                 \
    REAL(real_letter##dft_columns, PREFIX, Real, ({12, 64, 1000}), columns)                                           \
    REAL(real_letter##dft_2d, PREFIX, Real, ({32, 100, 1024}), square)                                                \
    COSINE(real_letter##redft11, PREFIX, Real, 11, ({64, 225}), single)                                               \
    COSINE(real_letter##redft10, PREFIX, Real, 10, ({12, 64, 1000}), single)                                          \
    COSINE(real_letter##redft10_2d, PREFIX, Real, 10, ({8, 100}), square)

TRANSFORMS(z, d, arx_fft_, double)
TRANSFORMS(c, s, arx_fftf_, float)
TRANSFORMS(h, r, arx_ffth_, __fp16)

// From half to single precision.
#define SCALED(name, kind, In, Out, sizes, layout, ...) TRANSFORM(name, arx_ffth_, dft_scale##kind, In, Out, 5, sizes, layout, __VA_ARGS__)
SCALED(hscaled, , arx_ffth_complex, arx_fftf_complex, ({16, 64, 256, 1000, 1024, 4096}), single, -1, 0)
SCALED(hscaled_rows, , arx_ffth_complex, arx_fftf_complex, ({4, 16, 64}), rows, -1, 0)
SCALED(hscaled_columns, , arx_ffth_complex, arx_fftf_complex, ({16, 64, 1000}), columns, -1, 0)
SCALED(hscaled_2d, , arx_ffth_complex, arx_fftf_complex, ({100}), square, -1, 0)
SCALED(rscaled_r2c, _r2c, __fp16, arx_fftf_complex, ({64, 1000}), single, 0)
SCALED(rscaled_c2r, _c2r, arx_ffth_complex, float, ({64, 1000}), single, 0)

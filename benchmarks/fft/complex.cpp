// Complex transforms: a plan is made beforehand, and a call executes it. Steps are the points of all transforms.
#include <cmath>
#include <memory>

#include "benchmarks/frame.hpp"
#include "include/vfft.h"

namespace {

// How the transforms of a benchmark of size n lie: howmany of rank dimensions, each n long.
struct Layout {
    int rank, howmany, stride, distance;
};

template <class Complex, class Plan, class PlanMany, class Execute> bench::Routine routine(
    const char* name, std::vector<int> sizes, Layout (*layout)(int), PlanMany plan_many, Execute execute, void (*destroy)(Plan))
{
    const auto points = [=](int n) { return layout(n).howmany * std::pow(n, layout(n).rank); };
    return {name, std::move(sizes),
        [=](double n) {
            return bench::Work{5 * points(n) * layout(n).rank * std::log2(n), points(n)};
        },
        [=](int n) {
            const auto [rank, howmany, stride, distance] = layout(n);
            const int lengths[] = {n, n, n};  // as many as the rank says
            const std::size_t room = (std::pow(n, rank) - 1) * stride + (howmany - 1) * double(distance) + 1;
            const std::shared_ptr<Complex[]> in(new Complex[room]()), out(new Complex[room]());
            const std::shared_ptr<std::remove_pointer_t<Plan>> plan(
                plan_many(rank, lengths, howmany, in.get(), nullptr, stride, distance, out.get(), nullptr, stride, distance, -1, 0),
                destroy);
            return [=] { execute(plan.get(), in.get(), out.get()); };
        }};
}

}  // namespace

// The expressions may use n.
#define TRANSFORM(name, PREFIX, sizes, rank, howmany, stride, distance)     \
    static const bench::Listed name(routine<PREFIX##complex, PREFIX##plan>( \
        #name, std::vector<int> sizes,                                      \
        []([[maybe_unused]] int n) {                                        \
            return Layout{rank, howmany, stride, distance};                 \
        },                                                                  \
        PREFIX##plan_many_dft, PREFIX##execute_dft, PREFIX##destroy_plan));
#define TRANSFORMS(letter, PREFIX)                                                                \
    TRANSFORM(letter##dft, PREFIX, ({12, 64, 256, 656, 1000, 1009, 1024, 15936, 4096, 16384, 1 << 20}), 1, 1, 1, 1) \
    TRANSFORM(letter##dft_strided, PREFIX, ({12, 64, 128, 1000, 4096}), 1, 1, 16, 1)              \
    TRANSFORM(letter##dft_rows, PREFIX, ({12, 64, 128, 1000, 4096}), 1, 128, 1, n)                \
    TRANSFORM(letter##dft_columns, PREFIX, ({12, 64, 128, 1000, 4096}), 1, 128, 128, 1)           \
    TRANSFORM(letter##dft_2d, PREFIX, ({32, 100, 1024}), 2, 1, 1, 1)                              \
    TRANSFORM(letter##dft_3d, PREFIX, ({32, 100}), 3, 1, 1, 1)

TRANSFORMS(z, arx_fft_)
TRANSFORMS(c, arx_fftf_)
TRANSFORMS(h, arx_ffth_)

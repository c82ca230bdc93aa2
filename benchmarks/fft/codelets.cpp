// The codelets of stages in double precision, by radix: a call runs a stage of 512 columns, which are its steps.
#define VFFT_BITS 64
#include "fft/codelets/real/stages.hpp"

#include <cmath>
#include <memory>

#include "benchmarks/frame.hpp"

namespace {

using namespace VFFT;

constexpr int columns = 512;

// The radices for which find(radix) has a codelet.
template <class Find> std::vector<int> radices(Find find)
{
    std::vector<int> found;
    for (int radix = 2; radix <= 64; ++radix)
        if (find(radix)) found.push_back(radix);
    return found;
}

template <class Find> bench::Routine routine(const char* name, Find find, FftStage stage)
{
    return {name, radices(find),
        [](double radix) {
            return bench::Work{5 * columns * radix * std::log2(radix), columns};
        },
        [=](int radix) {
            const int room = (columns + 1) * radix;
            const std::shared_ptr<Cpx[]> in(new Cpx[room]()), out(new Cpx[room]()), twiddles(new Cpx[room]());
            return [=] {
                FftStage all = stage;
                all.codelet = find(radix), all.radix = radix, all.twiddles = twiddles.get();
                all.codelet(&all, in.get(), out.get());
            };
        }};
}

}  // namespace

// A first stage has all its columns in one block, one in the middle has a few blocks, and in a last one each is its own.
#define STAGE(name, m, l)                       \
    static const bench::Listed name##_codelets( \
        routine(#name, [](u64 radix) { return name.find(radix, -1); }, {nullptr, m, l, 1, 1, nullptr, 0, -1}));
STAGE(neon_first, columns, 1)
STAGE(neon_last, 1, columns)
STAGE(sve_first, columns, 1)
STAGE(sve_middle, columns / 8, 8)
STAGE(sve_last, 1, columns)
STAGE(sve_dit_first, columns, 1)
STAGE(sve_dit_last, 1, columns)

// The two ends of a chain for real data: columns of reals, and bins up to the middle one.
#define REAL_STAGE(name, place, sign, m, l, together)                                                    \
    static const bench::Listed name##_codelets(                                                          \
        routine(#name, [](u64 radix) { return find_real_stage(sign, StagePlace::place, radix, false); }, \
            {nullptr, m, l, together, together, nullptr, 0, sign, together}));
REAL_STAGE(real_end_forward, real_end, -1, 1, 1, columns)
REAL_STAGE(real_end_backward, real_end, 1, 1, 1, columns)
REAL_STAGE(complex_end_forward, complex_end, -1, 1, 2 * columns - 2, 1)
REAL_STAGE(complex_end_backward, complex_end, 1, 2 * columns - 2, 1, 1)

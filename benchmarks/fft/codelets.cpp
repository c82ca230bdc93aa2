// The complex codelets in double precision, by radix: a call runs a stage of 512 columns, which are its steps.
#define VFFT_BITS 64
#include "fft/codelets/codelets.hpp"

#include <cmath>
#include <memory>

#include "benchmarks/frame.hpp"

namespace {

using namespace VFFT;

constexpr int columns = 512;
const std::vector<int> radices = {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 23, 24, 29, 31, 32, 37, 64};

// A first stage has all its columns in one block, a last one has each in its own.
bench::Routine routine(const char* name, const Codelets<StageFn>& codelets, bool last)
{
    return {name, radices,
        [](double radix) {
            return bench::Work{5 * columns * radix * std::log2(radix), columns};
        },
        [=, &codelets](int radix) {
            const std::shared_ptr<Cpx[]> in(new Cpx[columns * radix]()), out(new Cpx[columns * radix]()),
                twiddles(new Cpx[columns * radix]());
            const auto codelet = codelets.find(radix, -1);
            return [=] {
                const FftStage stage{codelet, last ? 1ul : columns, last ? columns : 1ul, 1, 1, twiddles.get(), u64(radix), -1, 0, 0};
                codelet(&stage, in.get(), out.get());
            };
        }};
}

}  // namespace

#define STAGE(name, last) static const bench::Listed name##_codelets(routine(#name, name, last));
STAGE(neon_first, false)
STAGE(neon_last, true)
STAGE(sve_first, false)
STAGE(sve_last, true)

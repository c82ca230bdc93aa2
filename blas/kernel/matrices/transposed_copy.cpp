// Transposes squares of 4 x 4 elements in registers: gathered loads or scattered stores would cost one for every element. The last squares
// overlap those before them. Where there are fewer than 4 steps or lanes, narrower rectangles take the place of squares.
#include "blas/kernel/matrices/transposed_copy.hpp"

#include <algorithm>

#include "blas/kernel/matrices/panel_copy.hpp"
#include "blas/kernel/matrices/rectangle.hpp"

namespace blas::kernel {
namespace {

template <class T> constexpr int64_t strip = 256 / sizeof(T);  // steps, which are whole lines of the cache in x

template <int width, int length, class T> void copy_rectangles(int64_t steps, int64_t lanes, const Operand<T>& x, T* copy, int64_t distance)
{
    const auto conjugate = conjugation<T>(x.conjugate);
    for (int64_t first = 0; first < steps; first += strip<T>)
        for (int64_t i = 0; i < lanes; i += width) {
            const int64_t lane = std::min(i, lanes - width);
            const T* line[4];
            unroll<4>([&](auto k) INLINED { line[k] = x.first + first + (lane + k) * x.lane_stride; });
            T* to = copy + lane + first * distance;
            const auto copy_next = [&] INLINED {
                Rectangle<T, width, length>(line, conjugate).store(to, distance);
                unroll<4>([&](auto k) INLINED { line[k] += length; });
                to += length * distance;
            };
            int64_t rest = std::min(strip<T>, steps - first);
            for (; rest >= length; rest -= length) copy_next();
            if (rest == 0) continue;
            unroll<4>([&](auto k) INLINED { line[k] -= length - rest; });
            to -= (length - rest) * distance;
            copy_next();
        }
}

// What doesn't fit the caches waits for every line that it writes: each step has lines of its own, and comes to the next one too late for
// a prefetcher. So it goes by blocks in which every step writes two lines, and fetches the next two.
template <class T> [[gnu::noinline]] void copy_large(int64_t steps, int64_t lanes, const Operand<T>& x, T* copy, int64_t distance)
{
    constexpr int64_t line = 64 / sizeof(T);
    const auto part = [](int64_t size, int64_t left) { return left < 2 * size ? left : size; };
    for (int64_t step = 0, height; step < steps; step += height) {
        height = part(strip<T>, steps - step);
        for (int64_t lane = 0, width; lane < lanes; lane += width) {
            width = part(2 * line, lanes - lane);
            T* const to = copy + lane + step * distance;
            for (int64_t i = 0; i < height; ++i) {
                __builtin_prefetch(to + 2 * line + i * distance, 1);
                __builtin_prefetch(to + 3 * line + i * distance, 1);
            }
            copy_rectangles<4, 4>(height, width, x.from(lane, step), to, distance);
        }
    }
}

// One step whose lanes are neighbours, or one lane whose steps are neighbours in the copy, too.
template <class T> void copy_line(int64_t length, const Operand<T>& x, T* copy)
{
    const svbool_t negated = negated_places<T>(x.conjugate);
    for_each_vector<T>(
        length, [&](svbool_t active, auto* to, auto* from) INLINED { svst1(active, to, negate<T>(negated, svld1(active, from))); },
        reals(copy), reals(x.first));
}

}  // namespace

template <class T> void copy_transposed(int64_t steps, int64_t lanes, const Operand<T>& x, T* copy, int64_t distance)
{
    if (lanes == 1 && distance == 1) return copy_line(steps, x, copy);
    if (steps == 1 && x.lane_stride == 1) return copy_line(lanes, x, copy);
    if (steps >= 4 && lanes >= 4) {
        const bool fits = steps * lanes * int64_t(sizeof(T)) <= 1 << 20;  // with x, into 2 MiB of cache
        return fits ? copy_rectangles<4, 4>(steps, lanes, x, copy, distance) : copy_large(steps, lanes, x, copy, distance);
    }
    unroll<3>([&](auto i) INLINED {
        constexpr int few = i + 1;
        if (lanes == few && steps < 4) copy_rectangles<few, 1>(steps, lanes, x, copy, distance);
        else if (lanes == few) copy_rectangles<few, 4>(steps, lanes, x, copy, distance);
        else if (lanes >= 4 && steps == few) copy_rectangles<4, few>(steps, lanes, x, copy, distance);
    });
}

#define INSTANTIATE(T) template void copy_transposed(int64_t, int64_t, const Operand<T>&, T*, int64_t);
INSTANTIATE(float)
INSTANTIATE(double)
INSTANTIATE(Complex<float>)
INSTANTIATE(Complex<double>)
INSTANTIATE(Fp16)
INSTANTIATE(Complex<Fp16>)

}  // namespace blas::kernel

// Products of columns with columns: vectors run along the steps, and a tile has a vector of sums for each of its elements.
#include <algorithm>

#include "blas/kernel/matrices/panel_copy.hpp"
#include "blas/kernel/products/short_product.hpp"
#include "blas/kernel/products/tile.hpp"

namespace blas::kernel {
namespace {

// sum += x y, for complex numbers the products of the real (turn 0) or of the imaginary parts (1) of x.
template <class T, int turn> INLINE void add_products(svbool_t lanes, Vector<T>& sum, Vector<T> x, Vector<T> y)
{
    if constexpr (is_complex<T>) accumulate_turned<turn>(lanes, sum, x, y);
    else accumulate(lanes, sum, x, y);
}

// Adds up groups of `width` neighbours, a power of 2: the results of all N vectors follow each other in the first of them. These are
// the additions of a sum over one vector, in the same order, but they serve all vectors at once.
template <int N, class V> INLINE void add_neighbours(Registers<V, N> sum, int64_t width)
{
    constexpr int half = (N + 1) / 2;
    for (; width > 1; width /= 2) {
        unroll<half>([&](auto i) INLINED {
            const V &x = sum[2 * i], &y = sum[std::min(2 * i + 1, N - 1)];
            sum[i] = add(svuzp1(x, y), svuzp2(x, y));
        });
        if constexpr (N > 1) return add_neighbours<half>(sum.template part<0, half>(), width / 2);
    }
}

// Stores the totals of N vectors one after the other.
template <int N, class R> INLINE void store_totals(Registers<Vector<R>, N> sum, R* totals)
{
    using S = Sve<R>;
    add_neighbours<N>(sum, S::lanes());
    unroll<(N + S::quad - 1) / S::quad>([&](auto i) INLINED { svst1_vnum(S::below(i * S::lanes(), N), totals, i, sum[i]); });
}
template <int N, class R> INLINE void store_totals(Registers<Vector<R>, N> sum, Complex<R>* totals)
{
    using S = Sve<R>;
    constexpr int half = (N + 1) / 2;
    registers<Vector<R>, 2 * half>([&](auto part) INLINED {
        unroll<half>([&](auto i) INLINED {
            const Vector<R>&x = sum[2 * i], &y = sum[std::min(2 * i + 1, N - 1)];
            part[i] = svuzp1(x, y);
            part[half + i] = svuzp2(x, y);
        });
        const auto re = part.template part<0, half>(), im = part.template part<half, half>();
        add_neighbours<half>(re, S::lanes() / 2);
        add_neighbours<half>(im, S::lanes() / 2);
        unroll<(N + S::quad - 1) / S::quad>(
            [&](auto i) INLINED { svst2_vnum(S::below(i * S::lanes(), N), reals(totals), 2 * i, svcreate2(re[i], im[i])); });
    });
}

// A tile of H long lanes by W short ones becomes one of W by H.
template <int H, int W, class V> INLINE Registers<V, H * W> transposed(Registers<V, H * W> sum)
{
    Registers<V, H * W> t;
    unroll<H * W>([&](auto i) INLINED { t.at[i] = sum.at[i / W + i % W * H]; });
    return t;
}

// c += alpha times the totals, which are columns of `rows` elements.
template <class T> INLINE void add_totals(int64_t rows, int64_t columns, const T* totals, const ShortResult<T>& r, T* c)
{
    const Vector<T> alpha = repeat(r.alpha);
    const svbool_t negated = negated_places<T>(r.conjugate);
    const int64_t ldc = r.ldc;
    for (int64_t i = 0; i < rows; i += per_vector<T>()) {
        const svbool_t here = Sve<Real<T>>::below(i * parts<T>, rows * parts<T>), kept = r.replace ? svpfalse() : here;
        const T *sum = totals + i, *const end = sum + rows * columns;
        for (T* to = c + i; sum < end; sum += rows, to += ldc)
            svst1(
                here, reals(to), add_multiple<T>(here, svld1(kept, reals(to)), alpha, conjugate_sum<T>(negated, svld1(here, reals(sum)))));
    }
}

template <class T, int H, int W>
[[gnu::noinline]] void add_tile(int64_t steps, const T* x, int64_t ldx, const T* y, int64_t ldy, const ShortResult<T>& result, T* c)
{
    using R = Real<T>;
    using S = Sve<R>;
    const int64_t end = steps * parts<T>, lanes = S::lanes();
    const R *column_x[H], *column_y[W];
    unroll<H>([&](auto i) INLINED { column_x[i] = reals(x + i * ldx); });
    unroll<W>([&](auto j) INLINED { column_y[j] = reals(y + j * ldy); });
    T totals[H * W];
    registers<Vector<T>, H * W>([&](auto sum) INLINED {
        unroll<H * W>([&](auto i) INLINED { sum[i] = S::zero(); });
        int64_t step = 0;
        const auto add_steps = [&](svbool_t here) INLINED {
            registers<Vector<T>, H>([&](auto u) INLINED {
                unroll<H>([&](auto i) INLINED { load_at(here, column_x[i], step, u[i]); });
                unroll<W>([&](auto j) INLINED {
                    Vector<T> v;
                    load_at(here, column_y[j], step, v);
                    unroll<parts<T>>([&](auto turn) INLINED {
                        unroll<H>([&](auto i) INLINED { add_products<T, turn>(here, sum[j * H + i], u[i], v); });
                    });
                });
            });
            advance(step, lanes);
        };
        for (int64_t groups = end / (4 * lanes); groups > 0; --groups) unroll<4>([&](auto) INLINED { add_steps(S::all()); });
        while (step < end) add_steps(S::below(step, end));
        if (result.across) store_totals<H * W>(transposed<H, W>(sum), totals);
        else store_totals<H * W>(sum, totals);
    });
    add_totals(result.across ? W : H, result.across ? H : W, totals, result, c);
}

}  // namespace

template <class T> void copy_lanes(int64_t steps, int64_t few, const Operand<T>& y, T* copy)
{
    // Steps that aren't neighbours yet are those of a panel with lanes and steps exchanged.
    if (y.step_stride != 1) copy_panel(few, steps, Operand<T>{y.first, y.step_stride, y.lane_stride, y.conjugate}, copy);
    else
        for (int64_t lane = 0; lane < few; ++lane) copy_panel(steps, 1, y.from(lane, 0), copy + lane * steps);
}

template <class T>
void add_product_by_steps(int64_t steps, int64_t many, int64_t few, const Operand<T>& x, const Operand<T>& y, const ShortResult<T>& result)
{
    const int64_t ldx = x.lane_stride, ldy = y.lane_stride;
    const auto tiles = [&](auto heights, auto widest) INLINED {
        for_each_panel(heights, 1, 0, many, [&](auto H, int64_t i, int64_t) INLINED {
            for_each_even_panel<widest>(few, 1, [&](auto W, int64_t j) INLINED {
                add_tile<T, H, W>(steps, x.first + i * ldx, ldx, y.first + j * ldy, ldy, result, result.at(i, j));
            });
        });
    };
    if (few <= 2) tiles(Widths<8, 4, 2, 1>(), std::integral_constant<int, 2>());
    else tiles(Widths<4, 2, 1>(), std::integral_constant<int, 6>());
}

}  // namespace blas::kernel

#define INSTANTIATE(T)                                                                                                          \
    namespace blas::kernel {                                                                                                    \
    template void copy_lanes(int64_t, int64_t, const Operand<T>&, T*);                                                          \
    template void add_product_by_steps(int64_t, int64_t, int64_t, const Operand<T>&, const Operand<T>&, const ShortResult<T>&); \
    }

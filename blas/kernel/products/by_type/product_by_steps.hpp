// Products of columns with columns: vectors run along the steps, and a tile has a vector of sums for each of its elements.
//
// Halves are multiplied and added up in half precision, and the places of a sum are widened before they are added to each other. Vectors of
// bf16 numbers become two of floats: the even steps and the odd ones or, of complex numbers, the real parts and the imaginary ones, which
// have a sum each.
#include <algorithm>

#include "blas/kernel/matrices/panel_copy.hpp"
#include "blas/kernel/products/matrix_reader.hpp"
#include "blas/kernel/products/short_product.hpp"

namespace blas::kernel {
namespace {

template <class X> constexpr bool is_bf16 = std::is_same_v<Real<X>, Bf16>;
template <class X> using StepLanes = Sve<std::conditional_t<is_bf16<X>, Fp16, Real<X>>>;  // as they lie in memory
template <class X> constexpr int vectors_per_load = is_bf16<X> ? 2 : 1;
template <class X> constexpr int sums_by_steps = is_bf16<X> ? parts<X> : 1;

// The tile for very few short lanes, and the one for more: long lanes by short ones, with all the sums that leave registers for operands.
struct Shape {
    int height, width;
};
template <class X> constexpr Shape slim = {8, 2};
template <class X> constexpr Shape broad = {4, 6};
template <> constexpr Shape slim<Bf16> = {8, 1};
template <> constexpr Shape broad<Bf16> = {4, 4};
template <> constexpr Shape slim<Complex<Bf16>> = {6, 1};
template <> constexpr Shape broad<Complex<Bf16>> = {3, 4};

// The vector of steps from number `step` on.
template <class R, class Vectors> INLINE void load_steps(svbool_t active, const R* column, int64_t step, Vectors x)
{
    load_at(active, column, step, x[0]);
}
template <class Vectors> INLINE void load_steps(svbool_t active, const Bf16* column, int64_t step, Vectors x)
{
    svfloat16_t both;
    load_at(active, reinterpret_cast<const Fp16*>(column), step, both);
    x[0] = svreinterpret_f32(svlsl_x(svptrue_b32(), svreinterpret_u32(both), 16));
    x[1] = svreinterpret_f32(svand_x(svptrue_b32(), svreinterpret_u32(both), 0xffff0000));
}

// Adds products of x and y to the sums of an element, which lie `distance` vectors apart. They come in terms, one for all elements
// and then the next, because the products for one sum shouldn't follow each other.
template <class X> constexpr int terms = is_bf16<X> ? 2 * parts<X> : parts<X>;
template <class X, int term, class Sums, class Vectors>
INLINE void add_products(svbool_t active, Sums sum, int at, int distance, Vectors x, Vectors y)
{
    const svbool_t all = svptrue_b32();
    if constexpr (std::is_same_v<X, Complex<Bf16>>) {  // real parts are made of equal parts, imaginary ones of different parts
        constexpr int part = term % 2, part_of_x = term / 2, part_of_y = part_of_x ^ part;
        if constexpr (part_of_x + part_of_y == 2) subtract(all, sum[at], x[1], y[1]);
        else accumulate(all, sum[at + part * distance], x[part_of_x], y[part_of_y]);
    } else if constexpr (is_complex<X>) accumulate_part<term>(active, sum[at], x[0], y[0]);
    else accumulate(is_bf16<X> ? all : active, sum[at], x[term], y[term]);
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

// Whether places can be halved down to one. Those of 384 bits can't: there every total is a sum of its own.
INLINE bool is_power_of_2(uint64_t places) { return !(places & (places - 1)); }

// Stores the totals of N vectors one after the other.
template <int N, class R> INLINE void store_totals(Registers<Vector<R>, N> sum, R* totals)
{
    using S = Sve<R>;
    if (!is_power_of_2(S::lanes())) return unroll<N>([&](auto i) INLINED { totals[i] = svaddv(S::all(), sum[i]); });
    add_neighbours<N>(sum, S::lanes());
    unroll<(N + S::quad - 1) / S::quad>([&](auto i) INLINED { svst1_vnum(S::below(i * S::lanes(), N), totals, i, sum[i]); });
}
// The same for complex numbers: first the vectors of real parts, then those of imaginary ones. An element has `width` places of each.
template <int N, int all, class R> INLINE void store_totals(Registers<Vector<R>, all> part, int64_t width, Complex<R>* totals)
{
    using S = Sve<R>;
    constexpr int half = all / 2;
    const auto re = part.template part<0, half>(), im = part.template part<half, half>();
    if constexpr (half == N)
        if (!is_power_of_2(width))
            return unroll<N>([&](auto i) INLINED { totals[i] = {svaddv(S::all(), re[i]), svaddv(S::all(), im[i])}; });
    add_neighbours<half>(re, width);
    add_neighbours<half>(im, width);
    unroll<(N + S::quad - 1) / S::quad>(
        [&](auto i) INLINED { svst2_vnum(S::below(i * S::lanes(), N), reals(totals), 2 * i, svcreate2(re[i], im[i])); });
}
template <int N, class R> INLINE void store_totals(Registers<Vector<R>, N> sum, Complex<R>* totals)
{
    constexpr int half = (N + 1) / 2;
    if (!is_power_of_2(Sve<R>::lanes())) {
        const svbool_t im = negated_places<Complex<R>>(true), re = svnot_z(Sve<R>::all(), im);
        return unroll<N>([&](auto i) INLINED { totals[i] = {svaddv(re, sum[i]), svaddv(im, sum[i])}; });
    }
    registers<Vector<R>, 2 * half>([&](auto part) INLINED {
        unroll<half>([&](auto i) INLINED {
            const Vector<R>&x = sum[2 * i], &y = sum[std::min(2 * i + 1, N - 1)];
            part[i] = svuzp1(x, y);
            part[half + i] = svuzp2(x, y);
        });
        store_totals<N>(part, Sve<R>::lanes() / 2, totals);
    });
}

// Sums of halves, from even and from odd places.
INLINE svfloat32_t widen_even(svfloat16_t sum) { return svcvt_f32_x(svptrue_b32(), sum); }
INLINE svfloat32_t widen_odd(svfloat16_t sum) { return widen_even(svtrn2(sum, sum)); }
template <int N> INLINE void store_totals(Registers<svfloat16_t, N> sum, float* totals)
{
    registers<svfloat32_t, N>([&](auto wide) INLINED {
        unroll<N>([&](auto i) INLINED { wide[i] = add(widen_even(sum[i]), widen_odd(sum[i])); });
        store_totals<N>(wide, totals);
    });
}
template <int N> INLINE void store_totals(Registers<svfloat16_t, N> sum, Complex<float>* totals)
{
    registers<svfloat32_t, 2 * N>([&](auto part) INLINED {
        unroll<N>([&](auto i) INLINED { part[i] = widen_even(sum[i]), part[N + i] = widen_odd(sum[i]); });
        store_totals<N>(part, Sve<float>::lanes(), totals);
    });
}

// A tile of H long lanes by W short ones becomes one of W by H.
template <int H, int W, int all, class V> INLINE Registers<V, all> transposed(Registers<V, all> sum)
{
    Registers<V, all> t;
    unroll<all>([&](auto i) INLINED { t.at[i] = sum.at[i / (H * W) * (H * W) + i % (H * W) / W + i % W * H]; });
    return t;
}

// c += alpha times the totals, which are columns of `rows` elements.
template <class T> [[gnu::noinline]] void add_totals(int64_t rows, int64_t columns, const Wide<T>* totals, const ShortResult<T>& r, T* c)
{
    using A = Wide<T>;
    const Vector<A> alpha = repeat(r.alpha);
    const svbool_t negated = negated_places<A>(r.conjugate.x);
    const int64_t ldc = r.ldc;
    for (int64_t i = 0; i < rows; i += per_vector<A>()) {
        const svbool_t active = Sve<Real<A>>::below(i * parts<A>, rows * parts<A>), kept = r.replace ? svpfalse() : active;
        const A *sum = totals + i, *const end = sum + rows * columns;
        for (T* to = c + i; sum < end; sum += rows, to += ldc)
            store(active, reals(to),
                add_multiple<A>(active, load(kept, reals(to)), alpha, conjugate_sum<A>(negated, svld1(active, reals(sum)))));
    }
}

// The totals of a tile are columns of W elements if `across`, else of H.
template <class X, int H, int W>
[[gnu::noinline]] void sum_tile(int64_t steps, const X* x, int64_t ldx, const X* y, int64_t ldy, bool across, Wide<X>* totals)
{
    using S = StepLanes<X>;
    using V = Vector<Packed<X>>;
    constexpr int count = H * W, all = count * sums_by_steps<X>, loaded = vectors_per_load<X>;
    const int64_t end = steps * parts<X>, lanes = S::lanes();
    const Real<X>*column_x[H], *column_y[W];
    unroll<H>([&](auto i) INLINED { column_x[i] = reals(x + i * ldx); });
    unroll<W>([&](auto j) INLINED { column_y[j] = reals(y + j * ldy); });
    registers<V, all>([&](auto sum) INLINED {
        unroll<all>([&](auto i) INLINED { sum[i] = Sve<Real<Packed<X>>>::zero(); });
        int64_t step = 0;
        const auto add_steps = [&](svbool_t active) INLINED {
            registers<V, H * loaded>([&](auto u) INLINED {
                unroll<H>([&](auto i) INLINED { load_steps(active, column_x[i], step, u.template part<i * loaded, loaded>()); });
                unroll<W>([&](auto j) INLINED {
                    registers<V, loaded>([&](auto v) INLINED {
                        load_steps(active, column_y[j], step, v);
                        unroll<terms<X>>([&](auto term) INLINED {
                            unroll<H>([&](auto i) INLINED {
                                add_products<X, term>(active, sum, j * H + i, count, u.template part<i * loaded, loaded>(), v);
                            });
                        });
                    });
                });
            });
            advance(step, lanes);
        };
        for (int64_t groups = end / (4 * lanes); groups > 0; --groups) unroll<4>([&](auto) INLINED { add_steps(S::all()); });
        while (step < end) add_steps(S::below(step, end));
        const auto store = [&](auto sum) INLINED {
            if constexpr (all > count) store_totals<count>(sum, Sve<float>::lanes(), totals);
            else store_totals<count>(sum, totals);
        };
        if (across) store(transposed<H, W>(sum));
        else store(sum);
    });
}

}  // namespace

template <class X> void copy_lanes(int64_t steps, int64_t few, const Operand<X>& y, X* copy)
{
    // Steps that aren't neighbours yet are those of a panel with lanes and steps exchanged.
    if (y.step_stride != 1) copy_panel(few, steps, Operand<X>{y.first, y.step_stride, y.lane_stride, y.conjugate}, copy);
    else
        for (int64_t lane = 0; lane < few; ++lane) copy_panel(steps, 1, y.from(lane, 0), copy + lane * steps);
}

template <class X, class T>
void add_product_by_steps(int64_t steps, int64_t many, int64_t few, const Operand<X>& x, const Operand<X>& y, const ShortResult<T>& result)
{
    const int64_t ldx = x.lane_stride, ldy = y.lane_stride;
    const auto tiles = [&](auto heights, auto widest) INLINED {
        for_each_panel(heights, 1, 0, many, [&](auto H, int64_t i, int64_t) INLINED {
            for_each_even_panel<widest>(few, 1, [&](auto W, int64_t j) INLINED {
                Wide<X> totals[H * W];
                sum_tile<X, H, W>(steps, x.first + i * ldx, ldx, y.first + j * ldy, ldy, result.across, totals);
                add_totals(result.across ? W : H, result.across ? H : W, totals, result, result.at(i, j));
            });
        });
    };
    if (few <= slim<X>.width) tiles(TallTiles<slim<X>.height>(), std::integral_constant<int, slim<X>.width>());
    else tiles(TallTiles<broad<X>.height>(), std::integral_constant<int, broad<X>.width>());
}

}  // namespace blas::kernel

// X is the type of the operands, T that of C.
#define INSTANTIATE_RESULT(X, T)                      \
    template void blas::kernel::add_product_by_steps( \
        int64_t, int64_t, int64_t, const Operand<X>&, const Operand<X>&, const ShortResult<T>&);
#define INSTANTIATE(X)                                                               \
    template void blas::kernel::copy_lanes(int64_t, int64_t, const Operand<X>&, X*); \
    INSTANTIATE_RESULT(X, Wide<X>)

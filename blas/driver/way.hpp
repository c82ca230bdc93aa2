// Which way a product takes. C has m rows, n columns and sums of k steps; the long operand is A, or B if there are fewer rows than columns.
//
// | way      | products                                                    | because                                                 |
// |----------|-------------------------------------------------------------|---------------------------------------------------------|
// | in_place | m, n and k up to 64; or few rows and a B that isn't         | copying small matrices takes longer than multiplying;   |
// |          | transposed                                                  | at most a few rows of A are copied, to the stack        |
// | by_lanes | few rows or columns; the long operand has its lanes side by | its numbers serve few multiply-adds each, so they are   |
// |          | side in memory: A isn't transposed, or B is                 | read where they lie; the short operand is copied        |
// | by_steps | the same, fewer still; the long operand has its steps side  | the same, but every sum is one over vectors, and adding |
// |          | by side, and many of them                                   | up their places has to be worth it                      |
// | blocked  | all others                                                  | a number that is copied once serves many multiply-adds  |
//
// So 2000 x 3 with k = 500 goes by lanes with a plain A, and by steps with a transposed one, whatever the numbers are. The borders are
// where both sides of them take as many cycles.
//
// An element of C has the same bits whichever way it is made, with two exceptions: by steps its sum is made of several ones, and in a
// complex C with few rows the two terms of an imaginary part change places. A single row or column of C mostly doesn't come here: it is
// made as a matrix times a vector (`is_vector_product`), and has bits of its own.
#pragma once
#include <algorithm>

#include "blas/kernel/products/short_product.hpp"
#include "blas/kernel/products/small_product.hpp"
#include "blas/runtime/settings.hpp"
#include "simd/registers.hpp"

namespace blas::driver {

enum class Way { in_place, by_lanes, by_steps, blocked };

// How many rows or columns are few, by the type of the operands, and how many steps make up for each of them. 16-bit numbers are widened
// whenever they are read, and packed ones take little memory: they are packed sooner.
struct Borders {
    int64_t by_lanes, by_steps, steps_for_each;
};
template <class X> constexpr Borders borders = {12, 7, 48};
template <> inline constexpr Borders borders<float> = {44, 8, 64};
template <> inline constexpr Borders borders<double> = {44, 8, 32};
template <> inline constexpr Borders borders<Complex<float>> = {31, 8, 32};
template <> inline constexpr Borders borders<Complex<double>> = {31, 8, 16};

// A long operand of fewer 16-bit numbers isn't worth being read where it lies. Half of them are enough for real ones that are read only
// once; the border of complex ones shows in last bits.
template <class X> constexpr int64_t least_16_bit_numbers(bool read_again) { return is_complex<X> || read_again ? 256 : 128; }

// How long the sides of a small product are at most: where both operands are read where they lie, and where some elements must be copied,
// which few rows or columns aren't worth.
constexpr int64_t longest_in_place = 64, longest_with_copies = 32;

// So small an A^T B goes by steps from fewer of them on: it would leave the tiles of small products nearly empty.
constexpr int64_t tiny = 36, steps_for_tiny = 40;

// Others are made in place, too, if they would be made of packed blocks, but C has few rows or no side is longer than
// `longest_in_place`. If the operands are real and lie ready, that is also sooner
// - than by lanes, if C isn't wide and has up to `rows_for_each` rows for each column;
// - than by steps with up to `elements` of C, in more than `by_steps` rows or with fewer than `columns_for_each` columns for each.
struct FlatBorders {
    int64_t rows, columns, rows_for_each, elements, by_steps, columns_for_each;
};
constexpr FlatBorders flat = {32, 8, 7, 891, 6, 4};

// Whether there is a kernel that reads both operands where they lie: not if numbers X change their type on the way.
template <class X, class T> constexpr bool readable = std::is_same_v<X, T> && (std::is_same_v<T, Wide<T>> || std::is_same_v<T, Fp16>);

// Whether C is a matrix times a vector, and the matrix large enough to be worth another call. There is none for numbers of 16 bits.
INLINE bool is_vector_product(int64_t m, int64_t n, int64_t k) { return std::min(m, n) == 1 && k >= 4 && m * n * k >= 64; }

// Small products fit one block, so their sums aren't cut.
template <template <class> class A, template <class> class B, class X>
INLINE bool is_small(int64_t m, int64_t n, int64_t k, const A<X>& a, const B<X>& b)
{
    const GemmBlocking& size = blocking<X>();
    const int64_t longest = kernel::lies_ready(a, b) ? longest_in_place : longest_with_copies;
    return std::max({m, n, k}) <= longest && m <= size.p && k <= size.q && n <= size.r;
}

// Whether columns of B compete for the same places in the cache: they are better packed then.
template <class B> bool columns_compete(const B&) { return false; }
template <class X> bool columns_compete(const kernel::Operand<X>& b) { return kernel::compete_in_cache(b.lane_stride * sizeof(X)); }

// Whether a product that isn't small is made in place sooner than in the way that it would go otherwise.
template <class X, class A, class B> bool is_flat(Way otherwise, int64_t m, int64_t n, int64_t k, const A& a, const B& b)
{
    const GemmBlocking& size = blocking<X>();
    const int64_t rows = std::min(std::max({m, n, k}) <= longest_in_place ? longest_in_place : flat.rows, size.p);
    if (otherwise == Way::blocked) return m <= rows && std::min(k, size.q) <= kernel::most_copied_steps && !columns_compete(b);
    if (is_complex<X> || !kernel::lies_ready(a, b)) return false;
    if (otherwise == Way::by_lanes) return n <= std::max(m, flat.columns) && m <= std::min(rows, flat.rows_for_each * n);
    return m > 1 && m * n <= flat.elements && (m > flat.by_steps || n < flat.columns_for_each * m);
}

template <class X> Way short_way(int64_t m, int64_t n, int64_t k, const kernel::Operand<X>& a, const kernel::Operand<X>& b, int64_t ldc)
{
    const bool across = m < n;
    const kernel::Operand<X>& x = across ? b : a;
    const int64_t few = std::min(m, n), many = std::max(m, n);
    constexpr Borders most = borders<X>;
    if (x.lane_stride != 1) {
        const bool is_tiny = m * n <= tiny && a.step_stride == 1 && b.step_stride == 1;
        const bool has_many_steps = k >= most.steps_for_each * few || (is_tiny && k >= steps_for_tiny);
        return few <= most.by_steps && has_many_steps ? Way::by_steps : Way::blocked;
    }
    const bool read_again = few > kernel::Panels<kernel::Packed<X>>::Outer::full,  // for another panel of the short operand
        worth_it = std::is_same_v<X, Wide<X>> || many * k >= least_16_bit_numbers<X>(read_again);
    if (few > most.by_lanes || !worth_it || (read_again && kernel::compete_in_cache(x.step_stride * sizeof(X)))) return Way::blocked;
    return across && ldc > kernel::longest_row_step ? Way::blocked : Way::by_lanes;
}
template <class A, class B> Way short_way(int64_t, int64_t, int64_t, const A&, const B&, int64_t) { return Way::blocked; }

// C is a matrix of T.
template <class T, template <class> class A, template <class> class B, class X>
Way way(int64_t m, int64_t n, int64_t k, const A<X>& a, const B<X>& b, int64_t ldc)
{
    if (readable<X, T> && is_small(m, n, k, a, b)) return Way::in_place;
    const Way chosen = short_way(m, n, k, a, b, ldc);
    return readable<X, T> && is_flat<X>(chosen, m, n, k, a, b) ? Way::in_place : chosen;
}

}  // namespace blas::driver

// Only one triangle of C is computed: a packed product is cut along the diagonal of C. What lies beside it is added to C at once. The
// diagonal itself is covered with small squares, which are computed on their own and of which only the triangle goes to C. A small C is cut
// the same way, but its products read the factors where they lie.
//
// The second product of two factors is the first one's mirror image. In a square both are taken from the first.
#include "blas/driver/level3_update.hpp"

#include <array>
#include <cstring>
#include <numeric>

#include "blas/driver/gemm.hpp"
#include "blas/driver/level3.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/products/panel_product.hpp"

namespace blas::driver {
namespace {

// The side of a square, where the vector length doesn't ask for more. It shows in the last bits: a square is rounded before it is added.
template <class T> constexpr int64_t least_side = 8;
template <> constexpr int64_t least_side<float> = 48;
template <> constexpr int64_t least_side<double> = 24;
// Squares start where panels do.
template <class T> int64_t square_side() { return std::lcm(least_side<T>, kernel::inner_panel_lanes<T>()); }

// What becomes of the squares on the diagonal in a product: they are added alone, or together with their mirror image, or not at all.
enum class Squares { alone, with_image, left_out };

template <class T> struct Product {
    T alpha;
    const kernel::Operand<T>&a, &b;
    Squares squares;
};

// Some rows of A and columns of B as they lie packed.
template <class T> struct PackedProduct {
    Span rows, columns;
    int64_t depth;
    T alpha;
    const T *a, *b;

    const T* a_from(int64_t row) const { return a + (row - rows.from) * depth; }
    const T* b_from(int64_t column) const { return b + (column - columns.from) * depth; }
};

template <class T> class TriangleUpdate
{
public:
    explicit TriangleUpdate(const StoredTriangle<T>& c) : c(c), upper(c.triangle == Triangle::upper), packed(size, side * side) {}
    explicit operator bool() const { return bool(packed); }

    void add(int64_t k, std::initializer_list<Product<T>> products) const
    {
        const auto depth = [&](int64_t rest) { return balanced(rest, size.q); };
        for_each_column_block(c.n, size.r, k, depth, [&](const Span& columns, const Span& steps) {
            for (const Product<T>& product : products) add(product, columns, steps);
        });
    }

private:
    // The rows that meet the diagonal come first, in blocks that end where squares do.
    void add(const Product<T>& product, const Span& columns, const Span& steps) const
    {
        for_each_packed_product(
            packed, product.a, product.b, {columns, upper ? Span{0, columns.from} : Span{columns.to, c.n}}, columns, steps,
            [&](int64_t rest, bool) { return balanced(rest, size.p, side); }, up_to(side),
            [&](const Span& rows, const Span& part, const T* a, const T* b) {
                add_triangle({rows, part, steps.size(), product.alpha, a, b}, product.squares);
            });
    }

    void add_triangle(const PackedProduct<T>& product, Squares squares) const
    {
        const Span &rows = product.rows, &columns = product.columns;
        const auto add = [&](const Span& i, const Span& j) {
            if (i.size() > 0 && j.size() > 0)
                kernel::add_panel_product(i.size(), j.size(), product.depth, product.alpha, product.a_from(i.from), product.b_from(j.from),
                    at(i.from, j.from), c.ld);
        };
        const Span crossed{std::clamp(rows.from, columns.from, columns.to), std::clamp(rows.to, columns.from, columns.to)};
        add(rows, upper ? Span{crossed.to, columns.to} : Span{columns.from, crossed.from});
        for_each_span(crossed, up_to(side), [&](const Span& square) {
            add(upper ? Span{rows.from, square.from} : Span{square.to, rows.to}, square);
            if (squares != Squares::left_out) add_square(product, square.from, square.size(), squares == Squares::with_image);
        });
    }

    void add_square(const PackedProduct<T>& product, int64_t first, int64_t size, bool with_image) const
    {
        const T *const a = product.a_from(first), *const b = product.b_from(first);
        T* const to = at(first, first);
        if (!with_image) return kernel::add_triangle_product(c.triangle, c.hermitian, size, product.depth, product.alpha, a, b, to, c.ld);
        kernel::add_panel_product(size, size, product.depth, product.alpha, a, b, packed.beside(), size, true);
        kernel::add_square(c.triangle, c.hermitian, true, size, packed.beside(), to, c.ld);
    }

    T* at(int64_t i, int64_t j) const { return c.first + i + j * c.ld; }

    const StoredTriangle<T>& c;
    const bool upper;
    const int64_t side = square_side<T>();
    const GemmBlocking size{round_up(blocking<T>().p, side), blocking<T>().q, blocking<T>().r};
    const PackedBlocks<T> packed;
};

// Up to which order factors are read where they lie, by the cycles that this and packed blocks take. By one factor, packed squares have
// only one triangle. Some factors are copied panel by panel.
constexpr int64_t small_order = 16;
template <class T> constexpr int64_t small_order_of_two = is_complex<T> ? 24 : 48;
template <class T> bool is_small(int64_t n, int64_t k, bool two_factors)
{
    return n <= (two_factors ? small_order_of_two<T> : small_order) && k <= std::min(blocking<T>().q, kernel::most_copied_steps);
}

template <class T> constexpr auto negative_zeros = [] {
    std::array<T, small_order * small_order> square;
    square.fill(T(-0.0));
    return square;
}();

// C is a square on the diagonal.
template <class T> void update_square(
    int64_t k, T alpha, const kernel::Operand<T>& a, const kernel::Operand<T>& b, bool with_image, const StoredTriangle<T>& c)
{
    T square[small_order_of_two<T> * small_order_of_two<T>], beta{};
    if constexpr (!is_complex<T>)
        if (!with_image) {  // a product that is added to -0 keeps the sign of its zeros
            std::memcpy(square, negative_zeros<T>.data(), c.n * c.n * sizeof(T));
            beta = 1;
        }
    kernel::multiply_in_place<kernel::Operand<T>, kernel::Operand<T>, T>({c.n, c.n, k, a, b, square, c.n, alpha, beta});
    kernel::add_square(c.triangle, c.hermitian, with_image, c.n, square, c.first, c.ld);
}

// C is a few squares, and what lies beside them.
template <class T>
[[gnu::noinline]] void update_squares(int64_t k, T alpha, const Factor<T>& a, const Factor<T>* b, const StoredTriangle<T>& c)
{
    const kernel::Operand<T>& right = b ? b->right : a.right;
    for_each_span({0, c.n}, up_to(square_side<T>()), [&](const Span& square) {
        const int64_t first = square.from;
        update_square<T>(k, alpha, a.left.from(first, 0), right.from(first, 0), b,
            {c.triangle, c.hermitian, square.size(), c.first + first * (c.ld + 1), c.ld});
        const Span beside = c.triangle == Triangle::upper ? Span{0, first} : Span{square.to, c.n};
        if (beside.size() == 0) return;
        const auto add = [&](T factor, const kernel::Operand<T>& x, const kernel::Operand<T>& y) {
            kernel::multiply_in_place<kernel::Operand<T>, kernel::Operand<T>, T>({beside.size(), square.size(), k, x.from(beside.from, 0),
                y.from(first, 0), c.first + beside.from + first * c.ld, c.ld, factor, from_real<T>(1)});
        };
        add(alpha, a.left, right);
        if (b) add(conjugate_if(c.hermitian, alpha), b->left, a.right);
    });
}

}  // namespace

template <class T> void scale(T beta, const StoredTriangle<T>& c)
{
    if (equals(beta, Real<T>(1))) return;
    for (int64_t j = 0; j < c.n; ++j) {
        const int64_t from = c.triangle == Triangle::upper ? 0 : j, to = c.triangle == Triangle::upper ? j + 1 : c.n;
        T* const column = c.first + j * c.ld;
        if constexpr (is_complex<T>)
            if (c.hermitian) {
                scale(beta.re, Block<Real<T>>{2 * (to - from), 1, &column[from].re, 0});
                column[j].im = 0;
                continue;
            }
        scale(beta, Block<T>{to - from, 1, column + from, 0});
    }
}

template <class T> bool rank_k_update(int64_t k, T alpha, const Factor<T>& a, const Factor<T>* b, T beta, const StoredTriangle<T>& c)
{
    if (is_small<T>(c.n, k, b)) {
        scale(beta, c);
        if (c.n > least_side<T>) update_squares(k, alpha, a, b, c);
        else update_square(k, alpha, a.left, b ? b->right : a.right, b, c);
        return true;
    }
    const TriangleUpdate<T> update(c);
    if (!update) return false;
    scale(beta, c);
    if (!b) update.add(k, {{alpha, a.left, a.right, Squares::alone}});
    else
        update.add(
            k, {{alpha, a.left, b->right, Squares::with_image}, {conjugate_if(c.hermitian, alpha), b->left, a.right, Squares::left_out}});
    return true;
}

#define FOR_TYPE(T)                                   \
    template void scale(T, const StoredTriangle<T>&); \
    template bool rank_k_update(int64_t, T, const Factor<T>&, const Factor<T>*, T, const StoredTriangle<T>&);
FOR_TYPE(float)
FOR_TYPE(double)
FOR_TYPE(Complex<float>)
FOR_TYPE(Complex<double>)

}  // namespace blas::driver

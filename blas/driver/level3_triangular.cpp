// The triangular matrix is cut into squares on its diagonal, and rectangles beside them. With a square, some rows or columns of B are
// multiplied or solved in place. With the rectangle beside it they are added to others, by a plain product: a multiplication adds what they
// held before, a solution what they hold then.
//
// Plain products read a packed copy of these rows or columns, so B may be overwritten meanwhile. A multiplication needs those that it
// hasn't come to yet, a solution those that it has already solved: they go through B in opposite directions.
#include "blas/driver/level3_triangular.hpp"

#include "blas/driver/level3.hpp"
#include "blas/kernel/matrices/panel.hpp"
#include "blas/kernel/products/panel_product.hpp"
#include "blas/kernel/triangles/packed_triangle.hpp"
#include "blas/kernel/triangles/small_triangle.hpp"

namespace blas::driver {
namespace {

// The next block of a span that is cut from its first element on, whichever end it is walked from.
int64_t aligned(int64_t rest, int64_t size, bool backward) { return backward ? (rest - 1) % size + 1 : std::min(rest, size); }

template <class T> int64_t width(int64_t rest) { return few_panels(rest, kernel::Panels<T>::Outer::full); }

template <class T> struct Sweep {
    bool solves, upper;  // upper: op(A) is
    Side side;
    kernel::TriangularOperand<T> a;
    Block<T> b;
    GemmBlocking size;
    T *inner, *outer;  // packed blocks

    T* at(int64_t row, int64_t column) const { return b.first + row + column * b.ld; }

    // Multiplies or solves a part of B in place. The packed triangle meets the first of these rows or columns at step `diagonal`;
    // x is the packed block of B.
    void finish(const Span& rows, const Span& columns, int64_t steps, int64_t diagonal, T* x) const
    {
        const kernel::PackedTriangle<T> triangle{side, side == Side::left ? inner : outer, steps, diagonal, a.ahead};
        if (solves) kernel::solve_triangle(triangle, rows.size(), columns.size(), x, at(rows.from, columns.from), b.ld);
        else kernel::multiply_triangle<T>(triangle, rows.size(), columns.size(), x, at(rows.from, columns.from), b.ld);
    }
    void add_product(const Span& rows, const Span& columns, int64_t steps, const T* packed_columns) const
    {
        kernel::add_panel_product(
            rows.size(), columns.size(), steps, from_real<T>(solves ? -1 : 1), inner, packed_columns, at(rows.from, columns.from), b.ld);
    }

    // op(A) B for some columns of B, which are the outer block.
    void from_left(const Span& columns) const
    {
        for_each_span({0, b.m, solves == upper}, up_to(size.q), [&](const Span& steps) {
            const int64_t depth = steps.size();
            const Span beside = upper ? Span{0, steps.from} : Span{steps.to, b.m};
            const auto packed = [&](const Span& part) { return outer + (part.from - columns.from) * depth; };
            for_each_block_product(
                {{steps.from, steps.to, upper}, beside}, columns, [&](int64_t rest, bool) { return aligned(rest, size.p, upper); },
                width<T>, [&](const Span& rows) { kernel::pack_inner(depth, rows.size(), a.from(rows.from, steps.from), inner); },
                [&](const Span& part) {
                    if (solves) return;  // they are packed as they are solved
                    const auto x = kernel::right_operand<T>(Op::none, at(steps.from, part.from), b.ld);
                    kernel::pack_outer(depth, part.size(), x, packed(part));
                },
                [&](const Span& rows, const Span& part) {
                    const int64_t diagonal = rows.from - steps.from;
                    if (diagonal >= 0 && diagonal < depth) finish(rows, part, depth, diagonal, packed(part));
                    else add_product(rows, part, depth, packed(part));
                });
        });
    }

    // B op(A) for some columns of the result; the rows of B are the inner block.
    void from_right(const Span& columns) const
    {
        const auto add_others = [&] {
            for_each_span(upper ? Span{0, columns.from} : Span{columns.to, b.n}, up_to(size.q),
                [&](const Span& steps) { carry_over(steps, columns, false); });
        };
        if (solves) add_others();
        const bool backward = solves != upper;
        for_each_span(
            {columns.from, columns.to, backward}, [&](int64_t rest) { return aligned(rest, size.q, backward); },
            [&](const Span& steps) {
                carry_over(steps, upper ? Span{steps.to, columns.to} : Span{columns.from, steps.from}, true);
            });
        if (!solves) add_others();
    }

    // Adds the share of the columns `steps` of B to other columns. With `finishes`, they are finished themselves at the same time.
    void carry_over(const Span& steps, const Span& columns, bool finishes) const
    {
        const int64_t depth = steps.size();
        T* const beside = outer + (finishes ? depth * depth : 0);
        const auto packed = [&](const Span& part) { return beside + (part.from - columns.from) * depth; };
        for_each_block_product(
            {{0, b.m}}, columns, [&](int64_t rest, bool) { return std::min(rest, size.p); }, width<T>,
            [&](const Span& rows) {
                const auto x = kernel::left_operand<T>(Op::none, at(rows.from, steps.from), b.ld);
                if (!finishes || !solves) kernel::pack_inner(depth, rows.size(), x, inner);  // else they are packed as they are solved
                if (!finishes) return;
                if (rows.from == 0) kernel::pack_columns(solves, depth, a.from(steps.from, steps.from), outer);
                finish(rows, steps, depth, 0, inner);
            },
            [&](const Span& part) { kernel::pack_outer(depth, part.size(), a.from(part.from, steps.from), packed(part)); },
            [&](const Span& rows, const Span& part) { add_product(rows, part, depth, packed(part)); });
    }
};

template <class T> kernel::TriangularOperand<T> operand(const TriangularFactor<T>& a, bool upper, bool solves)
{
    const bool left = a.side == Side::left;
    const auto on_diagonal = a.diagonal == Diagonal::unit ? kernel::OnDiagonal::ones
                             : solves                     ? kernel::OnDiagonal::reciprocals
                                                          : kernel::OnDiagonal::elements;
    return {left ? kernel::left_operand(a.op, a.a, a.lda) : kernel::right_operand(a.op, a.a, a.lda), 0, left == upper, on_diagonal};
}

// Up to which order a triangle is used where it lies, by the cycles that this and the way by blocks take.
//
// Real solutions last longer, because by blocks they are scattered over panels. More would gain a little up to an order of 128. But on the
// right the columns of B lie a leading dimension apart, and if that is a power of two, so many of them compete for the same places in the
// cache. On the left B is transposed for it, which costs most where a vector has few elements.
template <class T> constexpr int64_t largest_small(bool solves, Side side)
{
    if (solves && side == Side::right && !is_complex<T>) return 96;
    return solves && side == Side::left && std::is_same_v<T, Complex<double>> ? 32 : 64;
}
// Like small products, small triangles fit one block.
template <class T> bool is_small(bool solves, Side side, int64_t order)
{
    return order <= std::min(largest_small<T>(solves, side), blocking<T>().q);
}

template <class T> bool sweep(bool solves, Side side, bool upper, const kernel::TriangularOperand<T>& a, T alpha, const Block<T>& b)
{
    const GemmBlocking& size = blocking<T>();
    const PackedBlocks<T> packed(size);
    if (!packed) return false;
    scale(alpha, b);
    const bool left = side == Side::left;
    const Sweep<T> sweep{solves, upper, side, a, b, size, packed.a(), packed.b()};
    for_each_span({0, b.n, !left && solves != upper}, up_to(size.r), [&](const Span& columns) {
        if (left) sweep.from_left(columns);
        else sweep.from_right(columns);
    });
    return true;
}

template <class T> bool run(bool solves, const TriangularFactor<T>& a, T alpha, const Block<T>& b)
{
    if (equals(alpha, Real<T>(0))) {  // whatever A holds
        scale(alpha, b);
        return true;
    }
    const bool upper = (a.triangle == Triangle::upper) != transposed(a.op);
    const auto triangle = operand(a, upper, solves);
    if (!is_small<T>(solves, a.side, a.side == Side::left ? b.m : b.n)) return sweep(solves, a.side, upper, triangle, alpha, b);
    kernel::multiply_or_solve_in_place<T>({a.side, solves, triangle, b.m, b.n, b.first, b.ld, alpha});
    return true;
}

}  // namespace

template <class T> bool trmm(const TriangularFactor<T>& a, T alpha, const Block<T>& b) { return run(false, a, alpha, b); }
template <class T> bool trsm(const TriangularFactor<T>& a, T alpha, const Block<T>& b) { return run(true, a, alpha, b); }

#define FOR_TYPE(T)                                                     \
    template bool trmm(const TriangularFactor<T>&, T, const Block<T>&); \
    template bool trsm(const TriangularFactor<T>&, T, const Block<T>&);
FOR_TYPE(float)
FOR_TYPE(double)
FOR_TYPE(Complex<float>)
FOR_TYPE(Complex<double>)

}  // namespace blas::driver

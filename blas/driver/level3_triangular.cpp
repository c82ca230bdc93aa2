// A triangle is cut into squares on its diagonal and what lies beside them. A square is multiplied or solved in place. The rest
// are plain products: they carry what a square has solved over to other rows or columns of B, or what it held before.
//
// These products read B as it was packed, so B may be overwritten while it is walked. A product needs the rows or columns that it
// has not come to yet, a solution those that it has already solved: they walk B in opposite directions.
#include "blas/driver/level3_triangular.hpp"

#include "blas/driver/level3.hpp"
#include "blas/kernel/panel.hpp"
#include "blas/kernel/panel_product.hpp"
#include "blas/kernel/triangular.hpp"

namespace blas::driver {
namespace {

// The next block of a span that is cut from its first element on, whichever end it is walked from.
int64_t aligned(int64_t rest, int64_t size, bool backward) { return backward ? (rest - 1) % size + 1 : std::min(rest, size); }

template <class T> class Sweep
{
public:
    Sweep(bool solves, const TriangularFactor<T>& factor, const Block<T>& b, const GemmBlocking& size, const PackedBlocks<T>& packed)
        : solves(solves),
          upper((factor.triangle == Triangle::upper) != transposed(factor.op)),
          left(factor.side == Side::left),
          b(b),
          size(size),
          inner(packed.a()),
          outer(packed.b()),
          a{left ? kernel::left_operand(factor.op, factor.a, factor.lda) : kernel::right_operand(factor.op, factor.a, factor.lda), 0,
              left == upper,
              factor.diagonal == Diagonal::unit ? kernel::OnDiagonal::ones
              : solves                          ? kernel::OnDiagonal::reciprocals
                                                : kernel::OnDiagonal::elements}
    {
    }
    void run() const
    {
        for_each_block({0, b.n, !left && solves != upper}, up_to(size.r), [&](const Span& columns) {
            if (left) from_left(columns);
            else from_right(columns);
        });
    }

private:
    static int64_t width(int64_t rest) { return few_panels(rest, kernel::Panels<T>::Outer::full); }
    T* at(int64_t row, int64_t column) const { return b.first + row + column * b.ld; }

    // The diagonal square whose rows or columns of B are given.
    void square(const Span& rows, const Span& columns, int64_t steps, int64_t diagonal, T* x) const
    {
        const kernel::PackedTriangle<T> triangle{left ? Side::left : Side::right, left ? inner : outer, steps, diagonal, a.ahead};
        if (solves) kernel::solve_triangle(triangle, rows.size(), columns.size(), x, at(rows.from, columns.from), b.ld);
        else kernel::multiply_triangle<T>(triangle, rows.size(), columns.size(), x, at(rows.from, columns.from), b.ld);
    }
    void add_product(const Span& rows, const Span& columns, int64_t steps, const T* packed_columns) const
    {
        kernel::add_panel_product(
            rows.size(), columns.size(), steps, from_real<T>(solves ? -1 : 1), inner, packed_columns, at(rows.from, columns.from), b.ld);
    }

    // Some columns of op(A) B: B is packed as columns.
    void from_left(const Span& columns) const
    {
        for_each_block({0, b.m, solves == upper}, up_to(size.q), [&](const Span& steps) {
            const int64_t depth = steps.size();
            const auto packed = [&](const Span& part) { return outer + (part.from - columns.from) * depth; };
            for_each_block_product(
                {{steps.from, steps.to, upper}, upper ? Span{0, steps.from} : Span{steps.to, b.m}}, columns,
                [&](int64_t rest, bool) { return aligned(rest, size.p, upper); }, width,
                [&](const Span& rows) { kernel::pack_inner(depth, rows.size(), a.from(rows.from, steps.from), inner); },
                [&](const Span& part) {
                    if (!solves)  // else they are packed as they are solved
                        kernel::pack_outer(
                            depth, part.size(), kernel::right_operand<T>(Op::none, at(steps.from, part.from), b.ld), packed(part));
                },
                [&](const Span& rows, const Span& part) {
                    if (rows.from >= steps.from && rows.from < steps.to) square(rows, part, depth, rows.from - steps.from, packed(part));
                    else add_product(rows, part, depth, packed(part));
                });
        });
    }

    // Some columns of B op(A): B is packed as rows.
    void from_right(const Span& columns) const
    {
        const Span others = upper ? Span{0, columns.from} : Span{columns.to, b.n};
        const auto add_others = [&] {
            for_each_block(others, up_to(size.q), [&](const Span& steps) { multiply_rows(steps, columns, false); });
        };
        if (solves) add_others();
        const bool backward = solves != upper;
        for_each_block(
            {columns.from, columns.to, backward}, [&](int64_t rest) { return aligned(rest, size.q, backward); },
            [&](const Span& steps) {
                multiply_rows(steps, upper ? Span{steps.to, columns.to} : Span{columns.from, steps.from}, true);
            });
        if (!solves) add_others();
    }

    // What the columns `steps` of B add to other columns, and before that on demand their own square.
    void multiply_rows(const Span& steps, const Span& columns, bool with_square) const
    {
        const int64_t depth = steps.size();
        T* const beside = outer + (with_square ? depth * depth : 0);
        const auto packed = [&](const Span& part) { return beside + (part.from - columns.from) * depth; };
        for_each_block_product(
            {{0, b.m}}, columns, [&](int64_t rest, bool) { return std::min(rest, size.p); }, width,
            [&](const Span& rows) {
                kernel::pack_inner(depth, rows.size(), kernel::left_operand<T>(Op::none, at(rows.from, steps.from), b.ld), inner);
                if (!with_square) return;
                if (rows.from == 0) kernel::pack_outer(depth, depth, a.from(steps.from, steps.from), outer);
                square(rows, steps, depth, 0, inner);
            },
            [&](const Span& part) { kernel::pack_outer(depth, part.size(), a.from(part.from, steps.from), packed(part)); },
            [&](const Span& rows, const Span& part) { add_product(rows, part, depth, packed(part)); });
    }

    const bool solves, upper, left;
    const Block<T>& b;
    const GemmBlocking& size;
    T *const inner, *const outer;
    const kernel::TriangularOperand<T> a;
};

template <class T> bool run(bool solves, const TriangularFactor<T>& a, T alpha, const Block<T>& b)
{
    if (equals(alpha, Real<T>(0))) {  // whatever A holds
        scale(alpha, b);
        return true;
    }
    const GemmBlocking size = blocking<T>();
    const PackedBlocks<T> packed(size);
    if (!packed) return false;
    scale(alpha, b);
    Sweep<T>(solves, a, b, size, packed).run();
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

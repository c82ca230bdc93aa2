// The register tile over groups of bytes. How groups are multiplied is up to the file that includes this: one for each size of groups.
#pragma once
#include <algorithm>

#include "blas/kernel/bytes/groups.hpp"
#include "blas/kernel/products/tile.hpp"

namespace blas {
namespace kernel {
namespace {

template <class Word, bool a_unsigned, bool b_unsigned> struct Group {
    Word bytes;
};
template <class Word, bool a, bool b> INLINE const Word* reals(const Group<Word, a, b>* x) { return &x->bytes; }

}  // namespace
template <class Word, bool a, bool b> struct Panels<Group<Word, a, b>> : Panels<Word> {
};
}  // namespace kernel
template <class Word, bool a, bool b> struct Element<kernel::Group<Word, a, b>> : Element<Word> {
};
namespace kernel {
namespace {

// C = sum + beta C + offset for a tile of V vectors of groups by N columns. C has `rows` rows of it, and `columns` columns or all: at most
// three are missing, and fewer than half. column<V, j, i>(Group(), sum) is vector i of the numbers of column j.
template <class T, int V, int N, class Sums>
INLINE void put_tile(int64_t rows, int64_t columns, Sums sum, int32_t beta, const Offset& offset, int32_t* c, int64_t ldc)
{
    constexpr int vectors = std::max<int>(V * 4 / sizeof(T), 1);
    const svbool_t last = svwhilelt_b32((vectors - 1) * int64_t(svcntw()), rows), none = svpfalse();
    const auto active = [&](int i) INLINED { return i < vectors - 1 ? svptrue_b32() : last; };
    const svbool_t same = offset.per_row ? none : svptrue_b32();
    const int32_t* next = offset.first;
    registers<svint32_t, 2 * vectors>([&](auto x) INLINED {
        unroll<vectors>([&](auto i) INLINED { x[vectors + i] = svld1_vnum(offset.per_row ? active(i) : none, offset.first, i); });
        unroll<N>([&](auto j) INLINED {
            if (j > std::max(N - 4, N / 2) && j >= columns) return;
            const svint32_t add = svdup_s32_z(same, *next);
            unroll<vectors>([&](auto i) INLINED {
                const svint32_t rest =
                    svmla_x(svptrue_b32(), svadd_x(svptrue_b32(), add, x[vectors + i]), svld1_vnum(active(i), c, i), beta);
                x[i] = svadd_x(svptrue_b32(), rest, column<V, j, i>(T(), sum));
            });
            unroll<vectors>([&](auto i) INLINED { svst1_vnum(active(i), c, i, x[i]); });
            advance(c, ldc);
            next += offset.per_column;
        });
    });
}

template <class T> [[gnu::noinline]] void product(
    int64_t m, int64_t n, int64_t groups, const void* a, const void* b, int32_t beta, Offset offset, int32_t* c, int64_t ldc)
{
    const auto put = [&](auto V, auto N, int64_t row, int64_t column, int64_t rows, svbool_t, auto sum)
                         INLINED { put_tile<T, V, N>(rows, n - column, sum, beta, offset.from(row, column), c + row + column * ldc, ldc); };
    for_each_tile(m, n, groups, static_cast<const T*>(a), static_cast<const T*>(b), all_steps(groups), put);
}

// Calls body for the signs as constants.
template <class Body> INLINE void with_signs(Signs signs, Body body)
{
    const auto with_b = [&](auto a) INLINED { signs.b_unsigned ? body(a, std::true_type()) : body(a, std::false_type()); };
    signs.a_unsigned ? with_b(std::true_type()) : with_b(std::false_type());
}

}  // namespace
}  // namespace kernel
}  // namespace blas

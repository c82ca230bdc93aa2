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

// column<V, j, i>(Group(), sum) is vector i of the numbers of column j, of the sums of a tile of V vectors of groups.
template <class T> [[gnu::noinline]] void product(
    int64_t m, int64_t n, int64_t groups, const void* a, const void* b, int32_t beta, Offset offset, int32_t* c, int64_t ldc)
{
    const auto put = [&](auto V, auto N, int64_t row, int64_t first, int64_t rows, svbool_t, auto sum) INLINED {
        constexpr int vectors = std::max<int>(V * 4 / sizeof(T), 1);
        const svbool_t active = V > 1 ? svptrue_b32() : svwhilelt_b32(int64_t(0), rows), own = offset.per_row ? active : svpfalse();
        const Offset here = offset.from(row, first);
        int32_t* to = c + row + first * ldc;
        unroll<N>([&](auto j) INLINED {
            const int32_t same = offset.per_row ? 0 : here.first[offset.per_column ? j : 0];
            unroll<vectors>([&](auto i) INLINED {
                const svint32_t rest = svmla_x(active, svdup_s32(same), svld1_vnum(active, to, i), svdup_s32(beta));
                const svint32_t add = svadd_x(active, rest, svld1_vnum(own, here.first, i));
                svst1_vnum(active, to, i, svadd_x(active, add, column<V, j, i>(T(), sum)));
            });
            advance(to, ldc);
        });
    };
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

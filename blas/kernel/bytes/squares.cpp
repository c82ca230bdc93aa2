// Products of groups of 8 bytes: an instruction adds those of two rows and two columns to the four numbers of a 128-bit segment, twice the
// work of a dot product. Only processors that say so have it, hence it is switched on for single instructions.
#include "blas/kernel/bytes/byte_tile.hpp"

namespace blas::kernel {
namespace {

template <bool a, bool b> constexpr int columns_at_once<Group<int64_t, a, b>> = 2;

#define SQUARES(a_unsigned, b_unsigned, mnemonic, first, second)                                                                   \
    template <int, int> INLINE void multiply_add(Group<int64_t, a_unsigned, b_unsigned>, svint64_t& sum, svint64_t x, svint64_t y) \
    {                                                                                                                              \
        asm(".arch_extension i8mm\n\t" mnemonic " %0.s, " first ".b, " second ".b" : "+w"(sum) : "w"(x), "w"(y));                  \
    }
SQUARES(false, false, "smmla", "%1", "%2")
SQUARES(true, false, "usmmla", "%1", "%2")
SQUARES(false, true, "usmmla", "%2", "%1")  // the unsigned factor comes first: these squares are transposed
SQUARES(true, true, "ummla", "%1", "%2")

template <int V, int j, int i, bool a_unsigned, bool b_unsigned, class Sums>
INLINE svint32_t column(Group<int64_t, a_unsigned, b_unsigned>, Sums sum)
{
    constexpr int first = j / 2 * V + 2 * i;
    const svint64_t lower = sum[first], upper = sum[V > 1 ? first + 1 : first];
    if constexpr (b_unsigned && !a_unsigned) return svreinterpret_s32(j % 2 ? svuzp2(lower, upper) : svuzp1(lower, upper));
    const svint32_t l = svreinterpret_s32(lower), u = svreinterpret_s32(upper);
    return j % 2 ? svuzp2(l, u) : svuzp1(l, u);
}

}  // namespace

template <> void multiply_groups(Signs signs, int64_t m, int64_t n, int64_t groups, const int64_t* a, const int64_t* b, int32_t beta,
    const Offset& offset, int32_t* c, int64_t ldc)
{
    with_signs(signs, [&](auto a_unsigned, auto b_unsigned)
                          INLINED { product<Group<int64_t, a_unsigned, b_unsigned>>(m, n, groups, a, b, beta, offset, c, ldc); });
}

}  // namespace blas::kernel

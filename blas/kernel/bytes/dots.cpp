// Products of groups of 4 bytes: dot products, which want two signed or two unsigned factors.
//
// In a mixed product 128 is added to the bytes of A or taken from them, so that they have the sign of B. What that changes in a column of C
// is a multiple of the sum of that column of B.
#include "blas/kernel/bytes/byte_tile.hpp"

namespace blas::kernel {
namespace {

template <int lane, int, bool a_unsigned, bool b_unsigned>
INLINE void multiply_add(Group<int32_t, a_unsigned, b_unsigned>, svint32_t& sum, svint32_t x, svint32_t y)
{
    if constexpr (a_unsigned != b_unsigned) x = sveor_x(svptrue_b32(), x, int32_t(0x80808080));
    if constexpr (b_unsigned) asm("udot %0.s, %1.b, %2.b[%3]" : "+w"(sum) : "w"(x), "y"(y), "i"(lane));
    else asm("sdot %0.s, %1.b, %2.b[%3]" : "+w"(sum) : "w"(x), "y"(y), "i"(lane));
}
template <int V, int j, int i, bool a, bool b, class Sums> INLINE svint32_t column(Group<int32_t, a, b>, Sums sum)
{
    return sum[j * V + i];
}

// sum + the bytes of each group
INLINE svint32_t add_bytes(std::false_type, svint32_t sum, svint32_t groups) { return svdot(sum, svreinterpret_s8(groups), svdup_s8(1)); }
INLINE svint32_t add_bytes(std::true_type, svint32_t sum, svint32_t groups)
{
    return svreinterpret_s32(svdot(svreinterpret_u32(sum), svreinterpret_u8(groups), svdup_u8(1)));
}

// Takes back what the shift of the bytes of A by 128 has changed in C.
template <class Unsigned>
void restore(Unsigned is_unsigned, int64_t m, int64_t n, int64_t groups, const int32_t* b, int32_t* c, int64_t ldc)
{
    for_each_panel(Panels<int32_t>::Outer(), 1, 0, n, [&](int width, int64_t column, int64_t columns) {
        int32_t missing[byte_panel_columns];
        for (int64_t j = 0; j < columns; j += svcntw()) {
            const svbool_t active = svwhilelt_b32(j, columns);
            const int32_t* from = b + column * groups + j;
            svint32_t sum = svdup_s32(0);
            for (int64_t i = 0; i < groups; ++i, from += width) sum = add_bytes(is_unsigned, sum, svld1(active, from));
            svst1(active, missing + j, svmul_x(active, sum, is_unsigned ? -128 : 128));
        }
        for (int64_t j = 0; j < columns; ++j, c += ldc)
            for (int64_t i = 0; i < m; i += svcntw()) {
                const svbool_t active = svwhilelt_b32(i, m);
                svst1(active, c + i, svadd_x(active, svld1(active, c + i), missing[j]));
            }
    });
}

}  // namespace

template <> void multiply_groups(Signs signs, int64_t m, int64_t n, int64_t groups, const int32_t* a, const int32_t* b, int32_t beta,
    const Offset& offset, int32_t* c, int64_t ldc)
{
    with_signs(signs, [&](auto a_unsigned, auto b_unsigned) INLINED {
        product<Group<int32_t, a_unsigned, b_unsigned>>(m, n, groups, a, b, beta, offset, c, ldc);
        if constexpr (a_unsigned != b_unsigned) restore(b_unsigned, m, n, groups, b, c, ldc);
    });
}

}  // namespace blas::kernel

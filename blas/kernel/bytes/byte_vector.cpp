// A matrix of bytes times a vector. Every byte of the matrix serves one multiplication, so it is read where it lies.
//
// Dot products want both factors signed or both unsigned: where they differ, 128 is added to the bytes of the matrix or taken from them.
// What that changes in every sum is a multiple of the sum of the vector.
#include "blas/kernel/bytes/groups.hpp"

namespace blas::kernel {
namespace {

template <bool is_unsigned> INLINE svint32_t add_products(svint32_t sum, svuint8_t x, svuint8_t y)
{
    if constexpr (is_unsigned) return svreinterpret_s32(svdot(svreinterpret_u32(sum), x, y));
    else return svdot(sum, svreinterpret_s8(x), svreinterpret_s8(y));
}

template <bool has_offset> INLINE svuint8_t load(svbool_t active, const uint8_t* x, svuint8_t offset)
{
    const svuint8_t bytes = svld1(active, x);
    return has_offset ? svadd_x(svptrue_b8(), bytes, offset) : bytes;
}

struct PackedVector {
    int64_t depth;
    const int32_t* groups;  // of 4 bytes, the last one filled up with zeros
    uint32_t missing;       // from every sum

    svuint8_t from(int64_t i, svbool_t active) const { return svld1(active, reinterpret_cast<const uint8_t*>(groups) + i); }
};

// N lines whose bytes are neighbours in memory: a vector of sums for each.
template <bool is_unsigned, bool has_offset, int N>
INLINE void sum_lines(std::integral_constant<int, N>, const ByteLines& x, const PackedVector& y, int32_t* sums)
{
    const svuint8_t offset = svdup_u8(x.offset);
    registers<svint32_t, N>([&](auto sum) INLINED {
        unroll<N>([&](auto line) INLINED { sum[line] = svdup_s32(0); });
        for (int64_t i = 0; i < y.depth; i += svcntb()) {
            const svbool_t active = svwhilelt_b8(i, y.depth);
            const svuint8_t factors = y.from(i, active);
            unroll<N>([&](auto line) INLINED {
                sum[line] = add_products<is_unsigned>(sum[line], load<has_offset>(active, x.from(line).first + i, offset), factors);
            });
        }
        unroll<N>([&](auto line) INLINED { sums[line] = uint32_t(svaddv(svptrue_b32(), sum[line])) + y.missing; });
    });
}

// Up to V vectors of lines that are neighbours in memory: four bytes of each are brought together at a time.
template <bool is_unsigned, bool has_offset, int V>
INLINE void sum_neighbours(uint64_t lines, const ByteLines& x, const PackedVector& y, int32_t* sums)
{
    const svuint8_t offset = svdup_u8(x.offset);
    registers<svint32_t, 4 * V>([&](auto sum) INLINED {
        unroll<4 * V>([&](auto i) INLINED { sum[i] = svdup_s32(y.missing); });
        const uint8_t* from = x.first;
        const int32_t* group = y.groups;
        const auto add_group = [&](auto bytes) INLINED {
            const svuint8_t factors = svreinterpret_u8(svdup_s32(*group++));
            unroll<V>([&](auto v) INLINED {
                const svbool_t active = svwhilelt_b8(v * svcntb(), lines);
                registers<svuint8_t, 4>([&](auto part) INLINED {
                    unroll<4>([&](auto i) INLINED {
                        part[i] = load<has_offset>(i < bytes ? active : svpfalse(), from + i * x.byte_stride + v * svcntb(), offset);
                    });
                    shuffle<2>(part);
                    unroll<4>([&](auto i) INLINED { sum[4 * v + i] = add_products<is_unsigned>(sum[4 * v + i], part[i], factors); });
                });
            });
            from += 4 * x.byte_stride;
        };
        for (int64_t groups = y.depth / 4; groups > 0; --groups) add_group(std::integral_constant<int, 4>());
        if (y.depth % 4 > 0) add_group(y.depth % 4);
        unroll<4 * V>([&](auto i) INLINED { svst1_vnum(svwhilelt_b32(i * svcntw(), lines), sums, i, sum[i]); });
    });
}

template <bool is_unsigned, bool has_offset> void sum_all(int64_t lines, const ByteLines& x, const PackedVector& y, int32_t* sums)
{
    constexpr int vectors = 2;
    if (x.byte_stride == 1)
        for_each_panel(Widths<8, 1>(), 1, 0, lines,
            [&](auto count, int64_t line, int64_t) INLINED { sum_lines<is_unsigned, has_offset>(count, x.from(line), y, sums + line); });
    else
        for (int64_t line = 0; line < lines; line += vectors * svcntb())
            sum_neighbours<is_unsigned, has_offset, vectors>(lines - line, x.from(line), y, sums + line);
}

template <bool is_unsigned> uint32_t sum_of(const PackedVector& y)
{
    svint32_t sum = svdup_s32(0);
    for (int64_t i = 0; i < y.depth; i += svcntb()) sum = add_products<is_unsigned>(sum, svdup_u8(1), y.from(i, svwhilelt_b8(i, y.depth)));
    return svaddv(svptrue_b32(), sum);
}

template <bool is_unsigned> void multiply(bool same_sign, int64_t lines, ByteLines x, PackedVector y, int32_t* sums)
{
    if (!same_sign) x.offset += 128, y.missing = sum_of<is_unsigned>(y) * (is_unsigned ? -128 : 128);
    (x.offset ? sum_all<is_unsigned, true> : sum_all<is_unsigned, false>)(lines, x, y, sums);
}

}  // namespace

void byte_vector_product(Signs signs, int64_t lines, int64_t depth, const ByteLines& a, const void* vector, int32_t* sums)
{
    const PackedVector y{depth, static_cast<const int32_t*>(vector), 0};
    (signs.b_unsigned ? multiply<true> : multiply<false>)(signs.a_unsigned == signs.b_unsigned, lines, a, y, sums);
}

}  // namespace blas::kernel

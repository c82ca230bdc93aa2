// Packs lines of bytes into groups of the size that the processor multiplies, and hands them to the product for that size.
#include "blas/kernel/bytes/groups.hpp"

namespace blas::kernel {
namespace {

// Below, the groups of a line lie `distance` apart: as many as the panel has room for.

// Lines that are neighbours in memory, half a vector of them at a time: that is as many as a panel of A has.
template <class Word> INLINE void copy_neighbours(int64_t depth, int64_t width, const ByteLines& x, Word* panel, int64_t distance)
{
    constexpr int group = sizeof(Word), vectors = group / 2;
    const svuint8_t offset = svdup_u8(x.offset);
    const uint8_t* from = x.first;
    const auto copy_group = [&](auto bytes) INLINED {
        for (int64_t line = 0; line < width; line += vectors * Sve<Word>::lanes())
            registers<svuint8_t, vectors>([&](auto pairs) INLINED {
                const svbool_t lines = svwhilelt_b8(line, width);
                const auto load = [&](int i) INLINED {
                    const svbool_t active = i < bytes ? lines : svpfalse();
                    return svadd_z(active, svld1(active, from + i * x.byte_stride + line), offset);
                };
                unroll<vectors>([&](auto i) INLINED { pairs[i] = svzip1(load(i), load(i + vectors)); });
                shuffle<vectors / 2>(pairs);  // one round for two vectors, two for four
                unroll<vectors>([&](auto i) INLINED {
                    const int64_t first = line + i * Sve<Word>::lanes();
                    svst1(Sve<Word>::below(first, width), panel + first, words(Word(), pairs[i]));
                });
            });
        from += group * x.byte_stride;
        panel += distance;
    };
    for (int64_t groups = depth / group; groups > 0; --groups) copy_group(std::integral_constant<int, group>());
    if (depth % group > 0) copy_group(depth % group);
}

// Bytes that are neighbours in memory: vectors of them are scattered over the panel.
template <class Word> INLINE void copy_lines(int64_t depth, int64_t width, const ByteLines& x, Word* panel, int64_t distance)
{
    constexpr int group = sizeof(Word);
    const svuint8_t offset = svdup_u8(x.offset);
    const auto place = places(Word(), distance);
    const int64_t groups = groups_in<Word>(depth), lanes = Sve<Word>::lanes(), next = lanes * distance;
    const uint8_t* from = x.first;
    for (int64_t line = 0; line < width; ++line, from += x.line_stride) {
        Word* to = panel + line;
        for (int64_t i = 0; i < groups; i += lanes, to += next) {
            const svbool_t active = svwhilelt_b8(i * group, depth);
            const svuint8_t bytes = svadd_z(active, svld1(active, from + i * group), offset);
            svst1_scatter_index(Sve<Word>::below(i, groups), to, place, words(Word(), bytes));
        }
    }
}

template <class Word, class Widths> void pack(Widths widths, int64_t unit, int64_t lines, int64_t depth, ByteLines x, void* block)
{
    const int64_t groups = groups_in<Word>(depth);
    Word* panel = static_cast<Word*>(block);
    for (int64_t room; lines > 0; lines -= room, x = x.from(room), panel += room * groups) {
        room = panel_width(widths, unit, lines);
        const int64_t width = std::min(room, lines);
        if (x.byte_stride != 1) copy_neighbours(depth, width, x, panel, room);
        else copy_lines(depth, width, x, panel, room);
    }
}

}  // namespace

int64_t padded_depth(int64_t depth)
{
    return with_groups([=](auto word) { return groups_in<decltype(word)>(depth) * int64_t(sizeof word); });
}
int64_t byte_panel_rows()
{
    return with_groups([](auto word) { return Panels<decltype(word)>::Inner::full * Sve<decltype(word)>::lanes(); });
}
void pack_byte_rows(int64_t rows, int64_t depth, const ByteLines& a, void* block)
{
    with_groups([&](auto word) {
        using Word = decltype(word);
        pack<Word>(typename Panels<Word>::Inner(), Sve<Word>::lanes(), rows, depth, a, block);
    });
}
void pack_byte_columns(int64_t columns, int64_t depth, const ByteLines& b, void* block)
{
    with_groups([&](auto word) {
        using Word = decltype(word);
        pack<Word>(typename Panels<Word>::Outer(), 1, columns, depth, b, block);
    });
}
void byte_product(Signs signs, int64_t m, int64_t n, int64_t depth, const void* a, const void* b, int32_t beta, const Offset& offset,
    int32_t* c, int64_t ldc)
{
    with_groups([&](auto word) {
        using Word = decltype(word);
        multiply_groups(
            signs, m, n, groups_in<Word>(depth), static_cast<const Word*>(a), static_cast<const Word*>(b), beta, offset, c, ldc);
    });
}

}  // namespace blas::kernel

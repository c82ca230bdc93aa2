// Packs lines of bytes into groups of the size that the processor multiplies, and hands them to the product for that size.
#include "blas/kernel/bytes/groups.hpp"

namespace blas::kernel {
namespace {

// Lines that are neighbours in memory, half a vector of them at a time: that is as many as a panel of A has.
template <class Word> INLINE void copy_neighbours(int64_t depth, int64_t width, const ByteLines& x, Word* panel)
{
    constexpr int group = sizeof(Word), vectors = group / 2;
    const svuint8_t offset = svdup_u8(x.offset);
    const uint8_t* from = x.first;
    for (; depth > 0; depth -= group, from += group * x.byte_stride, panel += width)
        for (int64_t line = 0; line < width; line += vectors * Sve<Word>::lanes())
            registers<svuint8_t, vectors>([&](auto pairs) INLINED {
                const auto load = [&](int i) INLINED {
                    const svbool_t active = svwhilelt_b8(line, i < depth ? width : 0);
                    return svadd_z(active, svld1(active, from + i * x.byte_stride + line), offset);
                };
                unroll<vectors>([&](auto i) INLINED { pairs[i] = svzip1(load(i), load(i + vectors)); });
                shuffle<vectors / 2>(pairs);  // one round for two vectors, two for four
                unroll<vectors>([&](auto i) INLINED {
                    const int64_t first = line + i * Sve<Word>::lanes();
                    svst1(Sve<Word>::below(first, width), panel + first, words(Word(), pairs[i]));
                });
            });
}

// Bytes that are neighbours in memory: vectors of them are scattered over the panel.
template <class Word> INLINE void copy_lines(int64_t depth, int64_t width, const ByteLines& x, Word* panel)
{
    constexpr int group = sizeof(Word);
    const svuint8_t offset = svdup_u8(x.offset);
    const auto place = places(Word(), width);
    const int64_t groups = groups_in<Word>(depth), lanes = Sve<Word>::lanes(), next = lanes * width;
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

template <class Word, class Widths> void pack(Widths widths, int64_t unit, int64_t lines, int64_t depth, const ByteLines& x, void* block)
{
    const int64_t groups = groups_in<Word>(depth);
    for_each_panel(widths, unit, 0, lines, [&](int, int64_t line, int64_t width) {
        Word* const panel = static_cast<Word*>(block) + line * groups;
        if (x.byte_stride != 1) copy_neighbours(depth, width, x.from(line), panel);
        else copy_lines(depth, width, x.from(line), panel);
    });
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

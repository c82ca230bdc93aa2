// Products of 8-bit integers, block by block. Bytes take so little memory that a block has the whole depth: every sum is finished when it
// leaves the registers.
#include "blas/driver/gemm_bytes.hpp"

#include "blas/driver/level3.hpp"

namespace blas::driver {
namespace {

constexpr int64_t rounded_columns = 8 * kernel::byte_panel_columns;  // whose sums are in memory at once, if they must be rounded

// How many lines of `depth` bytes are at most `bytes` together: whole panels, but at least one.
int64_t lines_in(int64_t bytes, int64_t depth, int64_t panel)
{
    return std::max(bytes / std::max<int64_t>(depth, 1) / panel, int64_t(1)) * panel;
}

// The bytes for packed lines. More than half of the last panel is in use.
int64_t room_for(int64_t lines, int64_t depth, int64_t panel) { return round_up((lines + std::min(lines, panel / 2)) * depth, 64); }

struct Blocks {
    bool exact;
    int64_t depth, rows, columns;  // the bytes of a packed line; the largest blocks of A and B
    int64_t sums;                  // the bytes for those that are rounded

    explicit Blocks(const ByteGemm& g)
        : exact(g.rounding.is_exact()),
          depth(kernel::padded_depth(g.k)),
          rows(std::min(g.c.m, lines_in(512 << 10, depth, kernel::byte_panel_rows()))),
          columns(std::min(g.c.n, lines_in(8 << 20, depth, kernel::byte_panel_columns))),
          sums(exact ? 0 : rows * std::min(columns, rounded_columns) * sizeof(int32_t))
    {
    }
};

void multiply_and_round(
    const ByteGemm& g, int64_t depth, const Span& rows, const Span& columns, const char* a, const char* b, int32_t* sums)
{
    constexpr int32_t zero = 0;
    for_each_span(columns, up_to(rounded_columns), [&](const Span& part) {
        const char* const packed = b + (part.from - columns.from) * depth;
        kernel::byte_product(g.signs, rows.size(), part.size(), g.k, a, packed, 0, {&zero, false, false}, sums, rows.size());
        kernel::round_sums(
            g.rounding, rows.size(), part.size(), sums, g.offset.from(rows.from, part.from), g.c.at(rows.from, part.from), g.c.ld);
    });
}

// a(rows) and b(columns) find a block packed.
template <class A, class B> void for_each_product(const ByteGemm& g, const Blocks& size, A a, B b, int32_t* sums)
{
    for_each_span({0, g.c.n}, up_to(size.columns), [&](const Span& columns) {
        const char* const packed = b(columns);
        for_each_span({0, g.c.m}, up_to(size.rows), [&](const Span& rows) {
            if (size.exact)
                kernel::byte_product(g.signs, rows.size(), columns.size(), g.k, a(rows), packed, int32_t(g.rounding.beta),
                    g.offset.from(rows.from, columns.from), g.c.at(rows.from, columns.from), g.c.ld);
            else multiply_and_round(g, size.depth, rows, columns, a(rows), packed, sums);
        });
    });
}

// A product whose C is one column or one row. So is one of the operands: that one is packed, the other one, x, is read where it lies.
bool multiply_vector(const ByteGemm& g, kernel::Signs signs, const kernel::ByteLines& x, const kernel::ByteLines& vector)
{
    constexpr int64_t most = 4096;  // sums at a time
    const int64_t packed = round_up(kernel::padded_depth(g.k), 64);
    const WorkBlock block(packed + most * sizeof(int32_t));
    if (!block) return false;
    int32_t* const sums = reinterpret_cast<int32_t*>(block.as<char>() + packed);
    kernel::pack_byte_columns(1, g.k, vector, block.as<char>());
    for_each_span({0, g.c.m * g.c.n}, up_to(most), [&](const Span& lines) {
        const bool down = g.c.n == 1;
        const int64_t row = down ? lines.from : 0, column = lines.from - row, rows = down ? lines.size() : 1;
        kernel::byte_vector_product(signs, lines.size(), g.k, x.from(lines.from), block.as<char>(), sums);
        kernel::round_sums(g.rounding, rows, lines.size() / rows, sums, g.offset.from(row, column), g.c.at(row, column), g.c.ld);
    });
    return true;
}

}  // namespace

bool gemm(const ByteGemm& g, const kernel::ByteLines& a, const kernel::ByteLines& b)
{
    if (g.c.n == 1) return multiply_vector(g, g.signs, a, b);
    if (g.c.m == 1) return multiply_vector(g, {g.signs.b_unsigned, g.signs.a_unsigned}, b, a);
    const Blocks size(g);
    const int64_t after_a = room_for(size.rows, size.depth, kernel::byte_panel_rows()),
                  after_b = after_a + room_for(size.columns, size.depth, kernel::byte_panel_columns);
    const WorkBlock block(after_b + size.sums);
    if (!block) return false;
    char* const packed = block.as<char>();
    const auto pack_rows = [&](const Span& rows) {
        kernel::pack_byte_rows(rows.size(), g.k, a.from(rows.from), packed);
        return packed;
    };
    const auto pack_columns = [&](const Span& columns) {
        kernel::pack_byte_columns(columns.size(), g.k, b.from(columns.from), packed + after_a);
        return packed + after_a;
    };
    for_each_product(g, size, pack_rows, pack_columns, reinterpret_cast<int32_t*>(packed + after_b));
    return true;
}

bool gemm(const ByteGemm& g, const void* a, const void* b)
{
    const Blocks size(g);
    const auto lines_of = [&](const void* operand) {
        return [&size, operand](const Span& lines) { return static_cast<const char*>(operand) + lines.from * size.depth; };
    };
    const auto multiply = [&](int32_t* sums) { for_each_product(g, size, lines_of(a), lines_of(b), sums); };
    if (size.exact) return multiply(nullptr), true;
    const WorkBlock block(size.sums);
    if (block) multiply(block.as<int32_t>());
    return bool(block);
}

}  // namespace blas::driver

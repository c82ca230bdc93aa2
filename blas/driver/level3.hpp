// The loop nest of level 3, and the rules by which matrices are cut into blocks.
//
// A product C += A B is made of blocks that fit the caches: R columns of C by a depth of Q steps by P rows. For one column
// block and one depth, `for_each_block_product` packs every block of A and of B once. All of it is inlined, because closures in
// memory would slow down small products.
#pragma once
#include <algorithm>
#include <initializer_list>

#include "blas/kernel/matrices/pack.hpp"
#include "blas/runtime/memory.hpp"
#include "blas/runtime/settings.hpp"
#include "blas/types.hpp"
#include "simd/registers.hpp"

namespace blas::driver {

// The rows, columns or steps from `from` up to `to`, and the end from which they are walked.
struct Span {
    int64_t from, to;
    bool backward = false;
    int64_t size() const { return to - from; }
};

// Calls body(block) for all of a span, block by block; size(rest) is the size of the next one.
template <class Size, class Body> INLINE void for_each_span(const Span& all, Size size, Body body)
{
    for (int64_t rest = all.size(), next; rest > 0; rest -= next) {
        next = size(rest);
        const int64_t from = all.backward ? all.from + rest - next : all.to - rest;
        body(Span{from, from + next});
    }
}

inline auto up_to(int64_t size)
{
    return [=](int64_t rest) { return std::min(rest, size); };
}

// Calls body(columns, steps) for all n columns, R at a time, and for each block of them all k steps, depth(rest) at a time.
template <class Depth, class Body> INLINE void for_each_column_block(int64_t n, int64_t r, int64_t k, Depth depth, Body body)
{
    for_each_span({0, n}, up_to(r), [&](const Span& columns) INLINED {
        for_each_span({0, k}, depth, [&](const Span& steps) INLINED { body(columns, steps); });
    });
}

constexpr int64_t round_up(int64_t x, int64_t unit) { return (x + unit - 1) / unit * unit; }

// The size of the next block when `rest` is left: between one and two blocks are cut into equal halves, the first one a multiple
// of `unit`. How depths are cut shows in the last bits of a result.
constexpr int64_t balanced(int64_t rest, int64_t block, int64_t unit)
{
    return rest >= 2 * block ? block : rest > block ? round_up(rest / 2, unit) : rest;
}
// The same without a unit: an odd rest leaves the larger half first.
constexpr int64_t balanced(int64_t rest, int64_t block) { return rest >= 2 * block ? block : rest > block ? (rest + 1) / 2 : rest; }
// What halved blocks are a multiple of.
template <class T> extern const int64_t half_unit;
template <> inline constexpr int64_t half_unit<float> = 16;
template <> inline constexpr int64_t half_unit<double> = 12;
template <> inline constexpr int64_t half_unit<Fp16> = 32;
template <> inline constexpr int64_t half_unit<Bf16> = 16;
template <> inline constexpr int64_t half_unit<Complex<float>> = 8;
template <> inline constexpr int64_t half_unit<Complex<double>> = 8;
template <> inline constexpr int64_t half_unit<Complex<Fp16>> = 16;
template <> inline constexpr int64_t half_unit<Complex<Bf16>> = 8;

// How many columns of B are packed and multiplied at once: up to three whole panels.
constexpr int64_t few_panels(int64_t rest, int64_t panel) { return rest > panel ? std::min<int64_t>(rest / panel, 3) * panel : rest; }

// The memory for packed blocks: P x Q elements of A, Q x R of B, and what else is needed beside them. At least 1 MiB, for blocks
// that other rules cut.
template <class T> class PackedBlocks
{
public:
    explicit PackedBlocks(const GemmBlocking& size, int64_t elements_beside = 0)
        : after_a(round_up(size.p * size.q * sizeof(T), 16384)),
          after_b(after_a + size.q * size.r * sizeof(T)),
          block(std::max<int64_t>(after_b + elements_beside * sizeof(T), 1 << 20))
    {
    }
    explicit operator bool() const { return bool(block); }
    T* a() const { return at(0); }
    T* b() const { return at(after_a); }
    T* beside() const { return at(after_b); }

private:
    T* at(int64_t offset) const { return reinterpret_cast<T*>(block.template as<char>() + offset); }

    int64_t after_a, after_b;
    WorkBlock block;
};

// The products of one column block and one depth. The rows are those of the given spans, one after the other, in blocks of
// height(rest, first) rows; multiply(rows, columns) finds them packed. While the first block of rows is at hand, the columns
// are packed and used width(rest) at a time, when they are still in the cache; the later ones use all columns at once.
template <class Height, class Width, class PackRows, class PackColumns, class Multiply>
INLINE void for_each_block_product(std::initializer_list<Span> rows, Span columns, Height height, Width width, PackRows pack_rows,
    PackColumns pack_columns, Multiply multiply)
{
    bool first = true;
    for (const Span& span : rows)
        for_each_span(
            span, [&](int64_t rest) INLINED { return height(rest, first); },
            [&](const Span& block) INLINED {
                pack_rows(block);
                if (first)
                    for_each_span(columns, width, [&](const Span& part) INLINED {
                        pack_columns(part);
                        multiply(block, part);
                    });
                else multiply(block, columns);
                first = false;
            });
}

// The same for the steps of two operands of any kind. multiply(rows, columns, a, b) also gets the packed blocks.
template <class T, class A, class B, class Height, class Width, class Multiply> void for_each_packed_product(const PackedBlocks<T>& packed,
    const A& a, const B& b, std::initializer_list<Span> rows, const Span& columns, const Span& steps, Height height, Width width,
    Multiply multiply)
{
    int64_t all_rows = 0;
    for (const Span& span : rows) all_rows += span.size();
    // If no second block of rows needs the columns, they take the same place one after the other, and that stays in the cache.
    const int64_t distance = height(rows.begin()->size(), true) < all_rows ? steps.size() : 0;
    const auto packed_columns = [&](const Span& part) INLINED { return packed.b() + (part.from - columns.from) * distance; };
    for_each_block_product(
        rows, columns, height, width,
        [&](const Span& block) INLINED { kernel::pack_inner(steps.size(), block.size(), a.from(block.from, steps.from), packed.a()); },
        [&](const Span& part)
            INLINED { kernel::pack_outer(steps.size(), part.size(), b.from(part.from, steps.from), packed_columns(part)); },
        [&](const Span& block, const Span& part) INLINED { multiply(block, part, packed.a(), packed_columns(part)); });
}

}  // namespace blas::driver

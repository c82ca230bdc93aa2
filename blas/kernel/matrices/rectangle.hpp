// Transposes rectangles of up to 4 x 4 elements in registers: each is loaded line by line and stored column by column.
#pragma once
#include <cstring>

#include "blas/types.hpp"
#include "simd/transpose_neon.hpp"

namespace blas::kernel {
namespace {

// A register of any elements in memory. Other ways to write it, such as memcpy, keep the compiler from storing two at a time.
using Whole __attribute__((may_alias, aligned(2))) = float32x4_t;

// The first bytes of a register, in pieces of 16, 8, 4 and 2.
template <int bytes> INLINE float32x4_t load_bytes(const void* from)
{
    if constexpr (bytes == 16) return *static_cast<const Whole*>(from);
    const auto piece = [&](auto one, int place) INLINED {
        std::memcpy(&one, static_cast<const char*>(from) + place, sizeof one);
        return one;
    };
    float32x4_t all{};
    if constexpr (bytes & 8) all = float32x4_t(float64x2_t{piece(double(), 0), 0});
    if constexpr (bytes & 4) all[(bytes & 8) / 4] = piece(float(), bytes & 8);
    if constexpr (bytes & 2) all = float32x4_t(vsetq_lane_u16(piece(uint16_t(), bytes & 12), uint16x8_t(all), (bytes & 12) / 2));
    return all;
}
template <int bytes> INLINE void store_bytes(void* to, float32x4_t all)
{
    if constexpr (bytes == 16) *static_cast<Whole*>(to) = all;
    const auto put = [&](auto one, int place) INLINED { std::memcpy(static_cast<char*>(to) + place, &one, sizeof one); };
    if constexpr (bytes & 8) put(float64x2_t(all)[0], 0);
    if constexpr (bytes & 4) put(all[(bytes & 8) / 4], bytes & 8);
    if constexpr (bytes & 2) put(vgetq_lane_u16(uint16x8_t(all), (bytes & 12) / 2), bytes & 12);
}

// What makes conjugates of the elements in a register, or leaves them as they are.
template <class T> INLINE auto conjugation(bool conjugate)
{
    T all[16 / sizeof(T)] = {};
    if constexpr (is_complex<T>)
        for (T& element : all) element.im = conjugate ? -0.0 : 0.0;
    const uint32x4_t signs = uint32x4_t(load_bytes<16>(all));
    return [signs](float32x4_t elements) INLINED { return is_complex<T> ? float32x4_t(uint32x4_t(elements) ^ signs) : elements; };
}

// Some lines of `length` neighbours, which become `length` lines.
template <class T, int lines, int length> class Rectangle
{
    static constexpr int side = sizeof(T) < 4 ? 4 : 16 / sizeof(T), count = 4 / side;  // it is made of count x count squares
    using Row = std::conditional_t<sizeof(T) == 2, float16x8_t, std::conditional_t<sizeof(T) == 4, float32x4_t, float64x2_t>>;
    Row squares[count][count][side];

    // What register i of a line holds if the line has so many elements.
    static constexpr int bytes(int elements, int i)
    {
        const int rest = elements - i * side;
        return sizeof(T) * (rest < 0 ? 0 : rest < side ? rest : side);
    }

public:
    // Every register passes through f on its way.
    template <class F> INLINE Rectangle(const T* const (&line)[4], F f)
    {
        unroll<4>([&](auto i) INLINED {
            unroll<count>([&](auto j) INLINED {
                constexpr int present = i < lines ? bytes(length, j) : 0;
                squares[i / side][j][i % side] = Row(f(load_bytes<present>(line[i] + j * side)));
            });
        });
        unroll<count * count>([&](auto i) INLINED {
            if constexpr (side > 1) ::transpose(squares[i / count][i % count]);
        });
    }
    INLINE void store(T* y, int64_t ldy) const
    {
        unroll<length>([&](auto j) INLINED {
            T* line = y + j * ldy;
            if (count > 1) asm("" : "+r"(line));  // neighbours are stored in pairs if their address is in a register
            unroll<count>(
                [&](auto i) INLINED { store_bytes<bytes(lines, i)>(line + i * side, float32x4_t(squares[i][j / side][j % side])); });
        });
    }
};

}  // namespace
}  // namespace blas::kernel

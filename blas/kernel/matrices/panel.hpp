// The format of packed operands, shared by packing, register tiles, triangular solves and triangular copies.
//
// A product C = A B of packed blocks walks K steps; step k adds (column k of A) times (row k of B). A block is K steps by n
// lanes: the lanes of the inner operand A are the rows of C, those of the outer operand B are its columns. The lanes are cut
// from the first one on into panels, each as wide as the greatest listed width that still fits. The panel that starts at lane
// p starts at element p * K of the block, and holds one step after the other: width elements each, without padding.
//
// Outer widths are numbers of columns. A triangle on the outer side has fewer of them where its panels say in which order the terms of a
// sum are added: there a width shows in the last bits. Inner widths are numbers of vectors, so that a panel is as tall as its register tile
// at every vector length; what is left in the end is one shorter panel.
//
// bf16 numbers are packed as floats, complex ones in parts: a step has the imaginary parts of all lanes, then the real ones. The inner
// parts are vectors of their own, so the last inner panel has room for a whole vector of lanes, too.
//
// Where the library alone says how much memory there is, the last panel has room for lanes that it doesn't have. So what is left in the end
// is one panel, however many lanes that are. Bytes have that room, too: programs pack them into four times the memory that they take.
#pragma once
#include <algorithm>

#include "blas/types.hpp"
#include "simd/registers.hpp"

namespace blas {

struct InParts {
    float im, re;
};
template <> struct Element<InParts> {
    using Real = float;
    static constexpr bool is_complex = false;
};

}  // namespace blas

namespace blas::kernel {

// What an element is packed as.
template <class T> struct PackedAs {
    using Type = T;
};
template <> struct PackedAs<Bf16> {
    using Type = float;
};
template <> struct PackedAs<Complex<Bf16>> {
    using Type = InParts;
};
template <class T> using Packed = typename PackedAs<T>::Type;

template <int width, int... narrower> struct Widths {
    static constexpr int full = width;
    static constexpr bool have_room = false;
};

// The last panel is the narrowest one that holds what is left. Unless its width is 1, it has room for as many lanes as a whole one.
template <int width, int... narrower> struct WidthsWithRoom {
    static constexpr int full = width, next = std::max({0, narrower...});
    static constexpr bool have_room = true;
};

template <class T> struct Panels;
template <> struct Panels<float> {
    using Inner = Widths<2, 1>;
    using Outer = Widths<12, 8, 7, 6, 5, 4, 3, 2, 1>;
    using Triangle = Widths<12, 8, 4, 2, 1>;
};
template <> struct Panels<double> {
    using Inner = Widths<3, 2, 1>;
    using Outer = Widths<8, 7, 6, 5, 4, 3, 2, 1>;
    using Triangle = Widths<8, 4, 2, 1>;
};
template <> struct Panels<Complex<float>> {
    using Inner = Widths<2, 1>;
    using Outer = Widths<8, 7, 6, 5, 4, 3, 2, 1>;
    using Triangle = Widths<8, 4, 2, 1>;
};
template <> struct Panels<Complex<double>> {
    using Inner = Widths<4, 2, 1>;
    using Outer = Widths<4, 3, 2, 1>;
    using Triangle = Widths<4, 2, 1>;
};
template <> struct Panels<Fp16> {
    using Inner = WidthsWithRoom<3, 2, 1>;
    using Outer = Widths<8, 7, 6, 5, 4, 3, 2, 1>;
};
template <> struct Panels<Complex<Fp16>> {
    using Inner = WidthsWithRoom<2, 1>;
    using Outer = Widths<8, 7, 6, 5, 4, 3, 2, 1>;
};
template <> struct Panels<InParts> {
    using Inner = Widths<1>;
    using Outer = Widths<8, 7, 6, 5, 4, 3, 2, 1>;
};

namespace {

INLINE const float* reals(const InParts* x) { return &x->im; }

// The width in lanes of the next panel when `rest` lanes are left. `unit` is what widths are counted in: 1 for outer panels, the
// elements of a vector for inner ones.
template <int width, int... narrower> INLINE int64_t panel_width(Widths<width, narrower...>, int64_t unit, int64_t rest)
{
    if (rest >= width * unit) return width * unit;
    if constexpr (width > 1) return panel_width(Widths<narrower...>(), unit, rest);
    else return rest;
}

// The same with the room that it has.
template <int width, int... narrower> INLINE int64_t panel_width(WidthsWithRoom<width, narrower...> widths, int64_t unit, int64_t rest)
{
    if constexpr (width > 1) return rest > widths.next * unit ? width * unit : panel_width(WidthsWithRoom<narrower...>(), unit, rest);
    else return std::min(rest, unit);
}

// Calls body(width, first, lanes) for every panel of the lanes from `first` up to `end`, where width is the listed one as a
// constant. Only the last panel can have fewer than width * unit lanes.
template <int width, int... narrower, class Body>
INLINE void for_each_panel(Widths<width, narrower...> widths, int64_t unit, int64_t first, int64_t end, Body body, std::false_type = {})
{
    constexpr std::integral_constant<int, width> constant;
    if constexpr (width > 1) {
        for (; end - first >= width * unit; first += width * unit) body(constant, first, width * unit);
        for_each_panel(Widths<narrower...>(), unit, first, end, body);
    } else {
        for (int64_t lanes; first < end; first += lanes) body(constant, first, lanes = panel_width(widths, unit, end - first));
    }
}

// The same for panels of which the last one may have fewer lanes than it has room for.
template <int width, int... narrower, class Body> INLINE void for_each_panel(
    WidthsWithRoom<width, narrower...> widths, int64_t unit, int64_t first, int64_t end, Body body, std::false_type = {})
{
    for (int64_t lanes; end - first > widths.next * unit; first += lanes)
        body(std::integral_constant<int, width>(), first, lanes = std::min(end - first, width * unit));
    if constexpr (widths.next > 0) for_each_panel(WidthsWithRoom<narrower...>(), unit, first, end, body);
}

// The same, from the last panel on if `backward`.
template <int width, int... narrower, class Body>
INLINE void for_each_panel(Widths<width, narrower...>, int64_t unit, int64_t first, int64_t end, Body body, bool backward)
{
    constexpr std::integral_constant<int, width> constant;
    if constexpr (width > 1) {
        const int64_t lanes = width * unit, all = (end - first) / lanes * lanes;
        for (int pass = 0; pass < 2; ++pass)
            if ((pass == 0) != backward)  // the widest panels come first, or last
                for (int64_t i = 0; i < all; i += lanes) body(constant, first + (backward ? all - lanes - i : i), lanes);
            else for_each_panel(Widths<narrower...>(), unit, first + all, end, body, backward);
    } else {
        for (int64_t rest = end - first, lanes; rest > 0; rest -= lanes) {
            lanes = backward ? (rest - 1) % unit + 1 : rest < unit ? rest : unit;
            body(constant, backward ? first + rest - lanes : end - rest, lanes);
        }
    }
}

// Calls body(width) with a width of up to `widest` as a constant.
template <int widest, class Body> INLINE void with_constant(int64_t width, Body body)
{
    unroll<widest>([&](auto i) INLINED {
        if (width == i + 1) body(std::integral_constant<int, i + 1>());
    });
}

// Calls body(width, first) for the fewest panels of up to `widest` lanes that hold all of them. They are nearly equal, and all but the
// last one are multiples of `unit`.
template <int widest, class Body> INLINE void for_each_even_panel(int64_t lanes, int64_t unit, Body body)
{
    int64_t panels = (lanes + widest - 1) / widest;
    for (int64_t first = 0, width; first < lanes; first += width, --panels) {
        const int64_t rest = lanes - first, even = (rest + panels - 1) / panels;
        width = panels > 1 ? (even + unit - 1) / unit * unit : rest;
        with_constant<widest>(width, [&](auto N) INLINED { body(N, first); });
    }
}

}  // namespace
}  // namespace blas::kernel

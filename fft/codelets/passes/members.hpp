// Reads and writes the elements of real transforms, so that each pass over them is written once: for a transform alone, whose elements
// lie side by side, and for neighbours, where element k of all of them lies in a row.
//
// Alone, a vector holds elements of several places: from place k on, or from n-k backwards. Together, it holds one element of several
// transforms, and the roots of unity are the same for all of them.
#pragma once
#include <cmath>

#include "fft/codelets/passes/blocks.hpp"

namespace VFFT {
namespace {

// A place from which others follow backwards. For neighbours that makes no difference.
struct Back {
    i64 place;
    INLINE operator i64() const { return place; }
};

template <class Lane> struct Alone {
    // One element.
    struct Element {
        using V = Lane;
        static INLINE V dup(Lane value) { return value; }
        static INLINE V add(V a, V b) { return a + b; }
        static INLINE V sub(V a, V b) { return a - b; }
        static INLINE V mul(V a, V b) { return a * b; }
        static INLINE V fma(V s, V a, V b) { return std::fma(a, b, s); }
        static INLINE V negative(V v) { return -v; }
        static INLINE V read(const Real* in, i64 k) { return in[k]; }
        static INLINE void read(const Cpx* in, i64 k, V& re, V& im) { re = in[k].re, im = in[k].im; }
        static INLINE void write(Real* out, i64 k, V v) { out[k] = Real(v); }
        static INLINE void write(Cpx* out, i64 k, V re, V im) { out[k] = {Real(re), Real(im)}; }
    };

    // Some of them, which fill a vector.
    struct Elements : Blocks<Lane> {
        using B = Blocks<Lane>;
        using V = typename B::V;
        i64 count;
        explicit INLINE Elements(i64 count) : count(count) {}

        INLINE V read(const Real* in, i64 k) const { return B::read(in + k, count); }
        INLINE V read(const Real* in, Back k) const { return B::read_back(in + k, count); }
        INLINE void read(const Cpx* in, i64 k, V& re, V& im) const { B::read(in + k, count, re, im); }
        INLINE void read(const Cpx* in, Back k, V& re, V& im) const { B::read_back(in + k, count, re, im); }
        template <class Place> INLINE void read_root(const Cpx* in, Place k, V& re, V& im) const { read(in, k, re, im); }
        template <class Place> INLINE void read_pair(const Real* in, Place k, V& first, V& second) const
        {
            read(reinterpret_cast<const Cpx*>(in), k, first, second);
        }
        INLINE void read_quad(const Real* in, i64 k, V& a, V& b, V& c, V& d) const
        {
            B::read_pairs(reinterpret_cast<const Cpx*>(in) + 2 * k, count, a, b, c, d);
        }

        INLINE void write(Real* out, i64 k, V v) const { B::write(out + k, count, v); }
        INLINE void write(Real* out, Back k, V v) const { B::write_back(out + k, count, v); }
        INLINE void write(Cpx* out, i64 k, V re, V im) const { B::write(out + k, count, re, im); }
        INLINE void write(Cpx* out, Back k, V re, V im) const { B::write_back(out + k, count, re, im); }
        template <class Place> INLINE void write_pair(Real* out, Place k, V first, V second) const
        {
            write(reinterpret_cast<Cpx*>(out), k, first, second);
        }
    };

    // Calls step(at, k) for the places k from first to last, with the root of unity for each if there is a table.
    template <class Step> INLINE void each(i64 first, i64 last, Step step) const
    {
        Blocks<Lane>::each(first, last, [&](i64 k, i64 count) INLINED { step(Elements(count), k); });
    }
    template <class Step> INLINE void each(i64 first, i64 last, const Cpx* roots, Step step) const
    {
        each(first, last, [&](Elements at, i64 k) INLINED {
            typename Elements::V c, s;
            at.read_root(roots, k, c, s);
            step(at, k, c, s);
        });
    }
    template <class Step> INLINE void one(i64 k, Step step) const { step(Element(), k); }

    // Calls step(at, k, k % 4) for the places below count, four in a round, so that what depends on the last number stays in registers.
    template <class Step> INLINE void by_fours(i64 count, Step step) const
    {
        i64 k = 0;
        for (; k + 4 <= count; k += 4) unroll<4>([&](auto i) INLINED { step(Element(), k + i, i); });
        unroll<3>([&](auto i) INLINED {
            if (k + i < count) step(Element(), k + i, i);
        });
    }
};

template <class Lane> struct Together {
    i64 count, in_row, out_row;

    struct Elements : Blocks<Lane> {
        using B = Blocks<Lane>;
        using V = typename B::V;
        i64 t, count, in_row, out_row;
        INLINE Elements(i64 t, i64 count, i64 in_row, i64 out_row) : t(t), count(count), in_row(in_row), out_row(out_row) {}

        INLINE V read(const Real* in, i64 k) const { return B::read(in + k * in_row + t, count); }
        INLINE void read(const Cpx* in, i64 k, V& re, V& im) const { B::read(in + k * in_row + t, count, re, im); }
        INLINE void read_root(const Cpx* in, i64 k, V& re, V& im) const { re = B::dup(in[k].re), im = B::dup(in[k].im); }
        INLINE void read_pair(const Real* in, i64 k, V& first, V& second) const { first = read(in, 2 * k), second = read(in, 2 * k + 1); }
        INLINE void read_quad(const Real* in, i64 k, V& a, V& b, V& c, V& d) const
        {
            read_pair(in, 2 * k, a, b), read_pair(in, 2 * k + 1, c, d);
        }

        INLINE void write(Real* out, i64 k, V v) const { B::write(out + k * out_row + t, count, v); }
        INLINE void write(Cpx* out, i64 k, V re, V im) const { B::write(out + k * out_row + t, count, re, im); }
        INLINE void write_pair(Real* out, i64 k, V first, V second) const { write(out, 2 * k, first), write(out, 2 * k + 1, second); }
    };

    template <class Step> INLINE void one(i64 k, Step step) const
    {
        Blocks<Lane>::each(0, count - 1, [&](i64 t, i64 count) INLINED { step(Elements(t, count, in_row, out_row), k); });
    }
    template <class Step> INLINE void each(i64 first, i64 last, Step step) const
    {
        for (i64 k = first; k <= last; ++k) one(k, step);
    }
    template <class Step> INLINE void each(i64 first, i64 last, const Cpx* roots, Step step) const
    {
        for (i64 k = first; k <= last; ++k) {
            const auto c = Elements::dup(roots[k].re), s = Elements::dup(roots[k].im);
            one(k, [&](Elements at, i64 k) INLINED { step(at, k, c, s); });
        }
    }
    template <class Step> INLINE void by_fours(i64 count, Step step) const
    {
        each(0, count - 1, [&](Elements at, i64 k) INLINED { step(at, k, k % 4); });
    }
};

}  // namespace
}  // namespace VFFT

// What batches of transforms consist of, and where their numbers lie.
#pragma once
#include <algorithm>

#include "tests/fft/transforms.hpp"

namespace fft {

// Complex transforms, those from reals to half a spectrum and back, and those between reals.
enum Kind { c2c, r2c, c2r, r2r };
inline bool takes_reals(Kind kind) { return kind == r2c || kind == r2r; }
inline bool gives_reals(Kind kind) { return kind == c2r || kind == r2r; }

// ---- Shapes: the length of every dimension, the innermost one last ----

inline std::size_t count(const std::vector<int>& n)
{
    std::size_t elements = 1;
    for (const int length : n) elements *= length;
    return elements;
}

// What is stored of the spectrum of reals.
inline std::vector<int> half_shape(std::vector<int> n)
{
    n.back() = n.back() / 2 + 1;
    return n;
}
inline std::vector<int> input_shape(Kind kind, const std::vector<int>& n) { return kind == c2r ? half_shape(n) : n; }
inline std::vector<int> output_shape(Kind kind, const std::vector<int>& n) { return kind == r2c ? half_shape(n) : n; }

// Whether bin i of half spectra is real for any data: in one dimension the first one is, and the one at n/2. Of these bins nothing but the
// real part is read, and the other is written as 0.
inline bool is_real_bin(const std::vector<int>& n, std::size_t i)
{
    const std::size_t length = n.back(), k = i % (length / 2 + 1);
    return n.size() == 1 && (k == 0 || 2 * k == length);
}

// ---- Places ----

// The numbers on one side of a transform, within an array of reals.
struct Numbers {
    std::vector<std::size_t> places;  // of their real parts
    std::size_t imaginary = 0;        // how far behind them the imaginary parts lie; 0: there are none

    std::size_t room() const { return *std::ranges::max_element(places) + imaginary + 1; }
    Numbers as_pairs() const  // the same places in an array of complex numbers
    {
        Numbers numbers = {places, 1};
        for (std::size_t& place : numbers.places) place *= 2;
        return numbers;
    }
    template <class Real> Values read(const Real* array) const
    {
        Values values(places.size());
        for (std::size_t i = 0; i < places.size(); ++i)
            values[i] = {double(array[places[i]]), imaginary ? double(array[places[i] + imaginary]) : 0};
        return values;
    }
    template <class Real> void write(const Values& values, Real* array) const
    {
        for (std::size_t i = 0; i < places.size(); ++i) {
            array[places[i]] = Real(values[i].real());
            if (imaginary) array[places[i] + imaginary] = Real(values[i].imag());
        }
    }
    template <class Real> void copy(const Real* from, Real* to) const
    {
        for (const std::size_t k : places) {
            to[k] = from[k];
            if (imaginary) to[k + imaginary] = from[k + imaginary];
        }
    }
};

// Both sides of a plan.
struct Layout {
    Numbers from, to;
    bool in_place = false;  // one array is input and output
    bool known = true;      // the plan is made for certain arrays; others only come with each execution
};

// ---- Batches ----

// An array that holds a batch is written line by line. A line is a transform, or it has one element of every transform.
enum Order { rows, columns };

struct Side {
    Order order = rows;
    int step = 1;                 // from each number of a line to the next
    int gap = 0;                  // how much further it is to the next line
    std::vector<int> embed = {};  // the shape of a larger array that holds the data of a transform, if there is one
};

// A side as the functions called plan_many take it.
struct Strides {
    std::vector<int> embed;
    int stride, distance;  // between elements, and between transforms

    Strides(const Side& side, const std::vector<int>& shape, int howmany) : embed(side.embed.empty() ? shape : side.embed)
    {
        const bool in_rows = side.order == rows;
        const int numbers = in_rows ? count(embed) : howmany, line = numbers * side.step + side.gap;
        stride = in_rows ? side.step : line;
        distance = in_rows ? line : side.step;
    }
    // The place of element i of a transform.
    std::size_t place(const std::vector<int>& shape, std::size_t i, int transform) const
    {
        std::size_t offset = std::size_t(transform) * distance, unit = stride;
        for (std::size_t d = shape.size(); d-- > 0; unit *= embed[d], i /= shape[d]) offset += i % shape[d] * unit;
        return offset;
    }
};

struct Batch {
    Kind kind = c2c;
    std::vector<int> n = {};
    int howmany = 1;
    Side in = {}, out = {};
    bool in_place = false;
    int sign = -1;                     // of complex transforms
    std::vector<unsigned> kinds = {};  // one for each dimension between reals

    Strides in_strides() const { return {in, input_shape(kind, n), howmany}; }
    Strides out_strides() const { return {out, output_shape(kind, n), howmany}; }
    Layout layout() const
    {
        const Numbers from = find(in_strides(), input_shape(kind, n)), to = find(out_strides(), output_shape(kind, n));
        return {takes_reals(kind) ? from : from.as_pairs(), gives_reals(kind) ? to : to.as_pairs(), in_place};
    }

    // Calls a function for batches of this kind.
    template <class PlanMany, class In, class Out, class... Options>
    auto plan_with(PlanMany plan_many, In* input, Out* output, Options... options) const
    {
        const Strides from = in_strides(), to = out_strides();
        return plan_many(n.size(), n.data(), howmany, input, from.embed.data(), from.stride, from.distance, output, to.embed.data(),
            to.stride, to.distance, options...);
    }
    template <class A> typename A::Plan plan(typename A::Real* input, typename A::Real* output, unsigned flags = 0) const
    {
        switch (kind) {
            case c2c:
                return plan_with(A::plan_many_dft, A::complex(input), A::complex(output), sign, flags);
            case r2c:
                return plan_with(A::plan_many_dft_r2c, input, A::complex(output), flags);
            case c2r:
                return plan_with(A::plan_many_dft_c2r, A::complex(input), output, flags);
            default:
                return plan_with(A::plan_many_r2r, input, output, kinds.data(), flags);
        }
    }

private:
    Numbers find(const Strides& strides, const std::vector<int>& shape) const
    {
        Numbers numbers;
        const std::size_t elements = count(shape);
        numbers.places.reserve(howmany * elements);
        for (int b = 0; b < howmany; ++b)
            for (std::size_t i = 0; i < elements; ++i) numbers.places.push_back(strides.place(shape, i, b));
        return numbers;
    }
};

// Within one array, rows of reals are usually padded to the length of their spectrum.
inline Batch padded_in_place(Kind kind, const std::vector<int>& n, int howmany = 1)
{
    Batch batch = {.kind = kind, .n = n, .howmany = howmany, .in_place = true};
    std::vector<int> padded = n;
    padded.back() = 2 * half_shape(n).back();
    if (kind == r2c) batch.in.embed = padded;
    if (kind == c2r) batch.out.embed = padded;
    return batch;
}

inline std::ostream& operator<<(std::ostream& text, const Batch& batch)
{
    const auto write = [&](const char* title, const auto& numbers) {
        text << title;
        for (const auto number : numbers) text << " " << number;
    };
    constexpr const char* kinds[] = {"c2c", "r2c", "c2r", "r2r"};
    write(kinds[batch.kind], batch.kinds);
    write(" n", batch.n);
    text << " howmany " << batch.howmany << " sign " << batch.sign << (batch.in_place ? " in place" : "");
    for (const Strides& side : {batch.in_strides(), batch.out_strides()}) {
        write(" | embed", side.embed);
        text << " stride " << side.stride << " distance " << side.distance;
    }
    return text;
}

class Random
{
public:
    explicit Random(int seed) : numbers(seed, limit) {}
    int below(int end) { return (numbers.next() + limit) % end; }
    bool one_in(int n) { return below(n) == 0; }

    // The numbers below `count` in any order.
    std::vector<int> order(int count)
    {
        std::vector<int> order(count);
        for (int k = 0; k < count; ++k) order[k] = k;
        for (int k = count; k > 1; --k) std::swap(order[k - 1], order[below(k)]);
        return order;
    }

    // A batch of any layout, with lines up to this length. If there are several dimensions, they are shorter.
    Batch batch(Kind kind, int most_dimensions, int longest_line)
    {
        std::vector<int> n(1 + below(most_dimensions));
        const int longest[] = {longest_line, 14, 7, 7};
        for (int& length : n) length = 1 + below(longest[n.size() - 1]);
        const int howmany = one_in(3) ? 1 : 1 + below(40 / n.size());
        return {.kind = kind,
            .n = n,
            .howmany = howmany,
            .in = side(input_shape(kind, n)),
            .out = side(output_shape(kind, n)),
            .in_place = one_in(3)};
    }

private:
    Side side(const std::vector<int>& shape)
    {
        std::vector<int> embed = shape;
        for (std::size_t d = 1; d < embed.size(); ++d)
            if (one_in(3)) embed[d] += below(3);
        return {.order = one_in(2) ? rows : columns, .step = 1 + below(3), .gap = below(4), .embed = embed};
    }
    static constexpr int limit = 1 << 20;
    kit::Integers numbers;
};

}  // namespace fft

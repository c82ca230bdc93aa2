// Runs a transform as programs do, wherever its data lie, and looks at all that surrounds them.
#pragma once
#include <algorithm>
#include <cfenv>

#include "tests/fft/layouts.hpp"

namespace fft {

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
        Values values;
        for (const std::size_t k : places) values.emplace_back(double(array[k]), imaginary ? double(array[k + imaginary]) : 0);
        return values;
    }
    template <class Real> void write(const Values& values, Real* array) const
    {
        for (std::size_t i = 0; i < places.size(); ++i) {
            array[places[i]] = Real(values[i].real());
            if (imaginary) array[places[i] + imaginary] = Real(values[i].imag());
        }
    }
};

inline std::size_t count(const std::vector<int>& n)
{
    std::size_t elements = 1;
    for (const int length : n) elements *= length;
    return elements;
}

inline Values some_reals(std::size_t count)
{
    Values values = some_values(count);
    for (Value& value : values) value = value.real();
    return values;
}

inline Numbers reals(const std::vector<int>& n, int howmany, const Side& side)
{
    Numbers numbers;
    for (int b = 0; b < howmany; ++b)
        for (std::size_t i = 0; i < count(n); ++i) numbers.places.push_back(side.place(n, i, b));
    return numbers;
}
inline Numbers pairs(const std::vector<int>& n, int howmany, const Side& side) { return reals(n, howmany, side).as_pairs(); }

// Returns what a plan makes of x. It runs on other arrays than those it was made for, after NaN has gone through its work memory. An array
// that is input and output begins at any real, not only where complex numbers usually do.
template <class A, class MakePlan, class Execute>
Values run(const Numbers& from, const Numbers& to, Values x, bool in_place, MakePlan make_plan, Execute execute)
{
    using Real = typename A::Real;
    std::vector<kit::Guarded<Real>> planned;
    planned.reserve(2);
    planned.emplace_back(in_place ? std::max(from.room(), to.room()) + 1 : from.room(), Real(NAN));
    if (!in_place) planned.emplace_back(to.room(), Real(-77));
    const auto plan = make_plan(planned.front().data(), planned.back().data());
    if (!plan) return ADD_FAILURE() << "no plan", Values(to.places.size());
    A::execute(plan);

    // Some are far larger than 1 and some far smaller, which halves can't be.
    const double unit = std::ldexp(1, sizeof(Real) > 2 ? int(x.size() % 3) * 30 - 30 : 0);
    for (Value& value : x) value *= unit;
    from.write(x, planned.front().data());
    auto arrays = planned;
    std::feclearexcept(FE_ALL_EXCEPT);
    execute(plan, arrays.front().data(), arrays.back().data());
    const bool exceptions = std::fetestexcept(FE_INVALID | FE_DIVBYZERO | FE_OVERFLOW);
    Values result = to.read(arrays.back().data());
    EXPECT_TRUE(!exceptions || std::ranges::any_of(result, [](Value value) { return std::isnan(value.real()); })) << "exceptions";

    // All else is as it was.
    for (const auto* both : {&planned, &arrays}) {
        if (in_place) from.write(x, both->front().data());
        to.write(Values(to.places.size()), both->back().data());
    }
    for (std::size_t i = 0; i < arrays.size(); ++i)
        EXPECT_TRUE(arrays[i].same_bits(planned[i]) && arrays[i].intact() && planned[i].intact()) << (i ? "output" : "input");

    // On its own arrays, if it was planned for any.
    from.write(x, planned.front().data());
    const Values before = to.read(planned.back().data());
    A::execute(plan);
    A::destroy_plan(plan);
    const Values own = to.read(planned.back().data());
    const auto is_nan = [](Value value) { return std::isnan(value.real() + value.imag()); };
    const auto agree = [=](Value a, Value b) { return a == b || (is_nan(a) && is_nan(b)); };
    EXPECT_TRUE(own == before || std::ranges::equal(own, result, agree)) << "on its own arrays";

    for (Value& value : result) value /= unit;
    return result;
}
template <class A, class MakePlan> Values run(const Numbers& from, const Numbers& to, const Values& x, bool in_place, MakePlan make_plan)
{
    return run<A>(
        from, to, x, in_place, make_plan, [](auto plan, auto in, auto out) { A::execute_dft(plan, A::complex(in), A::complex(out)); });
}

// A batch as the functions called plan_many take it.
struct Batch {
    std::vector<int> n;
    int howmany;
    Side in = {}, out = {};
    bool in_place = false;

    template <class Plan, class In, class Out, class... Options> auto plan(Plan plan_many, In* from, Out* to, Options... options) const
    {
        return plan_many(n.size(), n.data(), howmany, from, in.embed.data(), in.stride, in.distance, to, out.embed.data(), out.stride,
            out.distance, options...);
    }
};

inline std::ostream& operator<<(std::ostream& text, const Batch& batch)
{
    for (const int n : batch.n) text << n << " ";
    text << "howmany " << batch.howmany << (batch.in_place ? " in place" : "");
    for (const Side* side : {&batch.in, &batch.out}) {
        text << " | embed ";
        for (const int n : side->embed) text << n << " ";
        text << "stride " << side->stride << " distance " << side->distance;
    }
    return text;
}

}  // namespace fft

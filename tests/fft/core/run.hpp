// Runs a transform as programs do, wherever its data lie, and looks at all that surrounds them.
#pragma once
#include <cfenv>
#include <optional>

#include "tests/fft/layouts.hpp"

namespace fft {

inline Values some_reals(std::size_t count)
{
    Values values = some_values(count);
    for (Value& value : values) value = value.real();
    return values;
}

// The arrays of one execution: an input and an output, or one that is both. Around the numbers of an input lies NaN, which nobody may read,
// around those of an output something that nobody may change.
template <class In, class Out = In> class Arrays
{
public:
    explicit Arrays(const Layout& layout) : layout(layout), output_array(output_size(layout), Out(-77))
    {
        if (layout.in_place) std::fill_n(input(), output_array.size() * sizeof(Out) / sizeof(In), In(NAN));
        else input_array.emplace(layout.from.room(), In(NAN));
    }
    Arrays(const Layout&&) = delete;  // it must stay

    In* input() const { return input_array ? input_array->data() : reinterpret_cast<In*>(output()); }
    Out* output() const { return output_array.data(); }
    void write(const Values& x) const { layout.from.write(x, input()); }
    Values result() const { return layout.to.read(output()); }

    // Whether an execution has changed nothing but the result, and in place the input: with those of `fresh`, which are the arrays before
    // it, all is as it was.
    bool kept_all_else(const Arrays& fresh) const
    {
        if (layout.in_place) layout.from.copy(fresh.input(), input());
        layout.to.copy(fresh.output(), output());
        const auto is_same = [](const auto& array, const auto& before) { return array.intact() && array.same_bits(before); };
        return (layout.in_place || is_same(*input_array, *fresh.input_array)) && is_same(output_array, fresh.output_array);
    }

private:
    static std::size_t output_size(const Layout& layout)
    {
        if (!layout.in_place) return layout.to.room();
        const std::size_t input_size = (layout.from.room() * sizeof(In) + sizeof(Out) - 1) / sizeof(Out);
        return std::max(input_size, layout.to.room()) + 1;  // so that complex numbers begin at any real, not only where they usually do
    }
    const Layout& layout;
    std::optional<kit::Guarded<In>> input_array;  // none in place
    const kit::Guarded<Out> output_array;
};

inline bool is_nan(Value value) { return std::isnan(value.real()) || std::isnan(value.imag()); }

// Whether all values are equal, or NaN in both.
inline bool agree(const Values& a, const Values& b)
{
    return std::ranges::equal(a, b, [](Value a, Value b) { return a == b || (is_nan(a) && is_nan(b)); });
}

// The largest error that a member has by itself: a small one must not lose digits to its neighbours, nor to NaN in them.
inline double largest_error(const Values& result, const Values& expected, int howmany)
{
    double largest = 0;
    const std::size_t length = expected.size() / howmany;
    for (std::size_t first = 0; first < expected.size(); first += length) {
        const auto member_of = [=](const Values& all) { return Values(&all[first], &all[first] + length); };
        const Values own = member_of(expected);
        if (std::ranges::none_of(own, is_nan)) largest = std::max(largest, error(member_of(result), own));
    }
    return largest;
}

// Whether a step raises floating-point exceptions.
template <class Step> bool raises_exceptions(Step step)
{
    std::feclearexcept(FE_ALL_EXCEPT);
    step();
    return std::fetestexcept(FE_INVALID | FE_DIVBYZERO | FE_OVERFLOW);
}

// What data are multiplied by, depending on how many there are: some are far smaller than 1 and some far larger, which halves can't be.
template <class Real> double unit_of(std::size_t numbers)
{
    constexpr double units[] = {0x1p-30, 1, 0x1p30};
    return sizeof(Real) == sizeof(__fp16) ? 1 : units[numbers % 3];
}

// Returns what a plan makes of x. It runs on other arrays than those it was made for, after NaN has gone through its work memory, and then
// must do the same on its own. Numbers go in as those of the precision A, and come out as Out.
template <class A, class Out = typename A::Real, class MakePlan, class Execute>
Values run(const Layout& layout, Values x, MakePlan make_plan, Execute execute)
{
    using In = typename A::Real;
    const Arrays<In, Out> fresh(layout), own = fresh, other = fresh;
    In* const planned_input = layout.known ? own.input() : nullptr;
    Out* const planned_output = layout.known ? own.output() : nullptr;
    const auto plan = make_plan(planned_input, planned_output);
    if (!plan) return ADD_FAILURE() << "no plan", Values(layout.to.places.size());
    A::execute(plan);

    const double unit = unit_of<In>(x.size());
    for (Value& value : x) value *= unit;
    for (const auto* arrays : {&fresh, &own, &other}) arrays->write(x);
    const bool exceptions = raises_exceptions([&] { execute(plan, other.input(), other.output()); });
    A::execute(plan);
    A::destroy_plan(plan);

    Values result = other.result();
    const Values own_result = layout.known ? result : fresh.result();  // a plan that has no arrays does nothing by itself
    EXPECT_TRUE(!exceptions || std::ranges::any_of(result, is_nan)) << "floating-point exceptions";
    EXPECT_TRUE(agree(own.result(), own_result)) << "on its own arrays";
    EXPECT_TRUE(own.kept_all_else(fresh) && other.kept_all_else(fresh)) << "something beside the result has changed";
    for (Value& value : result) value /= unit;
    return result;
}
template <class A, class MakePlan> Values run(const Layout& layout, const Values& x, MakePlan make_plan)
{
    return run<A>(layout, x, make_plan, [](auto plan, auto in, auto out) { A::execute_dft(plan, A::complex(in), A::complex(out)); });
}
template <class A> Values run(const Batch& batch, const Values& x)
{
    return run<A>(batch.layout(), x, [&](auto in, auto out) { return batch.plan<A>(in, out); });
}

// What a plan makes of x, both of whose arrays lie in this range of addresses: far apart if the layout says so.
template <class A, class Out = typename A::Real, class MakePlan>
Values run_within(const kit::AddressRange& range, const Layout& layout, const Values& x, MakePlan make_plan)
{
    Out* const out = reinterpret_cast<Out*>(range.start);
    const auto in = reinterpret_cast<typename A::Real*>(out + layout.to.room());
    const auto plan = make_plan(in, out);
    layout.from.write(x, in);
    A::execute(plan);
    A::destroy_plan(plan);
    return layout.to.read(out);
}

}  // namespace fft

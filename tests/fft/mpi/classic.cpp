// What the classic distributed transforms compute, on any number of processes: the spectrum that a single process finds, and the signal
// again on the way back.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cfenv>
#include <utility>
#include <vector>

#include "tests/fft/mpi/distributed.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;
using Plan = VFFT_EXPORT(plan);

namespace {

constexpr double tolerance = by_precision(1e-13, 1e-5, 2e-2);

using Lengths = std::array<i64, 3>;  // the last ones are 1 where there are fewer dimensions
using Numbers = std::vector<Real>;

enum Kind { c2c, r2c, r2r, transpose };  // each with its way back

// Between reals each dimension has a transform of its own. There and back it multiplies by its length and by one of these gains.
constexpr unsigned kinds_there[] = {ARX_FFT_REDFT10, ARX_FFT_R2HC, ARX_FFT_RODFT10};
constexpr unsigned kinds_back[] = {ARX_FFT_REDFT01, ARX_FFT_HC2R, ARX_FFT_RODFT01};
constexpr int gains[] = {2, 1, 2};

// The rows that a process has of an array: of its first dimension or, in the transposed layout, of the second one.
struct Rows {
    i64 count = 0, first = 0;
    bool operator==(const Rows&) const = default;
};

Numbers take_rows(const Numbers& whole, const Lengths& n, const Rows& rows, bool transposed)
{
    const i64 element = whole.size() / (n[0] * n[1]), columns = transposed ? n[0] : n[1];
    Numbers taken;
    for (i64 row = rows.first; row < rows.first + rows.count; ++row)
        for (i64 column = 0; column < columns; ++column) {
            const i64 place = transposed ? column * n[1] + row : row * n[1] + column;
            const auto start = whole.begin() + place * element;
            taken.insert(taken.end(), start, start + element);
        }
    return taken;
}

// An array before and after a transform: all of it, or what this process has.
struct Example {
    Numbers signal, spectrum;
};

// Where a transform finds its data and leaves them. It may be the same place.
struct Arrays {
    Real *in, *out;
};

// A transform, and how it is divided, planned and executed.
struct Transform {
    Kind kind;
    Lengths n;
    int howmany = 1;
    i64 block = 0, transposed_block = 0;  // rows of a process in either layout; 0 divides evenly
    int machines = 1;                     // which exchange in other ways
    bool in_place = false;                // on the arrays of its plan; on others it is the other way round
    unsigned flags = 0;

    int rank() const { return n[2] > 1 ? 3 : n[1] > 1 ? 2 : 1; }
    Lengths stored() const;
    int reals_per_element() const { return kind == c2c || kind == r2c ? 2 : 1; }
    double gain() const;

    Plan plan(bool back, Arrays arrays, unsigned options) const;
    Plan plan_alone(Arrays arrays) const;
    void execute(bool back, Plan plan, Arrays arrays) const;
    Example example() const;
};

std::vector<Transform> in_all_ways(Kind kind, const Lengths& n)
{
    constexpr unsigned preserve = ARX_FFT_PRESERVE_INPUT;
    return {
        {.kind = kind, .n = n},
        {.kind = kind, .n = n, .howmany = 2, .machines = 2, .in_place = true},
        {.kind = kind, .n = n, .howmany = 3, .machines = processes(), .flags = preserve},
        {.kind = kind, .n = n, .howmany = 3, .block = 2, .transposed_block = n[1] / 5, .in_place = true, .flags = preserve},
        {.kind = kind, .n = n, .block = n[0] / 2, .transposed_block = n[1] / 3, .machines = 2, .flags = ARX_FFT_MEASURE},
    };
}

// The lengths of the array in memory. Of the spectrum of reals half is stored, and rows of reals take the same room.
Lengths Transform::stored() const
{
    Lengths lengths = n;
    i64& last = lengths[rank() - 1];
    if (kind == r2c) last = last / 2 + 1;
    return lengths;
}

// What a transform and its way back multiply by.
double Transform::gain() const
{
    if (kind == transpose) return 1;
    double gain = 1;
    for (int d = 0; d < rank(); ++d) gain *= double(n[d]) * (kind == r2r ? gains[d] : 1);
    return gain;
}

Plan Transform::plan(bool back, Arrays arrays, unsigned options) const
{
    const i64 b = block, t = transposed_block;
    const auto [in, out] = arrays;
    Complex *const x = complex(in), *const y = complex(out);
    if (kind == c2c) return MPI(plan_many_dft)(rank(), n.data(), howmany, b, t, x, y, everyone, back ? 1 : -1, options);
    if (kind == r2r)
        return MPI(plan_many_r2r)(rank(), n.data(), howmany, b, t, in, out, everyone, back ? kinds_back : kinds_there, options);
    if (kind == r2c && back) return MPI(plan_many_dft_c2r)(rank(), n.data(), howmany, b, t, x, out, everyone, options);
    if (kind == r2c) return MPI(plan_many_dft_r2c)(rank(), n.data(), howmany, b, t, in, y, everyone, options);
    if (back) return MPI(plan_many_transpose)(n[1], n[0], howmany, t, b, in, out, everyone, options);
    return MPI(plan_many_transpose)(n[0], n[1], howmany, b, t, in, out, everyone, options);
}

// The same transform of a whole array on this process. Those of a batch are interleaved.
Plan Transform::plan_alone(Arrays arrays) const
{
    const int h = howmany, lengths[] = {int(n[0]), int(n[1]), int(n[2])};
    const auto [in, out] = arrays;
    Complex *const x = complex(in), *const y = complex(out);
    if (kind == c2c) return VFFT_EXPORT(plan_many_dft)(rank(), lengths, h, x, nullptr, h, 1, y, nullptr, h, 1, -1, 0);
    if (kind == r2r) return VFFT_EXPORT(plan_many_r2r)(rank(), lengths, h, in, nullptr, h, 1, out, nullptr, h, 1, kinds_there, 0);
    int padded[] = {lengths[0], lengths[1], lengths[2]};
    padded[rank() - 1] = 2 * int(stored()[rank() - 1]);
    return VFFT_EXPORT(plan_many_dft_r2c)(rank(), lengths, h, in, padded, h, 1, y, nullptr, h, 1, 0);
}

void Transform::execute(bool back, Plan plan, Arrays arrays) const
{
    const auto [in, out] = arrays;
    if (kind == c2c) MPI(execute_dft)(plan, complex(in), complex(out));
    else if (kind != r2c) MPI(execute_r2r)(plan, in, out);
    else if (back) MPI(execute_dft_c2r)(plan, complex(in), out);
    else MPI(execute_dft_r2c)(plan, in, complex(out));
}

// A whole array, and what a single process makes of it. Between rows of reals there are gaps, which nobody may read.
Example Transform::example() const
{
    const Lengths lengths = stored();
    const i64 size = lengths[0] * lengths[1] * lengths[2] * howmany * reals_per_element();
    Numbers signal(size), spectrum(size);
    kit::Integers().fill(signal);
    if (kind == transpose) return {signal, signal};
    if (kind == r2c) {
        const i64 reals = n[rank() - 1] * howmany, row = 2 * lengths[rank() - 1] * howmany;
        for (i64 i = 0; i < size; ++i)
            if (i % row >= reals) signal[i] = Real(NAN);
    }
    const Plan plan = plan_alone({signal.data(), spectrum.data()});
    VFFT_EXPORT(execute)(plan);
    VFFT_EXPORT(destroy_plan)(plan);
    EXPECT_TRUE(std::ranges::none_of(spectrum, is_nan));  // or it would pass for a gap
    return {signal, spectrum};
}

// What comes in one layout and leaves in another goes back the same way.
unsigned layout_back(unsigned layout)
{
    constexpr unsigned in = ARX_FFT_MPI_SCRAMBLED_IN | ARX_FFT_MPI_TRANSPOSED_IN;
    static_assert(2 * in == (ARX_FFT_MPI_SCRAMBLED_OUT | ARX_FFT_MPI_TRANSPOSED_OUT));
    return 2 * (layout & in) | (layout / 2 & in);
}

// There and back, on the arrays of the plans and then on others.
void check_way_and_back(const Transform& t, unsigned layout, const Example& mine, i64 room)
{
    SCOPED_TRACE(testing::Message() << "kind " << t.kind << ", " << t.n[0] << " x " << t.n[1] << " x " << t.n[2] << ", howmany "
                                    << t.howmany << ", blocks " << t.block << ", " << t.transposed_block << ", flags " << std::hex
                                    << (layout | t.flags));
    const kit::Guarded<Real> a(room, Real(NAN)), b(a), c(a);
    const Arrays own = {a, t.in_place ? a : c}, others = {b, t.in_place ? c : b};
    shims.machines = t.machines;
    std::feclearexcept(FE_ALL_EXCEPT);
    const Plan there = t.plan(false, own, layout | t.flags), back = t.plan(true, {own.out, own.in}, layout_back(layout));
    EXPECT_FALSE(std::fetestexcept(FE_ALL_EXCEPT));
    shims.machines = 1;
    ASSERT_TRUE(there && back);

    const bool is_scrambled = layout & (ARX_FFT_MPI_SCRAMBLED_IN | ARX_FFT_MPI_SCRAMBLED_OUT);  // an order of the library's own
    for (const auto& [in, out] : {own, others}) {
        const bool planned = in == own.in;
        std::ranges::copy(mine.signal, in);
        if (planned) VFFT_EXPORT(execute)(there);
        else t.execute(false, there, {in, out});
        if (!is_scrambled) { EXPECT_LT(error(out, mine.spectrum), tolerance); }
        if (t.flags & ARX_FFT_PRESERVE_INPUT && in != out) { EXPECT_EQ(error(in, mine.signal), 0); }
        if (planned) VFFT_EXPORT(execute)(back);
        else t.execute(true, back, {out, in});
        EXPECT_LT(error(in, mine.signal, t.gain()), tolerance);
    }
    EXPECT_TRUE(a.intact() && b.intact() && c.intact());
    for (const Plan plan : {there, back}) VFFT_EXPORT(destroy_plan)(plan);
}

// Those that two or three dimensions can have.
std::vector<unsigned> find_layouts(const Transform& t)
{
    constexpr unsigned in = ARX_FFT_MPI_TRANSPOSED_IN, out = ARX_FFT_MPI_TRANSPOSED_OUT;
    if (t.kind == transpose) return {0};
    if (t.kind == r2c && t.rank() == 2) return {0, out};  // which keeps rows of reals whole
    return {0, out, in, in | out};
}

void check_every_layout(const Transform& t)
{
    const auto [signal, spectrum] = t.example();
    const Lengths n = t.stored();
    Rows usual, transposed;
    const i64 size = MPI(local_size_many_transposed)(t.rank(), n.data(), t.howmany, t.block, t.transposed_block, everyone, &usual.count,
        &usual.first, &transposed.count, &transposed.first);
    for (const unsigned layout : find_layouts(t)) {
        const bool in = layout & ARX_FFT_MPI_TRANSPOSED_IN, out = t.kind == transpose || layout & ARX_FFT_MPI_TRANSPOSED_OUT;
        const Example mine = {take_rows(signal, n, in ? transposed : usual, in), take_rows(spectrum, n, out ? transposed : usual, out)};
        check_way_and_back(t, layout, mine, size * t.reals_per_element());
    }
}

// What this process has of one-dimensional data before and after a transform, and the room that they take.
struct LineDivision {
    i64 size;
    Rows before, after;
};
LineDivision divide_line(const Transform& t, int sign, unsigned layout)
{
    Rows in, out;
    const i64 size = MPI(local_size_many_1d)(t.n[0], t.howmany, everyone, sign, layout, &in.count, &in.first, &out.count, &out.first);
    return {size, in, out};
}

void check(Kind kind, std::initializer_list<Lengths> shapes)
{
    for (const Lengths& n : shapes)
        for (const Transform& t : in_all_ways(kind, n)) check_every_layout(t);
}

}  // namespace

TEST(Transpose, TurnsRowsIntoColumnsAndBack) { check(transpose, {{3, 5, 1}}); }

TEST(Complex, ComesBackFromEveryLayout)
{
    check(c2c, {{7, 11, 3}, {16, 17, 1}, {33, 35, 1}, {8, 8, 1}, {32, 32, 1}, {64, 64, 1}, {16, 16, 16}, {1, 9, 4}});
}

TEST(Real, GivesTheHalfSpectrumAndComesBack) { check(r2c, {{10, 8, 1}, {7, 9, 1}, {5, 6, 7}, {9, 4, 6}}); }

TEST(RealToReal, TakesAKindForEveryDimension) { check(r2r, {{6, 5, 1}, {6, 5, 4}}); }

TEST(Real, RunsOnSeveralThreads)
{
    on_two_threads([] { check_every_layout({.kind = r2c, .n = {7, 9, 1}}); });
}

// Without the last exchange and the first one of the way back, or without either.
TEST(OneDimension, ComesBackThroughTheScrambledOrder)
{
    constexpr unsigned in = ARX_FFT_MPI_SCRAMBLED_IN, out = ARX_FFT_MPI_SCRAMBLED_OUT;
    for (const i64 length : {64, 128, 1000, 4096})
        for (const Transform& t : in_all_ways(c2c, {length, 1, 1})) {
            const auto [signal, spectrum] = t.example();
            for (const unsigned layout : {0u, out, in | out}) {
                const auto [size, before, after] = divide_line(t, -1, layout);
                const LineDivision back = divide_line(t, 1, layout_back(layout));
                EXPECT_TRUE(back.before == after && back.after == before);
                const Example mine = {take_rows(signal, t.n, before, false), take_rows(spectrum, t.n, after, false)};
                if (processes() > 1) check_way_and_back(t, layout, mine, size * t.reals_per_element());
                else EXPECT_FALSE(t.plan(false, {nullptr, nullptr}, layout));  // there is nothing to divide
            }
        }
}

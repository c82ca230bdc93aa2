// The classic distributed transforms as a program sees them, on any number of processes.
#include "include/vfft_mpi.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cfenv>
#include <cmath>
#include <tuple>
#include <utility>
#include <vector>

#include "fft/prec.hpp"
#include "tests/fft/mpi/shims.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;
using Plan = VFFT_EXPORT(plan);
using Complex = VFFT_EXPORT(complex);
#define MPI(function) VFFT_EXPORT(mpi_##function)

namespace {

constexpr double tolerance = sizeof(Real) == 8 ? 1e-13 : sizeof(Real) == 4 ? 1e-5 : 2e-2;

using Lengths = std::array<i64, 3>;

Complex* complex(Real* reals) { return reinterpret_cast<Complex*>(reals); }

// What this process has of an array: rows [first, first + count) of the first dimension, or of the second one if that comes first.
struct Share {
    const std::vector<Real>& whole;
    Lengths n;
    i64 count, first;
    bool transposed = false;
    i64 padding = 0;  // reals after each run of the last dimension

    template <class F> void each(F f) const  // f(place in this share, place in the whole array)
    {
        const i64 run = whole.size() / (n[0] * n[1]);
        i64 at = 0;
        for (i64 r = first; r < first + count; ++r)
            for (i64 s = 0; s < n[transposed ? 0 : 1]; ++s, at += padding)
                for (i64 i = 0, start = (transposed ? s * n[1] + r : r * n[1] + s) * run; i < run; ++i) f(at++, start + i);
    }
    void take(Real* held) const
    {
        each([&](i64 at, i64 i) { held[at] = whole[i]; });
    }
    // How far that is from what is held, divided by `gain`, in proportion.
    double error(const Real* held, double gain = 1) const
    {
        double wrong = 0, all = 0;
        each([&](i64 at, i64 i) {
            wrong += std::pow(double(held[at]) / gain - double(whole[i]), 2);
            all += std::pow(double(whole[i]), 2);
        });
        return all ? std::sqrt(wrong / all) : wrong;
    }
};

enum Kind { c2c, r2c, r2r, transpose };  // each with its way back
constexpr unsigned kinds[2][3] = {{ARX_FFT_REDFT10, ARX_FFT_R2HC, ARX_FFT_RODFT10}, {ARX_FFT_REDFT01, ARX_FFT_HC2R, ARX_FFT_RODFT01}};

// A transform, and how it is divided, planned and executed.
struct Transform {
    Kind kind;
    Lengths n;
    int howmany;
    i64 block, tblock;
    int machines;   // which exchange in other ways
    bool in_place;  // on the arrays of its plan; on others it is the other way round
    unsigned flags;

    int rank() const { return n[2] > 1 ? 3 : n[1] > 1 ? 2 : 1; }
    Plan plan(bool back, Real* in, Real* out, unsigned flags) const;
    void execute(bool back, Plan plan, Real* in, Real* out) const;
    std::pair<std::vector<Real>, std::vector<Real>> example() const;
    void check(unsigned layout, const Share& before, const Share& after, i64 room) const;
};

std::vector<Transform> in_all_ways(Kind kind, const Lengths& n)
{
    constexpr unsigned preserve = ARX_FFT_PRESERVE_INPUT, measure = ARX_FFT_MEASURE;
    return {{kind, n, 1, 0, 0, 1, false, 0}, {kind, n, 2, 0, 0, 2, true, 0}, {kind, n, 3, 0, 0, processes(), false, preserve},
        {kind, n, 3, 2, n[1] / 5, 1, true, preserve}, {kind, n, 1, n[0] / 2, n[1] / 3, 2, false, measure}};
}

Plan Transform::plan(bool back, Real* in, Real* out, unsigned flags) const
{
    Complex *const x = complex(in), *const y = complex(out);
    if (kind == c2c) return MPI(plan_many_dft)(rank(), n.data(), howmany, block, tblock, x, y, everyone, back ? 1 : -1, flags);
    if (kind == r2r) return MPI(plan_many_r2r)(rank(), n.data(), howmany, block, tblock, in, out, everyone, kinds[back], flags);
    if (kind == r2c && back) return MPI(plan_many_dft_c2r)(rank(), n.data(), howmany, block, tblock, x, out, everyone, flags);
    if (kind == r2c) return MPI(plan_many_dft_r2c)(rank(), n.data(), howmany, block, tblock, in, y, everyone, flags);
    if (back) return MPI(plan_many_transpose)(n[1], n[0], howmany, tblock, block, in, out, everyone, flags);
    return MPI(plan_many_transpose)(n[0], n[1], howmany, block, tblock, in, out, everyone, flags);
}

void Transform::execute(bool back, Plan plan, Real* in, Real* out) const
{
    if (kind == c2c) MPI(execute_dft)(plan, complex(in), complex(out));
    else if (kind != r2c) MPI(execute_r2r)(plan, in, out);
    else if (back) MPI(execute_dft_c2r)(plan, complex(in), out);
    else MPI(execute_dft_r2c)(plan, in, complex(out));
}

// A whole array, and what a single process makes of it.
std::pair<std::vector<Real>, std::vector<Real>> Transform::example() const
{
    const int lengths[] = {int(n[0]), int(n[1]), int(n[2])}, last = lengths[rank() - 1], h = howmany;
    std::vector<Real> signal(n[0] * n[1] * n[2] * h * (kind == c2c ? 2 : 1));
    kit::Integers().fill(signal);
    if (kind == transpose) return {signal, signal};
    std::vector<Real> spectrum(kind == r2c ? signal.size() / last * (last / 2 + 1) * 2 : signal.size());
    Real *const in = signal.data(), *const out = spectrum.data();
    Complex *const x = complex(in), *const y = complex(out);
    const auto plan = kind == c2c   ? VFFT_EXPORT(plan_many_dft)(rank(), lengths, h, x, nullptr, h, 1, y, nullptr, h, 1, -1, 0)
                      : kind == r2c ? VFFT_EXPORT(plan_many_dft_r2c)(rank(), lengths, h, in, nullptr, h, 1, y, nullptr, h, 1, 0)
                                    : VFFT_EXPORT(plan_many_r2r)(rank(), lengths, h, in, nullptr, h, 1, out, nullptr, h, 1, kinds[0], 0);
    VFFT_EXPORT(execute)(plan);
    VFFT_EXPORT(destroy_plan)(plan);
    return {signal, spectrum};
}

// What comes in one layout and leaves in another goes back the same way.
unsigned reversed(unsigned layout)
{
    constexpr unsigned in = ARX_FFT_MPI_SCRAMBLED_IN | ARX_FFT_MPI_TRANSPOSED_IN;
    static_assert(2 * in == (ARX_FFT_MPI_SCRAMBLED_OUT | ARX_FFT_MPI_TRANSPOSED_OUT));
    return 2 * (layout & in) | (layout / 2 & in);
}

// There and back, on the arrays of the plans and then on others.
void Transform::check(unsigned layout, const Share& before, const Share& after, i64 room) const
{
    SCOPED_TRACE(testing::Message() << n[0] << " x " << n[1] << " x " << n[2] << ", howmany " << howmany << ", blocks " << block << ", "
                                    << tblock << ", flags " << std::hex << (layout | flags));
    const double gain = kind == transpose ? 1 : double(n[0] * n[1] * n[2]) * (kind == r2r ? 1 << (rank() - 1) : 1);
    kit::Guarded<Real> a(room, Real(NAN)), b(a), c(a);
    Real* const end = in_place ? a : c;
    shims.machines = machines;
    std::feclearexcept(FE_ALL_EXCEPT);
    const Plan there = plan(false, a, end, layout | flags), back = plan(true, end, a, reversed(layout));
    EXPECT_FALSE(std::fetestexcept(FE_ALL_EXCEPT));
    shims.machines = 1;
    ASSERT_TRUE(there && back);
    for (const bool own : {true, false}) {
        Real *const in = own ? a : b, *const out = own == in_place ? in : c;
        before.take(in);
        if (own) VFFT_EXPORT(execute)(there);
        else execute(false, there, in, out);
        if (rank() > 1 || !layout) { EXPECT_LT(after.error(out), tolerance); }  // a scrambled order is the library's own
        if (flags & ARX_FFT_PRESERVE_INPUT && in != out) { EXPECT_EQ(before.error(in), 0); }
        if (own) VFFT_EXPORT(execute)(back);
        else execute(true, back, out, in);
        EXPECT_LT(before.error(in, gain), tolerance);
    }
    EXPECT_TRUE(a.intact() && b.intact() && c.intact());
    for (const Plan plan : {there, back}) VFFT_EXPORT(destroy_plan)(plan);
}

// Two or three dimensions in every layout. Real data have the room of half their spectrum, row by row.
void check(const Transform& t)
{
    const Lengths& n = t.n;
    const bool flat = t.rank() == 2, halved = t.kind == r2c;
    const i64 last = n[flat ? 1 : 2], bins = halved ? last / 2 + 1 : last;
    const Lengths rows = flat && halved ? Lengths{n[0], 1, last} : n, half = flat ? Lengths{n[0], bins, 1} : Lengths{n[0], n[1], bins};
    const auto [signal, spectrum] = t.example();
    i64 count[2], first[2];  // of rows, in the usual order and transposed
    const i64 size = MPI(local_size_many_transposed)(
        t.rank(), half.data(), t.howmany, t.block, t.tblock, everyone, &count[0], &first[0], &count[1], &first[1]);
    for (const unsigned layout :
        {0u, ARX_FFT_MPI_TRANSPOSED_OUT, ARX_FFT_MPI_TRANSPOSED_IN, ARX_FFT_MPI_TRANSPOSED_IN | ARX_FFT_MPI_TRANSPOSED_OUT}) {
        const bool in = layout & ARX_FFT_MPI_TRANSPOSED_IN, out = t.kind == transpose || layout & ARX_FFT_MPI_TRANSPOSED_OUT;
        if (t.kind == transpose ? layout : in && flat && halved) continue;
        t.check(layout, {signal, rows, count[in], first[in], in, halved ? (2 * bins - last) * t.howmany : 0},
            {spectrum, half, count[out], first[out], out}, size * (t.kind == c2c || halved ? 2 : 1));
    }
}

void check(Kind kind, std::initializer_list<Lengths> shapes)
{
    for (const Lengths& n : shapes)
        for (const Transform& t : in_all_ways(kind, n)) check(t);
}

}  // namespace

TEST(Distribution, GivesWholeRowsInRankOrder)
{
    if (processes() != 4 && processes() != 8) return;
    i64 n0, first, n1, second;
    if (processes() == 4) {
        EXPECT_EQ(MPI(local_size_2d)(10, 8, everyone, &n0, &first), 24);
        EXPECT_EQ(n0, me() == 3 ? 1 : 3);
        EXPECT_EQ(first, 3 * me());
        const i64 n[] = {10, 8};
        EXPECT_EQ(MPI(local_size_many)(2, n, 3, 4, everyone, &n0, &first), 96);
        EXPECT_EQ(n0, me() < 2 ? 4 : me() == 2 ? 2 : 0);
        EXPECT_EQ(MPI(local_size_1d)(36, everyone, -1, 0, &n0, &first, &n1, &second), 12);
        EXPECT_EQ(n0, 9);
        EXPECT_EQ(n1, me() == 3 ? 0 : 12);
        EXPECT_EQ(MPI(local_size_1d)(37, everyone, -1, 0, nullptr, nullptr, nullptr, nullptr), 1);
        EXPECT_EQ(MPI(local_size_1d_f03)(36, MPI_Comm_c2f(everyone), -1, 0, &n0, &first, &n1, &second), 12);
    } else {
        EXPECT_EQ(MPI(local_size_3d_transposed)(9, 5, 4, everyone, &n0, &first, &n1, &second), 64);
        EXPECT_EQ(n0, me() < 4 ? 2 : me() == 4 ? 1 : 0);
        EXPECT_EQ(n1, me() < 5 ? 1 : 0);
    }
    const i64 n[] = {4};
    EXPECT_EQ(MPI(local_size)(1, n, everyone, nullptr, nullptr), -1);
    EXPECT_EQ(MPI(local_size_2d)(4, 4, MPI_COMM_NULL, nullptr, nullptr), -1);
}

TEST(Transpose, TurnsRowsIntoColumnsAndBack) { check(transpose, {{3, 5, 1}}); }

TEST(Complex, ComesBackFromEveryLayout)
{
    check(c2c, {{7, 11, 3}, {16, 17, 1}, {33, 35, 1}, {8, 8, 1}, {32, 32, 1}, {64, 64, 1}, {16, 16, 16}, {1, 9, 4}});
}

TEST(Real, GivesTheHalfSpectrumAndComesBack) { check(r2c, {{10, 8, 1}, {7, 9, 1}, {5, 6, 7}, {9, 4, 6}}); }

TEST(RealToReal, TakesAKindForEveryDimension) { check(r2r, {{6, 5, 1}, {6, 5, 4}}); }

// Every process may use several threads for the transforms of its own rows.
TEST(Complex, TakesTheThreadsThatPlansMayUse)
{
    constexpr i64 n = 128;
    std::vector<Cpx> data(MPI(local_size_2d)(n, n, everyone, nullptr, nullptr), Cpx{Real(1), Real(0)});
    Complex* const array = reinterpret_cast<Complex*>(data.data());
    const int threads = kit::count_threads();
    VFFT_EXPORT(plan_with_nthreads)(2);
    const Plan plan = MPI(plan_dft_2d)(n, n, array, array, everyone, -1, 0);
    VFFT_EXPORT(plan_with_nthreads)(1);
    MPI(execute_dft)(plan, array, array);
    EXPECT_GT(kit::count_threads(), threads);
    if (me() == 0) { EXPECT_EQ(double(data[0].re), n * n); }
    VFFT_EXPORT(destroy_plan)(plan);
}

// A plan may outlive the communicator that it was made on, and MPI itself.
TEST(Complex, KeepsItsConnections)
{
    static struct Last {
        Plan plan;
        ~Last() { VFFT_EXPORT(destroy_plan)(plan); }
    } last;
    std::vector<Cpx> data(MPI(local_size_2d)(16, 16, everyone, nullptr, nullptr), Cpx{Real(1), Real(0)});
    Complex* const array = reinterpret_cast<Complex*>(data.data());
    MPI_Comm comm;
    PMPI_Comm_dup(everyone, &comm);
    const int communicators = shims.communicators;
    const Plan first = MPI(plan_dft_2d)(16, 16, array, array, comm, -1, 0);
    last.plan = MPI(plan_dft_2d)(16, 16, array, array, comm, -1, 0);
    EXPECT_EQ(shims.communicators, communicators + (processes() > 1));  // for both
    MPI_Comm_free(&comm);
    VFFT_EXPORT(destroy_plan)(first);
    MPI(execute_dft)(last.plan, array, array);
    if (me() == 0) { EXPECT_EQ(double(data[0].re), 256); }
}

// The way to exchange follows from the size; the messages tell which one it was.
TEST(Complex, ExchangesAsSuitsTheSize)
{
    if (sizeof(Real) != 8) return;
    struct Row {
        int processes;
        i64 n[3];
        int exchanges, length;  // there and back: chunks of rows, blocks, two levels, rows; short rows don't go alone
    };
    for (const Row& row : {Row{4, {8, 8, 1}, 6, 8}, {4, {32, 32, 1}, 6, 128}, {4, {64, 64, 1}, 4, 1024}, {2, {1024, 1024, 1}, 1024, 1024},
             {2, {262144, 4, 1}, 18, 262144}, {4, {16, 16, 8}, 6, 256}}) {
        if (row.processes != processes()) continue;
        const int rank = row.n[2] > 1 ? 3 : 2;
        std::vector<Cpx> data(MPI(local_size)(rank, row.n, everyone, nullptr, nullptr), Cpx{Real(1), Real(0)});
        Complex* const array = reinterpret_cast<Complex*>(data.data());
        const Plan plan = MPI(plan_dft)(rank, row.n, array, array, everyone, -1, 0);
        shims.exchanges = shims.length = 0;
        MPI(execute_dft)(plan, array, array);
        EXPECT_EQ(shims.exchanges, row.exchanges) << row.n[0];
        EXPECT_EQ(shims.length, row.length) << row.n[0];
        if (me() == 0) { EXPECT_EQ(double(data[0].re), row.n[0] * row.n[1] * row.n[2]); }
        VFFT_EXPORT(destroy_plan)(plan);
    }
}

// Only the first two processes have rows of the transposed array, and with 2 x 2 also of the array itself.
TEST(Complex, SendsNoEmptyMessages)
{
    if (processes() != 4 || sizeof(Real) != 8) return;
    for (const auto& [n0, first_two, others] : {std::tuple{2, 2, 0}, {8, 4, 2}}) {
        std::vector<Cpx> data(MPI(local_size_2d)(n0, 2, everyone, nullptr, nullptr), Cpx{Real(1), Real(0)});
        Complex* const array = reinterpret_cast<Complex*>(data.data());
        const Plan plan = MPI(plan_dft_2d)(n0, 2, array, array, everyone, -1, 0);
        shims.exchanges = 0;
        MPI(execute_dft)(plan, array, array);
        EXPECT_EQ(shims.exchanges, me() < 2 ? first_two : others) << n0;
        if (me() == 0) { EXPECT_EQ(double(data[0].re), 2 * n0); }
        VFFT_EXPORT(destroy_plan)(plan);
    }
}

TEST(Real, RunsOnSeveralThreads)
{
    on_two_threads([] { check(in_all_ways(r2c, {7, 9, 1})[0]); });
}

// There is nothing to set up or to share, so a process that calls these alone doesn't wait for the others.
TEST(Plans, NeedNoWisdom)
{
    if (me() != 0) return;
    MPI(init)();
    MPI(gather_wisdom)(everyone);
    MPI(broadcast_wisdom)(everyone);
    MPI(cleanup)();
}

// Without the last exchange and the first one of the way back, or without either.
TEST(OneDimension, ComesBackThroughTheScrambledOrder)
{
    constexpr unsigned in = ARX_FFT_MPI_SCRAMBLED_IN, out = ARX_FFT_MPI_SCRAMBLED_OUT;
    for (const i64 length : {64, 128, 1000, 4096})
        for (const Transform& t : in_all_ways(c2c, {length, 1, 1})) {
            const auto [signal, spectrum] = t.example();
            for (const unsigned layout : {0u, out, in | out}) {
                i64 ahead[4] = {}, back[4] = {};  // rows and the first one, before and after
                const i64 size =
                    MPI(local_size_many_1d)(length, t.howmany, everyone, -1, layout, &ahead[0], &ahead[1], &ahead[2], &ahead[3]);
                MPI(local_size_many_1d)(length, t.howmany, everyone, 1, reversed(layout), &back[2], &back[3], &back[0], &back[1]);
                EXPECT_TRUE(std::equal(ahead, ahead + 4, back));
                if (processes() > 1) t.check(layout, {signal, t.n, ahead[0], ahead[1]}, {spectrum, t.n, ahead[2], ahead[3]}, 2 * size);
                else EXPECT_FALSE(t.plan(false, nullptr, nullptr, layout));  // there is nothing to divide
            }
        }
}

TEST(Plans, AreNullOnAllProcessesForWhatCanNotBe)
{
    const i64 n[] = {8, 8, 8, 8}, prime = 37;
    std::vector<Cpx> data(4096);
    Real* const real = reinterpret_cast<Real*>(data.data());
    Complex* const complex = reinterpret_cast<Complex*>(data.data());
    const unsigned kinds[] = {0}, no_kind[] = {11, 0}, short_redft00[] = {3, 3};
    const i64 one[] = {1, 8}, too_long[] = {(i64(1) << 32) + 8, 8};
    EXPECT_FALSE(MPI(plan_dft_1d)(prime, complex, complex, everyone, -1, 0));
    EXPECT_FALSE(MPI(plan_dft)(4, n, complex, complex, everyone, -1, ARX_FFT_MPI_TRANSPOSED_OUT));
    EXPECT_FALSE(MPI(plan_dft)(2, n, complex, complex, everyone, 0, 0));
    EXPECT_FALSE(MPI(plan_many_dft)(2, n, 0, 0, 0, complex, complex, everyone, -1, 0));
    EXPECT_FALSE(MPI(plan_dft)(2, too_long, complex, complex, everyone, -1, 0));
    EXPECT_FALSE(MPI(plan_dft_r2c)(1, n, real, complex, everyone, 0));
    EXPECT_FALSE(MPI(plan_dft_r2c)(2, n, real, complex, everyone, 0x20000040));
    EXPECT_FALSE(MPI(plan_dft_c2r)(1, n, complex, real, everyone, 0));
    EXPECT_FALSE(MPI(plan_dft_c2r)(2, n, complex, real, everyone, ARX_FFT_PRESERVE_INPUT));
    EXPECT_FALSE(MPI(plan_dft_c2r)(2, n, complex, real, everyone, ARX_FFT_MPI_TRANSPOSED_OUT));
    EXPECT_FALSE(MPI(plan_r2r)(1, n, real, real, everyone, kinds, 0));
    EXPECT_FALSE(MPI(plan_r2r)(2, n, real, real, everyone, no_kind, 0));
    EXPECT_FALSE(MPI(plan_r2r)(2, one, real, real, everyone, short_redft00, 0));
    EXPECT_FALSE(MPI(plan_transpose)(8, 8, real, real, everyone, ARX_FFT_MPI_TRANSPOSED_IN));
    EXPECT_FALSE(MPI(plan_dft_r2c)(2, n, real, complex, MPI_COMM_NULL, 0));
    MPI(execute_dft)(nullptr, complex, complex);
}

// The others must not wait for the one that knows.
TEST(Plans, AreNullWhenOneProcessHasAWrongArgument)
{
    std::vector<Cpx> data(64);
    Real* const real = reinterpret_cast<Real*>(data.data());
    Complex* const complex = reinterpret_cast<Complex*>(data.data());
    for (const int culprit : {0, processes() - 1}) {
        const bool wrong = me() == culprit;
        const i64 n[] = {8, wrong ? 0 : 8};
        const unsigned kinds[] = {0, wrong ? 11u : 0u};
        EXPECT_FALSE(MPI(plan_dft)(2, n, complex, complex, everyone, -1, 0));
        EXPECT_FALSE(MPI(plan_dft_2d)(8, 8, complex, complex, everyone, !wrong, 0));
        EXPECT_FALSE(MPI(plan_dft_1d)(wrong ? 37 : 36, complex, complex, everyone, -1, 0));
        EXPECT_FALSE(MPI(plan_dft_r2c)(wrong ? 1 : 2, n, real, complex, everyone, 0));
        EXPECT_FALSE(MPI(plan_dft_c2r_2d)(8, 8, complex, real, everyone, wrong ? ARX_FFT_PRESERVE_INPUT : 0));
        EXPECT_FALSE(MPI(plan_r2r_2d)(8, 8, real, real, everyone, kinds[0], kinds[1], 0));
        EXPECT_FALSE(MPI(plan_transpose)(8, 8, real, real, everyone, wrong ? ARX_FFT_MPI_TRANSPOSED_IN : 0));
    }
}

// Planning touches no data.
TEST(Plans, AreMadeForHugeArrays)
{
    Complex data;
    const auto is_made = [](Plan plan) { return VFFT_EXPORT(destroy_plan)(plan), plan != nullptr; };
    if (processes() == 4) { EXPECT_TRUE(is_made(MPI(plan_dft_1d)(i64(50625) * 50625, &data, &data, everyone, -1, 0))); }
    shims.machines = 2;  // which exchange by blocks, here of more than 2^31 numbers
    if (processes() == 2) { EXPECT_TRUE(is_made(MPI(plan_dft_3d)(2048, 2048, 2048, &data, &data, everyone, -1, 0))); }
    shims.machines = 1;
}

// As far as the local transforms go.
TEST(Plans, HaveFourDimensionsOnOneProcess)
{
    if (processes() != 1 || sizeof(Real) != 8) return;
    const i64 n[] = {2, 3, 2, 3};
    const unsigned kinds[4] = {ARX_FFT_DHT, ARX_FFT_DHT, ARX_FFT_DHT, ARX_FFT_DHT};
    std::vector<Real> data(36, Real(1));
    const Plan plan = MPI(plan_r2r)(4, n, data.data(), data.data(), everyone, kinds, 0);
    ASSERT_TRUE(plan);
    MPI(execute_r2r)(plan, data.data(), data.data());
    EXPECT_EQ(double(data[0]), 36);
    VFFT_EXPORT(destroy_plan)(plan);
}

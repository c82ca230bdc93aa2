// The classic distributed transforms as a program sees them, on any number of processes.
#include "include/vfft_mpi.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstring>
#include <string>
#include <vector>

#include "fft/prec.hpp"
#include "tests/fft/mpi/shims.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;
using Value = std::complex<double>;
using Plan = VFFT_EXPORT(plan);
using Complex = VFFT_EXPORT(complex);
#define MPI(function) VFFT_EXPORT(mpi_##function)

namespace {

constexpr double tolerance = sizeof(Real) == 8 ? 1e-13 : sizeof(Real) == 4 ? 1e-5 : 2e-2;

// An array of which this process holds rows [start, start + count) of the first dimension, or of the second one first.
struct Share {
    i64 n[3], count, start;
    bool transposed;
    i64 padding = 0;                         // after each run of the last dimension
    template <class F> void each(F f) const  // f(index in this share, a, b, c)
    {
        i64 at = 0;
        for (i64 r = start; r < start + count; ++r)
            for (i64 s = 0; s < n[transposed ? 0 : 1]; ++s, at += padding)
                for (i64 c = 0; c < n[2]; ++c) f(at++, transposed ? s : r, transposed ? r : s, c);
    }

    // Takes it from the whole array, which has some reals for every element.
    void take(const std::vector<Real>& whole, std::vector<Real>& held) const
    {
        const i64 width = whole.size() / (n[0] * n[1] * n[2]);
        each([&](i64 at, i64 a, i64 b, i64 c) { std::copy_n(&whole[((a * n[1] + b) * n[2] + c) * width], width, &held[at * width]); });
    }
    // How far that is from what is held, divided by `scale`, in proportion to the whole array.
    double error(const std::vector<Real>& whole, const std::vector<Real>& held, double scale = 1) const
    {
        std::vector<Real> expected(held.size());
        take(whole, expected);
        double sum = 0, all = 0;
        const i64 width = whole.size() / (n[0] * n[1] * n[2]);
        each([&](i64 at, i64, i64, i64) {
            for (i64 i = at * width; i < (at + 1) * width; ++i) sum += std::pow(double(held[i]) / scale - double(expected[i]), 2);
        });
        for (const Real x : whole) all += double(x) * double(x);
        return std::sqrt(sum / all);
    }
};

struct Batch {
    i64 howmany, block, tblock;
};
constexpr Batch batches[] = {{1, 0, 0}, {2, 0, 0}, {3, 2, 4}};

// The rows that this process holds, those that it holds in the transposed layout, and the room for either.
struct Division {
    i64 rows, first, columns, start, size;

    Division(int rank, const i64* n, const Batch& batch)
        : size(MPI(local_size_many_transposed)(
              rank, n, batch.howmany, batch.block, batch.tblock, MPI_COMM_WORLD, &rows, &first, &columns, &start))
    {
    }
    Share share(const i64 (&n)[3], bool transposed, i64 padding = 0) const
    {
        return {{n[0], n[1], n[2]}, transposed ? columns : rows, transposed ? start : first, transposed, padding};
    }
};

constexpr unsigned layouts[] = {
    0, ARX_FFT_MPI_TRANSPOSED_OUT, ARX_FFT_MPI_TRANSPOSED_IN, ARX_FFT_MPI_TRANSPOSED_IN | ARX_FFT_MPI_TRANSPOSED_OUT};
constexpr struct {
    bool in_place;
    unsigned flags;
} variants[] = {{false, 0}, {true, 0}, {false, ARX_FFT_PRESERVE_INPUT}};

Complex* complex(Real* reals) { return reinterpret_cast<Complex*>(reals); }

// Fills an array and executes a plan that was made for it.
void transform_integers(std::vector<Real>& signal, Plan plan)
{
    kit::Integers().fill(signal);
    VFFT_EXPORT(execute)(plan);
    VFFT_EXPORT(destroy_plan)(plan);
}

}  // namespace

TEST(Distribution, GivesWholeRowsInRankOrder)
{
    if (processes() != 4 && processes() != 8) return;
    i64 n0, first, n1, second;
    if (processes() == 4) {
        EXPECT_EQ(MPI(local_size_2d)(10, 8, MPI_COMM_WORLD, &n0, &first), 24);
        EXPECT_EQ(n0, me() == 3 ? 1 : 3);
        EXPECT_EQ(first, 3 * me());
        const i64 n[] = {10, 8};
        EXPECT_EQ(MPI(local_size_many)(2, n, 3, 4, MPI_COMM_WORLD, &n0, &first), 96);
        EXPECT_EQ(n0, me() < 2 ? 4 : me() == 2 ? 2 : 0);
        EXPECT_EQ(MPI(local_size_1d)(36, MPI_COMM_WORLD, -1, 0, &n0, &first, &n1, &second), 12);
        EXPECT_EQ(n0, 9);
        EXPECT_EQ(n1, me() == 3 ? 0 : 12);
        EXPECT_EQ(MPI(local_size_1d)(37, MPI_COMM_WORLD, -1, 0, nullptr, nullptr, nullptr, nullptr), 1);
        EXPECT_EQ(MPI(local_size_1d_f03)(36, MPI_Comm_c2f(MPI_COMM_WORLD), -1, 0, &n0, &first, &n1, &second), 12);
    } else {
        EXPECT_EQ(MPI(local_size_3d_transposed)(9, 5, 4, MPI_COMM_WORLD, &n0, &first, &n1, &second), 64);
        EXPECT_EQ(n0, me() < 4 ? 2 : me() == 4 ? 1 : 0);
        EXPECT_EQ(n1, me() < 5 ? 1 : 0);
    }
    const i64 n[] = {4};
    EXPECT_EQ(MPI(local_size)(1, n, MPI_COMM_WORLD, nullptr, nullptr), -1);
    EXPECT_EQ(MPI(local_size_2d)(4, 4, MPI_COMM_NULL, nullptr, nullptr), -1);
}

TEST(Transpose, TurnsRowsIntoColumnsInPlaceAndOutOfPlace)
{
    const i64 n[] = {3, 5, 1};
    for (const auto& [howmany, block0, block1] : {Batch{1, 0, 0}, {2, 1, 3}}) {
        const Division division(2, n, {howmany, block0, block1});
        std::vector<Real> whole(n[0] * n[1] * howmany);
        kit::Integers().fill(whole);
        for (const int machines : {1, 2}) {  // which exchange in other ways
            for (const bool planned_in_place : {false, true}) {
                for (const auto& [in_place, flags] : variants) {
                    std::vector<Real> in(division.size), other(in);
                    std::vector<Real>& out = in_place ? in : other;
                    shims.machines = machines;
                    const Plan plan = MPI(plan_many_transpose)(
                        n[0], n[1], howmany, block0, block1, in.data(), planned_in_place ? in.data() : other.data(), MPI_COMM_WORLD, flags);
                    shims.machines = 1;
                    ASSERT_TRUE(plan);
                    division.share(n, false).take(whole, in);
                    const std::vector<Real> before = in;
                    MPI(execute_r2r)(plan, in.data(), out.data());
                    EXPECT_EQ(division.share(n, true).error(whole, out), 0);
                    if (flags) { EXPECT_EQ(in, before); }
                    VFFT_EXPORT(destroy_plan)(plan);
                }
            }
        }
    }
}

namespace {

// A one at a single place gives a pure wave, which every process can check by itself.
void check_waves()
{
    const i64 shapes[][3] = {{7, 11, 3}, {16, 17, 1}, {33, 35, 1}, {8, 8, 1}, {32, 32, 1}, {64, 64, 1}, {16, 16, 16}, {9, 5, 4}};
    for (const auto& n : shapes) {
        const int rank = n[2] > 1 ? 3 : 2;
        for (const unsigned layout : layouts) {
            for (const auto& [howmany, block, tblock] : {Batch{1, 0, 0}, {2, 0, n[1] / 5}, {1, n[0] / 2, n[1] / 3}}) {
                for (const auto& [in_place, flags] : variants) {
                    const int sign = howmany == 1 ? -1 : 1;
                    const Division division(rank, n, {howmany, block, tblock});
                    std::vector<Cpx> in(division.size), other(division.size);
                    Complex* const from = reinterpret_cast<Complex*>(in.data());
                    Complex* const to = in_place ? from : reinterpret_cast<Complex*>(other.data());
                    const Plan plan = MPI(plan_many_dft)(rank, n, howmany, block, tblock, from, to, MPI_COMM_WORLD, sign, layout | flags);
                    ASSERT_TRUE(plan) << n[0] << " x " << n[1] << " x " << n[2];
                    const i64 a = n[0] - 1, b = n[1] / 2, c = n[2] > 1;
                    division.share(n, layout & ARX_FFT_MPI_TRANSPOSED_IN).each([&](i64 at, i64 i, i64 j, i64 k) {
                        for (i64 h = 0; h < howmany; ++h)
                            in[at * howmany + h] = {Real(i == a && j == b && k == c ? int(1 + h) : 0), Real(0)};
                    });
                    const std::vector<Cpx> before = in;
                    MPI(execute_dft)(plan, from, to);
                    if (flags) { EXPECT_EQ(std::memcmp(in.data(), before.data(), in.size() * sizeof(Cpx)), 0); }
                    const Cpx* const result = reinterpret_cast<Cpx*>(to);
                    double worst = 0;
                    division.share(n, layout & ARX_FFT_MPI_TRANSPOSED_OUT).each([&](i64 at, i64 i, i64 j, i64 k) {
                        const double turns = double(a * i % n[0]) / n[0] + double(b * j % n[1]) / n[1] + double(c * k) / n[2];
                        const Value wave = std::polar(1.0, sign * 2 * M_PI * turns);
                        for (i64 h = 0; h < howmany; ++h) {
                            const Cpx x = result[at * howmany + h];
                            worst = std::max(worst, std::abs(Value(double(x.re), double(x.im)) - wave * double(1 + h)));
                        }
                    });
                    EXPECT_LT(worst, tolerance)
                        << n[0] << " x " << n[1] << " x " << n[2] << ", layout " << std::hex << layout << ", howmany " << howmany
                        << ", block " << block << ", flags " << flags << (in_place ? ", in place" : "");
                    VFFT_EXPORT(destroy_plan)(plan);
                }
            }
        }
    }
}

}  // namespace

TEST(Complex, TransformsAPointIntoAWave)
{
    for (const int machines : {1, 2, processes()}) {  // which exchange in other ways
        shims.machines = machines;
        check_waves();
    }
    shims.machines = 1;
}

// A program may have messages of its own under way, which the transform neither takes nor answers.
TEST(Complex, LeavesTheMessagesOfTheProgramAlone)
{
    std::vector<Cpx> data(MPI(local_size_2d)(16, 16, MPI_COMM_WORLD, nullptr, nullptr), Cpx{Real(1), Real(0)});
    Complex* const array = reinterpret_cast<Complex*>(data.data());
    const int next = (me() + 1) % processes(), mine = 100 + me();
    int got = 0;
    MPI_Request requests[2];
    MPI_Irecv(&got, 1, MPI_INT, MPI_ANY_SOURCE, MPI_ANY_TAG, MPI_COMM_WORLD, &requests[0]);
    const Plan plan = MPI(plan_dft_2d)(16, 16, array, array, MPI_COMM_WORLD, -1, ARX_FFT_MPI_TRANSPOSED_OUT);
    MPI(execute_dft)(plan, array, array);
    MPI_Isend(&mine, 1, MPI_INT, next, 1, MPI_COMM_WORLD, &requests[1]);
    MPI_Waitall(2, requests, MPI_STATUSES_IGNORE);
    EXPECT_EQ(got, 100 + (me() + processes() - 1) % processes());
    if (me() == 0) { EXPECT_EQ(double(data[0].re), 256); }
    VFFT_EXPORT(destroy_plan)(plan);
}

// Every process may use several threads for the transforms of its own rows.
TEST(Complex, TakesTheThreadsThatPlansMayUse)
{
    constexpr i64 n = 128;
    std::vector<Cpx> data(MPI(local_size_2d)(n, n, MPI_COMM_WORLD, nullptr, nullptr), Cpx{Real(1), Real(0)});
    Complex* const array = reinterpret_cast<Complex*>(data.data());
    const int threads = kit::count_threads();
    VFFT_EXPORT(plan_with_nthreads)(2);
    const Plan plan = MPI(plan_dft_2d)(n, n, array, array, MPI_COMM_WORLD, -1, 0);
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
    std::vector<Cpx> data(MPI(local_size_2d)(16, 16, MPI_COMM_WORLD, nullptr, nullptr), Cpx{Real(1), Real(0)});
    Complex* const array = reinterpret_cast<Complex*>(data.data());
    MPI_Comm comm;
    MPI_Comm_split(MPI_COMM_WORLD, 0, me(), &comm);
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
        std::vector<Cpx> data(MPI(local_size)(rank, row.n, MPI_COMM_WORLD, nullptr, nullptr));
        Complex* const array = reinterpret_cast<Complex*>(data.data());
        const Plan plan = MPI(plan_dft)(rank, row.n, array, array, MPI_COMM_WORLD, -1, 0);
        shims.exchanges = shims.length = 0;
        MPI(execute_dft)(plan, array, array);
        EXPECT_EQ(shims.exchanges, row.exchanges) << row.n[0];
        EXPECT_EQ(shims.length, row.length) << row.n[0];
        VFFT_EXPORT(destroy_plan)(plan);
    }
}

// Only the first two processes have rows of the transposed array, and with 2 x 2 also of the array itself.
TEST(Complex, SendsNoEmptyMessages)
{
    if (processes() != 4 || sizeof(Real) != 8) return;
    for (const auto& [n0, first_two, others] : {std::tuple{2, 2, 0}, {8, 4, 2}}) {
        std::vector<Cpx> data(MPI(local_size_2d)(n0, 2, MPI_COMM_WORLD, nullptr, nullptr), Cpx{Real(1), Real(0)});
        Complex* const array = reinterpret_cast<Complex*>(data.data());
        const Plan plan = MPI(plan_dft_2d)(n0, 2, array, array, MPI_COMM_WORLD, -1, 0);
        shims.exchanges = 0;
        MPI(execute_dft)(plan, array, array);
        EXPECT_EQ(shims.exchanges, me() < 2 ? first_two : others) << n0;
        if (me() == 0) { EXPECT_EQ(double(data[0].re), 2 * n0); }
        VFFT_EXPORT(destroy_plan)(plan);
    }
}

// There is nothing to set up or to share, so a process that calls these alone doesn't wait for the others.
TEST(Plans, NeedNoWisdom)
{
    if (me() != 0) return;
    MPI(init)();
    MPI(gather_wisdom)(MPI_COMM_WORLD);
    MPI(broadcast_wisdom)(MPI_COMM_WORLD);
    MPI(cleanup)();
}

// Length N, input and output each in the order that the flags say; without the last exchange and the first one of the way back.
TEST(OneDimension, ComesBackThroughTheScrambledOrder)
{
    constexpr unsigned both = ARX_FFT_MPI_SCRAMBLED_IN | ARX_FFT_MPI_SCRAMBLED_OUT;
    for (const i64 n : {64, 128, 1000, 4096}) {
        for (const i64 howmany : {1, 3}) {
            const int length = int(n);
            std::vector<Real> signal(2 * n * howmany), spectrum(signal);
            transform_integers(signal, VFFT_EXPORT(plan_many_dft)(1, &length, howmany, complex(signal.data()), nullptr, howmany, 1,
                                           complex(spectrum.data()), nullptr, howmany, 1, -1, 0));
            for (const auto& [order, order_back] :
                {std::pair{0u, 0u}, {ARX_FFT_MPI_SCRAMBLED_OUT, ARX_FFT_MPI_SCRAMBLED_IN}, {both, both}}) {
                for (const auto& [in_place, flags] : variants) {
                    i64 ahead[4] = {}, back[4] = {};  // rows and the first one, before and after
                    const i64 size =
                        MPI(local_size_many_1d)(n, howmany, MPI_COMM_WORLD, -1, order, &ahead[0], &ahead[1], &ahead[2], &ahead[3]);
                    MPI(local_size_many_1d)(n, howmany, MPI_COMM_WORLD, 1, order_back, &back[2], &back[3], &back[0], &back[1]);
                    EXPECT_TRUE(std::equal(ahead, ahead + 4, back)) << n;
                    std::vector<Real> in(2 * size), other(in);
                    std::vector<Real>& out = in_place ? in : other;
                    Complex *const x = complex(in.data()), *const y = complex(out.data());
                    const Plan forward = MPI(plan_many_dft)(1, &n, howmany, 0, 0, x, y, MPI_COMM_WORLD, -1, order | flags);
                    const Plan backward = MPI(plan_many_dft)(1, &n, howmany, 0, 0, y, x, MPI_COMM_WORLD, 1, order_back);
                    if (processes() == 1) {  // there is nothing to divide
                        EXPECT_FALSE(forward || backward);
                        continue;
                    }
                    ASSERT_TRUE(forward && backward) << n;
                    const Share before{{n, 1, 1}, ahead[0], ahead[1], false}, after{{n, 1, 1}, ahead[2], ahead[3], false};
                    before.take(signal, in);
                    MPI(execute_dft)(forward, x, y);
                    const double there = order ? 0 : after.error(spectrum, out), kept = flags ? before.error(signal, in) : 0;
                    MPI(execute_dft)(backward, y, x);
                    EXPECT_LT(there + kept + before.error(signal, in, n), 2 * tolerance)
                        << n << ", order " << std::hex << order << ", howmany " << howmany << ", flags " << flags
                        << (in_place ? ", in place" : "");
                    VFFT_EXPORT(destroy_plan)(forward);
                    VFFT_EXPORT(destroy_plan)(backward);
                }
            }
        }
    }
}

// Real rows have the room of their spectrum. Forward and backward, each in all layouts.
TEST(Real, GivesTheHalfSpectrumAndComesBack)
{
    const i64 shapes[][3] = {{10, 8, 1}, {7, 9, 1}, {5, 6, 7}, {9, 4, 6}};
    for (const auto& n : shapes) {
        const int rank = n[2] > 1 ? 3 : 2, lengths[] = {int(n[0]), int(n[1]), int(n[2])};
        const i64 last = n[rank - 1], bins = last / 2 + 1, lines = rank == 3 ? n[1] : 1;
        const i64 real[] = {n[0], lines, last}, half[] = {n[0], rank == 3 ? lines : bins, rank == 3 ? bins : 1};
        for (const auto& [howmany, block, tblock] : batches) {
            const Division division(rank, half, {howmany, block, tblock});
            std::vector<Real> signal(n[0] * lines * last * howmany), spectrum(n[0] * lines * bins * 2 * howmany);
            transform_integers(signal, VFFT_EXPORT(plan_many_dft_r2c)(rank, lengths, howmany, signal.data(), nullptr, howmany, 1,
                                           complex(spectrum.data()), nullptr, howmany, 1, 0));
            for (const unsigned layout : layouts) {
                const bool transposed_in = layout & ARX_FFT_MPI_TRANSPOSED_IN, transposed_out = layout & ARX_FFT_MPI_TRANSPOSED_OUT;
                const unsigned back = transposed_in * ARX_FFT_MPI_TRANSPOSED_OUT | transposed_out * ARX_FFT_MPI_TRANSPOSED_IN;
                if (rank == 2 && transposed_in) continue;
                const Share before = division.share(real, transposed_in, 2 * bins - last), after = division.share(half, transposed_out);
                for (const auto& [in_place, flags] : variants) {
                    std::vector<Real> in(2 * division.size), other(in);
                    std::vector<Real>& out = in_place ? in : other;
                    Real* const x = in.data();
                    Complex* const y = complex(out.data());
                    const Plan forward = MPI(plan_many_dft_r2c)(rank, n, howmany, block, tblock, x, y, MPI_COMM_WORLD, layout | flags);
                    const Plan backward = MPI(plan_many_dft_c2r)(rank, n, howmany, block, tblock, y, x, MPI_COMM_WORLD, back);
                    ASSERT_TRUE(forward && backward) << n[0] << " x " << n[1] << " x " << n[2];
                    before.take(signal, in);
                    MPI(execute_dft_r2c)(forward, x, y);
                    const double there = after.error(spectrum, out), kept = flags ? before.error(signal, in) : 0;
                    MPI(execute_dft_c2r)(backward, y, x);
                    EXPECT_LT(there + kept + before.error(signal, in, double(n[0] * lines * last)), 2 * tolerance)
                        << n[0] << " x " << n[1] << " x " << n[2] << ", howmany " << howmany << ", layout " << std::hex << layout
                        << ", flags " << flags << (in_place ? ", in place" : "");
                    VFFT_EXPORT(destroy_plan)(forward);
                    VFFT_EXPORT(destroy_plan)(backward);
                }
            }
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
    EXPECT_FALSE(MPI(plan_dft_1d)(prime, complex, complex, MPI_COMM_WORLD, -1, 0));
    EXPECT_FALSE(MPI(plan_dft)(4, n, complex, complex, MPI_COMM_WORLD, -1, ARX_FFT_MPI_TRANSPOSED_OUT));
    EXPECT_FALSE(MPI(plan_dft)(2, n, complex, complex, MPI_COMM_WORLD, 0, 0));
    EXPECT_FALSE(MPI(plan_many_dft)(2, n, 0, 0, 0, complex, complex, MPI_COMM_WORLD, -1, 0));
    EXPECT_FALSE(MPI(plan_dft)(2, too_long, complex, complex, MPI_COMM_WORLD, -1, 0));
    EXPECT_FALSE(MPI(plan_dft_r2c)(1, n, real, complex, MPI_COMM_WORLD, 0));
    EXPECT_FALSE(MPI(plan_dft_r2c)(2, n, real, complex, MPI_COMM_WORLD, 0x20000040));
    EXPECT_FALSE(MPI(plan_dft_c2r)(1, n, complex, real, MPI_COMM_WORLD, 0));
    EXPECT_FALSE(MPI(plan_dft_c2r)(2, n, complex, real, MPI_COMM_WORLD, ARX_FFT_PRESERVE_INPUT));
    EXPECT_FALSE(MPI(plan_dft_c2r)(2, n, complex, real, MPI_COMM_WORLD, ARX_FFT_MPI_TRANSPOSED_OUT));
    EXPECT_FALSE(MPI(plan_r2r)(1, n, real, real, MPI_COMM_WORLD, kinds, 0));
    EXPECT_FALSE(MPI(plan_r2r)(2, n, real, real, MPI_COMM_WORLD, no_kind, 0));
    EXPECT_FALSE(MPI(plan_r2r)(2, one, real, real, MPI_COMM_WORLD, short_redft00, 0));
    EXPECT_FALSE(MPI(plan_transpose)(8, 8, real, real, MPI_COMM_WORLD, ARX_FFT_MPI_TRANSPOSED_IN));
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
        EXPECT_FALSE(MPI(plan_dft)(2, n, complex, complex, MPI_COMM_WORLD, -1, 0));
        EXPECT_FALSE(MPI(plan_dft_2d)(8, 8, complex, complex, MPI_COMM_WORLD, !wrong, 0));
        EXPECT_FALSE(MPI(plan_dft_1d)(wrong ? 37 : 36, complex, complex, MPI_COMM_WORLD, -1, 0));
        EXPECT_FALSE(MPI(plan_dft_r2c)(wrong ? 1 : 2, n, real, complex, MPI_COMM_WORLD, 0));
        EXPECT_FALSE(MPI(plan_dft_c2r_2d)(8, 8, complex, real, MPI_COMM_WORLD, wrong ? ARX_FFT_PRESERVE_INPUT : 0));
        EXPECT_FALSE(MPI(plan_r2r_2d)(8, 8, real, real, MPI_COMM_WORLD, kinds[0], kinds[1], 0));
        EXPECT_FALSE(MPI(plan_transpose)(8, 8, real, real, MPI_COMM_WORLD, wrong ? ARX_FFT_MPI_TRANSPOSED_IN : 0));
    }
}

// Planning touches no data.
TEST(Plans, AreMadeForHugeArrays)
{
    Complex data;
    const auto is_made = [](Plan plan) { return VFFT_EXPORT(destroy_plan)(plan), plan != nullptr; };
    if (processes() == 4) { EXPECT_TRUE(is_made(MPI(plan_dft_1d)(i64(50625) * 50625, &data, &data, MPI_COMM_WORLD, -1, 0))); }
    shims.machines = 2;  // which exchange by blocks, here of more than 2^31 numbers
    if (processes() == 2) { EXPECT_TRUE(is_made(MPI(plan_dft_3d)(2048, 2048, 2048, &data, &data, MPI_COMM_WORLD, -1, 0))); }
    shims.machines = 1;
}

// As far as the local transforms go.
TEST(Plans, HaveFourDimensionsOnOneProcess)
{
    if (processes() != 1 || sizeof(Real) != 8) return;
    const i64 n[] = {2, 3, 2, 3};
    const unsigned kinds[4] = {ARX_FFT_DHT, ARX_FFT_DHT, ARX_FFT_DHT, ARX_FFT_DHT};
    std::vector<Real> data(36, Real(1));
    const Plan plan = MPI(plan_r2r)(4, n, data.data(), data.data(), MPI_COMM_WORLD, kinds, 0);
    ASSERT_TRUE(plan);
    MPI(execute_r2r)(plan, data.data(), data.data());
    EXPECT_EQ(double(data[0]), 36);
    VFFT_EXPORT(destroy_plan)(plan);
}

TEST(RealToReal, TakesAKindForEveryDimension)
{
    const unsigned kinds[] = {ARX_FFT_REDFT10, ARX_FFT_R2HC, ARX_FFT_RODFT10};
    for (const int rank : {2, 3}) {
        const i64 n[] = {6, 5, rank == 3 ? 4 : 1};
        const int lengths[] = {int(n[0]), int(n[1]), int(n[2])};
        for (const auto& [howmany, block, tblock] : batches) {
            const Division division(rank, n, {howmany, block, tblock});
            std::vector<Real> signal(n[0] * n[1] * n[2] * howmany), spectrum(signal);
            transform_integers(signal, VFFT_EXPORT(plan_many_r2r)(rank, lengths, howmany, signal.data(), nullptr, howmany, 1,
                                           spectrum.data(), nullptr, howmany, 1, kinds, 0));
            for (const unsigned layout : layouts) {
                const Share before = division.share(n, layout & ARX_FFT_MPI_TRANSPOSED_IN);
                const Share after = division.share(n, layout & ARX_FFT_MPI_TRANSPOSED_OUT);
                for (const auto& [in_place, flags] : variants) {
                    std::vector<Real> in(division.size), other(in);
                    std::vector<Real>& out = in_place ? in : other;
                    const Plan plan =
                        MPI(plan_many_r2r)(rank, n, howmany, block, tblock, in.data(), out.data(), MPI_COMM_WORLD, kinds, layout | flags);
                    ASSERT_TRUE(plan) << rank;
                    before.take(signal, in);
                    MPI(execute_r2r)(plan, in.data(), out.data());
                    EXPECT_LT(after.error(spectrum, out) + (flags ? before.error(signal, in) : 0), tolerance)
                        << rank << ", howmany " << howmany << ", layout " << std::hex << layout << ", flags " << flags
                        << (in_place ? ", in place" : "");
                    VFFT_EXPORT(destroy_plan)(plan);
                }
            }
        }
    }
}

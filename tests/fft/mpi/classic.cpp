// The classic distributed transforms as a program sees them, on any number of processes.
#include "include/vfft_mpi.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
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
    template <class F> void each(F f) const  // f(index in this share, a, b, c)
    {
        i64 at = 0;
        for (i64 r = start; r < start + count; ++r)
            for (i64 s = 0; s < n[transposed ? 0 : 1]; ++s)
                for (i64 c = 0; c < n[2]; ++c) f(at++, transposed ? s : r, transposed ? r : s, c);
    }
};

}  // namespace

TEST(Distribution, GivesWholeRowsInRankOrder)
{
    if (processes() != 4 && processes() != 8) return;
    i64 n0, first, n1, second;
    if (processes() == 4) {
        EXPECT_EQ(MPI(local_size_2d)(10, 8, MPI_COMM_WORLD, &n0, &first), 24);
        EXPECT_EQ(n0, me() == 3 ? 1 : 3);
        EXPECT_EQ(first, 3 * me());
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
}

TEST(Transpose, TurnsRowsIntoColumnsInPlaceAndOutOfPlace)
{
    const i64 n0 = 3, n1 = 5;
    i64 rows, first, columns, start;
    const i64 size = MPI(local_size_2d_transposed)(n0, n1, MPI_COMM_WORLD, &rows, &first, &columns, &start);
    for (const bool planned_in_place : {false, true}) {
        for (const bool in_place : {false, true, false}) {
            std::vector<Real> in(size), other(size);
            Real* const out = in_place ? in.data() : other.data();
            const Plan plan =
                MPI(plan_transpose)(n0, n1, in.data(), planned_in_place ? in.data() : other.data(), MPI_COMM_WORLD, ARX_FFT_PRESERVE_INPUT);
            ASSERT_TRUE(plan);
            for (i64 r = 0; r < rows; ++r)
                for (i64 c = 0; c < n1; ++c) in[r * n1 + c] = Real(int(10 * (first + r) + c));
            const std::vector<Real> before = in;
            MPI(execute_r2r)(plan, in.data(), out);
            for (i64 c = 0; c < columns; ++c)
                for (i64 r = 0; r < n0; ++r) EXPECT_EQ(double(out[c * n0 + r]), 10 * r + start + c);
            if (!in_place) { EXPECT_EQ(in, before); }
            VFFT_EXPORT(destroy_plan)(plan);
        }
    }
}

namespace {

// A one at a single place gives a pure wave, which every process can check by itself.
void check_waves()
{
    const i64 shapes[][3] = {{7, 11, 3}, {16, 17, 1}, {33, 35, 1}, {8, 8, 1}, {32, 32, 1}, {64, 64, 1}, {16, 16, 16}, {9, 5, 4}};
    const unsigned layouts[] = {
        0, ARX_FFT_MPI_TRANSPOSED_OUT, ARX_FFT_MPI_TRANSPOSED_IN, ARX_FFT_MPI_TRANSPOSED_IN | ARX_FFT_MPI_TRANSPOSED_OUT};
    for (const auto& n : shapes) {
        const int rank = n[2] > 1 ? 3 : 2;
        for (const unsigned layout : layouts) {
            for (const i64 howmany : {1, 2}) {
                for (const int variant : {0, 1, 2}) {  // out of place, the same with the input preserved, in place
                    i64 rows, first, columns, start;
                    const i64 size =
                        MPI(local_size_many_transposed)(rank, n, howmany, 0, 0, MPI_COMM_WORLD, &rows, &first, &columns, &start);
                    std::vector<Cpx> in(size), other(size);
                    Complex* const from = reinterpret_cast<Complex*>(in.data());
                    Complex* const to = variant == 2 ? from : reinterpret_cast<Complex*>(other.data());
                    const Plan plan = MPI(plan_many_dft)(
                        rank, n, howmany, 0, 0, from, to, MPI_COMM_WORLD, -1, layout | (variant == 1 ? ARX_FFT_PRESERVE_INPUT : 0));
                    ASSERT_TRUE(plan) << n[0] << " x " << n[1] << " x " << n[2];
                    const auto share = [&](bool transposed) {
                        return Share{{n[0], n[1], n[2]}, transposed ? columns : rows, transposed ? start : first, transposed};
                    };
                    const i64 a = n[0] - 1, b = n[1] / 2, c = n[2] > 1;
                    share(layout & ARX_FFT_MPI_TRANSPOSED_IN).each([&](i64 at, i64 i, i64 j, i64 k) {
                        for (i64 h = 0; h < howmany; ++h)
                            in[at * howmany + h] = {Real(i == a && j == b && k == c ? int(1 + h) : 0), Real(0)};
                    });
                    MPI(execute_dft)(plan, from, to);
                    const Cpx* const result = reinterpret_cast<Cpx*>(to);
                    double worst = 0;
                    share(layout & ARX_FFT_MPI_TRANSPOSED_OUT).each([&](i64 at, i64 i, i64 j, i64 k) {
                        const Value wave =
                            std::polar(1.0, -2 * M_PI * (double(a * i % n[0]) / n[0] + double(b * j % n[1]) / n[1] + double(c * k) / n[2]));
                        for (i64 h = 0; h < howmany; ++h) {
                            const Cpx x = result[at * howmany + h];
                            worst = std::max(worst, std::abs(Value(double(x.re), double(x.im)) - wave * double(1 + h)));
                        }
                    });
                    EXPECT_LT(worst, tolerance) << n[0] << " x " << n[1] << " x " << n[2] << ", layout " << std::hex << layout
                                                << ", howmany " << howmany << ", variant " << variant;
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
    const Plan first = MPI(plan_dft_2d)(16, 16, array, array, comm, -1, 0);
    last.plan = MPI(plan_dft_2d)(16, 16, array, array, comm, -1, 0);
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
    for (const i64 n : {64, 128, 1000, 4096}) {
        for (const i64 howmany : {1, 3}) {
            for (const bool scrambled : {false, true}) {
                const unsigned out_flag = scrambled ? ARX_FFT_MPI_SCRAMBLED_OUT : 0, in_flag = scrambled ? ARX_FFT_MPI_SCRAMBLED_IN : 0;
                i64 count, first, out_count, out_first;
                const i64 size = MPI(local_size_many_1d)(n, howmany, MPI_COMM_WORLD, -1, out_flag, &count, &first, &out_count, &out_first);
                std::vector<Cpx> in(size * howmany), out(size * howmany), back(size * howmany);
                const auto complex = [](std::vector<Cpx>& v) { return reinterpret_cast<Complex*>(v.data()); };
                const Plan forward = MPI(plan_many_dft)(
                    1, &n, howmany, 0, 0, complex(in), complex(out), MPI_COMM_WORLD, -1, out_flag | ARX_FFT_PRESERVE_INPUT);
                const Plan backward = MPI(plan_many_dft)(1, &n, howmany, 0, 0, complex(out), complex(back), MPI_COMM_WORLD, 1, in_flag);
                if (processes() == 1) {  // there is nothing to divide
                    EXPECT_FALSE(forward || backward);
                    continue;
                }
                ASSERT_TRUE(forward && backward) << n;
                for (i64 i = 0; i < count * howmany; ++i)
                    in[i] = {Real(int((first * howmany + i) * 7 % 5) - 2), Real(int((first + i) % 3))};
                MPI(execute_dft)(forward, complex(in), complex(out));
                if (!scrambled && out_first == 0 && out_count > 0) {  // element 0 of the spectrum is the sum
                    Value sum = 0;
                    for (i64 i = 0; i < n; ++i) sum += Value(int(i * howmany * 7 % 5) - 2, 0);
                    EXPECT_NEAR(double(out[0].re), sum.real(), tolerance * n) << n;
                }
                MPI(execute_dft)(backward, complex(out), complex(back));
                double worst = 0;
                for (i64 i = 0; i < count * howmany; ++i)
                    worst = std::max(worst,
                        std::abs(Value(double(back[i].re), double(back[i].im)) / double(n) - Value(double(in[i].re), double(in[i].im))));
                EXPECT_LT(worst, 4 * tolerance) << n << (scrambled ? ", scrambled" : "") << ", howmany " << howmany;
                VFFT_EXPORT(destroy_plan)(forward);
                VFFT_EXPORT(destroy_plan)(backward);
            }
        }
    }
}

// Real rows have the room of their spectrum. Forward and backward, each in both layouts of its side.
TEST(Real, GivesTheHalfSpectrumAndComesBack)
{
    const i64 shapes[][3] = {{10, 8, 1}, {7, 9, 1}, {5, 6, 7}, {9, 4, 6}};
    for (const auto& n : shapes) {
        const int rank = n[2] > 1 ? 3 : 2;
        for (const i64 howmany : {1, 2}) {
            for (const bool transposed : {false, true}) {
                for (const bool in_place : {false, true}) {
                    if (transposed && rank == 2) continue;
                    const i64 half[3] = {n[0], rank == 2 ? n[1] / 2 + 1 : n[1], rank == 3 ? n[2] / 2 + 1 : 1};
                    i64 rows, first, columns, start;
                    const i64 size =
                        MPI(local_size_many_transposed)(rank, half, howmany, 0, 0, MPI_COMM_WORLD, &rows, &first, &columns, &start);
                    std::vector<Cpx> data(size), other(size), back(size);
                    Complex* const spectrum = reinterpret_cast<Complex*>(in_place ? data.data() : other.data());
                    Real *const real = reinterpret_cast<Real*>(data.data()), *const again = reinterpret_cast<Real*>(back.data());
                    const Plan forward = MPI(plan_many_dft_r2c)(
                        rank, n, howmany, 0, 0, real, spectrum, MPI_COMM_WORLD, transposed ? ARX_FFT_MPI_TRANSPOSED_OUT : 0);
                    const Plan backward = MPI(plan_many_dft_c2r)(
                        rank, n, howmany, 0, 0, spectrum, again, MPI_COMM_WORLD, transposed ? ARX_FFT_MPI_TRANSPOSED_IN : 0);
                    ASSERT_TRUE(forward && backward) << n[0] << " x " << n[1] << " x " << n[2];
                    const i64 last = n[rank - 1], padded = 2 * half[rank - 1], lines = rank == 3 ? n[1] : 1;
                    const auto each = [&](auto f) {
                        for (i64 r = 0; r < rows * lines; ++r)
                            for (i64 c = 0; c < last * howmany; ++c)
                                f(r * padded * howmany + c, int(((first * lines + r) * 31 + c * 7) % 9) - 4);
                    };
                    each([&](i64 at, int value) { real[at] = Real(value); });
                    MPI(execute_dft_r2c)(forward, real, spectrum);
                    MPI(execute_dft_c2r)(backward, spectrum, again);
                    const double total = double(n[0]) * n[1] * n[2];
                    double worst = 0;
                    each([&](i64 at, int value) { worst = std::max(worst, std::abs(double(again[at]) / total - value)); });
                    EXPECT_LT(worst, 10 * tolerance) << n[0] << " x " << n[1] << " x " << n[2] << ", howmany " << howmany
                                                     << (transposed ? ", transposed" : "") << (in_place ? ", in place" : "");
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
    const unsigned no_kind[] = {11, 0}, short_redft00[] = {3, 3};
    const i64 one[] = {1, 8};
    EXPECT_FALSE(MPI(plan_dft_1d)(prime, complex, complex, MPI_COMM_WORLD, -1, 0));
    EXPECT_FALSE(MPI(plan_dft)(4, n, complex, complex, MPI_COMM_WORLD, -1, ARX_FFT_MPI_TRANSPOSED_OUT));
    EXPECT_FALSE(MPI(plan_dft)(2, n, complex, complex, MPI_COMM_WORLD, 0, 0));
    EXPECT_FALSE(MPI(plan_dft_r2c)(1, n, real, complex, MPI_COMM_WORLD, 0));
    EXPECT_FALSE(MPI(plan_dft_r2c)(2, n, real, complex, MPI_COMM_WORLD, 0x20000040));
    EXPECT_FALSE(MPI(plan_dft_c2r)(2, n, complex, real, MPI_COMM_WORLD, ARX_FFT_PRESERVE_INPUT));
    EXPECT_FALSE(MPI(plan_dft_c2r)(2, n, complex, real, MPI_COMM_WORLD, ARX_FFT_MPI_TRANSPOSED_OUT));
    EXPECT_FALSE(MPI(plan_r2r)(2, n, real, real, MPI_COMM_WORLD, no_kind, 0));
    EXPECT_FALSE(MPI(plan_r2r)(2, one, real, real, MPI_COMM_WORLD, short_redft00, 0));
    EXPECT_FALSE(MPI(plan_transpose)(8, 8, real, real, MPI_COMM_WORLD, ARX_FFT_MPI_TRANSPOSED_IN));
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

// A halfcomplex transform and its inverse, of every dimension another one.
TEST(RealToReal, ComesBack)
{
    const i64 n[] = {6, 5, 4};
    const unsigned there[] = {5, 0, 9}, back[] = {4, 1, 8};  // REDFT10, R2HC, RODFT10 and their inverses
    for (const int rank : {2, 3}) {
        i64 rows, first;
        const i64 size = MPI(local_size)(rank, n, MPI_COMM_WORLD, &rows, &first);
        std::vector<Real> in(size), out(size), again(size);
        const Plan forward = MPI(plan_r2r)(rank, n, in.data(), out.data(), MPI_COMM_WORLD, there, 0);
        const Plan backward = MPI(plan_r2r)(rank, n, out.data(), again.data(), MPI_COMM_WORLD, back, 0);
        ASSERT_TRUE(forward && backward) << rank;
        const i64 row = n[1] * (rank == 3 ? n[2] : 1);
        const auto value = [&](i64 i) { return int((first * row + i) * 7 % 9) - 4; };
        for (i64 i = 0; i < rows * row; ++i) in[i] = Real(value(i));
        MPI(execute_r2r)(forward, in.data(), out.data());
        MPI(execute_r2r)(backward, out.data(), again.data());
        const double total = 2.0 * n[0] * n[1] * (rank == 3 ? 2 * n[2] : 1);
        for (i64 i = 0; i < rows * row; ++i) EXPECT_NEAR(double(again[i]) / total, value(i), 10 * tolerance);
        VFFT_EXPORT(destroy_plan)(forward);
        VFFT_EXPORT(destroy_plan)(backward);
    }
}

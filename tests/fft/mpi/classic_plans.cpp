// Classic distributed plans: how they divide their data, what they send and keep, and when there are none.
#include <gtest/gtest.h>

#include <vector>

#include "tests/fft/mpi/distributed.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;
using Plan = VFFT_EXPORT(plan);

namespace {

// This process's part of an array of ones. Of its spectrum only the first number isn't 0: it says how many ones there are.
class Ones
{
public:
    explicit Ones(const std::vector<i64>& n)
        : n(n), numbers(MPI(local_size)(rank(), n.data(), everyone, nullptr, nullptr), {Real(1), Real(0)})
    {
    }
    Plan plan(MPI_Comm comm = everyone) { return MPI(plan_dft)(rank(), n.data(), data(), data(), comm, -1, 0); }
    void transform(Plan plan)
    {
        MPI(execute_dft)(plan, data(), data());
        i64 count = 1;
        for (const i64 length : n) count *= length;
        if (me() == 0) { EXPECT_EQ(double(numbers[0].re), count); }
    }

private:
    int rank() const { return int(n.size()); }
    Complex* data() { return reinterpret_cast<Complex*>(numbers.data()); }
    const std::vector<i64> n;
    std::vector<Cpx> numbers;
};

// What this process sends to others during a transform.
struct Messages {
    int count, longest;  // in reals
};
Messages transform_ones(const std::vector<i64>& n)
{
    Ones ones(n);
    const Plan plan = ones.plan();
    shims.exchanges = shims.length = 0;
    ones.transform(plan);
    VFFT_EXPORT(destroy_plan)(plan);
    return {shims.exchanges, shims.length};
}

}  // namespace

TEST(Distribution, GivesWholeRowsInRankOrder)
{
    i64 rows, first, columns, first_column;
    if (processes() == 4) {
        const i64 n[] = {10, 8}, evenly[] = {3, 3, 3, 1}, in_blocks[] = {4, 4, 2, 0}, of_spectrum[] = {12, 12, 12, 0};
        EXPECT_EQ(MPI(local_size_2d)(n[0], n[1], everyone, &rows, &first), 24);
        EXPECT_EQ(rows, evenly[me()]);
        EXPECT_EQ(first, 3 * me());
        EXPECT_EQ(MPI(local_size_many)(2, n, 3, 4, everyone, &rows, &first), 96);
        EXPECT_EQ(rows, in_blocks[me()]);
        EXPECT_EQ(MPI(local_size_1d)(36, everyone, -1, 0, &rows, &first, &columns, &first_column), 12);
        EXPECT_EQ(rows, 9);
        EXPECT_EQ(columns, of_spectrum[me()]);
        EXPECT_EQ(MPI(local_size_1d)(37, everyone, -1, 0, nullptr, nullptr, nullptr, nullptr), 1);  // a prime can't be divided
    }
    if (processes() == 8) {
        const i64 of_nine[] = {2, 2, 2, 2, 1, 0, 0, 0}, of_five[] = {1, 1, 1, 1, 1, 0, 0, 0};
        EXPECT_EQ(MPI(local_size_3d_transposed)(9, 5, 4, everyone, &rows, &first, &columns, &first_column), 64);
        EXPECT_EQ(rows, of_nine[me()]);
        EXPECT_EQ(columns, of_five[me()]);
    }
    const i64 n[] = {4};
    EXPECT_EQ(MPI(local_size)(1, n, everyone, nullptr, nullptr), -1);
    EXPECT_EQ(MPI(local_size_2d)(4, 4, MPI_COMM_NULL, nullptr, nullptr), -1);
}

// Every process may use several threads for the transforms of its own rows.
TEST(Plans, TakeTheThreadsThatTheyMayUse)
{
    Ones ones({128, 128});
    const int threads = kit::count_threads();
    VFFT_EXPORT(plan_with_nthreads)(2);
    const Plan plan = ones.plan();
    VFFT_EXPORT(plan_with_nthreads)(1);
    ones.transform(plan);
    EXPECT_GT(kit::count_threads(), threads);
    VFFT_EXPORT(destroy_plan)(plan);
}

// A plan may outlive the communicator that it was made on, and MPI itself.
TEST(Plans, KeepTheirConnections)
{
    static struct Last {
        Plan plan;
        ~Last() { VFFT_EXPORT(destroy_plan)(plan); }
    } last;
    Ones ones({16, 16});
    MPI_Comm comm;
    PMPI_Comm_dup(everyone, &comm);
    const int communicators = shims.communicators;
    const Plan first = ones.plan(comm);
    last.plan = ones.plan(comm);
    EXPECT_EQ(shims.communicators, communicators + (processes() > 1));  // for both
    MPI_Comm_free(&comm);
    VFFT_EXPORT(destroy_plan)(first);
    ones.transform(last.plan);
}

// The way to exchange follows from the size; the messages tell which one it was.
TEST(Exchanges, SuitTheSize)
{
    if (sizeof(Real) != 8) return;
    const struct {
        int processes;
        std::vector<i64> n;
        Messages messages;
        const char* way;
    } cases[] = {
        {4, {8, 8}, {6, 8}, "chunks of rows"},
        {4, {32, 32}, {6, 128}, "blocks"},
        {4, {64, 64}, {4, 1024}, "two levels"},
        {4, {16, 16, 8}, {6, 256}, "blocks"},
        {2, {1024, 1024}, {1024, 1024}, "rows"},
        {2, {262144, 4}, {18, 262144}, "chunks, where rows are short"},
    };
    for (const auto& [on_processes, n, expected, way] : cases) {
        if (on_processes != processes()) continue;
        const Messages messages = transform_ones(n);
        EXPECT_EQ(messages.count, expected.count) << way;
        EXPECT_EQ(messages.longest, expected.longest) << way;
    }
}

// Only the first two processes have rows of the transposed array, and with 2 x 2 also of the array itself.
TEST(Exchanges, SendNoEmptyMessages)
{
    if (processes() != 4 || sizeof(Real) != 8) return;
    const bool has_columns = me() < 2;
    EXPECT_EQ(transform_ones({2, 2}).count, has_columns ? 2 : 0);
    EXPECT_EQ(transform_ones({8, 2}).count, has_columns ? 4 : 2);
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

TEST(Plans, AreNullOnAllProcessesForWhatCanNotBe)
{
    constexpr unsigned preserve = ARX_FFT_PRESERVE_INPUT, in = ARX_FFT_MPI_TRANSPOSED_IN, out = ARX_FFT_MPI_TRANSPOSED_OUT;
    const i64 n[] = {8, 8, 8, 8}, too_long[] = {(i64(1) << 32) + 8, 8}, one[] = {1, 8};
    const unsigned kinds[] = {ARX_FFT_R2HC, ARX_FFT_R2HC}, no_kind[] = {ARX_FFT_RODFT11 + 1, ARX_FFT_R2HC};
    const unsigned not_of_one[] = {ARX_FFT_REDFT00, ARX_FFT_REDFT00};
    std::vector<Real> data(8192);
    Real* const x = data.data();
    Complex* const z = complex(x);
    EXPECT_FALSE(MPI(plan_dft_1d)(37, z, z, everyone, -1, 0)) << "a prime";
    EXPECT_FALSE(MPI(plan_dft)(4, n, z, z, everyone, -1, out)) << "four dimensions";
    EXPECT_FALSE(MPI(plan_dft)(2, n, z, z, everyone, 0, 0)) << "no sign";
    EXPECT_FALSE(MPI(plan_many_dft)(2, n, 0, 0, 0, z, z, everyone, -1, 0)) << "no transforms";
    EXPECT_FALSE(MPI(plan_dft)(2, too_long, z, z, everyone, -1, 0)) << "a length of more than 32 bits";
    EXPECT_FALSE(MPI(plan_dft_r2c)(1, n, x, z, everyone, 0)) << "one dimension of reals";
    EXPECT_FALSE(MPI(plan_dft_c2r)(1, n, z, x, everyone, 0)) << "one dimension of reals";
    EXPECT_FALSE(MPI(plan_r2r)(1, n, x, x, everyone, kinds, 0)) << "one dimension of reals";
    EXPECT_FALSE(MPI(plan_dft_r2c)(2, n, x, z, everyone, in | ARX_FFT_MEASURE)) << "transposed reals";
    EXPECT_FALSE(MPI(plan_dft_c2r)(2, n, z, x, everyone, out)) << "transposed reals";
    EXPECT_FALSE(MPI(plan_dft_c2r)(2, n, z, x, everyone, preserve)) << "c2r that preserves its input";
    EXPECT_FALSE(MPI(plan_r2r)(2, n, x, x, everyone, no_kind, 0)) << "an unknown kind";
    EXPECT_FALSE(MPI(plan_r2r)(2, one, x, x, everyone, not_of_one, 0)) << "REDFT00 of length 1";
    EXPECT_FALSE(MPI(plan_transpose)(8, 8, x, x, everyone, in)) << "a transpose of a transposed array";
    EXPECT_FALSE(MPI(plan_dft_r2c)(2, n, x, z, MPI_COMM_NULL, 0)) << "no communicator";
    MPI(execute_dft)(nullptr, z, z);
}

// The others must not wait for the one that knows.
TEST(Plans, AreNullWhenOneProcessHasAWrongArgument)
{
    std::vector<Real> data(128);
    Real* const x = data.data();
    Complex* const z = complex(x);
    for (const int culprit : {0, processes() - 1}) {
        const bool wrong = me() == culprit;
        const i64 n[] = {8, wrong ? 0 : 8};
        const unsigned kind = wrong ? ARX_FFT_RODFT11 + 1 : ARX_FFT_R2HC;
        EXPECT_FALSE(MPI(plan_dft)(2, n, z, z, everyone, -1, 0));
        EXPECT_FALSE(MPI(plan_dft_2d)(8, 8, z, z, everyone, wrong ? 0 : 1, 0));
        EXPECT_FALSE(MPI(plan_dft_1d)(wrong ? 37 : 36, z, z, everyone, -1, 0));
        EXPECT_FALSE(MPI(plan_dft_r2c)(wrong ? 1 : 2, n, x, z, everyone, 0));
        EXPECT_FALSE(MPI(plan_dft_c2r_2d)(8, 8, z, x, everyone, wrong ? ARX_FFT_PRESERVE_INPUT : 0));
        EXPECT_FALSE(MPI(plan_r2r_2d)(8, 8, x, x, everyone, ARX_FFT_R2HC, kind, 0));
        EXPECT_FALSE(MPI(plan_transpose)(8, 8, x, x, everyone, wrong ? ARX_FFT_MPI_TRANSPOSED_IN : 0));
    }
}

// Planning touches no data.
TEST(Plans, AreMadeForHugeArrays)
{
    Complex data;
    const auto is_made = [](Plan plan) {
        VFFT_EXPORT(destroy_plan)(plan);
        return plan != nullptr;
    };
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
    const unsigned kinds[] = {ARX_FFT_DHT, ARX_FFT_DHT, ARX_FFT_DHT, ARX_FFT_DHT};
    std::vector<Real> data(36, Real(1));
    const Plan plan = MPI(plan_r2r)(4, n, data.data(), data.data(), everyone, kinds, 0);
    ASSERT_TRUE(plan);
    MPI(execute_r2r)(plan, data.data(), data.data());
    EXPECT_EQ(double(data[0]), 36);
    VFFT_EXPORT(destroy_plan)(plan);
}

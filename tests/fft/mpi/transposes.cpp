// Every way to exchange delivers the transposed matrix, whatever the shape and the number of processes, in messages as long as it says.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "fft/mpi/private_comm.hpp"
#include "fft/mpi/transpose_local.hpp"
#include "fft/mpi/transpose_methods.hpp"
#include "tests/fft/mpi/shims.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;

namespace {

struct Shape {
    i64 rows, columns, element;  // which consists of several reals
};

// The numbers of the matrix, all different as far as halves allow.
Real value(i64 row, i64 column, i64 part) { return Real(int((row * 53 + column * 7 + part) % 1021)); }

// Writes the rows that this process has before the exchange.
void fill(std::vector<Real>& rows, const FftTransposeArgs& t)
{
    auto next = rows.begin();
    for (i64 row = 0; row < t.row_blocks[me()]; ++row)
        for (i64 column = 0; column < t.cols; ++column)
            for (i64 part = 0; part < t.elem; ++part) *next++ = value(t.row_starts[me()] + row, column, part);
}

// Of the columns that it has afterwards.
i64 count_wrong(const std::vector<Real>& columns, const FftTransposeArgs& t)
{
    i64 wrong = 0;
    auto next = columns.begin();
    for (i64 column = 0; column < t.col_blocks[me()]; ++column)
        for (i64 row = 0; row < t.rows; ++row)
            for (i64 part = 0; part < t.elem; ++part) wrong += *next++ != value(row, t.col_starts[me()] + column, part);
    return wrong;
}

void check(Method name, const Shape& shape, bool row_by_row, bool inverse)
{
    SCOPED_TRACE(testing::Message() << "method " << int(name) << ", " << shape.rows << " x " << shape.columns << " of " << shape.element
                                    << (inverse ? ", inverse" : "") << (row_by_row ? ", row by row" : ""));
    const PrivateComm comm(everyone);
    std::vector<char> memory(FftMpiTables::bytes(processes()));
    FftMpiTables tables(memory.data(), processes());
    const Slabs rows = mpi_slab_blocks(shape.rows, 0, processes()), columns = mpi_slab_blocks(shape.columns, 0, processes());
    tables.init(inverse ? columns : rows, inverse ? rows : columns, me());
    FftTransposeArgs t = tables.exchange(shape.element, inverse);
    u32* const schedule = tables.levels();
    t.level_count = mpi_transpose_levels(schedule, schedule + processes(), processes(), me(), {.message = 64, .rank = 2, .nodes = 1});

    const i64 size = std::max(tables.local_size() * processes() * shape.element, i64(1));
    std::vector<Real> in(size, Real(-1)), out(size, Real(-1));
    fill(in, t);
    t.in = in.data(), t.out = out.data();
    const FftTransposeMethod method = mpi_set_transpose_method(name, row_by_row);
    shims.length = 0;
    method.transpose(comm, t, method.row_by_row);
    EXPECT_EQ(count_wrong(method.to_out ? out : in, t), 0);
    EXPECT_LE(shims.length, mpi_longest_message(name, t, processes(), row_by_row));
}

}  // namespace

TEST(Transposes, DeliverTheTransposedMatrix)
{
    constexpr i64 apart = 4096 / sizeof(Real);  // so columns of the result compete in the cache
    const Shape shapes[] = {{16, 17, 2}, {33, 35, 2}, {3, 5, 1}, {1, 9, 3}, {40, 8, 2}, {7, 300, 6}, {130, 131, 2}, {32, 32, 4},
        {4, 4, 33000}, {13, 3, 3000}, {apart, 9, 1}, {apart / 4, 9, 4}};
    for (const Shape& shape : shapes)
        for (const bool inverse : {false, true})
            for (const Method name : {Method::by_levels, Method::by_chunks, Method::by_rows, Method::by_blocks, Method::by_blocks_back})
                for (const bool row_by_row : {false, true}) check(name, shape, row_by_row, inverse);
}

// A matrix whose two rows lie far apart, and its transpose.
TEST(LocalTransposes, ReachBeyond32Bits)
{
    if (me() > 0) return;
    constexpr i64 far = (i64(1) << 31) + 5;
    const kit::AddressRange range((far + 6) * sizeof(Real));
    if (!range.start) GTEST_SKIP() << "the system gives a program too few addresses";
    Real* const rows = reinterpret_cast<Real*>(range.start);
    const std::vector<Real> matrix = {Real(1), Real(2), Real(3), Real(4), Real(5), Real(6)};
    std::vector<Real> transposed(6), back(6);
    copy_runs(matrix.data(), 3, rows, far, 2, 3);
    mpi_local_transpose(rows, far, transposed.data(), 2, 2, 3, 1);
    mpi_local_transpose(transposed.data(), 2, rows + 3, far, 3, 2, 1);
    copy_runs(rows + 3, far, back.data(), 3, 2, 3);
    EXPECT_EQ(back, matrix);
}

TEST(Schedule, LetsEveryPairMeetInTheSameRound)
{
    std::vector<u32> of_0_among_6(6), of_3_among_7(7);
    mpi_pairwise_schedule(of_0_among_6.data(), 0, 6);
    mpi_pairwise_schedule(of_3_among_7.data(), 3, 7);
    EXPECT_EQ(of_0_among_6, (std::vector<u32>{0, 5, 2, 4, 1, 3}));
    EXPECT_EQ(of_3_among_7, (std::vector<u32>{4, 6, 1, 3, 5, 0, 2}));
}

// One for each factor of the number of processes, and if they can be divided evenly among the machines, one between those.
TEST(Levels, FollowTheProcessesAndTheMachines)
{
    const struct {
        int processes;
        LevelRequest request;
        std::vector<u32> levels;
    } cases[] = {
        {12, {.message = 2, .rank = 2, .nodes = 1}, {3, 2, 2}},
        {12, {.message = 1 << 20, .rank = 2, .nodes = 5}, {4, 3}},
        {12, {.message = 1 << 20, .rank = 2, .nodes = 6}, {6, 2}},
        {11, {.message = 2, .rank = 2, .nodes = 1}, {11}},
    };
    for (const auto& [processes, request, levels] : cases) {
        u32 factors[most_levels], schedule[12];
        const int count = mpi_transpose_levels(schedule, factors, processes, 5, request);
        EXPECT_EQ(std::vector<u32>(factors, factors + count), levels);
    }
}

// Every way to exchange delivers the transposed matrix, whatever the shape and the number of processes, in messages as long as it says.
#include <gtest/gtest.h>
#include <sys/mman.h>

#include <algorithm>
#include <string>
#include <vector>

#include "fft/mpi/private_comm.hpp"
#include "fft/mpi/transpose_local.hpp"
#include "fft/mpi/transpose_methods.hpp"
#include "tests/fft/mpi/shims.hpp"

using namespace VFFT;

namespace {

Real value(i64 row, i64 column, i64 part) { return Real(int((row * 53 + column * 7 + part) % 1021)); }

struct Shape {
    i64 rows, cols, h;
};

void check(Method name, Shape shape, bool row_by_row, bool inverse)
{
    int P, me;
    const PrivateComm comm(everyone);
    mpi_rank_size(&P, &me, comm);
    std::vector<char> memory(FftMpiTables::bytes(P));
    FftMpiTables tables(memory.data(), P);
    const i64 n0 = inverse ? shape.cols : shape.rows, n1 = inverse ? shape.rows : shape.cols;
    tables.init(mpi_slab_blocks(n0, 0, P), mpi_slab_blocks(n1, 0, P), me);
    FftTransposeArgs t = tables.exchange(shape.h, inverse);
    t.level_count = mpi_transpose_levels(tables.levels(), tables.levels() + P, P, me, {64, 2, 1});

    const i64 size = std::max(tables.local_size() * P * shape.h, i64(1));
    std::vector<Real> in(size, Real(-1)), out(size, Real(-1));
    t.in = in.data(), t.out = out.data();
    for (i64 r = 0; r < t.row_blocks[me]; ++r)
        for (i64 c = 0; c < t.cols; ++c)
            for (i64 e = 0; e < t.elem; ++e) in[(r * t.cols + c) * t.elem + e] = value(t.row_starts[me] + r, c, e);
    const auto method = mpi_set_transpose_method(name, row_by_row);
    shims.length = 0;
    method.transpose(comm, t, method.row_by_row);

    const std::vector<Real>& result = method.to_out ? out : in;
    i64 wrong = 0;
    for (i64 c = 0; c < t.col_blocks[me]; ++c)
        for (i64 r = 0; r < t.rows; ++r)
            for (i64 e = 0; e < t.elem; ++e) wrong += result[(c * t.rows + r) * t.elem + e] != value(r, t.col_starts[me] + c, e);
    const std::string what = "method " + std::to_string(int(name)) + ", " + std::to_string(t.rows) + " x " + std::to_string(t.cols) +
                             " of " + std::to_string(t.elem) + (inverse ? ", inverse" : "") + (row_by_row ? ", row by row" : "");
    EXPECT_EQ(wrong, 0) << what;
    EXPECT_LE(shims.length, mpi_longest_message(name, t, P, row_by_row)) << what;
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

// Memory that is reserved takes no room where nothing is written.
TEST(LocalTransposes, ReachBeyond32Bits)
{
    if (me() > 0) return;
    constexpr i64 far = (i64(1) << 31) + 5;
    constexpr std::size_t bytes = (far + 6) * sizeof(Real);
    Real* const rows = static_cast<Real*>(mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0));
    ASSERT_NE(rows, MAP_FAILED);
    const std::vector<Real> matrix = {Real(1), Real(2), Real(3), Real(4), Real(5), Real(6)};
    std::vector<Real> transposed(6), back(6);
    copy_runs(matrix.data(), 3, rows, far, 2, 3);
    mpi_local_transpose(rows, far, transposed.data(), 2, 2, 3, 1);
    mpi_local_transpose(transposed.data(), 2, rows + 3, far, 3, 2, 1);
    copy_runs(rows + 3, far, back.data(), 3, 2, 3);
    EXPECT_EQ(back, matrix);
    munmap(rows, bytes);
}

TEST(Schedule, LetsEveryPairMeetInTheSameRound)
{
    std::vector<u32> first(6), middle(7);
    mpi_pairwise_schedule(first.data(), 0, 6);
    EXPECT_EQ(first, (std::vector<u32>{0, 5, 2, 4, 1, 3}));
    mpi_pairwise_schedule(middle.data(), 3, 7);
    EXPECT_EQ(middle, (std::vector<u32>{4, 6, 1, 3, 5, 0, 2}));
    u32 factors[most_levels], schedule[12];
    const struct {
        int processes;
        LevelRequest request;
        std::vector<u32> levels;
    } rows[] = {{12, {2, 2, 1}, {3, 2, 2}}, {12, {1 << 20, 2, 5}, {4, 3}}, {12, {1 << 20, 2, 6}, {6, 2}}, {11, {2, 2, 1}, {11}}};
    for (const auto& [processes, request, levels] : rows) {
        const int count = mpi_transpose_levels(schedule, factors, processes, 5, request);
        EXPECT_EQ(std::vector<u32>(factors, factors + count), levels);
    }
}

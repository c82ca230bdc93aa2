#include "fft/mpi/transpose_methods.hpp"

#include <algorithm>
#include <cstring>
#include <vector>

#include "fft/mpi/transpose_local.hpp"

namespace VFFT {
namespace {

constexpr i64 chunk_bytes = 262144;

// How many rows of some reals each are placed, or travel, together.
i64 rows_in_chunk(i64 row) { return std::max<i64>(1, chunk_bytes / (i64(sizeof(Real)) * std::max<i64>(1, row))); }
i64 longest_chunk(const FftTransposeArgs& t) { return std::max<i64>(chunk_bytes / sizeof(Real), t.elem * t.max_col_block); }

// The two ends of the messages of one transpose. Both know their lengths, so empty ones aren't sent.
struct Link {
    MPI_Comm comm;
    int size, me;

    explicit Link(MPI_Comm comm) : comm(comm) { mpi_rank_size(&size, &me, comm); }
    int tag(int from, int to) const { return int((i64(from) * size + to) & 0x7fff); }
    static int unless_empty(i64 count, int peer) { return count > 0 ? peer : MPI_PROC_NULL; }
    void send(const Real* data, i64 count, int to) const
    {
        MPI_Send(data, int(count), wire_type(), unless_empty(count, to), tag(me, to), comm);
    }
    void receive(Real* data, i64 count, int from) const
    {
        MPI_Recv(data, int(count), wire_type(), unless_empty(count, from), tag(from, me), comm, MPI_STATUS_IGNORE);
    }
    void trade(const Real* data, i64 count, Real* received, i64 received_count, int peer) const
    {
        MPI_Sendrecv(data, int(count), wire_type(), unless_empty(count, peer), tag(me, peer), received, int(received_count), wire_type(),
            unless_empty(received_count, peer), tag(peer, me), comm, MPI_STATUS_IGNORE);
    }
};

// `count` rows of process `sender`, from its row `first` on, become columns of the result.
void place_rows(const FftTransposeArgs& t, int me, int sender, i64 first, const Real* rows, i64 row_length, i64 count)
{
    mpi_local_transpose(
        rows, row_length, t.out + t.elem * (t.row_starts[sender] + first), t.elem * t.rows, count, t.col_blocks[me], t.elem);
}
void place_own_rows(const FftTransposeArgs& t, int me)
{
    place_rows(t, me, me, 0, t.in + t.elem * t.col_starts[me], t.elem * t.cols, t.row_blocks[me]);
}

// by_rows: a message per row; as many as fit a chunk are placed together.
void mpi_transpose_pairwise_isend_rows(MPI_Comm comm, const FftTransposeArgs& t, bool)
{
    const Link link(comm);
    const int me = link.me;
    const i64 h = t.elem, mine = t.row_blocks[me], row = h * t.col_blocks[me], together = rows_in_chunk(row);
    const StepBuffer received(comm, std::min(t.tile, together * row));
    std::vector<MPI_Request> surplus;
    for (int s = 0; s < link.size; ++s) {
        const int q = t.schedule[s];
        if (q == me) {
            place_own_rows(t, me);
            continue;
        }
        const i64 theirs = t.row_blocks[q], common = std::min(mine, theirs), length = h * t.col_blocks[q];
        const auto leaving = [&](i64 r) { return t.in + h * (t.col_starts[q] + r * t.cols); };
        for (i64 first = 0; first < theirs; first += together) {
            const i64 end = std::min(first + together, theirs);
            for (i64 r = first; r < end; ++r) {
                Real* const landing = received + (r - first) * row;
                if (r < common) link.trade(leaving(r), length, landing, row, q);
                else link.receive(landing, row, q);
            }
            place_rows(t, me, q, first, received, row, end - first);
        }
        surplus.clear();
        for (i64 r = common; r < mine && length > 0; ++r) {
            surplus.emplace_back();
            MPI_Isend(leaving(r), int(length), wire_type(), q, link.tag(me, q), comm, &surplus.back());
        }
        MPI_Waitall(int(surplus.size()), surplus.data(), MPI_STATUSES_IGNORE);
    }
}

// by_chunks: as many whole rows to a message as fit a chunk.
void mpi_transpose_pairwise_sendrecv_rows(MPI_Comm comm, const FftTransposeArgs& t, bool)
{
    const Link link(comm);
    const int me = link.me;
    const i64 h = t.elem, row = h * t.col_blocks[me];
    const i64 longest = std::min(t.tile, longest_chunk(t));
    const StepBuffer work(comm, 2 * longest);
    Real *const packed = work, *const received = work + longest;
    for (int s = 0; s < link.size; ++s) {
        const int q = t.schedule[s];
        if (q == me) {
            place_own_rows(t, me);
            continue;
        }
        // Both sides of a pair cut a block alike: it depends only on the rows of the sender and the columns of the receiver.
        const i64 length = h * t.col_blocks[q], out_rows = t.row_blocks[me], in_rows = t.row_blocks[q];
        const i64 out_chunk = rows_in_chunk(length), in_chunk = rows_in_chunk(row);
        for (i64 out = 0, in = 0; out < out_rows || in < in_rows; out += out_chunk, in += in_chunk) {
            const i64 leaving = std::clamp<i64>(out_rows - out, 0, out_chunk), arriving = std::clamp<i64>(in_rows - in, 0, in_chunk);
            copy_runs(t.in + h * (t.col_starts[q] + out * t.cols), h * t.cols, packed, length, leaving, length);
            link.trade(packed, leaving * length, received, arriving * row, q);
            place_rows(t, me, q, in, received, row, arriving);
        }
    }
}

// A holds the locally transposed data, the rows for one process after those for the one before; B gets the rows of the result.
void mpi_exchange_pairwise_sendrecv(const Link& link, const FftTransposeArgs& t, const Real* A, Real* B)
{
    const int me = link.me;
    const i64 h = t.elem, columns = t.col_blocks[me], sent = h * t.row_blocks[me];
    const StepBuffer received(link.comm, t.tile);
    for (int s = 0; s < link.size; ++s) {
        const int q = t.schedule[s];
        const i64 row = h * t.row_blocks[q];
        const Real* const leaving = A + sent * t.col_starts[q];
        if (q != me) link.trade(leaving, sent * t.col_blocks[q], received, row * columns, q);
        copy_runs(q == me ? leaving : received, row, B + h * t.row_starts[q], h * t.rows, columns, row);
    }
}

// The same without work memory: row by row, straight from A to B.
void mpi_exchange_pairwise_send_recv(const Link& link, const FftTransposeArgs& t, const Real* A, Real* B)
{
    const int me = link.me;
    const i64 h = t.elem, sent = h * t.row_blocks[me];
    for (int s = 0; s < link.size; ++s) {
        const int q = t.schedule[s];
        const i64 common = std::min(t.col_blocks[q], t.col_blocks[me]), row = h * t.row_blocks[q];
        const auto leaving = [&](i64 r) { return A + sent * (t.col_starts[q] + r); };
        const auto landed = [&](i64 r) { return B + h * (t.row_starts[q] + r * t.rows); };
        if (q == me) {
            copy_runs(leaving(0), row, landed(0), h * t.rows, common, row);
            continue;
        }
        for (i64 r = 0; r < common; ++r) link.trade(leaving(r), sent, landed(r), row, q);
        for (i64 r = common; r < t.col_blocks[me]; ++r) link.receive(landed(r), row, q);
        for (i64 r = common; r < t.col_blocks[q]; ++r) link.send(leaving(r), sent, q);
    }
}

void exchange_blocks(const Link& link, const FftTransposeArgs& t, Real* A, Real* B, bool row_by_row)
{
    (row_by_row ? mpi_exchange_pairwise_send_recv : mpi_exchange_pairwise_sendrecv)(link, t, A, B);
}

// by_blocks_back: `out` is work memory, the result comes back into `in`.
void mpi_transpose_local_tiled_then_exchange(MPI_Comm comm, const FftTransposeArgs& t, bool row_by_row)
{
    const Link link(comm);
    const i64 rows = t.row_blocks[link.me];
    mpi_local_transpose(t.in, t.elem * t.cols, t.out, t.elem * rows, rows, t.cols, t.elem);
    exchange_blocks(link, t, t.out, t.in, row_by_row);
}

// by_blocks: destroys `in`.
void mpi_transpose_local_inplace_then_exchange(MPI_Comm comm, const FftTransposeArgs& t, bool row_by_row)
{
    const Link link(comm);
    if (!mpi_transpose_inplace_with_buffer(t.in, t.row_blocks[link.me], t.cols, t.elem)) mpi_give_up(comm);
    exchange_blocks(link, t, t.in, t.out, row_by_row);
}

// The collective methods hand an exchange of equal pieces to MPI, with a grid of blocks transposed after or before it.
void mpi_transpose_alltoall_then_local(MPI_Comm comm, const FftTransposeArgs& t, bool)
{
    const Link link(comm);
    const i64 piece = t.col_blocks[link.me] * t.elem;
    MPI_Alltoall(t.in, int(piece), wire_type(), t.out, int(piece), wire_type(), comm);
    const i64 block = t.col_blocks[link.me] / link.size * t.elem;
    transpose_square_blocks(t.out, link.size, piece, block, block);
}
void mpi_transpose_local_then_alltoall(MPI_Comm comm, const FftTransposeArgs& t, bool)
{
    const Link link(comm);
    const i64 piece = t.row_blocks[link.me] * t.elem, block = t.row_blocks[link.me] / link.size * t.elem;
    transpose_square_blocks(t.in, link.size, piece, block, block);
    MPI_Alltoall(t.in, int(piece), wire_type(), t.out, int(piece), wire_type(), comm);
}

// Rows of `from` elements become rows of `to` elements, where the part of each process gets its new width; in place, and
// so from the side where nothing is overwritten too early.
void change_row_length(Real* A, i64 h, i64 rows, int parts, i64 from, i64 from_part, i64 to, i64 to_part, i64 part)
{
    if (from == to && from_part == to_part) return;
    const bool grow = to >= from;
    for (i64 i = 0; i < rows * parts; ++i) {
        const i64 at = grow ? rows * parts - 1 - i : i, r = at / parts, p = at % parts;
        std::memmove(A + h * (r * to + p * to_part), A + h * (r * from + p * from_part), h * part * sizeof(Real));
    }
}

// by_levels: one exchange per factor of the process count, inside `in`. All processes work on arrays of equal shape, so
// rows are widened before and narrowed after.
void mpi_transpose_inplace_pairwise(MPI_Comm comm, const FftTransposeArgs& t, bool)
{
    const Link link(comm);
    const int me = link.me, P = link.size;
    const i64 h = t.elem, b0 = t.max_row_block, b1 = t.max_col_block, f0 = t.level_factors[0];
    const StepBuffer region(comm, P / t.level_factors[t.level_count - 1] * b0 * b1 * h);
    const u32* position = t.level_schedule;

    // Trades one region with every member of a group; `peer` gives the process at a position.
    const auto trade_regions = [&](i64 members, auto peer) {
        const i64 length = P * b1 / members * b0 * h;
        for (i64 i = 0; i < members; ++i, ++position) {
            const int q = peer(int(*position));
            if (q == me) continue;
            Real* const mine = t.in + *position * length;
            std::memcpy(region, mine, length * sizeof(Real));
            link.trade(region, length, mine, length, q);
        }
    };
    const auto transpose = [&](i64 rows, i64 columns, i64 element) {
        if (!mpi_transpose_inplace_with_buffer(t.in, rows, columns, element)) mpi_give_up(comm);
    };

    change_row_length(t.in, h, b0, P, t.cols, t.col_blocks[0], P * b1, b1, b1);
    transpose(P * b0 / f0, f0, b1 * h);
    trade_regions(f0, [&](int c) { return me - me % int(f0) + c; });
    transpose(f0 * b0, P * b1 / f0, h);
    int span = P;
    for (int k = 1; k < t.level_count; ++k) {
        const int f = t.level_factors[k], base = me - me % span;
        span /= f;
        trade_regions(f, [&](int c) { return base + c * span + me % span; });
        transpose(f, P * b1 / (f * f0), f0 * b0 * h);
    }
    change_row_length(t.in, h, b1, P, P * b0, b0, t.rows, t.row_blocks[0], b0);
}

}  // namespace

FftTransposeMethod mpi_set_transpose_method(Method method, bool row_by_row)
{
    switch (method) {
        case Method::by_levels:
            return {mpi_transpose_inplace_pairwise, row_by_row, false};
        case Method::by_chunks:
            return {mpi_transpose_pairwise_sendrecv_rows, row_by_row, true};
        case Method::by_rows:
            return {mpi_transpose_pairwise_isend_rows, row_by_row, true};
        case Method::by_blocks:
            return {mpi_transpose_local_inplace_then_exchange, row_by_row, true};
        case Method::by_blocks_back:
            return {mpi_transpose_local_tiled_then_exchange, row_by_row, false};
        case Method::collective_first:
            return {mpi_transpose_alltoall_then_local, row_by_row, true};
        case Method::collective_last:
            return {mpi_transpose_local_then_alltoall, row_by_row, true};
    }
    return {};
}

i64 mpi_longest_message(Method method, const FftTransposeArgs& t, int processes, bool row_by_row)
{
    switch (method) {
        case Method::by_levels:
            return processes / i64(t.level_factors[t.level_count - 1]) * t.max_row_block * t.max_col_block * t.elem;
        case Method::by_chunks:
            return longest_chunk(t);
        case Method::by_blocks:
        case Method::by_blocks_back:
            return row_by_row ? t.elem * t.max_row_block : t.tile;
        case Method::collective_last:
            return t.elem * t.max_row_block;
        case Method::by_rows:
        case Method::collective_first:
            return t.elem * t.max_col_block;
    }
    return 0;
}

}  // namespace VFFT

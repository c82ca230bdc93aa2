#include "fft/mpi/ext_exchange.hpp"

#include <algorithm>
#include <cstring>
#include <span>

#include "fft/mpi/ext_config.hpp"
#include "fft/mpi/transpose_local.hpp"
#include "fft/mpi/transpose_tables.hpp"

namespace VFFT {
namespace {

constexpr int tag = 1;

bool meet(const FftMpiBox& a, const FftMpiBox& b, Range (&common)[3])
{
    for (int d = 0; d < 3; ++d) {
        common[d] = {std::max(a.axis[d].lo, b.axis[d].lo), std::min(a.axis[d].hi, b.axis[d].hi)};
        if (common[d].size() < 1 || a.axis[d].size() < 1 || b.axis[d].size() < 1) return false;
    }
    return true;
}

// Whether every element of a box is in one of the others, which may overlap. What the first of them leaves over is cut into boxes again.
bool is_covered(const FftMpiBox& box, std::span<const FftMpiBox> others)
{
    Range common[3];
    if (box.volume() == 0) return true;
    while (!others.empty() && !meet(box, others.front(), common)) others = others.subspan(1);
    if (others.empty()) return false;
    FftMpiBox rest = box;
    for (int d = 0; d < 3; ++d) {
        for (const Range beside : {Range{rest.axis[d].lo, common[d].lo - 1}, Range{common[d].hi + 1, rest.axis[d].hi}}) {
            rest.axis[d] = beside;
            if (!is_covered(rest, others.subspan(1))) return false;
        }
        rest.axis[d] = common[d];
    }
    return true;
}

// A block as it lies in `whole`, an array of this process; `order` is the sender's.
FftBlock describe_block(int peer, const Range (&common)[3], const int (&order)[3], const FftMpiBox& whole, int width)
{
    i64 stride[3] = {}, step = width;  // by axis
    for (const int axis : whole.order) stride[axis] = step, step = multiply(step, whole.axis[axis].size());
    FftBlock block{};
    block.peer = peer;
    for (int place = 0; place < 3; ++place) {
        const int axis = order[place];
        block.n[place] = common[axis].size();
        block.stride[place] = stride[axis];
        block.offset += (common[axis].lo - whole.axis[axis].lo) * stride[axis];
    }
    return block;
}

// Between two arrays, or one and the dense block in a message. Along the sender's first axis, neighbours lie side by side in `from`;
// where they do so along another axis in `to`, planes of these two are transposed.
void copy_block(const FftBlock& block, int width, const Real* from, const i64 (&from_stride)[3], Real* to, const i64 (&to_stride)[3],
    bool parallel = false)
{
    int inner = 0;
    for (const int place : {1, 2})
        if (to_stride[place] == width && (to_stride[inner] != width || block.n[place] > 1)) inner = place;
    const int outer = inner == 2 ? 1 : 2;
#pragma omp parallel for if (parallel)
    for (i64 plane = 0; plane < block.n[outer]; ++plane) {
        const Real* const source = from + plane * from_stride[outer];
        Real* const target = to + plane * to_stride[outer];
        if (inner == 0) copy_runs(source, from_stride[1], target, to_stride[1], block.n[1], block.n[0] * width);
        else mpi_local_transpose(source, from_stride[inner], target, to_stride[0], block.n[inner], block.n[0], width);
    }
}

struct Dense {
    i64 stride[3];
    Dense(const FftBlock& block, int width) : stride{width, width * block.n[0], width * block.n[0] * block.n[1]} {}
};

void pack_block(const FftBlock& block, int width, const Real* from, Real* message)
{
    copy_block(block, width, from + block.offset, block.stride, message, Dense(block, width).stride);
}
void unpack_block(const FftBlock& block, int width, const Real* message, Real* to)
{
    copy_block(block, width, message, Dense(block, width).stride, to + block.offset, block.stride);
}

// Places the blocks in a message buffer one after the other. False if 32-bit counts can't hold them.
bool place_blocks(std::vector<FftBlock>& blocks, int width)
{
    i64 displ = 0;
    for (FftBlock& block : blocks) {
        const i64 count = multiply(multiply(width * block.n[0], block.n[1]), block.n[2]);
        if (displ + count > largest_message) return false;
        block.displ = int(displ), block.count = int(count);
        displ += count;
    }
    return true;
}

bool rows_make_planes(const std::vector<FftBlock>& blocks)
{
    return std::all_of(blocks.begin(), blocks.end(), [](const FftBlock& block) { return block.n[0] * block.stride[0] == block.stride[1]; });
}

const FftBlock* block_with(const std::vector<FftBlock>& blocks, int peer)
{
    const auto found = std::find_if(blocks.begin(), blocks.end(), [&](const FftBlock& block) { return block.peer == peer; });
    return found == blocks.end() ? nullptr : &*found;
}

void wait_for_all(std::vector<MPI_Request>& requests) { MPI_Waitall(int(requests.size()), requests.data(), MPI_STATUSES_IGNORE); }

int gather_for_runtime(const void* send, void* receive, int count, void* comm, int type)
{
    const MPI_Datatype types[] = {MPI_CHAR, MPI_INT, MPI_LONG, MPI_FLOAT, MPI_DOUBLE};
    if (type < 0 || type > 4) return -1;
    return MPI_Allgather(send, count, types[type], receive, count, types[type], static_cast<MPI_Comm>(comm));
}

int wait_for_runtime(void* comm) { return MPI_Barrier(static_cast<MPI_Comm>(comm)); }

}  // namespace

// The receive buffer of this process, where the senders of its machine put their blocks.
class SharedWindow
{
public:
    // Collective.
    SharedWindow(MPI_Comm comm, int processes, int me, i64 reals, const std::vector<FftBlock>& send, const std::vector<FftBlock>& receive)
        : runtime(fft_load_vupl())
    {
        static const VuplCallbacks callbacks = {gather_for_runtime, wait_for_runtime};
        int world_rank;
        MPI_Comm_rank(MPI_COMM_WORLD, &world_rank);
        const u64 bytes = std::max<i64>(reals, 1) * sizeof(Real);
        ready = runtime && runtime->vupl_shm_comm_create(processes, me, world_rank, &callbacks, comm, &shm_comm) == 0 &&
                runtime->vupl_shm_win_alloc(bytes, shm_comm, &base, &window) == 0 && base;

        // Every process tells every sender where its block belongs.
        std::vector<int> mine(processes), theirs(processes);
        for (const FftBlock& block : receive) mine[block.peer] = block.displ;
        MPI_Alltoall(mine.data(), 1, MPI_INT, theirs.data(), 1, MPI_INT, comm);
        const bool all = everywhere(comm, ready);
        for (const FftBlock& block : send) {
            void* peer_base = nullptr;
            if (all) ready = ready && runtime->vupl_shm_win_query(window, block.peer, &peer_base) == 0 && peer_base;
            target.push_back(static_cast<Real*>(peer_base) + theirs[block.peer]);
        }
        ready = ready && all;
    }
    ~SharedWindow()
    {
        if (window) runtime->vupl_shm_win_free(window);
        if (shm_comm) runtime->vupl_shm_comm_destroy(shm_comm);
    }
    SharedWindow(const SharedWindow&) = delete;

    bool is_ready() const { return ready; }
    const Real* received() const { return static_cast<const Real*>(base); }
    Real* place_at_peer(std::size_t block) const { return target[block]; }

private:
    const FftVuplBinding* runtime;
    void *shm_comm = nullptr, *window = nullptr, *base = nullptr;
    bool ready;
    std::vector<Real*> target;
};

FftExchangePlan::FftExchangePlan(MPI_Comm comm, const FftMpiBox& from, const FftMpiBox& to, int width, int algorithm, Tile tile)
    : comm(comm), algorithm(algorithm), width(width)
{
    mpi_rank_size(&processes, &me, comm);
    FftMpiBox cut[2] = {from, to};
    for (FftMpiBox& box : cut) box.axis[tile.axis] = mpi_block_range(box.axis[tile.axis], tile.part, tile.parts);
    std::vector<FftMpiBox> boxes(2 * processes);
    MPI_Allgather(cut, sizeof cut, MPI_BYTE, boxes.data(), sizeof cut, MPI_BYTE, comm);
    Range common[3];
    std::vector<FftMpiBox> sources;
    if (meet(cut[0], cut[1], common)) {
        kept = {describe_block(me, common, from.order, from, width), describe_block(me, common, from.order, to, width)};
        sources.push_back(cut[0]);
    }
    for (int i = 1; i < processes; ++i) {  // the neighbours first, so that not everybody starts with process 0
        const int peer = (me + i) % processes;
        if (meet(cut[0], boxes[2 * peer + 1], common)) send.push_back(describe_block(peer, common, from.order, from, width));
        if (!meet(cut[1], boxes[2 * peer], common)) continue;
        receive.push_back(describe_block(peer, common, boxes[2 * peer].order, to, width));
        sources.push_back(boxes[2 * peer]);
    }
    possible = everywhere(comm, place_blocks(send, width) && place_blocks(receive, width) && is_covered(cut[1], sources));
    planes_contiguous = everywhere(comm, rows_make_planes(send) && rows_make_planes(receive));
    schedule.resize(processes);
    mpi_pairwise_schedule(schedule.data(), me, processes);
    if (possible && uses_runtime(algorithm)) {
        window = std::make_unique<SharedWindow>(comm, processes, me, recv_total(), send, receive);
        possible = window->is_ready();
    }
}
FftExchangePlan::~FftExchangePlan() = default;
FftExchangePlan::FftExchangePlan(FftExchangePlan&&) noexcept = default;

i64 FftExchangePlan::total(const std::vector<FftBlock>& blocks)
{
    return blocks.empty() ? 0 : i64(blocks.back().displ) + blocks.back().count;
}

void FftExchangePlan::keep(const Real* from, Real* to) const
{
    const auto& [source, target] = kept;
    copy_block(source, width, from + source.offset, source.stride, to + target.offset, target.stride, algorithm != 5);
}

void FftExchangePlan::run(const Real* from, Real* to, Real* packed, Real* received) const
{
    switch (algorithm) {
        case 4:
            return send_straight_away(from, to, packed, received, true);
        case 5:
            return send_straight_away(from, to, packed, received, false);
        case 6:
            if (planes_contiguous) return exchange_planes(from, to);
            [[fallthrough]];
        case 7:
            return exchange_rows(from, to);
        case 8:
            return exchange_in_shared_memory(from, to);
    }
    keep(from, to);
    pack(from, packed);
    transport(packed, received);
    unpack(received, to);
}

void FftExchangePlan::pack(const Real* from, Real* packed) const
{
#pragma omp parallel for schedule(dynamic, 1)
    for (const FftBlock& block : send) pack_block(block, width, from, packed + block.displ);
}

void FftExchangePlan::unpack(const Real* received, Real* to) const
{
#pragma omp parallel for schedule(dynamic, 1)
    for (const FftBlock& block : receive) unpack_block(block, width, received + block.displ, to);
}

std::vector<MPI_Request> FftExchangePlan::post_receives(Real* received) const
{
    std::vector<MPI_Request> requests(receive.size());
    for (std::size_t i = 0; i < receive.size(); ++i)
        MPI_Irecv(received + receive[i].displ, receive[i].count, wire_type(), receive[i].peer, tag, comm, &requests[i]);
    return requests;
}

void FftExchangePlan::transport(const Real* packed, Real* received) const
{
    if (algorithm == 1) {
        std::vector<int> lists(4 * processes);
        int* const list[] = {&lists[0], &lists[processes], &lists[2 * processes], &lists[3 * processes]};
        for (const FftBlock& block : send) list[0][block.peer] = block.count, list[1][block.peer] = block.displ;
        for (const FftBlock& block : receive) list[2][block.peer] = block.count, list[3][block.peer] = block.displ;
        MPI_Request request;
        MPI_Ialltoallv(packed, list[0], list[1], wire_type(), received, list[2], list[3], wire_type(), comm, &request);
        MPI_Wait(&request, MPI_STATUS_IGNORE);
    } else if (algorithm == 2) {
        std::vector<MPI_Request> requests = post_receives(received);
        for (const FftBlock& block : send) {
            requests.emplace_back();
            MPI_Isend(packed + block.displ, block.count, wire_type(), block.peer, tag, comm, &requests.back());
        }
        wait_for_all(requests);
    } else {  // one partner to send to and one to receive from at a time
        for (int step = 1; step < processes; ++step) {
            const FftBlock* const out = block_with(send, (me + step) % processes);
            const FftBlock* const in = block_with(receive, (me - step + processes) % processes);
            MPI_Request requests[2] = {MPI_REQUEST_NULL, MPI_REQUEST_NULL};
            if (in) MPI_Irecv(received + in->displ, in->count, wire_type(), in->peer, tag, comm, &requests[0]);
            if (out) MPI_Isend(packed + out->displ, out->count, wire_type(), out->peer, tag, comm, &requests[1]);
            MPI_Waitall(2, requests, MPI_STATUSES_IGNORE);
        }
    }
}

// Algorithms 4 and 5: a block leaves as soon as it is packed, and is unpacked when it has arrived.
void FftExchangePlan::send_straight_away(const Real* from, Real* to, Real* packed, Real* received, bool parallel) const
{
    std::vector<MPI_Request> receives = post_receives(received), sends(send.size());
#pragma omp parallel for schedule(dynamic, 1) if (parallel)
    for (std::size_t i = 0; i < send.size(); ++i) {
        pack_block(send[i], width, from, packed + send[i].displ);
        MPI_Isend(packed + send[i].displ, send[i].count, wire_type(), send[i].peer, tag, comm, &sends[i]);
    }
    keep(from, to);
#pragma omp parallel if (parallel)
#pragma omp single
    for (std::size_t i = 0; i < receive.size(); ++i) {
        int arrived;
        MPI_Waitany(int(receives.size()), receives.data(), &arrived, MPI_STATUS_IGNORE);
#pragma omp task firstprivate(arrived) if (parallel)
        unpack_block(receive[arrived], width, received + receive[arrived].displ, to);
    }
    wait_for_all(sends);
}

// Algorithm 6: planes that lie in one piece on both sides need no packing.
void FftExchangePlan::exchange_planes(const Real* from, Real* to) const
{
    keep(from, to);
    std::vector<MPI_Request> surplus;
    for (const int q : schedule) {
        const FftBlock *const out = block_with(send, q), *const in = block_with(receive, q);
        const i64 sends = out ? out->n[2] : 0, receives = in ? in->n[2] : 0;
        const auto plane = [](const FftBlock& block) { return int(block.n[1] * block.stride[1]); };
        const auto leaving = [&](i64 p) { return from + out->offset + p * out->stride[2]; };
        const auto landing = [&](i64 p) { return to + in->offset + p * in->stride[2]; };
        surplus.clear();
        for (i64 p = 0; p < std::max(sends, receives); ++p) {
            if (p < sends && p < receives) {
                MPI_Sendrecv(
                    leaving(p), plane(*out), wire_type(), q, tag, landing(p), plane(*in), wire_type(), q, tag, comm, MPI_STATUS_IGNORE);
            } else if (p < receives) {
                MPI_Recv(landing(p), plane(*in), wire_type(), q, tag, comm, MPI_STATUS_IGNORE);
            } else {
                surplus.emplace_back();
                MPI_Isend(leaving(p), plane(*out), wire_type(), q, tag, comm, &surplus.back());
            }
        }
        wait_for_all(surplus);
    }
}

// Algorithm 7: row by row; rows between two processes arrive in the order in which they were sent.
void FftExchangePlan::exchange_rows(const Real* from, Real* to) const
{
    std::vector<MPI_Request> requests;
    const auto each_row = [&](const std::vector<FftBlock>& blocks, auto post) {
        for (const FftBlock& block : blocks)
            for (i64 plane = 0; plane < block.n[2]; ++plane)
                for (i64 row = 0; row < block.n[1]; ++row) {
                    requests.emplace_back();
                    post(block.offset + plane * block.stride[2] + row * block.stride[1], int(block.n[0] * width), block.peer,
                        &requests.back());
                }
    };
    each_row(receive,
        [&](i64 at, int count, int peer, MPI_Request* request) { MPI_Irecv(to + at, count, wire_type(), peer, tag, comm, request); });
    each_row(send,
        [&](i64 at, int count, int peer, MPI_Request* request) { MPI_Isend(from + at, count, wire_type(), peer, tag, comm, request); });
    keep(from, to);
    wait_for_all(requests);
}

// Algorithm 8: straight into the memory of the receiver, who first says that it has read what was there before.
void FftExchangePlan::exchange_in_shared_memory(const Real* from, Real* to) const
{
    constexpr int free_tag = 2, filled_tag = 3;
    const std::size_t incoming = receive.size(), outgoing = send.size();
    std::vector<MPI_Request> filled(incoming), told(incoming + outgoing);
    std::vector<int> tokens(incoming);  // what they say doesn't matter
    const int token = 0;
    for (std::size_t i = 0; i < incoming; ++i) {
        MPI_Irecv(&tokens[i], 1, MPI_INT, receive[i].peer, filled_tag, comm, &filled[i]);
        MPI_Isend(&token, 1, MPI_INT, receive[i].peer, free_tag, comm, &told[i]);
    }
#pragma omp parallel for schedule(dynamic, 1)
    for (std::size_t i = 0; i < outgoing; ++i) {
        int free;
        MPI_Recv(&free, 1, MPI_INT, send[i].peer, free_tag, comm, MPI_STATUS_IGNORE);
        pack_block(send[i], width, from, window->place_at_peer(i));
        MPI_Isend(&token, 1, MPI_INT, send[i].peer, filled_tag, comm, &told[incoming + i]);
    }
    keep(from, to);
    for (std::size_t i = 0; i < incoming; ++i) {
        int arrived;
        MPI_Waitany(int(incoming), filled.data(), &arrived, MPI_STATUS_IGNORE);
        unpack_block(receive[arrived], width, window->received() + receive[arrived].displ, to);
    }
    wait_for_all(told);
}

}  // namespace VFFT

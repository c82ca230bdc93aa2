// One redistribution of a three-dimensional array: every process has a box of it before and another one after.
//
// Where the box of one process before meets the box of another one after, a block travels. Its elements go through the
// message in the sender's memory order; each side knows the strides of these three axes in its own array, so packing and
// unpacking are the same copy, and a change of the memory order happens on the way. What a process keeps needs one copy.
#pragma once
#include <memory>
#include <vector>

#include "fft/mpi/layout.hpp"
#include "fft/mpi/mpi.hpp"
#include "fft/mpi/vupl.hpp"

namespace VFFT {

struct FftBlock {
    int peer;
    int count, displ;       // reals in the message, and where it begins in the message buffer
    i64 n[3];               // elements along the sender's axes, the contiguous one first
    i64 offset, stride[3];  // in the array of this side, in reals
};

// One of several parts of the data that are exchanged on their own: both boxes are cut along an axis.
struct Tile {
    int axis = 0, part = 0, parts = 1;
};

class SharedWindow;  // memory of this process that the others of its machine can write

class FftExchangePlan
{
public:
    // Collective. The boxes are what this process has before and after, `width` the reals of an element.
    FftExchangePlan(MPI_Comm comm, const FftMpiBox& from, const FftMpiBox& to, int width, int algorithm, Tile tile = {});
    ~FftExchangePlan();
    FftExchangePlan(FftExchangePlan&&) noexcept;

    bool is_possible() const { return possible; }  // messages fit their 32-bit counts, and shared memory could be had
    i64 send_total() const { return total(send); }
    i64 recv_total() const { return total(receive); }

    // The whole exchange, through two message buffers. Source and destination are different arrays.
    void run(const Real* from, Real* to, Real* packed, Real* received) const;

    // The steps of algorithms 1 to 3 apart, for tiles that overlap: what a process keeps goes straight from array to array.
    void keep(const Real* from, Real* to) const;
    void pack(const Real* from, Real* packed) const;
    void transport(const Real* packed, Real* received) const;
    void unpack(const Real* received, Real* to) const;

private:
    static i64 total(const std::vector<FftBlock>& blocks);
    std::vector<MPI_Request> post_receives(Real* received) const;
    void send_straight_away(const Real* from, Real* to, Real* packed, Real* received, bool parallel) const;
    void exchange_planes(const Real* from, Real* to) const;
    void exchange_rows(const Real* from, Real* to) const;
    void exchange_in_shared_memory(const Real* from, Real* to) const;

    MPI_Comm comm;
    int processes, me, algorithm, width;
    bool possible, planes_contiguous;
    std::vector<FftBlock> send, receive;
    struct {
        FftBlock from, to;
    } kept{};
    std::vector<u32> schedule;
    std::unique_ptr<SharedWindow> window;
};

}  // namespace VFFT

// Who holds what: the rules by which an array is divided over the processes of a communicator.
//
// The classic transforms cut the first dimension into slabs of whole rows, one slab per process in rank order. The extended
// ones cut any of three dimensions into ranges, which makes boxes.
#pragma once
#include "fft/core/numbers.hpp"

namespace VFFT {

constexpr i64 ceil_div(i64 a, i64 b) { return (a + b - 1) / b; }

// n rows over some processes: full blocks for processes 0, 1, ..., the rest for process `last`, nothing after it.
struct Slabs {
    i64 n, block;
    int last;  // -1 when there are no rows

    i64 rows(int process) const { return process < last ? block : process == last ? n - block * last : 0; }
    i64 start(int process) const { return process <= last ? block * process : n; }
    i64 largest() const { return rows(0) > rows(last) ? rows(0) : rows(last); }
};

// Cuts n rows into blocks of the given size; below 1 it is chosen so that all processes get a share. What is left when
// the processes run out goes to the last one.
Slabs mpi_slab_blocks(i64 n, i64 block, int processes);

// Views a length N as m * q for the four-step transform; a and b are the shares of m and q that one process takes.
// The result is m, or 0 when N has no factors but 1 and N.
i64 mpi_split_1d(i64 n, int processes, int sign, i64* a, i64* b);

struct Range {
    int lo, hi;  // the last one belongs to it; hi = lo - 1 is an empty range
    int size() const { return hi - lo + 1; }
};

// Part i of n indices in p parts, for boxes: longer parts lie where rounding puts them, empty ones at the end.
Range mpi_split_range(int i, int n, int p);
// The same for the tiles of a range: the longer parts come first.
Range mpi_block_range(Range range, int i, int p);

// The part of a global array that one process holds, axis by axis, and the order of the axes in its memory: order[0] is
// the contiguous one.
struct FftMpiBox {
    Range axis[3];
    int order[3];

    i64 size(int place) const { return axis[order[place]].size(); }
    i64 volume() const { return multiply(multiply(size(0), size(1)), size(2)); }
    bool operator==(const FftMpiBox& other) const;
};

// A pencil: the first axis of the order whole, the second in p1 parts, the third in p2 parts, of which these are c1 and c2.
FftMpiBox mpi_pencil_box(const int (&n)[3], const int (&order)[3], int p1, int c1, int p2, int c2);

bool is_permutation(const int* order);
bool fits_int(const i64* n, int count);  // lengths are 32-bit in the local transforms

// The largest divisor of P up to its square root.
int mpi_largest_divisor_le_sqrt(int n);

}  // namespace VFFT

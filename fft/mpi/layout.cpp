#include "fft/mpi/layout.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

namespace VFFT {

Slabs mpi_slab_blocks(i64 n, i64 block, int processes)
{
    if (block < 1) block = ceil_div(n, processes);
    block = std::min(block, n);
    if (n < 1) return {0, 0, -1};
    const i64 last = std::min<i64>(ceil_div(n, block), processes) - 1;
    return {n, block, int(last)};
}

i64 mpi_split_1d(i64 n, int processes, int sign, i64* a, i64* b)
{
    i64 small;  // the smaller factor of a split that is as even as possible
    if (n % processes == 0 && n / processes >= processes) {
        small = processes;
    } else {
        i64 root = i64(std::sqrt((long double)n));
        while (root * root > n) --root;
        for (small = n / root; n % small != 0;) --small;
    }
    const i64 large = n / small;
    if (large == 1 || large == n) return 0;
    const i64 m = sign == -1 ? large : small, q = n / m;
    *a = ceil_div(m, processes);
    *b = ceil_div(q, processes);
    return m;
}

int mpi_largest_divisor_le_sqrt(int n)
{
    int d = int(std::sqrt(double(n)));
    while (d > 1 && n % d != 0) --d;
    return d;
}

Range mpi_split_range(int i, int n, int p)
{
    if (n < p) return i < n ? Range{i, i} : Range{n, n - 1};
    return {int(i64(n) * i / p), int(i64(n) * (i + 1) / p) - 1};
}

Range mpi_block_range(Range range, int i, int p)
{
    const int length = range.size() / p, longer = range.size() % p;
    const int lo = range.lo + i * length + std::min(i, longer);
    return {lo, lo + length + (i < longer) - 1};
}

bool FftMpiBox::operator==(const FftMpiBox& other) const
{
    for (int d = 0; d < 3; ++d)
        if (axis[d].lo != other.axis[d].lo || axis[d].hi != other.axis[d].hi || order[d] != other.order[d]) return false;
    return true;
}

FftMpiBox mpi_pencil_box(const int (&n)[3], const int (&order)[3], int p1, int c1, int p2, int c2)
{
    FftMpiBox box{};
    std::copy_n(order, 3, box.order);
    box.axis[order[0]] = {0, n[order[0]] - 1};
    box.axis[order[1]] = mpi_split_range(c1, n[order[1]], p1);
    box.axis[order[2]] = mpi_split_range(c2, n[order[2]], p2);
    return box;
}

bool is_permutation(const int* order)
{
    const int sorted[] = {0, 1, 2};
    return std::is_permutation(sorted, sorted + 3, order);
}

bool fits_int(const i64* n, int count)
{
    return std::all_of(n, n + count, [](i64 length) { return length <= std::numeric_limits<int>::max(); });
}

}  // namespace VFFT

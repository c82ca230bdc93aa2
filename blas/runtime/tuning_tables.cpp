// Advice for applications that want to choose the blocking of a GEMM with one short dimension themselves: tables of block
// sizes, and for each a decision tree over M, N and K whose leaves name an entry. The library itself doesn't read them.
//
// The trees are grown while this file is compiled. A node stands for a box of problems and is split in the middle of the
// box's longest side until the tree is full; a leaf names the blocks that move the least data for the middle of its box.
#include <algorithm>
#include <array>
#include <span>

#include "blas/runtime/settings.hpp"
#include "include/vblas.h"

namespace {

using std::int64_t;

enum Feature { M, N, K };

struct Box {
    int64_t low[3], high[3];

    constexpr int middle(int side) const  // the geometric one
    {
        const int64_t square = low[side] * high[side];
        int64_t at = high[side];
        while (at > square / at) at = (at + square / at) / 2;
        return int(at);
    }
    constexpr int longest_side() const
    {
        int longest = M;
        for (const int side : {N, K})
            if (high[side] * low[longest] > high[longest] * low[side]) longest = side;
        return longest;
    }
};

// The problems that each suffix stands for.
constexpr int64_t large = 16384;
constexpr Box SmallM{{16, 32, 32}, {512, large, large}};
constexpr Box SmallN{{32, 16, 32}, {large, 512, large}};
constexpr Box SmallK{{32, 32, 16}, {large, large, 512}};

struct Type {
    blas::GemmBlocking standard;
    int element_bytes;
};
constexpr Type dgemmNN{blas::BlasEnvSettings().d, 8}, dgemmNT = dgemmNN, zgemmNN{blas::BlasEnvSettings().z, 16};

// What a product moves beyond the least: C once per block of K, op(B) once per block of M, and a packed block of A again
// for every few columns when the second-level cache can't hold it. Starting a block costs as much as some moves.
constexpr int64_t cost(int64_t p, int64_t q, int element_bytes, const Box& box)
{
    const int64_t m = box.middle(M), n = box.middle(N), k = box.middle(K);
    const int64_t m_blocks = (m + p - 1) / p, k_blocks = (k + q - 1) / q;
    const bool cached = std::min(m, p) * std::min(k, q) * element_bytes <= 1024 * 1024;
    return 2 * m * n * k_blocks + k * n * m_blocks + (cached ? 0 : m * k * (n / 8)) + 2000 * m_blocks * k_blocks;
}

template <std::size_t entries> using Table = std::array<GemmPqrEntry, entries>;

struct Blocks {
    int p, q;  // 0: leave them as they are
};
template <std::size_t entries> constexpr Table<entries> number(const Blocks (&blocks)[entries])
{
    Table<entries> table{};
    for (int i = 0; i < int(entries); ++i) table[i] = {i + 1, 0, blocks[i].p, blocks[i].q, 0};
    return table;
}

template <std::size_t entries> constexpr int best_entry(const Type& type, const Table<entries>& table, const Box& box)
{
    int best = 0;
    int64_t least = cost(type.standard.p, type.standard.q, type.element_bytes, box);
    for (const GemmPqrEntry& entry : table) {
        if (!entry.p) continue;
        const int64_t moved = cost(entry.p, entry.q, type.element_bytes, box);
        if (moved < least) best = entry.id, least = moved;
    }
    return best;
}

struct Node {
    int number, side, threshold, entry;  // a split, or with threshold 0 a leaf
};
constexpr Node by_hand[] = {{0, K, 232, 0}, {1, K, 201, 0}, {3, K, 0, 4}, {7, K, 0, 0}};

// Nodes are numbered row by row from the root, and so both children of a node follow each other.
template <int nodes, std::size_t entries> constexpr std::array<GemmTreeNode, nodes> grow(
    const Type& type, const Table<entries>& table, const Box& root, std::span<const Node> known = {})
{
    std::array<GemmTreeNode, nodes> tree{};
    std::array<Box, nodes> boxes{root};
    int grown = 1;
    for (int i = 0; i < nodes; ++i) {
        const Box box = boxes[i];
        const bool full = grown == nodes;
        Node node{i, box.longest_side(), full ? 0 : box.middle(box.longest_side()), full ? best_entry(type, table, box) : 0};
        for (const Node& other : known)
            if (other.number == i) node = other;
        if (!node.threshold) {
            tree[i] = {0, 0, node.entry, -1, -1};
            continue;
        }
        tree[i] = {node.side, node.threshold, 0, grown, grown + 1};
        boxes[grown] = boxes[grown + 1] = box;
        boxes[grown++].high[node.side] = node.threshold;
        boxes[grown++].low[node.side] = node.threshold + 1;
    }
    return tree;
}

}  // namespace

// The public header declares plain arrays, which no function can return: here they are std::arrays under the same names.
#define SHOWN(name) __attribute__((visibility("default"))) constinit auto name##_ __asm__(#name)
#define TUNE(gemm, size, nodes, known, ...)         \
    SHOWN(gemm##Pqr##size) = number({__VA_ARGS__}); \
    SHOWN(gemm##Tree##size) = grow<nodes>(gemm, number({__VA_ARGS__}), size, known);

TUNE(dgemmNN, SmallK, 29, by_hand, {312, 240}, {144, 360}, {72, 216}, {504, 192}, {192, 240})
TUNE(dgemmNN, SmallM, 39, {}, {48, 1536}, {96, 1008}, {192, 672}, {432, 288})
TUNE(dgemmNN, SmallN, 85, {}, {96, 1344}, {192, 672}, {312, 408}, {624, 192}, {960, 216}, {1464, 192}, {3168, 168})
TUNE(dgemmNT, SmallK, 31, {}, {240, 504}, {312, 408}, {504, 240}, {960, 120}, {1992, 48})
TUNE(dgemmNT, SmallM, 51, {}, {24, 5040}, {48, 2640}, {72, 1776}, {96, 1344}, {144, 888}, {240, 528}, {360, 360}, {504, 240})
TUNE(dgemmNT, SmallN, 63, {}, {96, 192}, {1464, 192}, {3168, 168})
TUNE(zgemmNN, SmallK, 133, {}, {128, 512}, {160, 408}, {208, 312}, {256, 256}, {408, 160}, {512, 128}, {1024, 64}, {2048, 32})
TUNE(zgemmNN, SmallM, 53, {}, {32, 2048}, {64, 1024}, {128, 512}, {256, 256})
TUNE(zgemmNN, SmallN, 37, {}, {0, 0}, {680, 256}, {1360, 128}, {256, 256}, {0, 0}, {128, 512}, {64, 1024})

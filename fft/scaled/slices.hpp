// Parts of a batch, so that several threads can convert it.
#pragma once
#include "fft/scaled/range.hpp"

namespace VFFT {

// A part of a batch: some of its transforms, or of a single one some of its pieces or of their numbers.
struct Slice {
    ScaledBatch batch;
    i64 transform = 0, in = 0, out = 0;  // where it begins
};

inline Slice cut(const ScaledBatch& batch, int k, int slices)
{
    Slice slice = {batch};
    const auto first = [=](i64 n, int part) { return n * part / slices; };
    const auto cut_loop = [&](ScaledBatch::Loop& loop) {
        const i64 begin = first(loop.n, k);
        loop.n = first(loop.n, k + 1) - begin, slice.in = begin * loop.is, slice.out = begin * loop.os;
        return begin;
    };
    if (batch.transforms.n > 1) slice.transform = cut_loop(slice.batch.transforms);
    else if (batch.pieces.n > 1) cut_loop(slice.batch.pieces);
    else {
        slice.in = slice.out = first(batch.piece, k);
        slice.batch.piece = first(batch.piece, k + 1) - slice.in;
    }
    return slice;
}

}  // namespace VFFT

#include "fft/codelets/passes/interleave.hpp"

#include <type_traits>

#include "simd/sve.hpp"

namespace VFFT {
namespace {

// What an element is moved as: a lane of its size, or a whole NEON vector.
typedef double Pair __attribute__((vector_size(16)));
template <class T, int size = sizeof(T)> using Word =
    std::conditional_t<size == 2, __fp16, std::conditional_t<size == 4, float, std::conditional_t<size == 8, double, Pair>>>;

template <class W> struct Rows {
    W* at[interleaved];

    INLINE Rows(W* first, i64 distance)
    {
        unroll<interleaved>([&](auto t) INLINED {
            at[t] = t == 0 ? first : at[t - 1] + distance;
            asm("" : "+r"(at[t]));  // else the compiler computes the addresses anew for every vector
        });
    }
};

// Complex doubles, one of each row at a time. All are read before the first is written, for then two share an instruction.
[[maybe_unused]] void weave(const Pair* rows, i64 distance, Pair* neighbours, i64 n)
{
    const Rows<const Pair> row(rows, distance);
    for (i64 j = 0; j < n; ++j, neighbours += interleaved) {
        Pair x[interleaved];
        unroll<interleaved>([&](auto t) INLINED { x[t] = row.at[t][j]; });
        unroll<interleaved>([&](auto t) INLINED { neighbours[t] = x[t]; });
    }
}

[[maybe_unused]] void unweave(const Pair* neighbours, Pair* rows, i64 distance, i64 n)
{
    const Rows<Pair> row(rows, distance);
    for (i64 j = 0; j < n; ++j, neighbours += interleaved) {
        Pair x[interleaved];
        unroll<interleaved>([&](auto t) INLINED { x[t] = neighbours[t]; });
        unroll<interleaved>([&](auto t) INLINED { row.at[t][j] = x[t]; });
    }
}

// Everything else as lanes. There are instructions that put four vectors together or take them apart, so rows t and t+4 are one in
// between, of two vectors.
template <class W> void weave(const W* rows, i64 distance, W* neighbours, i64 n)
{
    using S = Sve<W>;
    const Rows<const W> row(rows, distance);
    for (i64 j = 0, lanes = S::lanes(); j < n; j += lanes, neighbours += interleaved * lanes)
        registers<typename S::Vector, interleaved>([&](auto x) INLINED {
            unroll<interleaved>([&](auto t) INLINED { x[t] = svld1(S::below(j, n), row.at[t] + j); });
            svst4(S::below(2 * j, 2 * n), neighbours,
                svcreate4(svzip1(x[0], x[4]), svzip1(x[1], x[5]), svzip1(x[2], x[6]), svzip1(x[3], x[7])));
            svst4(S::below(2 * j + lanes, 2 * n), neighbours + 4 * lanes,
                svcreate4(svzip2(x[0], x[4]), svzip2(x[1], x[5]), svzip2(x[2], x[6]), svzip2(x[3], x[7])));
        });
}

template <class W> void unweave(const W* neighbours, W* rows, i64 distance, i64 n)
{
    using S = Sve<W>;
    const Rows<W> row(rows, distance);
    for (i64 j = 0, lanes = S::lanes(); j < n; j += lanes, neighbours += interleaved * lanes) {
        const auto a = svld4(S::below(2 * j, 2 * n), neighbours), b = svld4(S::below(2 * j + lanes, 2 * n), neighbours + 4 * lanes);
        unroll<4>([&](auto t) INLINED {
            svst1(S::below(j, n), row.at[t] + j, svuzp1(svget4(a, t), svget4(b, t)));
            svst1(S::below(j, n), row.at[t + 4] + j, svuzp2(svget4(a, t), svget4(b, t)));
        });
    }
}

template <class T> const Word<T>* words(const T* p) { return reinterpret_cast<const Word<T>*>(p); }
template <class T> Word<T>* words(T* p) { return reinterpret_cast<Word<T>*>(p); }

}  // namespace

void interleave(const Real* rows, i64 distance, Real* neighbours, i64 n) { weave(words(rows), distance, words(neighbours), n); }
void interleave(const Cpx* rows, i64 distance, Cpx* neighbours, i64 n) { weave(words(rows), distance, words(neighbours), n); }
void deinterleave(const Real* neighbours, Real* rows, i64 distance, i64 n) { unweave(words(neighbours), words(rows), distance, n); }
void deinterleave(const Cpx* neighbours, Cpx* rows, i64 distance, i64 n) { unweave(words(neighbours), words(rows), distance, n); }

}  // namespace VFFT

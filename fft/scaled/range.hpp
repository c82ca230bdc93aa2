// Between the range of a caller's halves and the one that suits transforms of halves: each transform is multiplied by a power of two,
// which changes no digit, and its result is divided by it in single precision.
#pragma once
#include <type_traits>

#include "fft/codelets/complex/codelets.hpp"

namespace VFFT {

template <class T> constexpr i64 parts = sizeof(T) / sizeof(Real);                               // of a number, Real or Cpx
template <class T> using Widened = std::conditional_t<std::is_same_v<T, Real>, float, WideCpx>;  // what it becomes

// Where the numbers of a batch are read and written: each transform consists of pieces, which lie together. A piece of one number stands
// for neighbours: then the transforms lie side by side.
struct ScaledBatch {
    struct Loop {
        i64 n = 1, is = 1, os = 1;
    } transforms, pieces;
    i64 piece = 1;

    bool has_neighbours() const { return piece == 1 && transforms.n > 1; }
};

// Of the first and the last number of half a spectrum of even length, and of the first one of odd length, only the real part may count.
enum class Ends { complex, real };

// The largest power with which no sum over `length` numbers, of the magnitude of the largest one, passes 65504.
template <class T> void choose_powers(const T* x, const ScaledBatch& batch, i64 length, Ends ends, Powers powers);

template <class T> void narrow(const T* in, const ScaledBatch& batch, Powers powers, T* out);
template <class T> void widen(const T* in, const ScaledBatch& batch, Powers powers, Widened<T>* out);

// A single complex transform in dense memory saves much of the way to these. Short ones go there and back in two steps: the first returns
// the factor for the second.
void choose_powers(const Cpx* x, i64 n, Powers powers);
float narrow(const Cpx* in, i64 n, Cpx* out);
void widen(const Cpx* in, i64 n, float factor, WideCpx* out);

}  // namespace VFFT
